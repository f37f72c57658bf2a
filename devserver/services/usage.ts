/** Services for the used units of a case. Each unit is checked against the catalog and tags, and then stored. */
import { currencyCode } from '../data/products.ts';
import { markAsChanged, type Sample } from '../data/sample.ts';
import type { SurgicalCase, UsageLine, UsageType } from '../data/surgicalCase.ts';
import { requireCase } from './caseUpload.ts';
import { unpackFields } from './packedTexts.ts';
import type { Services } from './service.ts';

/** If a case has this usage status or a higher one, its usage can no longer be changed. */
const reordered = 2;

function sameText(left: string, right: string): boolean {
  return left.toUpperCase() === right.toUpperCase();
}

function readUsageLine(text: string, surgicalCase: SurgicalCase, sample: Sample): UsageLine {
  const [
    ,
    catalog = '',
    lotCode = '',
    kitItemId,
    shipTo,
    replenishTo,
    listPrice,
    price,
    priceException,
    notes = '',
    method,
    rfid = '',
    id,
    type,
    quantity,
  ] = unpackFields(text);
  const item = sample.itemsByNumber.get(catalog.toUpperCase());
  const kitItem = surgicalCase.kits
    .flatMap((kit) => kit.items)
    .find((candidate) => candidate.id === Number(kitItemId));
  const hospital = sample.hospitals.find(({ id: hospitalId }) => hospitalId === surgicalCase.hospitalId);
  const isFromKit = kitItem && sameText(kitItem.item.catNum, catalog) && sameText(kitItem.lotCode, lotCode);
  const stored = surgicalCase.usage.find((line) => line.id === Number(id));
  const usageType: UsageType = isFromKit ? 1 : Number(type) === 3 ? 3 : 2;
  return {
    id: Number(id) || sample.nextId(),
    // Store the kit item's own spelling, because the app distinguishes capital letters when it compares kit items.
    catalog: isFromKit ? kitItem.item.catNum : catalog,
    lotCode: isFromKit ? kitItem.lotCode : lotCode,
    description: item?.description ?? '',
    kitItemId: isFromKit ? kitItem.id : 0,
    quantity: Number(quantity) || 1,
    shipTo: Number(shipTo),
    replenishTo: Number(replenishTo),
    // If the price of a new unit is missing, use the catalog's price. The price of a stored unit can also be 0.
    listPrice: Number(listPrice) || (item?.price ?? 0),
    price: stored ? Number(price) : Number(price) || (item?.price ?? 0),
    priceException: Number(priceException),
    contractName: stored?.contractName ?? 'Standard agreement',
    notes,
    replenishmentMethod: Number(method),
    rfid,
    type: usageType,
    companyId: stored?.companyId ?? item?.companyId ?? 0,
    currencyCode: hospital?.currencyCode ?? currencyCode,
    capTypeId: stored?.capTypeId ?? 0,
  };
}

export const usageServices: Services = {
  updateCaseUsageItemsV2(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    if (surgicalCase.usageStatus >= reordered) {
      return { errorCode: '1', errorMessage: '', usageTimestamp: surgicalCase.usageTimestamp };
    }
    const { usage, lastUsageBatch, usageTimestamp } = surgicalCase;
    const requestNum = parameters.number('requestNum');
    const sentTimestamp = parameters.text('usageTimestamp');
    // A batch without an answer is sent again with the same timestamp, and must not be stored twice. The key contains
    // the session, because a batch from another phone is another batch, even if the user is the same.
    const key = `${parameters.text('sessionId')} ${requestNum} ${sentTimestamp}`;
    // Refuse the batch if the app does not know the latest change, because the batch would overwrite that change.
    if (sentTimestamp !== usageTimestamp && key !== lastUsageBatch.key) {
      return { errorCode: '1', errorMessage: '', usageTimestamp };
    }
    const start = requestNum <= 1 ? 0 : lastUsageBatch.key === key ? lastUsageBatch.start : usage.length;
    surgicalCase.lastUsageBatch = { key, start };
    const lines = parameters.texts('usageItems').map((text) => readUsageLine(text, surgicalCase, sample));
    surgicalCase.usage = [...usage.slice(0, start), ...lines];
    surgicalCase.usageStatus = surgicalCase.usage.length ? 1 : 0;
    surgicalCase.usageTimestamp = String(sample.nextId());
    markAsChanged(surgicalCase, sample);
    return { errorCode: '0', errorMessage: '', usageTimestamp: surgicalCase.usageTimestamp };
  },

  /** Keeps one PO for each company whose items were used. */
  cleanUpCaseOrders(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    const companyIds = new Set(surgicalCase.usage.map(({ companyId }) => companyId).filter(Boolean));
    surgicalCase.companyOrders = new Map(
      [...companyIds].map((companyId) => [companyId, surgicalCase.companyOrders.get(companyId) ?? '']),
    );
    return { responseCode: '0' };
  },

  checkInvalidCatalogNumber(parameters, { sample }) {
    const numbers = parameters.texts('externalItems').map((text) => unpackFields(text)[1] ?? '');
    const unknown = numbers.filter((number) => !sample.itemsByNumber.has(number.toUpperCase()));
    return unknown.join() || 'null';
  },

  getRFIDDetails(parameters, { sample }) {
    const asked = new Set(parameters.text('rfidItems').split(','));
    return [...sample.cases.values()].flatMap(({ kits }) =>
      kits.flatMap((kit) =>
        kit.items
          .filter(({ rfid }) => rfid && asked.has(rfid))
          .map(({ rfid, item, lotCode }) => ({
            RFID: rfid,
            catNum: item.catNum,
            lotCode,
            statusId: 1,
            status: 'Available',
          })),
      ),
    );
  },
};
