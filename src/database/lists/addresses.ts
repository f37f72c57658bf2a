/** The addresses to which used items are replenished, and the addresses to which kits are shipped. */
import { type Id, isSameId } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { storedIds } from '../idList.ts';
import { referenceTable } from '../referenceTable.ts';
import { lookUpPlaces } from './lookUpPlaces.ts';

export interface AddressRecord {
  readonly id: number;
  readonly name: string;
  readonly replName: string | null;
  /** 1 if the address can receive replenishments. */
  readonly replTo: number | null;
  readonly shipName: string | null;
  /** 1 if the address can receive shipments. */
  readonly shipTo: number | null;
  readonly branchId: number | null;
  /** The `originalSalesRepID` of the representative. 0 means all representatives of the branch. */
  readonly salesRepId: number | null;
}

export interface Address extends AddressRecord {
  readonly userId: number;
}

/** The branch is left out, so that DISTINCT returns an address of several branches only once. */
const place = 'a.userId, a.id, a.name, a.replName, a.replTo, a.shipName, a.shipTo, a.salesRepId';

/** Selects the addresses in one of the two lists of a hospital or a warehouse. `?3` is an address to leave out. */
function ofPlace(
  table: 'hospitals' | 'warehouses',
  list: 'replAddresses' | 'shipAddresses',
  purpose: 'replTo' | 'shipTo',
): string {
  return `
    SELECT DISTINCT ${place} FROM addresses AS a
    WHERE a.userId = ?1 AND a.${purpose} = 1 AND a.id IS NOT ?3 AND a.id IN (
      SELECT ids.value FROM ${table} AS place, json_each(${storedIds(`place.${list}`)}) AS ids
      WHERE place.userId = ?1 AND place.id = ?2)`;
}

const hospitalReplenishTo = ofPlace('hospitals', 'replAddresses', 'replTo');
const hospitalShipTo = ofPlace('hospitals', 'shipAddresses', 'shipTo');
const warehouseReplenishTo = ofPlace('warehouses', 'replAddresses', 'replTo');
const warehouseShipTo = ofPlace('warehouses', 'shipAddresses', 'shipTo');

type PlaceAddress = Omit<Address, 'branchId'>;

export const addresses = {
  ...referenceTable<AddressRecord>({
    table: 'addresses',
    columns: ['id', 'name', 'replName', 'replTo', 'shipName', 'shipTo', 'branchId', 'salesRepId'],
    removeError: [1105, 'msgErrorDownloadingAddresses'],
  }),

  /**
   * Returns the branch's entry for "no address". It is the first entry without a representative in the server's list.
   */
  async selectBlankAddressByUserIdBranchId(userId: Id, branchId: Id): Promise<Address | undefined> {
    const sql = `
      SELECT * FROM addresses WHERE userId = ? AND branchId = ? AND salesRepId = 0 ORDER BY rowid LIMIT 1`;
    const [address] = await executeReader<Address>('customer', sql, [userId, branchId]);
    return address;
  },

  /** `salesRepId` is the representative's `originalSalesRepID`. This also applies to the next function. */
  selectReplenishToByBranchIdBySalesRepId(userId: Id, branchId: Id, salesRepId: Id): Promise<Address[]> {
    const sql = `
      SELECT * FROM addresses
      WHERE userId = ? AND branchId = ? AND salesRepId IN (?, 0) AND replTo = 1 ORDER BY rowid`;
    return lookUpPlaces(sql, [userId, branchId, salesRepId]);
  },

  selectShipToByBranchIdBySalesRep(userId: Id, branchId: Id, salesRepId: Id): Promise<Address[]> {
    const sql = `
      SELECT * FROM addresses
      WHERE userId = ? AND branchId = ? AND salesRepId IN (?, 0) AND shipTo = 1 ORDER BY rowid`;
    return lookUpPlaces(sql, [userId, branchId, salesRepId]);
  },

  /** `without` is the id of an address to leave out. */
  selectHospitalReplenishTo(userId: Id, hospitalId: Id, without?: Id | null): Promise<PlaceAddress[]> {
    return lookUpPlaces(hospitalReplenishTo, [userId, hospitalId, without]);
  },

  selectHospitalShipTo(userId: Id, hospitalId: Id, without?: Id | null): Promise<PlaceAddress[]> {
    return lookUpPlaces(hospitalShipTo, [userId, hospitalId, without]);
  },

  /**
   * True if the address belongs to the former hospital of a case, but not to its new hospital. Addresses that belong to
   * neither hospital can still be used.
   */
  async isLeft(userId: Id, id: Id | null | undefined, former: Id, next: Id | null): Promise<boolean> {
    if (!Number(id) || isSameId(former, next)) return false;
    const lists = [former, next ?? ''].map((hospital) => addresses.selectHospitalShipTo(userId, hospital));
    const [isOfFormer, isOfNext] = (await Promise.all(lists)).map((list) =>
      list.some((address) => isSameId(address.id, id)),
    );
    return isOfFormer === true && !isOfNext;
  },

  selectWarehouseReplenishTo(userId: Id, warehouseId: Id): Promise<PlaceAddress[]> {
    return lookUpPlaces(warehouseReplenishTo, [userId, warehouseId, null]);
  },

  selectWarehouseShipTo(userId: Id, warehouseId: Id): Promise<PlaceAddress[]> {
    return lookUpPlaces(warehouseShipTo, [userId, warehouseId, null]);
  },
};
