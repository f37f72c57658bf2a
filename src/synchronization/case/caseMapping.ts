/** Converts a whole case from the server into the records of the local tables. */
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import type { AssignedKit } from '../../database/case/assignedKits.ts';
import type { FullCaseValues } from '../../database/case/caseDetailFull.ts';
import type { HeaderValues } from '../../database/case/caseHeaderRows.ts';
import type { CaseNote } from '../../database/case/caseNotes.ts';
import type { Shipment } from '../../database/case/caseShipmentTracking.ts';
import { mapUsage } from '../usage/usageMapping.ts';
import type { CaseReply } from './caseReply.ts';

const sexCodes: Readonly<Record<string, string>> = { Male: 'M', Female: 'F' };

function kits(assignedKits: string | null): AssignedKit[] {
  return unpackRecords(assignedKits).map(
    ([id = '', name = '', locationId = null, statusId = null, caseKitInstanceStatusId = null]) => ({
      id,
      name,
      locationId,
      statusId,
      caseKitInstanceStatusId,
    }),
  );
}

/**
 * Unpacks the notes. The first field is the text of the note, which can contain the separator "||". So the other fields
 * are counted from the end.
 */
function notes(packedNotes: string | null): CaseNote[] {
  const records = unpackRecords(packedNotes).filter(({ length }) => length >= 5);
  return records.map((fields) => {
    const [noteId = '', , changedBy = '', changedAt = ''] = fields.slice(-4);
    return {
      noteId,
      changedBy,
      changedDate: changedAt.replace(/[-: ]/g, '||'),
      notes: replaceBrokenJSON(fields.slice(0, -4).join('||')),
    };
  });
}

/** Packs the id and the PO of each company, for example `"9||A1","83||null"`. "null" means that there is no PO yet. */
function companyPOs(orders: CaseReply['caseOrderPOWS']): string {
  return orders
    .filter(({ businessUnitId }) => businessUnitId)
    .map(({ businessUnitId, poNumber }) => JSON.stringify(`${businessUnitId}||${poNumber || null}`))
    .join(',');
}

/** `hasCompanyPOs`: true if a case has a separate PO for each company. */
export function mapCase(reply: CaseReply, hasCompanyPOs: boolean) {
  const { caseServiceEntityWS: entity, productExperienceReportWS: report } = reply;
  const usage = mapUsage(reply.caseUsageFull, entity.assignedInventoryItems);
  const sex = sexCodes[entity.sex ?? ''] ?? entity.sex;
  const isRevisionSurgery = entity.revisionSurgery;
  const header: HeaderValues = { ...report, ...entity, sex, isRevisionSurgery, noSave: '', updateDetail: 1 };
  const fullCase: FullCaseValues = {
    ...entity,
    ...report,
    sex,
    isRevisionSurgery,
    coverageRepId: entity.coverageRepID,
    assignedKits: (entity.assignedKits ?? '').replaceAll('~~', ','),
    productSystems: entity.productSystems || '',
    po: (hasCompanyPOs && companyPOs(reply.caseOrderPOWS)) || replaceBrokenJSON(entity.po),
    externalItems: usage.externalItems,
    usedItems: usage.usedItems,
    // The server does not send the reason why a case was cancelled.
    caseCanceledCode: '',
  };
  return {
    header,
    fullCase,
    usage: usage.rows,
    kits: kits(entity.assignedKits),
    notes: notes(entity.notes),
    // Copying a missing list throws an error, so that an incomplete case is not stored.
    requestedItems: [...reply.caseRequestedInventoryWS],
    shipments: reply.tracking.map(
      (shipment): Shipment => ({
        ...shipment,
        caseId: entity.id,
        kitsShipped: String(shipment.kitsShipped ?? ''),
        country: shipment.countryCode,
      }),
    ),
  };
}
