/** Sales representatives, and the people who can cover for them. They work with everyone in their branches. */
import { branches } from './branches.ts';
import type { Physician } from './physicians.ts';
import { type Hospital, trunkId } from './places.ts';
import { procedures, systemsById } from './products.ts';
import { fullName, isSalesRep, type User, worksIn } from './users.ts';

export function salesRepRecords(
  users: readonly User[],
  hospitals: readonly Hospital[],
  physicians: readonly Physician[],
) {
  return users.filter(isSalesRep).flatMap((user) => {
    const linked = {
      salesRepID: user.userId,
      originalSalesRepID: user.salesRepRecordId,
      salesRepName: fullName(user),
      // Repeat the lists of all branches in each record, because the app reads only one record of a representative.
      hospitalIds: hospitals.filter((hospital) => worksIn(user, hospital.branchId)).map(({ id }) => id),
      physicianIds: physicians.filter((physician) => worksIn(user, physician.branchId)).map(({ id }) => id),
      prodedureIds: procedures.filter(({ active }) => active).map(({ id }) => id),
      productSystemIds: [...systemsById.keys()],
    };
    return user.branchIds.map((branchId) => ({ ...linked, branchId, warehouseId: trunkId(user, branchId) }));
  });
}

export function coverageRepRecords(users: readonly User[]) {
  const covering = users.filter(({ roles }) => roles.includes(8));
  const salesReps = users.filter(isSalesRep);
  return branches.flatMap(({ branchId }) => [
    { coverageRepId: 0, salesRepId: 0, coverageRepName: 'Not Specified', branchId },
    ...covering
      .filter((user) => worksIn(user, branchId))
      .map((user) => ({
        coverageRepId: user.userId,
        salesRepId: 0,
        coverageRepName: fullName(user),
        branchId,
      })),
    // Sales representatives without the technical role can cover for all others, but not for themselves.
    ...salesReps
      .filter((user) => !covering.includes(user))
      .flatMap((user) =>
        salesReps
          .filter((covered) => covered !== user && worksIn(covered, branchId))
          .map((covered) => ({
            coverageRepId: user.userId,
            salesRepId: covered.salesRepRecordId,
            coverageRepName: fullName(user),
            branchId,
          })),
      ),
  ]);
}
