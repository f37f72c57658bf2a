/** Describes used units and the user's changes in messages. */
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { number_to_currency } from '../../core/text.ts';
import type { SqlValue } from '../../database/commands.ts';
import { selectName } from '../../database/lists/listedName.ts';
import { replenShippingMethods } from '../../database/lists/replenShippingMethods.ts';
import { type Choice, type Choices, notesOf } from '../../database/usage/unitChanges.ts';

interface Item {
  readonly catalog: SqlValue;
  readonly lotCode?: SqlValue;
}

/** Returns the catalog number and the lot, for example "VPK-F01, L77". */
export const nameUnit = ({ catalog, lotCode }: Item): string => [catalog, lotCode].filter(Boolean).join(', ');

export const nameUnits = (units: readonly Item[]): string => units.map(nameUnit).join('\n');

/** Returns the text of a price or a note. All other values are ids, and have no text. */
export function wordsOf(choice: Choice, values: Partial<Choices>): string {
  if (choice === 'unitActualPrice') return number_to_currency(values.unitActualPrice);
  return choice === 'notes' ? `"${notesOf({ notes: values.notes })}"` : '';
}

async function nameChoice(userId: Id, choice: Choice, chosen: Partial<Choices>): Promise<string> {
  const id = Number(chosen[choice]);
  const place = async (key: string) => `${label(key)} ${(await selectName('addresses', userId, id)) ?? ''}`;
  if (choice === 'inventoryLoc') return place('lbl_invent_loc');
  if (choice === 'shipTo') return place('lbl_shipTo');
  if (choice !== 'replShipMethod') return wordsOf(choice, chosen);
  return (await replenShippingMethods.selectById(userId, id))?.name ?? '';
}

export interface ChangedUnit {
  readonly unit: Item;
  /** Undefined if the user has removed the unit. */
  readonly chosen?: Partial<Choices> | undefined;
}

/** Returns the name of each unit with its changed values, or with the text "removed". */
export const nameChanges = (userId: Id, changes: readonly ChangedUnit[]) =>
  Promise.all(
    changes.map(async ({ unit, chosen }) => {
      const choices = Object.keys(chosen ?? {}) as Choice[];
      const words = await Promise.all(choices.map((choice) => nameChoice(userId, choice, chosen ?? {})));
      return {
        name: nameUnit(unit),
        entered: chosen ? words.filter(Boolean).join(', ') : label('lbl_removed'),
      };
    }),
  );
