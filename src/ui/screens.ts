/**
 * Every screen of the app, in the order in which their handlers are attached. A new screen takes its place here.
 */
import { buildSettings } from '../core/buildSettings.ts';
import { databaseScreen } from './database/inspector.ts';
import { homeScreen } from './home/home.ts';
import { loadingCasesScreen } from './home/loadingCases.ts';
import { manualSyncScreen } from './home/manualSync.ts';
import { customerSelectScreen } from './login/customerSelect.ts';
import { loginScreen } from './login/login.ts';
import { setUpScreen } from './login/setUp.ts';
import type { Screen } from './page.ts';
import { settingsScreen } from './settings/settings.ts';

export const screens: readonly Screen[] = [
  ...(buildSettings.development ? [databaseScreen] : []),
  loginScreen,
  customerSelectScreen,
  homeScreen,
  loadingCasesScreen,
  manualSyncScreen,
  setUpScreen,
  settingsScreen,
];
