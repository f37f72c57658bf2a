/** Which fields of a case its user has changed since it was opened, or last stored. Only these are stored and sent. */
import { readPOFields } from '../../core/companyPOs.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import { packShipping } from '../../database/case/caseShippingInstructions.ts';
import type { SqlValue } from '../../database/commands.ts';
import { packItems } from '../../synchronization/case/mergedNeeds.ts';
import { columnsOf, planFields } from '../../synchronization/case/planFields.ts';
import type { CaseRecord, OpenCase } from './openCase.ts';
import { packRecord } from './recordFields.ts';

const systemColumns = ['assignedProdSystems', 'productSystems'] as const;

/** Columns that go together. Not so a procedure with its systems: one more of these does not bring back the former one. */
const together: readonly (readonly (keyof CaseColumns)[])[] = [
  ...planFields.map(([, field]) => columnsOf(field)),
  systemColumns,
];

/** What stands in tables of its own, by the names of their fields. */
const ownTables = ['requestedItems', 'shippingInstructions'] as const;

/** The companies whose POs are others now; with one PO for the case there are none. */
function changedCompanies({ po }: CaseRecord, original: CaseRecord): string[] {
  const [now, before] = [readPOFields(po), readPOFields(original.po)];
  return Object.keys(now).filter((field) => now[field] !== before[field]);
}

export function changedFields({
  record,
  original,
}: Pick<OpenCase, 'record' | 'original'>): ReadonlySet<string> {
  const [now, before] = [packRecord(record), packRecord(original)];
  const columns = Object.keys(now).filter((name) => {
    const column = name as keyof CaseColumns;
    return column !== 'notes' && String(now[column] ?? '') !== String(before[column] ?? '');
  });
  const isOther = (field: keyof CaseRecord) =>
    JSON.stringify(record[field]) !== JSON.stringify(original[field]);
  return new Set([
    ...columns,
    ...together.filter((group) => group.some((column) => columns.includes(column))).flat(),
    ...ownTables.filter(isOther),
    ...changedCompanies(record, original),
  ]);
}

/** What stood in these fields before, by which a change is told from what somebody else has planned meanwhile. */
export function formerValues({
  original,
  assignedProdSystems,
}: Pick<OpenCase, 'original' | 'assignedProdSystems'>): Readonly<Record<string, SqlValue | undefined>> {
  return {
    ...packRecord(original),
    assignedProdSystems,
    requestedItems: packItems(original.requestedItems),
    shippingInstructions: packShipping(original.shippingInstructions),
    ...readPOFields(original.po),
  };
}
