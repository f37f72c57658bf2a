/** Shows what the user has sold in a month, as a picture from the server. */
import '../case/caseList.css';
import '../case/photos.css';
import './reports.css';
import dayjs from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { salesReportRequest } from '../../bl/reports/salesReport.ts';
import { tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { showViewerFull } from '../case/photoViewer.ts';
import { pickMonth } from '../dateTimePickers.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel, emptyRow, tapRow } from '../rows.ts';
import { lastRequest } from './lastRequest.ts';
import { reportRep } from './reportRep.ts';

interface SalesReport {
  /** The chosen month, for example "2026-12". */
  month: string;
  /** A PNG in base64. Empty if nothing was sold, undefined until the server has answered. */
  picture: string | undefined;
}

const thisMonth = () => dayjs().format('YYYY-MM');

function limits() {
  const year = dayjs().year();
  return { first: `${year - 1}-01`, last: `${year + 1}-12` };
}

async function chooseMonth(): Promise<void> {
  const month = await pickMonth(label('lbl_date_range'), salesReportPage.record.month, limits());
  if (month && month !== salesReportPage.record.month) salesReportPage.change({ month, picture: undefined });
}

function report(picture: string | undefined): TemplateResult | typeof nothing {
  if (picture === undefined) return nothing;
  if (picture === '') return html`<ul class="list">${emptyRow([])}</ul>`;
  const url = `data:image/png;base64,${picture}`;
  const enlarge = () => showViewerFull(url, [{ id: 'btnCloseReport', value: '', text: label('txt_close') }]);
  return html`<button class="picture" type="button" @click=${() => tryCatch(enlarge)}>
    <img src=${url} alt=${label('lbl_sales_report')} />
  </button>`;
}

const ask = lastRequest();

function request(): Promise<void> {
  const { month } = salesReportPage.record;
  salesReportPage.change({ picture: undefined });
  return ask(
    () => salesReportRequest(month),
    // Ignore the answer if the user has chosen another month since.
    (picture) => month === salesReportPage.record.month && salesReportPage.change({ picture }),
  );
}

export const salesReportPage: Page<SalesReport> = page({
  id: 'salesReport',
  record: { month: '', picture: undefined },
  view: ({ month, picture }) => html`
    ${pageHeader({
      title: classLabel('lbl_sales_report'),
      back: { id: 'btnSalesReportBack', onTap: () => pageFramework.goToRight('#home') },
      action: html`<button id="btnOpenSalesReportView" class="action" type="button" @click=${request}
        >${label('lbl_view')}</button>`,
    })}
    ${reportRep()}
    <div class="content report">
      <ul class="list">
        ${tapRow({
          id: 'dateRangeSalesReport',
          name: classLabel('lbl_date_range'),
          value: month && dayjs(month).format('MMMM YYYY'),
          kind: 'next',
          onTap: chooseMonth,
        })}
      </ul>
      <div id="salesReportView">${report(picture)}</div>
    </div>
  `,
  arrive() {
    salesReportPage.change({ month: thisMonth() });
    return request();
  },
});
