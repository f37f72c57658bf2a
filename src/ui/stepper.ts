/** A quantity between two buttons that change it by one. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { tryCatch } from '../core/dialogs.ts';

export interface Stepper {
  readonly id?: string;
  readonly quantity: number;
  /** True if the quantity cannot be decreased. The default is true for a quantity of 1. */
  readonly isLeast?: boolean;
  readonly lessId: string;
  readonly moreId: string;
  readonly onStep: (steps: 1 | -1) => unknown;
}

export const stepper = ({
  id,
  quantity,
  isLeast = quantity <= 1,
  lessId,
  moreId,
  onStep,
}: Stepper): TemplateResult =>
  html`<span class="stepper">
    <button id=${lessId} type="button" aria-label="\u2212" ?disabled=${isLeast}
      @click=${() => tryCatch(() => onStep(-1))}>\u2212</button>
    <output id=${id ?? nothing}>${quantity}</output>
    <button id=${moreId} type="button" aria-label="+" @click=${() => tryCatch(() => onStep(1))}>+</button>
  </span>`;
