/** Lists the shipments of a case. A tap on a shipment opens the web page of the carrier. */
import './papers.css';
import { html } from 'lit-html';
import {
  getShipmentTracking,
  isCancelled,
  type Tracking,
  trackingLink,
} from '../../bl/case/shipmentTracking.ts';
import { label } from '../../core/labels.ts';
import { toastMsg } from '../../core/toastMsg.ts';
import { openInBrowser } from '../../platform/browser.ts';
import { casePage } from './casePage.ts';

function track(shipment: Tracking): void {
  const link = trackingLink(shipment);
  if (link) openInBrowser(link);
  else toastMsg.noTrackingInfo();
}

const unknownStatus = '\u2013';

function shipmentRow(shipment: Tracking) {
  const { shipmentId, name, trackingNumber, statusKey, kitsShipped } = shipment;
  const look = isCancelled(shipment) ? 'trackingNumber cancelled' : 'trackingNumber';
  return html`<li>
    <button id=${shipmentId} class="paper" type="button" @click=${() => track(shipment)}>
      <strong>${name}</strong>
      <span>${label('lbl_view')} #: <b class=${look}>${trackingNumber}</b></span>
      <span>${label('lbl_status')}: <b>${statusKey ? label(statusKey) : unknownStatus}</b></span>
      <span>${label('lbl_kitShipped')}: ${kitsShipped?.replaceAll(',', ', ')}</span>
    </button>
  </li>`;
}

export const shipmentTrackingPage = casePage({
  id: 'caseDetailList_tracking',
  record: { shipments: [] as readonly Tracking[] },
  backId: 'btnCaseDetailListTrackingBack',
  body: (_, { shipments }) => html`<div class="content">
    <h2 id="lbl_tracking">${label('lbl_tracking')}</h2>
    <ul id="ulCaseDetailListTracking" class="list">${shipments.map(shipmentRow)}</ul>
  </div>`,
  read: async (openCase) => ({ shipments: await getShipmentTracking(openCase) }),
});
