/**
 * The case that is open to its user. No deletion takes anything of it away, whatever the server lists and whichever
 * days are to be kept: what is entered next would have no row to stand in. A deletion asks when its turn has come,
 * since the case may have been opened after it was called. No sync sends the case or brings another one in its place.
 */
interface Case {
  /** Another one once the server has accepted the case. */
  readonly id: number;
}

let inUse: Case | undefined;

export const caseInUse = {
  get: (): Case | undefined => inUse,
  /** 0 for none. */
  id: (): number => inUse?.id ?? 0,
  set(openCase: Case | undefined): void {
    inUse = openCase;
  },
};
