/** Finds out which catalog numbers of a case's used units are unknown to the server. */
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { cleanCSV } from '../../core/text.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { plain } from '../../database/usage/alikeUnits.ts';
import { usage } from '../../database/usage/usage.ts';
import type { UsageLine } from '../../database/usage/usageReads.ts';
import { requestData } from '../download.ts';

/** Packs each unit of the lines. Leaves out lines with an `externalQuantity` of 0: their units are from a kit. */
function packLinesToCheck(lines: readonly UsageLine[]): string[] {
  return lines.flatMap((line, index) => {
    const notes = plain(replaceBrokenJSON(line.notes ?? '').replaceAll('\n', '<br>'));
    const unit = [
      index + 1,
      plain(line.catalog),
      plain(line.lotCode),
      line.shipTo ?? 0,
      line.externalInventoryLoc ?? 0,
      line.unitListPrice ?? 0,
      line.unitActualPrice ?? 0,
      String(line.priceException) === 'null' ? 0 : line.priceException,
      notes,
      line.replShipMethod ?? '',
      line.rfid ?? '',
    ].join('||');
    return Array<string>(Math.max(0, Number(line.externalQuantity) || 0)).fill(unit);
  });
}

/** Returns the unknown catalog numbers, and flags their units. Rejects if there is no answer. */
export async function validateUsageCatalogNumber(
  { customer, userId, sessionId }: Session,
  caseId: number,
): Promise<string[]> {
  const units = packLinesToCheck(await usage.selectGroup(userId, caseId));
  requireOpen(customer);
  if (units.length === 0) return [];
  const reply = await requestData<string>('checkInvalidCatalogNumber', {
    customer,
    sessionId,
    caseId,
    externalItems: units,
  });
  const rejected = reply === 'null' ? [] : cleanCSV(String(reply));
  requireOpen(customer);
  if (rejected.length > 0) await usage.updateInvalidCatalogFlag(userId, caseId, rejected);
  return rejected.sort((a, b) => Number(a) - Number(b) || 0);
}

export const invalidCatalogText = (rejected: readonly string[]) =>
  `${message('msg_ignore_invalid_cat')}\n\n${rejected.join('\n')}`;

export function invalidCatalogError(caseId: number, rejected: readonly string[]): NumberedError {
  return new NumberedError(2200, `${label('lbl_case_number')}${caseId}\n${invalidCatalogText(rejected)}`);
}
