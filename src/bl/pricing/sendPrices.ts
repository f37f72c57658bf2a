/**
 * Sends the chosen prices to the server, which then locks the usage and the prices of the case for all users. If the
 * answer to an earlier upload was lost, the server may already have the prices. So the app checks this before each
 * upload.
 */
import { isUsagePassedOn, USAGE_STATUS } from '../../core/enums.ts';
import { failingWith } from '../../core/failures.ts';
import type { Id } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { within } from '../../core/timeLimit.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import {
  caseItemPriceUsage,
  type PriceLine,
  type ServerPrice,
} from '../../database/pricing/caseItemPriceUsage.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { caseDetailService } from '../../synchronization/case/caseDetailsDownload.ts';
import { getCaseUsagePricing, updateCaseUsagePricing } from '../../synchronization/pricing/priceRequests.ts';
import { correctRecord, type OpenCase } from '../case/openCase.ts';
import { type PriceRow, storePrices } from './priceLookup.ts';

/** In some fields the server expects the text "null" for a missing value, in others an empty text. */
const orNull = (value: unknown) => value ?? 'null';
const orEmpty = (value: unknown) => value ?? '';

export function packPrice(line: PriceLine, isUpdatedPrice: boolean): string {
  const ofContract = (value: unknown) => (isUpdatedPrice ? orNull(value) : 'null');
  return [
    line.caseUsageItemId,
    line.updatedPrice,
    orNull(line.discrepancyCode),
    orEmpty(line.contractName),
    line.priceLookupPrice === '' ? 'null' : orNull(line.priceLookupPrice),
    Number(line.capTypeId) || '',
    orEmpty(line.capItemType),
    orNull(line.capCaseUsageItemId),
    ofContract(line.upChargeValue),
    ofContract(line.tierIndex),
    ofContract(line.tierIndexUI),
    ofContract(line.isPriceLookUp),
    orNull(line.capItemTypeAndDescription),
    !isUpdatedPrice && Boolean(line.contractName),
  ].join('||');
}

export const selectChanged = ({ userId, id }: OpenCase): Promise<PriceLine[]> =>
  caseItemPriceUsage.selectUnitPriceUpdateMark(userId, id);

/** Milliseconds for a download. Two downloads and an upload must end before the overlay is removed. */
const fetchPatience = 15_000;

const fetchCase = ({ customer, userId, sessionId }: Session, caseId: number) =>
  within(fetchPatience, caseDetailService(customer, userId, sessionId, undefined, caseId));

async function fetchUsageStatus(session: Session, { id, usageStatus }: OpenCase): Promise<number> {
  await fetchCase(session, id);
  return (await caseDetailFull.selectUnConfirmed(session.userId, id))?.usageStatus ?? usageStatus;
}

interface Present {
  readonly prices: readonly ServerPrice[];
  readonly usageStatus: number;
}

async function fetchPresent(session: Session, openCase: OpenCase): Promise<Present> {
  const both = Promise.all([getCaseUsagePricing(session, openCase.id), fetchUsageStatus(session, openCase)]);
  const [prices, usageStatus] = await within(fetchPatience, both);
  return { prices, usageStatus };
}

/**
 * True if the server has the prices of `lines` and has locked them. Another user, or an earlier upload with other
 * choices, may have locked other prices.
 */
function hasArrived({ prices, usageStatus }: Present, lines: readonly PriceLine[]): boolean {
  const pack = (id: Id, price: unknown, code: unknown) => [id, Number(price), Number(code) || 0].join('|');
  const present = new Set(prices.map((one) => pack(one.caseUsageItemId, one.price, one.discrepancyCode)));
  return (
    usageStatus === USAGE_STATUS.PRICES_LOCKED &&
    lines.every((line) => present.has(pack(line.caseUsageItemId, line.updatedPrice, line.discrepancyCode)))
  );
}

async function store({ customer, userId }: Session, openCase: OpenCase, prices: readonly ServerPrice[]) {
  const { id } = openCase;
  const totalPrice = prices.reduce((sum, { price }) => sum + (Number(price) || 0), 0);
  requireOpen(customer);
  await executeTransaction('customer', [
    ...caseItemPriceUsage.steps.save(
      userId,
      id,
      prices.map((price) => ({ ...price, discrepancyCode: 0 })),
    ),
    ...caseDetailFull.steps.updateTotalPrice(userId, id, totalPrice),
    ...caseDetailFull.steps.updateCaseUsageStatus(userId, id),
    ...caseHeaders.steps.updateUsageStatus(userId, id, USAGE_STATUS.PRICES_LOCKED),
  ]);
  correctRecord(openCase, (record) => ({ ...record, totalPrice }));
}

type Price = Pick<ServerPrice, 'caseUsageItemId' | 'price'>;

const packPrices = (prices: readonly Price[]): string =>
  prices
    .map(({ caseUsageItemId, price }) => `${caseUsageItemId}: ${Number(price)}`)
    .sort()
    .join();

/** `updatedIds` are the units for which the user has chosen the contract price. */
async function send(
  openCase: OpenCase,
  updatedIds: ReadonlySet<number>,
): Promise<readonly PriceRow[] | undefined> {
  const session = currentSession.select();
  const { userId, id } = openCase;
  const lines = await selectChanged(openCase);
  const before = await fetchPresent(session, openCase);
  if (hasArrived(before, lines)) return undefined;
  const isSeen = packPrices(before.prices) === packPrices(await caseItemPriceUsage.select(userId, id));
  if (!isSeen || isUsagePassedOn(before.usageStatus)) {
    // Download the case again, because a new unit may have been added after the first download.
    openCase.usageStatus = await fetchUsageStatus(session, openCase);
    return storePrices(openCase, before.prices);
  }
  const data = lines.map((line) => packPrice(line, updatedIds.has(line.caseUsageItemId)));
  const flag = () => caseHeaders.changeUpdateDetail(userId, id, 1);
  // Make the next sync download the case. If the app is closed during the upload, the server may have prices that the
  // device does not know.
  await flag();
  const prices = await updateCaseUsagePricing(session, id, data);
  if (prices) {
    await store(session, openCase, prices);
    // If this download succeeds, the next sync does not have to download the case.
    await fetchCase(session, id).catch(log);
    return undefined;
  }
  if (hasArrived(await fetchPresent(session, openCase), lines)) return undefined;
  // The prices may still arrive at the server, so the next sync must download the case. `fetchPresent` has removed the
  // flag for this.
  await flag();
  throw new Error('The prices have not arrived.');
}

/**
 * Resolves with undefined when the server has the chosen prices. If the upload fails, the user's choices stay.
 *
 * Sends nothing if somebody else has changed or locked units or prices since they were loaded, because the user would
 * lock prices that they have not seen. Then resolves with the present prices.
 */
export async function sendPrices(
  openCase: OpenCase,
  updatedIds: ReadonlySet<number>,
): Promise<readonly PriceRow[] | undefined> {
  const others = await failingWith([2061, 'msgErrorUpdatingPrice'], () => send(openCase, updatedIds));
  if (!others) openCase.usageStatus = USAGE_STATUS.PRICES_LOCKED;
  return others;
}
