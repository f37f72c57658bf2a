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
  cart: drawn(svg`
    <path d="M3 4h2.500l2.400 11h9.600l2-8H6.500" />
    <circle cx="9" cy="19" r="1.500" />
    <circle cx="16.500" cy="19" r="1.500" />`),
  info: drawn(svg`
    <circle cx="12" cy="12" r="8.500" />
    <path d="M12 11.500v4.500M12 8v.010" />`),
  trash: drawn(svg`
    <path d="M5 7h14M10 4h4M7 7l.800 12.500h8.400L17 7M10.500 11v5M13.500 11v5" />`),
};
