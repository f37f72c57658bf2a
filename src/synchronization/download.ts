/** Downloads lists from the server into their tables. The old list stays until a valid new list is stored. */
import { STATUS_CODE } from '../core/enums.ts';
import { type Failure, failingWith } from '../core/failures.ts';
import type { Id } from '../core/id.ts';
import type { Reply } from '../core/requests.ts';
import { requireOpen } from '../database/customerDatabase.ts';
import { requireSession } from './endedSession.ts';
import { methods, type ServiceValues } from './methods.ts';
import type { ListService, ServiceName } from './services.ts';
import { Silence } from './silence.ts';

/** The number of entries in a list. For kits, a text such as "3 (40)": the number of kits, and of the items in them. */
export type Count = number | string;

/**
 * Downloads one list. `onUpdate` receives the number of stored entries. `total`: the number of entries on the server,
 * if it is known.
 */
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

/**
 * A service, and the values that are sent to it. `service` can also have a union type, such as `'getHospitalsV4' |
 * 'getAddressesV4'`, if all its services take the same values.
 */
type ServiceCall = {
  [Name in ServiceName]: [service: ServicesTaking<ServiceValues<Name>>, values: ServiceValues<Name>];
}[ServiceName];

/** Returns the data of the reply. Rejects if the reply is not valid or reports an error. */
export async function requestData<T>(...[service, values]: ServiceCall): Promise<T> {
  const send = methods[service] as (values: ServiceCall[1]) => Promise<Reply>;
  const reply = await send(values);
  if (reply.status === STATUS_CODE.OK) return reply.data as T;
  const { customer, sessionId, sessionID = sessionId } = values as Readonly<Record<string, unknown>>;
  await requireSession({ customer: String(customer), sessionId: String(sessionID) }, reply);
  throw new Error(`${service} has failed.`, Silence.of(reply));
}

/** Like `requestData`, but also rejects if the reply is not a list. */
export async function requestList<Entry>(...call: ServiceCall): Promise<Entry[]> {
  const list = await requestData<Entry[]>(...call);
  if (!Array.isArray(list)) throw new Error(`${call[0]} gave no list.`);
  return list;
}

interface ListDownload<Entry> {
  readonly service: ListService;
  /**
   * The part of the list to request, by default the whole list. Not sent if the service always returns the whole list.
   */
  readonly page?: { readonly numRecords: number; readonly requestNum: number };
  readonly table: {
    replaceAll(userId: Id, list: readonly Entry[]): Promise<void>;
    count(userId: Id): Promise<number>;
  };
  readonly requestError: Failure;
  readonly storeError: Failure;
}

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
