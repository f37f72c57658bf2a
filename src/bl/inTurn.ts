/** Runs pieces of work one after another. For example, users can scan faster than the app can store the scans. */
interface InTurn {
  /** Starts the work when all earlier work has ended or failed. */
  add<T>(work: () => Promise<T>): Promise<T>;
  /** Resolves when all work added before this call has ended. */
  settled(): Promise<void>;
}

export function inTurn(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return {
    add(work) {
      const turn = last.then(work);
      last = turn.catch(() => undefined);
      return turn;
    },
    async settled() {
      await last;
    },
  };
}
