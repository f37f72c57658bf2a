/**
 * A known case as it is sent: the server's, with what the user has changed in it. The company goes on planning while a
 * case lies on a device, and a save must not take that back.
 */
import { caseDetailFull, storedStatus } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseInventoryItems } from '../../database/case/caseInventoryItems.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import { caseShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import { loanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { unplacedPOs } from '../../database/case/unplacedPOs.ts';
import { unsentFields } from '../../database/case/unsentFields.ts';
import type { Session } from '../../database/session/currentSession.ts';
import { settings } from '../../database/settings/settings.ts';
import type { Steps } from '../../database/steps.ts';
import { mapCase } from './caseMapping.ts';
import type { CaseReply } from './caseReply.ts';
import { mergePOs } from './mergedPOs.ts';
import type { StoredCase } from './uploadedCase.ts';

/**
 * What is this device's own, or belongs to lists that a save does not bring. The server keeps to itself why a case is
 * cancelled.
 */
const ownColumns: readonly string[] = [
  ...['userId', 'id', 'timestamp', 'notes', 'errorCode', 'isConfirmed', 'caseCanceledCode'],
  ...[
    'usageStatus',
    'usageTimestamp',
    'usedItems',
    'externalItems',
    'assignedKits',
    'assignedInventoryItems',
  ],
];

type IsUnsent = (field: string) => boolean;

/** What was drawn on this device is sent once. */
function unsentSignatures({ signatures }: StoredCase, isUnsent: IsUnsent): StoredCase['signatures'] {
  return (
    signatures && {
      ...signatures,
      ...(isUnsent('accountSignature') ? {} : { accountSignatureData: null }),
      ...(isUnsent('salesRepSignature') ? {} : { salesRepSignatureData: null }),
    }
  );
}

interface MergedCase {
  readonly merged: StoredCase;
  /** Stores the server's part of it, once all is sent. */
  readonly steps: Steps;
}

export async function mergeCase(
  { userId }: Session,
  stored: StoredCase,
  reply: CaseReply,
): Promise<MergedCase> {
  const { id } = stored;
  const [isUnsent, hasCompanyPOs] = await Promise.all([
    unsentFields.select(userId, id),
    settings.selectManufacturerBusinessIO(userId),
  ]);
  const { fullCase, requestedItems } = mapCase(reply, hasCompanyPOs);
  const { po, unplaced } = mergePOs(stored.po ?? '', String(fullCase.po ?? ''), isUnsent);
  const columns: CaseColumns = {
    ...Object.fromEntries(
      Object.entries(fullCase).filter(
        ([name]) => name in stored && !ownColumns.includes(name) && !isUnsent(name),
      ),
    ),
    po,
  };
  const request = reply.loanerBankRequestWS.at(-1);
  const hasOwnItems = isUnsent('requestedItems');
  const hasOwnShipping = isUnsent('shippingInstructions');
  const isSameStatus = isUnsent('caseStatusID') || Number(fullCase.caseStatusID) === stored.caseStatusID;
  const shown = isUnsent('caseStatusID') ? columns : { ...columns, caseStatusID: storedStatus(fullCase) };
  return {
    merged: {
      ...stored,
      ...(columns as Partial<StoredCase>),
      caseCanceledCode: isSameStatus ? stored.caseCanceledCode : '',
      signatures: unsentSignatures(stored, isUnsent),
      requestedItems: hasOwnItems ? stored.requestedItems : requestedItems,
      // One that the server has is locked, and never sent again.
      loanerBankRequest: request || stored.loanerBankRequest?.id ? undefined : stored.loanerBankRequest,
      shippingInstructions: hasOwnShipping ? stored.shippingInstructions : undefined,
    },
    steps: [
      ...caseHeaders.steps.update(userId, id, shown),
      ...caseDetailFull.steps.updateById(userId, id, shown),
      ...(hasOwnItems
        ? []
        : [
            ...caseInventoryItems.steps.deleteItems(userId, id),
            ...caseInventoryItems.steps.saveMultiple(userId, requestedItems),
          ]),
      ...(hasOwnShipping
        ? []
        : caseShippingInstructions.steps.updateMultiple(userId, id, reply.caseShippingInstructionsWS)),
      ...loanerBankRequest.steps.replaceAccepted(userId, id, request),
      ...unplacedPOs.steps.add(userId, id, unplaced),
    ],
  };
}
