/**
 * Reads the notes that were downloaded with a case. Converts their times from the server's clock to the device's clock.
 */
import dayjs from 'dayjs';
import { convertToServerTimeZone, i18nDateFormat, i18nTimeFormat, unpackDate } from '../../core/dates.ts';
import { caseNotes } from '../../database/case/caseNotes.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { OpenCase } from './openCase.ts';

export interface PastNote {
  readonly text: string;
  readonly author: string;
  /** The day and the time are empty if the server's time stamp cannot be read. */
  readonly date: string;
  readonly time: string;
}

export async function readNotesHistory({ userId, id }: OpenCase): Promise<PastNote[]> {
  const now = new Date();
  const aheadOfServer = dayjs(now).diff(convertToServerTimeZone(currentSession.select().timeZone, now));
  return (await caseNotes.select(userId, id)).map(({ notes, changedBy, changedByDate }) => {
    const written = unpackDate(changedByDate)?.add(aheadOfServer);
    return {
      text: (notes ?? '').replace(/<br ?\/?>/gi, '\n'),
      author: changedBy ?? '',
      date: written?.format(i18nDateFormat()) ?? '',
      time: written?.format(i18nTimeFormat()) ?? '',
    };
  });
}
