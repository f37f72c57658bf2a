/**
 * The road of every reference list from the server into its table: one request, a look at what came, the list in
 * the place of the old one, and the new count. Until a good reply is in hand, and when it cannot be stored, the
 * old list stays.
 */
import { STATUS_CODE } from '../core/enums.ts';
import { type Failure, failingWith } from '../core/failures.ts';
import type { Id } from '../core/id.ts';
import { requireOpen } from '../database/customerDatabase.ts';
import { methods, type ServiceValue } from './methods.ts';
import type { ServiceName } from './services.ts';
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

type Values = readonly ServiceValue[];

/** The data of a good reply; rejects for any other. */
export async function requestData<T>(service: ServiceName, values: Values): Promise<T> {
  const reply = await methods[service](values as never);
  if (reply.status !== STATUS_CODE.OK) throw new Error(`${service} has failed.`, Silence.of(reply));
  return reply.data as T;
}

/** Rejects also when the server sends something that is no list. */
export async function requestList<Entry>(service: ServiceName, values: Values): Promise<Entry[]> {
  const list = await requestData<Entry[]>(service, values);
  if (!Array.isArray(list)) throw new Error(`${service} gave no list.`);
  return list;
}

interface ListDownload<Entry> {
  readonly service: ServiceName;
  /** What the service takes after the customer and the session; 999 and 0 ask for the whole list at once. */
  readonly values?: Values;
  readonly table: {
    replaceAll(userId: Id, list: readonly Entry[]): Promise<void>;
    count(userId: Id): Promise<number>;
  };
  readonly requestError: Failure;
  readonly storeError: Failure;
}

/** The download of a list that one service gives and one table holds. */
export function listDownload<Entry>(list: ListDownload<Entry>): Download {
  const { service, values = [999, 0], table, requestError, storeError } = list;
  return async (customer, userId, sessionId, onUpdate) => {
    const entries = await failingWith(requestError, () =>
      requestList<Entry>(service, [customer, sessionId, ...values]),
    );
    await failingWith(storeError, async () => {
      requireOpen(customer);
      await table.replaceAll(userId, entries);
      onUpdate?.(await table.count(userId));
    });
  };
}
