/**
 * From the opened document to the sign-in page. The local databases are opened behind the splash, and only then are the
 * screens set up, since they show what is stored.
 */
import { currentCase } from '../../bl/case/openCase.ts';
import { checkConnection, onNetworkLost } from '../../bl/connectivity.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { idleTimeout } from '../../bl/session/idleTimeout.ts';
import { showLabels } from '../../bl/session/languages.ts';
import { isNewerVersionReady } from '../../bl/session/newerVersion.ts';
import { log, logFlags } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { startDatabases } from '../../database/start.ts';
import { device } from '../../platform/device.ts';
import { watchClock } from '../../platform/deviceClock.ts';
import { followKeyboard } from '../../platform/keyboard.ts';
import { onOnline, onResume, swallowBackKey } from '../../platform/lifecycle.ts';
import { requestPermissions } from '../../platform/permissions.ts';
import { keepFiles } from '../../platform/versions.ts';
import { tellInPassing } from '../notices.ts';
import { screens } from '../screens.ts';
import { returnToSignIn } from '../session/login.ts';
import { initView } from './initView.ts';
import { offerNewerVersion } from './offerNewerVersion.ts';
import { showOpenElsewhere } from './openElsewhere.ts';

const splashTime = 3000;
const fadeTime = 800;

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** There is nothing to see before the app is ready, which may outlast the splash's own time. */
async function showSplash(ready: Promise<void>): Promise<void> {
  const splash = document.getElementById('splash');
  await Promise.allSettled([ready, wait(splashTime)]);
  splash?.classList.add('fading');
  await wait(fadeTime);
  splash?.remove();
}

async function showBuildNumber(): Promise<void> {
  const build = await fetch('./build_trigger/build.json');
  toastMsg.showVersionNumber((await build.json()) as { buildNumber: string });
}

/** On the page, or on one from which it was opened. */
const isEntering = () =>
  screens.some((screen) => pageFramework.openPages.includes(screen.id) && screen.isEntering());

/**
 * Without a network nothing on the screen can be trusted to be the server's word; off line is a choice. But whoever is at
 * a case or a count, or is entering something else, stays there: it can all be saved on the device.
 */
function endWithoutNetwork(): void {
  // Whoever is about to sign in loses nothing, and hears of it there. A message would take the focus from his password.
  if (!idleTimeout.enabled) return;
  const text = message('msg.device.offline');
  if (currentCase.get() || isEntering()) {
    tellInPassing(text);
    return;
  }
  returnToSignIn(2097, text);
}

/** Runs at each start, and again after a reset; every handler replaces the one of the run before. */
async function onDeviceReady(pages: HTMLElement): Promise<void> {
  const onDevice = device.platform !== 'PC';
  swallowBackKey();
  if (onDevice) {
    requestPermissions().catch((refusal: unknown) => log('A permission is not turned on', refusal));
    onOnline(checkConnection);
    onResume(idleTimeout.onResume);
  } else {
    logFlags.isEnabled = true;
  }
  onNetworkLost(endWithoutNetwork);
  if ((await startDatabases()) === 'openElsewhere') {
    showOpenElsewhere(pages);
    return;
  }
  watchClock();
  // Not before the databases are open: then no other tab is at work with the files of this version.
  const isNewerReady = await isNewerVersionReady().catch(log);
  showLabels();
  // First, so that nobody is signed in meanwhile.
  if (isNewerReady) void offerNewerVersion();
  initView(pages);
  if (!onDevice) showBuildNumber().catch(log);
}

export async function startApp(pages: HTMLElement): Promise<void> {
  // A reload never resumes on an inner page, whose data is gone.
  if (location.hash && location.hash !== '#login') {
    location.replace(location.pathname + location.search);
    return;
  }
  onScreen.restart.listen(() => onDeviceReady(pages));
  followKeyboard();
  const ready = onDeviceReady(pages);
  void showSplash(ready);
  await ready;
  keepFiles().catch(log);
}
