/** How a case tells its patient from others: an identifier, the gender and the age, never a name or a date of birth. */
import { html, nothing } from 'lit-html';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import { type CaseRecord, changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { app } from '../../bl/settings/app.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { isNullOrEmpty } from '../../core/text.ts';
import { usage } from '../../database/usage/usage.ts';
import { choiceRow, classLabel, idLabel, tapRow, valueRow } from '../rows.ts';
import { casePage } from './casePage.ts';

type Patient = CaseRecord['caseIdentifier'];

const genders = [
  ['U', 'lbl_unspecified'],
  ['M', 'lbl_male'],
  ['F', 'lbl_female'],
] as const;

const change = (openCase: OpenCase, values: Partial<Patient>) =>
  changeCase(openCase, { caseIdentifier: { ...openCase.record.caseIdentifier, ...values } });

/** A user who cannot enter the identifier is not held here for the lack of it. */
const canIdentify = (openCase: OpenCase) =>
  app.userSettings.caseIdentifierEnabled && !lockedFields(openCase).has('caseIdentifier');

async function back(openCase: OpenCase): Promise<void> {
  const { userId, id, record, settings } = openCase;
  const isMissing = settings.caseIdentifierRequirementEnabled && isNullOrEmpty(record.caseIdentifier.id);
  if (isMissing && canIdentify(openCase) && (await usage.count(userId, id))) {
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
            ? html`<li class="row">
                <label for="txtCaseIdentifier">${label('lbl_case_identifier')}</label>
                <input id="txtCaseIdentifier" class="caseField" type="text" autocorrect="off" autocomplete="off" enterkeyhint="done"
                  .value=${id} ?readonly=${locked.has('caseIdentifier')}
                  @change=${({ target }: Event) => change(openCase, { id: (target as HTMLInputElement).value })} />
              </li>`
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
        <li class="row">
          <label for="txtCaseIdentifierAge">${label('lbl_age')}</label>
          <input id="txtCaseIdentifierAge" class="caseField" type="text" inputmode="numeric" maxlength="3" autocomplete="off"
            enterkeyhint="done" .value=${age} ?disabled=${locked.has('age')} @input=${keepDigits}
            @change=${({ target }: Event) => change(openCase, { age: (target as HTMLInputElement).value })} />
        </li>
      </ul>
    </div>`;
  },
});

function keepDigits({ target }: Event): void {
  const field = target as HTMLInputElement;
  const digits = field.value.replace(/\D/g, '');
  if (digits !== field.value) field.value = digits;
}

export const genderPage = casePage({
  id: 'caseDetailList_gender',
  record: {},
  backId: 'btnGenderBack',
  body: (openCase) => html`<div class="content">
    <h2>${idLabel('a_gender')}</h2>
    <ul id="ulGenders" class="list">
      ${genders.map(([key, name]) =>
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
      )}
    </ul>
  </div>`,
});
