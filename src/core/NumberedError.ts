/**
 * An error whose message is shown to the user. `text` is this message. `number` tells the support team where in the
 * program the error was created. A few errors have no number.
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
