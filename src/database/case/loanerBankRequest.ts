/** A case's request to a loaner bank, a branch that lends product systems. A case has one at most. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

export interface LocalLoanerBankRequest {
  readonly branchId: Id;
  readonly shipToAddressId: Id | null;
  readonly attention: string | null;
  /** Packed. */
  readonly arriveByDate: string | null;
  readonly shippingMethodId: Id | null;
  /** Joined by "||". */
  readonly productSystemIds: string | null;
}

export interface LoanerBankRequest extends LocalLoanerBankRequest {
  /** The server's; none while the request is only on the device. Once it is set, the request is locked. */
  readonly id: Id | null;
  readonly caseId: Id;
  readonly loanerBankId: Id | null;
  /** Kept as the server has it. The app goes by the case's own status. */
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
  /** For a request as the server has it. */
  save: (userId: Id, request: LoanerBankRequest): Steps => [
    replaceRows(
      'loanerBankRequest',
      { userId },
      ['id', 'caseId', 'loanerBankId', 'caseStatusId', ...localFields],
      [request],
    ),
  ],

  /** For a request made on the device, in the place of any other. It may still lack something. */
  update: (
    userId: Id,
    caseId: Id,
    request: Partial<LocalLoanerBankRequest> & Pick<LocalLoanerBankRequest, 'branchId'>,
  ): Steps => [replaceRows('loanerBankRequest', { userId, caseId }, localFields, [request])],

  /** A request that the server no longer has is withdrawn. One that it never had still waits to be sent. */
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

  /** An empty record when the case has no request. */
  async select(userId: Id, caseId: Id): Promise<Partial<LoanerBankRequestRow>> {
    const sql = 'SELECT * FROM loanerBankRequest WHERE userId = ? AND caseId = ?';
    const [request] = await executeReader<LoanerBankRequestRow>('customer', sql, [userId, caseId]);
    return request ?? {};
  },
};
