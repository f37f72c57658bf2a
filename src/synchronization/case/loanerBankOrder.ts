/**
 * Decides before each upload which product systems a case requests from the loaner bank. Systems that the case no
 * longer needs are left out. An accepted request can only be changed by phone.
 */
import { packedDay } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { type Id, isSameId } from '../../core/id.ts';
import { message } from '../../core/messages.ts';
import { unpackRecords } from '../../core/packedTexts.ts';
import { type LoanerBankRequest, loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import type { KnownValues } from '../../database/case/unsentFields.ts';
import { addresses } from '../../database/lists/addresses.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import type { Steps } from '../../database/steps.ts';
import { nameShipment } from './fittingShipment.ts';
import type { StoredCase } from './uploadedCase.ts';

type Request = Partial<LoanerBankRequest>;

export const askedSystems = (request: Request | undefined): readonly string[] =>
  (request?.productSystemIds ?? '').split('||').filter(Boolean);

/** The loaner bank accepts no request without all shipping details. */
export const hasShipping = ({
  shipToAddressId,
  shippingMethodId,
  arriveByDate,
  attention,
}: Request): boolean =>
  Boolean(Number(shipToAddressId) && Number(shippingMethodId) && arriveByDate && attention);

const systemsOf = (packed: unknown) => unpackRecords(String(packed ?? '')).map(([id]) => id ?? '');

/** Returns the requested systems that are also in `selection`, the packed product systems of the case. */
export function neededSystems(request: Request | undefined, selection: unknown): readonly string[] {
  const needed = systemsOf(selection);
  return askedSystems(request).filter((id) => needed.includes(id));
}

/**
 * True if the server's request (`present`) is this device's request (`own`), whose answer was lost. The device sent
 * only the systems that the case needed then. `selections`: the packed product systems that the case may have had.
 */
export function hasRequestArrived(
  own: Request | undefined,
  present: Request | undefined,
  selections: readonly unknown[],
): boolean {
  const pack = (systems: readonly string[]) => systems.toSorted().join();
  const arrived = pack(askedSystems(present));
  return arrived !== '' && selections.some((selection) => pack(neededSystems(own, selection)) === arrived);
}

export async function nameSystems(userId: Id, ids: readonly string[]): Promise<readonly string[]> {
  const rows = await productSystems.selectByProducts(userId, ids.join(','));
  return ids.map((id) => rows.find((row) => isSameId(row.id, id))?.name ?? id);
}

interface Sides {
  readonly stored: StoredCase;
  /** The case as it will be sent, without a loaner bank request that the server would refuse. */
  readonly merged: StoredCase;
  /** The values that the user has changed, as they were before the change. */
  readonly known: KnownValues;
  readonly accepted: LoanerBankRequest | undefined;
}

const isCancelled = (status: unknown) => Number(status) === CASE_STATUS_CODE.CANCELLED;

/**
 * Returns a message if this upload changes something on which an accepted request depends, such as the day of the
 * surgery. The user must then call the loaner bank, because the server does not report the change.
 */
async function tellStanding(
  request: LoanerBankRequest,
  { stored, merged, known }: Sides,
): Promise<readonly string[]> {
  const { userId } = stored;
  const asked = askedSystems(request);
  const before = (field: keyof StoredCase) => String(known.get(field)?.[0] ?? stored[field] ?? '');
  const former = systemsOf(before('assignedProdSystems'));
  const present = systemsOf(merged.assignedProdSystems);
  const isAffected =
    packedDay(before('procDateTime')) !== packedDay(merged.procDateTime) ||
    isCancelled(before('caseStatusID')) !== isCancelled(merged.caseStatusID) ||
    asked.some((id) => former.includes(id) && !present.includes(id)) ||
    (await addresses.isLeft(userId, request.shipToAddressId, before('hospitalID'), merged.hospitalID));
  if (!isAffected) return [];
  const lines = [...(await nameSystems(userId, asked)), ...(await nameShipment(userId, request))];
  return [message('msgCallLoanerBank', lines.join('\n'))];
}

export interface LoanerBankOrder {
  /** Undefined if there is nothing to request. */
  readonly request: StoredCase['loanerBankRequest'];
  readonly notices: readonly string[];
  /**
   * Returns the database steps that store the adjusted request. `caseId`: the id after the upload, because a new case
   * gets another id from the server.
   */
  readonly steps: (caseId: Id) => Steps;
}

export async function planOrder(sides: Sides): Promise<LoanerBankOrder> {
  const { stored, merged, accepted } = sides;
  const { userId } = stored;
  if (accepted) return { request: undefined, notices: await tellStanding(accepted, sides), steps: () => [] };

  const own = merged.loanerBankRequest;
  const asked = isCancelled(merged.caseStatusID) ? [] : askedSystems(own);
  const needed = neededSystems(own, merged.assignedProdSystems);
  const left = asked.filter((id) => needed.includes(id));
  const dropped = asked.filter((id) => !needed.includes(id));
  const request =
    own && left.length > 0
      ? { ...own, branchId: merged.branchId, productSystemIds: left.join('||') }
      : undefined;
  const isWhole = request && hasShipping(request);
  const tell = async (key: string, ids: readonly string[]) =>
    ids.length > 0 ? [message(key, (await nameSystems(userId, ids)).join('\n'))] : [];
  return {
    request: isWhole ? request : undefined,
    notices: [
      ...(await tell('msgNotAskedOfLoanerBank', dropped)),
      ...(await tell('msgLoanerBankWaits', isWhole ? [] : left)),
    ],
    steps: (caseId) =>
      request
        ? loanerBankRequest.steps.update(userId, caseId, request)
        : loanerBankRequest.steps.removeByCaseId(userId, caseId),
  };
}
