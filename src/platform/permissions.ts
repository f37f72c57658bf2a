/**
 * Asks the user for what the app needs beyond the page itself. The camera is asked for where it is first needed. Rejects
 * when it is refused, or missing.
 */
export async function requestPermissions(): Promise<void> {
  const answer = await Notification.requestPermission();
  if (answer !== 'granted') throw new Error(`Notifications ${answer}`);
}
