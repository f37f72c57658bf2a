/** Collects the barcodes of a picture, which ZXing and ZBar usually find repeatedly. */
import { hasCheckDigit } from '../gs1.ts';
import { followBars } from './bars.ts';
import { type Brightness, type Corners, isInside, type Line, lengthOf, middleOf } from './places.ts';

export interface FoundCode {
  readonly text: string;
  readonly kind: 'line' | 'matrix' | 'QR';
  /** True if ZXing has reported that the barcode is marked as GS1. ZBar does not report this. */
  readonly isGS1: boolean;
  /** True if ZXing has reported that the barcode is not marked as GS1. */
  readonly isPlain?: boolean;
  /** The corners in the picture. For a sticker sheet, this is the picture after it was scaled and drawn straight. */
  readonly corners: Corners;
}

/** A text that ZXing or ZBar has read. The lines run across the bars, and can belong to several equal barcodes. */
export interface LineReading {
  readonly text: string;
  readonly lines: readonly Line[];
  readonly isGS1?: boolean;
}

/** True if the last digit of the GTIN is correct, or if the text does not begin with a GTIN. */
const hasRightCheckDigit = (text: string): boolean => hasCheckDigit(/^01(\d{14})/.exec(text)?.[1] ?? '');

/** Removes lines of an unusual length, because they can reach from one barcode to another with the same text. */
function ofUsualLength(lines: readonly Line[]): Line[] {
  const lengths = lines.map(lengthOf).sort((one, other) => one - other);
  const usual = lengths[Math.floor(lengths.length / 2)] ?? 0;
  return lines.filter((line) => Math.abs(lengthOf(line) - usual) < usual / 5);
}

export class Findings {
  readonly #matrices: FoundCode[] = [];
  /**
   * The lines for each text and each source. A source is a program and a picture size, for example "zbar whole".
   * Readings of the same source count as one, because a program repeats its mistakes at the same size.
   */
  readonly #readings = new Map<string, Map<string, Line[]>>();
  /** True for texts that are marked as GS1. Texts that only ZBar has read are missing. */
  readonly #isGS1 = new Map<string, boolean>();

  addMatrix(code: FoundCode): void {
    const middle = middleOf(code.corners.topLeft, code.corners.bottomRight);
    const isKnown = this.#matrices.some(
      ({ text, corners }) => text === code.text && isInside(middle, corners),
    );
    if (!isKnown) this.#matrices.push(code);
  }

  addReading(source: string, { text, lines, isGS1 }: LineReading): void {
    if (isGS1 !== undefined) this.#isGS1.set(text, isGS1 || this.#isGS1.get(text) === true);
    const readings = this.#readings.get(text) ?? new Map<string, Line[]>();
    this.#readings.set(text, readings.set(source, [...(readings.get(source) ?? []), ...lines]));
  }

  #linesOf(text: string): Line[] {
    return [...(this.#readings.get(text)?.values() ?? [])].flat();
  }

  /** True if two programs, or one program at two sizes, have read the text. */
  #isCertain(text: string): boolean {
    return (this.#readings.get(text)?.size ?? 0) > 1 && hasRightCheckDigit(text);
  }

  /** Returns the places to read again. Undefined means the whole picture, because no barcode is certain yet. */
  doubtfulLines(): Line[] | undefined {
    const texts = [...this.#readings.keys()];
    if (this.#matrices.length === 0 && !texts.some((text) => this.#isCertain(text))) return undefined;
    return texts.filter((text) => !this.#isCertain(text)).flatMap((text) => this.#linesOf(text));
  }

  /** Returns the barcodes that were read reliably. Equal barcodes in different places are returned separately. */
  codes(picture: Brightness): FoundCode[] {
    const found = [...this.#matrices];
    for (const text of this.#readings.keys()) {
      if (!this.#isCertain(text)) continue;
      const places: Corners[] = [];
      for (const line of ofUsualLength(this.#linesOf(text))) {
        const middle = middleOf(line.from, line.to);
        if (!places.some((corners) => isInside(middle, corners))) places.push(followBars(picture, line));
      }
      const isGS1 = this.#isGS1.get(text);
      const kind = { kind: 'line', isGS1: isGS1 === true, isPlain: isGS1 === false } as const;
      found.push(...places.map((corners) => ({ text, ...kind, corners })));
    }
    return found;
  }
}
