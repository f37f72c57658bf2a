/** Starts the app. While the splash is visible, the databases are opened, and then the pages are created. */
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

/** True if there is an unsaved entry on the current page, or on a page to which the user can go back. */
const isEntering = () =>
  screens.some((screen) => pageFramework.openPages.includes(screen.id) && screen.isEntering());

/** Removes the message that the network is lost. */
let withdrawLoss = () => {};

/**
 * Signs the user out when the network is lost, because the pages may show outdated data. Users who are working on a
 * case or a count, or entering something else, stay signed in. Their work can be saved on the device.
 */
function endWithoutNetwork(): void {
  // Do nothing on the sign-in page, because a message would take the focus away from the password field.
  if (!idleTimeout.enabled) return;
  const text = message('msg.device.offline');
  if (currentCase.get() || isEntering()) {
    withdrawLoss = tellInPassing(text);
    return;
  }
  returnToSignIn(2097, text);
}

/** Runs at each start and after each reset. Event handlers that are set here replace the earlier handlers. */
async function onDeviceReady(pages: HTMLElement): Promise<void> {
  const onDevice = device.platform !== 'PC';
  swallowBackKey();
  if (onDevice) {
    requestPermissions().catch((refusal: unknown) => log('A permission is not turned on', refusal));
    onResume(idleTimeout.onResume);
  } else {
    logFlags.isEnabled = true;
  }
  onNetworkLost(endWithoutNetwork);
  onOnline(() => {
    withdrawLoss();
    checkConnection();
  });
  if ((await startDatabases()) === 'openElsewhere') {
    showOpenElsewhere(pages);
    return;
  }
  watchClock();
  // This step can delete the files of the running version. No other tab needs these files now, because only one tab can
  // have the databases open.
  const isNewerReady = await isNewerVersionReady().catch(log);
  showLabels();
  // Ask before the user can sign in, because the app reloads if the user agrees.
  if (isNewerReady) void offerNewerVersion();
  initView(pages);
  if (!onDevice) showBuildNumber().catch(log);
}

export async function startApp(pages: HTMLElement): Promise<void> {
  // After a reload, begin at the sign-in page, because the data of the other pages are lost.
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
