/** Opens a case from what the device has of it. */
import { selectDateTimeFormats, unpackDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { substitudeAmpersands } from '../../core/text.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import type { CaseDetail, CaseHeader } from '../../database/case/caseRecords.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { coverageReps } from '../../database/lists/coverageReps.ts';
import { manufRevisedChoises } from '../../database/lists/manufRevisedChoises.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { userPreferences } from '../../database/settings/userPreferences.ts';
import { branchSettings } from '../settings/appSettings.ts';
import { type CaseRecord, type ChosenProductSystem, currentCase, type OpenCase } from './openCase.ts';

type StoredCase = CaseDetail & Pick<CaseHeader, 'noSave'>;

export function readProductSystems(text: string | null): ChosenProductSystem[] {
  return unpackRecords(text).map(([categoryId = '', categoryName = '', id = '', name = '', quantity]) => ({
    categoryId,
    categoryName,
    id,
    name,
    quantity: Number(quantity) || 0,
  }));
}

/** The tables hold this day for a case without a date. */
const noDate = '1900-01-01';

function surgeryTime(procDateTime: string | null): Pick<CaseRecord, 'surgeryDate' | 'surgeryTime'> {
  const time = unpackDate(procDateTime);
  const date = time?.format('YYYY-MM-DD') ?? '';
  return { surgeryDate: date === noDate ? '' : date, surgeryTime: time?.format('HH:mm') ?? '' };
}

const answers = new Map<unknown, boolean>([
  [1, true],
  [0, false],
]);

const genders = ['M', 'F', 'U'] as const;

/** What stands in the case's own two rows. */
function ownValues(stored: StoredCase) {
  return {
    caseStatusID: Number(stored.caseStatusID),
    caseCanceledCode: stored.caseCanceledCode ?? '',
    survey: stored.survey ?? 0,
    ...surgeryTime(stored.procDateTime),
    hospital: { id: stored.hospitalID ?? '', name: stored.hospitalName ?? '' },
    physician: { id: stored.physicianID ?? '', name: stored.physicianName ?? '' },
    procedure: { id: stored.procTypeID ?? '', name: stored.procedureName ?? '' },
    productSystems: readProductSystems(stored.productSystems),
    preference: { id: stored.physicianPreferenceId ?? '', name: '' },
    createPreference: 'No',
    newPreferenceName: '',
    caseIdentifier: {
      id: substitudeAmpersands(stored.patient),
      age: stored.ageOfPatient === null || stored.ageOfPatient === 'null' ? '' : String(stored.ageOfPatient),
      genderKey: genders.find((key) => key === stored.sex) ?? 'U',
    },
    isRevisionSurgery: answers.get(stored.isRevisionSurgery) ?? null,
    manufacturerCaseId: stored.manufacturerCaseNamedValue ?? '',
    po: stored.po ?? '',
    // Otherwise they are the notes that the server has already.
    notes: stored.noSave === '*' && !stored.notes?.includes('||') ? (stored.notes ?? '') : '',
    freight: stored.freight ?? 0,
    totalPrice: stored.totalPrice ?? 0,
  } satisfies Partial<CaseRecord>;
}

/** Nothing when the device does not have the case in full. */
export async function readCase(caseId: Id): Promise<OpenCase | undefined> {
  const { userId } = currentSession.select();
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
    permissions,
  ] = await Promise.all([
    manufRevisedChoises.selectAll(userId),
    loanerBankRequest.select(userId, caseId),
    caseShippingInstructions.select(userId, caseId),
    caseInventoryItems.getItems(userId, caseId),
    salesReps.selectSalesRepCaseCreate(userId),
    coverageReps.selectCoverageRepName(stored.coverageRepId ?? 0).catch(() => ''),
    branchSettings(stored.branchId),
    userPreferences.select(userId),
  ]);
  const nameOf = (id: Id | null, list: readonly { id: Id; name: string | null }[]) =>
    list.findLast((one) => String(one.id) === String(id))?.name ?? '';
  const salesRepNames = reps.map(({ salesRepID, salesRepName }) => ({ id: salesRepID, name: salesRepName }));
  const record: CaseRecord = {
    ...ownValues(stored),
    salesRep: { id: stored.salesRepID ?? '', name: nameOf(stored.salesRepID, salesRepNames) },
    coverageRep: { id: stored.coverageRepId ?? 0, name: coverageRepName },
    requestedItems: requestedItems ?? [],
    // Without a revision there is nothing to choose, whatever was chosen once.
    manufRevised:
      answers.get(stored.isRevisionSurgery) === true
        ? { id: stored.manufacturerRevisionId, name: nameOf(stored.manufacturerRevisionId, choices) }
        : { id: null, name: '' },
    loanerBankRequest: 'caseId' in request ? request : undefined,
    shippingInstructions,
  };
  return {
    userId,
    id: stored.id,
    record,
    original: record,
    branch: { id: stored.branchId, name: stored.branchName ?? '' },
    settings,
    currency: undefined,
    permissions: new Set(permissions.map(({ id }) => id)),
    openedFrom: 'list',
    usageStatus: stored.usageStatus ?? 0,
    primaryInvoiceId: stored.primaryInvoiceId ?? 0,
    isLooseItemsTempKitEnabled: Number(stored.isLooseItemsTempKitEnabled) !== 0,
    assignedProdSystems: stored.assignedProdSystems ?? '',
    isConfirmed: true,
    isUnsaved: stored.noSave === '*',
    unsavedGroups: new Set(),
    updateUsages: false,
  };
}

/** Makes it the open case, whose branch then also says how dates are written. */
export async function openStoredCase(caseId: Id): Promise<OpenCase | undefined> {
  const openCase = await readCase(caseId);
  if (!openCase) return undefined;
  currentCase.set(openCase);
  selectDateTimeFormats(openCase.settings.isoDateTimeFormat);
  return openCase;
}
