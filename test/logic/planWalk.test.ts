/**
 * Simulates two users and the office who change the same case at random, while requests and answers are lost. No entry
 * may be lost unless the user is told.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { changeCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { emptyTables } from './caseSample.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { plannedThings, type Thing } from './plannedThings.ts';
import { randomNumbers } from './randomNumbers.ts';

vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));

startEmpty();

const colleague = 1008;
const phones = [me, colleague] as const;
const service = 'updateCaseHeaderNewV2';

let onServer: SurgicalCase;

const take = (userId: number) =>
  currentSession.save({ ...currentSession.select(), userId, sessionId: `S${userId}-1` });

async function refresh(userId: number): Promise<void> {
  take(userId);
  await caseDetailService('north', userId, currentSession.select().sessionId, undefined, onServer.id);
}

async function begin(): Promise<void> {
  const cases = [...company.company.sample.cases.values()];
  onServer = cases.find((one) => one.salesRepId === me && one.statusId === 1) as SurgicalCase;
  Object.assign(onServer, { surgeryTime: '2031||05||01||08||00', purchaseOrder: '', freight: 0 });
  Object.assign(onServer, { systems: [], requestedItems: [] });
  for (const user of phones) await refresh(user);
}
beforeEach(begin);

const things = plannedThings(() => onServer);

const firstSeed = Number(process.env.WALK_SEED ?? 1);
const walks = Number(process.env.WALKS ?? 10);

interface Entry {
  readonly thing: Thing;
  /** The value that the person saw before the change. */
  readonly from: string;
  readonly to: string;
}

async function open(userId: number): Promise<OpenCase> {
  take(userId);
  const openCase = await openStoredCase(onServer.id);
  if (!openCase) throw new Error('The case is gone.');
  return openCase;
}

/** Returns the message to the user. `lost`: "before" if the request is lost, "after" if the answer is lost. */
async function save(openCase: OpenCase, lost?: 'before' | 'after'): Promise<string> {
  if (lost) await company.dev('reply', { service, drop: lost });
  const { notice } = await saveCase(openCase);
  await company.dev('reply', { service, times: 0 });
  return notice?.text ?? '';
}

/** `thingsOf` returns the values that a user may change. The office has the user id 0. */
async function walk(seed: number, thingsOf: (user: number) => readonly Thing[]) {
  const random = randomNumbers(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const entries: Entry[] = [];
  const log: string[] = [];
  const notes: string[] = [];
  let count = 0;
  for (let step = 0; step < 10; step++) {
    const user = pick([0, ...phones, ...phones]);
    const thing = pick(thingsOf(user));
    const isTime = thing.name.startsWith('Surgery');
    const value = !isTime && random() < 0.2 ? '' : String(++count);
    if (user === 0) {
      const from = thing.read();
      thing.plan(value);
      entries.push({ thing, from, to: thing.read() });
      log.push(`office: ${thing.name} ${from} > ${thing.read()}`);
      continue;
    }
    if (random() < 0.2) await refresh(user);
    const openCase = await open(user);
    const from = thing.see(openCase);
    thing.enter(openCase, value);
    const to = thing.see(openCase);
    if (from !== to) entries.push({ thing, from, to });
    if (random() < 0.2 && !openCase.record.notes) {
      notes.push(`note ${step}`);
      changeCase(openCase, { notes: `note ${step}` });
    }
    const lost = pick([undefined, undefined, undefined, 'before', 'after'] as const);
    log.push(`${user}: ${thing.name} ${from} > ${to}, lost ${lost}`, `  ${await save(openCase, lost)}`);
  }
  for (const user of [...phones, ...phones]) {
    const openCase = await open(user);
    if (openCase.isUnsaved) log.push(`${user} at last`, `  ${await save(openCase)}`);
  }
  return { entries, notes, log: log.join('\n') };
}

/** True if the server has another value, although nobody who saw this entry has changed it. */
function isLost({ thing, to }: Entry, entries: readonly Entry[]): boolean {
  const isSeen = entries.some((other) => other.thing === thing && other.from === to);
  return thing.read() !== to && !isSeen;
}

/** `WALK_SEED=7 WALKS=500 npx vitest run planWalk` makes other changes, and prints how many were replaced. */
test.each<[string, (user: number) => readonly Thing[]]>([
  ['different values', (user) => things.filter((_, place) => place % 3 === [0, ...phones].indexOf(user))],
  ['the same values', () => things],
])(
  'keeps every entry, or tells the user, when two users and the office change %s of a case',
  async (name, thingsOf) => {
    const total = { entries: 0, told: 0 };
    for (let seed = firstSeed; seed < firstSeed + walks; seed++) {
      await company.dev('reset');
      await emptyTables();
      await begin();
      const { entries, notes, log } = await walk(seed, thingsOf);
      const lost = entries.filter((entry) => isLost(entry, entries));
      const untold = lost.filter(
        ({ thing }) => !log.includes(`\n${thing.name}`) || name === 'different values',
      );
      if (name === 'different values') expect(log, `seed ${seed}`).not.toMatch(/somebody else/i);
      total.entries += entries.length;
      total.told += lost.length;
      const describe = ({ thing, from, to }: Entry) => `${thing.name} ${from} > ${to} is ${thing.read()}`;
      expect(untold.map(describe), `seed ${seed}\n${log}`).toEqual([]);
      const ids = [
        ...onServer.systems.map(({ productSystemId }) => productSystemId),
        ...onServer.requestedItems.map((one) => one.item.id),
      ];
      expect(new Set(ids).size, `seed ${seed}\n${log}`).toBe(ids.length);
      const written = onServer.notes.map((one) => one.text).filter((one) => one.startsWith('note'));
      expect(written.sort(), `seed ${seed}\n${log}`).toEqual(notes.sort());
    }
    if (walks > 10) process.stdout.write(`${name}: ${JSON.stringify(total)}\n`);
  },
  3_600_000,
);
