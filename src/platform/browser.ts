/** Opens addresses outside the app: in the phone's browser, or in a new window on a desktop. */

/** True if the address leads to a web page or a file. Other addresses could run a script or open another app. */
export const isWebAddress = (address: string): boolean => /^(https?|file):\/\//i.test(address);

export function openInBrowser(address: string): void {
  if (isWebAddress(address)) window.open(address, '_blank', 'noopener');
}

/** Opens a tapped link outside the app. Otherwise the linked page would replace the app. */
export function openExternal(event: Event, link: HTMLAnchorElement): void {
  event.preventDefault();
  openInBrowser(link.href);
}
