/** Brings together what both readers have found in all views of one picture. */
import { hasCheckDigit } from '../gs1.ts';
import { followBars } from './bars.ts';
import { type Brightness, type Corners, isInside, type Line, lengthOf, middleOf } from './places.ts';

export interface FoundCode {
  readonly text: string;
  readonly kind: 'line' | 'matrix' | 'QR';
  /** The barcode says so itself. Only one of the readers reports it, so it is no part of the text. */
  readonly isGS1: boolean;
  /** That reader says that it is not. */
  readonly isPlain?: boolean;
  /** In the straightened picture, whose long side had 2200 pixels before. */
  readonly corners: Corners;
}

/** Where the text was read, by a reader that may take several equal codes for one. */
export interface LineReading {
  readonly text: string;
  readonly lines: readonly Line[];
  readonly isGS1?: boolean;
}

/** Of the GTIN with which a GS1 code begins. */
const hasRightCheckDigit = (text: string): boolean => hasCheckDigit(/^01(\d{14})/.exec(text)?.[1] ?? '');

/** Without the lines that lead from one of two equal codes to the other. */
function ofUsualLength(lines: readonly Line[]): Line[] {
  const lengths = lines.map(lengthOf).sort((one, other) => one - other);
  const usual = lengths[Math.floor(lengths.length / 2)] ?? 0;
  return lines.filter((line) => Math.abs(lengthOf(line) - usual) < usual / 5);
}

export class Findings {
  readonly #matrices: FoundCode[] = [];
  /** By text, then by who has read it at which size: a mistake is repeated on the same pixels. */
  readonly #readings = new Map<string, Map<string, Line[]>>();
  /** Where a reader tells. */
  readonly #isGS1 = new Map<string, boolean>();

  addMatrix(code: FoundCode): void {
    const middle = middleOf(code.corners.topLeft, code.corners.bottomRight);
    const isKnown = this.#matrices.some(
      ({ text, corners }) => text === code.text && isInside(middle, corners),
    );
    if (!isKnown) this.#matrices.push(code);
  }

  /** `source` names the reader and the size of the picture. */
  addReading(source: string, { text, lines, isGS1 }: LineReading): void {
    if (isGS1 !== undefined) this.#isGS1.set(text, isGS1 || this.#isGS1.get(text) === true);
    const readings = this.#readings.get(text) ?? new Map<string, Line[]>();
    this.#readings.set(text, readings.set(source, [...(readings.get(source) ?? []), ...lines]));
  }

  #linesOf(text: string): Line[] {
    return [...(this.#readings.get(text)?.values() ?? [])].flat();
  }

  /** A single reading of a line code may be wrong, and would name another lot. */
  #isCertain(text: string): boolean {
    return (this.#readings.get(text)?.size ?? 0) > 1 && hasRightCheckDigit(text);
  }

  /** Places at which another look may help. Nothing when no code was found at all: they can be anywhere. */
  doubtfulLines(): Line[] | undefined {
    const texts = [...this.#readings.keys()];
    if (this.#matrices.length === 0 && !texts.some((text) => this.#isCertain(text))) return undefined;
    return texts.filter((text) => !this.#isCertain(text)).flatMap((text) => this.#linesOf(text));
  }

  /** Each code once, also where several have the same text. */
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
