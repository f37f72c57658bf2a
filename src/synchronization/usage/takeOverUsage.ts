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

type Unit = Pick<RemovedUnit, 'usageItemId' | 'catalog' | 'lotCode'> | UsageRow;

const item = ({ catalog, lotCode }: Pick<DownloadedUsage, 'catalog' | 'lotCode'>) =>
  `${plain(catalog)}|${plain(lotCode)}`.toUpperCase();

/** Two tags are two things, however alike. */
function isSameItem(line: DownloadedUsage, unit: Unit): boolean {
  const one = String(line.rfid ?? '');
  const other = 'rfid' in unit ? unit.rfid : '';
  return item(line) === item(unit) && (!one || !other || isSameRFID(one, other));
}

/**
 * Finds the server's line of each unit. A line can have another id than this device knows, or one that nobody has told
 * it: then it is one with the same item that belongs to no other unit.
 */
function lineFinder(lines: readonly DownloadedUsage[], known: readonly Unit[]) {
  const taken = new Set(known.map(({ usageItemId }) => Number(usageItemId)));
  return (unit: Unit): DownloadedUsage | undefined => {
    const line =
      lines.find(({ id }) => isSameId(id, unit.usageItemId)) ??
      lines.find((one) => !taken.has(Number(one.id)) && isSameItem(one, unit));
    taken.add(Number(line?.id));
    return line;
  };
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
    const findLine = lineFinder(lines, [...units, ...removed]);
    const isNew = (unit: UsageRow) => isOwn(unit) && unit.usageItemId === null;
    const unsent = units.filter(({ committedToServer }) => committedToServer !== 1);
    const known = unsent.map((unit) => ({ unit, line: isNew(unit) ? undefined : findLine(unit) }));
    const going = removed.map((unit) => (unit.usageItemId ? unit.usageItemId : findLine(unit)?.id));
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
