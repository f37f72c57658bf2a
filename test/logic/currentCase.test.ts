import { beforeEach, expect, test } from 'vitest';
import { currentCase } from '../../src/bl/case/currentCase.ts';
import { loadListCaseView, pickLists } from '../../src/bl/lists/pickLists.ts';
import { activateBundle } from '../../src/core/labels.ts';
import type { CaseDetail } from '../../src/database/case/caseRecords.ts';
import { caseCancelCodes } from '../../src/database/lists/caseCancelCodes.ts';
import { caseStatusCodes } from '../../src/database/lists/caseStatusCodes.ts';
import { salesReps } from '../../src/database/lists/salesReps.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { addCase, column, emptyTables } from './caseSample.ts';

const signInAs = (userId: number) =>
  currentSession.save({ ...currentSession.select(), customer: 'north', userId });

const open = (record: Partial<CaseDetail>) =>
  currentCase.load({ manufacturerCaseNamedValue: null, ...record } as CaseDetail, {}, undefined);

beforeEach(async () => {
  await emptyTables();
  activateBundle('lbl_unspecified=Offen\nlbl.checked_in=Da\nlbl.x=Neu\nlbl_all_sales_reps=Alle');
  signInAs(7);
  currentCase.clear();
});

test('the open case takes over what its record says, and its parts stay the same objects', () => {
  const { caseIdentifier, revisionSurgery, useCaseNumber } = currentCase;
  expect(caseIdentifier.genderValue).toBe('Offen');
  open({
    id: 5001,
    dob: '1011990',
    sex: 'F',
    totalPrice: 12,
    isRevisionSurgery: 0,
    manufacturerCaseNamedValue: '5001',
  });
  expect(caseIdentifier).toMatchObject({ dob: '1990-01-01', genderKey: 'F' });
  expect(revisionSurgery.isRevisionSurgery).toBe(false);
  expect(useCaseNumber.useCaseNumberValue).toBe(true);

  open({ id: 5001, isRevisionSurgery: 2 });
  expect([caseIdentifier.dob, revisionSurgery.isRevisionSurgery]).toEqual(['1990-01-01', null]);
  open({ id: 5002, totalPrice: 14 });
  expect(caseIdentifier.dob).toBe('');
  expect(useCaseNumber.useCaseNumberValue).toBe(false);
  currentCase.clear();
  expect(currentCase).toMatchObject({ id: '', totalPrice: 14, loanerBankRequest: null });
});

test('without a network the open case is marked, or the cases of the device, and only those of the user', async () => {
  for (const userId of [7, 8]) for (const id of [1500, 5001, 5002]) await addCase(userId, id);
  const marked = (userId: number) =>
    column("SELECT id FROM caseHeaders WHERE userId = ? AND noSave = '*' ORDER BY id", userId);

  open({ id: 5001 });
  currentCase.markAsNotSaved();
  expect(await marked(7)).toEqual([5001]);
  // The next user of the device has not opened that case.
  signInAs(8);
  currentCase.markAsNotSaved();
  expect(await marked(8)).toEqual([1500]);
  expect(await marked(7)).toEqual([5001]);
});

test('the pick lists are in the language and the order of the user', async () => {
  const code = (id: number, name: string, label_key: string | null) => ({ id, name, label_key });
  await caseStatusCodes.saveMultiple(7, [
    code(1, 'New', 'lbl.x'),
    code(2, 'Checked-In', null),
    code(3, 'Checked  In', 'undefined'),
    code(4, 'Own', ''),
  ]);
  await caseCancelCodes.saveMultiple(7, [code(1, 'Weather', null)]);
  const rep = (salesRepID: number, salesRepName: string, branchId = 1) => {
    return { salesRepID, originalSalesRepID: salesRepID, salesRepName, warehouseId: 1, branchId };
  };
  await salesReps.saveMultiple(7, [rep(9, 'Zoe'), rep(7, 'Maya'), rep(7, 'Maya', 2), rep(8, 'adam')]);

  await loadListCaseView();
  const names = (list: keyof typeof pickLists) => pickLists[list].map(({ name }) => name);
  expect(names('caseStatusCodes')).toEqual(['Neu', 'Da', 'Da', 'Own']);
  expect(names('caseCancelCodes')).toEqual(['Weather']);
  expect(names('salesReps')).toEqual(['adam', 'Maya', 'Zoe']);
  expect(pickLists.viewBy.map(({ id }) => id)).toEqual(['all', 7, 8, 9, 'scheduled']);
});
