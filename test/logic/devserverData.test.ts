/**
 * Checks that the lists of the sample company are consistent. Otherwise, the app would download them again and again,
 * or hide records.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { SampleSize } from '../../devserver/data/sample.ts';
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';
import { type Client, openClient, type Reply } from './devserverClient.ts';

const window = { startDate: '2000||01||01', endDate: '2999||12||31' };

async function allBatches(client: Client, service: string, list: string): Promise<Reply[]> {
  const records: Reply[] = [];
  for (let batchNumber = 1; ; batchNumber += 1) {
    const reply = await client.call(service, { batchNumber: String(batchNumber) });
    records.push(...reply[list]);
    if (!reply.hasMore) return records;
  }
}

function idsOf(records: readonly Reply[]): Set<number> {
  return new Set(records.map(({ id }) => id));
}

/** Returns how many of the records the app stores: one for each key. */
function stored(records: readonly Reply[], ...key: string[]): number {
  return new Set(records.map((record) => JSON.stringify(key.map((field) => record[field])))).size;
}

/** Returns the members that are missing in `all`. */
function strangers(members: Iterable<unknown>, all: ReadonlySet<unknown>): unknown[] {
  return [...new Set(members)].filter((member) => !all.has(member));
}

const unpack = (text: string, separator = '~~') =>
  text ? text.split(separator).map((record) => record.split('||')) : [];

describe.each<SampleSize>(['small', 'large'])('the %s company', (size) => {
  let client: Client;
  let lists: Record<string, Reply[]>;
  let cases: Reply[];
  let kitItems: Reply[];

  beforeAll(async () => {
    client = await openClient({ size });
    const services = {
      branches: 'getSettingsMultiBranchV4',
      businessSettings: 'getBusinessSettingsV4',
      salesReps: 'getSalesRepsV4',
      coverageReps: 'getCoverageRepsV4',
      hospitals: 'getHospitalsV4',
      physicianEntries: 'getPhysiciansNewV4',
      procedures: 'getProceduresSalesRepV4',
      addresses: 'getAddressesV4',
      warehouses: 'getWarehousesV4',
      productSystems: 'getProductSystemsV4',
      categories: 'getProdSystemCatsV4',
      caseStatuses: 'getCaseStatusCodes',
      shipmentStatuses: 'getCaseShipmentStatusCodes',
      kitStatuses: 'getKitStatusCodes',
      priceCodes: 'getPriceExceptionCodesV4',
      replenishmentMethods: 'getAllReplenishmentShippingMethodCodesV4',
      shippingMethods: 'getShippingMethodsV4',
      loanerMethods: 'getLoanerBankShippingMethods',
    };
    const replies = await Promise.all(
      Object.entries(services).map(async ([name, service]) => [name, await client.call(service)] as const),
    );
    lists = Object.fromEntries(replies);
    lists.physicians = lists.physicianEntries?.flatMap(({ physicianWS }) => physicianWS) ?? [];
    lists.catalog = await allBatches(client, 'getUserCatalogV4', 'masterPartsFileWSes');
    lists.gtins = await allBatches(client, 'getUserCatalogGtinsV4', 'gtinWSes');
    const headers = await client.call('getCaseHeadersSchedule', { salesRepID: '0', ...window });
    cases = await client.call('getCaseService', { caseId: headers.map(({ id }: Reply) => id).join() });
    kitItems = await client.call('getKitItemsV4', { downloadType: 'all', caseIds: '', ...window });
  }, 180_000);

  afterAll(() => client.close());

  const list = (name: string) => lists[name] ?? [];

  test('counts as many records as the app stores', async () => {
    const counts = await client.call('getDownloadCountsV4', { salesRepId: '0', ...window });
    expect(counts).toEqual({
      prodSysCats: stored(list('categories'), 'id'),
      productSystems: stored(list('productSystems'), 'id'),
      hospitals: stored(list('hospitals'), 'id'),
      physicians: stored(list('physicians'), 'id'),
      procedures: stored(list('procedures'), 'id'),
      caseStatuses: stored(list('caseStatuses'), 'id'),
      caseShipmentStatuses: stored(list('shipmentStatuses'), 'id'),
      kitStatuses: stored(list('kitStatuses'), 'id'),
      replShipMethods: stored(list('replenishmentMethods'), 'id'),
      catalog: stored(list('catalog'), 'id'),
      salesReps: stored(list('salesReps'), 'salesRepID', 'branchId'),
      addresses: stored(list('addresses'), 'id', 'branchId', 'salesRepId'),
      warehouses: stored(
        list('warehouses'),
        'id',
        'branchId',
        'salesRepId',
        'replAddresses',
        'shipAddresses',
      ),
      businessSettings: stored(list('businessSettings'), 'id', 'emailId'),
      shippingMethods: stored(list('shippingMethods'), 'id', 'branchId'),
      priceExceptionCodes: list('priceCodes').length,
      coverageReps: list('coverageReps').length,
      gtins: list('gtins').length,
      cases: cases.length,
      kits: stored(kitItems, 'kitId'),
      kitItems: stored(kitItems, 'id'),
    });
  });

  test('has representatives, hospitals, warehouses and items that refer only to existing records', () => {
    const branchIds = new Set(list('branches').map(({ branchId }) => branchId));
    const addressIds = idsOf(list('addresses'));
    for (const rep of list('salesReps')) {
      expect(strangers(rep.hospitalIds, idsOf(list('hospitals')))).toEqual([]);
      expect(strangers(rep.physicianIds, idsOf(list('physicians')))).toEqual([]);
      expect(strangers(rep.prodedureIds, idsOf(list('procedures')))).toEqual([]);
      expect(strangers(rep.productSystemIds, idsOf(list('productSystems')))).toEqual([]);
      expect(strangers([rep.warehouseId], idsOf(list('warehouses')))).toEqual([]);
    }
    for (const place of [...list('hospitals'), ...list('warehouses')]) {
      expect(strangers([place.shipAddresses, place.replAddresses].flat(), addressIds)).toEqual([]);
    }
    for (const name of ['salesReps', 'hospitals', 'procedures', 'addresses', 'warehouses', 'categories']) {
      expect(
        strangers(
          list(name).map(({ branchId }) => branchId),
          branchIds,
        ),
        name,
      ).toEqual([]);
    }
    for (const branchId of branchIds) {
      const first = list('addresses').find((address) => address.branchId === branchId);
      expect(first).toMatchObject({ salesRepId: 0, shipTo: 1, replTo: 1 });
    }
    const carriers = [...list('shippingMethods'), ...list('loanerMethods')];
    expect(stored(carriers, 'id')).toBe(carriers.length);
    expect(
      strangers(
        list('gtins').map(({ inventoryItemId }) => inventoryItemId),
        idsOf(list('catalog')),
      ),
    ).toEqual([]);
  });

  test('has cases that refer only to existing people, kits, units and carriers', () => {
    const entities = cases.map(({ caseServiceEntityWS }) => caseServiceEntityWS);
    const repsOfBranches = new Set(list('salesReps').map((rep) => `${rep.salesRepID} ${rep.branchId}`));
    const kits = entities.flatMap(({ assignedKits }) => unpack(assignedKits));
    const tracking = cases.flatMap((entry) => entry.tracking);
    expect(
      strangers(
        entities.map((entity) => `${entity.salesRepID} ${entity.branchId}`),
        repsOfBranches,
      ),
    ).toEqual([]);
    expect(
      strangers(
        entities.map(({ hospitalID }) => hospitalID),
        idsOf(list('hospitals')),
      ),
    ).toEqual([]);
    expect(
      strangers(
        entities.map(({ physicianID }) => physicianID),
        idsOf(list('physicians')),
      ),
    ).toEqual([]);
    expect(
      strangers(
        entities.map(({ procTypeID }) => procTypeID),
        idsOf(list('procedures')),
      ),
    ).toEqual([]);
    expect(new Set(kits.map(([id]) => Number(id)))).toEqual(new Set(kitItems.map(({ kitId }) => kitId)));
    expect(
      strangers(
        kits.map(([, , locationId]) => Number(locationId)),
        idsOf(list('warehouses')),
      ),
    ).toEqual([]);
    expect(stored(kitItems, 'id')).toBe(kitItems.length);
    expect(stored(tracking, 'shipmentId')).toBe(tracking.length);
    expect(
      strangers(
        tracking.map(({ shipmentCarrierId }) => shipmentCarrierId),
        idsOf(list('shippingMethods')),
      ),
    ).toEqual([]);
    for (const { caseServiceEntityWS: entity, caseUsageFull, caseRequestedInventoryWS } of cases) {
      const assigned = new Set(entity.assignedInventoryItems.split(','));
      const fromKits = caseUsageFull.filter((line: Reply) => line.usageTypeId === 1);
      expect(
        strangers(
          fromKits.map((line: Reply) => `${line.kitItemId}||${line.catalog}||${line.lotCode}`),
          assigned,
        ),
      ).toEqual([]);
      expect(entity).toMatchObject({ isConfirmed: 1, errorCode: 0 });
      // The app would store a reconciled case with product systems as a new case.
      expect(entity.caseStatusID === 7 && entity.assignedProdSystems !== '').toBe(false);
      const isUntouched = [CASE_STATUS_CODE.NEW, CASE_STATUS_CODE.CANCELLED].includes(entity.caseStatusID);
      if (isUntouched) expect([caseUsageFull.length, entity.salesRepSignatureUrl]).toEqual([0, '']);
      for (const item of caseRequestedInventoryWS) {
        expect(list('catalog').find(({ id }) => id === item.inventoryItemId)).toMatchObject({ capItem: 0 });
      }
    }
  });
});
