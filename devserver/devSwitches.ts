/**
 * The `/dev/...` paths, through which a person or a test looks at what the app sent and makes the company
 * misbehave: `GET` and `DELETE /dev/requests`, `GET /dev/countBatches` (what was counted, by batch), `POST /dev/reply`
 * (a `ReplyOrder`), `POST /dev/line` (a `Line`), `POST /dev/reset`, and a `POST` to each of `dataSwitches`, which change
 * what the company knows.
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
 * How the next `times` requests of a service are answered. With nothing but `times`, they are answered normally; with 0
 * what was ordered before is forgotten.
 */
export interface ReplyOrder {
  readonly service: string;
  readonly times?: number;
  /** HTTP status; the request is then not carried out. */
  readonly status?: number;
  /** Sent as JSON in place of the real reply; the request is then not carried out. */
  readonly body?: unknown;
  /** Sent as it stands, for replies that are empty or no JSON. */
  readonly text?: string;
  /** Seconds before anything is done or answered. */
  readonly delay?: number;
  /**
   * No answer: the connection breaks before (also `true`) or after the request was carried out. "unseen": after that, and
   * before an answer begins, upon which a browser sends the request again by itself.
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

  /** `{"customer": "north", "SSOEnabled": true}`; a customer that is new to the company is added. */
  customer({ customer, SSOEnabled }, { customers }) {
    customers.set(String(customer), { SSOEnabled: SSOEnabled === true });
  },

  /** Fields of the branch settings, changed in every branch and in the default manufacturer that overrules them. */
  settings(changes, { branchSettings, defaultManufacturer }) {
    for (const settings of branchSettings) Object.assign(settings, changes);
    Object.assign(defaultManufacturer, changes);
  },

  /** `{"caseId": 2101}`: the case counts as changed from now on. */
  touchCase({ caseId }, sample) {
    markAsChanged(findCase(sample, caseId), sample);
  },

  /** `{"caseId": 2101}`: no list holds the case any longer. */
  dropCase({ caseId }, sample) {
    findCase(sample, caseId).isHidden = true;
  },

  /** `{"field": "hospitals", "by": 1}`: the count of that list is wrong by so much. */
  raiseCount({ field, by = 1 }, { countErrors }) {
    countErrors.set(String(field), Number(by));
  },
};

/** A server that runs for days must not fill the memory with what it was once asked. */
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

  /** Orders of one service are used up one after the other. */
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

  /** The sample as at the start, nothing recorded, no answer ordered, and a fast line. */
  private reset(): void {
    this.requests.length = 0;
    this.orders.clear();
    setLine({});
    this.resetSample();
  }
}
