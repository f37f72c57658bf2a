/**
 * The case that is open: its screens read this record and change it in place. There is one for the whole run, so
 * its parts can be handed to the page that edits them.
 */
import dayjs from 'dayjs';
import { i18nDateFormat } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import type { CaseDetail } from '../../database/case/caseRecords.ts';
import type { ShippingInstructionsRow } from '../../database/case/caseShippingInstructions.ts';
import type { LoanerBankRequestRow } from '../../database/case/loanerBankRequest.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { upperBorderId } from '../../database/unsentCases.ts';
import { markCaseAsNotSaved } from './caseMarks.ts';

type Request = Partial<LoanerBankRequestRow> | null;
type Instructions = ShippingInstructionsRow | null | undefined;

/** Month, day and year without anything between them; the month's leading zero may be missing. */
const readBirthDay = (dob: Id) => dayjs(String(dob).padStart(8, '0'), 'MMDDYYYY');

const answers = new Map<unknown, boolean>([
  [1, true],
  [0, false],
]);

/** Who opened the case. The next user of the device may sign in before it is closed. */
let owner: Id = '';

export const currentCase = {
  /** Empty while no case is open, and while a new one is entered. */
  id: '' as Id,
  /** 0 no usage, 1 entered, 2 reordered, 3 prices sent; from 2 on usage and prices are locked. */
  usageStatus: undefined as number | null | undefined,
  totalPrice: undefined as number | null | undefined,
  /** The server's; 0 when the case has none. */
  primaryInvoiceId: undefined as number | null | undefined,

  /** How the patient is identified. */
  caseIdentifier: {
    id: '' as string | null,
    /** In the user's date format. */
    dob: '',
    genderKey: 'U' as string | null,
    genderValue: label('lbl_unspecified'),
    age: '' as Id | null,
  },
  revisionSurgery: {
    /** Null while nobody has answered. */
    isRevisionSurgery: null as boolean | null,
    isRevisionSurgeryText: '',
  },
  manufacturerCaseId: '' as string | null,
  manufRevised: { manufRevisedId: null as Id | null, manufRevisedName: '' },
  /** Whether the case's own number serves as the manufacturer's case id. */
  useCaseNumber: { useCaseNumberValue: false, useCaseNumberText: '' },

  /** An empty record for a case without a request. */
  loanerBankRequest: undefined as Request | undefined,
  caseShippingInstructions: undefined as Instructions,

  /** No case is open any more. The last one's total price and invoice stay. */
  clear(): void {
    currentCase.id = '';
    currentCase.usageStatus = 0;
    Object.assign(currentCase.caseIdentifier, {
      id: '',
      dob: '',
      genderKey: 'U',
      genderValue: label('lbl_unspecified'),
      age: '',
    });
    Object.assign(currentCase.revisionSurgery, { isRevisionSurgery: null, isRevisionSurgeryText: '' });
    currentCase.manufacturerCaseId = '';
    Object.assign(currentCase.manufRevised, { manufRevisedId: null, manufRevisedName: '' });
    Object.assign(currentCase.useCaseNumber, { useCaseNumberValue: false, useCaseNumberText: '' });
    currentCase.loanerBankRequest = null;
    currentCase.caseShippingInstructions = null;
  },

  /** Texts that go with a value, such as the gender's, are the case page's to set. */
  load(record: CaseDetail, request: Request, instructions: Instructions): void {
    // A case saved on the device is stored without it. While the case stays open it is known; no other patient gets it.
    const knownBirthDay = Number(currentCase.id) === record.id ? currentCase.caseIdentifier.dob : '';
    owner = currentSession.select().userId;
    currentCase.id = record.id;
    currentCase.usageStatus = record.usageStatus;
    currentCase.totalPrice = record.totalPrice;
    currentCase.primaryInvoiceId = record.primaryInvoiceId;
    Object.assign(currentCase.caseIdentifier, {
      id: record.patient,
      dob: record.dob ? readBirthDay(record.dob).format(i18nDateFormat()) : knownBirthDay,
      genderKey: record.sex,
      age: record.ageOfPatient,
    });
    currentCase.revisionSurgery.isRevisionSurgery = answers.get(record.isRevisionSurgery) ?? null;
    currentCase.manufacturerCaseId = record.manufacturerCaseNamedValue;
    currentCase.manufRevised.manufRevisedId = record.manufacturerRevisionId;
    currentCase.useCaseNumber.useCaseNumberValue = record.manufacturerCaseNamedValue === String(record.id);
    currentCase.loanerBankRequest = request;
    currentCase.caseShippingInstructions = instructions;
  },

  /**
   * The network is missing while the user works on line: what the user enters now reaches only the device. Marks the
   * open case if the server knows it, all of the user's own cases otherwise.
   */
  markAsNotSaved(): void {
    markCaseAsNotSaved();
    const { userId } = currentSession.select();
    if (userId === '') return;
    const caseId = owner === userId ? Number(currentCase.id) : 0;
    const marked =
      caseId > upperBorderId
        ? caseHeaders.updateNoSave(userId, caseId, caseId, '*')
        : caseHeaders.updateNoSaveOffline('*', userId);
    marked.catch(log);
  },
};
