/** Checks the fields that a save requires, and the answers that a branch requires before usage is recorded. */
import dayjs from 'dayjs';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { isNullOrEmpty } from '../../core/text.ts';
import { app } from '../settings/app.ts';
import { lockedFields } from './lockedFields.ts';
import type { CaseRecord, OpenCase } from './openCase.ts';
import { surgeryMoment } from './recordFields.ts';

export type RequiredField =
  'salesRep' | 'surgeryDate' | 'surgeryTime' | 'hospital' | 'physician' | 'procedure';

/** The keys of the messages, in the order in which the user is asked for the fields. */
const requests: Readonly<Record<RequiredField, string>> = {
  salesRep: 'msgSelectSalesRep',
  surgeryDate: 'msgSelectSurgeryDate',
  surgeryTime: 'msgSelectSurgeryTime',
  hospital: 'msgSelectHospital',
  physician: 'msgSelectPhysician',
  procedure: 'msgSelectProcedure',
};

/** Returns the message that asks for the field, or undefined if the field has a value. */
export function requestFor(record: CaseRecord, field: RequiredField): string | undefined {
  const value = record[field];
  const hasValue = typeof value === 'string' ? value !== '' : Number(value.id) !== 0;
  return hasValue ? undefined : message(requests[field]);
}

/** Returns undefined for a locked field, because the user cannot fill it. */
export const dueRequest = (openCase: OpenCase, field: RequiredField): string | undefined =>
  lockedFields(openCase).has(field) ? undefined : requestFor(openCase.record, field);

export function requireFields(openCase: OpenCase): void {
  for (const field of Object.keys(requests) as RequiredField[]) {
    const request = dueRequest(openCase, field);
    if (request) throw new NumberedError(1031, request);
  }
}

export type UsageAnswer = 'caseIdentifier' | 'revisionSurgery' | 'manufacturerCaseId';

export const canAnswer = (openCase: OpenCase, answer: UsageAnswer): boolean =>
  !lockedFields(openCase).has(answer) &&
  (answer !== 'caseIdentifier' || app.userSettings.caseIdentifierEnabled);

/**
 * Returns the answers that the user must still give before recording usage. Each branch sets which answers it requires,
 * and from which surgery day on.
 */
export function missingForUsage(openCase: OpenCase): readonly UsageAnswer[] {
  const { record, settings } = openCase;
  const surgeryTime = dayjs(surgeryMoment(record));
  const isAfter = (activation: string | number | null) =>
    !!activation && surgeryTime.isAfter(activation, 'second');
  const answers: readonly (readonly [UsageAnswer, isMissing: boolean])[] = [
    [
      'caseIdentifier',
      settings.caseIdentifierRequirementEnabled &&
        isNullOrEmpty(record.caseIdentifier.id) &&
        isAfter(settings.caseIdentifierRequirementActivationDate),
    ],
    [
      'revisionSurgery',
      settings.revisionInfoEnabled &&
        settings.revisionInfoRequired &&
        record.isRevisionSurgery === null &&
        isAfter(settings.revisionInfoActivationDate),
    ],
    [
      'manufacturerCaseId',
      settings.caseIdNameEnabled &&
        isNullOrEmpty(record.manufacturerCaseId) &&
        isAfter(settings.caseIdNameActivationDate),
    ],
  ];
  return answers
    .filter(([answer, isMissing]) => isMissing && canAnswer(openCase, answer))
    .map(([answer]) => answer);
}

/** The text names the field in the same way as the case page. */
export function usageAnswerError({ settings }: OpenCase, answer: UsageAnswer): NumberedError {
  const { caseIdName } = settings;
  const failures: Readonly<Record<UsageAnswer, readonly [number, string]>> = {
    caseIdentifier: [2017, message('msgCaseIdentifierRequired')],
    revisionSurgery: [2018, message('msgRevSurgeryAnswerRequired')],
    manufacturerCaseId: [
      2012,
      caseIdName ? `${caseIdName} ${message('msgIsRequired')}` : message('msgManufCaseIdRequired'),
    ],
  };
  return new NumberedError(...failures[answer]);
}

/** Must be called before a page for recording usage is opened. */
export function requireUsageAnswers(openCase: OpenCase): void {
  const [missing] = missingForUsage(openCase);
  if (missing) throw usageAnswerError(openCase, missing);
}
