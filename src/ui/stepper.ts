/** A quantity between two buttons that change it by one. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { tryCatch } from '../core/dialogs.ts';

export interface Stepper {
  readonly id?: string;
  readonly quantity: number;
  /** Nothing can be taken away. Unless it is said, that holds for a quantity of one. */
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
