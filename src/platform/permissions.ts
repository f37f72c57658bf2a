/**
 * Asks the user for what the app needs beyond the page itself. The camera is asked for where it is first needed. Rejects
 * when it is refused, or missing.
 */
export async function requestPermissions(): Promise<void> {
  // Some browsers let an app ask in a tap alone.
  if (Notification.permission === 'default') {
    await new Promise((resolve) =>
      document.addEventListener('click', resolve, { once: true, capture: true }),
    );
  }
  const answer = await Notification.requestPermission();
  if (answer !== 'granted') throw new Error(`Notifications ${answer}`);
}
