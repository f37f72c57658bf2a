/** Finds out whether used units are the same item. */
import { isSameRFID } from '../../core/text.ts';
import type { SqlValue } from '../commands.ts';

/** Replaces characters that have a special meaning in the packed texts for the server. */
export const plain = (text: unknown): string => String(text ?? '').replace(/[\\"|]/g, ' ');

interface Item {
  readonly catalog: SqlValue;
  readonly lotCode: SqlValue;
  readonly rfid: SqlValue;
}

/** Upper and lower case make no difference. */
export const numberOf = ({ catalog }: Pick<Item, 'catalog'>): string => plain(catalog).toUpperCase();

export const itemOf = (one: Pick<Item, 'catalog' | 'lotCode'>): string =>
  `${numberOf(one)}|${plain(one.lotCode).toUpperCase()}`;

/** Two different tags always belong to two physical items. */
export const isSameItem = (one: Item, other: Item): boolean =>
  itemOf(one) === itemOf(other) && isSameRFID(String(one.rfid ?? ''), String(other.rfid ?? ''));
