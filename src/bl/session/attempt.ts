/** One try to sign in, as its steps hand it on. */
export interface Attempt {
  /** Aborted when the attempt no longer counts. */
  readonly signal: AbortSignal;
  /** Puts a question to the user, who may say no. The screen knows how. */
  readonly ask: (number: number, text: string) => Promise<boolean>;
}
