/** Explains the settings of the sheet scanner, and how the user should place the sheet. */
import { html, nothing, type SVGTemplateResult, svg, type TemplateResult } from 'lit-html';
import { label } from '../../core/labels.ts';
import { popup } from '../popup.ts';

const ranges = [
  'From: 0.1 to 1.0 || Default value: 0.8',
  'To: 0.1 to 2.0 || Default value: 1.2',
  'Incr: 0.1 to 1.0 || Default value: 0.2',
];

const [width, height] = [700, 500];

interface Caption {
  readonly key: string;
  /** `x` and `y` set the middle of the caption. If `x` is 4, the middle is at a quarter of the picture's width. */
  readonly x: number;
  readonly y: number;
  /** If `size` is 20, the font size is a twentieth of the picture's width. */
  readonly size: number;
  /** True if the text runs from top to bottom. */
  readonly isTurned?: boolean;
}

const captions: readonly Caption[] = [
  { key: 'msgStickerSheetHeader', x: 2, y: 11, size: 20 },
  { key: 'msgDirectionStickerSheet', x: 2, y: 5, size: 24 },
  { key: 'msgStickerSheetFooter', x: 2, y: 1.05, size: 20 },
  { key: 'lbl_catalog', x: 5, y: 3.05, size: 25 },
  { key: 'msgLotCode', x: 5, y: 2.35, size: 25 },
  { key: 'msgLotCode', x: 1.4, y: 3.05, size: 25 },
  { key: 'lbl_catalog', x: 1.4, y: 2.25, size: 25 },
  { key: 'lbl_catalog', x: 3.6, y: 1.35, size: 25, isTurned: true },
  { key: 'msgLotCode', x: 10, y: 1.35, size: 25, isTurned: true },
  { key: 'lbl_catalog', x: 1.7, y: 1.35, size: 25, isTurned: true },
  { key: 'msgLotCode', x: 1.39, y: 1.35, size: 25, isTurned: true },
];

function drawCaption({ key, x, y, size, isTurned }: Caption): SVGTemplateResult {
  const [middle, line] = [width / x, height / y];
  return svg`<text x=${middle} y=${line} font-size=${width / size} text-anchor="middle" dominant-baseline="central"
    transform=${isTurned ? `rotate(90 ${middle} ${line})` : nothing}>${label(key)}</text>`;
}

/** Draws the outline of a sticker. Captions show where its barcodes are. */
const sticker = (x: number, y: number, wide: number, high: number) =>
  svg`<rect x=${x} y=${y} width=${wide} height=${high} rx="10" />`;

/**
 * Draws how stickers should lie on the sheet. On the crossed-out stickers, the lot is above the catalog number, and the
 * app cannot combine the two.
 */
const placement =
  (): TemplateResult => html`<svg id="stickerSheetOrientation" viewBox="0 0 ${width} ${height}"
    role="img" aria-label=${label('imgSheetPlacementHeader')}>
  <rect class="sheet" x="4" y="4" width=${width - 8} height=${height - 8} rx="14" />
  <path class="direction" d="M350 125v340m-9-14 9 14 9-14" />
  ${sticker(30, 135, 220, 105)} ${sticker(395, 135, 210, 110)}
  ${sticker(35, 270, 250, 180)} ${sticker(375, 270, 165, 180)}
  <path class="wrong" d="M385 130l230 120M615 130l-230 120M365 265l185 190M550 265l-185 190" />
  ${captions.map(drawCaption)}
</svg>`;

const section = (id: string, content: TemplateResult) =>
  html`<details name="advancedSettingsExplained"><summary id=${id}>${label(id)}</summary>${content}</details>`;

export async function explainSheetScanner(): Promise<void> {
  await popup({
    id: 'advancedSettingsExplained',
    title: label('multiBarCodeScannerHeader'),
    record: {},
    okId: 'btnAdvancedSettingsExplainedModalClose',
    okText: 'txt_close',
    view: () => html`
      ${section(
        'advancedSettingsHelpListHeader',
        html`<ul>${ranges.map((range) => html`<li>${range}</li>`)}</ul>
          <p id="lblImageScalingText">${label('lblImageScalingText')}</p>`,
      )}
      ${section('imgSheetPlacementHeader', placement())}
    `,
  });
}
