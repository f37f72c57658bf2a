/** What the server may have of the fields that were changed here, before a sending and after it. */
import { readPOFields } from '../../core/companyPOs.ts';
import { type KnownValues, sentAfterPosting } from '../../database/case/unsentFields.ts';
import { packItems } from './mergedNeeds.ts';
import type { StoredCase } from './uploadedCase.ts';

export interface KnownPlan {
  readonly before: KnownValues;
  /** While there is no answer. */
  readonly onItsWay: KnownValues;
  readonly accepted: KnownValues;
}

/** Of a case that is still to be posted nothing is known, and all of it is sent. */
export const nothingKnown: KnownPlan = { before: new Map(), onItsWay: new Map(), accepted: new Map() };

/**
 * The values are those of this device: a later change is judged by what its user had before him. `replaced`: see
 * `mergePlan`.
 */
export function knownPlan(
  stored: StoredCase,
  known: KnownValues,
  replaced: Readonly<Record<string, string>>,
): KnownPlan {
  const own: Readonly<Record<string, unknown>> = {
    ...stored,
    requestedItems: packItems(stored.requestedItems),
    ...readPOFields(String(stored.po ?? '')),
  };
  const before = [...known].filter(([field]) => !sentAfterPosting.includes(field));
  const textOf = (field: string) => String(own[field] ?? '');
  return {
    before: new Map(before),
    onItsWay: new Map(
      before.map(([field, [former = '', ...sent]]) => [
        field,
        [replaced[field] ?? former, ...sent, textOf(field)],
      ]),
    ),
    accepted: new Map(before.map(([field]) => [field, [textOf(field)]])),
  };
}
