/** Whether the selected customer's users sign in through a page of the customer's own. */
import { shared } from '../../core/sharedState.ts';

/** Not offered yet: everybody signs in with a password. */
export function checkIsSSOEnabled(): void {
  shared.isSSOEnabledG = false;
}
