/**
 * Sends a request to the server and says what the reply means for the caller. Nothing here rejects: a caller
 * looks at the status, and chooses the message that the user sees.
 */
import { STATUS_CODE, type StatusCode } from './enums.ts';
import { trelvo } from './trelvo.ts';
import { version } from './version.ts';

export interface ServiceRequest {
  readonly name: string;
  /** The request object as JSON text, without the version, which is added when it is sent. */
  readonly parameters: string;
  readonly url: string;
}

export interface Reply {
  readonly status: StatusCode;
  /**
   * `undefined` when no reply of the server's has come: there is no connection, the time was up, or the sign-on page
   * of a guest network has answered in its place. `null` is a reply.
   */
  readonly data: unknown;
  /** Nothing has come back at all. A server that refuses a request with an HTTP status is there. */
  readonly isSilent?: boolean;
  /** It wants to know first who is asking. */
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

/** The server knows the version of its services, not the app's. */
export function getServiceVersion(appVersion: string): string {
  return serviceVersions[appVersion] ?? '7.1.0';
}

/**
 * The parsed reply; rejects when none arrives within the time, in milliseconds, or before the signal, or it is no JSON. The
 * request is never repeated.
 */
export async function postRequest(
  url: string,
  request: object,
  timeLimit: number,
  signal?: AbortSignal,
): Promise<unknown> {
  signal?.throwIfAborted();
  // Not every phone that is in use has `AbortSignal.any`.
  const either = new AbortController();
  const end = () => either.abort();
  AbortSignal.timeout(timeLimit).addEventListener('abort', end);
  signal?.addEventListener('abort', end);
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
    signal?.removeEventListener('abort', end);
  }
}

/** Adds the version of the services, which they all want. */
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
 * "&" separates fields in texts that are sent back later, so no text and no name of a reply keeps one. The
 * reply is changed before it is parsed, since some replies are megabytes long; an "&" may arrive escaped.
 */
function parseReply(json: string): unknown {
  const plain = json.replaceAll('&', ' ');
  const escaped = /\\(?:u0026|.)/g;
  return JSON.parse(
    plain.includes('\\u0026') ? plain.replace(escaped, (text) => (text === '\\u0026' ? ' ' : text)) : plain,
  );
}

/** A text of this device, to be compared with one that has come back. */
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
