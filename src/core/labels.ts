/**
 * The texts of the screens in the user's language. A label bundle is a text of `key=value` lines; the one that is
 * active answers every look-up. The app's own English stands in for a bundle that lacks a key, and for all of them on
 * a device where nobody has signed in yet.
 */
import englishBundle from '../bundle/ApplicationResources_en.properties?raw';

/**
 * Key and value of one line as they stand in the file. Comments, blank lines and lines with more than one "="
 * hold no label.
 */
export function readLabelLine(line: string): [key: string, value: string] | undefined {
  const text = line.replace(/^\uFEFF/, '').trim();
  if (text.startsWith('#')) return undefined;
  const [key, value, ...more] = text.split('=');
  return key && value && more.length === 0 ? [key, value] : undefined;
}

const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t' };

/** "<br>" is the only markup that a label may hold: it is a line break, as "\n" is. All else stays text. */
function readEscapes(value: string): string {
  return value
    .replace(/\\(?:u([\da-f]{4})|(.))/gi, (_, code?: string, character = '') =>
      code ? String.fromCharCode(Number.parseInt(code, 16)) : (escapes[character] ?? character),
    )
    .replace(/<br ?\/?>/gi, '\n');
}

function readBundle(text: string): Map<string, string> {
  const labels = new Map<string, string>();
  for (const line of text.split(/\r?\n/)) {
    const found = readLabelLine(line);
    if (found) labels.set(found[0].trim(), readEscapes(found[1].trimStart()));
  }
  return labels;
}

const english = readBundle(englishBundle);
let active = new Map<string, string>();

/** Puts this bundle in the place of the active one. */
export function activateBundle(text: string): void {
  active = readBundle(text);
}

/** False until a bundle is active, as on a device where nobody has signed in yet. */
export function hasLabels(): boolean {
  return active.size > 0;
}

/** Empty for a key that the app does not know either. */
export function label(key: string): string {
  return active.get(key) ?? english.get(key) ?? '';
}
