/** Puts the open case into its tables, marked as not yet accepted by the server. */
import { convertToServerTimeZone, packDate } from '../../core/dates.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { type LocalLoanerBankRequest, loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { nextLocalId } from '../../database/case/localCaseIds.ts';
import { executeTransaction } from '../../database/commands.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import { unchangedUsage } from '../../database/usage/unchangedUsage.ts';
import { usage } from '../../database/usage/usage.ts';
import { packEdited, packProductSystems, shippingToStore, storedStatus } from './caseValues.ts';
import type { CaseRecord, OpenCase } from './openCase.ts';

/** A request that the server has is locked. One that lacks a value is none, and takes an unsent one away. */
function loanerBankSteps({ userId, record, original, branch }: OpenCase, caseId: Id): Steps {
  const request = record.loanerBankRequest ?? {};
  if (request.id || original.loanerBankRequest?.id) return [];
  const { shipToAddressId, attention, arriveByDate, shippingMethodId, productSystemIds } = request;
  if (shipToAddressId && attention && arriveByDate && shippingMethodId && productSystemIds) {
    const complete: LocalLoanerBankRequest = {
      branchId: branch.id,
      shipToAddressId,
      attention,
      arriveByDate,
      shippingMethodId,
      productSystemIds,
    };
    return loanerBankRequest.steps.update(userId, caseId, complete);
  }
  return original.loanerBankRequest ? loanerBankRequest.steps.removeByCaseId(userId, caseId) : [];
}

/** An item that was chosen twice stands once, with both quantities. */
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

interface StoredState {
  /** The case has its rows. */
  readonly isStored: boolean;
  readonly hasTempKits: boolean;
  readonly hasUsage: boolean;
  readonly usageTimestamp: string;
}

async function readState(userId: Id, caseId: Id): Promise<StoredState> {
  const [stored, hasTempKits, units] = await Promise.all([
    caseDetailFull.selectUnConfirmed(userId, caseId),
    caseDetailFull.checkIfCaseWithTempKits(userId, caseId),
    usage.count(userId, caseId),
  ]);
  return {
    isStored: stored !== null,
    hasTempKits,
    hasUsage: units !== null,
    usageTimestamp: stored?.usageTimestamp ?? '',
  };
}

/** With what follows from the user's entries. */
function completeRecord(openCase: OpenCase, caseId: number, hasTempKits: boolean): CaseRecord {
  const { record } = openCase;
  const caseStatusID = storedStatus(record, packProductSystems(openCase), hasTempKits);
  const usesOwnNumber = record.manufacturerCaseId === String(openCase.id);
  return {
    ...record,
    caseStatusID,
    shippingInstructions: shippingToStore(openCase, caseStatusID),
    manufacturerCaseId: usesOwnNumber ? String(caseId) : record.manufacturerCaseId,
  };
}

/** Both rows. A case that the server knows keeps what only the server writes. */
function rowSteps(openCase: OpenCase, caseId: number, { isStored, hasUsage }: StoredState): Steps {
  const { userId, isConfirmed } = openCase;
  const modifiedDate = packDate(convertToServerTimeZone(currentSession.select().timeZone), 'second');
  const edited = packEdited(openCase);
  if (!isStored) {
    const values = {
      ...edited,
      id: caseId,
      branchId: openCase.branch.id,
      modifiedDate,
      noSave: '*',
      usageStatus: 0,
      isConfirmed,
    };
    return [...caseHeaders.steps.insert(userId, values), ...caseDetailFull.steps.insert(userId, values)];
  }
  const usageStatus = hasUsage ? 1 : 0;
  return [
    // First, since it sees to it that the user has rows of his own.
    ...caseHeaders.steps.updateNoSave(userId, caseId, caseId, '*'),
    ...caseHeaders.steps.update(userId, caseId, edited),
    ...caseHeaders.steps.updateModfiedDate(userId, caseId, modifiedDate),
    ...caseDetailFull.steps.updateById(userId, caseId, edited),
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
  const { userId } = openCase;
  const newId = openCase.id === 0 ? await nextLocalId() : undefined;
  const state = await readState(userId, openCase.id);
  let entered = openCase.record;
  let stored = openCase;
  // By the time that this has its turn, a send that is under way may have given the case another number.
  await executeTransaction('customer', () => {
    const caseId = newId ?? openCase.id;
    entered = openCase.record;
    stored = { ...openCase, id: caseId, record: completeRecord(openCase, caseId, state.hasTempKits) };
    return [
      ...rowSteps(stored, caseId, state),
      ...loanerBankSteps(stored, caseId),
      ...caseShippingInstructions.steps.update(userId, caseId, stored.record.shippingInstructions ?? {}),
      ...requestedItemSteps(stored, caseId),
      ...unchangedUsage.steps.renew(userId, caseId),
    ];
  });
  const hasNewEntries = openCase.record !== entered;
  Object.assign(openCase, {
    id: stored.id,
    record: hasNewEntries ? openCase.record : stored.record,
    original: stored.record,
    assignedProdSystems: packProductSystems(stored),
    isUnsaved: true,
    wasUnsaved: true,
    usageCopy: state.usageTimestamp,
  } satisfies Partial<OpenCase>);
}

let storing: Promise<unknown> = Promise.resolve();

/**
 * One transaction over all tables. Afterwards `original` is what was stored, `isUnsaved` is true, and a new case has
 * the number that it carries until the server has accepted it. Rejects with a `NumberedError` when nothing is stored.
 */
export function storeCase(openCase: OpenCase): Promise<void> {
  // One after the other: two taps make one case, and no two cases get the same number.
  const turn = storing.then(() => failingWith([1078, 'msgErrorCaseNotSavedLocal'], () => store(openCase)));
  storing = turn.catch(() => undefined);
  return turn;
}
