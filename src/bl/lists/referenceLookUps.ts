/**
 * The hospitals, physicians, procedures and coverage representatives that are linked to the sales representative of a
 * case. A coverage representative is a colleague who goes to the surgery instead.
 */
import { appLanguage } from '../../core/appLanguage.ts';
import type { Id } from '../../core/id.ts';
import { sortByKeyDesc } from '../../core/lists.ts';
import { cleanCSV } from '../../core/text.ts';
import { type CoverageRep, coverageReps } from '../../database/lists/coverageReps.ts';
import { type Hospital, hospitals } from '../../database/lists/hospitals.ts';
import { type Physician, physicians } from '../../database/lists/physicians.ts';
import { procedures } from '../../database/lists/procedures.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { account } from '../session/account.ts';

const user = () => currentSession.select().userId;

export const hospital = {
  /** Lists a hospital once for each of its branches. */
  async getHospitals(salesRepId: Id): Promise<Hospital[]> {
    const ids = await salesReps.selectHospitalIdsBYSalesRepId(salesRepId);
    const rows = await hospitals.selectHospitalsByIds(ids, user(), account.branches);
    return sortByKeyDesc(rows, 'name', appLanguage());
  },
};

export const physician = {
  async selectPhysicianBySalesRepAndBranchId(salesRepId: Id, branchId: Id): Promise<Physician[]> {
    const ids = await salesReps.selectPhyscialIdsBYSalesRepId(salesRepId);
    const rows = await physicians.selectPhysicianBySalesRepAndBranchId(ids, branchId);
    return sortByKeyDesc(rows, 'fullName', appLanguage());
  },
};

export interface ProcedureChoice {
  readonly id: Id;
  readonly name: string;
  readonly productSystemCategoryIds: readonly number[];
  readonly isMobileAvailabilityCheckAllowed: boolean;
}

export const procedure = {
  /** Returns each procedure once. The table has one row for each product system category of a procedure. */
  async selectProcedureBySalesRepAndBranchId(salesRepId: Id, branchId: Id): Promise<ProcedureChoice[]> {
    const ids = await salesReps.selectProcedureBySalesRepId(salesRepId);
    const rows = await procedures.selectByProcIDAndBranchId(ids, branchId, user());
    const found = new Map<Id, ProcedureChoice>();
    for (const { id, name, productSystemCategoryIDs, isMobileAvailabilityCheckAllowed } of rows) {
      const earlier = found.get(id);
      found.set(id, {
        id,
        name: earlier?.name ?? name ?? '',
        productSystemCategoryIds: [
          ...(earlier?.productSystemCategoryIds ?? []),
          ...cleanCSV(String(productSystemCategoryIDs ?? '')).map(Number),
        ],
        isMobileAvailabilityCheckAllowed:
          earlier?.isMobileAvailabilityCheckAllowed ?? isMobileAvailabilityCheckAllowed !== '0',
      });
    }
    return sortByKeyDesc([...found.values()], 'name', appLanguage());
  },
};

export const coverageRep = {
  /** The entry with the id 0 means "nobody". */
  async getCoverageReps1(
    salesRepId: Id,
    branchId: Id,
  ): Promise<Pick<CoverageRep, 'coverageRepId' | 'coverageRepName'>[]> {
    const originalId = await salesReps.selectOriginalSalesRepId(salesRepId);
    const rows = await coverageReps.selectCoverageRepsByUserIdBranchId(branchId, user(), originalId);
    return sortByKeyDesc(rows, 'coverageRepName', appLanguage());
  },
};
