/**
 * Finds out which units have arrived if an upload got no answer. If the server has a line with the same item and lot,
 * this line can be the unit itself or a colleague's unit: lines do not show who has recorded them. But the server
 * accepts an upload only if nobody else has changed the usage before. So if an upload has arrived, the server has all
 * its units, and their lines are older than those of colleagues.
 */
import { itemOf, numberOf } from '../../database/usage/alikeUnits.ts';
import { isUnanswered } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { findLines } from './unitLines.ts';

/** Groups the units by the upload in which they were first sent. The earliest upload comes first. */
function groupByUpload(units: readonly UsageRow[]): UsageRow[][] {
  const groups = new Map(units.map(({ sending }) => [sending, [] as UsageRow[]]));
  for (const unit of units) groups.get(unit.sending)?.push(unit);
  return [...groups].sort(([one], [other]) => one - other).map(([, group]) => group);
}

/**
 * Looks on the server for the units whose upload got no answer. `found` contains the units that have arrived, with
 * their lines on the server. `doubtful` contains the units whose lines may be a colleague's units.
 *
 * - `removed`: the units that the user has removed. If `present` contains an equal unit, that unit gets a line first.
 * - `accepted`: the lines of the units that the server certainly has.
 * - `isOvertaken`: true if the last change on the server came from somebody else. False if that change may come from
 *   this device, for example from an upload that got no answer. Undefined if this is not known, because the user has
 *   signed in again.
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
  /**
   * True if the server has a new line with the same catalog number, but a different lot. This line can be the unit, if
   * somebody has corrected the lot.
   */
  const mayBeCorrected = (unit: UsageRow) => !similar.has(unit) && others.has(numberOf(unit));

  const found = new Set<UsageRow>();
  const doubtful: UsageRow[] = [];
  // True if a colleague has changed the usage, but all new lines are equal to units of this device. So some of these
  // lines may be the colleague's units.
  const mayBeColleagues = isOvertaken && firstOther < 0;
  const isColleagueAtWork = isOvertaken !== false || firstOther >= 0;
  let hasArrived = true;
  for (const group of groupByUpload(unanswered)) {
    const arrived = group.filter(isThere);
    // Several different items show that the upload has arrived, because a colleague would hardly record all of them by
    // chance.
    const isProof = new Set(arrived.map(itemOf)).size !== 1;
    // Removed units do not count as missing: the user may have removed them before the upload that has arrived.
    const missing = group.filter((unit) => !isThere(unit) && !removed.includes(unit));
    // Each upload also contains the units of earlier uploads, so it cannot have arrived without them. But a colleague
    // may have deleted a few units since.
    hasArrived &&= missing.length === 0 || (isProof && arrived.length > missing.length);
    hasArrived &&= isProof || !mayBeColleagues;
    if (hasArrived) for (const unit of arrived) found.add(unit);
    // If a colleague may have changed the usage too, even several different items are no certain proof: both users may
    // have recorded the same kit. Then the units are also reported as doubtful.
    const isCertain = hasArrived && isProof && missing.length === 0 && !isColleagueAtWork;
    // A tag belongs to one physical item, so it does not matter who has recorded it. But if the user has removed the
    // unit, a colleague may have recorded it again.
    const isInDoubt = (unit: UsageRow) => similar.has(unit) && (!unit.rfid || removed.includes(unit));
    if (!isCertain) doubtful.push(...group.filter(isInDoubt));
    // A unit can seem to be missing because somebody has corrected its lot on the server. But nobody corrects all lots
    // of an upload with several units.
    if (arrived.length > 0 || group.length === 1) doubtful.push(...missing.filter(mayBeCorrected));
  }
  return { found: new Map([...similar].filter(([unit]) => found.has(unit))), doubtful };
}
