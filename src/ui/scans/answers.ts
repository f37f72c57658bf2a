/** What became of the items that were scanned. What was refused is heard, and stays in sight until it is tapped. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ScanOutcome } from '../../bl/scans/scannedItem.ts';
import { label } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';

export interface Answer {
  readonly text: string;
  /** Of a message. */
  readonly number?: number | undefined;
  /** News has nothing to do with a scan. */
  readonly kind: 'entered' | 'refusal' | 'news';
  /** Once its user has tapped it away. */
  readonly onRead?: (() => unknown) | undefined;
}

export type Written = Extract<ScanOutcome, { readonly result: 'written' }>;

/** Names what was entered. The second of two equal units has another text than the first. */
export function writtenText({ item, total = 1 }: Omit<Written, 'result'>, rfid = ''): string {
  const { catalog, lotCode, description } = item;
  const lot = lotCode && `, ${label('lbl_lot_code')} ${lotCode.toUpperCase()}`;
  const times = total > 1 ? `, ${message('msgNowCounted', total)}` : '';
  return `${catalog.toUpperCase() || rfid}${lot}${times}\n${description}`.trim();
}

export const answerLines = (
  answers: readonly Answer[],
  onDismiss: (seen: Answer) => unknown,
): TemplateResult => html`<div class="answers" role="status">
  ${answers.map((one) =>
    one.kind !== 'entered'
      ? html`<button class="answer ${one.kind}" type="button" @click=${() => onDismiss(one)}>${one.text}${one.number ? html` <small>${one.number}</small>` : nothing}</button>`
      : html`<div class="answer">${one.text}</div>`,
  )}
</div>`;
