/**
 * What a user leaves behind who is signed out while he works on a case. As long as the app is open he finds the case again
 * as it was, unless somebody else has signed in first: then all that stood in its fields is dropped, and he is told. What
 * he has removed and changed of the used units waits on the device (`heldUsage`), also when the app was closed.
 */
import { changeCompanyPO, readCompanyPOs } from '../../core/companyPOs.ts';
import { selectDateTimeFormats } from '../../core/dates.ts';
import { isSameId } from '../../core/id.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession, type Session } from '../../database/session/currentSession.ts';
import { heldUsage } from '../../database/usage/heldUsage.ts';
import { nameUnit } from '../../synchronization/usage/nameUnits.ts';
import { onScreen } from '../onScreen.ts';
import { downloadCase } from './downloadCase.ts';
import { leftCases } from './leftCases.ts';
import { nameCase } from './nameCase.ts';
import {
  type CaseRecord,
  changeCase,
  currentCase,
  hasUnsavedEntries,
  markCaseAsNotSaved,
  type OpenCase,
  surroundingsOf,
} from './openCase.ts';
import { openStoredCase, readCase } from './openStoredCase.ts';

const isOther = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other);

const ordersOf = ({ po }: CaseRecord) =>
  Object.fromEntries(readCompanyPOs(po).map((order) => [order.companyId, order.po]));

/**
 * The case as it is by now, but where its user has changed something as `from` has it: his entries, or what stood there
 * before them. Of several POs, and of what tells the patient, he may have entered one, and somebody else another.
 */
function layChanges({ record, original }: OpenCase, present: CaseRecord, from: CaseRecord): CaseRecord {
  const lay = <Part extends object>(read: (one: CaseRecord) => Part): Part => {
    const [now, before, there, changed] = [read(record), read(original), read(present), read(from)];
    const names = Object.keys(now) as (keyof Part)[];
    return Object.fromEntries(
      names.map((name) => [name, (isOther(now[name], before[name]) ? changed : there)[name]]),
    ) as Part;
  };
  const orders = record.po === original.po ? [] : Object.entries(lay(ordersOf));
  return {
    ...lay((one) => one),
    caseIdentifier: lay((one) => one.caseIdentifier),
    ...(orders.length > 0 && {
      po: orders.reduce((packed, [companyId, po]) => changeCompanyPO(packed, companyId, po), present.po),
    }),
  };
}

/**
 * Opens the case as the device has it by now, with the user's entries over it. Nothing while he has gone on elsewhere: the
 * case that he has open there stays.
 */
async function reopen(left: OpenCase, isStillHere: () => boolean): Promise<boolean | undefined> {
  if (left.id === 0) {
    currentCase.set(left);
    selectDateTimeFormats(left.settings.isoDateTimeFormat);
    return true;
  }
  // A sync takes away what the user's list does not ask for.
  const storedId = (await readCase(left.id)) ? left.id : await downloadCase(left.id);
  if (!isStillHere()) return undefined;
  const present = await openStoredCase(storedId);
  if (!present) return false;
  const { openedFrom, isConfirmed, signersOfUnsaved, needsOrigin, record, original } = left;
  const hasChanged = (...names: readonly (keyof CaseRecord)[]) =>
    names.some((name) => isOther(record[name], original[name]));
  Object.assign(present, {
    openedFrom,
    isConfirmed,
    signersOfUnsaved,
    needsOrigin,
    // They go with the hospital and the procedure.
    ...(hasChanged('hospital', 'procedure') && surroundingsOf(left)),
  } satisfies Partial<OpenCase>);
  if (record !== original) {
    const entered = layChanges(left, present.record, record);
    // By what stood there before, a save tells his changes from what somebody else has planned meanwhile.
    present.original = layChanges(left, present.record, original);
    if (hasChanged('productSystems')) present.assignedProdSystems = left.assignedProdSystems;
    changeCase(present, entered, ...left.unsavedGroups);
  }
  if (!isConfirmed) markCaseAsNotSaved(present);
  return true;
}

function tell(key: string, text: string): void {
  void onScreen.notice.raise(new NumberedError(undefined, message(key, text)));
}

let hasSignedIn = false;

export const interruptedVisit = {
  /**
   * Called before the case is closed, when nobody is signed in any more. `unsaved` names what stood on its pages, or
   * those of a report, and goes with them.
   */
  leave(unsaved: readonly string[] = []): void {
    const openCase = currentCase.get();
    if (unsaved.length === 0 && !(openCase && hasUnsavedEntries(openCase))) return;
    const { customer, userId } = currentSession.select();
    leftCases.add({ customer, userId, caseId: openCase?.id, openCase, unsaved });
  },

  /** Before anything is sent for the user who has signed in. */
  async signIn({ customer, userId }: Session): Promise<void> {
    leftCases.dropOthers(customer, userId);
    for (const caseId of await heldUsage.selectLeft(userId)) await heldUsage.hold(customer, userId, caseId);
    hasSignedIn = true;
  },

  /** Nothing else may be opened before it. */
  hasCase(): boolean {
    const { customer, userId } = currentSession.select();
    return hasSignedIn && leftCases.find(customer, userId)?.openCase !== undefined;
  },

  /** Once after each sign-in. True when the user's case is open again. */
  async resume(isStillHere: () => boolean): Promise<boolean> {
    if (!hasSignedIn) return false;
    hasSignedIn = false;
    const { customer, userId } = currentSession.select();
    const left = leftCases.find(customer, userId);
    const isOpen =
      left?.openCase !== undefined &&
      (await reopen(left.openCase, isStillHere).catch((error) => {
        log(error);
        return false;
      }));
    if (isOpen === undefined) {
      // He finds it when he is at home again.
      hasSignedIn = true;
      return false;
    }
    leftCases.remove(customer, userId);
    if (left) {
      const { caseId, unsaved } = left;
      const name = caseId === undefined ? '' : nameCase(caseId);
      const dropped = unsaved.map((entry) => [name, entry].filter(Boolean).join(': '));
      if (name && !isOpen) dropped.unshift(name);
      if (dropped.length > 0) tell('msgEntriesDropped', dropped.join('\n'));
    }
    const held = (await heldUsage.selectAll(userId)).filter(
      ({ caseId }) => !isSameId(caseId, currentCase.get()?.id ?? ''),
    );
    const caseIds = new Set(held.map(({ caseId }) => caseId));
    const lines = [...caseIds].map((id) => {
      const units = held.filter(({ caseId }) => caseId === id);
      return `${nameCase(id)}: ${units.map(nameUnit).join('; ')}`;
    });
    if (lines.length > 0) tell('msgUsageHeld', lines.join('\n'));
    return isOpen;
  },
};
