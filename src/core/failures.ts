/** Gives errors the number and the text that the user sees. */
import { message } from './messages.ts';
import { NumberedError } from './NumberedError.ts';

/** The number and the label key of a message, or a text that has no number. */
export type Failure = readonly [number: number, key: string] | string;

export function failureError(failure: Failure, cause: unknown): NumberedError {
  const [number, text] =
    typeof failure === 'string' ? [undefined, failure] : [failure[0], message(failure[1])];
  return new NumberedError(number, text, { cause });
}

/** Returns the same error with another paragraph in its text. */
export const withText = ({ number, text, cause }: NumberedError, more: string): NumberedError =>
  new NumberedError(number, `${text}\n\n${more}`, { cause });

/** Runs the step. Gives an error the message of `failure`, unless the error already has a message for the user. */
export async function failingWith<T>(failure: Failure, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (cause) {
    throw cause instanceof NumberedError ? cause : failureError(failure, cause);
  }
}
