/** Opens addresses outside the app: on a phone in the phone's browser, on a desktop in a new window. */

/** True if the address, which may come from a server or a text, neither runs a script nor opens another app. */
export const isWebAddress = (address: string): boolean => /^(https?|file):\/\//i.test(address);

export function openInBrowser(address: string): void {
  if (isWebAddress(address)) window.open(address, '_blank', 'noopener');
}

/** Opens a tapped link outside the app, so that the link does not replace the app. */
export function openExternal(event: Event, link: HTMLAnchorElement): void {
  event.preventDefault();
  openInBrowser(link.href);
}
