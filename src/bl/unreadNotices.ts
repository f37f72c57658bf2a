/**
 * Stores notices about the user's work until the user has tapped OK, because a time-out closes all dialogs. After the
 * next sign-in, the home page shows all notices that are unread and still true, in one dialog.
 */
import { label } from '../core/labels.ts';
import { NumberedError } from '../core/NumberedError.ts';
import { unreadNotices as table, type UnreadNotice } from '../database/case/unreadNotices.ts';
import type { User } from '../database/session/currentSession.ts';
import type { SaveResult } from './case/saveCase.ts';
import { type CountedPlace, isTooEarly, unconfirmedCount } from './counts/commits.ts';

/** A message for the user, and the stored notices that it consists of. */
export class WorkNotice extends NumberedError {
  constructor(
    { number, text }: Pick<NumberedError, 'number' | 'text'>,
    readonly parts: readonly UnreadNotice[],
  ) {
    super(number, text);
  }
}

export const partOf = (
  { number, text }: Pick<NumberedError, 'number' | 'text'>,
  caseId = 0,
  isOfUnsent = false,
): UnreadNotice => ({ caseId, place: '', number: number ?? null, text, isOfUnsent: isOfUnsent ? 1 : 0 });

export const noticeOfCase = (notice: NumberedError, caseId: number, result: SaveResult): WorkNotice =>
  new WorkNotice(notice, [partOf(notice, caseId, result === 'offLine' || result === 'notSent')]);

/** The notice about a stock count that was sent, but not confirmed completely by the server. */
export const noticeOfCount = (notice: NumberedError, place: CountedPlace): WorkNotice =>
  new WorkNotice(notice, [unconfirmedCount(place)]);

/** Lists cases with the same notice together: "Case #5001, 5002: Not sent." */
export function oneNotice(parts: readonly UnreadNotice[]): WorkNotice | undefined {
  const wordsOf = ({ number, text }: UnreadNotice) => new NumberedError(number ?? undefined, text);
  const all = new Map(parts.map((part) => [wordsOf(part).message, part]));
  const texts = [...all].map(([words, first]) => {
    const ids = parts.filter((part) => wordsOf(part).message === words).map(({ caseId }) => caseId);
    const cases = ids.filter((id) => id !== 0).join(', ');
    const text = all.size > 1 ? words : first.text;
    return cases ? `${label('lbl_case_number')}${cases}: ${text}` : text;
  });
  if (texts.length === 0) return undefined;
  const number = all.size > 1 ? undefined : (parts[0]?.number ?? undefined);
  return new WorkNotice({ number, text: texts.join('\n\n') }, parts);
}

const partsOf = (notice: NumberedError): readonly UnreadNotice[] =>
  notice instanceof WorkNotice ? notice.parts : [partOf(notice)];

export const unreadNotices = {
  keep: (user: User, notice: NumberedError): Promise<void> =>
    table.change(user, (userId) => table.steps.add(userId, partsOf(notice))),

  remove: (user: User, notice: NumberedError): Promise<void> =>
    table.change(user, (userId) => table.steps.remove(userId, partsOf(notice))),

  async read(user: User): Promise<readonly UnreadNotice[]> {
    await table.removeUntrue(user.userId);
    const notices = await table.selectAll(user.userId);
    return notices.filter((notice) => !isTooEarly(user, notice));
  },
};
