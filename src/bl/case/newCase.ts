/** Begins a new case, with or without values from another case. */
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

/** For a loaner case, the company sends kits. For a consignment case, items from the hospital's own stock are used. */
export type CaseType = 'loaner' | 'consignment';

const firstStatus = { loaner: CASE_STATUS_CODE.NEW, consignment: CASE_STATUS_CODE.RECONCILED };

/** The case from which a new case takes its first values. */
export interface Model {
  readonly like: OpenCase;
  /** If false, the new case only has the same hospital, physician and procedure. */
  readonly isCopy: boolean;
}

/** A consignment case gets no systems and items, because it needs no kits. */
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

export async function beginCase(
  type: CaseType,
  openedFrom: OpenCase['openedFrom'],
  model?: Model,
): Promise<void> {
  const { userId } = currentSession.select();
  const permissions = await readPermissions(userId);
  const { salesReps } = pickLists;
  const self = salesReps.find(({ id }) => isSameId(id, userId));
  // A user who is not in the list of sales representatives must choose a representative. If the list is empty, the user
  // becomes the representative.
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
    // The following five values depend on the hospital and the procedure.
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
    // The descriptions of the copied product systems.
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

/** Opens a new case that was never stored, with everything that the user had entered. */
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
