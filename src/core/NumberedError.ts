/** An error with a `text` for the user. `number` tells the support team where in the program the error was created. */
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
