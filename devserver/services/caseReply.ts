/** Converts a case to the two forms that the app receives: a line of the schedule, and the complete case. */
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';
import { branchName, loanerBankBranchId } from '../data/branches.ts';
import { serverClock, serverStamp } from '../data/dateTexts.ts';
import { procedures, systemsById } from '../data/products.ts';
import type { Sample } from '../data/sample.ts';
import type { LoanerBankRequest, Note, SurgicalCase, UsageLine } from '../data/surgicalCase.ts';
import { fieldSeparator, pack } from './packedTexts.ts';

/** The fields of a product experience report. The company has no such reports, but the app expects these fields. */
const emptyReport = {
  activityDesc: '',
  activityLevel: 0,
  complications: '',
  consequences: 0,
  consequencesDesc: '',
  contactName: '',
  decontamination: '',
  eventDesc: '',
  eventLocation: '',
  heightUnits: 0,
  implantRevision: '',
  notReturned: '',
  patientHeight: 0,
  patientWeight: 0,
  products: '',
  returned: 0,
  surgicalApproach: 0,
  weightUnits: 0,
};

/**
 * Returns a function that finds the names for the ids in a case. Create it once for each reply, because a reply can
 * contain thousands of cases.
 */
export function nameFinder({ hospitals, physicians }: Sample) {
  // The maps are a snapshot of the lists at this moment. A physician that an upload adds later is
  // found only by a finder created after that.
  const hospitalNames = new Map(hospitals.map(({ id, name }) => [id, name]));
  const physicianNames = new Map(physicians.map(({ id, fullName }) => [id, fullName]));
  const procedureNames = new Map(procedures.map(({ id, name }) => [id, name]));
  // An id that is not in its map gives an empty name instead of an error, so a case with physician
  // 0 can still be sent.
  return (surgicalCase: SurgicalCase) => ({
    hospitalName: hospitalNames.get(surgicalCase.hospitalId) ?? '',
    physicianName: physicianNames.get(surgicalCase.physicianId) ?? '',
    procedureName: procedureNames.get(surgicalCase.procedureId) ?? '',
    branchName: branchName(surgicalCase.branchId),
  });
}

/**
 * Derived from what the inner function of `nameFinder` returns, so a name added there also reaches
 * the parameters of `scheduleLine` and `wholeCase`.
 */
type Names = ReturnType<ReturnType<typeof nameFinder>>;

/**
 * Packs five fields for each note by position: text, id, an empty field, author and time. The
 * empty third field must stay, or the author and the time would move forward. Both forms of a case
 * use this, so a change here affects both.
 */
function packNotes(notes: readonly Note[]): string {
  return pack(notes.map(({ id, text, author, writtenAt }) => [text, id, '', author, serverClock(writtenAt)]));
}

/**
 * Takes `procedureName` out of the names because a schedule line sends it as `procName`. The other
 * names are spread under their own keys. The report fields lie flat in the line here, while
 * `wholeCase` sends them as a separate object.
 */
export function scheduleLine(surgicalCase: SurgicalCase, { procedureName, ...names }: Names) {
  return {
    ...emptyReport,
    ...names,
    procName: procedureName,
    id: surgicalCase.id,
    branchId: surgicalCase.branchId,
    caseStatusID: surgicalCase.statusId,
    salesRepID: surgicalCase.salesRepId,
    hospitalID: surgicalCase.hospitalId,
    physicianID: surgicalCase.physicianId,
    procTypeID: surgicalCase.procedureId,
    procDateTime: surgicalCase.surgeryTime,
    modifiedDate: serverStamp(surgicalCase.modified),
    usageStatus: surgicalCase.usageStatus,
    usageTimestamp: surgicalCase.usageTimestamp,
    patient: surgicalCase.patient,
    sex: surgicalCase.sex,
    notes: packNotes(surgicalCase.notes),
    freight: surgicalCase.freight,
    errorCode: 0,
    survey: 0,
    isRevisionSurgery: surgicalCase.revisionSurgery,
    manufacturerRevisionId: surgicalCase.revisionChoiceId,
    manufacturerCaseNamedValue: surgicalCase.caseReference,
  };
}

/**
 * `kitItemId` decides whether a line counts as taken from a kit. With kit item 57 and quantity 3,
 * both id fields are 57 and `externalQuantity` is 0. Without a kit item, both are empty texts and
 * `externalQuantity` is 3. `total` uses the actual price and not the list price: 3 at 20 give 60.
 */
function usageLine(line: UsageLine) {
  return {
    id: line.id,
    catalog: line.catalog,
    lotCode: line.lotCode,
    description: line.description,
    kitItemId: line.kitItemId || '',
    inventoryPartId: line.kitItemId || '',
    quantity: line.quantity,
    externalQuantity: line.kitItemId ? 0 : line.quantity,
    inventoryLoc: line.replenishTo,
    externalInventoryLoc: line.replenishTo,
    shipTo: line.shipTo,
    unitListPrice: line.listPrice,
    unitActualPrice: line.price,
    total: line.price * line.quantity,
    notes: line.notes,
    priceException: line.priceException,
    warehouseId: 0,
    externalWarehouseId: 0,
    replShipMethod: line.replenishmentMethod,
    currencyCode: line.currencyCode,
    rfid: line.rfid,
    usageTypeId: line.type,
  };
}

/**
 * The request is spread first, so the fields below it win. That is how `productSystemIds` changes
 * from an array of numbers to one joined text. `wholeCase` sends this record as it is, while
 * `addLoanerBankRequest` appends a separator to the joined ids.
 */
export function loanerBankRecord(surgicalCase: SurgicalCase, request: LoanerBankRequest) {
  return {
    ...request,
    caseId: surgicalCase.id,
    branchId: surgicalCase.branchId,
    loanerBankId: loanerBankBranchId,
    // A request has no status of its own, so the company sends the status of the case.
    caseStatusId: surgicalCase.statusId,
    productSystemIds: request.productSystemIds.join(fieldSeparator),
  };
}

/**
 * A reply carries the address of a signature and not its picture. The address contains the case id
 * and the side that signed. An empty text means that no signature is stored for that side.
 */
export function signatureUrls({ id, salesRepSignature, accountSignature }: SurgicalCase, origin: string) {
  return {
    salesRepSignatureUrl: salesRepSignature ? `${origin}/signatures/${id}/salesRep.png` : '',
    accountSignatureUrl: accountSignature ? `${origin}/signatures/${id}/account.png` : '',
  };
}

/** The only new case that accepts no loose items, only whole kits. */
const kitsOnlyCase = 2111;

/**
 * A new case takes loose items unless it is the one above. With any other status, at least one kit
 * must have a name that starts with "TEMP-", so a case without kits gives false.
 */
const takesLooseItems = ({ id, statusId, kits }: SurgicalCase) =>
  statusId === CASE_STATUS_CODE.NEW ? id !== kitsOnlyCase : kits.some((kit) => kit.name.startsWith('TEMP-'));

/**
 * Builds the main part of the complete case. Here `procedureName` keeps its name, unlike in
 * `scheduleLine`. Flags are sent as 1 or 0, and lists as packed texts whose fields are known by
 * position alone, so their order must not change.
 */
function caseEntity(surgicalCase: SurgicalCase, names: Names, origin: string) {
  const { kits, systems, usage } = surgicalCase;
  // Adds the product data to each system of the case, and wins where both have the same field.
  // Spreading undefined adds nothing, so a system that is not in `systemsById` stays in the list
  // and its names are packed as empty texts below.
  const named = systems.map((system) => ({ ...system, ...systemsById.get(system.productSystemId) }));
  // `totalPrice` adds up the same products as `total` in `usageLine`: two at 50 and one at 30 give
  // 130, and no usage gives 0. The two packed lists of systems differ in order:
  // `assignedProdSystems` begins with the product system, `productSystems` with the category. An
  // upload is read by `storeCase` in the first of these orders, although its parameter is called
  // `productSystems`.
  return {
    ...names,
    ...signatureUrls(surgicalCase, origin),
    id: surgicalCase.id,
    branchId: surgicalCase.branchId,
    caseStatusID: surgicalCase.statusId,
    salesRepID: surgicalCase.salesRepId,
    coverageRepID: surgicalCase.coverageRepId,
    hospitalID: surgicalCase.hospitalId,
    physicianID: surgicalCase.physicianId,
    procTypeID: surgicalCase.procedureId,
    heightUnits: 0,
    manufacturerRevisionId: surgicalCase.revisionChoiceId,
    freight: surgicalCase.freight,
    totalPrice: usage.reduce((sum, line) => sum + line.price * line.quantity, 0),
    hasCapPrice: 0,
    survey: 0,
    errorCode: 0,
    usageStatus: surgicalCase.usageStatus,
    primaryInvoiceId: surgicalCase.invoiceId,
    imageCount: surgicalCase.photos.length,
    ageOfPatient: surgicalCase.age,
    isConfirmed: surgicalCase.isConfirmed ? 1 : 0,
    revisionSurgery: surgicalCase.revisionSurgery,
    isLooseItemsTempKitEnabled: takesLooseItems(surgicalCase) ? 1 : 0,
    procDateTime: surgicalCase.surgeryTime,
    patient: surgicalCase.patient,
    dob: surgicalCase.birthDate,
    sex: surgicalCase.sex,
    manufacturerCaseNamedValue: surgicalCase.caseReference,
    po: surgicalCase.purchaseOrder,
    usageTimestamp: surgicalCase.usageTimestamp,
    physicianPreferenceId: surgicalCase.preferenceCardId,
    accountSigneeName: surgicalCase.accountSignature?.name ?? '',
    salesSigneeRepName: surgicalCase.salesRepSignature?.name ?? '',
    assignedKits: pack(
      kits.map((kit) => [kit.id, kit.name, kit.locationId, kit.statusId, kit.assignmentStatusId]),
    ),
    assignedInventoryItems: pack(
      kits.flatMap((kit) => kit.items.map(({ id, item, lotCode }) => [id, item.catNum, lotCode])),
      ',',
    ),
    assignedProdSystems: pack(
      named.map(({ productSystemId, name, categoryId, quantity }) => [
        productSystemId,
        name ?? '',
        categoryId,
        quantity,
      ]),
    ),
    productSystems: pack(
      named.map(({ productSystemId, name, category, categoryId, quantity }) => [
        categoryId,
        category?.name ?? '',
        productSystemId,
        name ?? '',
        quantity,
      ]),
    ),
    notes: packNotes(surgicalCase.notes),
  };
}

/**
 * Adds to the case entity the parts that stay structured instead of packed. `names` must come from
 * a `nameFinder` call for the same case.
 */
export function wholeCase(surgicalCase: SurgicalCase, names: Names, origin: string) {
  const { id: caseId, shippingInstructions, loanerBankRequest } = surgicalCase;
  // The shipping instructions and the loaner bank request are single values in the case but arrays
  // of none or one here. `companyOrders` is a map from company to order number, so spreading it
  // gives the pairs that become `caseOrderPOWS`.
  return {
    caseServiceEntityWS: caseEntity(surgicalCase, names, origin),
    productExperienceReportWS: emptyReport,
    caseUsageFull: surgicalCase.usage.map(usageLine),
    tracking: surgicalCase.shipments,
    caseShippingInstructionsWS: shippingInstructions ? [shippingInstructions] : [],
    loanerBankRequestWS: loanerBankRequest ? [loanerBankRecord(surgicalCase, loanerBankRequest)] : [],
    caseRequestedInventoryWS: surgicalCase.requestedItems.map(({ item, quantity }) => ({
      caseId,
      inventoryItemId: item.id,
      catNum: item.catNum,
      qty: quantity,
      description: item.description,
      businessUnitId: item.companyId,
    })),
    caseOrderPOWS: [...surgicalCase.companyOrders].map(([businessUnitId, poNumber]) => ({
      businessUnitId,
      poNumber,
    })),
  };
}
