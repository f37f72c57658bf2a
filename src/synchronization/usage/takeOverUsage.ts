/** Brings the usage of a case together with what somebody else has made of it on the server meanwhile. */
import { isSameId } from '../../core/id.ts';
import { isSameRFID } from '../../core/text.ts';
import { caseDetailFull } from '../../database/case/caseDetailFull.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { KitItems } from '../../database/case/KitItems.ts';
import type { Session } from '../../database/session/currentSession.ts';
import type { Steps } from '../../database/steps.ts';
import { changeUsage } from '../../database/usage/changeUsage.ts';
import type { RemovedUnit } from '../../database/usage/removedUsage.ts';
import { asUsedTwice, isOwn, layChanges } from '../../database/usage/unitChanges.ts';
import { type DownloadedUsage, type KitLink, usage } from '../../database/usage/usage.ts';
import type { UsageRow } from '../../database/usage/usageReads.ts';
import { requestCase } from '../case/requestCase.ts';
import { mapUsage, plain } from './usageMapping.ts';
import { doubleFinder } from './usedTwice.ts';

export const storeTimestamp = (
  userId: Session['userId'],
  caseId: number,
  timestamp: string | null,
): Steps => [
  ...caseHeaders.steps.updateUsageTimestamp(userId, caseId, timestamp),
  ...caseDetailFull.steps.updateUsageTimestamp(userId, caseId, timestamp),
];

type Unit = RemovedUnit | UsageRow;

const item = ({ catalog, lotCode }: Pick<DownloadedUsage, 'catalog' | 'lotCode'>) =>
  `${plain(catalog)}|${plain(lotCode)}`.toUpperCase();

/** Two tags are two things, however alike, and so are two kit items. */
function isSameItem(line: DownloadedUsage, unit: Unit): boolean {
  const [tag, kitItem] = [String(line.rfid ?? ''), Number(line.kitItemId)];
  return (
    item(line) === item(unit) &&
    (!tag || !unit.rfid || isSameRFID(tag, unit.rfid)) &&
    (!kitItem || !Number(unit.kitItemId) || kitItem === Number(unit.kitItemId))
  );
}

const isSameKind = (line: DownloadedUsage, unit: Unit): boolean =>
  !line.rfid === !unit.rfid && !Number(line.kitItemId) === !Number(unit.kitItemId);

/**
 * Finds the server's line of each unit. A line can have another id than this device knows, or one that nobody has told
 * it: then it is one with the same item that belongs to no other unit. A unit without a tag leaves the tagged one of its
 * lot to the unit that has the tag.
 */
function findLines(lines: readonly DownloadedUsage[], known: readonly Unit[], sought: readonly Unit[]) {
  const taken = new Set(known.map(({ usageItemId }) => Number(usageItemId)));
  const found = new Map<Unit, DownloadedUsage>();
  const find = (isLine: (line: DownloadedUsage, unit: Unit) => boolean) => {
    for (const unit of sought) {
      const line = found.has(unit) ? undefined : lines.find((one) => isLine(one, unit));
      if (!line) continue;
      found.set(unit, line);
      taken.add(Number(line.id));
    }
  };
  const isFree = (line: DownloadedUsage, unit: Unit) => !taken.has(Number(line.id)) && isSameItem(line, unit);
  find(({ id }, { usageItemId }) => isSameId(id, usageItemId));
  find((line, unit) => isFree(line, unit) && isSameKind(line, unit));
  find(isFree);
  return found;
}

/**
 * The server's lines take the places of those that it had accepted; what was entered or changed here since stays.
 * Resolves with the units that were changed here, and that the server does not have any more: they are gone.
 */
export async function takeOverUsage(session: Session, caseId: number): Promise<UsageRow[]> {
  const { customer, userId } = session;
  const reply = await requestCase(session, caseId);
  const { assignedInventoryItems, usageTimestamp } = reply.caseServiceEntityWS;
  const { rows: lines } = mapUsage(reply.caseUsageFull, assignedInventoryItems);
  const kitItems = await KitItems.selectByCaseId(userId, caseId);
  let deleted: UsageRow[] = [];
  await changeUsage(customer, userId, caseId, (units, removed) => {
    const isNew = (unit: UsageRow) => isOwn(unit) && unit.usageItemId === null;
    const unsent = units.filter(({ committedToServer }) => committedToServer !== 1);
    const sought = [
      ...unsent.filter((unit) => !isNew(unit)),
      ...removed.filter(({ usageItemId }) => !usageItemId),
    ];
    const found = findLines(lines, [...units, ...removed], sought);
    const known = unsent.map((unit) => ({ unit, line: found.get(unit) }));
    const going = removed.map((unit) => unit.usageItemId || found.get(unit)?.id);
    const staying = lines.filter(({ id }) => !going.some((one) => isSameId(one, id)));
    const ofOthers = staying.filter((line) => !known.some((one) => one.line === line));
    const findDouble = doubleFinder(ofOthers, unsent, kitItems);
    const links: KitLink[] = [];
    const own = known.map(({ unit, line }) => {
      if (line || !isOwn(unit)) return { unit, line };
      const double = findDouble(unit);
      if (double.link) links.push(double.link);
      return { unit: double.line ? asUsedTwice(unit) : unit, line: double.line };
    });
    deleted = own.flatMap(({ unit, line }) => (line || isOwn(unit) ? [] : unit));
    const changed = own.flatMap(({ unit, line }) =>
      line
        ? { ...unit, ...layChanges(line, unit), id: unit.id, usageItemId: line.id, committedToServer: 0 }
        : [],
    );
    return [
      ...usage.steps.linkToKits(links),
      ...usage.steps.removeByIds(deleted.map(({ id }) => id)),
      ...usage.steps.replaceCommitted(userId, caseId, staying, changed),
      ...storeTimestamp(userId, caseId, usageTimestamp),
    ];
  });
  return deleted;
}
