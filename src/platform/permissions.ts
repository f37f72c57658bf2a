/** Asks the user to allow notifications. Rejects if the user refuses, or if the browser has no notifications. */
export async function requestPermissions(): Promise<void> {
  // Some browsers allow this request only during a tap.
  if (Notification.permission === 'default') {
    await new Promise((resolve) =>
      document.addEventListener('click', resolve, { once: true, capture: true }),
    );
  }
  const answer = await Notification.requestPermission();
  if (answer !== 'granted') throw new Error(`Notifications ${answer}`);
}
