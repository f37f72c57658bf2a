/**
 * Simulates a representative's day on one phone as a random sequence of steps. At any step, the app can be closed or
 * updated, the user can be signed out, another user can sign in, and requests and replies can be lost. In the end, the
 * server must have each entry exactly once, except for the entries that the representative has dropped.
 *
 * `WALK_SEED=7 WALKS=300 WALK_STEPS=40 npx vitest run dayWalk` simulates other days.
 */
import { expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { downloadCase } from '../../src/bl/case/downloadCase.ts';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { beginCase } from '../../src/bl/case/newCase.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { preparePhoto, sendWaitingPhotos, updatePhoto } from '../../src/bl/case/waitingPhotos.ts';
import { casePurge } from '../../src/bl/sync/casePurge.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { insertUsage, removeByIds } from '../../src/bl/usage/usage.ts';
import { caseEntries } from '../../src/database/case/caseEntries.ts';
import { executeReader } from '../../src/database/commands.ts';
import { callEngine } from '../../src/database/connection.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { usage } from '../../src/database/usage/usage.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { countSteps, death } from './appDeath.ts';
import { emptyTables, unit } from './caseSample.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { randomNumbers } from './randomNumbers.ts';

/**
 * Vitest moves `vi.mock` calls to the top of the module, so the mock must read `clock` when
 * `uptime` is called, not when the mock is created.
 */
const clock = { time: 0 };
vi.mock(import('../../src/core/uptime.ts'), () => ({ uptime: () => clock.time }));
// Pauses end at once, so that waiting in the app's code does not slow down the walk.
vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));
// Each call still reaches the real function. The mock around it is what `countSteps` receives, so
// that the app can be closed at a chosen step.
vi.mock(import('../../src/database/connection.ts'), async (load) => {
  const connection = await load();
  return { ...connection, callEngine: vi.fn(connection.callEngine) as never };
});
// Node cannot process pictures.
let pictures = 0;
vi.mock(import('../../src/platform/pictures.ts'), async (load) => ({
  ...(await load()),
  // Each picture is one character longer than the last, so no two photos have the same content.
  compressUntilSizeAndResolutionLimit: async () => btoa('p'.repeat(++pictures)),
  thumbnail: async () => 'small',
}));

startEmpty();

const colleague = 1008;
/**
 * The requests whose replies can be lost. The same list is used after each step to take the faults
 * back, so a service added here is covered in both places.
 */
const services = [
  'updateCaseHeaderNewV2',
  'updateCaseUsageItemsV2',
  'getCaseService',
  'updatePhoto',
] as const;

/** The entries in a case. */
interface Plan {
  readonly po: string;
  readonly notes: readonly string[];
  readonly lots: readonly string[];
}
/**
 * Several cases can share this object, because a plan is replaced by a changed copy and not
 * changed in place.
 */
const nothing: Plan = { po: '', notes: [], lots: [] };

/**
 * What the test expects of one case. It is kept apart from the app's data, so that the phone and
 * the server can both be compared with it.
 */
interface Planned {
  /** Undefined if the case was created on the phone. */
  onServer: SurgicalCase | undefined;
  /**
   * The entries that the server must have in the end.
   */
  saved: Plan;
  /** All entries that the user sees, saved or not. */
  seen: Plan;
  /**
   * Counted apart from the plan, because dropping a case takes back its entries but not its
   * photos.
   */
  photos: number;
}

const firstSeed = Number(process.env.WALK_SEED ?? 1);
const walks = Number(process.env.WALKS ?? 5);
const steps = Number(process.env.WALK_STEPS ?? 25);

/**
 * Uses the real timer, because `pause` is mocked in this module.
 */
const idle = () => new Promise((resolve) => setTimeout(resolve, 15));

/**
 * Simulates one day and returns the expected cases with a log of the steps. The choices made here
 * come from one generator, so the same seed repeats them. An added or moved call of `random` or
 * `pick` gives each seed a different day.
 */
async function walk(seed: number) {
  const random = randomNumbers(seed);
  // Returns undefined for an empty list in spite of its type; `remove` relies on this when a case
  // has no units.
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const log: string[] = [];
  let count = 0;
  let sessions = 0;
  const mine = [...company.company.sample.cases.values()].filter(
    ({ salesRepId, statusId }) => salesRepId === me && statusId === 1,
  );
  // Empties the entries of two cases directly in the server's data, so that only entries from the
  // walk are counted. The object itself is kept in `onServer`, and the final check reads the
  // server's state from it.
  const known = mine.slice(0, 2).map((onServer): Planned => {
    Object.assign(onServer, { purchaseOrder: '', notes: [], usage: [], usageStatus: 0, photos: [] });
    return { onServer, saved: nothing, seen: nothing, photos: 0 };
  });
  const all = [...known];
  /** The case that is open on the phone. */
  let at: Planned | undefined;

  // Sorted, because the order of units does not matter. The plans keep their lots sorted in the
  // same way.
  const lotsOf = async (caseId: number) =>
    (await usage.selectUsagesByCaseId(me, caseId)).map(({ lotCode }) => lotCode ?? '').sort();

  /** Returns the entries that the user sees. `record.notes` contains only the unsaved note. */
  async function read(openCase: OpenCase, { saved }: Planned): Promise<Plan> {
    const { id, record } = openCase;
    return {
      po: record.po,
      notes: record.notes
        ? [...saved.notes.filter((note) => note !== record.notes), record.notes]
        : saved.notes,
      lots: await lotsOf(id),
    };
  }

  // Stands for starting the app and signing in with a new session. The interrupted visit is told
  // of the user first. On line, marked cases and waiting photos are then sent before old cases are
  // purged, and only at the end is the interrupted case opened again.
  async function takePhone(userId: number): Promise<void> {
    currentCase.close();
    clock.time += 120_000;
    const sessionId = `S${userId}-${++sessions}`;
    currentSession.save({ ...currentSession.select(), userId, sessionId });
    await interruptedVisit.signIn(currentSession.select());
    if (setUp.get()?.appMode === 'onLine') {
      const notice = await uploadMarkedCases(currentSession.select());
      if (notice) log.push(`  ${notice.text}`);
      await sendWaitingPhotos(currentSession.select());
    }
    await casePurge.removeOldCases();
    const resumed = await interruptedVisit.resume(() => true);
    for (const { text } of resumed?.waits ?? []) log.push(`  waits: ${text}`);
  }

  /** Runs the work. Returns true if the app was closed before the work has ended. */
  async function maybeKilled(work: () => Promise<unknown>): Promise<boolean> {
    // In about three of ten runs, the app is closed after 1 to 40 steps.
    if (random() < 0.3) death.left = 1 + Math.floor(random() * 40);
    // An error is only logged, because closing the app makes the work fail and a lost reply can do
    // so too. The comparisons after sign-in and at the end of the day decide whether something is
    // wrong.
    await work().catch((error) => log.push(`  ${error}`));
    const isDead = death.left <= 0;
    // Work that was already under way must come to an end while the app still counts as closed. If
    // the counter were set back first, this work could go on as if nothing had happened.
    if (isDead) await idle();
    death.left = Number.POSITIVE_INFINITY;
    if (isDead) log.push('  killed');
    return isDead;
  }

  async function signIn(): Promise<void> {
    // The sign-in can be interrupted as well, so it is repeated until one attempt runs to its end.
    while (await maybeKilled(() => takePhone(me)));
    const openCase = currentCase.get();
    log.push(`  open: ${openCase?.id} ${openCase?.record.po}`);
    if (!at) return;
    // Units count as saved, because the app sends them even if the user did not save the case.
    at.saved = { ...at.saved, lots: at.seen.lots };
    // The comparison as text works because the copies keep the order of the properties and the
    // lots are sorted.
    const isUnsaved = JSON.stringify(at.seen) !== JSON.stringify(at.saved);
    if (isUnsaved && !openCase)
      throw new Error(`The case with ${JSON.stringify(at.seen)} is not open again.`);
    // An open case must show exactly what the user last saw. If no case is open and nothing was
    // unsaved, the user is simply no longer in a case.
    if (openCase) expect(await read(openCase, at)).toEqual(at.seen);
    else at = undefined;
  }

  const interruptions = {
    // Does nothing itself, because the sign-in that follows each interruption is the whole effect.
    timeOut: async () => undefined,
    async colleague() {
      // The mode is read before the colleague signs in and set again afterwards, so that this
      // interruption does not also change whether the phone is on line.
      const { appMode = 'onLine' } = setUp.get() ?? {};
      await takePhone(colleague);
      // A colleague must not see the case that the representative had open.
      expect(currentCase.get()).toBeUndefined();
      setUp.set({ ...defaultPreferences, appMode });
    },
    async update() {
      // An update deletes all sent cases. Off line, they could not be downloaded again.
      if (setUp.get()?.appMode !== 'onLine') return;
      // With an older version stored, `createCustomer` treats the database as one from before an
      // update.
      localEntries.setItem('northVersionSchema', '24.11.0');
      await createCustomer('north');
    },
    async network() {
      const isOnLine = setUp.get()?.appMode === 'onLine';
      setUp.set({ ...defaultPreferences, appMode: isOnLine ? 'offLine' : 'onLine' });
    },
  };

  async function save(openCase: OpenCase, plan: Planned): Promise<void> {
    const isDead = await maybeKilled(async () => {
      const { result, notice } = await saveCase(openCase);
      log.push(`  ${result} ${notice?.text ?? ''}`);
    });
    // If the app was closed before the case was stored, the entries are still unsaved, in `caseEntries`.
    const isStored = !isDead || !(await caseEntries.select(me, openCase.id));
    // This must come before `signIn`, which compares the case on the phone with the plan.
    if (isStored) plan.saved = plan.seen;
    // After an interruption, `at` must stay set, because `signIn` uses it to check that no entry
    // was lost.
    if (!isDead) at = undefined;
    if (isDead) await signIn();
    else currentCase.close();
  }

  const inCase = {
    async po(openCase: OpenCase, plan: Planned) {
      const po = `PO ${++count}`;
      changeCase(openCase, { po });
      plan.seen = { ...plan.seen, po };
    },
    async note(openCase: OpenCase, plan: Planned) {
      // The record has room for one unsaved note, so a second one would replace the first.
      if (openCase.record.notes) return;
      const notes = `note ${++count}`;
      changeCase(openCase, { notes });
      plan.seen = { ...plan.seen, notes: [...plan.seen.notes, notes] };
    },
    async scan(openCase: OpenCase, plan: Planned) {
      // Units are stored under the id of their case, so a case with the id 0 cannot take one yet.
      if (openCase.id === 0) return;
      const lotCode = `L${++count}`;
      await insertUsage(openCase, { ...unit, catalog: 'VPK-F01', inventoryLoc: 3921, shipTo: 3921, lotCode });
      plan.seen = { ...plan.seen, lots: [...plan.seen.lots, lotCode].sort() };
    },
    async remove(openCase: OpenCase, plan: Planned) {
      const one = pick(await usage.selectUsagesByCaseId(me, openCase.id));
      if (!one) return;
      await removeByIds(openCase, one.id);
      // Lot codes come from a growing counter, so the filter takes out exactly one unit.
      plan.seen = { ...plan.seen, lots: plan.seen.lots.filter((lot) => lot !== one.lotCode) };
    },
    async photo(openCase: OpenCase, plan: Planned) {
      if (openCase.id < 2000) return;
      const photo = await preparePhoto(openCase, new Blob());
      // Counted before the upload: once a photo is prepared, it must reach the server even if the
      // app is closed during `updatePhoto`.
      plan.photos++;
      const isDead = await maybeKilled(async () => photo && updatePhoto(photo));
      if (isDead) await signIn();
    },
    save,
    async drop(openCase: OpenCase, plan: Planned) {
      await revertCase(openCase);
      currentCase.close();
      // The unsaved entries are given up, so the server must not get them.
      plan.seen = plan.saved;
      at = undefined;
    },
  };

  async function open(): Promise<void> {
    const isNew = random() < 0.3;
    at = isNew ? { onServer: undefined, saved: nothing, seen: nothing, photos: 0 } : pick(known);
    if (at.onServer) {
      const { id } = at.onServer;
      // The download can fail off line or because of a lost reply. The copy on the phone is then
      // opened, if there is one; otherwise the step ends without an open case.
      await downloadCase(id).catch(() => undefined);
      const openCase = await openStoredCase(id);
      if (!openCase) at = undefined;
      return;
    }
    all.push(at);
    // A new case borrows the hospital, physician and procedure of a known case, so that its ids
    // exist in the company's data.
    const [like] = known as [Planned];
    const { hospitalId, physicianId, procedureId } = like.onServer as SurgicalCase;
    await beginCase('consignment', 'list');
    const openCase = currentCase.get() as OpenCase;
    openCase.branch = { id: company.company.sample.hospitals[0]?.branchId ?? 0, name: '' };
    // The number of cases gives each new case its own time. The first one is the third in `all`,
    // after the two known cases, and gets 08:03.
    changeCase(openCase, {
      surgeryDate: '2031-05-06',
      surgeryTime: `08:${String(all.length).padStart(2, '0')}`,
      salesRep: { id: me, name: 'Me' },
      hospital: { id: hospitalId, name: 'Hospital' },
      physician: { id: physicianId, name: 'Physician' },
      procedure: { id: procedureId, name: 'Procedure' },
    });
    // A new case gets its number at once, because the final check finds it on the server only by
    // this number.
    await inCase.po(openCase, at);
  }

  for (let step = 0; step < steps; step++) {
    // The fault is chosen even if it is not used. Either the request or only the reply is lost,
    // once or twice in a row.
    const fault = { service: pick(services), drop: pick(['before', 'after']), times: pick([1, 2]) };
    if (random() < 0.3) await company.dev('reply', fault);
    const openCase = currentCase.get();
    const name = pick(Object.keys(inCase) as (keyof typeof inCase)[]);
    log.push(openCase ? `${name} ${openCase.id}` : 'open');
    if (openCase && at) await inCase[name](openCase, at);
    else await open();
    // Takes back faults that the step has not used up, so that they do not hit the next sign-in.
    for (const service of services) await company.dev('reply', { service, times: 0 });
    if (random() < 0.3) {
      // Wait until the last entry is stored, because a phone does not close an app at the moment of a touch.
      await executeReader('customer', 'SELECT 1');
      const interruption = pick(Object.keys(interruptions) as (keyof typeof interruptions)[]);
      log.push(interruption);
      await interruptions[interruption]();
      await signIn();
    }
  }
  setUp.set({ ...defaultPreferences, appMode: 'onLine' });
  // The last sign-ins do not go through `maybeKilled`, so nothing interrupts them. Several rounds
  // give waiting entries more than one chance to be sent, and a case that opens again is saved.
  for (let time = 0; time < 3; time++) {
    await takePhone(me);
    const openCase = currentCase.get();
    if (openCase) await saveCase(openCase);
    if (openCase && at) at.saved = at.seen;
  }
  return { all, log };
}

test('the server has everything that a representative has entered in a day with many interruptions', async () => {
  countSteps(callEngine);
  for (let seed = firstSeed; seed < firstSeed + walks; seed++) {
    // Server, tables and preferences start afresh for each seed, so that a failing seed can be run
    // alone with `WALK_SEED`.
    await company.dev('reset');
    await emptyTables();
    setUp.set({ ...defaultPreferences, appMode: 'onLine' });
    const { all, log } = await walk(seed).catch((error) => {
      throw new Error(`seed ${seed}: ${error}`);
    });
    const text = `seed ${seed}\n${log.join('\n')}`;
    for (const { onServer, saved, photos } of all) {
      const found = onServer
        ? [onServer]
        : [...company.company.sample.cases.values()].filter(
            ({ purchaseOrder }) => purchaseOrder === saved.po,
          );
      // A new case without a saved number was never stored, so the server need not have it.
      if (!onServer && !saved.po) continue;
      // None would mean that a case was lost, and two that it was sent again as a new case.
      expect(found.length, text).toBe(1);
      const [one] = found as [SurgicalCase];
      const onIt = {
        po: one.purchaseOrder,
        notes: one.notes.map(({ text: note }) => note),
        lots: one.usage.map(({ lotCode }) => lotCode).sort(),
        photos: one.photos.length,
      };
      // The notes are compared in the order in which they were entered, the lots without regard to
      // order, and the photos only by number.
      expect(onIt, text).toEqual({ ...saved, photos });
    }
  }
}, 3_600_000);
