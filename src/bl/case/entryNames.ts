/** Describes what the user has entered in a case, for messages that are shown outside of the case. */
import { readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import { showDate, showTime } from '../../core/dates.ts';
import { label } from '../../core/labels.ts';
import { planFields } from '../../synchronization/case/planFields.ts';
import type { CaseRecord, OpenCase } from './openCase.ts';
import { packRecord } from './recordFields.ts';

const readPO = ({ po }: CaseRecord): string => {
  const orders = readCompanyPOs(po);
  return orders.length > 0 ? orders.flatMap((order) => order.po || []).join(', ') : readSinglePO(po);
};

export const systemWords = ({ productSystems }: CaseRecord): readonly string[] =>
  productSystems.map(({ name, quantity }) => `${name} \u00D7${quantity}`);

export const itemWords = ({ requestedItems }: CaseRecord): readonly string[] =>
  requestedItems.map(({ catNum, qty }) => `${catNum} \u00D7${qty}`);

/** The label keys and values of the fields that `planFields` does not contain. */
const others: readonly (readonly [name: string, describe: (record: CaseRecord) => string])[] = [
  ['lbl_surgery_date', ({ surgeryDate }) => surgeryDate && showDate(surgeryDate)],
  ['lbl_surgery_time', ({ surgeryTime }) => surgeryTime && showTime(surgeryTime)],
  ['lbl_product_sys_category', (record) => systemWords(record).join(', ')],
  ['a_cart_requested_inventory_items', (record) => itemWords(record).join(', ')],
  ['lbl_po', readPO],
  ['a_notes', ({ notes }) => notes],
];

export function nameEntries({ record, original }: Pick<OpenCase, 'record' | 'original'>): string[] {
  const pack = (one: CaseRecord) => ({ ...packRecord(one), coverageRepName: one.coverageRep.name });
  const [now, before] = [pack(record), pack(original)];
  const fields = [
    ...planFields.map(([, { name, describe }]) => [name, describe(now), describe(before)]),
    ...others.map(([name, describe]) => [name, describe(record), describe(original)]),
  ];
  return fields.flatMap(([name, entered, former]) =>
    entered === former ? [] : `${label(String(name))}: ${entered ?? ''}`,
  );
}
