/** The Case Sync switch, which stands on the sign-in page and on the settings page. */
import type { TemplateResult } from 'lit-html';
import { singleSignOn } from '../../bl/session/singleSignOn.ts';
import { caseSyncChoice } from '../../bl/sync/caseSyncChoice.ts';
import { confirm } from '../../core/dialogs.ts';
import { message } from '../../core/messages.ts';
import { idLabel, switchRow } from '../rows.ts';

/** `draw` shows the page again with the choice as it is then. */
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
