/** Gives a step that fails the number and the words with which the user hears of it. */
import { message } from './messages.ts';
import { NumberedError } from './NumberedError.ts';

/** A message by its number and its key, or a text that has no number. */
export type Failure = readonly [number: number, key: string] | string;

export function failureError(failure: Failure, cause: unknown): NumberedError {
  const [number, text] =
    typeof failure === 'string' ? [undefined, failure] : [failure[0], message(failure[1])];
  return new NumberedError(number, text, { cause });
}

/** The same failure, with more to read. */
export const withText = ({ number, text, cause }: NumberedError, more: string): NumberedError =>
  new NumberedError(number, `${text}\n\n${more}`, { cause });

/** Runs the step. An error that has words for the user already keeps them. */
export async function failingWith<T>(failure: Failure, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (cause) {
    throw cause instanceof NumberedError ? cause : failureError(failure, cause);
  }
}
