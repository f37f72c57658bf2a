/** Returns the texts of alerts, questions and progress lines. */
import { hasLabels, label } from './labels.ts';
import { format } from './text.ts';

/** The texts that replace the labels with the same keys until the first sign-in on the device. */
const beforeSignIn: Record<string, string> = {
  msgVersionRequired: 'You must update to the newest mobile version to log in.',
  msgVersionRequiredStrikeOne:
    'Your mobile version is not up to date. You are required to update to the newest version.',
};

/** Returns the text of a message, with the values in place of "{0}", "{1}" and so on. */
export function message(key: string, ...values: readonly unknown[]): string {
  const text = hasLabels() ? undefined : beforeSignIn[key];
  return format(text ?? label(key), ...values);
}
