/**
 * The page that describes the patient of a case by an identifier, the gender and the age, but never by a name or a date
 * of birth.
 */
import { html, nothing } from 'lit-html';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import { type CaseRecord, changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { canAnswer } from '../../bl/case/requiredFields.ts';
import { app } from '../../bl/settings/app.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { isNullOrEmpty } from '../../core/text.ts';
import { usage } from '../../database/usage/usage.ts';
import { choiceList, choiceRow, classLabel, fieldRow, tapRow, valueRow } from '../rows.ts';
import { casePage } from './casePage.ts';

/**
 * Taking the type from `CaseRecord` keeps this page in step with the stored record, so a renamed
 * field there is a type error here.
 */
type Patient = CaseRecord['caseIdentifier'];

/**
 * Pairs of the stored key and the label key. The gender page draws its choices in this order, and
 * the identifier page looks up the label of the current key here, so a new gender needs one entry
 * only.
 */
const genders = [
  ['U', 'lbl_unspecified'],
  ['M', 'lbl_male'],
  ['F', 'lbl_female'],
] as const;

/**
 * Merges the given fields into the identifier that the case has at the time of the call. Without
 * the spread, a change of the age alone would drop the identifier and the gender.
 */
const change = (openCase: OpenCase, values: Partial<Patient>) =>
  changeCase(openCase, { caseIdentifier: { ...openCase.record.caseIdentifier, ...values } });

/**
 * Holds the user on the page while a required identifier is missing. The error is thrown before
 * `goBack`, and `casePage` calls this function inside `tryCatch`.
 */
async function back(openCase: OpenCase): Promise<void> {
  const { userId, id, record, settings } = openCase;
  // The cheap tests come first, so usage is counted only if the identifier is required, empty and
  // can be answered. With a count of 2 the error 2017 is thrown, with a count of 0 the user may
  // leave.
  const isMissing = settings.caseIdentifierRequirementEnabled && isNullOrEmpty(record.caseIdentifier.id);
  if (isMissing && canAnswer(openCase, 'caseIdentifier') && (await usage.count(userId, id))) {
    throw new NumberedError(2017, message('msgCaseIdentifierRequired'));
  }
  pageFramework.goBack();
}

export const caseIdentifierPage = casePage({
  id: 'caseDetailList_caseIdentifier',
  record: {},
  backId: 'btnCaseIdentifierBack',
  back,
  body(openCase) {
    const { id, age, genderKey } = openCase.record.caseIdentifier;
    const locked = lockedFields(openCase);
    // Shared by the plain row for a locked gender and the row that opens the gender page, so both
    // show the same name and value.
    const gender = {
      id: 'caseIdentifierGender',
      name: classLabel('lbl_gender'),
      value: label(genders.find(([key]) => key === genderKey)?.[1] ?? ''),
    };
    return html`<div class="content">
      <h2 id="lbl_case_identifier">${label('lbl_case_identifier')}</h2>
      <ul class="list">
        ${
          app.userSettings.caseIdentifierEnabled
            ? fieldRow({
                id: 'txtCaseIdentifier',
                name: label('lbl_case_identifier'),
                value: id,
                isLocked: locked.has('caseIdentifier'),
                onType: (typed) => change(openCase, { id: typed }),
                onChange: (entered) => change(openCase, { id: entered }),
              })
            : nothing
        }
        ${
          locked.has('gender')
            ? valueRow(gender)
            : tapRow({
                ...gender,
                kind: 'next',
                onTap: () => pageFramework.goToLeft('#caseDetailList_gender'),
              })
        }
        ${fieldRow({
          id: 'txtCaseIdentifierAge',
          name: label('lbl_age'),
          value: age,
          maxLength: 3,
          isNumber: true,
          isLocked: locked.has('age'),
          onChange: (entered) => change(openCase, { age: entered }),
        })}
      </ul>
    </div>`;
  },
});

export const genderPage = casePage({
  id: 'caseDetailList_gender',
  record: {},
  backId: 'btnGenderBack',
  // Tapping the gender that is already chosen goes back without calling `changeCase`. For example,
  // "M" on a case with "M" changes nothing, while "F" is stored first and then the page closes.
  body: (openCase) => html`<div class="content">
    ${choiceList(
      'a_gender',
      'ulGenders',
      genders.map(([key, name]) =>
        choiceRow({
          id: `gender${key}`,
          group: 'gender',
          name: label(name),
          isChosen: key === openCase.record.caseIdentifier.genderKey,
          onChoose() {
            if (key !== openCase.record.caseIdentifier.genderKey) change(openCase, { genderKey: key });
            pageFramework.goBack();
          },
        }),
      ),
    )}
  </div>`,
});
