/** Asks the user for what the app needs beyond the page itself. */

/** A browser asks only when the camera is opened, which lights its lamp; so not again once it is allowed. */
async function askCamera(): Promise<void> {
  if ((await navigator.permissions.query({ name: 'camera' })).state === 'granted') return;
  const stream = await navigator.mediaDevices.getUserMedia({ video: true });
  for (const track of stream.getTracks()) track.stop();
}

async function askNotifications(): Promise<void> {
  const answer = await Notification.requestPermission();
  if (answer !== 'granted') throw new Error(`Notifications ${answer}`);
}

/** Rejects when any of them is refused or missing; the features that need it say so where they are used. */
export async function requestPermissions(): Promise<void> {
  await Promise.all([askCamera(), askNotifications()]);
}
