/**
 * Puts the texts of the active label bundle into the pages, and gives the dates the language of the labels. An
 * element that the bundle has no text for keeps the one that it has.
 */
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
import { keptBundle } from '../bl/session/languages.ts';
import { activateBundle, label } from '../core/labels.ts';
import { shared } from '../core/sharedState.ts';
import { currentSession } from '../database/session/currentSession.ts';
import {
  allScreens,
  choiceItems,
  type LabelKeys,
  placeholders,
  requiredFields,
  signInScreens,
} from './labelKeys.ts';

/** "<br>" is the only markup that a label may hold. */
function showLabel(target: Element | null, text: string): void {
  // Markup that a screen draws again and again is marked by comments, which must stay where they are; such an
  // element gets its label from the screen.
  const drawnByScreen = [...(target?.childNodes ?? [])].some((node) => node.nodeType === Node.COMMENT_NODE);
  if (!target || !text || drawnByScreen) return;
  const lines = text.split(/<br ?\/?>/);
  target.replaceChildren(
    ...lines.flatMap((line, position) => (position === 0 ? [line] : [document.createElement('br'), line])),
  );
}

function applyKeys({ classes, ids }: LabelKeys, starred: ReadonlySet<string>): void {
  for (const key of classes) {
    for (const target of document.getElementsByClassName(key)) showLabel(target, label(key));
  }
  for (const key of ids) {
    const text = label(key);
    showLabel(document.getElementById(key), text && starred.has(key) ? `*${text}` : text);
  }
}

export function setUpLabels(): void {
  applyKeys(allScreens, requiredFields);
}

/** Shows what can be seen before a sign-in in the language of the last session, when there was one. */
export function setUpLoginScrLabels(): void {
  const { locale } = currentSession.select();
  if (!locale) return;
  const bundle = keptBundle(locale);
  if (bundle) activateBundle(bundle);
  setAppLanguage(locale.slice(0, 2));
  if (!bundle) return;

  applyKeys(signInScreens, new Set());
  for (const [id, key] of Object.entries(choiceItems)) {
    showLabel(document.querySelector(`#${id} :is(label, span)`), label(key));
  }
  for (const [id, key] of Object.entries(placeholders)) {
    const text = label(key);
    if (text) document.getElementById(id)?.setAttribute('placeholder', text);
  }
}

/** Shows the active bundle, as after a sign-in, wherever a label stands. */
export function applyLabels(): void {
  setUpLoginScrLabels();
  setUpLabels();
}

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

/** The labels' own names of months and days, unless the bundle lacks one of them. */
function names(keys: readonly string[]): string[] | undefined {
  const texts = keys.map(label);
  return texts.every(Boolean) ? texts : undefined;
}

/** Sets the language of dates and pickers by that of the labels, a text of two letters. */
export function setAppLanguage(language: string): void {
  const name = language === 'ru' ? 'ru-UA' : language;
  shared.appLanguage = locales.has(name) ? name : 'en';
  const locale = locales.get(name) ?? en;
  const monthsShort = names(monthKeys);
  const weekdaysShort = names(dayKeys);
  dayjs.locale(shared.appLanguage, {
    ...locale,
    ...(monthsShort && { monthsShort }),
    ...(weekdaysShort && { weekdaysShort }),
  });
}
