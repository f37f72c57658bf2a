/** What the user has chosen for scanning. */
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

  /** The next user begins with what the customer's labels need: another method cuts their lots wrongly. */
  resetParseMethod(): void {
    chosen = undefined;
  },

  /** Whole sticker sheets are scanned too, where the branch allows it. */
  get takesSheets(): boolean {
    return localEntries.getItem(sheetSwitch) === 'true';
  },
  set takesSheets(isOn: boolean) {
    localEntries.setItem(sheetSwitch, String(isOn));
  },

  /** Of the two barcodes of a box the user scans that of the lot first. */
  get isLotFirst(): boolean {
    return localEntries.getItem(lotFirst) === 'true';
  },
  set isLotFirst(isSo: boolean) {
    localEntries.setItem(lotFirst, String(isSo));
  },
};
