import type { Reply } from '../core/requests.ts';

/** The cause of an error if the server did not answer at all. The next request would probably fail, too. */
export class Silence extends Error {
  static of({ isSilent }: Reply): ErrorOptions {
    return isSilent ? { cause: new Silence() } : {};
  }

  /** True if the error, or one of its causes, is a `Silence`. */
  static isBehind(error: unknown): boolean {
    return error instanceof Error && (error instanceof Silence || Silence.isBehind(error.cause));
  }
}
