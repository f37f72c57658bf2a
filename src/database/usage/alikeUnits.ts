/** Which used units are the same item. */
import { isSameRFID } from '../../core/text.ts';
import type { SqlValue } from '../commands.ts';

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
