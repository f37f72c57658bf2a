/** The Case Sync switch. The sign-in page and the settings page both show it. */
import type { TemplateResult } from 'lit-html';
import { singleSignOn } from '../../bl/session/singleSignOn.ts';
import { caseSyncChoice } from '../../bl/sync/caseSyncChoice.ts';
import { confirm } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { idLabel, switchRow } from '../rows.ts';

/** `draw` draws the page again after each change. */
export function caseSyncRow(id: string, draw: () => void): TemplateResult {
  return switchRow({
    id,
    name: idLabel('lbl_refresh_all_data'),
    isOn: caseSyncChoice.isOn,
    isGreyed: caseSyncChoice.isRequired || singleSignOn.current !== undefined,
    async onTurn(isOn) {
      caseSyncChoice.isOn = isOn || !(await confirm(2082, message('msgSignInWithoutCaseSync')));
      draw();
    },
  });
}
