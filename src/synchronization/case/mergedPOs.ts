/** Merges the POs of a case. Depending on a setting, a case has one PO, or one PO for each company. */
import { changeCompanyPO, fieldOfPO, readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import type { IsUnsent } from '../../database/case/unsentFields.ts';

export interface EnteredPO {
  /** Undefined for the PO of the whole case. */
  readonly companyId: string | undefined;
  readonly po: string;
}

/** Returns the POs that the user has changed or cleared. */
export function enteredPOs(own: string, isUnsent: IsUnsent): EnteredPO[] {
  const orders = readCompanyPOs(own);
  if (orders.length > 0) return orders.filter(({ companyId }) => isUnsent(fieldOfPO(companyId)));
  return isUnsent('po') ? [{ companyId: undefined, po: readSinglePO(own) }] : [];
}

interface MergedPOs {
  readonly po: string;
  /**
   * POs that cannot be saved, because their company has no order in the case any more, or because the setting for POs
   * has changed.
   */
  readonly unplaced: readonly EnteredPO[];
}

/** The PO of each company is merged separately, because two users may have entered the POs of two companies. */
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
