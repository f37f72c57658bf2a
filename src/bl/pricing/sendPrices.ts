/**
 * Sends the chosen prices, which locks the usage and the prices of the case for everybody, unless a colleague
 * has changed units or prices since. When an answer was lost, the case is fetched before anything is sent again.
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

/** The server reads these words and empty texts as different answers. */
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

/** The changed lines, as the tables have them. */
export const selectChanged = ({ userId, id }: OpenCase): Promise<PriceLine[]> =>
  caseItemPriceUsage.selectUnitPriceUpdateMark(userId, id);

/** The minute after which the overlay gives way must suffice for this before and after the upload. */
const fetchPatience = 15_000;

const fetchCase = ({ customer, userId, sessionId }: Session, caseId: number) =>
  within(fetchPatience, caseDetailService(customer, userId, sessionId, undefined, caseId));

async function fetchUsageStatus(session: Session, { id, usageStatus }: OpenCase): Promise<number> {
  await fetchCase(session, id);
  return (await caseDetailFull.selectUnConfirmed(session.userId, id))?.usageStatus ?? usageStatus;
}

/** What the server has now. */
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
 * Whether the server has got these prices, whatever became of the answer. That the case is locked does not say so: a
 * colleague may have done it, or an earlier attempt with other choices.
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

/** The prices of the units whose ids are named are those of contracts and caps. */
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
    // The case may have come before the prices, and lack a unit of theirs.
    openCase.usageStatus = await fetchUsageStatus(session, openCase);
    return storePrices(openCase, before.prices);
  }
  const data = lines.map((line) => packPrice(line, updatedIds.has(line.caseUsageItemId)));
  const flag = () => caseHeaders.changeUpdateDetail(userId, id, 1);
  // From now on the server may have them, also when the app is closed before the answer comes.
  await flag();
  const prices = await updateCaseUsagePricing(session, id, data);
  if (prices) {
    await store(session, openCase, prices);
    // The case stays flagged when this fails, and comes with the next sync.
    await fetchCase(session, id).catch(log);
    return undefined;
  }
  if (hasArrived(await fetchPresent(session, openCase), lines)) return undefined;
  // They may still arrive, and are then found before the next attempt.
  await flag();
  throw new Error('The prices have not arrived.');
}

/**
 * Resolves once the server has them. When units or prices have been changed or locked since they were loaded, nothing is
 * sent: nobody would have seen what it locks. Then it resolves with the present ones. A failure locks nothing, and leaves
 * all choices.
 */
export async function sendPrices(
  openCase: OpenCase,
  updatedIds: ReadonlySet<number>,
): Promise<readonly PriceRow[] | undefined> {
  const others = await failingWith([2061, 'msgErrorUpdatingPrice'], () => send(openCase, updatedIds));
  if (!others) openCase.usageStatus = USAGE_STATUS.PRICES_LOCKED;
  return others;
}
