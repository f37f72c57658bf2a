/**
 * Shows a notification while the app is hidden but still working. The notification is removed when all work has ended.
 * If the phone stops the app before that, the notification stays, so that the user opens the app again.
 */
import { isHidden } from '../core/awakeTime.ts';
import { log } from '../core/log.ts';

const tag = 'hidden-work';
/** Milliseconds until the notification is shown. Most work ends before that. */
const delay = 1000;

let running = 0;

const isToBeTold = () => running > 0 && isHidden();

async function tell(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration();
  if (!registration || Notification.permission !== 'granted') return;
  const shown = await registration.getNotifications({ tag });
  if (isToBeTold() && shown.length === 0) {
    await registration.showNotification('App running in the background', {
      tag,
      body: 'Trying to finish pending task.',
      icon: 'icon-192.png',
      silent: true,
    });
  }
  if (!isToBeTold()) for (const one of await registration.getNotifications({ tag })) one.close();
}

const update = () => void tell().catch(log);

/** Counts a piece of work as running until the returned function is called. */
export function noteWork(): () => void {
  running++;
  if (isHidden()) setTimeout(update, delay);
  return () => {
    running--;
    if (running === 0 && isHidden()) update();
  };
}

if (typeof document !== 'undefined') {
  document.addEventListener('visibilitychange', () => setTimeout(update, isHidden() ? delay : 0));
  // Removes a notification that has stayed because the phone stopped the app.
  update();
}
