/** Drawings on buttons and rows: lines of one width on a field of 24 by 24. */
import { html, type SVGTemplateResult, svg, type TemplateResult } from 'lit-html';

const drawn = (
  lines: SVGTemplateResult,
): TemplateResult => html`<svg viewBox="0 0 24 24" width="26" height="26"
  fill="none" stroke="currentColor" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round"
  aria-hidden="true">${lines}</svg>`;

export const icons = {
  settings: drawn(svg`
    <path d="M4 7h9M19 7h1M4 17h1M11 17h9" />
    <circle cx="16" cy="7" r="3" />
    <circle cx="8" cy="17" r="3" />`),
  sync: drawn(svg`
    <path d="M20 11a8 8 0 0 0-14.300-4L4 9" />
    <path d="M4 4v5h5" />
    <path d="M4 13a8 8 0 0 0 14.300 4L20 15" />
    <path d="M20 20v-5h-5" />`),
  add: drawn(svg`
    <circle cx="12" cy="12" r="9" />
    <path d="M12 8v8M8 12h8" />`),
  copy: drawn(svg`
    <rect x="8.500" y="8.500" width="12" height="12" rx="2.500" />
    <path d="M15.500 5.500v0A2 2 0 0 0 13.500 3.500h-8a2 2 0 0 0-2 2v8a2 2 0 0 0 2 2h0" />`),
  earlier: drawn(svg`<path d="M14.500 5.500 8 12l6.500 6.500" />`),
  later: drawn(svg`<path d="M9.500 5.500 16 12l-6.500 6.500" />`),
};
