/** The rules for passwords in branches that require strong passwords. */
import type { BranchSettings } from '../../database/settings/settings.ts';

const shortest = 8;
const forbidden = /[~`!#$%^&*+=\-[\]\\';,/{}|":<>?]/;
const secondsPerDay = 86_400;

export function isStrong(password: string): boolean {
  return (
    password.length >= shortest && /\d/.test(password) && /[a-z]/i.test(password) && !forbidden.test(password)
  );
}

type Expiry = 'expired' | 'expiresSoon' | 'valid';
type Periods = Pick<BranchSettings, 'passwordExpiredDays' | 'passwordExpiredWarnDays'>;

/**
 * `lastSet`: when the password was set, in ISO format. Returns `valid` if this time is unknown, or if passwords never
 * expire in this branch.
 */
export function checkExpiry(lastSet: string | null, periods: Periods, now = Date.now()): Expiry {
  if (periods.passwordExpiredDays === null) return 'valid';
  const seconds = Math.floor(now / 1000) - Math.floor(Date.parse(lastSet ?? '') / 1000);
  const remaining = Number(periods.passwordExpiredDays) * secondsPerDay - seconds;
  if (!(remaining <= Number(periods.passwordExpiredWarnDays) * secondsPerDay)) return 'valid';
  return remaining <= 0 ? 'expired' : 'expiresSoon';
}
