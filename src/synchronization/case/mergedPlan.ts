/** Merges the plan of a case that was changed both on this device and on the server. Reads and stores nothing. */
import type { Claim } from '../../core/claims.ts';
import { fieldOfPO, readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import { packDate, showDate, showTime, unpackDate } from '../../core/dates.ts';
import { label } from '../../core/labels.ts';
import { asInReply } from '../../core/requests.ts';
import { type FullCaseValues, storedStatus } from '../../database/case/caseDetailFull.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import { packShipping, type ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import type { KnownValues } from '../../database/case/unsentFields.ts';
import { mergeNeeds, needsQuestions, packItems } from './mergedNeeds.ts';
import { columnsOf, type NamedCase, planFields } from './planFields.ts';
import { type Locked, type NotTaken, type Question, settle } from './settledPlan.ts';
import type { StoredCase } from './uploadedCase.ts';

/** `shippingWords`: the shipping instructions as text for the user. */
type WordedCase = NamedCase & { readonly shippingWords: string };

interface PlanSides {
  readonly own: StoredCase & WordedCase;
  readonly present: FullCaseValues &
    WordedCase & {
      readonly requestedItems: readonly RequestedItem[];
      readonly shippingInstructions: ShippingInstructions | undefined;
    };
  readonly isUnsent: (field: string) => boolean;
  readonly known: KnownValues;
  readonly locked: Locked;
}

interface MergedPlan {
  /** True if the field is sent with the value of this device. */
  readonly isOwn: (field: string) => boolean;
  /** Columns whose merged value can come from both versions, for example the user's date with the server's time. */
  readonly columns: CaseColumns;
  readonly requestedItems: readonly RequestedItem[];
  readonly notTaken: readonly NotTaken[];
  readonly notices: readonly string[];
  /** For each field, the server's value that this upload replaces. */
  readonly replaced: Readonly<Record<string, string>>;
}

type Read = (value: unknown) => string;

function claim({ known }: PlanSides, field: string, own: unknown, present: unknown, read: Read): Claim {
  return { own: read(own), known: (known.get(field) ?? []).map(read), present: read(present) };
}

const freeTextColumns: readonly string[] = ['patient', 'manufacturerCaseNamedValue'];

/**
 * Prepares the values of a column for a comparison. "0", "U" and "null" mean "not chosen" and become an empty text,
 * except in columns with free text.
 */
const readColumn =
  (column: string): Read =>
  (value) => {
    const text = asInReply(String(value ?? ''));
    return !freeTextColumns.includes(column) && ['0', 'U', 'null'].includes(text) ? '' : text;
  };

function columnQuestions(sides: PlanSides): Question[] {
  const own: NamedCase = sides.own;
  const present: NamedCase = {
    ...sides.present,
    caseStatusID: storedStatus(sides.present),
    // If the surgery is no revision any more, ignore the revised product, which the server still stores.
    ...(sides.present.isRevisionSurgery !== 1 && { manufacturerRevisionId: null }),
  };
  return planFields.flatMap(([field, { name, columns, describe }]) =>
    columns.filter(sides.isUnsent).map((column) => ({
      key: column,
      field,
      name: label(name),
      shown: String(describe(present) ?? ''),
      entered: String(describe(own) ?? ''),
      ...claim(sides, column, own[column], present[column], readColumn(column)),
    })),
  );
}

const part =
  (format: string): Read =>
  (time) =>
    unpackDate(String(time ?? ''))?.format(format) ?? '';

/** Compares the day and the time of the surgery separately, although one column contains both. */
function timeQuestions(sides: PlanSides): Question[] {
  if (!sides.isUnsent('procDateTime')) return [];
  const claimPart = (format: string) =>
    claim(sides, 'procDateTime', sides.own.procDateTime, sides.present.procDateTime, part(format));
  const [day, hour] = [claimPart('YYYY-MM-DD'), claimPart('HH:mm')];
  return [
    {
      key: 'day',
      field: 'surgeryDate',
      name: label('lbl_surgery_date'),
      shown: showDate(day.present),
      entered: showDate(day.own),
      ...day,
    },
    {
      key: 'hour',
      field: 'surgeryTime',
      name: label('lbl_surgery_time'),
      shown: showTime(hour.present),
      entered: showTime(hour.own),
      ...hour,
    },
  ];
}

function mergeTimes({ own, present }: PlanSides, isOwn: (key: string) => boolean): string {
  const read = (key: string, format: string) => part(format)((isOwn(key) ? own : present).procDateTime);
  return packDate(`${read('day', 'YYYY-MM-DD')} ${read('hour', 'HH:mm')}`);
}

const readPO: Read = (po) => readSinglePO(String(po ?? '')).replace(/^null$/, '');

/** Compares the POs that exist in both versions of the case. `mergePOs` handles the other POs. */
function orderQuestions(sides: PlanSides): Question[] {
  const [own, present] = [String(sides.own.po ?? ''), String(sides.present.po ?? '')];
  const places = new Map(readCompanyPOs(present).map(({ companyId, po }) => [companyId, po]));
  const ofCompanies = readCompanyPOs(own);
  const orders =
    ofCompanies.length + places.size === 0
      ? [{ key: 'po', po: own, there: present }]
      : ofCompanies.flatMap(({ companyId, po }) => {
          const there = places.get(companyId);
          return there === undefined ? [] : { key: fieldOfPO(companyId), po, there };
        });
  return orders
    .filter(({ key }) => sides.isUnsent(key))
    .map(({ key, po, there }) => ({
      key,
      field: 'po',
      name: label('lbl_po'),
      shown: readPO(there),
      entered: readPO(po),
      ...claim(sides, key, po, there, readPO),
    }));
}

/** Compares the shipping instructions as a whole, because their address, method and date belong together. */
function shippingQuestions(sides: PlanSides): Question[] {
  const key = 'shippingInstructions';
  if (!sides.isUnsent(key)) return [];
  const [own, present] = [sides.own, sides.present].map((side) => packShipping(side[key]));
  return [
    {
      key,
      field: 'productSystems',
      name: label('lbl_local_product_systems'),
      shown: sides.present.shippingWords,
      entered: sides.own.shippingWords,
      ...claim(sides, key, own, present, String),
    },
  ];
}

export function mergePlan(sides: PlanSides): MergedPlan {
  const { own, present, isUnsent, known, locked } = sides;
  const questions = [
    ...columnQuestions(sides),
    ...timeQuestions(sides),
    ...orderQuestions(sides),
    ...shippingQuestions(sides),
  ];

  const procedure = questions.find(({ key }) => key === 'procTypeID');
  const isOtherProcedure =
    procedure !== undefined &&
    procedure.own !== procedure.present &&
    !procedure.known.every((value) => value === procedure.own);
  // Product systems and items are chosen for one procedure. So after a change of the procedure, do not merge them: use
  // only the user's if the user's procedure is sent, and otherwise only the server's.
  const needs = isOtherProcedure ? [] : needsQuestions(own, present, isUnsent, known);
  const settled = settle([...questions, ...needs], locked);
  const isOwnNeed = isOtherProcedure ? () => settled.isOwn('procTypeID') : settled.isOwn;

  const changed = new Set(
    [...questions, ...needs]
      .filter(({ own: value, known: all }) => all.some((one) => one !== value))
      .map(({ key }) => key),
  );
  const isKept = (key: string) => !changed.has(key);
  const replacedNeeds = mergeNeeds(own, present, isOtherProcedure ? () => false : isKept);

  const asked = new Set(questions.map(({ key }) => key));
  const groups = planFields.map(
    ([, field]) => [columnsOf(field) as readonly string[], field.columns] as const,
  );
  const { requestedItems, ...systems } = mergeNeeds(own, present, isOwnNeed);
  return {
    isOwn(field) {
      const [, columns] = groups.find(([all]) => all.includes(field)) ?? [];
      if (columns) return columns.some(settled.isOwn);
      return asked.has(field) ? settled.isOwn(field) : isUnsent(field);
    },
    columns: {
      ...systems,
      ...(isUnsent('procDateTime') && { procDateTime: mergeTimes(sides, settled.isOwn) }),
    },
    requestedItems,
    notTaken: settled.notTaken,
    notices: settled.notices,
    replaced: {
      ...Object.fromEntries(questions.map((one) => [one.key, isKept(one.key) ? one.own : one.present])),
      procDateTime: mergeTimes(sides, isKept),
      assignedProdSystems: replacedNeeds.assignedProdSystems,
      requestedItems: packItems(replacedNeeds.requestedItems),
    },
  };
}
