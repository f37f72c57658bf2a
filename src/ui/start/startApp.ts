/**
 * From the opened document to the sign-in page. The pages are there at once, covered by the splash; the local
 * databases are opened behind it, and only then are the screens set up, since they show what is stored.
 */
import { render } from 'lit-html';
import { checkConnection, onNetworkLost } from '../../bl/connectivity.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { background } from '../../core/background.ts';
import { errorAlert } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { log, logFlags } from '../../core/log.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { startDatabases } from '../../database/start.ts';
import { device } from '../../platform/device.ts';
import { onOnline, onResume, swallowBackKey } from '../../platform/lifecycle.ts';
import { requestPermissions } from '../../platform/permissions.ts';
import { element, type Page } from '../page.ts';
import { screens } from '../screens.ts';
import { initView } from './initView.ts';
import { showOpenElsewhere } from './openElsewhere.ts';

const splashTime = 3000;
const fadeTime = 800;

function renderPage({ id, markup }: Page): void {
  const page = document.createElement('section');
  page.id = id;
  page.className = 'page';
  page.tabIndex = -1;
  element('pages').append(page);
  render(markup, page);
  // The page takes the focus when it comes in, and a screen reader then says its title.
  const title = page.querySelector('h1');
  if (!title) return;
  title.id = `${id}_title`;
  page.setAttribute('aria-labelledby', title.id);
}

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** Nothing on the page can be used before the app is ready, which may outlast the splash's own time. */
async function showSplash(ready: Promise<void>): Promise<void> {
  const splash = element('splash');
  await Promise.allSettled([ready, wait(splashTime)]);
  splash.classList.add('fading');
  await wait(fadeTime);
  splash.remove();
}

async function showBuildNumber(): Promise<void> {
  const build = await fetch('./build_trigger/build.json');
  toastMsg.showVersionNumber((await build.json()) as { buildNumber: string });
}

/** Without a network nothing on the screen can be trusted to be the server's word; off line is a choice. */
function returnToSignIn(): void {
  void errorAlert(2097, label('msg.device.offline') || 'Network connection failed.');
  background.hide();
  pageFramework.goToRight('#login');
}

/** Runs at each start, and again after a reset; every handler replaces the one of the run before. */
async function onDeviceReady(): Promise<void> {
  const onDevice = device.platform !== 'PC';
  swallowBackKey();
  if (onDevice) {
    requestPermissions().catch((refusal: unknown) => log('A permission is not turned on', refusal));
    onOnline(checkConnection);
    onResume(idleTimeout.onResume);
  } else {
    logFlags.isEnabled = true;
  }
  onNetworkLost(returnToSignIn);
  if ((await startDatabases()) === 'openElsewhere') {
    showOpenElsewhere();
    return;
  }
  initView();
  if (!onDevice) showBuildNumber().catch(log);
}

export async function startApp(): Promise<void> {
  // A reload never resumes on an inner page, whose data is gone.
  if (location.hash && location.hash !== '#login') {
    location.replace(location.pathname + location.search);
    return;
  }
  for (const page of screens.flatMap(({ pages }) => pages)) renderPage(page);
  pageFramework.showFirst('login');
  onScreen.restart = async () => {
    await onDeviceReady();
    pageFramework.goToRight('#login');
  };
  const pages = element('pages');
  // The splash keeps fingers away, this the keyboard.
  pages.inert = true;
  const ready = onDeviceReady();
  void showSplash(ready);
  try {
    await ready;
  } finally {
    pages.inert = false;
  }
}
