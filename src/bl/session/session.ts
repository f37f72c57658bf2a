/** Opens the session of a user whose sign-in was accepted. */
import { currentSession } from '../../database/session/currentSession.ts';
import type { LoginRecord } from '../../database/session/login.ts';
import { localeName } from './languages.ts';

/**
 * `outOfDate`: true if the sign-in is refused because the app is too old. This is stored, because the second refusal
 * has a different message.
 */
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
