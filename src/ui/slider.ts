/** Lets the user choose a number with a slider. */
import { html, type TemplateResult } from 'lit-html';
import { textField } from './fields.ts';

interface Slider {
  readonly id: string;
  readonly name: string;
  readonly value: number;
  readonly from: number;
  readonly to: number;
  readonly step: number;
  readonly onChange: (value: number) => unknown;
}

export const slider = ({ id, name, value, from, to, step, onChange }: Slider): TemplateResult =>
  html`<label class="slider" for=${id}>${name}<output>${value}</output></label>
    <input id=${id} type="range" min=${from} max=${to} step=${step}
      ${textField({ value: String(value), onType: (text) => onChange(Number(text)) })} />`;
