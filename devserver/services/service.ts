/** What a service is: one function from what the app sent to what it gets back. */
import type { Sample } from '../data/sample.ts';
import type { User } from '../data/users.ts';

type Value = string | readonly (string | number)[] | undefined;

/** The values of one request. "", "null" and "undefined" are what the app sends for no value. */
export class Parameters {
  constructor(readonly values: Readonly<Record<string, Value>>) {}

  text(name: string): string {
    const value = this.values[name];
    return typeof value === 'string' && value !== 'null' && value !== 'undefined' ? value : '';
  }

  /** 0 for no value. */
  number(name: string): number {
    return Number(this.text(name)) || 0;
  }

  list(name: string): readonly (string | number)[] {
    const value = this.values[name];
    return Array.isArray(value) ? value : [];
  }

  texts(name: string): string[] {
    return this.list(name).map(String);
  }

  /** Ids that were joined by ",". */
  ids(name: string): number[] {
    return this.text(name).split(',').filter(Boolean).map(Number);
  }
}

export interface Context {
  readonly sample: Sample;
  readonly user: User;
  /** The address under which the app reached this server, without a path. */
  readonly origin: string;
}

export type Service = (parameters: Parameters, context: Context) => unknown;

export type Services = Readonly<Record<string, Service>>;

/** What the app shows or counts as a refusal, whatever the service. */
export function fault(text: string): { faultstring: string } {
  return { faultstring: text };
}
