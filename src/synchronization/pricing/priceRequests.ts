/**
 * Sends the requests about the prices of a case. Each request ends in less than a minute. After a minute, the overlay
 * disappears and the user can continue, so a late answer must not change prices.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import type { Reply } from '../../core/requests.ts';
import type { ContractPrice, ServerPrice } from '../../database/pricing/caseItemPriceUsage.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { methods } from '../methods.ts';
import { Silence } from '../silence.ts';

/** The time limit of a request in milliseconds. */
const patience = 40_000;
/** The time limit for sending prices. Shorter than `patience`, because prices are also requested before and after. */
const uploadPatience = 28_000;

/** Thrown with the server's text if the server has refused the request. */
export class PriceRefusal extends Error {}

interface Refusable {
  readonly error?: unknown;
  readonly message?: string | null;
  readonly errors?: readonly string[] | null;
}

function readAnswer<Answer>(reply: Reply): Answer {
  if (reply.status !== STATUS_CODE.OK) throw new Error('The server gives no prices.', Silence.of(reply));
  const { error, message, errors } = reply.data as Refusable;
  if (error === true) throw new PriceRefusal(errors?.join('\r\n') ?? message ?? '');
  return reply.data as Answer;
}

function readList<Entry>(reply: Reply): Entry[] {
  const list = readAnswer<Entry[]>(reply);
  if (!Array.isArray(list)) throw new Error('The server sends something that is no list.');
  return list;
}

export const getCaseUsagePricing = async ({ customer, sessionId }: Session, caseId: number) =>
  readList<ServerPrice>(await methods.getCaseUsagePricing({ customer, sessionId, caseId }, patience));

/** Returns questions about the case. The user's answers, Yes or No, decide which contracts apply. */
export async function getCasePricingType(
  { customer, sessionId }: Session,
  caseId: number,
): Promise<string[]> {
  const texts = readList<unknown>(
    await methods.getCasePricingType({ customer, sessionId, caseId }, patience),
  );
  // Ignore the value that the server sends after each question.
  return texts.filter((_, place) => place % 2 === 0).map(String);
}

/** The user's answers to the questions about the case: 1 for Yes, 0 for No. */
export interface PricingType {
  readonly isRevisionEnabled: 0 | 1;
  readonly isCapEnabled: 0 | 1;
}

export interface Contract {
  readonly contractId: number | string;
  readonly contractName: string;
  readonly constructPrice: number | string;
  readonly priceProgramId: number | string;
  readonly referenceKey: string;
  readonly businessUnitName?: string | null;
}

/** Returns the contracts that the user can choose from. */
export async function getCaseMultipleContract(
  { customer, sessionId }: Session,
  caseId: number,
  type: PricingType,
): Promise<readonly Contract[] | undefined> {
  const values = { customer, sessionId, caseId, ...type };
  const reply = await methods.getCaseMultipleContract(values, patience);
  return readAnswer<{ readonly contracts?: readonly Contract[] | null }>(reply).contracts ?? undefined;
}

function readContractPrice(text: string): ContractPrice {
  const fields = text.split('||');
  const field = (place: number) => fields[place - 1] ?? '';
  const [capTypeId, priceLookupPrice] = [field(6), field(9)];
  // If both values are empty, no contract sets a price. Then field 2 contains the present price.
  const isOffered = capTypeId !== '' || priceLookupPrice !== '';
  return {
    catalog: field(1),
    updatedPrice: isOffered && field(2) !== '' ? field(2) : null,
    priceLookedup: field(2),
    contractName: field(3),
    businessUnitId: field(4),
    caseUsageItemId: field(5),
    capTypeId,
    capItemType: field(7),
    capCaseUsageItemId: field(8),
    priceLookupPrice,
    upChargeValue: field(10),
    discrepancyCode: field(11) || 0,
    tierIndex: field(12),
    tierIndexUI: field(13),
    isPriceLookUp: field(14),
    capItemTypeAndDescription: field(15),
  };
}

export async function getCappedContractPricing(
  { customer, sessionId }: Session,
  caseId: number,
  catalogNumbers: readonly string[],
  type: PricingType,
  contract: Contract | undefined,
): Promise<ContractPrice[]> {
  const values = {
    customer,
    sessionId,
    caseId,
    hospitalERPCode: '',
    catalogNumbers,
    contractId: contract?.contractId ?? 0,
    priceprogramid: contract?.priceProgramId ?? 0,
    referencekey: contract?.referenceKey ?? 0,
    ...type,
  };
  const reply = await methods.getCappedContractPricing(values, patience);
  const { prices } = readAnswer<{ readonly prices?: readonly string[] | null }>(reply);
  return (prices ?? []).map(readContractPrice);
}

/** Sends the chosen prices. Returns all prices of the case, or undefined if the answer was lost. */
export async function updateCaseUsagePricing(
  { customer, sessionId }: Session,
  caseId: number,
  data: readonly string[],
): Promise<ServerPrice[] | undefined> {
  const reply = await methods.updateCaseUsagePricing({ customer, sessionId, caseId, data }, uploadPatience);
  return reply.data === undefined ? undefined : readList<ServerPrice>(reply);
}
