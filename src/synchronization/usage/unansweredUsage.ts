/**
 * Finds out whether units have arrived that were sent without an answer, after somebody else has changed the usage. A line of
 * the server that is alike may be the unit, or a colleague's: no line says whose it is. But the server takes a request only
 * while nobody else has changed the usage. So if a request has arrived, all of its units are there, and no new line on the
 * server is older than they are.
 */
import { itemOf, numberOf } from '../../database/usage/alikeUnits.ts';
import { isUnanswered } from '../../database/usage/unitChanges.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { findLines } from './unitLines.ts';

/** One group for each request in which units first went out, the first request first. */
function groupBySending(units: readonly UsageRow[]): UsageRow[][] {
  const groups = new Map(units.map(({ sending }) => [sending, [] as UsageRow[]]));
  for (const unit of units) groups.get(unit.sending)?.push(unit);
  return [...groups].sort(([one], [other]) => one - other).map(([, group]) => group);
}

/**
 * Gives the lines that most likely are the unanswered units, and the units of which that is in doubt. A removed unit takes no
 * line from one that is still there. `accepted`: the lines of the units that the server is known to have. `isOvertaken`: the
 * server's last change came from somebody else, not from a request whose answer was lost; undefined when that cannot be told,
 * since the user has signed in anew.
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
  /** The unit itself may be there with another lot, if somebody has corrected that. */
  const mayBeCorrected = (unit: UsageRow) => !similar.has(unit) && others.has(numberOf(unit));

  const found = new Set<UsageRow>();
  const doubtful: UsageRow[] = [];
  // Whoever has overtaken the requests has changed something, perhaps by recording the same item.
  const isAllThatIsNew = isOvertaken && firstOther < 0;
  const isColleagueAtWork = isOvertaken !== false || firstOther >= 0;
  let hasArrived = true;
  for (const group of groupBySending(unanswered)) {
    const arrived = group.filter(isThere);
    // Hardly anybody records several items alike by chance.
    const isTelling = new Set(arrived.map(itemOf)).size !== 1;
    // A unit that was removed here may have been in none of the requests that arrived.
    const missing = group.filter((unit) => !isThere(unit) && !removed.includes(unit));
    // A request arrives after the earlier ones. A colleague may have deleted some of it since.
    hasArrived &&= missing.length === 0 || (isTelling && arrived.length > missing.length);
    hasArrived &&= isTelling || !isAllThatIsNew;
    if (hasArrived) for (const unit of arrived) found.add(unit);
    // From one kit two users may well record the same.
    const isCertain = hasArrived && isTelling && missing.length === 0 && !isColleagueAtWork;
    // A tag is one physical item, whoever has recorded it. But one that was removed here may be there again.
    const isInDoubt = (unit: UsageRow) => similar.has(unit) && (!unit.rfid || removed.includes(unit));
    if (!isCertain) doubtful.push(...group.filter(isInDoubt));
    // Of several units nobody corrects every lot.
    if (arrived.length > 0 || group.length === 1) doubtful.push(...missing.filter(mayBeCorrected));
  }
  return { found: new Map([...similar].filter(([unit]) => found.has(unit))), doubtful };
}
