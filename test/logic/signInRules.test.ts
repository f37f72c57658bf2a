/*
 * Checks the rules of signing in that need neither a server nor a database: the required version,
 * the strength and age of a password, and the role of a user. Each rule is a function that gets
 * its values as arguments, even the current time.
 */
import { expect, test } from 'vitest';
import { admittedRole, readLoginReply } from '../../src/bl/session/loginRecord.ts';
import { checkExpiry, isStrong } from '../../src/bl/session/passwordRules.ts';
import { isVersionLater } from '../../src/bl/session/version.ts';

// The parts are compared as numbers, so 24.9.0 is older than 24.12.0. A missing part does not make
// a version newer, a fourth part is ignored, and a part that is no number counts as not met.
test.each([
  ['24.12.0', true],
  ['24.12.1', false],
  ['24.9.0', true],
  ['24.12', true],
  ['24.12.0.1', true],
  ['25.1', false],
  ['', true],
  ['24.x.0', false],
])('decides whether version 24.12.0 is new enough if the server requires "%s": %s', (build, isNewEnough) => {
  expect(isVersionLater('24.12.0', build)).toBe(isNewEnough);
});

// Eight characters with letters and digits are needed: 'Secre12' has seven. A hyphen or an
// exclamation mark makes a password invalid, while the signs in the last row are accepted.
test.each([
  ['Secret12', true],
  ['Secre12', false],
  ['Secretly', false],
  ['12345678', false],
  ['Secret12!', false],
  ['Secret-12', false],
  ['Sec ret_1@.()', true],
])('decides whether "%s" is a strong password: %s', (password, strong) => {
  expect(isStrong(password)).toBe(strong);
});

// The warning starts at 90 - 14 = 76 days, and day 90 itself is already expired.
test.each([
  [75, 'valid'],
  [76, 'expiresSoon'],
  [80, 'expiresSoon'],
  [90, 'expired'],
])(
  'returns the state of a password after %i of 90 days, with a warning 14 days before: %s',
  (days, state) => {
    const now = Date.UTC(2026, 5, 1);
    const lastSet = new Date(now - days * 86_400_000).toISOString();
    expect(checkExpiry(lastSet, { passwordExpiredDays: 90, passwordExpiredWarnDays: 14 }, now)).toBe(state);
  },
);

// Ids can be numbers or strings. The first id with an admitted role decides: 2 is skipped, and '1'
// then comes before 8.
test.each([
  [[8, 1], 'techRep'],
  [[2, '1', 8], 'salesRep'],
  [[2], undefined],
  [undefined, undefined],
])('returns the role of a user with the role ids %j: %s', (roles, role) => {
  expect(admittedRole(readLoginReply({ roles }, ['north']))).toBe(role);
});
