/**
 * The lists from which the user chooses on the pages of a case and in the case list. Lists that depend on the branch of
 * a case are read when the case is opened.
 */
import { appLanguage } from '../../core/appLanguage.ts';
import type { Id } from '../../core/id.ts';
import { label } from '../../core/labels.ts';
import { sortByKeyDesc } from '../../core/lists.ts';
import { log } from '../../core/log.ts';
import { caseCancelCodes } from '../../database/lists/caseCancelCodes.ts';
import { caseStatusCodes } from '../../database/lists/caseStatusCodes.ts';
import type { LabelledCode } from '../../database/lists/labelledCodes.ts';
import { salesReps } from '../../database/lists/salesReps.ts';
import { currentSession } from '../../database/session/currentSession.ts';

export interface Choice {
  readonly id: Id;
  readonly name: string;
}

/** Translates the name of a code. Without a label key, makes a key such as "lbl.checked_in" from the name. */
function codeChoice({ id, name, label_key }: LabelledCode): Choice {
  const hasKey = label_key && label_key !== 'undefined';
  const key = hasKey ? label_key : `lbl.${name.toLowerCase().replace(/[\s-]+/, '_')}`;
  return { id, name: label(key) || name };
}

const codeChoices = async (codes: Promise<LabelledCode[]>) => (await codes).map(codeChoice);

async function salesRepChoices(userId: Id): Promise<Choice[]> {
  const reps = await salesReps.selectSalesRepCaseCreate(userId);
  const choices = reps.map(({ salesRepID, salesRepName }) => ({ id: salesRepID, name: salesRepName }));
  return sortByKeyDesc(choices, 'name', appLanguage());
}

/**
 * Returns the choices for the case list: the cases of all representatives, of one representative, or those that the
 * user covers.
 */
function viewByChoices(reps: readonly Choice[], userId: Id): Choice[] {
  const isOwn = ({ id }: Choice) => Number(id) === Number(userId);
  return [
    { id: 'all', name: label('lbl_all_sales_reps') },
    ...reps.filter(isOwn),
    ...reps.filter((rep) => !isOwn(rep)),
    { id: 'scheduled', name: label('lbl_case_coverage_rep_scheduled_to_cover') },
  ];
}

/** These lists are read each time the home page opens. */
export const pickLists = {
  caseStatusCodes: [] as readonly Choice[],
  caseCancelCodes: [] as readonly Choice[],
  salesReps: [] as readonly Choice[],
  viewBy: [] as readonly Choice[],
};

/** `code` can be a text that contains the id of the status. */
export function caseStatusCodesByCode(code: Id | null): string {
  const number = /\d+/.exec(String(code))?.[0];
  return pickLists.caseStatusCodes.find(({ id }) => String(id) === number)?.name ?? '';
}

/** If a list cannot be read, the user sees an empty list. */
export async function loadListCaseView(): Promise<void> {
  const { userId } = currentSession.select();
  const orNone = (choices: Promise<Choice[]>) =>
    choices.catch((error: unknown): Choice[] => {
      log(error);
      return [];
    });
  const [statusCodes, cancelCodes, reps] = await Promise.all([
    orNone(codeChoices(caseStatusCodes.select(userId))),
    orNone(codeChoices(caseCancelCodes.select(userId))),
    orNone(salesRepChoices(userId)),
  ]);
  Object.assign(pickLists, {
    caseStatusCodes: statusCodes,
    caseCancelCodes: cancelCodes,
    salesReps: reps,
    viewBy: viewByChoices(reps, userId),
  });
}
