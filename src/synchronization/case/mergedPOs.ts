/** The POs that a case goes with: one for the case, or one for each company, as the customer has it now. */
import { changeCompanyPO, fieldOfPO, readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import type { IsUnsent } from '../../database/case/unsentFields.ts';

export interface EnteredPO {
  /** Nothing for that of the whole case. */
  readonly companyId: string | undefined;
  readonly po: string;
}

/** What the user has entered since the server last accepted the case, also where he has emptied a field. */
export function enteredPOs(own: string, isUnsent: IsUnsent): EnteredPO[] {
  const orders = readCompanyPOs(own);
  if (orders.length > 0) return orders.filter(({ companyId }) => isUnsent(fieldOfPO(companyId)));
  return isUnsent('po') ? [{ companyId: undefined, po: readSinglePO(own) }] : [];
}

interface MergedPOs {
  readonly po: string;
  /** Those without a place among the server's: they have another form, or a company has no order in the case any more. */
  readonly unplaced: readonly EnteredPO[];
}

/** Of the POs by company the user may have entered one, and somebody else another. */
export function mergePOs(own: string, ofServer: string, isUnsent: IsUnsent): MergedPOs {
  const places = readCompanyPOs(ofServer);
  const companies: readonly EnteredPO['companyId'][] =
    places.length > 0 ? places.map(({ companyId }) => companyId) : [undefined];
  const entered = enteredPOs(own, isUnsent);
  const known = ['', ...places.map(({ po }) => po), readSinglePO(ofServer)];
  return {
    po: entered
      .filter(({ companyId }) => companies.includes(companyId))
      .reduce(
        (merged, { companyId, po }) =>
          companyId === undefined ? own : changeCompanyPO(merged, companyId, po),
        ofServer,
      ),
    unplaced: entered.filter(({ companyId, po }) => !companies.includes(companyId) && !known.includes(po)),
  };
}
