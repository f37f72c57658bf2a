/** Labels with barcodes as on real boxes, for films, photos and scans. */
import { createCatalog, createGtin } from '../devserver/data/catalog.ts';
import type { FoundCode } from '../src/external/reader/findings.ts';

/** A barcode in the notation of bwip-js. */
export type Barcode = readonly [kind: 'gs1-128' | 'gs1datamatrix' | 'code128' | 'qrcode', text: string];
/** The barcodes from top to bottom. */
export type Label = readonly Barcode[];

const gtins = new Map(createCatalog(400).map(({ catNum, id }) => [catNum, createGtin(id)]));
export const gtinOf = (catalog: string): string => gtins.get(catalog) ?? '';

const date = '(17)300100';
export const whole = (catalog: string, lot: string, more = ''): Barcode => [
  'gs1datamatrix',
  `(01)${gtinOf(catalog)}${date}(10)${lot}${more}`,
];
export const inOneLine = (catalog: string, lot: string): Barcode => [
  'gs1-128',
  `(01)${gtinOf(catalog)}${date}(10)${lot}`,
];
export const item = (catalog: string, more = ''): Barcode => ['gs1-128', `(01)${gtinOf(catalog)}${more}`];
export const lot = (text: string): Barcode => ['gs1-128', `${date}(10)${text}`];
export const plain = (text: string): Barcode => ['code128', text];

/** GS1 fields of variable length end with a separator, except the last field. */
export function textOf([kind, text]: Barcode): string {
  if (!kind.startsWith('gs1')) return text;
  const fields = [...text.matchAll(/\((\d+)\)([^(]+)/g)];
  return fields
    .map(([, ai = '', data = ''], index) => {
      const isOpen = !['01', '11', '17'].includes(ai) && index < fields.length - 1;
      return `${ai}${data}${isOpen ? '\u001D' : ''}`;
    })
    .join('');
}

/** Returns the barcode as a reader finds it at this place in a picture. The width is an estimate. */
export function foundAt(code: Barcode, left: number, top: number, size = 50): FoundCode {
  const [kind] = code;
  const text = textOf(code);
  const isLine = kind === 'gs1-128' || kind === 'code128';
  const digits = text.replace(/\D/g, '').length;
  const width = isLine ? (size / 25) * (55 + (text.length - digits) * 11 + digits * 5.5) : size * 1.4;
  const [right, bottom] = [left + width, top + (isLine ? size : width)];
  return {
    text,
    kind: isLine ? 'line' : kind === 'qrcode' ? 'QR' : 'matrix',
    isGS1: kind.startsWith('gs1'),
    isPlain: !kind.startsWith('gs1'),
    corners: {
      topLeft: { x: left, y: top },
      topRight: { x: right, y: top },
      bottomRight: { x: right, y: bottom },
      bottomLeft: { x: left, y: bottom },
    },
  };
}

const two = (catalog: string, lotCode: string): Label => [item(catalog), lot(lotCode)];
const withNumber = (catalog: string, lotCode: string): Label => [whole(catalog, lotCode), plain(catalog)];

/** What the camera sees, and what the app must find. Units are texts such as "VPK-F03/LA". */
export interface Showing {
  readonly name: string;
  /** One camera view after another. The first label of each view is in the middle. */
  readonly sights: readonly (readonly Label[])[];
  /** The units that the live camera adds. */
  readonly units: readonly string[];
  /** The catalog number that is reported as not added when the camera view closes. */
  readonly missed?: string;
  /** True if the company uses serial numbers as lots. */
  readonly isSerialLot?: boolean;
  /** The units that are found if all labels are on one sheet. Undefined if equal to `units`. */
  readonly onSheet?: readonly string[];
}

export const showings: readonly Showing[] = [
  {
    name: 'a label that repeats its number, then a label with the number and the lot in two barcodes',
    sights: [[withNumber('VPK-F03', 'LA')], [two('VPK-F06', 'LB')]],
    units: ['VPK-F03/LA', 'VPK-F06/LB'],
  },
  {
    name: 'two labels that repeat their number in a second barcode',
    sights: [[withNumber('VPK-F03', 'LC')], [withNumber('VPK-F06', 'LD')]],
    units: ['VPK-F03/LC', 'VPK-F06/LD'],
  },
  {
    name: "a hospital's sticker above the barcodes of the maker",
    sights: [[[plain('40718823'), ...two('VPK-F06', 'LE')]]],
    units: ['VPK-F06/LE'],
    onSheet: ['VPK-F06/LE', '40718823/'],
  },
  {
    name: "a hospital's sticker on a label whose lot cannot be read",
    sights: [[[plain('VPK-F07'), plain('40718823'), item('VPK-F07')]]],
    units: [],
    missed: 'VPK-F07',
    // On a sheet, the hospital's number may be taken for the lot, because the user checks the units before adding them.
    onSheet: ['VPK-F07/40718823'],
  },
  {
    name: 'a label whose lot cannot be read, below the lot of another label',
    sights: [[[item('VPK-F07')], [lot('LF')]]],
    units: [],
    missed: 'VPK-F07',
    onSheet: ['VPK-F07/', 'Lot Code LF'],
  },
  {
    name: 'two lots of the same item',
    sights: [[two('VPK-F03', 'LG')], [two('VPK-F03', 'LH')]],
    units: ['VPK-F03/LG', 'VPK-F03/LH'],
  },
  {
    name: 'a label without a lot, then two complete labels',
    sights: [[[item('VPK-F08', '(21)S1')]], [two('VPK-F03', 'LI')], [withNumber('VPK-F06', 'LJ')]],
    units: ['VPK-F03/LI', 'VPK-F06/LJ'],
    missed: 'VPK-F08',
    onSheet: ['VPK-F03/LI', 'VPK-F06/LJ', 'VPK-F08/'],
  },
  {
    name: 'a label with a web address, then another label',
    sights: [[[whole('VPK-F03', 'LK'), ['qrcode', 'https://example.com/ifu']]], [two('VPK-F06', 'LL')]],
    units: ['VPK-F03/LK', 'VPK-F06/LL'],
  },
  {
    name: 'a serial number in a second barcode, if serial numbers are used as lots',
    sights: [[[inOneLine('VPK-F03', 'LM'), ['gs1-128', '(21)S1']]]],
    units: ['VPK-F03/S1'],
    isSerialLot: true,
  },
  {
    name: 'six labels at the same time',
    sights: [['F03', 'F01', 'F02', 'F04', 'F05', 'F06'].map((end) => [whole(`VPK-${end}`, `L${end}`)])],
    units: ['VPK-F03/LF03'],
    onSheet: ['F03', 'F01', 'F02', 'F04', 'F05', 'F06'].map((end) => `VPK-${end}/L${end}`),
  },
  {
    name: 'a label that repeats its number and its lot in plain barcodes',
    sights: [[[whole('VPK-F03', 'LN'), plain('VPK-F03'), plain('LN')]]],
    units: ['VPK-F03/LN'],
  },
  {
    name: 'a label with only plain barcodes, which begin like GS1 fields',
    sights: [[[plain('2100-55'), plain('240115')]]],
    units: ['2100-55/240115'],
  },
  {
    name: 'labels with number, lot, expiry date and quantity in plain barcodes',
    sights: [
      [[plain('VPK-F03'), plain('LQ'), plain('2099-05-26'), plain('1')]],
      [[plain('VPK-F06'), plain('20240115'), plain('20990526')]],
      [[plain('VPK-F01'), plain('LS'), plain('05/2099')]],
    ],
    units: ['VPK-F03/LQ', 'VPK-F06/20240115', 'VPK-F01/LS'],
  },
  {
    name: 'a catalog number above two texts that can both be its lot',
    sights: [[[plain('VPK-F03'), plain('LR'), plain('PO3867383')]]],
    units: [],
    onSheet: ['VPK-F03/LR', 'PO3867383/'],
  },
  {
    name: 'a label with the lot above the number, then a label with a QR code',
    sights: [[[lot('LO'), item('VPK-F03')]], [[['qrcode', textOf(whole('VPK-F06', 'LP'))]]]],
    units: ['VPK-F03/LO', 'VPK-F06/LP'],
    onSheet: ['VPK-F06/LP', 'VPK-F03/', 'Lot Code LO'],
  },
];
