/**
 * Decides which scans make an implant. If the user misses one scan, the following boxes must not all get the lot of the
 * next box. So two scans make an implant automatically only in the user's usual order, which is the number first until
 * the user confirms another. For two scans in the other order, the user is asked whether they are on one box.
 *
 * A "Yes" changes the usual order only if no implants were made in it since the last question. Otherwise the user may
 * only have scanned what the page had asked for. After a "No", or no answer, it is unclear where the next box begins.
 * The user is then asked about the next two scans in either order.
 */
export interface Scan {
  /** `text` is a plain text that is not in the catalog. It can be a new number, or a lot. */
  readonly kind: 'item' | 'number' | 'lot' | 'text' | 'refused';
  /** The text as the scanner has sent it. */
  readonly text: string;
  /** The number, or the lot if there is no number, in capitals. */
  readonly name: string;
  /** The lot, if the scan contains a whole item. */
  readonly lot?: string | undefined;
  /** True if the scan before was probably on another box. The user is then asked about this scan and the next one. */
  readonly isApart?: boolean;
}

/** What the result of the next scan depends on. */
export interface Scanned {
  /** A number or a lot that waits for its other half. */
  readonly first?: Scan;
  /** The scan that has just completed an implant. */
  readonly last?: Scan;
  /** True if the last number was refused and its lot may still follow. */
  readonly isLotRefused?: boolean;
  /** The implants made from two scans since the user was last asked. */
  readonly made: readonly Implant[];
  /** The implant that was just confirmed. A new scan of its number or lot can be of the same box or an equal one. */
  readonly confirmed?: Implant;
}

export interface Implant {
  readonly number: Scan;
  readonly lot?: Scan;
}

/** Returns the texts to enter for an implant. */
export const textsOf = ({ number, lot }: Implant) => ({ catalog: number.text, lot: lot?.text ?? '' });

/** The result of a scan. */
export interface Step {
  readonly next: Scanned;
  readonly implant?: Implant;
  /** Scans that make no implant. Those of kind `text` were taken for numbers. */
  readonly alone?: readonly Scan[];
  /** A scan that came out of order and waits for its other half. */
  readonly early?: Scan;
  /** A scan that repeats the one before. Only the user can see whether it is the same box or another one. */
  readonly repeated?: Scan;
  readonly question?: Question;
}

/** Asks the user whether the number and the lot are on one box. */
interface Question {
  readonly implant: Implant;
  readonly yes: Step;
  readonly no: Step;
  /** The user's usual order after a "Yes". */
  readonly isLotFirst: boolean;
}

export const nothingYet: Scanned = { made: [] };

const isSame = (one: Scan, other?: Scan) => one.kind === other?.kind && one.name === other.name;

const isPartOf = ({ name }: Scan, item: Scan) => name === item.name || name === item.lot;

function wait(scan: Scan, isLotFirst: boolean, { made }: Scanned, alone: readonly Scan[] = []): Step {
  const isEarly = scan.kind === (isLotFirst ? 'number' : 'lot');
  return { next: { first: scan, made }, alone, ...(isEarly && { early: scan }) };
}

export function take(scan: Scan, before: Scanned, isLotFirst: boolean): Step {
  const { first, last, isLotRefused, made, confirmed } = before;
  const alone = first ? [first] : [];
  if (isSame(scan, last) || isSame(scan, first)) return { next: before, repeated: scan };
  if (scan.kind === 'item') {
    return { next: { made }, implant: { number: scan }, alone: alone.filter((one) => !isPartOf(one, scan)) };
  }
  // If a number is refused, its lot is dropped too, whichever of them was scanned first.
  if (scan.kind === 'refused')
    return { next: { made, isLotRefused: first?.kind !== 'lot' && !scan.lot }, alone };
  if (scan.kind === 'lot' && isLotRefused) return { next: { made }, alone: [scan] };
  if (!first || (scan.kind !== 'text' && scan.kind === first.kind)) {
    const isApart = isSame(scan, confirmed?.number) || isSame(scan, confirmed?.lot);
    return wait({ ...scan, isApart }, isLotFirst, before, alone);
  }
  // After a lot, or a text that can be one, a text that the catalog lacks can be a new number or the next lot.
  const isUnsure = isLotFirst && scan.kind === 'text' && first.kind !== 'number';
  const isLotBefore = first.kind === 'lot' || scan.kind === 'number' || isUnsure;
  const implant = isLotBefore ? { number: scan, lot: first } : { number: first, lot: scan };
  if (isLotBefore === isLotFirst && !isUnsure && !first.isApart) {
    return { next: { last: scan, made: [...made, implant] }, implant };
  }
  const dropped: Scan = isLotBefore ? { ...first, kind: 'lot' } : first;
  return {
    next: before,
    question: {
      implant,
      yes: { next: { made: [], confirmed: implant }, implant },
      no: wait({ ...scan, isApart: true }, isLotFirst, nothingYet, [dropped]),
      isLotFirst: made.length > 0 ? isLotFirst : isLotBefore,
    },
  };
}
