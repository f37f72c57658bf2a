/**
 * The road of every reference list from the server into its table: one request, a look at what came, the list in
 * the place of the old one, and the new count. Until a good reply is in hand, and when it cannot be stored, the
 * old list stays.
 */
import { STATUS_CODE } from '../core/enums.ts';
import { type Failure, failingWith } from '../core/failures.ts';
import type { Id } from '../core/id.ts';
import type { Reply } from '../core/requests.ts';
import { requireOpen } from '../database/customerDatabase.ts';
import { requireSession } from './endedSession.ts';
import { methods, type ServiceValues } from './methods.ts';
import type { ListService, ServiceName } from './services.ts';
import { Silence } from './silence.ts';

/** How many entries of a list there are: a number, or for kits a text such as "3 (40)", with their items. */
export type Count = number | string;

/** `onUpdate` is told how many entries of the list the user has now. `total` is how many the server has, if known. */
export type Download = (
  customer: string,
  userId: Id,
  sessionId: string,
  onUpdate?: (count: Count) => void,
  total?: Count,
) => Promise<void>;

type ServicesTaking<Values> = {
  [Name in ServiceName]: Values extends ServiceValues<Name> ? Name : never;
}[ServiceName];

/** A service, or one of several that take the same, and its values. */
type ServiceCall = {
  [Name in ServiceName]: [service: ServicesTaking<ServiceValues<Name>>, values: ServiceValues<Name>];
}[ServiceName];

/** The data of a good reply; rejects for any other. */
export async function requestData<T>(...[service, values]: ServiceCall): Promise<T> {
  const send = methods[service] as (values: ServiceCall[1]) => Promise<Reply>;
  const reply = await send(values);
  if (reply.status === STATUS_CODE.OK) return reply.data as T;
  const { customer, sessionId, sessionID = sessionId } = values as Readonly<Record<string, unknown>>;
  await requireSession({ customer: String(customer), sessionId: String(sessionID) }, reply);
  throw new Error(`${service} has failed.`, Silence.of(reply));
}

/** Rejects also when the server sends something that is no list. */
export async function requestList<Entry>(...call: ServiceCall): Promise<Entry[]> {
  const list = await requestData<Entry[]>(...call);
  if (!Array.isArray(list)) throw new Error(`${call[0]} gave no list.`);
  return list;
}

interface ListDownload<Entry> {
  readonly service: ListService;
  /** Asks for the whole list at once unless it says otherwise. Services that know no pages are not sent it. */
  readonly page?: { readonly numRecords: number; readonly requestNum: number };
  readonly table: {
    replaceAll(userId: Id, list: readonly Entry[]): Promise<void>;
    count(userId: Id): Promise<number>;
  };
  readonly requestError: Failure;
  readonly storeError: Failure;
}

/** The download of a list that one service gives and one table holds. */
export function listDownload<Entry>(list: ListDownload<Entry>): Download {
  const { service, page = { numRecords: 999, requestNum: 0 }, table, requestError, storeError } = list;
  return async (customer, userId, sessionId, onUpdate) => {
    const entries = await failingWith(requestError, () =>
      requestList<Entry>(service, { customer, sessionId, ...page }),
    );
    await failingWith(storeError, async () => {
      requireOpen(customer);
      await table.replaceAll(userId, entries);
      onUpdate?.(await table.count(userId));
    });
  };
}
