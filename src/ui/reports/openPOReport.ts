/**
 * The reports about cases without a PO. One page lists the cases. The other page lists their orders, for hospitals that
 * give each order its own PO.
 */
import '../case/caseList.css';
import '../case/caseRows.css';
import './reports.css';
import dayjs from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  casePOReportRequest,
  findReplacedPO,
  type OpenPO,
  type POReport,
  updateCasePO,
} from '../../bl/reports/openPOs.ts';
import { app } from '../../bl/settings/app.ts';
import { underOverlay } from '../../core/background.ts';
import { addMonths, selectDateTimeFormats, showDate } from '../../core/dates.ts';
import { confirmDestruction, tryCatch } from '../../core/dialogs.ts';
import { label } from '../../core/labels.ts';
import { inParts } from '../../core/lists.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { pageFramework } from '../../core/pageFramework.ts';
import { character_limiter_ellipsis } from '../../core/text.ts';
import { within } from '../../core/timeLimit.ts';
import { caseStatus } from '../case/caseStatus.ts';
import { type DayRange, dayRangeRows } from '../dayRange.ts';
import { textField } from '../fields.ts';
import { inSight } from '../inSight.ts';
import { withNews } from '../notices.ts';
import { type Page, page, pageHeader } from '../page.ts';
import { classLabel, emptyRow } from '../rows.ts';
import { addImageToCase } from './addImageToCase.ts';
import { lastRequest } from './lastRequest.ts';
import { reportRep } from './reportRep.ts';

/** Omits the server's sum if the units have several currencies, because such a sum is meaningless. */
const caseValue = ({ currencyCodes = '', dollarValue }: OpenPO) =>
  currencyCodes.includes(',') ? currencyCodes : `${currencyCodes} ${dollarValue}`;

interface OpenPOReport extends DayRange {
  /** Undefined until the server has answered. */
  rows: readonly OpenPO[] | undefined;
  /** The row into which the user is entering a PO. */
  openRow: OpenPO | undefined;
  po: string;
}

interface Description {
  readonly id: string;
  readonly kind: POReport;
  readonly backId: string;
  readonly rangeId: string;
  readonly listId: string;
}

const maxLength = 50;
/**
 * Milliseconds after which the user is told that the PO was not saved. This is shorter than the time limit of the
 * overlay, whose message does not mention the PO. If the server accepts the PO later, the report is still updated.
 */
const patience = 40_000;
const dayForm = 'YYYY-MM-DD';

const monthsAgo = (months: number) => dayjs(addMonths(new Date(), -months)).format(dayForm);

/** Returns the day with slashes, for example "Dec/28/2026". */
const showRangeDay = (day: string) => showDate(day).replaceAll('-', '/');

const caseText = ({ caseId }: OpenPO) => `${label('lbl_case_number')}${caseId}`;

/** Compares the ids, because each download creates new row objects. */
const isSame = (one: OpenPO, other: OpenPO | undefined) =>
  one.caseId === other?.caseId &&
  one.orderId === other.orderId &&
  one.businessUnitId === other.businessUnitId;

function openPOReport({ id, kind, backId, rangeId, listId }: Description): Page<OpenPOReport> {
  const ask = lastRequest();

  /** Closes the open row, and opens `openRow` if it is given. Returns false if the user wants to keep the typed PO. */
  async function openInstead(openRow?: OpenPO): Promise<boolean> {
    const isTyped = self.record.po !== '';
    if (isTyped && !(await confirmDestruction(2087, message('msgErrorPriceUpdateNotSaved')))) return false;
    self.change({ openRow, po: '' });
    return true;
  }

  const leave = async () => {
    if (await openInstead()) pageFramework.goToRight('#home');
  };

  async function chooseDays(range: DayRange): Promise<void> {
    if (!(await openInstead())) return;
    self.change(range);
    await request();
  }

  /** Requests the rows again. If the user is entering a PO, its row stays open. */
  function request(): Promise<void> {
    const { starts, ends } = self.record;
    self.change({ rows: undefined });
    return ask(
      () => casePOReportRequest(kind, starts, ends),
      (rows) => {
        const openRow = rows.find((row) => isSame(row, self.record.openRow));
        self.change({ rows, openRow, ...(!openRow && { po: '' }) });
      },
    );
  }

  async function savePO(row: OpenPO, po: string): Promise<void> {
    const order = kind === 'byOrder' ? `, ${label('txt_order_number')} ${row.orderId}` : '';
    const about = (text: string) => `${caseText(row)}${order} ${text}`;
    // Refuse "||", because the server would read the text after it as another field.
    if (po.includes('||')) throw new NumberedError(2090, about('A PO cannot contain "||".'));
    await withNews(
      () => caseText(row),
      async ({ notify, tellOfWork }) => {
        const update = async () => {
          const replaced = await findReplacedPO(kind, row, po);
          if (!(await updateCasePO(kind, row, po))) throw new Error('The PO was not accepted.');
          const { rows, openRow, po: typed } = self.record;
          const isOpen = isSame(row, openRow);
          // Keep the row, because the user is already typing another PO there.
          if (isOpen && typed.trim() !== po) return;
          self.change({
            rows: rows?.filter((other) => !isSame(other, row)),
            ...(isOpen && { openRow: undefined, po: '' }),
          });
          const text = [message('msgPOUpdatedSuccessfully'), replaced && message('msgPOReplaced', replaced)];
          const notice = new NumberedError(2089, about(text.filter(Boolean).join(' ')));
          void (replaced ? tellOfWork : notify)(notice);
        };
        try {
          await within(patience, update());
        } catch (cause) {
          if (cause instanceof NumberedError) throw cause;
          throw new NumberedError(2090, about(message('msgPOUpdatedFailed')), { cause });
        }
      },
    );
  }

  function entry(row: OpenPO, po: string): TemplateResult {
    const text = po.trim();
    return html`<div class="poEntry">
      <input type="text" maxlength=${maxLength} autocorrect="off" spellcheck="false"
        enterkeyhint="done" placeholder=${label('msgEnterPO')} aria-label=${label('lbl_po_number')}
        ${textField({ value: po, onType: (typed) => self.change({ po: typed }) })} />
      <button class="primary" type="button" ?disabled=${text === ''}
        @click=${() => underOverlay(() => savePO(row, text))}>${label('save')}</button>
      <button class="secondary" type="button" @click=${() => tryCatch(() => addImageToCase(row.caseId))}
        >${label('uploadImageMBScanning')}</button>
    </div>`;
  }

  function poRow(row: OpenPO, { openRow, po }: Readonly<OpenPOReport>): TemplateResult {
    const isOpen = row === openRow;
    const isByOrder = kind === 'byOrder';
    const branch = html`<span class="branch">${row.branchName}</span>`;
    return html`<li>
      <button class="case" type="button" aria-expanded=${isOpen}
        @click=${() => openInstead(isOpen ? undefined : row)}>
        <span class="spread first">
          <span class="number">${caseText(row)}${isByOrder ? html`, <span class="company">${row.companyName}</span>` : nothing}</span>
        </span>
        <span class="spread">
          <span class="hospital">${character_limiter_ellipsis(row.hospitalName, 20)}</span>
          <span class="date">${row.surgeryDay}</span>
        </span>
        <span class="spread">
          ${isByOrder ? branch : html`<span class="quiet">${caseValue(row)}</span>`}
          ${caseStatus(row.statusId)}
        </span>
        ${isByOrder ? nothing : branch}
      </button>
      ${isOpen ? entry(row, po) : nothing}
    </li>`;
  }

  /** Draws only the visible rows, because there can be hundreds of rows. */
  const list = (rows: readonly OpenPO[], record: Readonly<OpenPOReport>) =>
    rows.length === 0
      ? html`<ul class="list">${emptyRow(rows)}</ul>`
      : inParts(rows, 10).map(
          (part) =>
            html`<ul class="list cases" ${inSight(part.length, () => part.map((row) => poRow(row, record)))}></ul>`,
        );

  const self: Page<OpenPOReport> = page({
    id,
    record: { starts: '', ends: '', rows: undefined, openRow: undefined, po: '' },
    view: (record) => html`
      ${pageHeader({
        title: classLabel('lbl_open_po_report'),
        back: { id: backId, onTap: leave },
        action: html`<button class="action" type="button" @click=${request}>${label('lbl_view')}</button>`,
      })}
      ${reportRep()}
      <div class="content report">
        <h2>${label('lbl_date_range')}</h2>
        <ul id=${rangeId} class="list">
          ${dayRangeRows({
            range: record,
            startId: `${rangeId}_start`,
            endId: `${rangeId}_end`,
            limits: { first: monthsAgo(6), last: monthsAgo(0) },
            show: showRangeDay,
            onChange: chooseDays,
          })}
        </ul>
        <div id=${listId}>${record.rows && list(record.rows, record)}</div>
      </div>
    `,
    isEntering: ({ po }) => po !== '',
    unsaved: ({ openRow, po }) => (openRow && po ? `${caseText(openRow)}: ${label('lbl_po')}` : undefined),
    arrive() {
      // Select the user's date format again, because the last case may have changed it.
      selectDateTimeFormats(app.customerSettings.isoDateTimeFormat);
      // Do not reset the page if the user returns from the photos of a case, because the user may have typed a PO.
      if (pageFramework.currentPage === 'home') {
        self.change({ starts: monthsAgo(1), ends: monthsAgo(0), openRow: undefined, po: '' });
      }
      return request();
    },
  });
  return self;
}

export const openPOReportPage = openPOReport({
  id: 'openPOReport',
  kind: 'byCase',
  backId: 'btnOpenPOReportBack',
  rangeId: 'dateRangeOpenReport',
  listId: 'caseViewPOReportList',
});

export const openPOReportByOrderPage = openPOReport({
  id: 'openPOReportByOrder',
  kind: 'byOrder',
  backId: 'btnOpenPOReportBackByOrder',
  rangeId: 'dateRangeOpenReportByOrder',
  listId: 'caseViewPOReportListByOrder',
});
