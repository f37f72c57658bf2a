/**
 * The texts of the screens in the user's language. A label bundle is a text of `key=value` lines. Labels come from the
 * active bundle. The app's own English bundle is used for keys that the active one lacks, and for all keys on a device
 * where no user has signed in yet.
 */
import englishBundle from '../bundle/ApplicationResources_en.properties?raw';

/**
 * Returns the key and the value of one line, as they are in the file. Returns undefined for comments, blank lines and
 * lines with more than one "=".
 */
export function readLabelLine(line: string): [key: string, value: string] | undefined {
  const text = line.replace(/^\uFEFF/, '').trim();
  if (text.startsWith('#')) return undefined;
  const [key, value, ...more] = text.split('=');
  return key && value && more.length === 0 ? [key, value] : undefined;
}

const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t' };

/** Replaces escapes such as "\n" by their characters, and "<br>" by a line break. Other markup is shown as text. */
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

/** Replaces the active bundle. */
export function activateBundle(text: string): void {
  active = readBundle(text);
}

/** False until a bundle is active, for example on a device where no user has signed in yet. */
export function hasLabels(): boolean {
  return active.size > 0;
}

/** Returns an empty text if neither the active bundle nor the English one has the key. */
export function label(key: string): string {
  return active.get(key) ?? english.get(key) ?? '';
}
