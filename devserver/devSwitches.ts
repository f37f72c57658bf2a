/**
 * The `/dev/...` paths, with which developers and tests read what the app has sent, and make the company answer
 * wrongly:
 * - `GET /dev/requests` returns the requests of the app, and `DELETE` empties this list.
 * - `GET /dev/countBatches` returns the counted units by batch.
 * - `POST /dev/reply` orders how a service answers (`ReplyOrder`).
 * - `POST /dev/line` makes the connection slow (`Line`).
 * - `POST /dev/reset` restores the original data.
 * - A `POST` to the name of one of the `dataSwitches` changes the company's data.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { markAsChanged, type Sample } from './data/sample.ts';
import type { SurgicalCase } from './data/surgicalCase.ts';
import { readBody, sendJson } from './httpMessages.ts';
import { type Line, setLine } from './line.ts';

export interface RecordedRequest {
  readonly service: string;
  readonly parameters: Record<string, unknown>;
  readonly time: string;
}

/**
 * How the next `times` requests of a service are answered. If only `times` is given, they are answered normally. 0
 * deletes earlier orders for the service.
 */
export interface ReplyOrder {
  readonly service: string;
  readonly times?: number;
  /** The HTTP status of the answer. The request itself is then not carried out. */
  readonly status?: number;
  /** An answer that is sent as JSON. The request itself is then not carried out. */
  readonly body?: unknown;
  /** An answer that is sent unchanged, for answers that are empty or not JSON. */
  readonly text?: string;
  /** Seconds to wait before the request is carried out and answered. */
  readonly delay?: number;
  /**
   * Breaks the connection instead of answering: "before" (or `true`) or "after" the request is carried out. "unseen" is
   * like "after", but no part of an answer is sent, so that the browser itself sends the request again.
   */
  readonly drop?: boolean | 'before' | 'after' | 'unseen';
}

interface PreparedReply {
  readonly delay: number;
  readonly drop: 'before' | 'after' | 'unseen' | undefined;
  readonly instead: { status: number; text: string } | undefined;
}

type Switch = (order: Record<string, unknown>, sample: Sample) => void;

function found<T>(value: T | undefined, what: string): T {
  if (value === undefined) throw new Error(`The sample company has no ${what}.`);
  return value;
}

function findCase({ cases }: Sample, id: unknown): SurgicalCase {
  return found(cases.get(Number(id)), `case ${id}`);
}

const dataSwitches: Readonly<Record<string, Switch>> = {
  /** `{"user": "rep7", "roles": [2], "build": "25.1.0", "required": "Y", "pswdLastSet": "2030-01-31", "password": "weak"}` */
  user({ user: userName, ...changes }, { users }) {
    const user = users.find((candidate) => candidate.userName === userName);
    Object.assign(found(user, `user ${userName}`), changes);
  },

  /** `{"customer": "north", "SSOEnabled": true}`. An unknown customer is added. */
  customer({ customer, SSOEnabled }, { customers }) {
    customers.set(String(customer), { SSOEnabled: SSOEnabled === true });
  },

  /** Changes settings of all branches, and also of the default manufacturer, which has priority over the branches. */
  settings(changes, { branchSettings, defaultManufacturer }) {
    for (const settings of branchSettings) Object.assign(settings, changes);
    Object.assign(defaultManufacturer, changes);
  },

  /** `{"caseId": 2101}` changes the case's time of the last change, so that the app downloads the case. */
  touchCase({ caseId }, sample) {
    markAsChanged(findCase(sample, caseId), sample);
  },

  /** `{"caseId": 2101}` removes the case from all lists. */
  dropCase({ caseId }, sample) {
    findCase(sample, caseId).isHidden = true;
  },

  /** `{"field": "hospitals", "by": 1}` adds 1 to the count of this list, so that the count is wrong. */
  raiseCount({ field, by = 1 }, { countErrors }) {
    countErrors.set(String(field), Number(by));
  },
};

/** The number of recorded requests. Older ones are deleted, because a server may run for days. */
const longestList = 5000;

export class DevSwitches {
  private readonly requests: RecordedRequest[] = [];
  private readonly orders = new Map<string, { left: number; reply: PreparedReply }[]>();

  constructor(private readonly resetSample: () => void) {}

  record(service: string, parameters: Record<string, unknown>): void {
    this.requests.push({ service, parameters, time: new Date().toISOString() });
    if (this.requests.length > longestList) this.requests.shift();
  }

  orderReply({ service, times = 1, status, body, text, delay = 0, drop }: ReplyOrder): void {
    if (times === 0) {
      this.orders.delete(service);
      return;
    }
    const isReplaced = status !== undefined || body !== undefined || text !== undefined;
    const queue = this.orders.get(service) ?? [];
    queue.push({
      left: times,
      reply: {
        delay,
        drop: drop === true ? 'before' : drop || undefined,
        instead: isReplaced ? { status: status ?? 200, text: text ?? JSON.stringify(body) ?? '' } : undefined,
      },
    });
    this.orders.set(service, queue);
  }

  /** Returns the first order for the service. An order is deleted after it was used `times` times. */
  takeReply(service: string): PreparedReply | undefined {
    const queue = this.orders.get(service);
    const order = queue?.[0];
    if (!queue || !order) return undefined;
    order.left -= 1;
    if (order.left <= 0) queue.shift();
    return order.reply;
  }

  async handle(
    path: string,
    request: IncomingMessage,
    response: ServerResponse,
    sample: Sample,
  ): Promise<void> {
    const name = path.slice('/dev/'.length);
    if (name === 'requests' && request.method === 'GET') return sendJson(response, this.requests);
    if (name === 'requests' && request.method === 'DELETE') {
      this.requests.length = 0;
      return sendJson(response, {});
    }
    if (name === 'countBatches' && request.method === 'GET') {
      return sendJson(response, Object.fromEntries(sample.countBatches));
    }
    const perform = this.findSwitch(name);
    if (!perform || request.method !== 'POST') {
      return sendJson(response, { error: `No switch: ${request.method} ${path}` }, 404);
    }
    const order = JSON.parse((await readBody(request)) || '{}') as Record<string, unknown>;
    perform(order, sample);
    return sendJson(response, {});
  }

  private findSwitch(name: string): Switch | undefined {
    if (name === 'reply') return (order) => this.orderReply(order as unknown as ReplyOrder);
    if (name === 'line') return (order) => setLine(order as Line);
    if (name === 'reset') return () => this.reset();
    return Object.hasOwn(dataSwitches, name) ? dataSwitches[name] : undefined;
  }

  /** Restores the original data, deletes all recorded requests and orders, and makes the connection fast. */
  private reset(): void {
    this.requests.length = 0;
    this.orders.clear();
    setLine({});
    this.resetSample();
  }
}
