/** The signed-in user's settings. An open case has those of its own branch. */
import { customerSettings } from './customerSettings.ts';
import type { UserSettings } from './settings.ts';

export const app = {
  customerSettings: customerSettings(),
  userSettings: { caseIdentifierEnabled: false } as Pick<UserSettings, 'caseIdentifierEnabled'>,
};
