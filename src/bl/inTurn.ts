/** For what can be asked for faster than it is done, as scans are: each is worked off once those before it have ended. */
interface InTurn {
  /** Settles with the work, whose failure stops no other. */
  add<T>(work: () => Promise<T>): Promise<T>;
  /** Resolves when all that was added has ended. */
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
