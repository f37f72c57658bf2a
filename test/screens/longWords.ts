/**
 * Creates a label bundle with words as long as in German: "Reset Everything and Restart" becomes "Reseteverythingand
 * Restartung".
 */
import { readFileSync } from 'node:fs';

const english = new URL('../../src/bundle/ApplicationResources_en.properties', import.meta.url);

/** The highest number of letters in a joined word. German labels rarely contain longer words. */
const longest = 19;
const isWord = (text: string) => /^[a-z]{2,}$/i.test(text);

function joinWords(text: string): string {
  const words: string[] = [];
  for (const word of text.split(' ')) {
    const last = words.at(-1) ?? '';
    if (isWord(last) && isWord(word) && last.length + word.length <= longest)
      words.splice(-1, 1, last + word.toLowerCase());
    else words.push(word);
  }
  return words.map((word) => (/^[a-z]{4,10}$/i.test(word) ? `${word}ung` : word)).join(' ');
}

/** Labels of more than five words stay English, because the browser can always break their lines. */
export const longWords = readFileSync(english, 'utf8').replace(
  /^(\w+)=(.*)$/gm,
  (_line, key: string, text: string) => `${key}=${text.split(' ').length > 5 ? text : joinWords(text)}`,
);
