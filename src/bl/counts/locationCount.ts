/** Counts the stock of hospitals. If the setting `inventoryScanWarehouse` is on, the user counts warehouses instead. */
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { executeTransaction } from '../../database/commands.ts';
import type { CountedItem, CountedUnit, CountTotals } from '../../database/counts/countTable.ts';
import { inventoryCount as table } from '../../database/counts/inventoryCount.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { uploadLocationCount } from '../../synchronization/counts/locationCountUpload.ts';
import { isOnline } from '../connectivity.ts';
import { type CountedPlace, commit } from './commits.ts';
import { withUnsentPlaces } from './countedPlaces.ts';

const userId = () => currentSession.select().userId;

export const getHospitals = () =>
  withUnsentPlaces(hospitals.select(userId()), table.selectUnsentPlaces(userId()));

export const saveNewEntry = (hospitalID: number, item: CountedItem): Promise<void> =>
  table.save(userId(), hospitalID, item);

export const getEntries = (hospitalID: number, pageSize: number, offset: number): Promise<CountedUnit[]> =>
  table.selectGroup(userId(), hospitalID, pageSize, offset);

export const getTotals = (hospitalID: number): Promise<CountTotals> =>
  table.selectCount(userId(), hospitalID);

export const getUnit = (id: number): Promise<CountedUnit | undefined> => table.selectById(userId(), id);

export const removeById = (id: number): Promise<void> => table.removeById(userId(), id);

export const removeByHospital = (hospitalID: number): Promise<void> =>
  table.removeByHospital(userId(), hospitalID);

/** Counts the units that `updateEntryIn` replaces. */
export const getQuantity = (hospitalID: number, item: CountedItem): Promise<number> =>
  table.selectQuantity(userId(), hospitalID, item);

/** Replaces all units with the old catalog number and lot by `quantity` new units. */
export function updateEntryIn(
  hospitalID: number,
  old: CountedItem,
  item: CountedItem,
  quantity: number,
): Promise<void> {
  return executeTransaction('customer', [
    ...table.steps.removeByEntry(userId(), hospitalID, old),
    ...table.steps.save(userId(), hospitalID, item, quantity),
  ]);
}

/** Returns the message for the user. `onAccepted` is called after each accepted request. */
export async function syncToServer(
  hospital: CountedPlace,
  onAccepted: () => unknown,
): Promise<NumberedError | undefined> {
  if (!isOnline()) return new NumberedError(1048, message('msgErrorEntriesSavedLocally'));
  return commit(hospital, (session) => uploadLocationCount(session, hospital.id, onAccepted));
}
