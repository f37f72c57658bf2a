/** What else changes in a case when its people, its hospital or its procedure are chosen. */

import { selectDateTimeFormats } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { Hospital } from '../../database/lists/hospitals.ts';
import type { ProcedureChoice } from '../lists/referenceLookUps.ts';
import { currencies } from '../pricing/currencies.ts';
import { branchSettings } from '../settings/appSettings.ts';
import { type CaseRecord, changeCase, currentCase, type Named, type OpenCase } from './openCase.ts';

/** What the open case knows of its hospital and its procedure, beside their names. */
type Surroundings = Pick<
  OpenCase,
  'branch' | 'settings' | 'currency' | 'productSystemCategoryIds' | 'isMobileAvailabilityCheckAllowed'
>;

const nobody: Named = { id: '', name: '' };

const isSame = (a: Id, b: Id) => String(a) === String(b);

/** A request that the server has stays. */
const clearProductSystem = ({ loanerBankRequest }: CaseRecord): Partial<CaseRecord> => ({
  productSystems: [],
  loanerBankRequest: loanerBankRequest?.id ? loanerBankRequest : undefined,
  shippingInstructions: undefined,
});

/**
 * Every other hospital, physician or procedure gets into the case here, and only here, so whatever is to follow from
 * one begins here.
 */
function applyChoice(
  openCase: OpenCase,
  values: Partial<CaseRecord>,
  surroundings: Partial<Surroundings> = {},
): void {
  Object.assign(openCase, surroundings);
  changeCase(openCase, values);
}

/**
 * For an answer that comes late: whether it still belongs to the open case, with the hospital, the physician, the
 * procedure and the branch for which it was asked.
 */
export function sameChoices(openCase: OpenCase): () => boolean {
  const choices = ({ record, branch }: OpenCase) =>
    [record.hospital, record.physician, record.procedure, branch].map(({ id }) => id).join('|');
  const asked = choices(openCase);
  return () => currentCase.get() === openCase && choices(openCase) === asked;
}

/** Another branch has other people, procedures and settings. */
export async function chooseHospital(openCase: OpenCase, hospital: Hospital): Promise<void> {
  const { id, name, branchId, branchName, currencyCode } = hospital;
  const settings = await branchSettings(branchId);
  const { record, branch } = openCase;
  const isSameBranch = isSame(branch.id, branchId);
  if (isSameBranch && isSame(record.hospital.id, id)) return;
  const ofOtherBranch: Partial<CaseRecord> = {
    physician: nobody,
    procedure: nobody,
    coverageRep: nobody,
    preference: nobody,
    ...clearProductSystem(record),
  };
  selectDateTimeFormats(settings.isoDateTimeFormat);
  applyChoice(
    openCase,
    { hospital: { id, name }, ...(isSameBranch ? {} : ofOtherBranch) },
    { branch: { id: branchId, name: branchName }, settings, currency: currencies.get(currencyCode ?? '') },
  );
}

export function choosePhysician(openCase: OpenCase, { id, name }: Named): void {
  if (!isSame(openCase.record.physician.id, id)) applyChoice(openCase, { physician: { id, name } });
}

/** The product systems and loose items were those for the other procedure. */
export function chooseProcedure(openCase: OpenCase, procedure: ProcedureChoice): void {
  const { id, name, productSystemCategoryIds, isMobileAvailabilityCheckAllowed } = procedure;
  const { record } = openCase;
  if (isSame(record.procedure.id, id)) return;
  applyChoice(
    openCase,
    { procedure: { id, name }, requestedItems: [], ...clearProductSystem(record) },
    { productSystemCategoryIds, isMobileAvailabilityCheckAllowed },
  );
}

/** Each representative has hospitals, physicians and procedures of his own, and people who cover for him. */
export function chooseSalesRep(openCase: OpenCase, { id, name }: Named): void {
  const { record } = openCase;
  const ofOther: Partial<CaseRecord> = {
    salesRep: { id, name },
    hospital: nobody,
    physician: nobody,
    procedure: nobody,
    ...clearProductSystem(record),
  };
  const isOther = !isSame(record.salesRep.id, id);
  applyChoice(openCase, { coverageRep: nobody, ...(isOther ? ofOther : {}) });
}

export function chooseCoverageRep(openCase: OpenCase, { id, name }: Named): void {
  if (!isSame(openCase.record.coverageRep.id, id)) changeCase(openCase, { coverageRep: { id, name } });
}
