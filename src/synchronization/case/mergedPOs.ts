/** Merges the POs of a case. By the customer's present setting, a case has one PO, or one for each company. */
import { changeCompanyPO, fieldOfPO, readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import type { IsUnsent } from '../../database/case/unsentFields.ts';

export interface EnteredPO {
  /** Undefined for the PO of the whole case. */
  readonly companyId: string | undefined;
  readonly po: string;
}

/** Returns the POs that the user has changed or cleared since the server last accepted the case. */
export function enteredPOs(own: string, isUnsent: IsUnsent): EnteredPO[] {
  const orders = readCompanyPOs(own);
  if (orders.length > 0) return orders.filter(({ companyId }) => isUnsent(fieldOfPO(companyId)));
  return isUnsent('po') ? [{ companyId: undefined, po: readSinglePO(own) }] : [];
}

interface MergedPOs {
  readonly po: string;
  /** POs that do not fit the server's version: they have another form, or their company has no order in it any more. */
  readonly unplaced: readonly EnteredPO[];
}

/** Merges each company's PO separately, because the user may have entered one and somebody else another. */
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
