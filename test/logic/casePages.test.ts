// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { CaseRecord, OpenCase } from '../../src/bl/case/openCase.ts';
import { pickLists } from '../../src/bl/lists/pickLists.ts';
import { app } from '../../src/bl/settings/app.ts';
import { USER_PERMISSION as permission, CASE_STATUS_CODE as status } from '../../src/core/enums.ts';
import { caseDetailListPage } from '../../src/ui/case/caseDetailList.ts';
import { caseNotesPage } from '../../src/ui/case/caseNotes.ts';
import { caseStatusPage } from '../../src/ui/case/statusPicker.ts';
import { drawn } from './drawn.ts';
import { sampleCase } from './openCaseSample.ts';

/**
 * The summary that the page starts with. Tests spread it and override single counts, which leaves
 * the others at their initial values.
 */
const { summary } = caseDetailListPage.record;
/**
 * Joins runs of white space into one space. Without an element the result is undefined, which
 * tests use to show that a row is absent.
 */
const text = (element: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim();

/**
 * Draws the page for a sample case. The arguments go to the record, to the open case around it and
 * to the summary, in this order; isAskedFor is the state after the user has tried to save.
 */
function caseDetail(
  record: Partial<CaseRecord> = {},
  values: Partial<OpenCase> = {},
  counts: Partial<typeof summary> = {},
  isAskedFor = false,
) {
  const openCase = sampleCase(record, values);
  const page = drawn(caseDetailListPage, {
    openCase,
    summary: { ...summary, ...counts },
    isAskedFor,
  });
  return {
    openCase,
    page,
    row: (id: string) => text(page.querySelector(`#${id}`)),
    /** True if the user can tap the row. */
    opens: (id: string) => page.querySelector(`#${id}`)?.tagName === 'BUTTON',
  };
}

test('marks an unsaved case in its header, and highlights its Save button', () => {
  const head = ({ page }: ReturnType<typeof caseDetail>) => [
    text(page.querySelector('.caseBar strong')),
    page.querySelector('#btnCaseDetailListSaveCaseView')?.className,
  ];
  expect(head(caseDetail())).toEqual(['Case # 5001', 'secondary']);
  expect(head(caseDetail({}, { isUnsaved: true }))).toEqual(['Case # 5001 *', 'primary']);
});

test('marks missing fields, and asks for them in words after the user has tried to save the case', () => {
  const hospital = { id: '', name: '' };
  const { page, row } = caseDetail({ hospital });
  // The list must hold exactly this one label, so fields that are filled in may not be marked.
  expect([...page.querySelectorAll('.missing')].map(text)).toEqual(['Hospital']);
  expect(row('caseDetailListHospital')).toBe('Hospital');
  const asking = caseDetail({ hospital }, {}, {}, true);
  // The label and the request stand in neighbouring elements, and textContent joins them without a
  // space.
  expect(asking.row('caseDetailListHospital')).toBe('HospitalPlease select Hospital.');
  // This is shared state of the app and is not set back here, so it stays on for the tests that
  // follow.
  app.userSettings.caseIdentifierEnabled = true;
  const { settings } = sampleCase();
  const wanting = { ...settings, caseIdentifierRequirementEnabled: true };
  // Both cases below have the requirement enabled and differ only in this date. Without it the row
  // shows its plain label.
  const activated = { ...wanting, caseIdentifierRequirementActivationDate: '2030-01-01' };
  expect(caseDetail({}, { settings: activated }).row('caseDetailListCaseIdenifier')).toBe(
    'Case IdentifierRequired for Usage',
  );
  expect(caseDetail({}, { settings: wanting }).row('caseDetailListCaseIdenifier')).toBe('Case Identifier');
});

test('leaves out rows that do not apply to the case', () => {
  const ids = [
    'caseDetailListUsage',
    'txtCaseDetailListPO',
    'caseDetailListTracking',
    'caseDetailListRevisionSurgery',
  ];
  // Keeps the order of ids, so the expected lists follow that order and not the order on the page.
  const shown = ({ page }: ReturnType<typeof caseDetail>) => ids.filter((id) => page.querySelector(`#${id}`));
  expect(shown(caseDetail())).toEqual(['caseDetailListUsage', 'txtCaseDetailListPO']);
  const { settings } = sampleCase();
  // Each extra row has its own condition: one shipment brings the tracking row, and the setting
  // brings the row for revision surgery. The status of a cancelled case can no longer be tapped,
  // while its notes can.
  const cancelled = caseDetail(
    { caseStatusID: status.CANCELLED },
    { settings: { ...settings, revisionInfoEnabled: true } },
    { shipments: 1 },
  );
  expect(shown(cancelled)).toEqual(['caseDetailListTracking', 'caseDetailListRevisionSurgery']);
  expect([cancelled.opens('caseDetailListStatus'), cancelled.opens('caseDetailListNotes')]).toEqual([
    false,
    true,
  ]);
});

test('shows the items that the preference card of a consignment case has requested', () => {
  const item = { caseId: 0, inventoryItemId: 3, catNum: 'AB', qty: 2, description: '', businessUnitId: null };
  const shown = (caseStatusID: number, ...requestedItems: (typeof item)[]) =>
    caseDetail({ caseStatusID, requestedItems }, { id: 0 }).row('caseDetailListRequestedItems');
  // The number in brackets is the quantity 2, not the number of entries, which is 1. Without an
  // item, or with the status NEW, the row is left out.
  expect(shown(status.RECONCILED, item)).toBe('Requested Inventory Items(2)');
  expect([shown(status.RECONCILED), shown(status.NEW, item)]).toEqual([undefined, undefined]);
});

test('shows a PO field for each company instead of one for the case', () => {
  // The record keeps the POs of all companies in one text, each as company id, || and PO in
  // quotation marks. A stored null is shown as an empty field.
  const { openCase, page } = caseDetail(
    { po: '"9||1","83||null"' },
    {},
    {
      companies: [
        { id: '9', name: 'Joints' },
        { id: '83', name: 'Trauma' },
      ],
    },
  );
  const fields = [...page.querySelectorAll('input')].map(({ id, value }) => [id, value]);
  expect(fields).toEqual([
    ['PO9', '1'],
    ['PO83', ''],
  ]);
  expect(text(page.querySelector('label[for=PO83]'))).toBe('PO Number - Trauma');

  // Characters that separate the stored POs are removed from typed texts.
  const field = page.querySelector('#PO83') as HTMLInputElement;
  field.value = 'A~1||"B"';
  // Sends both events that a browser raises when a user types and then leaves the field.
  for (const event of ['input', 'change']) field.dispatchEvent(new Event(event));
  // The tilde and the quotation marks disappear and || shrinks to a single bar, so the stored text
  // can still be split. The PO of company 9 is unchanged.
  expect([field.value, openCase.record.po]).toEqual(['A1|B', '"9||1","83||A1|B"']);
});

test('does not offer to cancel a case that has usage', () => {
  // The names equal the ids, so the text of an entry tells which status is offered. With usage, 9
  // is left out.
  pickLists.caseStatusCodes = [1, 7, 9].map((id) => ({ id, name: String(id) }));
  const offered = (hasUsage: boolean) =>
    [...drawn(caseStatusPage, { openCase: sampleCase(), hasUsage }).querySelectorAll('li')].map(text);
  expect([offered(false), offered(true)]).toEqual([
    ['1', '7', '9'],
    ['1', '7'],
  ]);
});

test('shows the former notes to a user who is not allowed to write notes', () => {
  // With this permission alone the user can read the notes but not write any.
  const openCase = sampleCase({}, { permissions: new Set([permission.NOTES]) });
  const history = [{ text: 'one\ntwo', author: 'Maya', date: '2030-03-05', time: '08:00' }];
  const page = drawn(caseNotesPage, { openCase, history });
  expect(page.querySelector('textarea')?.disabled).toBe(true);
  // The line break in the note appears as a space because text() joins white space. The author and
  // the date have no space between them, as they are separate elements.
  expect(text(page.querySelector('.pastNote'))).toBe('one two Maya2030-03-05 08:00');
});
