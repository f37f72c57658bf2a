import { expect, test } from 'vitest';
import { lockedFields } from '../../src/bl/case/lockedFields.ts';
import { changeCase, type OpenCase } from '../../src/bl/case/openCase.ts';
import { missingForUsage, requireFields, requireUsageAnswers } from '../../src/bl/case/requiredFields.ts';
import { offeredStatuses, takesUsage } from '../../src/bl/case/statusRules.ts';
import { app } from '../../src/bl/settings/app.ts';
import { changeCompanyPO, readCompanyPOs, readSinglePO } from '../../src/core/companyPOs.ts';
import { USER_PERMISSION as permission, CASE_STATUS_CODE as status } from '../../src/core/enums.ts';
import { sampleCase } from './openCaseSample.ts';

const fields = [
  'caseStatus',
  'surgeryDate',
  'hospital',
  'procedure',
  'notes',
  'caseIdentifier',
  'po',
] as const;
const locked = (openCase: OpenCase) => fields.filter((field) => lockedFields(openCase).has(field));

test.each([
  ['nothing in a new case', sampleCase(), []],
  [
    'the date and the procedure once kits are assigned',
    sampleCase({ caseStatusID: status.KITS_ASSIGNED }),
    ['surgeryDate', 'procedure'],
  ],
  [
    'the date, the hospital and the procedure once kits are shipped',
    sampleCase({ caseStatusID: status.SHIPPED }),
    ['surgeryDate', 'hospital', 'procedure'],
  ],
  ['nothing in a consignment case', sampleCase({ caseStatusID: status.RECONCILED }), []],
  [
    'the hospital and the procedure in a consignment case with usage',
    sampleCase({ caseStatusID: status.RECONCILED }, { usageStatus: 1 }),
    ['hospital', 'procedure'],
  ],
  [
    'all fields except the PO once the used items are reordered',
    sampleCase({}, { usageStatus: 2 }),
    fields.filter((field) => field !== 'po'),
  ],
  ['all fields in a cancelled case', sampleCase({ caseStatusID: status.CANCELLED }), fields],
])('locks %s', (_, openCase, expected) => {
  expect(locked(openCase)).toEqual(expected);
});

test('locks the fields about the surgery after a change of the status, until the case is saved', () => {
  const openCase = sampleCase();
  changeCase(openCase, { caseStatusID: status.RECONCILED });
  expect(locked(openCase)).toEqual(['caseStatus', 'surgeryDate', 'hospital', 'procedure', 'notes']);
  changeCase(openCase, { caseStatusID: status.CANCELLED });
  expect(locked(openCase)).toEqual(fields);
});

test("locks fields by the user's permissions, of which only two apply to new cases", () => {
  const permissions = new Set([
    permission.NOTES,
    permission.HOSPITAL,
    permission.CASE_IDENTIFIER,
    permission.COVERAGE_REP,
  ] as number[]);
  expect(locked(sampleCase({}, { permissions }))).toEqual(['hospital', 'notes', 'caseIdentifier']);
  const inNewCase = lockedFields(sampleCase({}, { permissions, id: 0 }));
  expect([...inNewCase].sort()).toEqual(['caseIdentifier', 'coverageRep', 'manufRevised']);
});

test('offers the statuses that can follow the current one, and "Cancelled" only without usage', () => {
  expect(offeredStatuses(sampleCase(), false)).toEqual([status.NEW, status.RECONCILED, status.CANCELLED]);
  expect(offeredStatuses(sampleCase({ caseStatusID: status.SHIPPED }), true)).toEqual([status.SHIPPED]);
  expect(offeredStatuses(sampleCase({}, { id: 0 }), false)).toEqual([status.NEW]);
});

test('accepts usage for consignment cases that are reconciled, and for loaner cases that are not', () => {
  const reconciled = { caseStatusID: status.RECONCILED };
  expect(takesUsage(sampleCase(reconciled))).toBe(true);
  expect(takesUsage(sampleCase(reconciled, { assignedProdSystems: '1||A||2||1' }))).toBe(false);
  expect(takesUsage(sampleCase({ caseStatusID: status.CANCELLED }))).toBe(false);
  expect(takesUsage(sampleCase())).toBe(true);
});

test('asks for the first missing field, but not for fields that are locked', () => {
  const missing = { surgeryTime: '', physician: { id: '', name: '' }, hospital: { id: '', name: '' } };
  expect(() => requireFields(sampleCase(missing))).toThrow('Please select Surgery Time. (1031)');
  requireFields(sampleCase({ ...missing, caseStatusID: status.SHIPPED }));
});

test('requires answers before usage only for surgeries after the time that the branch has set', () => {
  app.userSettings.caseIdentifierEnabled = true;
  const { settings } = sampleCase();
  const wanting = (activation: string, values: Partial<OpenCase> = {}) =>
    sampleCase(
      {},
      {
        ...values,
        settings: {
          ...settings,
          caseIdentifierRequirementEnabled: true,
          caseIdentifierRequirementActivationDate: activation,
          caseIdNameEnabled: true,
          caseIdName: 'Case Reference',
          caseIdNameActivationDate: activation,
        },
      },
    );
  expect(missingForUsage(wanting('2030-03-05T07:59:59'))).toEqual(['caseIdentifier', 'manufacturerCaseId']);
  expect(missingForUsage(wanting('2030-03-05T08:00:00'))).toEqual([]);
  expect(missingForUsage(wanting(''))).toEqual([]);
  expect(() => requireUsageAnswers(wanting('2030-03-05'))).toThrow('2017');

  const own = new Set([permission.CASE_IDENTIFIER]);
  expect(() => requireUsageAnswers(wanting('2030-03-05', { permissions: own }))).toThrow(
    'Case Reference is required. (2012)',
  );
  expect(missingForUsage(wanting('2030-03-05', { usageStatus: 2 }))).toEqual([]);
  app.userSettings.caseIdentifierEnabled = false;
  expect(missingForUsage(wanting('2030-03-05'))).toEqual(['manufacturerCaseId']);
});

test('reads and changes the POs of several companies in one packed text', () => {
  const packed = '"9||1","83||null"';
  expect(readCompanyPOs(packed)).toEqual([
    { companyId: '9', po: '1' },
    { companyId: '83', po: '' },
  ]);
  expect(changeCompanyPO(packed, '83', ' A7 ')).toBe('"9||1","83||A7"');
  expect(changeCompanyPO(packed, '9', '')).toBe('"9||null","83||null"');
  expect(readCompanyPOs('PO 12')).toEqual([]);
  expect([readSinglePO('9||ABC'), readSinglePO('ABC'), readSinglePO('')]).toEqual(['ABC', 'ABC', '']);
});
