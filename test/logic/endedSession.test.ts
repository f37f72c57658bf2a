import { beforeEach, expect, test, vi } from 'vitest';
import { changeCase, currentCase } from '../../src/bl/case/openCase.ts';
import { saveCase } from '../../src/bl/case/saveCase.ts';
import { validateCase } from '../../src/bl/case/validateCase.ts';
import { onScreen } from '../../src/bl/onScreen.ts';
import { loadingCaseFromTheServer } from '../../src/bl/sync/caseSync.ts';
import { uploadMarkedCases } from '../../src/bl/sync/uploadMarkedCases.ts';
import { insertUsage } from '../../src/bl/usage/usage.ts';
import { column, unit } from './caseSample.ts';
import { company, download, findCase, session, startAnew, work } from './nextDevice.ts';

startAnew();

const asked = vi.fn();
onScreen.question.listen(asked);
beforeEach(() => asked.mockClear());

/** Makes these services answer with `body`, as if the session had ended on the server. */
async function endSession(body: unknown): Promise<void> {
  const services = ['getCaseStatusCodes', 'getCaseService', 'getCaseTimestamps', 'updateCaseHeaderNewV2'];
  for (const service of services) await company.dev('reply', { service, body, times: 50 });
}

const answers = { 'an error': { faultstring: 'Session' }, null: null, 'an empty list': [] };

test.each(Object.entries(answers))(
  'keeps all cases and the unsent work if the session has ended and the server answers with %s',
  async (_, body) => {
    const openCase = await download(findCase(({ usageStatus }) => usageStatus === 0));
    changeCase(openCase, { po: 'PO 9' });
    work('offLine');
    await saveCase(openCase);
    work('onLine');
    await endSession(body);
    const { notice } = await saveCase(openCase);
    expect(notice?.text).toContain('sign in again');
    currentCase.close();
    expect((await uploadMarkedCases(session()))?.text).toContain('sign in again');
    const cases = await column('SELECT id FROM caseHeaders');
    await loadingCaseFromTheServer('refresh').catch(() => undefined);
    expect(await column('SELECT id FROM caseHeaders')).toEqual(cases);
    expect(asked).not.toHaveBeenCalled();

    await company.dev('reset');
    expect(await uploadMarkedCases(session())).toBeUndefined();
    const sent = (await company.requests()).find(({ service }) => service === 'updateCaseHeaderNewV2');
    expect(sent?.parameters.po).toContain('PO 9');
  },
);

test('stores the case and asks the user to sign in again if the session ends during a save', async () => {
  const openCase = await download(findCase(({ usageStatus }) => usageStatus === 0));
  await insertUsage(openCase, { ...unit, catalog: 'VPK-F01' });
  changeCase(openCase, { po: 'PO 9' });
  const refused = { body: { faultstring: 'Session' }, times: 50 };
  for (const service of ['checkInvalidCatalogNumber', 'getCaseStatusCodes'])
    await company.dev('reply', { service, ...refused });
  const { result, notice } = await saveCase(openCase, 'post', await validateCase(openCase));
  expect([result, notice?.text]).toEqual(['notSent', expect.stringContaining('sign in again')]);
  expect(
    await column("SELECT po FROM caseDetailFull JOIN caseHeaders USING (id) WHERE caseHeaders.noSave = '*'"),
  ).toEqual(['PO 9']);
});

test('does not ask the user to sign in again if the server refuses a single request', async () => {
  const openCase = await download(findCase(({ usageStatus }) => usageStatus === 0));
  changeCase(openCase, { po: 'PO 9' });
  await company.dev('reply', { service: 'updateCaseHeaderNewV2', body: { faultstring: 'Busy' } });
  expect((await saveCase(openCase)).notice?.number).toBe(1081);
});
