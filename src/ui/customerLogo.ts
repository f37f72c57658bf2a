import { localEntries } from '../platform/localStorage.ts';

/** The customer's own logo, stored as base64 when the customer has one, takes the place of ours. */
export function showCustomerLogo(): void {
  const logo = localEntries.getItem('logo');
  const { style } = document.documentElement;
  if (logo) style.setProperty('--trelvo-logo', `url("data:image/png;base64,${logo}")`);
  else style.removeProperty('--trelvo-logo');
}
