/**
 * Units whose upload got no answer, while the server's usage is another one since. The server may have them, or a
 * colleague has recorded the same items: no line says whose it is. But the lost request was good only for the usage as
 * this device knows it. If it has arrived, nothing new on the server is older than its units.
 */
import { isUnanswered, isUnchanged } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { findLines, itemOf } from './unitLines.ts';

/** By the requests in which they first went out. */
function groupBySending(units: readonly UsageRow[]): UsageRow[][] {
  const groups = new Map(units.map(({ sending }) => [sending, [] as UsageRow[]]));
  for (const unit of units) groups.get(unit.sending)?.push(unit);
  return [...groups].sort(([one], [other]) => one - other).map(([, group]) => group);
}

/**
 * `accepted` has the lines of units that the server is known to have. `isOvertaken`: the server's last change is not that
 * of a lost request. Gives the lines that are most likely the units', and the units of which that is in doubt.
 */
export function findUnanswered(
  lines: readonly DownloadedUsage[],
  units: readonly UsageRow[],
  accepted: ReadonlyMap<UsageRow, DownloadedUsage>,
  isOvertaken: boolean,
) {
  const groups = groupBySending(units.filter(isUnanswered));
  const byId = new Map(lines.map((line) => [Number(line.id), line]));
  const known = units.filter(({ usageItemId }) => usageItemId);
  const old = new Set([...accepted.values(), ...known.map((unit) => byId.get(Number(unit.usageItemId)))]);
  const newLines = lines
    .filter((line) => !old.has(line))
    .sort((one, other) => Number(one.id) - Number(other.id));
  const similar = findLines(newLines, [], groups.flat());
  const similarLines = new Set(similar.values());
  const firstOther = newLines.findIndex((line) => !similarLines.has(line));
  const oldest = new Set(firstOther < 0 ? newLines : newLines.slice(0, firstOther));
  const isThere = (unit: UsageRow) => {
    const line = similar.get(unit);
    return line !== undefined && oldest.has(line);
  };

  const isAsBefore = (unit: UsageRow) => {
    const line = byId.get(Number(unit.usageItemId));
    return line !== undefined && (unit.committedToServer !== 1 || isUnchanged(line, unit));
  };
  const isNobodyElse = firstOther < 0 && !isOvertaken;
  // Whoever has overtaken the request must have changed something.
  const isAllThatChanged = firstOther < 0 && isOvertaken && known.every(isAsBefore);

  const found = new Set<UsageRow>();
  const doubtful: UsageRow[] = [];
  let hasArrived = true;
  for (const group of groups) {
    const present = group.filter(isThere);
    const isWhole = present.length === group.length;
    // Hardly anybody records several items alike by chance.
    const isCertain = isWhole && new Set(group.map(itemOf)).size > 1;
    // What was removed may have been in none of the requests that arrived.
    const missing = group.filter((unit) => !('isStored' in unit) && !isThere(unit));
    if (present.length + missing.length === 0) continue;
    // A request arrives whole, and after the earlier ones; but a colleague may have deleted some of it since.
    hasArrived &&= isNobodyElse || present.length > missing.length;
    hasArrived &&= !isAllThatChanged || !isWhole || isCertain;
    if (hasArrived) for (const unit of present) found.add(unit);
    // A tag is one physical item, whoever has recorded it.
    if (!isCertain) doubtful.push(...group.filter((unit) => similar.has(unit) && !unit.rfid));
  }
  return { found: new Map([...similar].filter(([unit]) => found.has(unit))), doubtful };
}
