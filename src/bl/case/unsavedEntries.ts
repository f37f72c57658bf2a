/**
 * Immediately stores everything that the user enters on the pages of a case. The entries are kept in the encrypted
 * database, and deleted when the user saves the case or leaves it without saving. Until then, they are added to the
 * case whenever it is opened. For used units, see `database/usage/usage.ts`.
 */
import { changeCompanyPO, readCompanyPOs } from '../../core/companyPOs.ts';
import { log } from '../../core/log.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { caseEntries } from '../../database/case/caseEntries.ts';
import { executeTransaction } from '../../database/commands.ts';
import { requireOpen } from '../../database/customerDatabase.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { onScreen } from '../onScreen.ts';
import { branchSettings } from '../settings/appSettings.ts';
import { nameCase } from './nameCase.ts';
import {
  type CaseRecord,
  changeCase,
  currentCase,
  hasUnsavedEntries,
  type OpenCase,
  surroundingsOf,
  type ViewGroup,
} from './openCase.ts';

/**
 * The open case, without the values that are read again when the case is opened. Entries that an older version of the
 * app has stored can lack newer fields.
 */
export interface Entries
  extends Omit<OpenCase, 'settings' | 'permissions' | 'unsavedGroups' | 'signedUnsaved' | 'usageChoices'> {
  readonly groups: readonly ViewGroup[];
}

/** If the case has no unsaved entries, deletes the stored entries. */
export function entriesSteps(openCase: OpenCase): Steps {
  const { userId, id } = openCase;
  if (!hasUnsavedEntries(openCase)) return caseEntries.steps.remove(userId, id);
  const { settings, permissions, unsavedGroups, signedUnsaved, usageChoices, ...entered } = openCase;
  const entries: Entries = { ...entered, groups: [...unsavedGroups] };
  return caseEntries.steps.save(userId, id, JSON.stringify(entries));
}

const waiting = new Set<OpenCase>();

/**
 * Stores the entries as soon as the database is free. Entries that the user makes until then are stored at the same
 * time.
 */
async function keep(openCase: OpenCase): Promise<void> {
  if (waiting.has(openCase)) return;
  waiting.add(openCase);
  const { customer } = currentSession.select();
  await executeTransaction('customer', () => {
    waiting.delete(openCase);
    requireOpen(customer);
    return entriesSteps(openCase);
  });
}

onScreen.caseChanged.listen(() => {
  const openCase = currentCase.get();
  if (openCase) keep(openCase).catch(log);
});

const isOther = (one: unknown, other: unknown) => JSON.stringify(one) !== JSON.stringify(other);

const ordersOf = ({ po }: CaseRecord) =>
  Object.fromEntries(readCompanyPOs(po).map((order) => [order.companyId, order.po]));

/**
 * Returns `present`, but with the values of `source` in the fields that the user has changed. `source` is
 * `entries.record` for the user's entries, or `entries.original` for the former values. Each PO and each part of the
 * patient's data is compared separately, because somebody else may have changed another part.
 */
function layChanges({ record, original }: Entries, present: CaseRecord, source: CaseRecord): CaseRecord {
  const lay = <Part extends object>(read: (one: CaseRecord) => Part): Part => {
    const [now, before, there, changed] = [read(record), read(original), read(present), read(source)];
    const names = Object.keys({ ...there, ...now }) as (keyof Part)[];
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

/** Returns undefined if the stored entries cannot be read. */
export function readEntries(stored: string): Entries | undefined {
  try {
    const entries: Entries = JSON.parse(stored);
    return entries.record && entries.original ? entries : undefined;
  } catch {
    return undefined;
  }
}

/** The groups of pages whose changes are stored in the tables of the usage. */
const ofUsage: readonly ViewGroup[] = ['usages', 'deletedUsages', 'updatePrices'];

/** Adds the stored entries to a case that was read from the tables, but is not open yet. */
export async function layEntries(present: OpenCase): Promise<void> {
  const stored = await caseEntries.select(present.userId, present.id);
  if (stored === undefined) return;
  const entries = readEntries(stored);
  if (entries) return lay(entries, present);
  const text = message('msgEntriesDropped', nameCase(present.id));
  void onScreen.notice.raise(new NumberedError(undefined, text));
}

async function lay(entries: Entries, present: OpenCase): Promise<void> {
  const { record, original, openedFrom, isConfirmed, needsOrigin, groups } = entries;
  const hasChanged = (...names: readonly (keyof CaseRecord)[]) =>
    names.some((name) => isOther(record[name], original[name]));
  Object.assign(present, {
    openedFrom,
    isConfirmed,
    needsOrigin,
    // These values depend on the hospital and the procedure.
    ...(hasChanged('hospital', 'procedure') &&
      surroundingsOf({ ...entries, settings: await branchSettings(entries.branch.id) })),
  } satisfies Partial<OpenCase>);
  if (isOther(record, original)) {
    const entered = layChanges(entries, present.record, record);
    // Keep the former values of the changed fields. With these values, the upload detects changes by somebody else.
    present.original = layChanges(entries, present.record, original);
    if (hasChanged('productSystems')) present.assignedProdSystems = entries.assignedProdSystems;
    changeCase(present, entered, ...groups.filter((group) => !ofUsage.includes(group)));
  }
  // A kit check does not send the note. So if the case is downloaded afterwards, only the entries contain the note.
  if (!isConfirmed) changeCase(present, { notes: record.notes });
}
