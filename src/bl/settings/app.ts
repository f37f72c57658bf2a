/**
 * The settings that are in force now. Signing in and opening a case write them field by field, so that a value
 * which a branch does not have keeps standing.
 */
import { customerSettings } from './customerSettings.ts';
import type { UserSettings } from './settings.ts';

export const app = {
  customerSettings: customerSettings(),
  userSettings: { caseIdentifierEnabled: false } as Pick<UserSettings, 'caseIdentifierEnabled'>,
};
