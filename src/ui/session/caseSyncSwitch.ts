/** The Case Sync switch, which stands on the sign-in page and on the settings page. */
import { caseSyncChoice } from '../../bl/sync/caseSyncChoice.ts';
import { confirm, showError } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { input } from '../page.ts';

async function toggle(choice: HTMLInputElement): Promise<void> {
  // The browser has turned the switch already; it shows what holds until the user has answered.
  choice.checked = true;
  caseSyncChoice.isOn = !(caseSyncChoice.isOn && (await confirm(2082, message('msgSignInWithoutCaseSync'))));
  choice.checked = caseSyncChoice.isOn;
}

export function showCaseSync(id: string): void {
  const choice = input(id);
  choice.checked = caseSyncChoice.isOn;
  choice.disabled = caseSyncChoice.isRequired;
}

export function setupCaseSyncSwitch(id: string): void {
  const choice = input(id);
  choice.onchange = () => toggle(choice).catch(showError);
}
