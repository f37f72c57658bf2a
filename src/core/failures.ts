/** Creates errors with the number and the text that the user sees. */
import { message } from './messages.ts';
import { NumberedError } from './NumberedError.ts';

/** The message for a failure: its number and its label key, or a text that is shown without a number. */
export type Failure = readonly [number: number, key: string] | string;

export function failureError(failure: Failure, cause: unknown): NumberedError {
  const [number, text] =
    typeof failure === 'string' ? [undefined, failure] : [failure[0], message(failure[1])];
  return new NumberedError(number, text, { cause });
}

/** Returns a copy of the error with another paragraph at the end of its text. */
export const withText = ({ number, text, cause }: NumberedError, more: string): NumberedError =>
  new NumberedError(number, `${text}\n\n${more}`, { cause });

/**
 * Runs `step`. If `step` fails, throws an error with the given message. An error that already has a message for the
 * user is thrown unchanged.
 */
export async function failingWith<T>(failure: Failure, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (cause) {
    throw cause instanceof NumberedError ? cause : failureError(failure, cause);
  }
}
