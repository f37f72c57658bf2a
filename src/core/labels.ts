/**
 * Reads labels, which are the texts of the screens in the user's language. The server has a bundle of labels for each
 * language: a text with `key=value` lines. The app's own English bundle is used until the first sign-in, and later for
 * each key that is missing in the user's bundle.
 */
import englishBundle from '../bundle/ApplicationResources_en.properties?raw';

/** Returns undefined for comments, blank lines and lines with several "=". */
export function readLabelLine(line: string): [key: string, value: string] | undefined {
  const text = line.replace(/^\uFEFF/, '').trim();
  if (text.startsWith('#')) return undefined;
  const [key, value, ...more] = text.split('=');
  return key && value && more.length === 0 ? [key, value] : undefined;
}

const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t' };

/** Replaces escapes such as "\n" by their characters, and "<br>" by a line break. Other HTML tags are shown as text. */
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

/** Makes the given text the active bundle, from which `label` reads. */
export function activateBundle(text: string): void {
  active = readBundle(text);
}

/** True if a bundle from the server is active. False before the first sign-in on this device. */
export function hasLabels(): boolean {
  return active.size > 0;
}

/** Returns an empty text if neither the active nor the English bundle has the key. */
export function label(key: string): string {
  return active.get(key) ?? english.get(key) ?? '';
}
