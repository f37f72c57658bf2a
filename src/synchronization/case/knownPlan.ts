/** The values that the server may have in the fields that the user has changed: before, during and after an upload. */
import { readPOFields } from '../../core/companyPOs.ts';
import { type KnownValues, sentAfterPosting } from '../../database/case/unsentFields.ts';
import { packItems } from './mergedNeeds.ts';
import type { StoredCase } from './uploadedCase.ts';

export interface KnownPlan {
  readonly before: KnownValues;
  /** Valid until the server answers. */
  readonly onItsWay: KnownValues;
  readonly accepted: KnownValues;
}

/** For a case that was never sent as confirmed. All its fields are sent. */
export const nothingKnown: KnownPlan = { before: new Map(), onItsWay: new Map(), accepted: new Map() };

/**
 * Returns the values of this device, not the merged ones, because a later change is judged by what the user saw before
 * it. `replaced`: see `mergePlan`.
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
