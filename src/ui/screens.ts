/** Every page of the app. A new one takes its place here. */
import { caseDetailListPage } from './case/caseDetailList.ts';
import { caseIdentifierPage, genderPage } from './case/caseIdentifier.ts';
import { caseNotesPage } from './case/caseNotes.ts';
import { manufRevisedPage, revisionSurgeryPage } from './case/revisionSurgery.ts';
import { cancelCaseCodesPage, caseStatusPage } from './case/statusPicker.ts';
import { homePage } from './home/home.ts';
import type { Page } from './page.ts';
import { aboutSetUpPage } from './session/aboutSetUp.ts';
import { customerSelectPage } from './session/customerSelect.ts';
import { loginPage } from './session/login.ts';
import { setUpPage } from './session/setUp.ts';
import { settingsPage } from './settings/settings.ts';
import { loadingCasesPage } from './sync/loadingCases.ts';
import { localDataPage } from './sync/localData.ts';
import { manualSyncPage } from './sync/manualSync.ts';
import { itemDetailPage } from './usage/itemDetail.ts';

// The bundler must see the setting itself here, or released builds carry these pages.
const developmentPages: readonly Page[] =
  import.meta.env.VITE_DEVELOPMENT === 'true' ? (await import('./database/inspector.ts')).databasePages : [];

export const screens: readonly Page[] = [
  ...developmentPages,
  loginPage,
  customerSelectPage,
  setUpPage,
  aboutSetUpPage,
  homePage,
  loadingCasesPage,
  manualSyncPage,
  settingsPage,
  localDataPage,
  caseDetailListPage,
  caseStatusPage,
  cancelCaseCodesPage,
  caseIdentifierPage,
  genderPage,
  revisionSurgeryPage,
  manufRevisedPage,
  caseNotesPage,
  itemDetailPage,
];
