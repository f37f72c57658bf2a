/** Makes an accepted login record the session that the whole app works with. */
import { currentSession } from '../../database/session/currentSession.ts';
import type { LoginRecord } from '../../database/session/login.ts';
import { localeName } from './languages.ts';

/** `outOfDate`: the user was refused for want of a newer app, and is told so more firmly next time. */
export function openSession(record: LoginRecord, userName: string, outOfDate = false): void {
  const { customer, userId, sessionId, timeZone, language } = record;
  currentSession.save({
    customer,
    userId,
    userName,
    sessionId,
    timeZone: timeZone ?? '',
    locale: localeName(record),
    outOfDate,
    language: language ?? '',
  });
}
