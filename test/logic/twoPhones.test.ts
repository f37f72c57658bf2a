/** Two users record usage in one case, each on a phone of his own, while requests or their answers get lost. */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { insertUsage, removeByIds } from '../../src/bl/usage/usage.ts';
import { message } from '../../src/core/messages.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { usage } from '../../src/database/usage/usage.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { KitItemsV2 } from '../../src/synchronization/case/kitItemsDownload.ts';
import { emptyTables, unit } from './caseSample.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { randomNumbers } from './randomNumbers.ts';

vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));

startEmpty();

const colleague = 1008;
const service = 'updateCaseUsageItemsV2';

type Line = SurgicalCase['usage'][0];
let onServer: SurgicalCase;
let sessions = 0;

/** Each time with a session of its own. */
const signIns = new Map<number, string>();
const signIn = (userId: number) => signIns.set(userId, `S${userId}-${++sessions}`);
const take = (userId: number) =>
  currentSession.save({ ...currentSession.select(), userId, sessionId: signIns.get(userId) ?? '' });

const refresh = (userId: number) =>
  caseDetailService('north', userId, currentSession.select().sessionId, undefined, onServer.id);

async function begin(): Promise<void> {
  const cases = [...company.company.sample.cases.values()];
  onServer = cases.find((one) => one.salesRepId === me && one.usageStatus === 1) as SurgicalCase;
  onServer.usage = [];
  for (const user of [colleague, me]) {
    signIn(user);
    take(user);
    await refresh(user);
  }
}
beforeEach(begin);

async function open() {
  const openCase = await openStoredCase(onServer.id);
  if (!openCase) throw new Error('The case is gone.');
  return openCase;
}

async function scan(...lots: readonly string[]): Promise<void> {
  await insertUsage(await open(), ...lots.map((lotCode) => ({ ...unit, catalog: 'vpk-f01', lotCode })));
}

/** `lost`: the request before the server has it, or its answer. Resolves with what the user reads. */
async function save(lost?: 'request' | 'answer'): Promise<string> {
  if (lost === 'answer') await company.dev('reply', { service, drop: 'after' });
  if (lost) await company.dev('reply', { service, drop: 'before', times: lost === 'answer' ? 25 : 26 });
  const { notice } = await saveCase(await open());
  await company.dev('reply', { service, times: 0 });
  return notice?.text ?? '';
}

async function remove(lot: string): Promise<void> {
  const units = await usage.selectUsagesByCaseId(Number(currentSession.select().userId), onServer.id);
  await removeByIds(await open(), units.find(({ lotCode }) => lotCode === lot)?.id ?? 0);
}

/** The colleague's save of these. */
async function record(...lots: readonly string[]): Promise<void> {
  take(colleague);
  await scan(...lots);
  await save();
  take(me);
}

const lotsOnServer = () =>
  onServer.usage
    .map(({ lotCode }) => lotCode)
    .sort()
    .join(' ');

const doubt = 'Please check how many were used';

test.each<[string, 'request' | 'answer', string, () => unknown, string]>([
  ['one unit never arrived, and a colleague records the same', 'request', 'A', () => record('A'), 'A A'],
  ['one of two equal ones', 'request', 'A A', () => record('A'), 'A A A'],
  ['one of several, after another', 'request', 'A B', () => record('X', 'A'), 'A A B X'],
  ['one of several, before another', 'request', 'A B C', () => record('B', 'X'), 'A B B C X'],
  [
    'a unit that its user has removed since',
    'request',
    'A',
    async () => {
      await remove('A');
      await record('A');
    },
    'A',
  ],
  ['the unit arrived, and nobody else is at work', 'answer', 'A', () => undefined, 'A'],
  ['the user has signed in anew', 'answer', 'A', () => signIn(me), 'A'],
  ['a colleague records the same', 'answer', 'A', () => record('A'), 'A A'],
  [
    'a colleague deletes some of it',
    'answer',
    'A B C D',
    async () => {
      take(colleague);
      await refresh(colleague);
      await remove('B');
      await save();
    },
    // Nothing tells that the server had B.
    'A B C D',
  ],
  ['a colleague records another', 'answer', 'A', () => record('X'), 'A X'],
  [
    'a second one never arrived, and a colleague records another',
    'answer',
    'A',
    async () => {
      await scan('B', 'C');
      await save('request');
      await record('X');
    },
    'A B C X',
  ],
  ...['A B', 'A'].map((lots): [string, 'request', string, () => unknown, string] => [
    'the rest arrived once A was removed, and a colleague records another',
    'request',
    lots,
    async () => {
      await remove('A');
      if (lots === 'A') await scan('B');
      await save('answer');
      await record('X');
    },
    'B X',
  ]),
  [
    'its user has removed it since, while a colleague records another',
    'answer',
    'A B',
    async () => {
      await remove('A');
      await record('X');
    },
    'B X',
  ],
  [
    'its user has removed it and sent two of the same since, and a colleague records another',
    'answer',
    'A',
    async () => {
      await remove('A');
      await scan('A', 'A');
      await save('answer');
      await record('X');
    },
    'A A X',
  ],
])('%s: lost %s of %s', async (_, lost, lots, meanwhile, expected) => {
  await scan(...lots.split(' '));
  await save(lost);
  await meanwhile();
  take(me);
  await save();
  await save();
  expect(lotsOnServer()).toBe(expected);
  expect(onServer.usage.every(({ price }) => price > 0)).toBe(true);
  const units = await usage.selectUsagesByCaseId(me, onServer.id);
  expect(units.map(({ lotCode }) => lotCode).sort()).toEqual(expected.split(' '));
});

test.each([
  [['A'], ['A', 'X'], 'at once'],
  [['A', 'B'], ['A', 'B', 'X'], 'at once'],
  [['A', 'B'], ['A', 'B'], 'at once'],
  [['A', 'B'], ['A', 'B'], 'once he has signed in anew'],
])('whoever may have lost %j to a colleague, who has recorded %j, is told %s', async (lots, theirs, when) => {
  await scan(...lots);
  await save('request');
  await record(...theirs);
  if (when !== 'at once') signIn(me);
  take(me);
  const named = lots.map((lot) => `\nvpk-f01, ${lot}`).join('');
  expect(await save()).toMatch(new RegExp(`${doubt}:${named}$`));
});

test.each([
  ['the same on two phones', 'B', ['A', 'B'], 'B: now ×2'],
  ['one of two on the other phone', 'A A', ['A'], 'A: now ×3'],
  ['what he has seen before', '', ['A'], ''],
  ['other things', 'A', ['B'], ''],
])(
  'whoever saves after a colleague is told once how many there are now: %s',
  async (_, lots, theirs, named) => {
    await record(...theirs);
    if (!lots) await refresh(me);
    await scan(...(lots || 'A').split(' '));
    expect(await save()).toBe(named && `${message('msgUsageAlike', `vpk-f01, ${named}`)}`);
    await scan('C');
    expect(await save()).toBe('');
  },
);

test('what two phones have recorded alike is told at once, though the rest of the save is not answered', async () => {
  await record('A');
  await scan('A');
  expect(await save('request')).toMatch(/An error occurred.*vpk-f01, A: now ×2$/s);
});

test.each(['before', 'after'])(
  'no unit is taken for one that a colleague has saved, when the connection breaks %s the request',
  async (drop) => {
    await record('A', 'B');
    await scan('A', 'B');
    await company.dev('reply', { service, drop });
    expect(await save()).toMatch(/vpk-f01, A: now ×2\nvpk-f01, B: now ×2$/);
    expect(lotsOnServer()).toBe('A A B B');
  },
);

test.each<[string, readonly string[], ('request' | 'answer')?]>([
  ['adds', ['A', 'B', 'C']],
  ['removes', ['A']],
  ['adds', ['A', 'B', 'D', 'C'], 'request'],
  ['adds', ['A', 'B', 'D', 'C'], 'answer'],
])(
  'a price that the office has corrected stays when a representative only %s another unit',
  async (what, lots, lost) => {
    await scan('A', 'B');
    await save();
    if (lost) {
      await scan('D');
      await save(lost);
    }
    onServer.usage = onServer.usage.map((line) => (line.lotCode === 'A' ? { ...line, price: 99 } : line));
    await (what === 'adds' ? scan('C') : remove('B'));
    expect(await save()).toBe('');
    expect(onServer.usage.map(({ lotCode }) => lotCode)).toEqual(lots);
    expect(onServer.usage[0]?.price).toBe(99);
  },
);

test.each<[string, () => unknown, number[]]>([
  ['since the server has the unit', () => undefined, [0]],
  ['and a colleague has changed the usage', () => record('B'), [0, 0]],
])('a unit keeps the kit item that the device has found for it %s', async (_, meanwhile, ofOthers) => {
  const item = onServer.kits.flatMap(({ items }) => items)[1];
  await insertUsage(await open(), { ...unit, catalog: item?.item.catNum ?? '', lotCode: item?.lotCode });
  await save();
  await KitItemsV2('north', me, currentSession.select().sessionId, [onServer.id]);
  await meanwhile();
  await scan('A');
  await save();
  expect(onServer.usage.map(({ kitItemId }) => kitItemId)).toEqual([item?.id, ...ofOthers]);
});

test('a lot that the office has corrected, while the save of it was not answered, is named when it comes back', async () => {
  await scan('A');
  await save('answer');
  onServer.usage = onServer.usage.map((line) => ({ ...line, lotCode: 'B' }));
  Object.assign(onServer, { usageTimestamp: '1', lastUsageBatch: { key: 'office', start: 0 } });
  expect(await save()).toMatch(new RegExp(`${doubt}:\nvpk-f01, A$`));
  expect(lotsOnServer()).toBe('A B');
});

test('whoever has removed a tagged unit is told when it stays, since a colleague may have recorded it', async () => {
  await scan('X');
  await save();
  await insertUsage(await open(), { ...unit, catalog: 'vpk-f01', lotCode: 'A', rfid: '901' });
  await save('answer');
  take(colleague);
  await refresh(colleague);
  await remove('X');
  await save();
  take(me);
  await remove('A');
  expect(await save()).toMatch(new RegExp(`${doubt}:\nvpk-f01, A$`));
  expect(lotsOnServer()).toBe('A');
});

test('whoever has removed a unit is told when a colleague has sent the same again since, under another id', async () => {
  await scan('A', 'B');
  await save();
  await remove('A');
  const [first, second] = onServer.usage as [Line, Line];
  Object.assign(onServer, {
    usage: [{ ...first, id: company.company.sample.nextId() }, second],
    usageTimestamp: 'later',
  });
  expect(await save()).toMatch(/somebody else has added the same.*\nVPK-F01, A$/i);
  expect(lotsOnServer()).toBe('A B');
});

test('a save goes on when a colleague has changed the usage since it began', async () => {
  await scan('A');
  await save();
  await scan('B');
  await company.dev('reply', { service, body: { errorCode: '1' } });
  expect(await save()).toBe('');
  expect(lotsOnServer()).toBe('A B');
});

test('a unit that is stored only while the usage is on its way is sent, too', async () => {
  await scan('A');
  const openCase = await open();
  await company.dev('reply', { service, delay: 0.3 });
  const saving = saveCase(openCase);
  await vi.waitFor(async () =>
    expect((await company.requests()).map((request) => request.service)).toContain(service),
  );
  await insertUsage(openCase, { ...unit, catalog: 'vpk-f01', lotCode: 'B' });
  await saving;
  await save();
  expect(lotsOnServer()).toBe('A B');
});

test('a unit is there once when the server refuses to take it again', async () => {
  await scan('A');
  await company.dev('reply', { service, drop: 'after' });
  await company.dev('reply', { service, body: { errorCode: '1' } });
  await saveCase(await open());
  expect(lotsOnServer()).toBe('A');
});

test('a removal takes away its own unit alone, also when it is not answered', async () => {
  await scan('A');
  await save('answer');
  await remove('A');
  await record('X');
  // The server refuses the usage, which is brought together with its own, and then falls silent.
  await company.dev('reply', { service, times: 1 });
  await save('answer');
  await record('A', 'Y');
  await save();
  expect(lotsOnServer()).toBe('A X Y');
});

async function walk(seed: number, users: readonly number[], lotsOf: (user: number) => readonly string[]) {
  const random = randomNumbers(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const log: string[] = [];
  const entered: string[] = [];
  const removed = new Set<number>();
  const saveAndLog = async (lost?: 'request' | 'answer') =>
    log.push(
      `  lost: ${lost}; ${await save(lost)}`,
      `  ${onServer.usage.map((line) => line.lotCode + line.id)}`,
    );
  for (let step = 0; step < 6; step++) {
    const user = pick(users);
    take(user);
    const action = pick(['scan', 'scan', 'scan', 'scan', 'remove', 'signIn']);
    log.push(`${user} ${action}`);
    if (action === 'scan') {
      const lots = Array.from({ length: pick([1, 1, 2, 3]) }, () => pick(lotsOf(user)));
      await scan(...lots);
      entered.push(...lots);
      log.push(`  ${lots}`);
    } else if (action === 'remove') {
      const all = await usage.selectUsagesByCaseId(user, onServer.id);
      const units = all.filter(({ lotCode }) => lotsOf(user).includes(lotCode ?? ''));
      if (units.length === 0) continue;
      const { id, usageItemId, lotCode } = pick(units);
      await removeByIds(await open(), id);
      // Both may remove the same one.
      if (!usageItemId || !removed.has(usageItemId)) entered.splice(entered.indexOf(lotCode ?? ''), 1);
      removed.add(usageItemId ?? 0);
      log.push(`  ${lotCode} ${usageItemId}`);
    } else {
      signIn(user);
      take(user);
    }
    if (random() < 0.8) await saveAndLog(pick([undefined, undefined, 'request', 'answer']));
  }
  for (const user of [...users, ...users]) {
    take(user);
    await saveAndLog();
  }
  return { entered: entered.sort(), log: log.join('\n') };
}

const firstSeed = Number(process.env.WALK_SEED ?? 1);
const walks = Number(process.env.WALKS ?? 10);

/**
 * A random walk. `WALK_SEED=7 WALKS=100 npx vitest run twoPhones` takes other ways. Among hundreds there are some on which
 * a unit is there twice, as its save was not answered and a colleague has changed the usage since. Its user is told.
 */
test.each<[string, readonly number[], (user: number) => readonly string[]]>([
  ['one user alone', [me], () => [...'ABCDEF']],
  ['two users with other items', [me, colleague], (user) => [...'ABCDEF'].map((lot) => `${lot}${user}`)],
  ['two users with the same items, who are told of what is in doubt', [me, colleague], () => [...'ABCDEF']],
])(
  'the server has what was entered by %s',
  async (_, users, lotsOf) => {
    for (let seed = firstSeed; seed < firstSeed + walks; seed++) {
      await company.dev('reset');
      await emptyTables();
      await begin();
      const { entered, log } = await walk(seed, users, lotsOf);
      const isTold = (lot: string) => users.length > 1 && log.split('\n').includes(`vpk-f01, ${lot}`);
      const [served, due] = [onServer.usage.map(({ lotCode }) => lotCode).sort(), entered].map((lots) =>
        lots.filter((lot) => !isTold(lot)),
      );
      expect(served, `seed ${seed}\n${log}`).toEqual(due);
    }
  },
  600_000,
);
