/**
 * Every screen of the app, in the order in which their handlers are attached. A new screen takes its place here.
 */
import { homeScreen } from './home/home.ts';
import type { Screen } from './page.ts';
import { customerSelectScreen } from './session/customerSelect.ts';
import { loginScreen } from './session/login.ts';
import { setUpScreen } from './session/setUp.ts';
import { settingsScreen } from './settings/settings.ts';
import { loadingCasesScreen } from './sync/loadingCases.ts';
import { manualSyncScreen } from './sync/manualSync.ts';

// The bundler must see the setting itself here, or released builds carry these pages.
const developmentScreens: readonly Screen[] =
  import.meta.env.VITE_DEVELOPMENT === 'true'
    ? [(await import('./database/inspector.ts')).databaseScreen]
    : [];

export const screens: readonly Screen[] = [
  ...developmentScreens,
  loginScreen,
  customerSelectScreen,
  homeScreen,
  loadingCasesScreen,
  manualSyncScreen,
  settingsScreen,
  setUpScreen,
];
