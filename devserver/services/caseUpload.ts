/** Services that store what the app saves in a case, except for usage and prices. */
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';
import type { Physician } from '../data/physicians.ts';
import { markAsChanged, type Sample } from '../data/sample.ts';
import { createEmptyCase, type Signature, type SurgicalCase } from '../data/surgicalCase.ts';
import { fullName, type User } from '../data/users.ts';
import { loanerBankRecord, signatureUrls } from './caseReply.ts';
import { decodePicture, fieldSeparator, unpack } from './packedTexts.ts';
import type { Parameters, Services } from './service.ts';

/** Lower ids are local ids, from 1000 to 1999. The server replaces them when it stores the case. */
const firstServerCaseId = 2000;

/**
 * `name` exists because the services spell the parameter differently: `updateCaseHeaderNewV2`
 * passes "caseID". Callers run this before they change anything, so an unknown id leaves the data
 * as it was.
 */
export function requireCase({ cases }: Sample, parameters: Parameters, name = 'caseId'): SurgicalCase {
  const surgicalCase = cases.get(parameters.number(name));
  if (!surgicalCase) throw new Error(`No case ${parameters.text(name)}.`);
  return surgicalCase;
}

/**
 * An empty text means that the case may be changed, and any other text goes to the app as
 * `errorCode`. A closed case gives "closed" even if its `usageStatus` is 2 or 3.
 */
function refusal({ statusId, usageStatus }: SurgicalCase): string {
  if (statusId === CASE_STATUS_CODE.CLOSED) return 'closed';
  return { 2: 'reordered', 3: 'cap edit' }[usageStatus] ?? '';
}

/**
 * Returns the id of the case's physician. A physician from the public registry is added first. For such a physician,
 * the app sends the number in the registry instead of an id.
 */
function resolvePhysician(parameters: Parameters, branchId: number, sample: Sample): number {
  const sentId = parameters.number('physicianID');
  const nationalProviderId = parameters.text('nationalProviderId');
  // The registry case needs both numbers to be the same and no stored physician with that id. So
  // id 12 with registry number 1234567890 returns 12 at once. Any other id is returned as sent,
  // even if no physician has it.
  if (nationalProviderId !== String(sentId) || sample.physicians.some(({ id }) => id === sentId))
    return sentId;
  // A later save sends the registry number again, so this search finds the physician added the
  // first time and prevents a duplicate.
  const known = sample.physicians.find((physician) => physician.nationalProviderId === nationalProviderId);
  if (known) return known.id;
  const physician: Physician = {
    id: sample.nextId(),
    fullName: parameters.text('physicianFullname'),
    branchId,
    nationalProviderId,
  };
  // Once in the sample, the physician is also found by `nameFinder`, so replies can show the name.
  sample.physicians.push(physician);
  return physician.id;
}

/** Reads a list in which each item's id is followed by its quantity. */
function readRequestedItems(parameters: Parameters, { catalog }: Sample): SurgicalCase['requestedItems'] {
  const values = parameters.list('inventoryItemIds').map(Number);
  // The values 15, 2, 18, 1 mean two of item 15 and one of item 18. Odd positions are quantities
  // and are skipped as ids. An id that is not in the catalog drops out with its quantity, and a
  // missing last quantity becomes 0.
  return values.flatMap((id, index) => {
    const item = index % 2 ? undefined : catalog.find((candidate) => candidate.id === id);
    return item ? [{ item, quantity: values[index + 1] ?? 0 }] : [];
  });
}

/**
 * Text without a separator is one order number for the whole case, and an empty text clears it.
 * Otherwise each entry has a company and its number. These are set one by one, so companies that
 * are not sent keep their number and `purchaseOrder` stays unchanged.
 */
function readOrders(surgicalCase: SurgicalCase, text: string): void {
  if (!text.includes(fieldSeparator)) {
    surgicalCase.purchaseOrder = text;
    return;
  }
  for (const [companyId, number = ''] of unpack(text, '~'))
    surgicalCase.companyOrders.set(Number(companyId), number);
}

/** Keeps the stored signature if the request contains no picture. */
function readSignature(
  parameters: Parameters,
  side: string,
  stored: Signature | undefined,
): Signature | undefined {
  // `side` is the start of the parameter names, "salesRep" or "account". A name that comes without
  // a picture is ignored, so name and picture always change together.
  const picture = parameters.text(`${side}SignatureData`);
  return picture
    ? { name: parameters.text(`${side}SignatureName`), picture: decodePicture(picture) }
    : stored;
}

const sexByCode: Readonly<Record<string, string>> = { M: 'Male', F: 'Female' };

function storeCase(surgicalCase: SurgicalCase, parameters: Parameters, sample: Sample, user: User): void {
  const hospitalId = parameters.number('hospitalID');
  const hospital = sample.hospitals.find(({ id }) => id === hospitalId);
  // The hospital's own branch wins, and the selected branch counts only if the hospital is
  // unknown. This must be settled before `resolvePhysician`, which gives the branch to a new
  // physician.
  const branchId = hospital?.branchId ?? parameters.number('selectedBranch');
  const sex = parameters.text('sex');
  // The whole object is built before anything is assigned, so `readSignature` still sees the
  // stored signatures. Some values are adjusted: representative 0 becomes the user, a coverage id
  // of -1 becomes 0, and a system quantity of 0 becomes 1. Only the text "false" makes a case
  // unconfirmed. `satisfies` checks the field names and types, which `Object.assign` alone would
  // not.
  Object.assign(surgicalCase, {
    hospitalId,
    branchId,
    statusId: parameters.number('caseStatusID'),
    cancelTypeId: parameters.number('caseCancelType'),
    salesRepId: parameters.number('salesRepId') || user.userId,
    coverageRepId: Math.max(0, parameters.number('coverageRepId')),
    physicianId: resolvePhysician(parameters, branchId, sample),
    procedureId: parameters.number('procTypeID'),
    surgeryTime: parameters.text('procDateTime'),
    patient: parameters.text('patient'),
    age: parameters.number('ageOfPatient'),
    sex: sexByCode[sex] ?? sex,
    freight: parameters.number('freight'),
    preferenceCardId: parameters.text('physicianPreferenceId'),
    isConfirmed: parameters.text('isConfirmed') !== 'false',
    requestedItems: readRequestedItems(parameters, sample),
    systems: unpack(parameters.text('productSystems')).map(([id, , categoryId, quantity]) => ({
      productSystemId: Number(id),
      categoryId: Number(categoryId),
      quantity: Number(quantity) || 1,
    })),
    salesRepSignature: readSignature(parameters, 'salesRep', surgicalCase.salesRepSignature),
    accountSignature: readSignature(parameters, 'account', surgicalCase.accountSignature),
  } satisfies Partial<SurgicalCase>);
  readOrders(surgicalCase, parameters.text('po'));
  const note = parameters.text('notes');
  // Skip packed notes: these are stored notes, which a sync can send back.
  if (note && !note.includes(fieldSeparator)) {
    // A note is added to the stored ones and never replaces them.
    surgicalCase.notes.push({
      id: sample.nextId(),
      text: note,
      author: fullName(user),
      writtenAt: sample.now(),
    });
  }
  markAsChanged(surgicalCase, sample);
}

/**
 * Any other text finds no entry, and `updateCaseAdditionalMetaData` then stores null. So the field
 * has three states: yes, no and not answered.
 */
const revisionBySwitch: Readonly<Record<string, 0 | 1>> = { true: 1, false: 0 };

function readShipping(parameters: Parameters) {
  return {
    shipToAddressId: parameters.number('shipToAddressId'),
    attention: parameters.text('attention'),
    arriveByDate: parameters.text('arriveByDate'),
    shippingMethodId: parameters.number('shippingMethodId'),
  };
}

export const caseUploadServices: Services = {
  updateCaseHeaderNewV2(parameters, { sample, user, origin }) {
    // Id 1003 is local and leads to a new case with an id from `nextId`. Id 2000 or higher must
    // already be stored, or `requireCase` throws.
    const isNew = parameters.number('caseID') < firstServerCaseId;
    const surgicalCase = isNew
      ? createEmptyCase(sample.nextId(), sample.now())
      : requireCase(sample, parameters, 'caseID');
    // Checks the stored state and not the sent one. So an upload that closes a case is still
    // accepted, and the next one is refused.
    const errorCode = refusal(surgicalCase);
    if (!errorCode) {
      storeCase(surgicalCase, parameters, sample, user);
      // A new case enters the sample only here, after it has been filled. For a stored case this
      // puts the same object back.
      sample.cases.set(surgicalCase.id, surgicalCase);
    }
    // After a refusal this holds the unchanged stored values, with the reason in `errorCode`. For
    // a new case, `id` differs from the one that the app sent.
    return {
      id: surgicalCase.id,
      isConfirmed: String(surgicalCase.isConfirmed),
      errorCode,
      usageStatus: surgicalCase.usageStatus,
      usageTimestamp: surgicalCase.usageTimestamp,
      physicianID: surgicalCase.physicianId,
      physicianPreferenceId: surgicalCase.preferenceCardId,
      ...signatureUrls(surgicalCase, origin),
    };
  },

  updateCaseAdditionalMetaData(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    surgicalCase.revisionSurgery = revisionBySwitch[parameters.text('isRevisionSurgery')] ?? null;
    surgicalCase.revisionChoiceId = parameters.number('manufacturerRevisionId');
    surgicalCase.caseReference = parameters.text('manufacturerCaseNamedValue');
    markAsChanged(surgicalCase, sample);
    return {
      id: surgicalCase.id,
      isRevisionSurgery: surgicalCase.revisionSurgery,
      manufacturerRevisionId: surgicalCase.revisionChoiceId,
      manufacturerCaseNamedValue: surgicalCase.caseReference,
    };
  },

  addLoanerBankRequest(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    // Apart from the id, a repeated request replaces the stored one completely. `filter(Boolean)`
    // must come before `Number`, because an empty part after a final separator would otherwise
    // become system 0.
    const request = {
      ...readShipping(parameters),
      // The app sends the request to the loaner bank again with each upload, so it must keep its id.
      id: surgicalCase.loanerBankRequest?.id ?? sample.nextId(),
      productSystemIds: parameters.text('productSystemIds').split(fieldSeparator).filter(Boolean).map(Number),
    };
    surgicalCase.loanerBankRequest = request;
    markAsChanged(surgicalCase, sample);
    const record = loanerBankRecord(surgicalCase, request);
    // Add a separator, because the app removes the last two characters of this field, but only in this reply.
    return { ...record, productSystemIds: `${record.productSystemIds}${fieldSeparator}` };
  },

  addCaseShippingInstructions(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    // Replaces earlier instructions as a whole, so a case has at most one set.
    surgicalCase.shippingInstructions = readShipping(parameters);
    markAsChanged(surgicalCase, sample);
    return { caseId: surgicalCase.id, ...surgicalCase.shippingInstructions };
  },

  postPhysicianPrefV2(parameters, { sample }) {
    // Each call adds a new card, even if one with the same name exists.
    const cardId = sample.nextId();
    sample.preferenceCards.push({
      cardId,
      physicianId: parameters.number('physicianId'),
      name: parameters.text('preferenceName'),
      procedureId: parameters.number('procedureId'),
      hospitalId: parameters.number('hospitalId'),
      branchId: parameters.text('selectedBranchId'),
      note: parameters.text('note'),
      productSystems: parameters.text('productSystemIds'),
      inventoryItems: parameters.text('inventoryItems'),
    });
    // Uses `get` and not `requireCase`, so a card can be saved without a stored case. If there is
    // one, it is linked to the new card, with the id as text because `preferenceCardId` holds
    // text.
    const surgicalCase = sample.cases.get(parameters.number('caseId'));
    if (surgicalCase) {
      surgicalCase.preferenceCardId = String(cardId);
      markAsChanged(surgicalCase, sample);
    }
    return cardId;
  },
};
