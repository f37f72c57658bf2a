/**
 * Works on cases in a random order, while answers are slow or lost, and the office and a colleague change the cases. At
 * the end, the server must have each entry exactly once, and the device must have the same units as the server. Only a
 * unit that the app has asked the user to check may be there twice.
 * `WALK_SEED=7 WALK_STEPS=300 npx vitest run caseWalk` runs other and more steps.
 */
import { expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { updatePricingUsageItems } from '../../src/bl/pricing/pricing.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { insertUsage, removeByIds } from '../../src/bl/usage/usage.ts';
import { executeReader } from '../../src/database/commands.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { usage } from '../../src/database/usage/usage.ts';
import type { UsageRow } from '../../src/database/usage/usageReads.ts';
import { unit } from './caseSample.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { randomNumbers } from './randomNumbers.ts';

vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));
const clock = { time: 0 };
vi.mock(import('../../src/core/uptime.ts'), () => ({ uptime: () => clock.time }));

startEmpty();

/** The values that a case must have at the end. */
interface Expected {
  /** The values by the names of the fields on the server. */
  readonly fields: Map<string, string>;
  /** Changed fields that the server has not accepted yet. In these, the user's value must win. */
  readonly unsent: Set<string>;
  /**
   * The office's values in unsent fields. Such a value may stay if the server had stored the user's value, and only the
   * answer was lost.
   */
  readonly later: Map<string, string>;
  readonly notes: Set<string>;
  readonly lots: Set<string>;
  /** The user's prices, by the lots of the units. */
  readonly prices: Map<string, number>;
}

const ownNotes = ({ notes }: SurgicalCase) =>
  notes.map(({ text }) => text).filter((text) => text.startsWith('note'));

const toExpected = (onServer: SurgicalCase): Expected => ({
  fields: new Map(fieldNames.map((name) => [name, onServer[name]])),
  unsent: new Set(),
  later: new Map(),
  notes: new Set(ownNotes(onServer)),
  lots: new Set(onServer.usage.map(({ lotCode }) => lotCode)),
  prices: new Map(),
});

/** The tested fields, by their names on the server. */
const fields = {
  purchaseOrder: (po: string) => ({ po }),
  caseReference: (manufacturerCaseId: string) => ({ manufacturerCaseId }),
} as const;
type Field = keyof typeof fields;
const fieldNames = Object.keys(fields) as Field[];

const services = [
  ...['updateCaseHeaderNewV2', 'updateCaseHeaderNewV2', 'updateCaseUsageItemsV2', 'getCaseService'],
  ...['updateCaseAdditionalMetaData', 'getCaseHeadersSchedule', 'getCaseTimestamps', 'getCaseNotes'],
];
const faults = [
  { drop: 'before' },
  { drop: 'after' },
  { drop: 'after', times: 26 },
  { status: 500 },
  { delay: 0.1 },
  { delay: 0.3 },
  { text: '<html>Sign in to the network</html>' },
];

async function walk(seed: number, steps: number): Promise<void> {
  const random = randomNumbers(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const cases = () => company.company.sample.cases;
  const log: string[] = [];
  onScreen.notice.listen(({ text }) => log.push(`  told: ${text}`));
  const expected = new Map<number, Expected>();
  const background: Promise<unknown>[] = [];
  let count = 0;
  const next = (name: string) => `${name}${++count}`;

  const refresh = () => loadingCaseFromTheServer('refresh').catch(() => undefined);
  // Keep only one unit of each lot, because this test identifies units by their lots.
  for (const one of cases().values()) {
    one.usage = [...new Map(one.usage.map((line) => [line.lotCode, line])).values()];
  }
  await refresh();
  const ids = (await executeReader<{ id: number }>('customer', 'SELECT id FROM caseHeaders')).map(
    ({ id }) => id,
  );
  for (const id of ids) {
    const onServer = cases().get(id) as SurgicalCase;
    if (onServer.usageStatus > 1) continue;
    expected.set(id, toExpected(onServer));
  }
  const walked = [...expected.keys()].filter((id) => cases().get(id)?.usage.length).slice(0, 2);

  let open: OpenCase | undefined;
  /** The user's changes since the case was opened or stored. */
  let entered = new Map<Field, string>();
  let note = '';
  const noLots = () => ({
    added: new Set<string>(),
    removed: new Set<string>(),
    priced: new Map<string, number>(),
  });
  let lots = noLots();
  /** In accepted cases, the office's values replace the user's from now on. */
  async function noteAccepted(): Promise<void> {
    for (const id of walked) if (!(await isUnsent(id))) expectedOf(id).unsent.clear();
  }
  /** Waits until all saves and syncs have ended. */
  async function settle(): Promise<void> {
    await Promise.all(background.splice(0));
    await noteAccepted();
  }
  const patients = new Set<string>();
  const forget = () => {
    entered = new Map();
    note = '';
    lots = noLots();
  };
  const expectedOf = (id: number) => expected.get(id) as Expected;
  const isUnsent = async (id: number) =>
    (await executeReader('customer', "SELECT 1 FROM caseHeaders WHERE noSave = '*' AND id = ?", [id]))
      .length > 0;

  /** Returns the unit's lot on the server, which a colleague may have corrected. */
  const lotOf = ({ id }: OpenCase, { usageItemId, lotCode }: UsageRow) =>
    cases()
      .get(id)
      ?.usage.find((line) => line.id === usageItemId)?.lotCode ??
    lotCode ??
    '';

  function keep({ id }: OpenCase): void {
    for (const [name, value] of entered) {
      expectedOf(id).fields.set(name, value);
      expectedOf(id).unsent.add(name);
      expectedOf(id).later.delete(name);
    }
    if (note) expectedOf(id).notes.add(note);
    for (const lot of lots.added) expectedOf(id).lots.add(lot);
    for (const lot of lots.removed) expectedOf(id).lots.delete(lot);
    for (const [lot, price] of lots.priced) expectedOf(id).prices.set(lot, price);
    forget();
  }

  async function endFaults(): Promise<void> {
    for (const service of services) await company.dev('reply', { service, times: 0 });
  }

  const actions: Record<string, () => Promise<unknown>> = {
    async open() {
      if (open) return;
      open = await openStoredCase(pick(walked));
      if (open) log.push(`  case ${open.id}`);
    },
    async enter() {
      if (!open) return;
      const name = pick(fieldNames);
      const value = next('mine');
      entered.set(name, value);
      changeCase(open, fields[name](value));
      log.push(`  ${name} ${value}`);
    },
    async note() {
      if (!open || open.record.notes) return;
      note = next('note');
      changeCase(open, { notes: note });
      log.push(`  ${note}`);
    },
    async scan() {
      if (!open) return;
      await settle();
      // Begin with "W", because the lots of the sample company begin with "L".
      const lotCode = next('W');
      await insertUsage(open, { ...unit, catalog: 'vpk-f01', lotCode, inventoryLoc: 3921, shipTo: 3921 });
      lots.added.add(lotCode);
      log.push(`  ${lotCode}`);
    },
    async remove() {
      if (!open) return;
      await settle();
      const units = await usage.selectUsagesByCaseId(me, open.id);
      if (units.length === 0) return;
      const one = pick(units);
      await removeByIds(open, one.id);
      const lot = lotOf(open, one);
      if (!lots.added.delete(lot)) lots.removed.add(lot);
      log.push(`  ${lot}`);
    },
    async price() {
      if (!open) return;
      await settle();
      const units = await usage.selectUsagesByCaseId(me, open.id);
      const known = units.filter(({ usageItemId }) => usageItemId);
      if (known.length === 0) return;
      const priced = pick(known);
      const lotCode = lotOf(open, priced);
      const sellingPrice = ++count;
      await updatePricingUsageItems(open, [
        { id: priced.id, sellingPrice, notes: '', code: { id: 811, name: '' } },
      ]);
      lots.priced.set(lotCode, sellingPrice);
      log.push(`  ${lotCode} costs ${sellingPrice}`);
    },
    async back() {
      if (!open) return;
      await settle();
      await revertCase(open);
      currentCase.close();
      open = undefined;
      forget();
    },
    async save() {
      if (!open) return;
      await settle();
      const saved = open;
      const isSlow = random() < 0.3;
      keep(saved);
      // Copy the record. Once the case is stored, `record` and `original` are the same object again.
      changeCase(saved, {});
      const save = saveCase(saved).then(({ result, notice }) =>
        log.push(`  saved: ${result} ${notice ?? ''}`),
      );
      if (isSlow) {
        // The user continues as soon as the case is stored, while it is still being sent.
        await vi.waitFor(() => expect(saved.record).toBe(saved.original), { timeout: 30_000 });
        background.push(save);
      } else await save;
    },
    /** New cases differ only in their patients. */
    async post() {
      if (open) return;
      const like = await openStoredCase(walked[0] ?? 0);
      currentCase.close();
      if (!like) return;
      const patient = next('Patient ');
      const caseIdentifier = { ...like.record.caseIdentifier, id: patient };
      const record = { ...like.record, caseIdentifier, caseStatusID: 1, notes: '', surgeryTime: '05:05' };
      patients.add(patient);
      const posted = { ...like, id: 0, record, original: record, usageStatus: 0, assignedProdSystems: '' };
      log.push(`  ${patient}: ${(await saveCase(posted)).result}`);
    },
    async leave() {
      if (
        !open ||
        open.record !== open.original ||
        lots.added.size + lots.removed.size + lots.priced.size > 0
      )
        return;
      currentCase.close();
      open = undefined;
    },
    async offLine() {
      setUp.set({ ...defaultPreferences, appMode: 'offLine' });
      await actions.save?.();
      setUp.set({ ...defaultPreferences, appMode: 'onLine' });
    },
    async sync() {
      const run = refresh();
      if (random() < 0.4) background.push(run);
      else await run;
    },
    async office() {
      // Wait until no case is being sent. A change by the office between the download and the upload of a save would be
      // lost.
      await settle();
      const id = pick(walked);
      const name = pick(fieldNames);
      const value = next('office');
      (cases().get(id) as SurgicalCase)[name] = value;
      await company.dev('touchCase', { caseId: id });
      if (expectedOf(id).unsent.has(name)) expectedOf(id).later.set(name, value);
      else {
        expectedOf(id).fields.set(name, value);
        expectedOf(id).later.delete(name);
      }
      log.push(`  ${id} ${name} ${value}`);
    },
    async colleague() {
      const id = pick(walked);
      const onServer = cases().get(id) as SurgicalCase;
      // The colleague does not change the user's units.
      const theirs = onServer.usage.filter(({ lotCode }) => !lotCode.startsWith('W'));
      if (theirs.length === 0) return;
      const like = pick(theirs);
      const { lots: expectedLots, prices } = expectedOf(id);
      const lotCode = next('C');
      const change = pick(['adds', 'deletes', 'corrects']);
      const others = onServer.usage.filter((line) => line !== like);
      if (change === 'adds') {
        const line = {
          ...like,
          id: company.company.sample.nextId(),
          lotCode,
          kitItemId: 0,
          type: 2,
        } as const;
        onServer.usage = [...others, like, line];
        expectedLots.add(lotCode);
      } else {
        const isExpected = expectedLots.delete(like.lotCode);
        onServer.usage = others;
        if (change === 'corrects') {
          onServer.usage.push({ ...like, lotCode, kitItemId: 0, type: 2 });
          if (isExpected) expectedLots.add(lotCode);
          for (const all of open?.id === id ? [prices, lots.priced] : [prices]) {
            const price = all.get(like.lotCode);
            if (price) all.set(lotCode, price);
          }
          if (open?.id === id && lots.removed.has(like.lotCode)) lots.removed.add(lotCode);
        }
      }
      onServer.usageTimestamp = next('9');
      onServer.lastUsageBatch = { key: 'colleague', start: 0 };
      await company.dev('touchCase', { caseId: id });
      log.push(`  ${id} ${change} ${like.lotCode} ${lotCode}`);
    },
    /**
     * The used items are reordered during a sync. The sync discards the user's changes, unless the case has units that
     * only this device has.
     */
    async lock() {
      if (open) return;
      await settle();
      await endFaults();
      const id = pick(walked);
      const onServer = cases().get(id) as SurgicalCase;
      const { usageStatus } = onServer;
      const wasUnsent = await isUnsent(id);
      onServer.usageStatus = 2;
      await refresh();
      onServer.usageStatus = usageStatus;
      if (!wasUnsent) return;
      log.push(`  ${id}`);
      if (!(await isUnsent(id))) expected.set(id, toExpected(onServer));
      else expect(await usage.hasOwn(me, id), log.join('\n')).toBe(true);
    },
    async fault() {
      const order = { service: pick(services), ...pick(faults) };
      await company.dev('reply', order);
      log.push(`  ${JSON.stringify(order)}`);
    },
    async wait() {
      clock.time += 120_000;
      await settle();
    },
  };
  const names = Object.keys(actions);

  for (let step = 0; step < steps; step++) {
    const name = pick(names);
    log.push(`${step} ${name}`);
    await actions[name]?.();
    await noteAccepted();
  }
  await actions.back?.();
  await settle();
  // Wait for a new second, because the server's time stamps have no smaller unit.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  for (const caseId of walked) await company.dev('touchCase', { caseId });
  await endFaults();
  for (let round = 0; round < 3; round++) {
    clock.time += 120_000;
    await refresh();
  }
  const unsent = await executeReader('customer', "SELECT id FROM caseHeaders WHERE noSave = '*'");
  const message = `seed ${seed}\n${log.join('\n')}`;
  /**
   * True if the app has asked the user to check how many units of the lot were used. It asks if an upload got no answer
   * and a colleague has changed the usage since. It then sends the unit again, because it must not lose the unit.
   */
  const isInDoubt = (lot: string) =>
    new RegExp(`Please check how many were used:(\n.+, .+)*\n.+, ${lot}\\b`).test(message);
  expect(unsent, message).toEqual([]);
  const posted = [...cases().values()].map(({ patient }) => patient).filter((name) => patients.has(name));
  expect(posted.sort(), message).toEqual([...patients].sort());
  for (const id of walked) {
    const onServer = cases().get(id) as SurgicalCase;
    const { fields: values, later, notes, lots: expectedLots, prices } = expectedOf(id);
    const lotsOnServer = onServer.usage.map(({ lotCode }) => lotCode);
    const doubled = lotsOnServer.filter(
      (lot, index) => isInDoubt(lot) && (!expectedLots.has(lot) || lotsOnServer.indexOf(lot) < index),
    );
    const dueLots = [...expectedLots, ...doubled].sort();
    expect(
      {
        id,
        fields: fieldNames.map((name) => onServer[name]),
        notes: ownNotes(onServer).sort(),
        lots: lotsOnServer.toSorted(),
        prices: onServer.usage.map(({ lotCode, price }) => [lotCode, price]).sort(),
      },
      message,
    ).toEqual({
      id,
      fields: fieldNames.map((name) =>
        later.get(name) === onServer[name] ? later.get(name) : values.get(name),
      ),
      notes: [...notes].sort(),
      lots: dueLots,
      // The user may have changed the price of only one of two units with the same lot.
      prices: onServer.usage
        .map(({ lotCode, price }) => [
          lotCode,
          doubled.includes(lotCode) ? price : (prices.get(lotCode) ?? price),
        ])
        .sort(),
    });
    const stored = await usage.selectUsagesByCaseId(me, id);
    expect(stored.map(({ lotCode }) => lotCode).sort(), message).toEqual(dueLots);
  }
}

const seed = Number(process.env.WALK_SEED ?? 1);
const steps = Number(process.env.WALK_STEPS ?? 100);
const walks = Number(process.env.WALKS ?? 1);

test.each(Array.from({ length: walks }, (_, index) => seed + index))(
  'has all entries on the server and on the device after random work on cases (seed %i)',
  (one) => walk(one, steps),
  600_000,
);
