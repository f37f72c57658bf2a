import type { Reply } from '../core/requests.ts';

/** The cause of a failure when a request got no answer at all: the next one would fare no better. */
export class Silence extends Error {
  static of({ isSilent }: Reply): ErrorOptions {
    return isSilent ? { cause: new Silence() } : {};
  }

  /** Whether it stands at the bottom of the failure. */
  static isBehind(error: unknown): boolean {
    return error instanceof Error && (error instanceof Silence || Silence.isBehind(error.cause));
  }
}
