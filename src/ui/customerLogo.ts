import { localEntries } from '../platform/localStorage.ts';

/** Shows the customer's logo on all pages, or Trelvo's logo if the customer has none. */
export function showCustomerLogo(): void {
  const logo = localEntries.getItem('logo');
  const { style } = document.documentElement;
  if (logo) style.setProperty('--trelvo-logo', `url("data:image/png;base64,${logo}")`);
  else style.removeProperty('--trelvo-logo');
}
