/**
 * Used units that are the same item, and which of several is meant: that with the same price and reason, note and places.
 */
import { isSameRFID } from '../../core/text.ts';
import type { SqlValue } from '../commands.ts';
import { type Choices, choicesSince } from './unitChanges.ts';

/** Characters that would end a field, or the text in which it travels, become blanks. */
export const plain = (text: unknown): string => String(text ?? '').replace(/[\\"|]/g, ' ');

interface Item {
  readonly catalog: SqlValue;
  readonly lotCode: SqlValue;
  readonly rfid: SqlValue;
}

/** Letter case does not count, nor in the lot. */
export const numberOf = ({ catalog }: Pick<Item, 'catalog'>): string => plain(catalog).toUpperCase();

export const itemOf = (one: Pick<Item, 'catalog' | 'lotCode'>): string =>
  `${numberOf(one)}|${plain(one.lotCode).toUpperCase()}`;

/** A tag is one physical item. */
export const isSameItem = (one: Item, other: Item): boolean =>
  itemOf(one) === itemOf(other) && isSameRFID(String(one.rfid ?? ''), String(other.rfid ?? ''));

/** Takes the one out of the list that is most like the unit; of several the first. */
export function takeMostAlike<One extends Choices>(
  list: One[],
  isPossible: (one: One) => boolean,
  unit: Choices,
): One | undefined {
  const possible = list.filter(isPossible);
  const differences = possible.map((one) => choicesSince(one, unit).length);
  const found = possible[differences.indexOf(Math.min(...differences))];
  if (found) list.splice(list.indexOf(found), 1);
  return found;
}
