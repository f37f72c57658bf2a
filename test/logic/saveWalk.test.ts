/**
 * Simulates a representative who records usage and saves the case again and again. In some walks, a colleague changes
 * the usage too, answers are lost, the user is signed out, or the overlay is removed before a save has ended. In the
 * end, the page, the device and the server must have the same used units, unless the user was told about the
 * difference.
 *
 * `WALK_SEED=7 WALKS=300 WALK_STEPS=40 npx vitest run saveWalk` simulates other walks.
 */
import { expect, test, vi } from 'vitest';
import type { SurgicalCase, UsageLine } from '../../devserver/data/surgicalCase.ts';
import { acceptSignature, readSignature } from '../../src/bl/case/caseSignatures.ts';
import { casesOnTheirWay } from '../../src/bl/case/casesOnTheirWay.ts';
import { downloadCase } from '../../src/bl/case/downloadCase.ts';
import { interruptedVisit } from '../../src/bl/case/interruptedVisit.ts';
import { isCaseLocked } from '../../src/bl/case/lockedFields.ts';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { getEntriesCommitted, updatePricingUsageItems } from '../../src/bl/pricing/pricing.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { submitScan } from '../../src/bl/usage/scanEntry.ts';
import { addUsagesById, removeByIds } from '../../src/bl/usage/usage.ts';
import { completeAddItems } from '../../src/bl/usage/usageChoices.ts';
import { uncoverAll } from '../../src/core/background.ts';
import { pageFramework } from '../../src/core/pageFramework.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { usage } from '../../src/database/usage/usage.ts';
import type { UsageRow } from '../../src/database/usage/usageReads.ts';
import { referenceDownloads } from '../../src/synchronization/lists/referenceDownloads.ts';
import { leaveCase } from '../../src/ui/case/leaveCase.ts';
import { openCaseDetail } from '../../src/ui/case/openCaseDetail.ts';
import { saveOpenCase } from '../../src/ui/case/saveOpenCase.ts';
import { showUnread } from '../../src/ui/notices.ts';
import { column } from './caseSample.ts';
import { company, me, startEmpty } from './emptyDevice.ts';
import { randomNumbers } from './randomNumbers.ts';

/** The PO, and the lot and price of each used unit, such as "L1X 250". */
const noEntries = { po: '', units: [] as readonly string[] };

const phone = {
  log: [] as string[],
  /** The entries that the user sees now. */
  seen: noEntries,
  /** The entries at the last save. */
  saved: noEntries,
  /** Milliseconds after which the overlay is removed, even during a save. */
  patience: 0,
  /** True if the user closes the case after a save. */
  leavesSaved: false,
};

async function tell(text: string, how = 'told'): Promise<boolean> {
  phone.log.push(`  ${how}: ${text}`);
  return true;
}

vi.mock(import('../../src/core/pause.ts'), () => ({ pause: async () => undefined }));
vi.mock(import('../../src/core/awakeTime.ts'), async (load) => {
  const { afterAwake, ...rest } = await load();
  return { ...rest, afterAwake: (time, work) => afterAwake(time === 60_000 ? phone.patience : time, work) };
});
// Replace everything that needs a browser.
vi.mock(import('../../src/platform/signaturePicture.ts'), () => ({
  signaturePicture: async () => 'cGljdHVyZQ==',
}));
vi.mock(import('../../src/core/pageFramework.ts'), async (load) => {
  let visits = 0;
  const goTo = () => void visits++;
  const thisVisit = () => {
    const visit = visits;
    return () => visits === visit;
  };
  return { pageFramework: { ...(await load()).pageFramework, goToLeft: goTo, goToRight: goTo, thisVisit } };
});
vi.mock(import('../../src/core/dialogs.ts'), async (load) => ({
  ...(await load()),
  showError: (error) => tell(String(error)),
  errorAlert: (_, text) => tell(text),
  confirmDestruction: (_, text) => tell(text, 'asked'),
  confirmCustomLabels: async () => phone.leavesSaved,
}));
vi.mock(import('../../src/bl/case/storeCase.ts'), async (load) => {
  const { storeCase } = await load();
  const keep = () => {
    phone.saved = phone.seen;
    phone.log.push('  stored');
  };
  return { storeCase: (openCase) => storeCase(openCase).then(keep) };
});

startEmpty();
onScreen.notice.listen(({ text }) => tell(text));
onScreen.question.listen(({ text }, answered) => tell(text).then(() => answered(0)));

const firstSeed = Number(process.env.WALK_SEED ?? 1);
const walks = Number(process.env.WALKS ?? 5);
const steps = Number(process.env.WALK_STEPS ?? 25);
/** Milliseconds: how long a request takes, and the longest pause between two taps. */
const [delay, pace] = [20, 40];

/** What is left out of some walks at random. */
const circumstances = 'colleague lostAnswers signOut sign price earlyUncovering slowSync passOn'.split(' ');
/** The most frequent actions. */
const mostly = 'open open open scan scan changeQuantity save save signOut colleague'.split(' ');
const services = ['updateCaseHeaderNewV2', 'updateCaseUsageItemsV2', 'getCaseService'] as const;

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** Each text in `others` removes only one of several equal texts. */
const without = (all: readonly string[], others: readonly string[]) =>
  others.reduce((left, one) => (left.includes(one) ? left.toSpliced(left.indexOf(one), 1) : left), all);

async function walk(seed: number): Promise<void> {
  const random = randomNumbers(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const { log } = phone;
  const absent = circumstances.filter(() => random() < 0.6);
  log.push(`without ${absent}`);
  const { sample } = company.company;
  const onServer = [...sample.cases.values()].find(
    (one) => one.salesRepId === me && one.usageStatus === 1,
  ) as SurgicalCase;
  // The last unit of the case is not from a kit.
  const like = onServer.usage.at(-1) as UsageLine;
  const listPrice = sample.itemsByNumber.get('VPK-F01')?.price ?? 0;
  Object.assign(onServer, { usage: [], purchaseOrder: '', accountSignature: undefined });
  const background: Promise<unknown>[] = [];
  const signers: string[] = [];
  let theirs: readonly UsageLine[] = [];
  let count = 0;

  const enter = (added: readonly string[], removed: readonly string[] = []) => {
    phone.seen = { ...phone.seen, units: [...without(phone.seen.units, removed), ...added] };
  };
  const isOwn = ({ lotCode }: Pick<UsageRow, 'lotCode'>) => !lotCode?.startsWith('C');
  const lineLabel = ({ lotCode, price }: UsageLine) => `${lotCode} ${price}`;
  const labelOf = ({ lotCode, unitActualPrice }: UsageRow) =>
    `${lotCode} ${Number(unitActualPrice) || listPrice}`;
  const rows = () => usage.selectUsagesByCaseId(me, onServer.id);
  const ownRows = async () => (await rows()).filter(isOwn);

  async function sync(): Promise<void> {
    const notice = await uploadMarkedCases(currentSession.select());
    if (notice) await tell(notice.text);
    await downloadCase(onServer.id).catch((error) => log.push(`  ${error}`));
  }

  const beside = {
    async colleague() {
      if (onServer.usageStatus > 1) return;
      const line = { ...like, id: sample.nextId(), lotCode: `C${++count}` };
      theirs = [...theirs.slice(pick([0, 0, 1])), line];
      onServer.usage = [...onServer.usage.filter(isOwn), ...theirs];
      onServer.usageStatus = 1;
      onServer.usageTimestamp = String(sample.nextId());
      onServer.lastUsageBatch = { key: 'colleague', start: 0 };
      await company.dev('touchCase', { caseId: onServer.id });
      log.push(`  ${theirs.map(lineLabel)}`);
    },
    /** The company closes the usage. The server then accepts no changes of the usage. */
    async passOn() {
      if (onServer.usage.length === 0) return;
      onServer.usageStatus = 2;
      await company.dev('touchCase', { caseId: onServer.id });
    },
  };

  const whileAway = {
    open: () => openCaseDetail({ caseId: onServer.id, from: 'list' }),
    async sync() {
      background.push(sync());
      if (absent.includes('slowSync')) await background.at(-1);
    },
  };

  const inCase = {
    save: saveOpenCase,
    async goBack(openCase: OpenCase) {
      await leaveCase(openCase);
      phone.seen = phone.saved;
    },
    /** Signs the user out, sometimes during a save, and in again. */
    async signOut(openCase: OpenCase) {
      const saving = random() < 0.3 ? saveOpenCase(openCase) : undefined;
      if (saving) await wait(random() * 10 * delay);
      log.push(saving ? '  while saving' : '  at rest');
      uncoverAll();
      pageFramework.goToLeft('#login');
      currentCase.close();
      // The sign-out saves changed usage, so leaving the case no longer undoes these changes.
      phone.saved = { ...phone.saved, units: phone.seen.units };
      currentSession.save({ ...currentSession.select(), sessionId: `S${me}-${++count}` });
      await interruptedVisit.signIn(currentSession.select());
      await sync();
      const resumed = await interruptedVisit.resume(() => true);
      await showUnread(resumed?.waits ?? []);
      if (!currentCase.get()) phone.seen = phone.saved;
      await saving;
    },
  };

  const entries = {
    async scan(openCase: OpenCase) {
      await completeAddItems(openCase);
      for (let items = pick([1, 2, 3]); items > 0; items--) {
        const lot = `L${++count}X`;
        await submitScan(openCase, { catalog: 'VPK-F01', lot, rfid: '', quantity: 1 });
        enter([`${lot} ${listPrice}`]);
      }
    },
    async changeQuantity(openCase: OpenCase) {
      const row = pick(await ownRows());
      if (!row) return;
      const isMore = random() < 0.5;
      await (isMore ? addUsagesById : removeByIds)(openCase, row.id);
      enter(isMore ? [labelOf(row)] : [], isMore ? [] : [labelOf(row)]);
    },
    async price(openCase: OpenCase) {
      // The page of prices shows only the units that the server has.
      const known = (await getEntriesCommitted(openCase)).flatMap(({ id }) => id.split(','));
      const row = pick((await ownRows()).filter(({ id }) => known.includes(String(id))));
      if (!row) return;
      const price = { sellingPrice: 1000 + ++count, notes: '', code: { id: 811, name: '' } };
      await updatePricingUsageItems(openCase, [{ id: row.id, ...price }]);
      enter([`${row.lotCode} ${price.sellingPrice}`], [labelOf(row)]);
    },
    async po(openCase: OpenCase) {
      phone.seen = { ...phone.seen, po: `PO-${++count}X` };
      changeCase(openCase, { po: phone.seen.po });
    },
    async sign(openCase: OpenCase) {
      if ((await readSignature(openCase, 'account')).name) return;
      const name = `Dr. ${++count}X`;
      signers.push(name);
      await acceptSignature(openCase, 'account', name, '[]');
    },
  };

  await referenceDownloads.hospitals('north', me, currentSession.select().sessionId);
  await sync();
  await company.dev('line', { delay });
  for (let step = 0; step < steps; step++) {
    await wait(random() * pace);
    const isUncovered = !absent.includes('earlyUncovering') && random() < 0.4;
    phone.patience = isUncovered ? random() * 20 * delay : 60_000;
    phone.leavesSaved = random() < 0.3;
    if (!absent.includes('lostAnswers') && random() < 0.2) {
      const fault = { service: pick(services), drop: pick(['before', 'after']) };
      log.push(JSON.stringify(fault));
      await company.dev('reply', fault);
    }
    const openCase = currentCase.get();
    const actions: Record<string, (openCase: OpenCase) => Promise<unknown>> = {
      ...beside,
      ...(openCase ? inCase : whileAway),
      ...(openCase && !isCaseLocked(openCase) ? entries : {}),
    };
    const names = [...Object.keys(actions), ...mostly.filter((name) => name in actions)];
    const name = pick(names.filter((one) => !absent.includes(one)));
    log.push(`${name}, covered for at most ${Math.round(phone.patience)} ms`);
    await actions[name]?.(openCase as OpenCase);
    log.push(`  ${phone.seen.units} ${phone.seen.po}`);
    if (currentCase.get() && onServer.usageStatus < 2) {
      expect((await ownRows()).map(labelOf).sort()).toEqual(phone.seen.units.toSorted());
    }
  }
  log.push('at last');
  for (const service of services) await company.dev('reply', { service, times: 0 });
  for (const way of [pick([inCase.save, inCase.goBack]), inCase.goBack]) {
    const openCase = currentCase.get();
    if (openCase) await way(openCase);
  }
  await Promise.all(background);
  await vi.waitUntil(() => !casesOnTheirWay.has(currentSession.select(), onServer.id), 60_000);
  for (let round = 0; round < 3; round++) await sync();

  const { po, units } = phone.saved;
  const served = onServer.usage.map(lineLabel);
  const due = [...units, ...theirs.map(lineLabel)];
  const isNamed = (name: string) => log.some((line) => line.startsWith('  told') && line.includes(name));
  const isTold = (label: string) => onServer.usageStatus > 1 && isNamed(label.split(' ')[0] as string);
  const wrong = [...without(due, served), ...without(served, due)];
  expect(wrong.filter((label) => !isTold(label))).toEqual([]);
  expect((await rows()).map(labelOf).sort()).toEqual(served.sort());
  if (!isTold(po)) expect(onServer.purchaseOrder).toBe(po);
  expect(await column("SELECT id FROM caseHeaders WHERE noSave = '*'")).toEqual([]);
  const isSigned = (name: string) => onServer.accountSignature?.name === name || isNamed(name);
  expect(signers.filter((name) => !isSigned(name))).toEqual([]);
}

test.each(Array.from({ length: walks }, (_, index) => firstSeed + index))(
  'has the same units on the device and the server after many saves and interruptions: walk %i',
  async (seed) => {
    Object.assign(phone, { log: [], seen: noEntries, saved: noEntries });
    await walk(seed).catch((error) => {
      error.message = `seed ${seed}\n${phone.log.join('\n')}\n${error.message}`;
      throw error;
    });
  },
  600_000,
);
