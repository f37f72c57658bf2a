import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { sendCase } from '../../src/bl/case/sendCase.ts';
import {
  casePOReportRequest,
  findReplacedPO,
  type OpenPO,
  updateCasePO,
} from '../../src/bl/reports/openPOs.ts';
import { packCompanyPO } from '../../src/core/companyPOs.ts';
import { caseDetailFull } from '../../src/database/case/caseDetailFull.ts';
import { caseHeaders } from '../../src/database/case/caseHeaders.ts';
import { createCustomer } from '../../src/database/customerDatabase.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { caseDetailService } from '../../src/synchronization/case/caseDetailsDownload.ts';
import { addCase, column, emptyTables } from './caseSample.ts';
import { type Client, openCompany } from './devserverClient.ts';

vi.mock(import('../../src/core/dialogs.ts'), () => ({ alert: vi.fn(async () => true) }));

const me = 1007;
let company: Client;

beforeAll(async () => {
  company = await openCompany();
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: me, sessionId: `S${me}-1` });
});
afterAll(() => company.close());
beforeEach(emptyTables);

const days = ['2000-01-01', '2099-12-31'] as const;
const storedPOs = (caseId: number) =>
  column('SELECT po FROM caseDetailFull WHERE userId = ? AND id = ?', me, caseId);

test('keeps a new PO when unsent changes of the case are sent, even if the sending has already begun', async () => {
  // The server refuses changes to cases whose usage is already reordered.
  const isOpen = ({ caseId }: OpenPO) => (company.company.sample.cases.get(caseId)?.usageStatus ?? 2) < 2;
  const [first, second] = (await casePOReportRequest('byCase', ...days)).filter(isOpen);
  for (const row of [first, second] as OpenPO[]) {
    const session = currentSession.select();
    await caseDetailService('north', me, session.sessionId, undefined, row.caseId);
    await caseHeaders.updateNoSave(me, row.caseId, row.caseId, '*');
    const send = () => sendCase(session, row.caseId);
    if (row === second) {
      // Delay the answer, so that the PO is entered after the app has read the case for the upload.
      await company.dev('reply', { service: 'updateCaseHeaderNewV2', delay: 0.3 });
      const earlier = send();
      await vi.waitFor(
        async () => expect((await company.requests()).at(-1)?.service).toBe('updateCaseHeaderNewV2'),
        10_000,
      );
      expect(await updateCasePO('byCase', row, 'A-1')).toBe(true);
      await earlier;
    } else expect(await updateCasePO('byCase', row, 'A-1')).toBe(true);
    expect(await storedPOs(row.caseId)).toEqual(['A-1']);
    await send();
    expect(company.company.sample.cases.get(row.caseId)?.purchaseOrder).toBe('A-1');
  }
  expect((await casePOReportRequest('byCase', ...days)).map(({ caseId }) => caseId)).not.toContain(
    first?.caseId,
  );
});

test.each([
  ['accepted', '', { body: { responseCode: '0' } }, '"2||A-1","12||null"'],
  ['accepted in place of an unsent PO', 'old', { body: { responseCode: '0' } }, '"2||A-1","12||null"'],
  ['refused', '', { body: { responseCode: '1' } }, '"2||null","12||null"'],
  ['not answered', '', { drop: true }, '"2||null","12||null"'],
])("stores a company's PO only if the server accepts the PO: %s", async (_what, stored, reply, expected) => {
  await addCase(me, 5001, { po: `${packCompanyPO('2', stored)},"12||null"` });
  await company.dev('reply', { service: 'updateCasePOByOrder', ...reply });
  const row = { caseId: 5001, businessUnitId: 2 } as OpenPO;
  expect(await updateCasePO('byOrder', row, 'A-1')).toBe(expected.includes('A-1'));
  expect(await storedPOs(5001)).toEqual([expected]);
  expect((await company.requests()).at(-1)?.parameters.po).toBe('2||A-1');
});

test.each([
  ['in the report', (row: OpenPO) => updateCasePO('byCase', row, 'NEW')],
  ['in the case', ({ caseId }: OpenPO) => caseDetailFull.updatePO(me, caseId, 'NEW')],
])('keeps the newer PO, entered %s, if an older PO is answered late', async (_, enter) => {
  const [row] = await casePOReportRequest('byCase', ...days);
  const { caseId } = row as OpenPO;
  await addCase(me, caseId);
  await company.dev('reply', { service: 'updateCasePO', delay: 0.5 });
  const late = updateCasePO('byCase', row as OpenPO, 'OLD');
  await vi.waitFor(
    async () => expect((await company.requests()).at(-1)?.service).toBe('updateCasePO'),
    10_000,
  );
  await enter(row as OpenPO);
  expect(await late).toBe(false);
  expect(company.company.sample.cases.get(caseId)?.purchaseOrder).toBe('NEW');
  expect(await storedPOs(caseId)).toEqual(['NEW']);
});

test.each(['byCase', 'byOrder'] as const)(
  "returns another user's PO that a new PO would replace, but not the user's own earlier attempt (%s)",
  async (kind) => {
    const [row] = (await casePOReportRequest(kind, ...days)) as [OpenPO];
    const onServer = company.company.sample.cases.get(row.caseId);
    expect(await findReplacedPO(kind, row, 'A-1')).toBe('');
    await company.dev('reply', {
      service: kind === 'byCase' ? 'updateCasePO' : 'updateCasePOByOrder',
      drop: 'after',
    });
    await updateCasePO(kind, row, 'A-1');
    expect(await findReplacedPO(kind, row, 'A-2')).toBe('');
    onServer?.companyOrders.set(Number(row.businessUnitId), 'THEIRS');
    Object.assign(onServer ?? {}, { purchaseOrder: 'THEIRS' });
    expect(await findReplacedPO(kind, row, 'A-2')).toBe('THEIRS');
  },
);

test('does not change a case of another customer if a PO is accepted late', async () => {
  await createCustomer('south');
  await addCase(me, 5001, { po: 'theirs' });
  await createCustomer('north');
  await addCase(me, 5001);
  const service = 'updateCasePO';
  await company.dev('reply', { service, body: { responseCode: '0' }, delay: 0.5 });
  const late = updateCasePO('byCase', { caseId: 5001 } as OpenPO, 'A-1').catch(() => undefined);
  await vi.waitFor(async () => expect((await company.requests()).at(-1)?.service).toBe(service), 10_000);
  await createCustomer('south');
  await late;
  expect(await storedPOs(5001)).toEqual(['theirs']);
});

test("shows the server's reason if there is no report, or a general message if there is no reason", async () => {
  const ask = () => casePOReportRequest('byOrder', ...days);
  const service = 'getCasePOReportByOrder';
  await company.dev('reply', { service, body: { error: true, message: 'Closed for stocktaking' } });
  await expect(ask()).rejects.toMatchObject({ number: 2083, text: 'Closed for stocktaking' });
  await company.dev('reply', { service, drop: true });
  await expect(ask()).rejects.toMatchObject({ number: 2085 });
  await company.dev('reply', { service, body: {} });
  await expect(ask()).rejects.toMatchObject({ number: 2085 });
});
