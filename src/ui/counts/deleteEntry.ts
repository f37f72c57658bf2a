/** The row on the page of a counted unit that deletes it. */
import { html, type TemplateResult } from 'lit-html';
import { type CountedPlace, isCommitting } from '../../bl/counts/commits.ts';
import { confirmDestruction } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { tapRow } from '../rows.ts';

async function deleteEntry(remove: () => Promise<void>): Promise<void> {
  if (!(await confirmDestruction(2003, message('msgAgreeToRemoveEntry')))) return;
  await failingWith([1045, 'msgErrorRemovingEntry'], remove);
  pageFramework.goBack();
}

export const deleteEntryRow = (
  id: string,
  place: CountedPlace,
  remove: () => Promise<void>,
): TemplateResult => html`<ul class="list">
  ${tapRow({
    id,
    name: label('lbl_delete'),
    kind: 'danger',
    isGreyed: isCommitting(place),
    onTap: () => deleteEntry(remove),
  })}
</ul>`;
