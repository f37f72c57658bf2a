/** Asks the user for what the app needs beyond the page itself. */

async function askCamera(): Promise<void> {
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
