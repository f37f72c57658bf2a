/** Opens a case as it is stored on the device. */
import { selectDateTimeFormats } from '../../core/dates.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import type { UnconfirmedCase } from '../../database/case/caseDetails.ts';
import { caseInUse } from '../../database/case/caseInUse.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { preferenceWishes } from '../../database/case/preferenceWishes.ts';
import { coverageReps } from '../../database/lists/coverageReps.ts';
import { hospitals } from '../../database/lists/hospitals.ts';
import { manufRevisedChoises } from '../../database/lists/manufRevisedChoises.ts';
import { physiciansPreference } from '../../database/lists/physiciansPreference.ts';
import { procedures } from '../../database/lists/procedures.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { userPreferences } from '../../database/settings/userPreferences.ts';
import { currencies } from '../pricing/currencies.ts';
import { branchSettings } from '../settings/appSettings.ts';
import { casesOnTheirWay } from './casesOnTheirWay.ts';
import { type CaseRecord, currentCase, needsOriginOf, type OpenCase } from './openCase.ts';
import { readRecord } from './recordFields.ts';
import { layEntries } from './unsavedEntries.ts';
import { copyUsage } from './usageCopy.ts';

/** Looks up the hospital, procedure and preference card of the case in the lists on the device. */
async function lookUp(userId: Id, stored: UnconfirmedCase) {
  const { branchId } = stored;
  const [hospitalID, procTypeID] = [stored.hospitalID ?? '', stored.procTypeID ?? ''];
  const [[hospital], allProcedures, cards, card] = await Promise.all([
    hospitals.select(userId, hospitalID),
    procedures.select(userId),
    physiciansPreference.selectPreferenceName(
      stored.physicianID ?? '',
      branchId,
      userId,
      hospitalID,
      procTypeID,
    ),
    physiciansPreference.selectPreferenceProductSystem({
      userId,
      physicianId: stored.physicianID ?? '',
      branchId,
      hospitalId: hospitalID,
      procedureId: procTypeID,
      physicianPreferenceId: Number(stored.physicianPreferenceId) || 0,
    }),
  ]);
  const ofCase = allProcedures.filter(({ id }) => id === procTypeID);
  return {
    currency: currencies.get(hospital?.currencyCode ?? ''),
    productSystemCategoryIds: ofCase
      .filter((procedure) => procedure.branchId === branchId)
      .map(({ productSystemCategoryIDs }) => Number(productSystemCategoryIDs)),
    isMobileAvailabilityCheckAllowed:
      ofCase.length > 0 && ofCase.at(-1)?.isMobileAvailabilityCheckAllowed !== '0',
    // In a case, the id 0 means that no card was chosen, and not the physician's usual card.
    preferenceName:
      cards.find(({ physicianPreferenceId: id }) => Number(id) && String(id) === stored.physicianPreferenceId)
        ?.preferenceName ?? '',
    cardNote: replaceBrokenJSON(card?.note ?? ''),
  };
}

/** Returns undefined if the device does not have the full case, or if the user is no longer signed in. */
export async function readCase(caseId: Id): Promise<OpenCase | undefined> {
  const { userId, sessionId } = currentSession.select();
  const stored = await caseDetailFull.selectUnConfirmed(userId, caseId);
  if (!stored) return undefined;
  const [
    choices,
    request,
    shippingInstructions,
    requestedItems,
    reps,
    coverageRepName,
    settings,
    lists,
    permissions,
    wish,
  ] = await Promise.all([
    manufRevisedChoises.selectAll(userId),
    loanerBankRequest.select(userId, caseId),
    caseShippingInstructions.select(userId, caseId),
    caseInventoryItems.getItems(userId, caseId),
    salesReps.selectSalesRepCaseCreate(userId),
    coverageReps.selectCoverageRepName(stored.coverageRepId ?? 0).catch(() => ''),
    branchSettings(stored.branchId),
    lookUp(userId, stored),
    userPreferences.select(userId),
    preferenceWishes.select(userId, caseId),
  ]);
  if (currentSession.select().sessionId !== sessionId) return undefined;
  const { preferenceName, cardNote, ...ofLists } = lists;
  const nameOf = (id: Id | null, list: readonly { id: Id; name: string | null }[]) =>
    list.findLast((one) => isSameId(one.id, id))?.name ?? '';
  const salesRepNames = reps.map(({ salesRepID, salesRepName }) => ({ id: salesRepID, name: salesRepName }));
  const ofRows = readRecord(stored);
  const { salesRep, coverageRep, preference, manufRevised } = ofRows;
  const record: CaseRecord = {
    ...ofRows,
    salesRep: { ...salesRep, name: nameOf(salesRep.id, salesRepNames) },
    coverageRep: { ...coverageRep, name: coverageRepName },
    preference: { ...preference, name: preferenceName },
    createPreference: wish?.createPreference ?? 'No',
    newPreferenceName: wish?.newPreferenceName ?? '',
    requestedItems: requestedItems ?? [],
    manufRevised: { ...manufRevised, name: nameOf(manufRevised.id, choices) },
    loanerBankRequest: 'caseId' in request ? request : undefined,
    shippingInstructions,
  };
  const isUnsaved = stored.noSave === '*';
  return {
    userId,
    id: stored.id,
    record,
    original: record,
    branch: { id: stored.branchId, name: stored.branchName ?? '' },
    settings,
    ...ofLists,
    // If the unsent note contains the text of the preference card, assume that the card has added this text.
    needsOrigin: { ...needsOriginOf(record), cardNote: record.notes.includes(cardNote) ? cardNote : '' },
    permissions: new Set(permissions.map(({ id }) => id)),
    openedFrom: 'list',
    usageStatus: stored.usageStatus ?? 0,
    isLooseItemsTempKitEnabled: Number(stored.isLooseItemsTempKitEnabled) !== 0,
    assignedProdSystems: stored.assignedProdSystems ?? '',
    isConfirmed: true,
    isUnsaved,
    wasUnsaved: isUnsaved,
    hasUsageCopy: false,
    signedUnsaved: new Map(),
    unsavedGroups: new Set(),
    updateUsages: false,
  };
}

/**
 * Opens the case with everything that the user has entered there without saving. Also copies the usage, to restore it
 * if the user leaves the case without saving.
 */
export async function openStoredCase(caseId: Id): Promise<OpenCase | undefined> {
  // From now on, no purge deletes the case, and no sync sends it.
  caseInUse.set({ id: Number(caseId) });
  const id = await casesOnTheirWay.breakOff(caseId);
  caseInUse.set({ id });
  const openCase = await readCase(id);
  if (!openCase) return undefined;
  await copyUsage(openCase);
  await layEntries(openCase);
  currentCase.set(openCase);
  selectDateTimeFormats(openCase.settings.isoDateTimeFormat);
  return openCase;
}
