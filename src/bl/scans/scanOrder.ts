/**
 * Which scans make an implant. A missed scan must not give every box behind it the lot of the next one. So two scans make
 * an implant by themselves only in the order that their user keeps: the number first, until he says otherwise. Whatever
 * comes in the other order waits, and he is asked. A single box after others in his order is no new one: he may only
 * have scanned what the page had asked him for. After a "No", or no answer, nothing tells where the next box begins: he is
 * asked about the next two in either order.
 */
export interface Scan {
  /** A plain text that the catalog lacks can be a new number, or a lot. */
  readonly kind: 'item' | 'number' | 'lot' | 'text' | 'refused';
  /** As the scanner gave it. */
  readonly text: string;
  /** The number, or the lot if there is no number, in capitals. */
  readonly name: string;
  /** Of a whole item. */
  readonly lot?: string | undefined;
  /** The one before was not on its box, as far as anyone has said. */
  readonly isApart?: boolean;
}

/** What the next scan depends on. */
export interface Scanned {
  /** Waits for its partner. */
  readonly first?: Scan;
  /** Has just completed an implant. */
  readonly last?: Scan;
  /** The number before was refused, and its lot may still come. */
  readonly isLotRefused?: boolean;
  /** The implants of two scans since the user was last asked. */
  readonly made: readonly Implant[];
  /** Its user has just said that it is on one box. A part of it that comes now can be of the same box, or of an equal one. */
  readonly confirmed?: Implant;
}

export interface Implant {
  readonly number: Scan;
  readonly lot?: Scan;
}

/** As they are entered. */
export const textsOf = ({ number, lot }: Implant) => ({ catalog: number.text, lot: lot?.text ?? '' });

/** What comes of a scan. */
export interface Step {
  readonly next: Scanned;
  readonly implant?: Implant;
  /** What makes no implant. A text among them was taken for a number. */
  readonly alone?: readonly Scan[];
  /** It has come out of order, and waits. */
  readonly early?: Scan;
  /** One box or two: nothing but the user's eyes can tell. */
  readonly repeated?: Scan;
  readonly question?: Question;
}

/** Whether both are on one box. */
interface Question {
  readonly implant: Implant;
  readonly yes: Step;
  readonly no: Step;
  /** His order after "Yes". */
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
  // A refused number takes its lot along, whichever of them came first.
  if (scan.kind === 'refused')
    return { next: { made, isLotRefused: first?.kind !== 'lot' && !scan.lot }, alone };
  if (scan.kind === 'lot' && isLotRefused) return { next: { made }, alone: [scan] };
  if (!first || (scan.kind !== 'text' && scan.kind === first.kind)) {
    const isApart = isSame(scan, confirmed?.number) || isSame(scan, confirmed?.lot);
    return wait({ ...scan, isApart }, isLotFirst, before, alone);
  }
  // Behind a lot, or what can be one, a text that the catalog lacks is a new number, or the lot of the next box.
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
