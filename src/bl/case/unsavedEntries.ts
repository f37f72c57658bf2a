/**
 * What a user enters in a case is written to the encrypted database as he enters it. It goes when he saves the case, in the
 * transaction that stores it, or drops it on purpose, and until then it is in the case whenever he opens it. What he
 * records of the used units stands in tables of its own; see `heldUsage`.
 */
import { changeCompanyPO, readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import { label } from '../../core/labels.ts';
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
  markCaseAsNotSaved,
  type OpenCase,
  type Surroundings,
  surroundingsOf,
  type ViewGroup,
} from './openCase.ts';

/** An update of the app may come between the writing and the reading. */
export interface Entries
  extends Pick<
    OpenCase,
    'record' | 'original' | 'openedFrom' | 'isConfirmed' | 'assignedProdSystems' | 'needsOrigin'
  > {
  readonly groups: readonly ViewGroup[];
  readonly surroundings: Omit<Surroundings, 'settings'>;
}

/** Writes what is unsaved in the case as it is now, or takes away what was written before. */
export function entriesSteps(openCase: OpenCase): Steps {
  const { userId, id, record, original, openedFrom, isConfirmed, assignedProdSystems, needsOrigin } =
    openCase;
  if (!hasUnsavedEntries(openCase)) return caseEntries.steps.remove(userId, id);
  const { settings, ...surroundings } = surroundingsOf(openCase);
  const entries: Entries = {
    ...{ record, original, openedFrom, isConfirmed, assignedProdSystems, needsOrigin, surroundings },
    groups: [...openCase.unsavedGroups],
  };
  return caseEntries.steps.save(userId, id, JSON.stringify(entries));
}

const waiting = new Set<OpenCase>();

/** Whatever is entered before the database has time for it is written at once. */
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
 * The case as it is by now, but where its user has changed something as `from` has it: his entries, or what stood there
 * before them. Of several POs, and of what tells the patient, he may have entered one, and somebody else another.
 */
function layChanges({ record, original }: Entries, present: CaseRecord, from: CaseRecord): CaseRecord {
  const lay = <Part extends object>(read: (one: CaseRecord) => Part): Part => {
    const [now, before, there, changed] = [read(record), read(original), read(present), read(from)];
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

/** What belongs to the hospital and the procedure that the user had chosen. */
export async function readSurroundings({ surroundings }: Entries): Promise<Surroundings> {
  return { ...surroundings, settings: await branchSettings(surroundings.branch.id) };
}

export function readEntries(stored: string): Entries {
  const entries: Entries = JSON.parse(stored);
  if (!entries.record || !entries.original) throw new Error('The entries of a case cannot be read.');
  return entries;
}

/** Keys of the fields' names; what follows from others has none. */
const fieldNames: Readonly<Record<keyof CaseRecord, string>> = {
  caseStatusID: 'lbl_case_status',
  caseCanceledCode: '',
  survey: '',
  surgeryDate: 'lbl_surgery_date',
  surgeryTime: 'lbl_surgery_time',
  salesRep: 'lbl_sales_rep',
  coverageRep: 'lbl_coverage_representative',
  hospital: 'lbl_case_hospital',
  physician: 'lbl_case_physician',
  procedure: 'lbl_case_procedure',
  productSystems: 'lbl_product_sys_category',
  requestedItems: 'a_cart_requested_inventory_items',
  preference: 'a_selected_prefer_name',
  createPreference: 'lbl_create_pref',
  newPreferenceName: '',
  caseIdentifier: 'lbl_case_identifier',
  isRevisionSurgery: 'lbl_revision_surgery',
  manufRevised: 'lbl_manuf_revised',
  manufacturerCaseId: 'lbl_manuf_case_id',
  po: 'lbl_po',
  notes: 'a_notes',
  freight: 'lbl_freight',
  totalPrice: '',
  loanerBankRequest: 'lbl_LB_Product_Systems',
  shippingInstructions: 'lbl_local_product_systems',
};

function textOf(field: keyof CaseRecord, record: CaseRecord): string {
  if (field === 'po') {
    const orders = readCompanyPOs(record.po).map(({ po }) => po);
    return orders.length > 0 ? orders.filter(Boolean).join(', ') : readSinglePO(record.po);
  }
  const value: unknown = record[field];
  if (typeof value === 'string') return value;
  return value && typeof value === 'object' && 'name' in value ? String(value.name) : '';
}

/** What its user has entered, for him to read. Nothing of what cannot be read. */
export function nameEntries(stored: string): string[] {
  try {
    const { record, original } = readEntries(stored);
    return (Object.keys(fieldNames) as (keyof CaseRecord)[]).flatMap((field) => {
      const name = fieldNames[field];
      if (!name || !isOther(record[field], original[field])) return [];
      return [label(name), textOf(field, record)].filter(Boolean).join(' ');
    });
  } catch {
    return [];
  }
}

/** For a case that has just been read, and is not open yet. */
export async function layEntries(present: OpenCase): Promise<void> {
  const stored = await caseEntries.select(present.userId, present.id);
  if (stored === undefined) return;
  try {
    await lay(readEntries(stored), present);
  } catch (error) {
    log(error);
    const text = message('msgEntriesDropped', nameCase(present.id));
    void onScreen.notice.raise(new NumberedError(undefined, text));
  }
}

async function lay(entries: Entries, present: OpenCase): Promise<void> {
  const { record, original, openedFrom, isConfirmed, needsOrigin, groups } = entries;
  const hasChanged = (...names: readonly (keyof CaseRecord)[]) =>
    names.some((name) => isOther(record[name], original[name]));
  Object.assign(present, {
    openedFrom,
    isConfirmed,
    needsOrigin,
    ...(hasChanged('hospital', 'procedure') && (await readSurroundings(entries))),
  } satisfies Partial<OpenCase>);
  if (isOther(record, original)) {
    const entered = layChanges(entries, present.record, record);
    // By what stood there before, a save tells his changes from what somebody else has planned meanwhile.
    present.original = layChanges(entries, present.record, original);
    if (hasChanged('productSystems')) present.assignedProdSystems = entries.assignedProdSystems;
    changeCase(present, entered, ...groups);
  }
  if (!isConfirmed) markCaseAsNotSaved(present);
}
