// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { currentCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { validateCase } from '../../src/bl/case/validateCase.ts';
import { uncoverAll } from '../../src/core/background.ts';
import { confirmCustomLabels } from '../../src/core/dialogs.ts';
import { pageFramework } from '../../src/core/pageFramework.ts';
import { toastMsg } from '../../src/core/toastMsg.ts';
import { showStoredCase } from '../../src/ui/case/openCaseDetail.ts';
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

/** Wait for the end of the page animation, because its timer would fail after the test. */
afterEach(() => vi.waitFor(() => expect(document.querySelector('.leaving')).toBeNull(), 10_000));

test('shows a saved case again as it is stored, or closes it if the user wants to exit', async () => {
  await saveOpenCase(openCase);
  expect(showStoredCase).toHaveBeenCalledWith(openCase.id, 'list');
  vi.mocked(confirmCustomLabels).mockResolvedValue(true);
  await saveOpenCase(openCase);
  expect([pageFramework.currentPage, currentCase.get()]).toEqual(['caseView', undefined]);
  expect(showStoredCase).toHaveBeenCalledOnce();
});

test('does not show a saved case if the user is signed out before the save has ended', async () => {
  vi.mocked(confirmCustomLabels).mockImplementationOnce(async () => {
    signOut();
    return false;
  });
  await saveOpenCase(openCase);
  expect(showStoredCase).not.toHaveBeenCalled();
});

test.each([
  ['the user is signed out during the checks', signOut],
  ['the checks take longer than the overlay is shown', uncoverAll],
])('does not save a case if %s', async (_, goOn) => {
  vi.mocked(validateCase).mockImplementationOnce(async () => {
    goOn();
    return undefined;
  });
  await saveOpenCase(openCase);
  await new Promise((resolve) => setTimeout(resolve));
  expect(saveCase).not.toHaveBeenCalled();
});
