/**
 * Sends the parts of a case that need their own requests, such as the shipping instructions. The server must have
 * accepted the case before.
 */
import { STATUS_CODE } from '../../core/enums.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import type { Reply } from '../../core/requests.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { type CaseNote, caseNotes } from '../../database/case/caseNotes.ts';
import { revisionAnswer } from '../../database/case/caseRecords.ts';
import {
  caseShippingInstructions,
  type ShippingInstructions,
} from '../../database/case/caseShippingInstructions.ts';
import { type LoanerBankRequest, loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import type { SqlValue } from '../../database/commands.ts';
import type { Steps } from '../../database/steps.ts';
import { requestList } from '../download.ts';
import { methods } from '../methods.ts';
import type { SendingSession } from '../sendingSession.ts';
import { Silence } from '../silence.ts';
import type { UploadedCase } from './uploadedCase.ts';

interface MetaData {
  readonly id: number;
  readonly isRevisionSurgery: 0 | 1 | null;
  readonly manufacturerRevisionId: SqlValue;
  readonly manufacturerCaseNamedValue: SqlValue;
}

/** Returns the database steps that store the server's replies. Rejects if the server does not accept every part. */
export async function sendAttachments(
  session: SendingSession,
  stored: UploadedCase,
  isNew: boolean,
): Promise<Steps> {
  const { customer, userId, sessionId, signal } = session;
  const { id } = stored;
  const ofCase = { customer, sessionId, caseId: id, signal };

  async function accepted<Answer>(
    request: Promise<Reply>,
    isUsable: (answer: Answer) => boolean = () => true,
  ): Promise<Answer> {
    const answer = await request;
    if (answer.status === STATUS_CODE.OK && isUsable(answer.data as Answer)) return answer.data as Answer;
    const text = message('msgErrorCaseNotSavedServer');
    throw new NumberedError(isNew ? 1075 : 1076, text, Silence.of(answer));
  }

  async function metaData(): Promise<Steps> {
    const reply = await accepted<MetaData>(
      methods.updateCaseAdditionalMetaData({
        ...ofCase,
        isRevisionSurgery: revisionAnswer(stored),
        manufacturerRevisionId: stored.manufacturerRevisionId || null,
        manufacturerCaseNamedValue: replaceBrokenJSON(stored.manufacturerCaseNamedValue),
      }),
      // A reply without an id does not come from the server, but from another system on the network.
      (answer) => Boolean(answer.id),
    );
    return caseDetailFull.steps.updateCaseAdditionalMetaData(
      userId,
      id,
      reply.isRevisionSurgery,
      reply.manufacturerRevisionId,
      reply.manufacturerCaseNamedValue,
    );
  }

  async function loanerBank(): Promise<Steps> {
    const request = stored.loanerBankRequest;
    // An unconfirmed case is only sent to check whether its kits are available.
    if (!request || stored.isConfirmed !== 1) return [];
    const reply = await accepted<LoanerBankRequest>(
      methods.addLoanerBankRequest({
        ...ofCase,
        shipToAddressId: request.shipToAddressId,
        attention: request.attention,
        arriveByDate: request.arriveByDate,
        shippingMethodId: request.shippingMethodId,
        productSystemIds: request.productSystemIds,
      }),
    );
    if (!reply.id || !reply.caseId) return [];
    // Remove the separator after the last id, for example in "411||412||".
    const productSystemIds = (reply.productSystemIds ?? '').slice(0, -2);
    return loanerBankRequest.steps.save(userId, { ...reply, productSystemIds });
  }

  async function shipping(): Promise<Steps> {
    if (!stored.shippingInstructions) return [];
    const { shipToAddressId, shippingMethodId, attention, arriveByDate } = stored.shippingInstructions;
    const reply = await accepted<ShippingInstructions>(
      methods.addCaseShippingInstructions({
        ...ofCase,
        shipToAddressId,
        shippingMethodId,
        attention,
        arriveByDate,
      }),
    );
    return caseShippingInstructions.steps.update(userId, id, reply);
  }

  /**
   * Downloads the notes again, because the server has added the author to the new note. A failure is ignored, because
   * the note itself has already been sent.
   */
  async function notes(): Promise<Steps> {
    const list = await requestList<CaseNote>('getCaseNotes', ofCase).catch(() => []);
    return caseNotes.steps.update(
      userId,
      id,
      list.filter((note) => note?.noteId),
    );
  }

  const requests = [metaData, loanerBank, shipping];
  const inOrder = isNew ? [...requests, notes] : [notes, ...requests];
  const results = await Promise.allSettled(inOrder.map((request) => request()));
  return results.flatMap((result) => {
    if (result.status === 'rejected') throw result.reason;
    return result.value;
  });
}
