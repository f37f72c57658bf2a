/** Tests two users who record usage in the same case on two phones, while requests or answers are lost. */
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

/** The current session of each user. */
const signIns = new Map<number, string>();
const signIn = (userId: number) => signIns.set(userId, `S${userId}-${++sessions}`);
/** Continues the test on the phone of this user. */
const changeTo = (userId: number) =>
  currentSession.save({ ...currentSession.select(), userId, sessionId: signIns.get(userId) ?? '' });

const refresh = (userId: number) =>
  caseDetailService('north', userId, currentSession.select().sessionId, undefined, onServer.id);

async function begin(): Promise<void> {
  const cases = [...company.company.sample.cases.values()];
  onServer = cases.find((one) => one.salesRepId === me && one.usageStatus === 1) as SurgicalCase;
  onServer.usage = [];
  for (const user of [colleague, me]) {
    signIn(user);
    changeTo(user);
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

/** Returns the message to the user. `lost`: what the network loses. */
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

/** Records and saves these lots on the colleague's phone. */
async function record(...lots: readonly string[]): Promise<void> {
  changeTo(colleague);
  await scan(...lots);
  await save();
  changeTo(me);
}

const lotsOnServer = () =>
  onServer.usage
    .map(({ lotCode }) => lotCode)
    .sort()
    .join(' ');

const doubt = 'Please check how many were used';

test.each<[string, 'request' | 'answer', string, () => unknown, string]>([
  ['a colleague records an equal unit', 'request', 'A', () => record('A'), 'A A'],
  ['a colleague records a third equal unit', 'request', 'A A', () => record('A'), 'A A A'],
  ['a colleague records X and then A', 'request', 'A B', () => record('X', 'A'), 'A A B X'],
  ['a colleague records B and then X', 'request', 'A B C', () => record('B', 'X'), 'A B B C X'],
  [
    'the user removes A, and a colleague records A',
    'request',
    'A',
    async () => {
      await remove('A');
      await record('A');
    },
    'A',
  ],
  ['nobody else changes the usage', 'answer', 'A', () => undefined, 'A'],
  ['the user signs in again', 'answer', 'A', () => signIn(me), 'A'],
  ['a colleague records an equal unit', 'answer', 'A', () => record('A'), 'A A'],
  [
    'a colleague removes B',
    'answer',
    'A B C D',
    async () => {
      changeTo(colleague);
      await refresh(colleague);
      await remove('B');
      await save();
    },
    // The server had received B before the colleague removed it. Without an answer, the app sends B again.
    'A B C D',
  ],
  ['a colleague records X', 'answer', 'A', () => record('X'), 'A X'],
  [
    'the request of the next save is lost too, and a colleague records X',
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
    'the user removes A, the answer to the next save is lost, and a colleague records X',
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
    'the user removes A, and a colleague records X',
    'answer',
    'A B',
    async () => {
      await remove('A');
      await record('X');
    },
    'B X',
  ],
  [
    'the user replaces A with two equal units, and a colleague records X',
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
])(
  'has the lots $4 on the server if %s, after the %s for the lots %s was lost',
  async (_, lost, lots, meanwhile, expected) => {
    await scan(...lots.split(' '));
    await save(lost);
    await meanwhile();
    changeTo(me);
    await save();
    await save();
    expect(lotsOnServer()).toBe(expected);
    expect(onServer.usage.every(({ price }) => price > 0)).toBe(true);
    const units = await usage.selectUsagesByCaseId(me, onServer.id);
    expect(units.map(({ lotCode }) => lotCode).sort()).toEqual(expected.split(' '));
  },
);

test.each([
  [['A'], ['A', 'X'], 'at once'],
  [['A', 'B'], ['A', 'B', 'X'], 'at once'],
  [['A', 'B'], ['A', 'B'], 'at once'],
  [['A', 'B'], ['A', 'B'], 'after the next sign-in'],
])(
  'asks the user to check the lots %j if the request was lost, a colleague has recorded the lots %j, and the user saves again %s',
  async (lots, theirs, when) => {
    await scan(...lots);
    await save('request');
    await record(...theirs);
    if (when !== 'at once') signIn(me);
    changeTo(me);
    const named = lots.map((lot) => `\nvpk-f01, ${lot}`).join('');
    expect(await save()).toMatch(new RegExp(`${doubt}:${named}$`));
  },
);

test.each([
  [
    'tells the user once that there are two equal units if a colleague has recorded one of them',
    'B',
    ['A', 'B'],
    'B: now ×2',
  ],
  [
    'tells the user once that there are three equal units if a colleague has recorded one of them',
    'A A',
    ['A'],
    'A: now ×3',
  ],
  ['does not report a unit of a colleague that the user has already seen', '', ['A'], ''],
  ['does not report a unit of a colleague that has another lot', 'A', ['B'], ''],
])('%s', async (_, lots, theirs, named) => {
  await record(...theirs);
  if (!lots) await refresh(me);
  await scan(...(lots || 'A').split(' '));
  expect(await save()).toBe(named && `${message('msgUsageAlike', `vpk-f01, ${named}`)}`);
  await scan('C');
  expect(await save()).toBe('');
});

test('reports equal units of a colleague at once, even if the rest of the save gets no answer', async () => {
  await record('A');
  await scan('A');
  expect(await save('request')).toMatch(/An error occurred.*vpk-f01, A: now ×2$/s);
});

test.each(['before', 'after'])(
  'does not confuse a new unit with an equal unit of a colleague if the connection breaks %s the request',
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
  'keeps a price that the office has corrected if the user only %s another unit, which leaves the lots %j',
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
  ['nobody else changes the usage', () => undefined, [0]],
  ['a colleague has changed the usage', () => record('B'), [0, 0]],
])(
  'with the second save, sends the kit item that the device has found for a unit since the first save, if %s',
  async (_, meanwhile, ofOthers) => {
    const item = onServer.kits.flatMap(({ items }) => items)[1];
    await insertUsage(await open(), { ...unit, catalog: item?.item.catNum ?? '', lotCode: item?.lotCode });
    await save();
    await KitItemsV2('north', me, currentSession.select().sessionId, [onServer.id]);
    await meanwhile();
    await scan('A');
    await save();
    expect(onServer.usage.map(({ kitItemId }) => kitItemId)).toEqual([item?.id, ...ofOthers]);
  },
);

test('asks the user to check a unit that is sent again because the office has corrected its lot', async () => {
  await scan('A');
  await save('answer');
  onServer.usage = onServer.usage.map((line) => ({ ...line, lotCode: 'B' }));
  Object.assign(onServer, { usageTimestamp: '1', lastUsageBatch: { key: 'office', start: 0 } });
  expect(await save()).toMatch(new RegExp(`${doubt}:\nvpk-f01, A$`));
  expect(lotsOnServer()).toBe('A B');
});

test('tells the user if a removed unit stays on the server, because a colleague may have recorded it', async () => {
  await scan('X');
  await save();
  await insertUsage(await open(), { ...unit, catalog: 'vpk-f01', lotCode: 'A', rfid: '901' });
  await save('answer');
  changeTo(colleague);
  await refresh(colleague);
  await remove('X');
  await save();
  changeTo(me);
  await remove('A');
  expect(await save()).toMatch(new RegExp(`${doubt}:\nvpk-f01, A$`));
  expect(lotsOnServer()).toBe('A');
});

test('tells the user if a colleague has added an equal unit since the user removed theirs', async () => {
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

test('completes a save if a colleague changes the usage in the meantime', async () => {
  await scan('A');
  await save();
  await scan('B');
  await company.dev('reply', { service, body: { errorCode: '1' } });
  expect(await save()).toBe('');
  expect(lotsOnServer()).toBe('A B');
});

test('also sends a unit that is stored while the usage is being sent', async () => {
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

test('does not add a unit twice if the server refuses the repeated request', async () => {
  await scan('A');
  await company.dev('reply', { service, drop: 'after' });
  await company.dev('reply', { service, body: { errorCode: '1' } });
  await saveCase(await open());
  expect(lotsOnServer()).toBe('A');
});

test('removes only the right unit, even if the removal gets no answer', async () => {
  await scan('A');
  await save('answer');
  await remove('A');
  await record('X');
  // The server refuses the first request, because the colleague has changed the usage. The answer to the second
  // request, with the merged usage, is lost.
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
    changeTo(user);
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
      // Both users can remove the same unit.
      if (!usageItemId || !removed.has(usageItemId)) entered.splice(entered.indexOf(lotCode ?? ''), 1);
      removed.add(usageItemId ?? 0);
      log.push(`  ${lotCode} ${usageItemId}`);
    } else {
      signIn(user);
      changeTo(user);
    }
    if (random() < 0.8) await saveAndLog(pick([undefined, undefined, 'request', 'answer']));
  }
  for (const user of [...users, ...users]) {
    changeTo(user);
    await saveAndLog();
  }
  return { entered: entered.sort(), log: log.join('\n') };
}

const firstSeed = Number(process.env.WALK_SEED ?? 1);
const walks = Number(process.env.WALKS ?? 10);

/**
 * `WALK_SEED=7 WALKS=100 npx vitest run twoPhones` simulates other random steps. In a few walks out of several hundred,
 * a unit is on the server twice, because its save got no answer and a colleague has changed the usage meanwhile. The
 * app then asks the user to check the unit.
 */
test.each<[string, readonly number[], (user: number) => readonly string[]]>([
  ['one user alone', [me], () => [...'ABCDEF']],
  ['two users with different lots', [me, colleague], (user) => [...'ABCDEF'].map((lot) => `${lot}${user}`)],
  [
    'two users with the same lots, except for doubtful units that they are told about',
    [me, colleague],
    () => [...'ABCDEF'],
  ],
])(
  'has all units on the server that were entered by %s',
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
