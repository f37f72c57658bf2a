/** Finds out from the server's reply to an upload whether the server has refused the case. */
import { isUsagePassedOn } from '../../core/enums.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';

export interface HeaderReply {
  readonly id?: number | null;
  readonly errorCode?: string | number | null;
  readonly usageStatus?: number | string | null;
  readonly usageTimestamp?: string | null;
  readonly physicianID?: number | null;
  readonly physicianPreferenceId?: string | number | null;
  readonly isConfirmed?: unknown;
  readonly salesRepSignatureUrl?: string | null;
  readonly accountSignatureUrl?: string | null;
}

const refusals: Readonly<Record<string, readonly [number: number, key: string]>> = {
  billed: [1200, 'msgCaseAlreadyBilled'],
  closed: [1201, 'msgCaseClosed'],
  reordered: [1202, 'msgCaseUsageReordered'],
};

const capEdit = [1203, 'msgCaseCapEditSaved'] as const;

/** Returns undefined if the server has accepted the case. For some refusals, there is no message for the user. */
export function readRefusal({
  errorCode,
  usageStatus,
}: HeaderReply): { readonly notice?: NumberedError } | undefined {
  const code = String(errorCode);
  const isLocked = isUsagePassedOn(Number(usageStatus));
  const [number, key = ''] = refusals[code] ?? (isLocked && code === 'cap edit' ? capEdit : []);
  if (number) return { notice: new NumberedError(number, message(key)) };
  return isLocked ? {} : undefined;
}
