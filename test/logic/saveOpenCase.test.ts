// @vitest-environment happy-dom
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { changeCase, currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { validateCase } from '../../src/bl/case/validateCase.ts';
import { confirmCustomLabels } from '../../src/core/dialogs.ts';
import { pageFramework } from '../../src/core/pageFramework.ts';
import { toastMsg } from '../../src/core/toastMsg.ts';
import { showStoredCase } from '../../src/ui/case/openCaseDetail.ts';
import { postCase } from '../../src/ui/case/saveNewCase.ts';
import { saveOpenCase } from '../../src/ui/case/saveOpenCase.ts';
import { sampleCase } from './openCaseSample.ts';

vi.mock(import('../../src/core/dialogs.ts'), { spy: true });
vi.mock(import('../../src/bl/case/validateCase.ts'), () => ({ validateCase: vi.fn(async () => undefined) }));
vi.mock(import('../../src/bl/case/saveCase.ts'), () => ({
  saveCase: vi.fn(async () => ({ result: 'sent' as const, notice: undefined })),
}));
vi.mock(import('../../src/ui/case/openCaseDetail.ts'), () => ({
  showStoredCase: vi.fn(async () => undefined),
  openCaseDetail: vi.fn(async () => undefined),
}));

const pages = ['login', 'caseView', 'caseDetailList'];

let openCase: OpenCase;

function signOut(): void {
  currentCase.close();
  pageFramework.goToLeft('#login');
}

beforeEach(() => {
  vi.clearAllMocks();
  document.body.innerHTML = pages.map((id) => `<section class="page" id="${id}"></section>`).join('');
  openCase = sampleCase();
  currentCase.set(openCase);
  pageFramework.showFirst('caseDetailList');
  vi.mocked(confirmCustomLabels).mockResolvedValue(false);
  vi.spyOn(toastMsg, 'caseUpdated').mockReturnValue();
});

/** A slide that outlives its document fails the run. */
afterAll(() => vi.waitFor(() => expect(document.querySelector('.leaving')).toBeNull(), 10_000));

test('a saved case is shown as it is stored, or left', async () => {
  await saveOpenCase(openCase);
  expect(showStoredCase).toHaveBeenCalledWith(openCase.id, 'list');
  vi.mocked(confirmCustomLabels).mockResolvedValue(true);
  await saveOpenCase(openCase);
  expect([pageFramework.currentPage, currentCase.get()]).toEqual(['caseView', undefined]);
  expect(showStoredCase).toHaveBeenCalledOnce();
});

test.each([
  ['a case', 'sent', () => saveOpenCase(openCase)],
  ['a case', 'notSent', () => saveOpenCase(openCase)],
  ['a case', 'refused', () => saveOpenCase(openCase)],
  ['a new case', 'sent', () => postCase(openCase, 'list', () => undefined)],
  ['a new case, before the next one', 'sent', () => postCase(openCase, 'other', () => undefined)],
] as const)('what is entered during a slow save of %s stays on the page (%s)', async (_, result, save) => {
  vi.mocked(saveCase).mockImplementationOnce(async () => {
    changeCase(openCase, { po: 'later' });
    return { result, notice: undefined };
  });
  await save();
  expect([currentCase.get()?.record.po, pageFramework.currentPage]).toEqual(['later', 'caseDetailList']);
  expect(confirmCustomLabels).not.toHaveBeenCalled();
  expect(showStoredCase).not.toHaveBeenCalled();
});

test('nobody sees a case after signing out, whatever its save was waiting for', async () => {
  vi.mocked(confirmCustomLabels).mockImplementationOnce(async () => {
    signOut();
    return false;
  });
  await saveOpenCase(openCase);
  expect(showStoredCase).not.toHaveBeenCalled();
});

test('a case that the user has left during its checks is not saved', async () => {
  vi.mocked(validateCase).mockImplementationOnce(async () => {
    signOut();
    return undefined;
  });
  await saveOpenCase(openCase);
  expect(saveCase).not.toHaveBeenCalled();
});

test('once a case is stored its user can go on, and of two saves the last one tells that all is sent', async () => {
  const ends: (() => void)[] = [];
  vi.mocked(saveCase).mockImplementation(async (_, __, ___, goOn) => {
    goOn?.();
    await new Promise<void>((resolve) => ends.push(resolve));
    return { result: 'sent', notice: undefined };
  });
  await saveOpenCase(openCase);
  expect(document.querySelector('.toast')?.textContent).toContain('is sent by itself');
  await saveOpenCase(openCase);
  ends[0]?.();
  await Promise.resolve();
  expect(toastMsg.caseUpdated).not.toHaveBeenCalled();
  ends[1]?.();
  await vi.waitFor(() => expect(showStoredCase).toHaveBeenCalledOnce());
  expect(toastMsg.caseUpdated).toHaveBeenCalledOnce();
  vi.mocked(saveCase).mockReset();
});
