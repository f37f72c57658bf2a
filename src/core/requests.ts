/**
 * Sends requests to the server. `invokeMethod` never rejects. Its callers read the status of the reply, and choose the
 * message if the request has failed.
 */
import { noteRequest } from './connections.ts';
import { STATUS_CODE, type StatusCode } from './enums.ts';
import { trelvo } from './trelvo.ts';
import { version } from './version.ts';

export interface ServiceRequest {
  readonly name: string;
  /** The parameters of the service as JSON text. */
  readonly parameters: string;
  readonly url: string;
}

export interface Reply {
  readonly status: StatusCode;
  /**
   * The parsed reply, which can be `null`. `undefined` if there was no connection, no reply in time, an HTTP error, or
   * an answer that is not JSON, for example from the sign-on page of a guest network.
   */
  readonly data: unknown;
  /** True if the server did not answer at all, not even with an HTTP error. */
  readonly isSilent?: boolean;
  /** True if the server refuses the request because it does not know the user (HTTP 401 or 403). */
  readonly isRefused?: boolean;
}

const requestTimeout = 600_000;

const serviceVersions: Record<string, string> = {
  '24.12.0': '23.10.0',
  '23.10.2': '23.10.0',
  '23.11.0': '23.11.0',
  '23.10.1': '23.10.0',
  '13.09.0': '13.09.0',
  '7.6.1': '7.6.1',
};

/** Returns the version of the services that an app version uses. */
export function getServiceVersion(appVersion: string): string {
  return serviceVersions[appVersion] ?? '7.1.0';
}

/**
 * Sends a request once. Rejects if there is no reply within `timeLimit` milliseconds, if the signal is aborted, or if
 * the reply is an HTTP error or not JSON.
 */
export async function postRequest(
  url: string,
  request: object,
  timeLimit: number,
  signal?: AbortSignal,
): Promise<unknown> {
  signal?.throwIfAborted();
  // Combines the signal with the time limit. Some phones do not support `AbortSignal.any`.
  const either = new AbortController();
  const end = () => either.abort();
  AbortSignal.timeout(timeLimit).addEventListener('abort', end);
  signal?.addEventListener('abort', end);
  const noteEnd = noteRequest();
  try {
    const response = await fetch(url, {
      method: 'POST',
      body: new URLSearchParams({ data: JSON.stringify(request) }),
      credentials: 'omit',
      signal: either.signal,
    });
    if (!response.ok)
      throw new Error(`HTTP ${response.status} ${response.statusText}`, { cause: response.status });
    return parseReply(await response.text());
  } finally {
    noteEnd();
    signal?.removeEventListener('abort', end);
  }
}

/** Adds the version of the services, which every service requires, and sends the request. */
function syncAjax(
  url: string,
  requestText: string,
  timeLimit = requestTimeout,
  signal?: AbortSignal,
): Promise<unknown> {
  const request = JSON.parse(requestText) as Record<string, unknown>;
  if (!('appVersion' in request)) request.appVersion = getServiceVersion(version);
  return postRequest(url, request, timeLimit, signal);
}

/**
 * Parses a reply after replacing each "&" by a blank, because texts of the reply may be sent back later in requests in
 * which "&" separates two fields. Replies can have several megabytes, so the whole text is changed in one step, and not
 * each value after parsing. An "&" can also be written as "\u0026".
 */
function parseReply(json: string): unknown {
  const plain = json.replaceAll('&', ' ');
  const escaped = /\\(?:u0026|.)/g;
  return JSON.parse(
    plain.includes('\\u0026') ? plain.replace(escaped, (text) => (text === '\\u0026' ? ' ' : text)) : plain,
  );
}

/** Returns the text as it would be in a reply, to compare a stored text with a text from the server. */
export const asInReply = (text: string): string => text.replaceAll('&', ' ').trim();

function readStatus(reply: unknown): StatusCode {
  if (reply === null) return STATUS_CODE.WARNING;
  if (typeof reply !== 'object') return reply ? STATUS_CODE.OK : STATUS_CODE.ERROR;
  const { faultstring } = reply as { faultstring?: unknown };
  return faultstring === undefined || faultstring === null ? STATUS_CODE.OK : STATUS_CODE.ERROR;
}

export async function invokeMethod(
  request: ServiceRequest,
  timeLimit?: number,
  signal?: AbortSignal,
): Promise<Reply> {
  try {
    const reply = await syncAjax(request.url, request.parameters, timeLimit, signal);
    trelvo.lastAjaxErrorThrown = '';
    return { status: readStatus(reply), data: reply };
  } catch (error) {
    trelvo.lastAjaxErrorThrown = String(error);
    const status = (error as Error).cause;
    const isRefused = status === 401 || status === 403;
    return { status: STATUS_CODE.ERROR, data: undefined, isSilent: typeof status !== 'number', isRefused };
  }
}
