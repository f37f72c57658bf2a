/**
 * An error that is shown to the user. `text` is the message. `number` tells the support team the place in the program;
 * a few errors have none.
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
