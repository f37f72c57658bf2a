/** Reads a case from the tables, and builds the values that are sent to the server. */
import type { Id } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { multiPOsFormat } from '../../core/text.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseInventoryItems, type RequestedItem } from '../../database/case/caseInventoryItems.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { type CaseSignatures, caseSignatures } from '../../database/case/caseSignatures.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { physicians } from '../../database/lists/physicians.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { signaturePicture } from '../../platform/signaturePicture.ts';
import type { ServiceValues } from '../methods.ts';

/** True if the text contains packed notes from the server, which are not sent again. */
const isHistory = (notes: string | null) => notes?.includes('||') ?? false;

export type StoredCase = NonNullable<Awaited<ReturnType<typeof readStoredCase>>>;

/** Returns undefined if the device does not have the full row of the case. */
export async function readStoredCase({ userId }: Session, caseId: number) {
  const detail = await caseDetailFull.selectUnConfirmed(userId, caseId);
  if (!detail) return undefined;
  const [signatures, requestedItems, request, shippingInstructions] = await Promise.all([
    caseSignatures.select(userId, caseId),
    caseInventoryItems.getItems(userId, caseId),
    loanerBankRequest.select(userId, caseId),
    caseShippingInstructions.select(userId, caseId),
  ]);
  return {
    ...detail,
    notes: isHistory(detail.notes) ? '' : detail.notes,
    signatures,
    requestedItems: (requestedItems ?? []) as readonly RequestedItem[],
    loanerBankRequest: 'caseId' in request ? request : undefined,
    shippingInstructions,
  };
}

export interface UploadedCase extends StoredCase {
  /** The physician's number in the public registry, or `physicianID` if this device does not know the physician. */
  readonly nationalProviderId: Id | null;
}

export async function withProvider({ userId }: Session, stored: StoredCase): Promise<UploadedCase> {
  const provider = (await physicians.selectCrossPId(userId, stored.physicianID ?? '')).at(-1);
  return { ...stored, nationalProviderId: provider ? provider.nationalProviderId : stored.physicianID };
}

/** Returns the signer's name and the picture of a new signature. If both are null, the server keeps its signature. */
async function signature(
  signatures: CaseSignatures | null,
  side: 'salesRep' | 'account',
): Promise<[name: string | null, picture: string | null]> {
  const name = signatures?.[`${side}SignatureName`] ?? null;
  const strokes = signatures?.[`${side}SignatureData`] ?? null;
  if (name === null || strokes === null) return [null, null];
  return [name, encodeURIComponent(await signaturePicture(strokes))];
}

/** Returns each item id, followed by its quantity: `[id, quantity, id, quantity]`. */
function packRequestedItems(items: readonly Pick<RequestedItem, 'inventoryItemId' | 'qty'>[]): number[] {
  const quantities = new Map<number, number>();
  for (const { inventoryItemId, qty } of items) {
    const id = Number(inventoryItemId);
    quantities.set(id, (quantities.get(id) ?? 0) + qty);
  }
  return [...quantities].flat();
}

/** Empty values for a report that the app does not have, but that the server requires. */
const emptyReport = {
  survey: 0,
  contactName: '',
  patientWeight: 0,
  weightUnits: 0,
  patientHeight: 0,
  heightUnits: 0,
  activityLevel: 0,
  activityDesc: '',
  implantRevision: 0,
  surgicalApproach: 0,
  complications: 0,
  eventLocation: 0,
  eventDesc: 0,
  consequences: 0,
  consequencesDesc: 0,
  returned: 0,
  decontamination: 0,
  notReturned: 0,
  products: [],
} satisfies Partial<ServiceValues<'updateCaseHeaderNewV2'>>;

const emptyPOs: readonly unknown[] = [null, 'null', 'undefined'];

export async function headerValues(
  { customer, sessionId }: Session,
  stored: UploadedCase,
): Promise<ServiceValues<'updateCaseHeaderNewV2'>> {
  const [salesRepSignatureName, salesRepSignatureData] = await signature(stored.signatures, 'salesRep');
  const [accountSignatureName, accountSignatureData] = await signature(stored.signatures, 'account');
  return {
    ...emptyReport,
    customer,
    sessionId,
    caseID: stored.id,
    caseStatusID: stored.caseStatusID,
    hospitalID: stored.hospitalID,
    notes: replaceBrokenJSON(stored.notes),
    patient: replaceBrokenJSON(stored.patient),
    physicianID: stored.physicianID,
    procTypeID: stored.procTypeID,
    procDateTime: stored.procDateTime,
    productSystems: stored.assignedProdSystems,
    salesRepId: stored.salesRepID,
    freight: Math.max(0, Number(stored.freight) || 0),
    dob: '',
    sex: stored.sex,
    po: multiPOsFormat(emptyPOs.includes(stored.po) ? '' : stored.po),
    ageOfPatient: stored.ageOfPatient,
    salesRepSignatureName,
    salesRepSignatureData,
    accountSignatureName,
    accountSignatureData,
    caseCancelType: stored.caseCanceledCode,
    coverageRepId: stored.coverageRepId,
    physicianFullname: stored.physicianName,
    nationalProviderId: stored.nationalProviderId,
    selectedBranch: stored.branchId,
    isOldApp: false,
    inventoryItemIds: packRequestedItems(stored.requestedItems),
    isConfirmed: stored.isConfirmed === 1,
    primaryInvoiceId: stored.primaryInvoiceId ?? 0,
    physicianPreferenceId: stored.physicianPreferenceId || '0',
  };
}
