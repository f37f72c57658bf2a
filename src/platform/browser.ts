/** Opens a web address outside the app: on a phone in its browser, on a desktop in a window of its own. */
export function openInBrowser(address: string): void {
  // The address may come from a server, and only pages are meant.
  if (/^https?:\/\//i.test(address)) window.open(address, '_blank', 'noopener');
}
