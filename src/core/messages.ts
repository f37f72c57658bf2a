/** The texts of alerts, questions and progress lines: labels into which values are put. */
import { hasLabels, label } from './labels.ts';
import { format } from './text.ts';

/** Until the first sign-in these read a little differently. */
const beforeSignIn: Record<string, string> = {
  msgVersionRequired: 'You must update to the newest mobile version to log in.',
  msgVersionRequiredStrikeOne:
    'Your mobile version is not up to date. You are required to update to the newest version.',
};

/** The values take the places of "{0}", "{1}" and so on. */
export function message(key: string, ...values: readonly unknown[]): string {
  const text = hasLabels() ? undefined : beforeSignIn[key];
  return format(text ?? label(key), ...values);
}
