/** The page on which the user chooses whether the next save also creates a preference card. */
import { html } from 'lit-html';
import { requireKnownPhysician } from '../../bl/case/newPreferenceCard.ts';
import { type CaseRecord, changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { limitText } from '../../core/inputFilters.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { choiceList, choiceRow, fieldRow } from '../rows.ts';
import { casePage } from './casePage.ts';

/**
 * The type requires a label key for each value of `createPreference`, so a new value does not
 * compile until it has one. The texts are looked up with `label` when the page is drawn.
 */
export const preferenceLabels: Readonly<Record<CaseRecord['createPreference'], string>> = {
  No: 'lbl_no',
  Single: 'lbl_for_this_hospital',
  All: 'lbl_for_all_hospitals',
};

/**
 * The page lists the choices in this order.
 */
const choices = ['No', 'Single', 'All'] as const;

/**
 * The name field uses this limit twice: as its `maxLength` and in the filter that shortens the
 * text.
 */
const longestName = 100;

/** Texts that the server reads as a missing name. */
const noNames = ['', 'null', 'undefined'];

function choose(openCase: OpenCase, createPreference: CaseRecord['createPreference']): void {
  // Another tap on the chosen row must not count as a change of the case.
  if (createPreference === openCase.record.createPreference) return;
  // "No" also clears the name, so no name is left over for a card that nobody wants. For the other
  // choices the spread adds nothing: a name typed for "Single" stays after a change to "All".
  changeCase(openCase, { createPreference, ...(createPreference === 'No' && { newPreferenceName: '' }) });
}

function back({ record }: OpenCase): void {
  // The error is thrown before `goBack`, so the user stays on the page until a name is entered or
  // "No" is chosen. With "No", the name is not checked.
  if (record.createPreference !== 'No' && noNames.includes(record.newPreferenceName)) {
    throw new NumberedError(5000, message('msgPreferenceNameRequired'));
  }
  pageFramework.goBack();
}

export const createPreferencePage = casePage({
  id: 'caseDetailList_createPreferences',
  record: {},
  backId: 'backBtnCaseDetailList_createPreferences',
  back,
  body(openCase) {
    const { createPreference, newPreferenceName } = openCase.record;
    // Decides whether the name field can be edited and whether an asterisk marks it as required.
    const isWanted = createPreference !== 'No';
    return html`<div class="content">
      ${choiceList(
        'a_create_prefs',
        'ulCreatePreferences',
        choices.map((choice) =>
          choiceRow({
            id: `createPreference${choice}`,
            group: 'createPreference',
            name: label(preferenceLabels[choice]),
            isChosen: choice === createPreference,
            onChoose: () => choose(openCase, choice),
          }),
        ),
      )}
      <ul class="list">
        ${fieldRow({
          id: 'txt_pref_name',
          name: `${label('a_prefs_name')}${isWanted ? '*' : ''}`,
          value: newPreferenceName,
          maxLength: longestName,
          filter: (text) => limitText(text, longestName),
          isLocked: !isWanted,
          onChange: (name) => changeCase(openCase, { newPreferenceName: name }),
        })}
      </ul>
    </div>`;
  },
});

export async function openCreatePreference(openCase: OpenCase): Promise<void> {
  // This must be called before the `await`, because it remembers the visit during which the user
  // tapped. If the user has left the page while the physician was being checked, the new page does
  // not open.
  const isStillHere = pageFramework.thisVisit();
  // If this check fails, its error goes to the caller and the page stays closed.
  await requireKnownPhysician(openCase);
  if (isStillHere()) pageFramework.goToLeft('#caseDetailList_createPreferences');
}
