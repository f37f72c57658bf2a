/**
 * Finds the fields that the user has changed since the case was opened or last stored. Only the changed fields are
 * stored and sent.
 */
import { readPOFields } from '../../core/companyPOs.ts';
import type { CaseColumns } from '../../database/case/caseRecords.ts';
import { packShipping } from '../../database/case/caseShippingInstructions.ts';
import type { SqlValue } from '../../database/commands.ts';
import { packItems } from '../../synchronization/case/mergedNeeds.ts';
import { columnsOf, planFields } from '../../synchronization/case/planFields.ts';
import type { CaseRecord, OpenCase } from './openCase.ts';
import { packRecord } from './recordFields.ts';

const systemColumns = ['assignedProdSystems', 'productSystems'] as const;

/**
 * If one column of a group has changed, the whole group is sent, for example the id and the name of the hospital. The
 * procedure and its product systems are separate groups. Otherwise a new product system would also send the old
 * procedure, and undo somebody else's change of the procedure.
 */
const together: readonly (readonly (keyof CaseColumns)[])[] = [
  ...planFields.map(([, field]) => columnsOf(field)),
  systemColumns,
];

/** The fields that have tables of their own. */
const ownTables = ['requestedItems', 'shippingInstructions'] as const;

/** Returns the fields of the companies whose POs have changed, such as "po||9". */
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

/** Returns the values before the user's changes. With these values, the upload detects changes by somebody else. */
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
