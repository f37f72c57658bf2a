/** The requests to loaner banks, which are branches that lend kits. A case has at most one request. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface LocalLoanerBankRequest {
  readonly branchId: Id;
  readonly shipToAddressId: Id | null;
  readonly attention: string | null;
  /** The time by which the kits must arrive, packed as "2024||01||31||08||30". */
  readonly arriveByDate: string | null;
  readonly shippingMethodId: Id | null;
  /** The ids of the requested product systems, joined by "||". */
  readonly productSystemIds: string | null;
}

export interface LoanerBankRequest extends LocalLoanerBankRequest {
  /** Null if the request was not sent yet. A request with an id is locked. */
  readonly id: Id | null;
  readonly caseId: Id;
  readonly loanerBankId: Id | null;
  /** Not used. The app uses the status in the case instead. */
  readonly caseStatusId: number | null;
}

interface LoanerBankRequestRow extends LoanerBankRequest {
  readonly userId: number;
}

const localFields = [
  'shipToAddressId',
  'attention',
  'arriveByDate',
  'shippingMethodId',
  'productSystemIds',
  'branchId',
] as const;

const changes = tableChanges({
  /** Stores a request that the server has accepted. */
  save: (userId: Id, request: LoanerBankRequest): Steps => [
    replaceRows(
      'loanerBankRequest',
      { userId },
      ['id', 'caseId', 'loanerBankId', 'caseStatusId', ...localFields],
      [request],
    ),
  ],

  /** Stores a request that was entered on this device, perhaps incomplete. Replaces any other request of the case. */
  update: (
    userId: Id,
    caseId: Id,
    request: Partial<LocalLoanerBankRequest> & Pick<LocalLoanerBankRequest, 'branchId'>,
  ): Steps => [replaceRows('loanerBankRequest', { userId, caseId }, localFields, [request])],

  /**
   * Replaces the device's request with the server's request. If the server has no request, deletes the device's request
   * only if the server had accepted it before.
   */
  replaceAccepted: (userId: Id, caseId: Id, request: LoanerBankRequest | undefined): Steps => [
    {
      sql: 'DELETE FROM loanerBankRequest WHERE userId = ? AND caseId = ? AND id IS NOT NULL',
      values: [userId, caseId],
    },
    ...(request ? changes.steps.save(userId, request) : []),
  ],

  removeByCaseId: (userId: Id, caseId: Id): Steps => [
    { sql: 'DELETE FROM loanerBankRequest WHERE userId = ? AND caseId = ?', values: [userId, caseId] },
  ],
});

export const loanerBankRequest = {
  ...changes,

  /** Returns an empty record if the case has no request. */
  async select(userId: Id, caseId: Id): Promise<Partial<LoanerBankRequestRow>> {
    const sql = 'SELECT * FROM loanerBankRequest WHERE userId = ? AND caseId = ?';
    const [request] = await executeReader<LoanerBankRequestRow>('customer', sql, [userId, caseId]);
    return request ?? {};
  },
};
