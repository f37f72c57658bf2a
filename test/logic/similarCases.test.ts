/**
 * Tests that the app keeps surgeries apart that look the same: the same people, kits and time, and no patient. If the
 * answers to their uploads are lost, only the notes and the cases that the device knows distinguish them.
 */
import dayjs from 'dayjs';
import { beforeEach, expect, test, vi } from 'vitest';
import type { SurgicalCase } from '../../devserver/data/surgicalCase.ts';
import { beginCase } from '../../src/bl/case/newCase.ts';
import { type CaseRecord, changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { insertUsage } from '../../src/bl/usage/usage.ts';
import { defaultPreferences, setUp } from '../../src/database/session/setUp.ts';
import { unit } from './caseSample.ts';
import { company, startEmpty } from './emptyDevice.ts';

/**
 * The app reads its uptime from here, so a test can let minutes pass without waiting.
 */
const clock = { time: 0 };
vi.mock(import('../../src/core/uptime.ts'), () => ({ uptime: () => clock.time }));
vi.mock(import('../../src/core/dialogs.ts'), () => ({ showError: vi.fn(async () => true) }));
startEmpty();

const told: string[] = [];
onScreen.notice.listen(({ text }) => told.push(text));
// The clock moves on by two minutes, so that waiting times from one test do not reach into the
// next. The array is emptied in place because the listener keeps adding to the same one.
beforeEach(() => {
  clock.time += 120_000;
  told.length = 0;
});

const surgeryDate = dayjs().add(10, 'day').format('YYYY-MM-DD');
/**
 * The server's times start with the date in this form, with two bars between year, month and day.
 */
const packedDay = surgeryDate.replaceAll('-', '||');

/** Begins a new case for 07:30. The name is sent only after the server has created the case. */
async function begin(name: string, record: Partial<CaseRecord> = {}): Promise<OpenCase> {
  const { hospitals, physicians } = company.company.sample;
  const [hospital, physician] = [hospitals[0], physicians[0]];
  await beginCase('loaner', 'list');
  // beginCase puts the new case into currentCase, and from there it is changed like a case that
  // the user has open.
  const openCase = currentCase.get() as OpenCase;
  openCase.branch = { id: hospital?.branchId ?? 0, name: '' };
  // All cases get the same values, so they differ only in their name and in what the record
  // overrides, such as the time or the notes.
  changeCase(openCase, {
    surgeryDate,
    surgeryTime: '07:30',
    hospital: { id: hospital?.id ?? 0, name: hospital?.name ?? '' },
    physician: { id: physician?.id ?? 0, name: physician?.fullName ?? '' },
    procedure: { id: 501, name: 'Total Knee' },
    productSystems: [{ id: 401, name: 'System', categoryId: 301, categoryName: 'Knees', quantity: 1 }],
    manufacturerCaseId: name,
    ...record,
  });
  return openCase;
}

/** Saves the case, but breaks the connection before or after the server has processed the upload. */
async function saveWithoutAnswer(openCase: OpenCase, drop: 'before' | 'after'): Promise<void> {
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop });
  // The app cannot tell the two kinds of failure apart: the result is the same whether or not the
  // server has the case.
  expect(await saveCase(openCase)).toMatchObject({ result: 'notSent' });
}

/**
 * Adds a case directly on the server, as if someone else had entered it. It has the same people,
 * kits and time, but its own id and reference and no notes.
 */
function copyByOffice({ id: caseId }: OpenCase, caseReference: string): void {
  const { cases, nextId } = company.company.sample;
  const id = nextId();
  cases.set(id, { ...(cases.get(caseId) as SurgicalCase), id, caseReference, notes: [] });
}

/** Each posted case on the server, with its notes and lots. */
const posted = () =>
  [...company.company.sample.cases.values()]
    .filter(({ surgeryTime, isConfirmed }) => isConfirmed && surgeryTime.startsWith(packedDay))
    .map(({ caseReference, notes, usage }) =>
      [caseReference, ...notes.map(({ text }) => text), ...usage.map(({ lotCode }) => lotCode)].join(': '),
    )
    .sort();

/**
 * Each scenario has the steps that lead to the unclear state, and the cases that the server must
 * hold at the end. A case missing there was mistaken for another, and a case too many was sent
 * twice.
 */
const scenarios: Record<string, [act: () => Promise<unknown>, posted: readonly string[]]> = {
  'the first case was sent for a kit check': [
    async () => {
      // The kit check has already put A on the server, but the answer to its posting is missing. B
      // was never received, so A must not be taken for it.
      const first = await begin('A');
      await saveCase(first, 'check');
      await saveWithoutAnswer(first, 'before');
      await saveWithoutAnswer(await begin('B'), 'before');
    },
    ['A', 'B'],
  ],
  'the user has moved the first case to the time of the second': [
    async () => {
      const first = await begin('A', { surgeryTime: '12:00' });
      await saveCase(first);
      await saveWithoutAnswer(await begin('B'), 'before');
      changeCase(first, { surgeryTime: '07:30' });
      // The server now holds A at 07:30 and knows nothing of B, whose upload was lost earlier at
      // the same time of day. The app must not take A for the missing B, and the lot has to stay
      // with A.
      await saveWithoutAnswer(first, 'after');
      await insertUsage(first, {
        ...unit,
        catalog: 'VPK-F01',
        lotCode: 'LOT7',
        inventoryLoc: 3921,
        shipTo: 3921,
      });
    },
    ['A: LOT7', 'B'],
  ],
  'the server has stored both cases, but both answers were lost': [
    async () => {
      // Two equal cases are on the server and both answers are missing. Each has to be matched to
      // one case on the device, without a second upload.
      await saveWithoutAnswer(await begin('A'), 'after');
      await saveWithoutAnswer(await begin('B'), 'after');
    },
    ['A', 'B'],
  ],
  'the app looks for copies of the first case while it sends the second': [
    async () => {
      // Off-line, both cases are only stored on the device. Their uploads happen later, in the
      // refreshes after the scenario.
      setUp.set({ ...defaultPreferences, appMode: 'offLine' });
      await saveCase(await begin('A'));
      await saveCase(await begin('B'));
      setUp.set({ ...defaultPreferences, appMode: 'onLine' });
      // The first request belongs to the upload of the first case.
      await company.dev('reply', { service: 'getCaseHeadersSchedule' });
      // Replies are used in order, so the delay hits the second search, when both uploads may be
      // under way at once.
      await company.dev('reply', { service: 'getCaseHeadersSchedule', delay: 0.1 });
    },
    ['A', 'B'],
  ],
  'the note of the second case contains the note of the first': [
    async () => {
      // Only B has reached the server, and its note begins with the whole note of A. Looking for
      // A's note inside the notes on the server would find B and lose A.
      await saveWithoutAnswer(await begin('A', { notes: 'Long stems' }), 'before');
      await saveWithoutAnswer(await begin('B', { notes: 'Long stems\nLatex allergy' }), 'after');
    },
    ['A: Long stems', 'B: Long stems<br/>Latex allergy'],
  ],
  'the office adds a similar case without the note': [
    async () => {
      const first = await begin('A');
      await saveCase(first);
      await saveWithoutAnswer(await begin('B', { notes: 'Latex allergy' }), 'before');
      // C looks like B except for the missing note. As B never arrived, it still has to be sent
      // and must not be taken for C.
      copyByOffice(first, 'C');
    },
    ['A', 'B: Latex allergy', 'C'],
  ],
  'the office adds a similar case after a kit check without an answer': [
    async () => {
      const first = await begin('A');
      await saveCase(first);
      const second = await begin('B');
      await company.dev('reply', { service: 'updateCaseHeaderNewV2', drop: 'before' });
      await saveCase(second, 'check');
      // C appears after the lost kit check of B, so even its age fits an upload of B. Only the
      // steps known to the device tell that C is a case of its own.
      copyByOffice(first, 'C');
      // Lets two minutes pass before the user posts B, so that the lost attempt lies well back.
      clock.time += 120_000;
      await saveCase(second);
    },
    ['A', 'B', 'C'],
  ],
};

test.each(Object.entries(scenarios))('keeps two similar cases apart if %s', async (_, [act, expected]) => {
  await act();
  // The last case is closed first, so that the refreshes treat it like any other case of the list.
  currentCase.close();
  // Cases without an answer are sent again after two minutes.
  for (const time of [0, 120_000, 120_000]) {
    clock.time += time;
    await loadingCaseFromTheServer('refresh');
  }
  expect(posted()).toEqual(expected);
  // The user must not be warned of a double surgery either, since the app can tell these cases
  // apart by itself.
  expect(told.filter((text) => text.includes('the same surgery'))).toEqual([]);
});
