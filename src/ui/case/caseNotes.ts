/** The notes of a case: a field for a new note, which the next save sends, and the notes that the server has. */
import { html } from 'lit-html';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import { type PastNote, readNotesHistory } from '../../bl/case/notesHistory.ts';
import { changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { noteLength } from '../../bl/case/preferenceCards.ts';
import { errorAlert } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { textField } from '../fields.ts';
import { casePage } from './casePage.ts';

/**
 * The text area and `focusNote` must use the same id, otherwise the focus is silently not set.
 */
const fieldId = 'txtCaseDetailListNotes';
const focusNote = () => document.getElementById(fieldId)?.focus();

const pastNote = ({ text, author, date, time }: PastNote) => html`<li class="pastNote">
  <p>${text}</p>
  <span>${author}</span><span class="time">${date} ${time}</span>
</li>`;

async function back(openCase: OpenCase): Promise<void> {
  const { notes } = openCase.record;
  // Refuses a note of white space only. For example, "  " is refused, cleared and focused again,
  // while "" and " a " let the user go back. The text is cleared only after the alert has
  // resolved.
  if (notes !== '' && notes.trim() === '') {
    await errorAlert(2051, message('msgInvalidNotes'));
    changeCase(openCase, { notes: '' });
    focusNote();
    return;
  }
  pageFramework.goBack();
}

export const caseNotesPage = casePage({
  id: 'caseDetailList_notes',
  record: { history: [] as readonly PastNote[] },
  backId: 'btnCaseDetailListNotesBack',
  back,
  // The new note lives in the record of the case and the history in the record of the page, so
  // reading the history again does not overwrite what the user has typed.
  body: (openCase, { history }) => html`<div class="content">
    <h2 id="a_notes">${label('a_notes')}</h2>
    <textarea id=${fieldId} maxlength=${noteLength} rows="5" autocorrect="off" aria-labelledby="a_notes"
      placeholder=${label('lbl_privacy_warning_message')}
      ?disabled=${lockedFields(openCase).has('notes')}
      ${textField({ value: openCase.record.notes, onType: (notes) => changeCase(openCase, { notes }) })}></textarea>
    <ul id="ulCaseDetailListNotes" class="list">${history.map(pastNote)}</ul>
  </div>`,
  // `casePage` logs a rejection here instead of passing it on, so the field for a new note stays
  // usable when the history cannot be read.
  read: async (openCase) => ({ history: await readNotesHistory(openCase) }),
  shown: focusNote,
});
