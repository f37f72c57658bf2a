/** Draws the status of a case as an icon and a word. */
import { html, nothing, type SVGTemplateResult, svg, type TemplateResult } from 'lit-html';
import { caseStatusCodesByCode } from '../../bl/lists/pickLists.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';

/**
 * These shapes use the coordinates of the 16 by 16 `viewBox` in `caseStatus`. They need the `svg`
 * tag: with `html`, the browser would create them as unknown HTML elements and draw nothing.
 */
const box = svg`<path d="M2.500 5 8 2.500 13.500 5v6L8 13.500 2.500 11zM2.500 5 8 7.500 13.500 5M8 7.500v6" />`;
/**
 * The ring reaches from 2.5 to 13.5 in both directions, which leaves room for the sign that three
 * of the statuses draw inside it.
 */
const ring = svg`<circle cx="8" cy="8" r="5.500" />`;
const tray = svg`<path d="M2.500 9.500v4h11v-4" />`;

/**
 * A status without an entry here is still shown, but without an icon.
 */
const drawings: Readonly<Record<number, SVGTemplateResult>> = {
  [CASE_STATUS_CODE.NEW]: svg`${ring}<path d="M8 5.500v5M5.500 8h5" />`,
  [CASE_STATUS_CODE.KITS_ASSIGNED]: box,
  [CASE_STATUS_CODE.ASSEMBLED]: svg`<path d="M2.500 3h11v10h-11zM5.500 8l2 2 3.500-4" />`,
  [CASE_STATUS_CODE.SHIPPED]: svg`<path d="M1.500 4h8v7h-8zM9.500 6.500h3l2 2.200V11h-5" />
    <circle cx="4.500" cy="12" r="1.300" /><circle cx="11.500" cy="12" r="1.300" />`,
  [CASE_STATUS_CODE.RETURNED]: svg`<path d="M6 3 2.500 6.500 6 10M2.500 6.500h7a3.500 3.500 0 0 1 0 7H6" />`,
  [CASE_STATUS_CODE.CHECKED_IN]: svg`${tray}<path d="M8 2.500v7M5 6.800l3 3 3-3" />`,
  [CASE_STATUS_CODE.RECONCILED]: svg`<path d="M3 5.500h10L10.500 3M13 10.500H3L5.500 13" />`,
  [CASE_STATUS_CODE.CLOSED]: svg`${ring}<path d="M5.500 8l2 2 3-3.800" />`,
  [CASE_STATUS_CODE.CANCELLED]: svg`${ring}<path d="M6 6l4 4M10 6l-4 4" />`,
};

export function caseStatus(caseStatusID: number | null): TemplateResult {
  // `Number(null)` is 0, so a case without a status is looked up under the key 0.
  const drawing = drawings[Number(caseStatusID)];
  // Highlight the status while the kits for the surgery are being prepared.
  const isOpen = Number(caseStatusID) <= CASE_STATUS_CODE.SHIPPED;
  // Screen readers skip the icon, because the text after it already names the status.
  return html`<span class=${isOpen ? 'mark on caseStatus' : 'mark caseStatus'}>
    ${drawing ? html`<svg viewBox="0 0 16 16" aria-hidden="true">${drawing}</svg>` : nothing}
    ${caseStatusCodesByCode(caseStatusID)}
  </span>`;
}
