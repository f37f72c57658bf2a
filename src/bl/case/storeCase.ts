/** Stores the open case in its tables, and marks it as unsent. */
import { USAGE_STATUS } from '../../core/enums.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { caseDetailFull, storedStatus } from '../../database/case/caseDetailFull.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import { followNumber } from '../../database/case/caseSending.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { nextLocalId } from '../../database/case/localCaseIds.ts';
import { preferenceWishes } from '../../database/case/preferenceWishes.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import { executeTransaction } from '../../database/commands.ts';
import type { Steps } from '../../database/steps.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import { interruptedUsage } from '../../database/usage/interruptedUsage.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import { askedSystems } from '../../synchronization/case/loanerBankOrder.ts';
import { inTurn as oneByOne } from '../inTurn.ts';
import { scansSettled } from '../usage/scanEntry.ts';
import { decidesArrival, shippingToStore } from './arrival.ts';
import { packEdited, packProductSystems } from './caseValues.ts';
import { changedFields, formerValues } from './changedFields.ts';
import type { CaseRecord, OpenCase } from './openCase.ts';
import { packNotes } from './recordFields.ts';
import { entriesSteps } from './unsavedEntries.ts';

/** A request to the loaner bank without shipping details is stored, but not sent yet. */
function loanerBankSteps({ userId, record, original, branch }: OpenCase, caseId: Id): Steps {
  const request = record.loanerBankRequest ?? {};
  if (request.id || original.loanerBankRequest?.id) return [];
  if (askedSystems(request).length > 0) {
    return loanerBankRequest.steps.update(userId, caseId, { ...request, branchId: branch.id });
  }
  return original.loanerBankRequest ? loanerBankRequest.steps.removeByCaseId(userId, caseId) : [];
}

/** If the user has chosen an item twice, the item is stored once, with the sum of both quantities. */
function requestedItemSteps({ userId, record }: OpenCase, caseId: Id): Steps {
  const items = new Map(
    record.requestedItems.map((item) => [String(item.inventoryItemId), { ...item, caseId, qty: 0 }]),
  );
  for (const { inventoryItemId, qty } of record.requestedItems) {
    const item = items.get(String(inventoryItemId));
    if (item) item.qty += qty;
  }
  return [
    ...caseInventoryItems.steps.deleteItems(userId, caseId),
    ...caseInventoryItems.steps.saveMultiple(userId, [...items.values()]),
  ];
}

function preferenceSteps({ userId, record }: OpenCase, caseId: Id): Steps {
  const { createPreference, newPreferenceName } = record;
  return createPreference === 'No'
    ? preferenceWishes.steps.remove(userId, caseId)
    : preferenceWishes.steps.save(userId, caseId, { createPreference, newPreferenceName });
}

interface StoredState {
  /** True if the case already has rows in the tables. */
  readonly isStored: boolean;
  /** True if the case was stored only for a kit check. */
  readonly isUnposted: boolean;
  readonly assignedKits: string;
  readonly hasUsage: boolean;
}

async function readState(userId: Id, caseId: Id): Promise<StoredState> {
  const [stored, units] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    usage.count(userId, caseId),
  ]);
  return {
    isStored: stored !== null,
    isUnposted: stored?.isConfirmed === 0,
    // Use capitals, because `storedStatus` looks for temporary kits by the text "TEMP-".
    assignedKits: (stored?.assignedKits ?? '').toUpperCase(),
    hasUsage: units !== null,
  };
}

/** Returns the record with the values that follow from the user's entries, such as the arrival date. */
function completeRecord(openCase: OpenCase, caseId: number, assignedKits: string): CaseRecord {
  const { record } = openCase;
  const assignedProdSystems = packProductSystems(openCase);
  const caseStatusID = Number(
    storedStatus({ caseStatusID: record.caseStatusID, assignedProdSystems, assignedKits }),
  );
  return {
    ...record,
    caseStatusID,
    shippingInstructions: decidesArrival(openCase)
      ? shippingToStore(openCase, caseStatusID)
      : record.shippingInstructions,
    manufacturerCaseId: followNumber(record.manufacturerCaseId, openCase.id, caseId),
  };
}

/**
 * Writes the header row and the full row. If the rows exist, only changed columns are written, because a download may
 * have updated the other columns.
 */
function rowSteps(
  openCase: OpenCase,
  caseId: number,
  changed: ReadonlySet<string>,
  state: StoredState,
): Steps {
  const { userId, record, branch, isConfirmed } = openCase;
  const edited = packEdited(openCase);
  if (!state.isStored) {
    const values = { ...edited, id: caseId, branchId: branch.id, noSave: '*', usageStatus: 0, isConfirmed };
    return [...caseHeaders.steps.insert(userId, values), ...caseDetailFull.steps.insert(userId, values)];
  }
  const columns = {
    ...Object.fromEntries(Object.entries(edited).filter(([name]) => changed.has(name))),
    notes: packNotes(record.notes),
  };
  const usageStatus = state.hasUsage ? USAGE_STATUS.RECORDED : USAGE_STATUS.NONE;
  return [
    ...caseHeaders.steps.update(userId, caseId, columns),
    ...caseDetailFull.steps.updateById(userId, caseId, columns),
    ...caseDetailFull.steps.updateIsConfirmed(userId, caseId, isConfirmed ? 1 : 0),
    ...(caseId < upperBorderId
      ? [
          ...caseHeaders.steps.updateUsageStatus(userId, caseId, usageStatus),
          ...caseDetailFull.steps.updateUsageStatus(userId, caseId, usageStatus),
        ]
      : []),
  ];
}

async function store(openCase: OpenCase): Promise<void> {
  await scansSettled();
  const { userId, id: formerId } = openCase;
  const caseId = formerId || (await nextLocalId());
  const state = await readState(userId, formerId);
  const stored = { ...openCase, id: caseId, record: completeRecord(openCase, caseId, state.assignedKits) };
  const changed = changedFields(stored);
  const { shippingInstructions } = stored.record;
  const hasOtherShipping = state.isStored ? changed.has('shippingInstructions') : shippingInstructions;
  const next = {
    id: caseId,
    record: stored.record,
    original: stored.record,
    assignedProdSystems: packProductSystems(stored),
    isUnsaved: true,
    wasUnsaved: true,
    hasUsageCopy: true,
    updateUsages: false,
  } satisfies Partial<OpenCase>;
  await executeTransaction('customer', [
    // Must be the first step. If the device has the full case only for another user, this step copies the rows of that
    // user.
    ...(state.isStored ? caseHeaders.steps.updateNoSave(userId, caseId, caseId, '*') : []),
    ...unsentFields.steps.add(userId, caseId, [...changed], formerValues(openCase)),
    ...unsentFields.steps.add(userId, caseId, state.isUnposted ? ['isConfirmed'] : []),
    ...rowSteps(stored, caseId, changed, state),
    ...loanerBankSteps(stored, caseId),
    ...preferenceSteps(stored, caseId),
    ...(hasOtherShipping
      ? caseShippingInstructions.steps.update(userId, caseId, shippingInstructions ?? {})
      : []),
    ...(!state.isStored || changed.has('requestedItems') ? requestedItemSteps(stored, caseId) : []),
    ...unchangedUsage.steps.renew(userId, caseId),
    ...interruptedUsage.steps.removeByCaseId(userId, caseId),
    ...caseEntries.steps.remove(userId, formerId),
    // If the case is stored only for a kit check, its entries are kept, because the user has not saved them yet.
    ...entriesSteps({ ...openCase, ...next, unsavedGroups: new Set() }),
  ]);
  Object.assign(openCase, next);
  openCase.unsavedGroups.clear();
  openCase.signedUnsaved.clear();
}

const storing = oneByOne();

/**
 * Stores the case in one transaction. After that, `original` is the stored record, `isUnsaved` is true, and a new case
 * has a local id. Rejects with a `NumberedError` if nothing was stored.
 */
export const storeCase = (openCase: OpenCase): Promise<void> =>
  // Store one case after the other. Otherwise two taps could create two cases, or two cases could get the same id.
  storing.add(() => failingWith([1078, 'msgErrorCaseNotSavedLocal'], () => store(openCase)));
