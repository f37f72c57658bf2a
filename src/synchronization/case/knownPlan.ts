/**
 * For each field that the user has changed, lists the values that this device expects on the server. If the server has
 * any other value, somebody else has changed the field, too.
 */
import { readPOFields } from '../../core/companyPOs.ts';
import { type KnownValues, sentAfterPosting } from '../../database/case/unsentFields.ts';
import { packItems } from './mergedNeeds.ts';
import type { StoredCase } from './uploadedCase.ts';

export interface KnownPlan {
  readonly before: KnownValues;
  /** The expected values while the upload is unanswered: the old values and the values that were just sent. */
  readonly onItsWay: KnownValues;
  readonly accepted: KnownValues;
}

/** Used for a case that was never posted: all its fields are sent, whatever values the server has. */
export const nothingKnown: KnownPlan = { before: new Map(), onItsWay: new Map(), accepted: new Map() };

/**
 * Uses the values of this device instead of the merged values, because the user's next change is compared with the
 * values that this device shows.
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
