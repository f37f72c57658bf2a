/** Says which barcode is missing, if the catalog number and the lot of a box are in two barcodes. */
import { message } from '../../core/messages.ts';

interface ReadBarcode {
  /** "lot", or "text" for a plain text that can be a number or a lot. All other kinds are catalog numbers. */
  readonly kind: string;
  readonly name: string;
}

/** The message while the app waits for the other barcode. */
export const waitingText = ({ kind, name }: ReadBarcode): string =>
  message(kind === 'lot' ? 'msgLotIsEarly' : 'msgItemIsEarly', name);

/** The message if the other barcode was not scanned. */
export function aloneText({ kind, name }: ReadBarcode): string {
  if (kind === 'lot') return message('msgLotWithoutItem', name);
  return message(kind === 'text' ? 'msgOtherBarcodeMissing' : 'msgItemWithoutLot', name);
}
