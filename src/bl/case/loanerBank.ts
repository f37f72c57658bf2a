/**
 * The request of a case to the loaner bank: some of the product systems, with shipping details of their own. Once the
 * server has the request, the user can only read it.
 */
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { type Id, isSameId } from '../../core/id.ts';
import type { LoanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { productSystems } from '../../database/lists/productSystems.ts';
import { askedSystems, hasShipping } from '../../synchronization/case/loanerBankOrder.ts';
import { isOnline } from '../connectivity.ts';
import { changeCase, type Named, type OpenCase } from './openCase.ts';
import type { CaseState } from './statusRules.ts';

/** Leaves out requested systems that the case no longer needs, unless the server already has the request. */
function askedIds({ record }: OpenCase): readonly string[] {
  const { loanerBankRequest: request, productSystems: needed } = record;
  return askedSystems(request).filter(
    (id) => request?.id || needed.some((system) => isSameId(system.id, id)),
  );
}

interface LoanerBankSystems {
  readonly asked: readonly Named[];
  /** The product systems of the case that are not requested from the loaner bank. */
  readonly left: readonly Named[];
}

/**
 * A system in several categories is returned once. `asked` is needed for the names of systems that the case no longer
 * contains.
 */
export function loanerBankSystems(openCase: OpenCase, asked: readonly Named[]): LoanerBankSystems {
  const ids = askedIds(openCase);
  const chosen = new Map(openCase.record.productSystems.map((system) => [String(system.id), system]));
  const known = new Map<string, Named>([...asked.map((one) => [String(one.id), one] as const), ...chosen]);
  return {
    asked: ids.flatMap((id) => known.get(id) ?? []),
    left: [...chosen.values()].filter(({ id }) => !ids.includes(String(id))),
  };
}

export const readAskedSystems = (openCase: OpenCase): Promise<readonly Named[]> =>
  productSystems.selectByProducts(openCase.userId, askedIds(openCase).join(','));

const isWithServer = ({ record }: OpenCase) => Boolean(record.loanerBankRequest?.id);

const closedStatuses: readonly number[] = [CASE_STATUS_CODE.KITS_ASSIGNED, CASE_STATUS_CODE.SHIPPED];

/** False if the office has already assigned or shipped the kits, because more kits would be superfluous. */
export const takesLoanerBankRequest = ({ record }: Pick<CaseState, 'record'>): boolean =>
  !closedStatuses.includes(record.caseStatusID);

export const canMoveSystems = (openCase: OpenCase): boolean =>
  openCase.settings.mobileLoanerBankRequests &&
  takesLoanerBankRequest(openCase) &&
  !isWithServer(openCase) &&
  isOnline();

export const isShippingLocked = (openCase: OpenCase): boolean =>
  isWithServer(openCase) || askedIds(openCase).length === 0 || !isOnline();

export const changeRequest = (openCase: OpenCase, values: Partial<LoanerBankRequest>): void =>
  changeCase(openCase, { loanerBankRequest: { ...openCase.record.loanerBankRequest, ...values } }, 'prodSys');

export const askForSystem = (openCase: OpenCase, id: Id): void =>
  changeRequest(openCase, {
    productSystemIds: [id, ...askedSystems(openCase.record.loanerBankRequest)].join('||'),
  });

export const dropSystem = (openCase: OpenCase, id: Id): void =>
  changeRequest(openCase, {
    productSystemIds: askedSystems(openCase.record.loanerBankRequest)
      .filter((asked) => asked !== String(id))
      .join('||'),
  });

/** True if the next save sends a request. */
export const asksLoanerBank = (openCase: OpenCase): boolean =>
  !isWithServer(openCase) &&
  takesLoanerBankRequest(openCase) &&
  openCase.record.caseStatusID !== CASE_STATUS_CODE.CANCELLED &&
  askedIds(openCase).length > 0;

/** False off line, because the shipping details are locked then. */
export const lacksShipping = (openCase: OpenCase): boolean =>
  isOnline() && asksLoanerBank(openCase) && !hasShipping(openCase.record.loanerBankRequest ?? {});
