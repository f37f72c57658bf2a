/** Gives a step that fails the words and the number with which the user hears of it. */
import { message } from './messages.ts';
import { NumberedError } from './NumberedError.ts';

/** A message by its key, with its number, or a text that has no number. */
export type Failure = readonly [key: string, number: number] | string;

export function failureError(failure: Failure, cause: unknown): NumberedError {
  return typeof failure === 'string'
    ? new NumberedError(failure, undefined, { cause })
    : new NumberedError(message(failure[0]), failure[1], { cause });
}

/** Runs the step. An error that has words for the user already keeps them. */
export async function failingWith<T>(failure: Failure, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (cause) {
    throw cause instanceof NumberedError ? cause : failureError(failure, cause);
  }
}
