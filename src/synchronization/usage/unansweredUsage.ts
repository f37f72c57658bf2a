/**
 * Finds out which units have arrived if an upload got no answer. A line on the server with the same item and lot can be
 * the unit itself, or an equal unit of another user. Two rules help to decide:
 *
 * - If an upload has arrived, the server has all its units.
 * - The server refuses an upload if another user has changed the usage meanwhile. So if an upload has arrived, its
 *   lines are older than the new lines of other users.
 */
import { itemOf, numberOf } from '../../database/usage/alikeUnits.ts';
import { isUnanswered } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { findLines } from './unitLines.ts';

/** Returns the units of each upload, the earliest upload first. */
function groupByUpload(units: readonly UsageRow[]): UsageRow[][] {
  const groups = new Map(units.map(({ sending }) => [sending, [] as UsageRow[]]));
  for (const unit of units) groups.get(unit.sending)?.push(unit);
  return [...groups].sort(([one], [other]) => one - other).map(([, group]) => group);
}

/**
 * Returns in `found` the unanswered units that have arrived, with their lines on the server. Returns in `doubtful` the
 * units that may have arrived: the server has a similar line, but another user may have recorded that line.
 *
 * - `removed`: the units that the user has removed. A line is assigned to a removed unit only if no equal unit in
 *   `present` needs the line.
 * - `accepted`: units that the server has accepted before, with their lines.
 * - `isOvertaken`: true if the last change on the server came from somebody else. False if this change may be an
 *   unanswered upload of this device. Undefined if this is not known, because the user has signed in again.
 */
export function findUnanswered(
  lines: readonly DownloadedUsage[],
  present: readonly UsageRow[],
  removed: readonly UsageRow[],
  accepted: ReadonlyMap<UsageRow, DownloadedUsage>,
  isOvertaken: boolean | undefined,
) {
  const units = [...present, ...removed];
  const unanswered = units.filter(isUnanswered);
  const acceptedIds = [...accepted.values()].map(({ id }) => id);
  const old = new Set([...acceptedIds, ...units.map(({ usageItemId }) => usageItemId)].map(Number));
  const newLines = lines
    .filter(({ id }) => !old.has(Number(id)))
    .sort((one, other) => Number(one.id) - Number(other.id));
  const similar = findLines(newLines, [], unanswered);
  const similarLines = new Set(similar.values());
  const firstOther = newLines.findIndex((line) => !similarLines.has(line));
  const oldest = new Set(firstOther < 0 ? newLines : newLines.slice(0, firstOther));
  const isThere = (unit: UsageRow) => {
    const line = similar.get(unit);
    return line !== undefined && oldest.has(line);
  };

  const others = new Set(newLines.filter((line) => !similarLines.has(line)).map(numberOf));
  /** True if the server has a new line with the same catalog number and another lot. */
  const mayBeCorrected = (unit: UsageRow) => !similar.has(unit) && others.has(numberOf(unit));

  const found = new Set<UsageRow>();
  const doubtful: UsageRow[] = [];
  // True if another user may have recorded lines that are equal to units of this device.
  const mayBeOfOthers = isOvertaken && firstOther < 0;
  const isOtherUserAtWork = isOvertaken !== false || firstOther >= 0;
  let hasArrived = true;
  for (const group of groupByUpload(unanswered)) {
    const arrived = group.filter(isThere);
    // If the server has several different items of this upload, the upload has probably arrived. Another user would
    // hardly record all of them by chance.
    const isProof = new Set(arrived.map(itemOf)).size !== 1;
    // Do not count removed units as missing: perhaps only a later upload without these units has arrived.
    const missing = group.filter((unit) => !isThere(unit) && !removed.includes(unit));
    // Each upload contains the whole usage. So if units of an earlier upload are missing, the later uploads have not
    // arrived either. But if only a few units are missing, another user may have deleted them.
    hasArrived &&= missing.length === 0 || (isProof && arrived.length > missing.length);
    hasArrived &&= isProof || !mayBeOfOthers;
    if (hasArrived) for (const unit of arrived) found.add(unit);
    // If another user may have changed the usage too, several different items are no certain proof: both users may have
    // recorded the same kit.
    const isCertain = hasArrived && isProof && missing.length === 0 && !isOtherUserAtWork;
    // A line with the same RFID tag is certainly the same physical item. But if the user has removed the unit, another
    // user may have recorded this item again.
    const isInDoubt = (unit: UsageRow) => similar.has(unit) && (!unit.rfid || removed.includes(unit));
    if (!isCertain) doubtful.push(...group.filter(isInDoubt));
    // A unit can seem to be missing because somebody has corrected its lot. But if all units of a larger upload are
    // missing, the upload has not arrived.
    if (arrived.length > 0 || group.length === 1) doubtful.push(...missing.filter(mayBeCorrected));
  }
  return { found: new Map([...similar].filter(([unit]) => found.has(unit))), doubtful };
}
