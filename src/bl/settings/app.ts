/** The settings of the signed-in user. An open case uses the settings of its own branch instead. */
import { customerSettings } from './customerSettings.ts';
import type { UserSettings } from './settings.ts';

export const app = {
  customerSettings: customerSettings(),
  userSettings: { caseIdentifierEnabled: false } as Pick<UserSettings, 'caseIdentifierEnabled'>,
};
