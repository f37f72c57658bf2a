/**
 * A failure that the user will see: the text of the message and the number that names the place in the
 * program. A few failures have a text but no number.
 */
export class NumberedError extends Error {
  override readonly name = 'NumberedError';

  constructor(
    readonly text: string,
    readonly number?: number,
    options?: ErrorOptions,
  ) {
    super(number === undefined ? text : `${text} (${number})`, options);
  }
}
