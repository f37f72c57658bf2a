/** The row with which the user deletes a counted unit. */
import { html, type TemplateResult } from 'lit-html';
import { type CountedPlace, isCommitting } from '../../bl/counts/commits.ts';
import { confirmDestruction } from '../../core/dialogs.ts';
import { failingWith } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import type { CountedUnit } from '../../database/counts/countTable.ts';
import { tapRow } from '../rows.ts';

interface Deletion {
  readonly id: string;
  readonly place: CountedPlace;
  /** Reads the unit again, because it may have been committed since the page was opened. */
  readonly getUnit: () => Promise<CountedUnit | undefined>;
  readonly remove: () => Promise<void>;
}

/** If the server may already have the unit, the question also says that the unit is not deleted on the server. */
function question(unit: CountedUnit | undefined): string {
  const isThere = unit?.committedToServer === 1;
  const more = isThere ? 'msgEntryStaysOnServer' : unit?.wasSent ? 'msgEntryMayStayOnServer' : undefined;
  return [message('msgAgreeToRemoveEntry'), ...(more ? [message(more)] : [])].join('\n\n');
}

async function deleteEntry({ getUnit, remove }: Deletion): Promise<void> {
  const deletion = [1045, 'msgErrorRemovingEntry'] as const;
  const unit = await failingWith(deletion, getUnit);
  if (!(await confirmDestruction(2003, question(unit)))) return;
  await failingWith(deletion, remove);
  pageFramework.goBack();
}

export const deleteEntryRow = (deletion: Deletion): TemplateResult => html`<ul class="list">
  ${tapRow({
    id: deletion.id,
    name: label('lbl_delete'),
    kind: 'danger',
    isGreyed: isCommitting(deletion.place),
    onTap: () => deleteEntry(deletion),
  })}
</ul>`;
