/**
 * A failure that the user will see: the number that names the place in the program, and the text of the message. A
 * few failures have no number.
 */
export class NumberedError extends Error {
  override readonly name = 'NumberedError';

  constructor(
    readonly number: number | undefined,
    readonly text: string,
    options?: ErrorOptions,
  ) {
    super(number === undefined ? text : `${text} (${number})`, options);
  }
}
