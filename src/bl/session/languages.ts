/**
 * Downloads the labels of the signed-in user from up to three files: one for the language, one for the country, and one
 * for the company. If several files contain a label, the last text is used. The merged labels are called a bundle. A
 * bundle is stored under the name of its locale, for example "en_US", so that each locale is downloaded only once.
 */
import { setAppLanguage } from '../../core/appLanguage.ts';
import { freeConnection } from '../../core/connections.ts';
import { STATUS_CODE } from '../../core/enums.ts';
import { activateBundle, readLabelLine } from '../../core/labels.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { login } from '../../database/session/login.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { watchSleep } from '../../platform/sleep.ts';
import { onScreen } from '../onScreen.ts';
import { scannerOptions } from '../scans/scannerOptions.ts';
import { account } from './account.ts';
import { type Credentials, requestLogin } from './credentials.ts';

interface Locale {
  readonly language?: string | null;
  readonly country?: string | null;
  readonly variant?: string | null;
}

/** Milliseconds to wait for a file, from the time when the browser sends the request. */
const fileTimeout = 20_000;
const missing = new Set([404, 410]);

/** Returns the name under which the bundle is stored, for example "en_US". The session's `locale` is the same text. */
export function localeName({ language, country, variant }: Locale): string {
  return `${language ?? ''}${country ? `_${country}` : ''}${variant ? `_${variant}` : ''}`;
}

/** Returns the locales of the files in the bundle, for example "en" and "en_US". */
function fileLocales({ language, country, variant }: Locale): string[] {
  if (!language) return country || variant ? [] : ['en'];
  if (!country) return [language];
  const locales = [language, `${language}_${country}`];
  return variant ? [...locales, `${language}_${country}_${variant}`] : locales;
}

async function requestFile(address: string): Promise<string> {
  const noteEnd = await freeConnection();
  try {
    const response = await fetch(address, {
      cache: 'no-cache',
      credentials: 'omit',
      signal: AbortSignal.timeout(fileTimeout),
    });
    if (missing.has(response.status)) return '';
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    // A guest network can answer every request with its own sign-on page.
    if (response.headers.get('content-type')?.startsWith('text/html')) throw new Error('A page, no labels');
    return await response.text();
  } finally {
    noteEnd();
  }
}

async function fetchBundleFile(baseUrl: string, locale: string): Promise<string> {
  const address = `${baseUrl}ApplicationResources_${locale}.properties`;
  const isOverSleep = watchSleep();
  try {
    return await requestFile(address).catch(async (error: unknown) => {
      if (await isOverSleep()) return requestFile(address);
      throw error;
    });
  } catch (cause) {
    throw new NumberedError(1088, message('msgErrorNotAvailableOffline'), { cause });
  }
}

function mergeBundles(files: readonly string[]): string {
  const lines = new Map<string, string>();
  for (const line of files.flatMap((file) => file.split(/\r?\n/))) {
    const found = readLabelLine(line);
    if (found) lines.set(found[0].trim(), `${found.join('=')}\n`);
  }
  return [...lines.values()].join('');
}

async function download(locale: Locale, baseUrl: string | null | undefined): Promise<string> {
  const names = baseUrl ? fileLocales(locale) : [];
  const files = await Promise.all(names.map((name) => fetchBundleFile(baseUrl as string, name)));
  // Require the first file, which is for the language, because the other files contain only a few labels.
  const bundle = files[0] ? mergeBundles(files) : '';
  if (!bundle) {
    void onScreen.askForCustomer.raise();
    throw new NumberedError(1088, message('msgErrorLanguageFiles'));
  }
  const name = localeName(locale);
  if (name) localEntries.setItem(name, bundle);
  return bundle;
}

function keptBundle(locale: string): string | undefined {
  const bundle = localEntries.getItem(locale);
  return bundle && bundle !== 'null' ? bundle : undefined;
}

/** Shows all pages in the language of the last session, if there was one. */
export function showLabels(): void {
  scannerOptions.resetParseMethod();
  const { locale } = currentSession.select();
  if (!locale) return;
  const bundle = keptBundle(locale);
  if (bundle) activateBundle(bundle);
  setAppLanguage(locale.slice(0, 2));
  void onScreen.labelsChanged.raise();
}

export const languages = {
  /** If `reset` is true, downloads the labels again even if they are stored. */
  async loadLabelsInto_i18n(reset = false): Promise<void> {
    const { userId, sessionId } = currentSession.select();
    const record = await login.select(userId);
    const kept = reset ? undefined : keptBundle(localeName(record));
    const bundle = kept ?? (await download(record, record.localizationURL));
    currentSession.require(sessionId);
    activateBundle(bundle);
  },

  /** Asks the server for the user's present locale, and downloads its labels. */
  async resetLabels(credentials: Credentials): Promise<void> {
    const { customer, userId } = currentSession.select();
    const record = await login.select(userId);
    const { status, data } = await requestLogin({ ...credentials, customer }, 'BB');
    if (status !== STATUS_CODE.OK) throw new NumberedError(1099, message('msgLoginFailure'));

    const { language, variant, country } = data as Locale;
    const locale = { language: language ?? '', variant: variant ?? '', country: country ?? '' };
    // Change the record only after the download, so that the record never names a locale without stored labels.
    const bundle = await download(locale, record.localizationURL);
    await login.update(customer, userId, locale);
    account.country = locale.country;
    activateBundle(bundle);
  },
};
