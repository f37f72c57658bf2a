/** The types of all services. A service is a function that receives the values of a request and returns the answer. */
import type { Sample } from '../data/sample.ts';
import type { User } from '../data/users.ts';

type Value = string | readonly (string | number)[] | undefined;

/** The values of one request. For a missing value the app sends "", "null" or "undefined", which all become "". */
export class Parameters {
  constructor(readonly values: Readonly<Record<string, Value>>) {}

  text(name: string): string {
    const value = this.values[name];
    return typeof value === 'string' && value !== 'null' && value !== 'undefined' ? value : '';
  }

  /** Returns 0 for a missing value. */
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

  /** Reads ids with "," between them. */
  ids(name: string): number[] {
    return this.text(name).split(',').filter(Boolean).map(Number);
  }
}

export interface Context {
  readonly sample: Sample;
  readonly user: User;
  /** The address at which the app has reached this server, without a path. */
  readonly origin: string;
}

export type Service = (parameters: Parameters, context: Context) => unknown;

export type Services = Readonly<Record<string, Service>>;

/** Creates the answer for a failed request. The app recognises this answer for every service. */
export function fault(text: string): { faultstring: string } {
  return { faultstring: text };
}
