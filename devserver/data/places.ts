/** Hospitals, and the addresses and stock locations of hospitals and representatives. */
import { branches, branchName } from './branches.ts';
import { hospitalNames, townNames } from './names.ts';
import { currencyCode } from './products.ts';
import { fullName, isSalesRep, type User, worksIn } from './users.ts';

/**
 * Addresses and stock are held as ids only. `addressRecords` and `warehouseRecords` create the
 * records for them.
 */
export interface Hospital {
  readonly id: number;
  readonly name: string;
  readonly branchId: number;
  readonly warehouseId: number;
  readonly shipAddresses: readonly number[];
  /**
   * Each id here must also be in `shipAddresses`, because `addressRecords` goes through that list
   * only.
   */
  readonly replAddresses: readonly number[];
  readonly currencyCode: string;
}

/**
 * All ids follow from the index: index 4 gives hospital 2005, warehouse 6005 and the addresses
 * 4009 and 4010. The step of 2 keeps the addresses of neighbouring hospitals apart.
 */
export function createHospitals(count: number): Hospital[] {
  return Array.from({ length: count }, (_, index) => {
    // The named hospitals are in groups of three, with one group for each branch.
    const branch = branches[Math.floor(index / 3) % branches.length] ?? branches[0];
    // Only used once `hospitalNames` has run out. The number after the name then tells hospitals
    // in the same town apart.
    const town = townNames[index % townNames.length];
    return {
      id: 2001 + index,
      name: hospitalNames[index] ?? `${town} Community Hospital ${Math.floor(index / townNames.length)}`,
      branchId: branch?.branchId ?? 0,
      warehouseId: 6001 + index,
      shipAddresses: [4001 + 2 * index, 4002 + 2 * index],
      replAddresses: [4001 + 2 * index],
      // One hospital is in another country.
      currencyCode: index === 2 ? 'EUR' : currencyCode,
    };
  });
}

export function hospitalRecords(hospitals: readonly Hospital[]) {
  return hospitals.map((hospital) => ({
    ...hospital,
    branchName: branchName(hospital.branchId),
    billToNumber: `BT-${hospital.id}`,
  }));
}

/** Returns the id of the stock that the representative has in the car (trunk stock), for one branch. */
export function trunkId(user: User, branchId: number): number {
  // Record 12 in branch 3 gives 1203. Ids stay distinct only while branch ids are below 100.
  // `salesRepRecords` refers to the stock by this id, so both must use this function.
  return user.salesRepRecordId * 100 + branchId;
}

function trunkAddressId(user: User, branchId: number): number {
  // Always 50 more than `trunkId`, so 1203 has the address 1253.
  return user.salesRepRecordId * 100 + branchId + 50;
}

/** Returns the id of the address "none". The app expects this address before all other shared addresses of a branch. */
export function blankAddressId(branchId: number): number {
  // Branch 3 gives 3903. Hospital addresses start at 4001, so branch ids up to 100 cannot clash
  // with them.
  return 3900 + branchId;
}

function address(
  id: number,
  name: string,
  branchId: number,
  salesRepId: number,
  use: { ship: boolean; repl: boolean },
) {
  return {
    id,
    name,
    replTo: use.repl ? 1 : 0,
    shipTo: use.ship ? 1 : 0,
    replName: use.repl ? name : '',
    shipName: use.ship ? name : '',
    branchId,
    salesRepId,
  };
}

/**
 * The order matters: the blank addresses come first. A hospital address is repeated for each
 * representative who works in its branch, so its id is unique only together with `salesRepId`.
 */
export function addressRecords(users: readonly User[], hospitals: readonly Hospital[]) {
  const everywhere = { ship: true, repl: true };
  const salesReps = users.filter(isSalesRep);
  return [
    ...branches.map(({ branchId }) =>
      address(blankAddressId(branchId), 'Not Specified', branchId, 0, everywhere),
    ),
    ...salesReps.flatMap((user) =>
      user.branchIds.map((branchId) =>
        address(
          trunkAddressId(user, branchId),
          `${fullName(user)}, home (${branchName(branchId)})`,
          branchId,
          user.salesRepRecordId,
          everywhere,
        ),
      ),
    ),
    ...salesReps.flatMap((user) =>
      hospitals
        .filter(({ branchId }) => worksIn(user, branchId))
        .flatMap(({ name, branchId, shipAddresses, replAddresses }) =>
          shipAddresses.map((id) => {
            // The first address of a hospital serves both uses, the second one is for shipping
            // only.
            const repl = replAddresses.includes(id);
            const door = repl ? 'central store' : 'operating theatre';
            return address(id, `${name}, ${door}`, branchId, user.salesRepRecordId, { ship: true, repl });
          }),
        ),
    ),
  ];
}

const warehouseType = { hidden: 1, consignment: 2, trunk: 3 };

/**
 * A single address fills both address fields. They are numbers here, while the fields of the same
 * names in `Hospital` are lists.
 */
function warehouse(
  id: number,
  name: string,
  type: number,
  addressId: number,
  branchId: number,
  salesRepId: number,
) {
  return {
    id,
    name,
    branchId,
    branchName: branchName(branchId),
    includeInAudit: 1,
    warehouseTypeId: type,
    salesRepId,
    replAddresses: addressId,
    shipAddresses: addressId,
    subInventoryLocationNum: `SUB-${id}`,
  };
}

/**
 * Consignment and in-transit stocks are shared, so the same id appears once for each
 * representative in the branch. Only the trunk stock belongs to one person.
 */
export function warehouseRecords(users: readonly User[], hospitals: readonly Hospital[]) {
  return users.filter(isSalesRep).flatMap((user) => {
    // Each branch of the representative adds two stocks: the trunk and the one in transit, which
    // has the blank address because it has no place of its own.
    const own = user.branchIds.flatMap((branchId) => [
      warehouse(
        trunkId(user, branchId),
        `${fullName(user)} - trunk stock`,
        warehouseType.trunk,
        trunkAddressId(user, branchId),
        branchId,
        user.salesRepRecordId,
      ),
      warehouse(
        5000 + branchId,
        `In transit, ${branchName(branchId)}`,
        warehouseType.hidden,
        blankAddressId(branchId),
        branchId,
        user.salesRepRecordId,
      ),
    ]);
    // The blank address is the fallback for a hospital with an empty `replAddresses`.
    const consignment = hospitals
      .filter(({ branchId }) => worksIn(user, branchId))
      .map(({ name, warehouseId, replAddresses, branchId }) =>
        warehouse(
          warehouseId,
          `${name} - consignment`,
          warehouseType.consignment,
          replAddresses[0] ?? blankAddressId(branchId),
          branchId,
          user.salesRepRecordId,
        ),
      );
    return [...own, ...consignment];
  });
}
