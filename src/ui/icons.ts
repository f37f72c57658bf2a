/** The icons. They are drawn with lines of equal width in a square of 24 by 24. */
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
  add: drawn(svg`
    <circle cx="12" cy="12" r="9" />
    <path d="M12 8v8M8 12h8" />`),
  copy: drawn(svg`
    <rect x="8.500" y="8.500" width="12" height="12" rx="2.500" />
    <path d="M15.500 5.500v0A2 2 0 0 0 13.500 3.500h-8a2 2 0 0 0-2 2v8a2 2 0 0 0 2 2h0" />`),
  cases: drawn(svg`
    <rect x="4" y="4" width="16" height="17" rx="2.500" />
    <path d="M9 2.500h6v3H9zM8 11h8M8 15.500h5" />`),
  orders: drawn(svg`
    <path d="M6 3.500h12v17l-3-2-3 2-3-2-3 2zM9 8h6M9 12h6" />`),
  sales: drawn(svg`<path d="M4 20h16M6.500 20v-6M12 20V5M17.500 20v-9" />`),
  count: drawn(svg`
    <path d="M4 7.500V4h3.500M16.500 4H20v3.500M20 16.500V20h-3.500M7.500 20H4v-3.500M8 8v8M11 8v8M13.500 8v8M16 8v8" />`),
  calendar: drawn(svg`
    <rect x="3.500" y="5" width="17" height="15.500" rx="2.500" />
    <path d="M3.500 10h17M8 3v4M16 3v4" />`),
  days: drawn(svg`
    <rect x="3.500" y="5" width="17" height="15.500" rx="2.500" />
    <path d="M3.500 10h17M8 3v4M16 3v4M7.500 15.200h9M14 12.700l2.500 2.500-2.500 2.500" />`),
  earlier: drawn(svg`<path d="M14.500 5.500 8 12l6.500 6.500" />`),
  later: drawn(svg`<path d="M9.500 5.500 16 12l-6.500 6.500" />`),
  search: drawn(svg`
    <circle cx="10.500" cy="10.500" r="6.500" />
    <path d="M15.500 15.500 21 21" />`),
  camera: drawn(svg`
    <path d="M4 8.500h3.500L9 6h6l1.500 2.500H20V19H4z" />
    <circle cx="12" cy="13.500" r="3.200" />`),
  stickers: drawn(svg`
    <rect x="3.500" y="4" width="17" height="16" rx="2.500" />
    <path d="M7.500 8v8M10 8v8M13 8v8M15 8v8M17 8v8" />`),
  zoomIn: drawn(svg`
    <circle cx="10.500" cy="10.500" r="6.500" />
    <path d="M15.500 15.500 21 21M10.500 8v5M8 10.500h5" />`),
  zoomOut: drawn(svg`
    <circle cx="10.500" cy="10.500" r="6.500" />
    <path d="M15.500 15.500 21 21M8 10.500h5" />`),
  wholePicture: drawn(svg`<path d="M4 9V4h5M15 4h5v5M20 15v5h-5M9 20H4v-5" />`),
  turnLeft: drawn(svg`
    <path d="M4 4v5h5" />
    <path d="M4.500 9A8 8 0 1 1 4 13" />`),
  turnRight: drawn(svg`
    <path d="M20 4v5h-5" />
    <path d="M19.500 9A8 8 0 1 0 20 13" />`),
  flipSideways: drawn(svg`<path d="M12 3v18M9 7v10H3zM15 7v10h6z" />`),
  flipOver: drawn(svg`<path d="M3 12h18M7 9h10V3zM7 15h10v6z" />`),
  refresh: drawn(svg`
    <path d="M20 12a8 8 0 1 1-2.600-5.900L20 8.500" />
    <path d="M20 3.500v5h-5" />`),
};
