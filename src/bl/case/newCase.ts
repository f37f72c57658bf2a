/** Begins a case: an empty one, one with the people of the case before, or a copy. */
import { selectDateTimeFormats } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { userPreferences } from '../../database/settings/userPreferences.ts';
import { pickLists } from '../lists/pickLists.ts';
import { account } from '../session/account.ts';
import { app } from '../settings/app.ts';
import { branchSettings } from '../settings/appSettings.ts';
import { type CaseRecord, currentCase, needsOriginOf, noChoice, type OpenCase } from './openCase.ts';
import { emptyRecord } from './recordFields.ts';
import type { Entries } from './unsavedEntries.ts';

/** A loaner case has kits sent for it; a consignment case takes what the hospital has in stock. */
export type CaseType = 'loaner' | 'consignment';

const firstStatus = { loaner: CASE_STATUS_CODE.NEW, consignment: CASE_STATUS_CODE.RECONCILED };

/** The case to which a new one is like, as it was then. */
export interface Model {
  readonly like: OpenCase;
  /** Otherwise only hospital, physician and procedure are the same. */
  readonly isCopy: boolean;
}

/** The kits of a loaner case are of no use to a consignment case. */
function copiedValues({ record }: OpenCase, type: CaseType): Partial<CaseRecord> {
  const { surgeryDate, surgeryTime, salesRep, preference, productSystems, requestedItems } = record;
  const kits = type === 'loaner' ? { productSystems, requestedItems } : {};
  return { surgeryDate, surgeryTime, salesRep, preference, ...kits };
}

function valuesOf({ like, isCopy }: Model, type: CaseType): Partial<CaseRecord> {
  const { hospital, physician, procedure } = like.record;
  return { hospital, physician, procedure, ...(isCopy ? copiedValues(like, type) : {}) };
}

async function readPermissions(userId: Id): Promise<ReadonlySet<number>> {
  return new Set((await userPreferences.select(userId)).map(({ id }) => id));
}

/** Makes it the open case. */
export async function beginCase(
  type: CaseType,
  openedFrom: OpenCase['openedFrom'],
  model?: Model,
): Promise<void> {
  const { userId } = currentSession.select();
  const permissions = await readPermissions(userId);
  const { salesReps } = pickLists;
  const self = salesReps.find(({ id }) => isSameId(id, userId));
  // Whoever is no representative has to say whose case it is, unless the device does not know who is one.
  const isWithoutRep = !self && salesReps.length > 0;
  const record: CaseRecord = {
    ...emptyRecord,
    caseStatusID: firstStatus[type],
    salesRep: isWithoutRep ? noChoice : { id: userId, name: self?.name ?? account.fullName },
    ...(model ? valuesOf(model, type) : {}),
  };
  const like = model?.like;
  const settings = like?.settings ?? app.customerSettings;
  selectDateTimeFormats(settings.isoDateTimeFormat);
  currentCase.set({
    userId,
    id: 0,
    record,
    original: record,
    // These belong to the hospital and the procedure.
    branch: like?.branch ?? noChoice,
    settings,
    currency: like?.currency,
    productSystemCategoryIds: like?.productSystemCategoryIds ?? [],
    isMobileAvailabilityCheckAllowed: like?.isMobileAvailabilityCheckAllowed ?? true,
    permissions,
    needsOrigin: needsOriginOf(record),
    openedFrom,
    usageStatus: 0,
    isLooseItemsTempKitEnabled: true,
    // Only for the descriptions of the systems that the copy shows.
    assignedProdSystems: record.productSystems.length > 0 ? (like?.assignedProdSystems ?? '') : '',
    isConfirmed: true,
    isUnsaved: false,
    wasUnsaved: false,
    hasUsageCopy: false,
    signedUnsaved: new Map(),
    unsavedGroups: new Set(),
    updateUsages: false,
  });
}

/** One that was never stored, as its user has left it. */
export async function resumeNewCase({ groups, ...entries }: Entries): Promise<void> {
  const [settings, permissions] = await Promise.all([
    branchSettings(entries.branch.id),
    readPermissions(entries.userId),
  ]);
  selectDateTimeFormats(settings.isoDateTimeFormat);
  const { record, original } = entries;
  currentCase.set({
    ...entries,
    record: { ...emptyRecord, ...record },
    original: { ...emptyRecord, ...original },
    settings,
    permissions,
    unsavedGroups: new Set(groups),
    signedUnsaved: new Map(),
  });
}
