/**
 * Finds out what the user has changed in a unit that the server has. The first change stores the server's values in
 * `serverValues`. A send then replaces only the values that the user has changed. For example, if the user has changed
 * the price, a note that a colleague has entered is kept.
 */
import { type Claim, judge, showsArrival } from '../../core/claims.ts';
import type { SqlValue } from '../commands.ts';
import type { UsageRow } from './usageReads.ts';

/**
 * The columns that the user can change. Columns in one list belong together: a price is never sent without its reason.
 */
const choices = [
  ['inventoryLoc'],
  ['shipTo'],
  ['replShipMethod'],
  ['notes'],
  ['unitActualPrice', 'priceException'],
] as const satisfies readonly (readonly (keyof UsageRow)[])[];

export type Choice = (typeof choices)[number][number];

/** SQL that returns the current values of these columns as JSON. */
export const chosenValues = `json_object(${choices
  .flat()
  .flatMap((column) => [`'${column}'`, column])
  .join(', ')})`;

/** Must be part of every UPDATE by which the user changes units. Stores the server's values before the first change. */
export const keepServerValues = `serverValues = iif(committedToServer = 1, ${chosenValues}, serverValues)`;

/** Part of the UPDATE before an upload. Adds the current values to `sentValues`, in case the server does not answer. */
export const keepSentValues = `sentValues = json_insert(ifnull(sentValues, '[]'), '$[#]', ${chosenValues})`;

/**
 * True if only this device has the unit, as far as the app knows. False if the server has accepted the unit, even if
 * its id was not downloaded yet.
 */
export const isOwn = ({
  usageItemId,
  serverValues,
  committedToServer,
}: Pick<UsageRow, 'usageItemId' | 'serverValues' | 'committedToServer'>): boolean =>
  committedToServer !== 1 && !usageItemId && serverValues === null;

/** True if the unit was sent, but the server has not answered. The server may have the unit. */
export const isUnanswered = (unit: Parameters<typeof isOwn>[0]): boolean =>
  unit.usageItemId === 0 && isOwn(unit);

/** Returns a note as plain text. The server sends "<br>" for a line break, and "null" for an empty note. */
export const notesOf = ({ notes }: { readonly notes: SqlValue }): string =>
  notes === 'null' ? '' : String(notes ?? '').replace(/<br ?\/?>/gi, '\n');

export type Choices = { readonly [Column in Choice]: SqlValue };

export const pickChoices = (values: Partial<Choices>, columns: readonly Choice[] = choices.flat()) =>
  Object.fromEntries(columns.map((column) => [column, values[column]])) as Partial<Choices>;

const isSame = (column: Choice, one: Choices, other: Choices): boolean =>
  column === 'notes'
    ? notesOf(one) === notesOf(other)
    : (Number(one[column]) || 0) === (Number(other[column]) || 0);

const choicesSince = (before: Choices, unit: Choices): readonly Choice[] =>
  choices.filter((group) => group.some((column) => !isSame(column, before, unit))).flat();

/** Returns the columns in which the unit differs from the server's version. */
export function changedChoices(unit: UsageRow): readonly Choice[] {
  const { committedToServer, serverValues } = unit;
  if (committedToServer === 1) return [];
  return serverValues === null ? choices.flat() : choicesSince(JSON.parse(serverValues), unit);
}

/**
 * Returns the values that are expected on the server: the values before the user's change, and the values that were
 * sent without an answer.
 */
const valuesOnServer = ({ serverValues, sentValues }: UsageRow): readonly Choices[] => [
  ...(serverValues === null ? [] : [JSON.parse(serverValues)]),
  ...JSON.parse(sentValues ?? '[]'),
];

/**
 * True if the line has the values that are expected on the server for this unit. If the server has several lines of the
 * same item, the app prefers a line for which this function returns true.
 */
export function hasSameChoices(line: Choices, unit: UsageRow): boolean {
  const known = valuesOnServer(unit);
  return (known.length > 0 ? known : [unit]).some((values) => choicesSince(values, line).length === 0);
}

/**
 * Prepares a unit that another user has recorded too, so that the unit can be merged with that user's line. Only the
 * note and the price count as the user's own choice, because the app enters the same addresses and shipping method for
 * all new units.
 */
export function asUsedTwice(unit: UsageRow): UsageRow {
  const { inventoryLoc, shipTo, replShipMethod } = unit;
  const entered: Choices = {
    inventoryLoc,
    shipTo,
    replShipMethod,
    notes: '',
    unitActualPrice: 0,
    priceException: 0,
  };
  return { ...unit, serverValues: JSON.stringify(entered), sentValues: null };
}

/** The `priceException` of units whose price was set by a cap in the hospital's contract. */
const cappedPrice = 48_300_033;

export const hasCappedPrice = ({ priceException }: { readonly priceException: SqlValue }): boolean =>
  Number(priceException) === cappedPrice;

/** True if somebody has decided on the price. Otherwise the server uses the list price. */
const hasAgreedPrice = ({ unitActualPrice, priceException }: Choices): boolean =>
  Boolean(Number(unitActualPrice) || Number(priceException));

interface Judged {
  /** The columns in which the user's value is sent. */
  readonly own: readonly Choice[];
  /** The columns that somebody else has changed as well. */
  readonly contested: readonly Choice[];
  /** True if a cap has replaced the user's price. */
  readonly isCapped: boolean;
}

/** Decides for each column whether the user's value or the server's value is used. */
export function judgeChoices(line: Choices, unit: UsageRow): Judged {
  const known = valuesOnServer(unit);
  const claims = choices.map((columns): Claim => {
    const read = (values: Choices) =>
      columns.map((column) => (column === 'notes' ? notesOf(values) : Number(values[column]) || 0)).join('|');
    return { own: read(unit), known: known.map(read), present: read(line) };
  });
  // If only this device had the unit, the server can have `line` only from an upload that got no answer. So that upload
  // has arrived.
  const hasArrived = isOwn(unit) || claims.some(showsArrival);
  const wasCapped = known.some(hasCappedPrice);
  const verdicts = choices.map((columns, place) => ({
    columns,
    isPrice: columns.some((column) => column === 'unitActualPrice'),
    ...judge(claims[place] as Claim, hasArrived),
  }));
  const isCapped = (isPrice: boolean) => isPrice && hasCappedPrice(line) && !wasCapped;
  const isNew = !known.some(hasAgreedPrice) && !Number(line.priceException);
  return {
    own: verdicts.flatMap(({ columns, isOwn: isUsers, isPrice }) =>
      isUsers && !isCapped(isPrice) && !(isPrice && !hasAgreedPrice(unit) && isOwn(unit)) ? columns : [],
    ),
    contested: verdicts.flatMap(({ columns, isContested, isPrice }) =>
      isContested && !isCapped(isPrice) && !(isPrice && isNew) ? columns : [],
    ),
    isCapped: verdicts.some(
      ({ isPrice, isOwn: isUsers }, place) =>
        isCapped(isPrice) && isUsers && hasAgreedPrice(unit) && claims[place]?.own !== claims[place]?.present,
    ),
  };
}

/** Returns the server's line with the user's changes, except for the kit item, which `unitPlan.ts` sets. */
export function layChanges<Line extends Choices & { readonly unitListPrice: SqlValue }>(
  line: Line,
  unit: UsageRow,
) {
  if (unit.committedToServer === 1) return line;
  const { own } = judgeChoices(line, unit);
  const { catalog, lotCode, rfid, externalInventoryLoc } = unit;
  return {
    ...line,
    // Only this device knows for certain which item a new unit is.
    ...(isOwn(unit) && { catalog, lotCode, rfid }),
    ...pickChoices(unit, own),
    ...(own.includes('inventoryLoc') && { externalInventoryLoc }),
    serverValues: JSON.stringify(pickChoices(line)),
    sentValues: null,
  };
}
