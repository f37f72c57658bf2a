/** The user's options for scanning. */
import { buildSettings } from '../../core/buildSettings.ts';
import { cleanCSV } from '../../core/text.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { Modification } from '../../external/hibc.ts';
import { localEntries } from '../../platform/localStorage.ts';

const sheetSwitch = 'multiBarCodeScannerEnabled';
const lotFirst = 'lotIsScannedFirst';

let chosen: Modification | undefined;

const ofCustomer = (): Modification =>
  cleanCSV(buildSettings.modification001Customers).includes(currentSession.select().customer) ? 1 : 0;

export const scannerOptions = {
  /** How lots are read from HIBC barcodes. */
  get parseMethod(): Modification {
    return chosen ?? ofCustomer();
  },
  set parseMethod(modification: Modification) {
    chosen = modification;
  },

  /** Sets `parseMethod` to the customer's default again, so that the next user does not get wrong lots. */
  resetParseMethod(): void {
    chosen = undefined;
  },

  /** True if the user also scans sticker sheets. The branch must allow this too. */
  get takesSheets(): boolean {
    return localEntries.getItem(sheetSwitch) === 'true';
  },
  set takesSheets(isOn: boolean) {
    localEntries.setItem(sheetSwitch, String(isOn));
  },

  /** True if the user scans the lot of a box before its number. */
  get isLotFirst(): boolean {
    return localEntries.getItem(lotFirst) === 'true';
  },
  set isLotFirst(isSo: boolean) {
    localEntries.setItem(lotFirst, String(isSo));
  },
};
