/** Opens addresses outside the app: on a phone in its browser, on a desktop in a window of its own. */

/** The address may come from a server or a text. One that runs a script or calls another app is not opened. */
export const isWebAddress = (address: string): boolean => /^(https?|file):\/\//i.test(address);

export function openInBrowser(address: string): void {
  if (isWebAddress(address)) window.open(address, '_blank', 'noopener');
}

/** For a tap on a link, which never leads away from the app. */
export function openExternal(event: Event, link: HTMLAnchorElement): void {
  event.preventDefault();
  openInBrowser(link.href);
}
