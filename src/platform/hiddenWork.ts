/**
 * Tells the user of a hidden app that it is still at work. A tap on the notification leads back. It goes with the last
 * piece of work; of an app that the phone has stopped it stays, as the way back.
 */
import { isHidden } from '../core/awakeTime.ts';
import { log } from '../core/log.ts';

const tag = 'hidden-work';
/** Milliseconds. Most work ends sooner. */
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

/** Until the function that it gives is called. */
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
  // The user has come back to an app that the phone had closed.
  update();
}
