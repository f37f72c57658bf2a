/**
 * Checks whether the kits of a case will be available. The case is saved first, because the server checks its own copy.
 * Then the user posts the case, or asks the server for a time at which all kits are available.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { moveSurgery, type SurgeryTime } from '../../bl/case/arrival.ts';
import { downloadCase } from '../../bl/case/downloadCase.ts';
import {
  checkKitsATPService,
  getAdjustedSurgeryDateTime,
  type Shortage,
} from '../../bl/case/kitAvailability.ts';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import { currentCase, isNewCase, type OpenCase, sameChoices } from '../../bl/case/openCase.ts';
import { saveCase } from '../../bl/case/saveCase.ts';
import { validateCase } from '../../bl/case/validateCase.ts';
import { onScreen } from '../../bl/onScreen.ts';
import { noticeOfCase } from '../../bl/unreadNotices.ts';
import { underOverlay } from '../../core/background.ts';
import { showDate, showTime } from '../../core/dates.ts';
import { showError } from '../../core/dialogs.ts';
import { failingWith, failureError } from '../../core/failures.ts';
import { label } from '../../core/labels.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import type { NumberedError } from '../../core/NumberedError.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { EndedSession } from '../../synchronization/endedSession.ts';
import { pickDay, pickTime } from '../dateTimePickers.ts';
import { markField } from '../fields.ts';
import { popup } from '../popup.ts';
import { showStoredCase } from './openCaseDetail.ts';
import { postCase } from './saveNewCase.ts';
import { whileSaving } from './saveOpenCase.ts';
import { askAboutShipments } from './shipmentQuestions.ts';

const noAnswer = [1021, 'msgProblemInLoadingCaseData'] as const;

interface Answer extends SurgeryTime {
  readonly text: string;
  /** Undefined if the user has changed the time since the last check. */
  readonly isAvailable: boolean | undefined;
  readonly shortages: readonly Shortage[];
  /** True if the next step posts the case. Otherwise, the next step asks the server for another time. */
  readonly isToPost: boolean;
}

/**
 * Replaces an error for a new case that may say that the case was saved. A new case is only saved when it is posted.
 */
const notChecked = (reason: NumberedError) =>
  reason instanceof EndedSession ? reason : failureError(noAnswer, reason);

/**
 * Returns the open case, which can be a new object after the save, or undefined if the server has not accepted the
 * case.
 */
async function saveForCheck(openCase: OpenCase, isAwaited: () => boolean): Promise<OpenCase | undefined> {
  if (!(await askAboutShipments(openCase))) return undefined;
  const obstacle = await validateCase(openCase);
  // The case may have been closed during the validation.
  if (currentCase.get() !== openCase || !isAwaited()) return undefined;
  if (obstacle && isNewCase(openCase)) throw notChecked(obstacle);
  const { result, notice } = await saveCase(openCase, 'check', obstacle);
  if (notice && result === 'notSent' && isNewCase(openCase)) throw notChecked(notice);
  if (notice) await onScreen.notice.raise(noticeOfCase(notice, openCase.id, result));
  const isSent = result === 'sent';
  if (isNewCase(openCase)) return isSent ? openCase : undefined;
  if (result === 'refused') await downloadCase(openCase.id).catch(log);
  else if (!isSent) return undefined;
  if (!isAwaited()) return undefined;
  // Show the case again, because the office may have moved the surgery.
  await showStoredCase(openCase.id, openCase.openedFrom);
  if (!isSent) return undefined;
  toastMsg.caseUpdated(openCase.id);
  return currentCase.get();
}

async function askForKits(formerCase: OpenCase, isAwaited: () => boolean): Promise<Answer | undefined> {
  const openCase = await saveForCheck(formerCase, isAwaited);
  if (!openCase) return undefined;
  const isSame = sameChoices(openCase);
  const shortages = await failingWith(noAnswer, () => checkKitsATPService(openCase));
  if (!isSame()) return undefined;
  const isAvailable = shortages.length === 0;
  const { surgeryDate, surgeryTime } = openCase.record;
  return {
    surgeryDate,
    surgeryTime,
    text: message(isAvailable ? 'msgAllKitsAvailable' : 'msgKitsNotAvailable'),
    isAvailable,
    shortages,
    isToPost: isAvailable || isTimeFixed(openCase),
  };
}

function isTimeFixed(openCase: OpenCase): boolean {
  const locked = lockedFields(openCase);
  return locked.has('surgeryDate') || locked.has('surgeryTime');
}

/** Asks the server for a time at which all kits are available. Returns the former answer after an error. */
async function askForTime(openCase: OpenCase, answer: Answer): Promise<Answer> {
  try {
    const proposed = await failingWith(noAnswer, () => getAdjustedSurgeryDateTime(openCase, answer));
    const text = message(proposed ? 'msgSurgeryDateKitsAvailable' : 'msgSurgeryDateKitsNotAvailable');
    const isAvailable = proposed !== undefined;
    return { ...answer, ...proposed, text, isAvailable, shortages: [], isToPost: isAvailable };
  } catch (error) {
    await showError(error);
    return answer;
  }
}

const shortageGrid = (shortages: readonly Shortage[]) => html`<table id="atpMessage">
  <thead>
    <tr>
      ${['lbl_product_systems', 'lblRequested', 'lbl_available'].map((key) => html`<th>${label(key)}</th>`)}
    </tr>
  </thead>
  <tbody>
    ${shortages.map(
      ({ name, requested, available }) => html`<tr>
        <td>${name}</td><td>${requested}</td><td>${available}</td>
      </tr>`,
    )}
  </tbody>
</table>`;

type Change = (values: Partial<Answer>) => void;

const borders = (isAvailable: boolean | undefined) =>
  isAvailable === undefined ? '' : isAvailable ? 'setGreenBorders' : 'setRedBorders';

function view(openCase: OpenCase, answer: Answer, change: Change): TemplateResult {
  const { surgeryDate, surgeryTime, text, isAvailable, shortages, isToPost } = answer;
  const locked = lockedFields(openCase);
  const isFixed = isTimeFixed(openCase);
  const notAsked = { text: '', isAvailable: undefined, shortages: [] };
  const caption = label('surgeryDateTimeAvail');
  const openDay = async () => {
    const day = await pickDay(caption, surgeryDate);
    if (day && day !== surgeryDate) change({ ...notAsked, surgeryDate: day });
  };
  const openTime = async () => {
    const time = await pickTime(caption, surgeryTime);
    if (time && time !== surgeryTime) change({ ...notAsked, surgeryTime: time });
  };
  const choice = (id: string, isPost: boolean): TemplateResult => html`<label class="row">
    <input id=${id} type="radio"
      ${markField({ group: 'availability', isOn: isToPost === isPost, onTap: () => change({ isToPost: isPost }) })} />
    ${label(id)}
  </label>`;
  return html`
    <p id="validationMsgAtp" class=${isAvailable ? 'validationMsgAvail' : 'validationMsgNA'}>${text}</p>
    ${shortages.length > 0 ? shortageGrid(shortages) : nothing}
    <p class="caption">${caption}</p>
    <div id="inputSurgeryDateTime" class=${borders(isAvailable)}>
      <button type="button" ?disabled=${locked.has('surgeryDate')} @click=${openDay}>${showDate(surgeryDate)}</button>
      <button type="button" ?disabled=${locked.has('surgeryTime')} @click=${openTime}>${showTime(surgeryTime)}</button>
    </div>
    ${choice('radioPostCase', true)} ${isFixed ? nothing : choice('radioFindSurgeryDateTime', false)}
  `;
}

async function showAnswer(openCase: OpenCase, answer: Answer): Promise<void> {
  const next = await popup<Answer>({
    id: 'availabilityModalContent',
    title: label('availabilityChk'),
    record: { ...answer },
    view: (record, change) => view(openCase, record, change),
    okId: 'btnNextAvailability',
    okText: 'btnNextAvailability',
    cancelId: 'btnCancelAvailability',
    unsaved: ({ surgeryDate, surgeryTime }) => {
      const { record } = openCase;
      const isMoved = surgeryDate !== record.surgeryDate || surgeryTime !== record.surgeryTime;
      return isMoved
        ? `${label('surgeryDateTimeAvail')}: ${showDate(surgeryDate)} ${showTime(surgeryTime)}`
        : undefined;
    },
  });
  if (!next) return;
  if (next.isToPost) {
    const { surgeryDate, surgeryTime } = next;
    moveSurgery(openCase, { surgeryDate, surgeryTime });
    await whileSaving(openCase, (isAwaited) => postCase(openCase, 'list', isAwaited));
    return;
  }
  const isSame = sameChoices(openCase);
  const found = await underOverlay(() => askForTime(openCase, next));
  if (found && isSame()) await showAnswer(openCase, found);
}

export async function checkAvailability(openCase: OpenCase): Promise<void> {
  const answer = await whileSaving(openCase, (isAwaited) => askForKits(openCase, isAwaited));
  const present = currentCase.get();
  if (answer && present) await showAnswer(present, answer);
}
