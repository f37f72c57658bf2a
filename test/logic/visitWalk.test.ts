/**
 * Simulates two users and the office who work on the same case in random steps. The users are signed out, or the app is
 * closed, before they save, and answers are late or lost. In the end, the server and both phones must have each saved
 * entry exactly once, unless a message has told a user that the entry may be missing or doubled.
 *
 * `WALK_SEED=7 WALKS=500 WALK_STEPS=40 npx vitest run visitWalk` simulates other walks.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Kit, SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { acceptSignature, readSignature } from '../../src/bl/case/caseSignatures.ts';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { openStoredCase } from '../../src/bl/case/openStoredCase.ts';
import { revertCase } from '../../src/bl/case/revertCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { updatePricingUsageItems } from '../../src/bl/pricing/pricing.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { submitScan } from '../../src/bl/usage/scanEntry.ts';
import { changeLine, getEntries, removeByIds } from '../../src/bl/usage/usage.ts';
import { completeAddItems } from '../../src/bl/usage/usageChoices.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { usage } from '../../src/database/usage/usage.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { KitItemsV2 } from '../../src/synchronization/case/kitItemsDownload.ts';
import { referenceDownloads } from '../../src/synchronization/lists/referenceDownloads.ts';
import { emptyTables } from './caseSample.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { plannedThings, type Thing } from './plannedThings.ts';
import { randomNumbers } from './randomNumbers.ts';

vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));
// Only a browser can draw signatures.
vi.mock(import('../../src/platform/signaturePicture.ts'), () => ({
  signaturePicture: async () => 'cGljdHVyZQ==',
}));

startEmpty();

const colleague = 1008;
const phones = [me, colleague] as const;
const services = ['updateCaseHeaderNewV2', 'updateCaseUsageItemsV2', 'getCaseService'] as const;

let onServer: SurgicalCase;
const things = plannedThings(() => onServer);

/** A change of a planned value, by a user or the office. */
interface Entry {
  readonly thing: Thing;
  /** The value that the person saw before the change. */
  readonly from: string;
  readonly to: string;
}

const nothingEntered = () => ({
  openCase: undefined as OpenCase | undefined,
  plans: new Map<Thing, Entry>(),
  note: '',
  /** The labels of added units, by the ids of their rows. */
  added: new Map<number, string>(),
  removed: [] as string[],
  /** The notes and prices of units, by lot and kind of value, such as "L1X notes". */
  values: new Map<string, string>(),
  signer: '',
});

/** A phone with its user's entries since the last save. */
interface Phone extends ReturnType<typeof nothingEntered> {
  readonly userId: number;
  sessions: number;
}

const newPhone = (userId: number): Phone => ({ ...nothingEntered(), userId, sessions: 1 });

/** The lot of all items in the kit. Only their tags differ. */
const kitLot = 'K1';

interface Unit {
  readonly lotCode: string | null;
  readonly rfid: string;
}
const labelOf = ({ lotCode, rfid }: Unit) => `${lotCode}${rfid && `#${rfid}`}`;

/** Continues the walk on this phone. */
function changeTo({ userId, sessions, openCase }: Phone): void {
  currentSession.save({ ...currentSession.select(), userId, sessionId: `S${userId}-${sessions}` });
  if (openCase) currentCase.set(openCase);
  else currentCase.close();
}

async function refresh(): Promise<void> {
  const { userId, sessionId } = currentSession.select();
  await caseDetailService('north', Number(userId), sessionId, undefined, onServer.id);
  await KitItemsV2('north', Number(userId), sessionId, [onServer.id]);
}

async function begin(): Promise<void> {
  const { sample } = company.company;
  onServer = [...sample.cases.values()].find(
    (one) => one.salesRepId === me && one.usageStatus === 1,
  ) as SurgicalCase;
  const item = sample.itemsByNumber.get('VPK-F01') as Kit['items'][0]['item'];
  const items = ['901', '902', '', ''].map((rfid, place) => ({
    id: 700_000 + place,
    item,
    lotCode: kitLot,
    rfid,
  }));
  Object.assign(onServer, {
    ...{ statusId: 1, surgeryTime: '2031||05||01||08||00', purchaseOrder: '', freight: 0 },
    ...{ systems: [], requestedItems: [], usage: [], notes: [] },
    ...{ salesRepSignature: undefined, accountSignature: undefined },
    kits: [{ id: 70_000, name: 'Kit', locationId: 1, statusId: 1, assignmentStatusId: 1, items }],
  } satisfies Partial<SurgicalCase>);
  for (const userId of phones) {
    changeTo(newPhone(userId));
    // The app needs the hospital's currency for new units.
    await referenceDownloads.hospitals('north', userId, currentSession.select().sessionId);
    await refresh();
  }
}
beforeEach(begin);

const namesOf = <Actions extends object>(actions: Actions) => Object.keys(actions) as (keyof Actions)[];

const firstSeed = Number(process.env.WALK_SEED ?? 1);
const walks = Number(process.env.WALKS ?? 5);
const steps = Number(process.env.WALK_STEPS ?? 20);

async function walk(seed: number, thingsOf: (place: number) => readonly Thing[]) {
  const random = randomNumbers(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const log: string[] = [];
  const entries: Entry[] = [];
  const notes: string[] = [];
  const lots: string[] = [];
  /** The tags that nobody has scanned yet. Each tag belongs to one physical item. */
  const tags = new Set(['901', '902']);
  const signers: string[] = [];
  const values = new Map<string, string[]>();
  const devices = phones.map(newPhone);
  let count = 0;
  onScreen.notice.listen((notice) => void log.push(`  notice: ${notice.text}`));

  /**
   * From now on, expects the changed usage on the server, even if the user is signed out, or the app is closed, before
   * a save.
   */
  function keepAdded(phone: Phone): void {
    for (const label of phone.added.values()) {
      lots.push(label);
      const key = `${label} notes`;
      const text = phone.values.get(key);
      if (text) values.set(key, [text]);
      phone.values.delete(key);
    }
    phone.added.clear();
    for (const label of phone.removed) if (lots.includes(label)) lots.splice(lots.indexOf(label), 1);
    for (const [key, value] of phone.values) values.set(key, [...(values.get(key) ?? []), value]);
    if (phone.signer) signers.push(phone.signer);
    Object.assign(phone, { removed: [], values: new Map(), signer: '' });
  }

  function keep(phone: Phone): void {
    keepAdded(phone);
    entries.push(...[...phone.plans.values()].filter(({ from, to }) => from !== to));
    if (phone.note) notes.push(phone.note);
    Object.assign(phone, { ...nothingEntered(), openCase: phone.openCase });
  }

  const unitsOf = ({ userId }: Phone) => usage.selectUsagesByCaseId(userId, onServer.id);

  async function signIn(phone: Phone): Promise<void> {
    phone.sessions++;
    changeTo(phone);
    await interruptedVisit.signIn(currentSession.select());
    log.push(`  sync: ${(await uploadMarkedCases(currentSession.select()))?.text ?? ''}`);
    await refresh().catch((error) => log.push(`  ${error}`));
    await interruptedVisit.resume(() => true);
    phone.openCase = currentCase.get();
    log.push(`  open: ${phone.openCase?.id}`);
  }

  async function save(phone: Phone, openCase: OpenCase): Promise<void> {
    keep(phone);
    const { result, notice } = await saveCase(openCase);
    log.push(`  ${result} ${notice?.text ?? ''}`);
  }

  const newValue = ({ name }: Thing) =>
    !name.startsWith('Surgery') && random() < 0.2 ? '' : String(++count);

  const whileAway = {
    async open(phone: Phone) {
      if (random() < 0.5) await refresh().catch(() => undefined);
      phone.openCase = await openStoredCase(onServer.id);
    },
    async sync() {
      log.push(`  ${(await uploadMarkedCases(currentSession.select()))?.text ?? ''}`);
      await refresh().catch(() => undefined);
    },
    signIn,
  };

  const inCase = {
    async plan({ plans }: Phone, openCase: OpenCase, place: number) {
      const thing = pick(thingsOf(place));
      const from = plans.get(thing)?.from ?? thing.see(openCase);
      thing.enter(openCase, newValue(thing));
      plans.set(thing, { thing, from, to: thing.see(openCase) });
      log.push(`  ${thing.name} ${from} > ${thing.see(openCase)}`);
    },
    async note(phone: Phone, openCase: OpenCase) {
      if (openCase.record.notes) return;
      phone.note = `note ${++count}`;
      changeCase(openCase, { notes: phone.note });
    },
    /** Scans up to three items, by label or tag. */
    async scan(phone: Phone, openCase: OpenCase, place: number) {
      await completeAddItems(openCase);
      for (let items = pick([1, 2, 3]); items > 0; items--) {
        const isOfKit = random() < 0.5;
        const tag = isOfKit && random() < 0.5 ? `90${place}` : '';
        const rfid = tags.delete(tag) ? tag : '';
        const item = rfid
          ? { catalog: '', lot: '' }
          : { catalog: 'VPK-F01', lot: isOfKit ? kitLot : `L${++count}X` };
        const ids = (await unitsOf(phone)).map(({ id }) => id);
        const { result } = await submitScan(openCase, { ...item, rfid, quantity: 1 });
        const row = (await unitsOf(phone)).find(({ id }) => !ids.includes(id));
        if (row) phone.added.set(row.id, labelOf(row));
        else tags.add(rfid);
        log.push(`  ${item.lot}#${rfid} ${result}`);
      }
    },
    async remove(phone: Phone, openCase: OpenCase, place: number) {
      // Only one user removes equal units of the kit, so that both users never remove the same unit.
      const one = pick((await unitsOf(phone)).filter((row) => place === 1 || labelOf(row) !== kitLot));
      if (!one) return;
      await removeByIds(openCase, one.id);
      for (const name of ['notes', 'price']) phone.values.delete(`${labelOf(one)} ${name}`);
      if (!phone.added.delete(one.id)) phone.removed.push(labelOf(one));
      log.push(`  ${labelOf(one)}`);
    },
    async remark(phone: Phone, openCase: OpenCase) {
      const line = pick((await getEntries(openCase)).filter(({ lotCode }) => lotCode !== kitLot));
      if (!line) return;
      const { inventoryLoc, shipTo, replShipMethod } = line;
      const places = {
        inventoryLoc: inventoryLoc ?? 0,
        shipTo: shipTo ?? 0,
        replShipMethod: replShipMethod ?? 0,
      };
      const text = `remark ${++count}`;
      await changeLine(openCase, line, { quantity: 1, ...places, notes: text });
      phone.values.set(`${line.lotCode} notes`, text);
      log.push(`  ${line.lotCode} ${text}`);
    },
    async price(phone: Phone, openCase: OpenCase) {
      const known = (await unitsOf(phone)).filter((row) => row.lotCode !== kitLot && row.usageItemId);
      const one = pick(known);
      if (!one) return;
      const price = { sellingPrice: ++count, notes: one.notes ?? '', code: { id: 811, name: '' } };
      await updatePricingUsageItems(openCase, [{ id: one.id, ...price }]);
      phone.values.set(`${one.lotCode} price`, String(price.sellingPrice));
      log.push(`  ${one.lotCode} costs ${price.sellingPrice}`);
    },
    async sign(phone: Phone, openCase: OpenCase) {
      if ((await readSignature(openCase, 'account')).name) return;
      phone.signer = `Dr. ${++count}`;
      await acceptSignature(openCase, 'account', phone.signer, '[]');
      log.push(`  ${phone.signer}`);
    },
    save,
    async goBack(phone: Phone, openCase: OpenCase) {
      await revertCase(openCase);
      Object.assign(phone, nothingEntered());
    },
    /** Signs the user out, sometimes during a save, and in again. */
    async signOut(phone: Phone, openCase: OpenCase) {
      const isSaving = random() < 0.3;
      if (isSaving) await company.dev('reply', { service: pick(services), delay: 0.05 });
      const saving = isSaving ? save(phone, openCase) : undefined;
      if (isSaving) await new Promise((resolve) => setTimeout(resolve, random() * 60));
      phone.openCase = undefined;
      keepAdded(phone);
      if (random() < 0.5) await saving;
      await signIn(phone);
      await saving;
    },
    async closeApp(phone: Phone) {
      phone.openCase = undefined;
      keepAdded(phone);
      await signIn(phone);
    },
  };

  const mostly = ['scan', 'scan', 'scan', 'save'] as const;

  for (let step = 0; step < steps; step++) {
    if (random() < 0.15) {
      const thing = pick(thingsOf(0));
      const from = thing.read();
      thing.plan(newValue(thing));
      if (thing.read() !== from) entries.push({ thing, from, to: thing.read() });
      log.push(`office: ${thing.name} ${from} > ${thing.read()}`);
      continue;
    }
    const place = pick([1, 2]);
    const phone = devices[place - 1] as Phone;
    changeTo(phone);
    const fault = { service: pick(services), drop: pick(['before', 'after']), times: pick([1, 2, 26]) };
    const isFaulty = random() < 0.3;
    if (isFaulty) await company.dev('reply', fault);
    const name = phone.openCase ? pick([...namesOf(inCase), ...mostly]) : pick(namesOf(whileAway));
    log.push(`${phone.userId} ${name} ${isFaulty ? JSON.stringify(fault) : ''}`);
    if (phone.openCase) await inCase[name as keyof typeof inCase](phone, phone.openCase, place);
    else await whileAway[name as keyof typeof whileAway](phone);
    for (const service of services) await company.dev('reply', { service, times: 0 });
    log.push(`  server: ${onServer.usage.map((line) => `${labelOf(line)} ${line.kitItemId || ''}`)}`);
  }
  for (const phone of [...devices, ...devices]) {
    changeTo(phone);
    log.push(`${phone.userId} at last`);
    await signIn(phone);
    const openCase = phone.openCase ?? (await openStoredCase(onServer.id));
    if (openCase) await save(phone, openCase);
    phone.openCase = undefined;
  }
  for (const phone of devices) {
    changeTo(phone);
    await refresh();
  }
  return { entries, notes, lots, values, signers, log: log.join('\n') };
}

type Walked = Awaited<ReturnType<typeof walk>>;

/** Describes lost planned values, notes and signatures. `isTold` returns true if a message has named the value. */
function findLostPlans({ entries, notes, signers, log }: Walked, isTold: (thing: Thing) => boolean) {
  const isSeen = ({ thing, to }: Entry) =>
    entries.some((other) => other.thing === thing && other.from === to);
  const written = onServer.notes.map(({ text }) => text);
  return [
    ...entries
      .filter((entry) => entry.thing.read() !== entry.to && !isSeen(entry) && !isTold(entry.thing))
      .map(({ thing, from, to }) => `${thing.name} ${from} > ${to} is ${thing.read()}`),
    ...(written.sort().join() === notes.sort().join() ? [] : [`${written} instead of ${notes}`]),
    ...signers.filter(
      (name) =>
        name !== onServer.accountSignature?.name &&
        !log.includes(`signature of ${name} was not saved`) &&
        !log.includes(`signature of ${name} was deleted`),
    ),
  ];
}

/** Describes units whose notes or prices are wrong on the server. */
function findWrongValues({ values, log }: Walked): string[] {
  return onServer.usage.flatMap(({ lotCode, notes, price }) => {
    const isTold = log.includes(`\nVPK-F01, ${lotCode}:`);
    return Object.entries({ notes, price: String(price) }).flatMap(([name, value]) => {
      const entered = values.get(`${lotCode} ${name}`);
      const isRight = entered
        ? entered.at(-1) === value || (isTold && entered.includes(value))
        : name === 'price' || !value;
      return isRight ? [] : [`${name} of ${lotCode}: ${value} instead of ${entered}`];
    });
  });
}

test.each<[string, (place: number) => readonly Thing[]]>([
  ['different values', (place) => things.filter((_, index) => index % 3 === place)],
  ['the same values', () => things],
])(
  'loses no entry without a message if two interrupted users and the office change %s',
  async (name, thingsOf) => {
    let doubts = 0;
    for (let seed = firstSeed; seed < firstSeed + walks; seed++) {
      await company.dev('reset');
      await emptyTables();
      await begin();
      const walked = await walk(seed, thingsOf);
      const { lots, log } = walked;
      const message = `seed ${seed}\n${log}`;
      // In messages about used units, a lot follows the name.
      const isNamed = (thing: Thing) => new RegExp(`\n${thing.name}(:|$)`, 'm').test(log);
      if (name === 'different values') expect(things.filter(isNamed), message).toEqual([]);
      expect(findLostPlans(walked, isNamed), message).toEqual([]);
      // If a message has asked the user to count the units, their number can be wrong.
      if (/check how many were used|so they count only once/.test(log)) {
        doubts++;
        continue;
      }
      expect(findWrongValues(walked), message).toEqual([]);
      const onPhones = await Promise.all(
        phones.map((userId) => usage.selectUsagesByCaseId(userId, onServer.id)),
      );
      for (const units of [onServer.usage, ...onPhones]) {
        expect(units.map(labelOf).sort(), message).toEqual(lots.sort());
      }
      const kitItems = onServer.usage.flatMap(({ kitItemId }) => kitItemId || []);
      expect(new Set(kitItems).size, message).toBe(Math.min(kitItems.length, 4));
    }
    if (walks > 10) process.stdout.write(`${name}: ${doubts} of ${walks} walks ended in doubt\n`);
  },
  3_600_000,
);
