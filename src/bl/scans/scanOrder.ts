/**
 * Decides which scans belong to one box. Most boxes have one barcode for the catalog number and another for the lot.
 * Two scans are added without a question if they are in the usual order: the number first, or the lot first if the user
 * has confirmed this order. In the other order, a scan may have been missed, and all following boxes would get wrong
 * lots. So the app asks whether both scans are on one box.
 *
 * If the user answers "Yes", the order of these two scans becomes the usual order. Exception: if boxes were added in
 * the former usual order since the last question, that order stays. The user has then probably made a single mistake:
 * they scanned the wrong barcode first, and the other barcode because the page asked for it.
 *
 * After a "No", it is unclear where the next box begins. So the app also asks about the next two scans, in any order.
 */
export interface Scan {
  /** The kind `text` means a plain text that is not in the catalog: a lot, or the number of a new item. */
  readonly kind: 'item' | 'number' | 'lot' | 'text' | 'refused';
  readonly text: string;
  /** The catalog number in capitals, or the lot if the scan contains no number. */
  readonly name: string;
  /** The lot, if the scan contains a number and a lot. */
  readonly lot?: string | undefined;
  /** True if the previous scan was probably on another box. The app then asks about the next scan. */
  readonly isApart?: boolean;
}

/** What the app remembers for the next scan. */
export interface Scanned {
  /** A number that waits for its lot, or a lot that waits for its number. */
  readonly first?: Scan;
  /** The previous scan, if it completed a box without a question. */
  readonly last?: Scan;
  /** True if a number was just refused. Its lot is then refused too. */
  readonly isLotRefused?: boolean;
  /** The boxes that were added with two scans since the last question to the user. */
  readonly made: readonly Implant[];
  /**
   * The box for which the user has just answered "Yes". If its number or lot is scanned again, this can be the same
   * box, or another box with equal barcodes.
   */
  readonly confirmed?: Implant;
}

/** The scans of one box. */
export interface Implant {
  readonly number: Scan;
  readonly lot?: Scan;
}

export const textsOf = ({ number, lot }: Implant) => ({ catalog: number.text, lot: lot?.text ?? '' });

/** The result of a scan. */
export interface Step {
  readonly next: Scanned;
  readonly implant?: Implant;
  /** Scans that are not added, because their lot or number is missing. */
  readonly alone?: readonly Scan[];
  /** The scan that began a box, if this barcode is usually scanned second. */
  readonly early?: Scan;
  /** A scan that repeats the previous scan. Only the user can see whether this is another box with equal barcodes. */
  readonly repeated?: Scan;
  readonly question?: Question;
}

/** Asks the user whether the number and the lot are on one box. */
interface Question {
  readonly implant: Implant;
  readonly yes: Step;
  readonly no: Step;
  /** The usual order from now on, if the user answers "Yes". True if the lot is scanned before the number. */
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
  // The lot of a refused number is refused too, even if the lot was scanned first.
  if (scan.kind === 'refused')
    return { next: { made, isLotRefused: first?.kind !== 'lot' && !scan.lot }, alone };
  if (scan.kind === 'lot' && isLotRefused) return { next: { made }, alone: [scan] };
  if (!first || (scan.kind !== 'text' && scan.kind === first.kind)) {
    const isApart = isSame(scan, confirmed?.number) || isSame(scan, confirmed?.lot);
    return wait({ ...scan, isApart }, isLotFirst, before, alone);
  }
  // If the user scans lots first, a plain text after a lot can be a new catalog number or the next lot.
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
