/** The Case Sync switch of the sign-in page and of the settings page. */
import { caseSync } from '../../bl/caseSync.ts';
import { confirm } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';

export async function toggleCaseSync(choice: HTMLInputElement): Promise<void> {
  // The browser has turned the switch already; it shows what holds until the user has answered.
  choice.checked = true;
  caseSync.isOn = !(caseSync.isOn && (await confirm(2082, message('msgSignInWithoutCaseSync'))));
  choice.checked = caseSync.isOn;
}
