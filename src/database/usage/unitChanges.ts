/**
 * What the user has changed in a unit that the server has. With the first change the unit keeps the server's values in
 * `serverValues`. So a later send changes only what the user has changed, though a colleague may have corrected the lot.
 */
import { type Claim, judge, showsArrival } from '../../core/claims.ts';
import type { SqlValue } from '../commands.ts';
import type { UsageRow } from './usageReads.ts';

/** The columns of one row belong together: a price cannot be saved without its reason. */
const choices = [
  ['inventoryLoc'],
  ['shipTo'],
  ['replShipMethod'],
  ['notes'],
  ['unitActualPrice', 'priceException'],
] as const satisfies readonly (readonly (keyof UsageRow)[])[];

export type Choice = (typeof choices)[number][number];

/** What stands in a unit now. */
export const chosenValues = `json_object(${choices
  .flat()
  .flatMap((column) => [`'${column}'`, column])
  .join(', ')})`;

/** For every UPDATE by which the user changes units. */
export const keepServerValues = `serverValues = iif(committedToServer = 1, ${chosenValues}, serverValues)`;

/** For the UPDATE of units that go out: they keep what was sent until there is an answer. */
export const keepSentValues = `sentValues = json_insert(ifnull(sentValues, '[]'), '$[#]', ${chosenValues})`;

/**
 * Only this device has the unit, as far as anybody has told it. A unit that the server has accepted does not count, also while
 * its id has not come yet.
 */
export const isOwn = ({
  usageItemId,
  serverValues,
  committedToServer,
}: Pick<UsageRow, 'usageItemId' | 'serverValues' | 'committedToServer'>): boolean =>
  committedToServer !== 1 && !usageItemId && serverValues === null;

/** The unit was sent, and nobody knows whether the server has got it. */
export const isUnanswered = (unit: Parameters<typeof isOwn>[0]): boolean =>
  unit.usageItemId === 0 && isOwn(unit);

/** Line breaks travel as markup, and nothing as a word. */
export const notesOf = ({ notes }: { readonly notes: SqlValue }): string =>
  notes === 'null' ? '' : String(notes ?? '').replace(/<br ?\/?>/gi, '\n');

export type Choices = { readonly [Column in Choice]: SqlValue };

export const pickChoices = (values: Partial<Choices>, columns: readonly Choice[] = choices.flat()) =>
  Object.fromEntries(columns.map((column) => [column, values[column]])) as Partial<Choices>;

const isSame = (column: Choice, one: Choices, other: Choices): boolean =>
  column === 'notes'
    ? notesOf(one) === notesOf(other)
    : (Number(one[column]) || 0) === (Number(other[column]) || 0);

/** What the user has made of the unit since it was like `before`. */
const choicesSince = (before: Choices, unit: Choices): readonly Choice[] =>
  choices.filter((group) => group.some((column) => !isSame(column, before, unit))).flat();

/** The columns in which the unit is another one than on the server. */
export function changedChoices(unit: UsageRow): readonly Choice[] {
  const { committedToServer, serverValues } = unit;
  if (committedToServer === 1) return [];
  return serverValues === null ? choices.flat() : choicesSince(JSON.parse(serverValues), unit);
}

/** As the server may have the unit: before it was changed here, or as it was sent since without an answer. */
const valuesOnServer = ({ serverValues, sentValues }: UsageRow): readonly Choices[] => [
  ...(serverValues === null ? [] : [JSON.parse(serverValues)]),
  ...JSON.parse(sentValues ?? '[]'),
];

/** Of several lines alike this one may be the unit's by its price and reason, note and places, too. */
export function hasSameChoices(line: Choices, unit: UsageRow): boolean {
  const known = valuesOnServer(unit);
  return (known.length > 0 ? known : [unit]).some((values) => choicesSince(values, line).length === 0);
}

/**
 * A unit of this device that somebody else has recorded as well. What stands in every new unit was not chosen for this
 * one; only a note and an agreed price are its user's.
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

/** The code of units whose price a cap has set. */
const cappedPrice = 48_300_033;

export const hasCappedPrice = ({ priceException }: { readonly priceException: SqlValue }): boolean =>
  Number(priceException) === cappedPrice;

/** Whether somebody has decided on the price. The server gives each new unit its list price. */
const hasAgreedPrice = ({ unitActualPrice, priceException }: Choices): boolean =>
  Boolean(Number(unitActualPrice) || Number(priceException));

interface Judged {
  /** Choices of the user that are sent. */
  readonly own: readonly Choice[];
  /** Choices that somebody else has changed as well. */
  readonly contested: readonly Choice[];
  /** A cap has replaced the user's price. */
  readonly isCapped: boolean;
}

/** Decides for each choice whether the unit's or that of the server's line holds. */
export function judgeChoices(line: Choices, unit: UsageRow): Judged {
  const known = valuesOnServer(unit);
  const claims = choices.map((columns): Claim => {
    const read = (values: Choices) =>
      columns.map((column) => (column === 'notes' ? notesOf(values) : Number(values[column]) || 0)).join('|');
    return { own: read(unit), known: known.map(read), present: read(line) };
  });
  // A new unit that the server has can only have come by a sending.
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

/** The server's line as the user of the unit wants it. Its kit item is another matter: `usagePlan` decides on that. */
export function layChanges<Line extends Choices & { readonly unitListPrice: SqlValue }>(
  line: Line,
  unit: UsageRow,
) {
  if (unit.committedToServer === 1) return line;
  const { own } = judgeChoices(line, unit);
  const { catalog, lotCode, rfid, externalInventoryLoc } = unit;
  return {
    ...line,
    // Of a new unit only this device knows for sure what it is.
    ...(isOwn(unit) && { catalog, lotCode, rfid }),
    ...pickChoices(unit, own),
    ...(own.includes('inventoryLoc') && { externalInventoryLoc }),
    serverValues: JSON.stringify(pickChoices(line)),
    sentValues: null,
  };
}
