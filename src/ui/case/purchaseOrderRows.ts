/** Draws the rows for the PO on the case page: a single row, or one row for each company that has its own PO. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { CaseSummary } from '../../bl/case/caseSummary.ts';
import { lockedFields } from '../../bl/case/lockedFields.ts';
import { changeCase, type OpenCase } from '../../bl/case/openCase.ts';
import { changeCompanyPO, readCompanyPOs, readSinglePO } from '../../core/companyPOs.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { replaceBrokenJSON } from '../../core/inputFilters.ts';
import { label } from '../../core/labels.ts';
import { fieldRow } from '../rows.ts';

const maxLength = 50;

/** Shortens "||" to "|" while the user types, because "||" separates values in the texts for the server. */
const withoutSeparator = (text: string) => text.replace(/\|{2,}/g, '|');

export function poRow(openCase: OpenCase, { companies }: CaseSummary): TemplateResult | typeof nothing {
  const { record, original } = openCase;
  if (companies || original.caseStatusID === CASE_STATUS_CODE.CANCELLED) return nothing;
  const enter = (po: string) => changeCase(openCase, { po });
  return fieldRow({
    id: 'txtCaseDetailListPO',
    maxLength,
    filter: withoutSeparator,
    name: label('lbl_po'),
    value: readSinglePO(record.po),
    isLocked: lockedFields(openCase).has('po'),
    onType: enter,
    onChange: enter,
  });
}

export function companyPORows(openCase: OpenCase, { companies = [] }: CaseSummary): TemplateResult {
  const orders = new Map(readCompanyPOs(openCase.record.po).map(({ companyId, po }) => [companyId, po]));
  return html`${companies.map(({ id, name }) => {
    const enter = (po: string) => changeCase(openCase, { po: changeCompanyPO(openCase.record.po, id, po) });
    return fieldRow({
      id: `PO${id}`,
      maxLength,
      filter: (text) => withoutSeparator(replaceBrokenJSON(text)),
      name: `${label('lbl_po_number')} - ${name}`,
      value: orders.get(id) ?? '',
      onType: enter,
      onChange: enter,
    });
  })}`;
}
