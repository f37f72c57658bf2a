/** The language in which the app shows dates and sorts lists. */
import dayjs from 'dayjs';
import de from 'dayjs/locale/de.js';
import en from 'dayjs/locale/en.js';
import es from 'dayjs/locale/es.js';
import fr from 'dayjs/locale/fr.js';
import it from 'dayjs/locale/it.js';
import ja from 'dayjs/locale/ja.js';
import pt from 'dayjs/locale/pt.js';
import ru from 'dayjs/locale/ru.js';
import tr from 'dayjs/locale/tr.js';
import zh from 'dayjs/locale/zh.js';
import { label } from './labels.ts';

const locales = new Map([
  ['es', es],
  ['fr', fr],
  ['it', it],
  ['ru-UA', ru],
  ['zh', zh],
  ['pt', pt],
  ['ja', ja],
  ['de', de],
  ['tr', tr],
]);

const monthKeys = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ').map((month) => `m_${month}`);
const dayKeys = 'sun mon tue wed thu fri sat'.split(' ').map((day) => `d_${day}`);

let current = '';

/** Returns the code of the language, such as "de", or an empty text until a user has signed in on this device. */
export const appLanguage = (): string => current;

/** Sets the language from a code of two letters. */
export function setAppLanguage(language: string): void {
  const name = language === 'ru' ? 'ru-UA' : language;
  current = locales.has(name) ? name : 'en';
  dayjs.locale(current, {
    ...(locales.get(name) ?? en),
    monthsShort: monthKeys.map(label),
    weekdaysShort: dayKeys.map(label),
  });
  // Browsers hyphenate words, and screen readers pronounce the text, by the rules of this language.
  if (typeof document !== 'undefined') document.documentElement.lang = current.slice(0, 2);
}
