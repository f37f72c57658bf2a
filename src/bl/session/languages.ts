/**
 * Brings the label bundle of the signed-in user to the device. A bundle is made of up to three files of the
 * customer's server: the language's, the country's and the customer's own; a later one replaces texts of an earlier
 * one. It is kept under its locale, so that the server is asked once for each locale.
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

/** Milliseconds from the moment when the browser sends the request. */
const fileTimeout = 20_000;
const missing = new Set([404, 410]);

/** Names the bundle in local storage, and is the session's `locale`. */
export function localeName({ language, country, variant }: Locale): string {
  return `${language ?? ''}${country ? `_${country}` : ''}${variant ? `_${variant}` : ''}`;
}

/** The names of the files that make up the bundle, the most general first. */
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
    // The sign-on page of a guest network answers in place of the server.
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

/** One line a key, in the order in which the keys first appear, each with the text that came last. */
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
  // Without the language's own file the few texts of the others are no bundle.
  const bundle = files[0] ? mergeBundles(files) : '';
  if (!bundle) {
    void onScreen.askForCustomer.raise();
    throw new NumberedError(1088, message('msgErrorLanguageFiles'));
  }
  const name = localeName(locale);
  if (name) localEntries.setItem(name, bundle);
  return bundle;
}

/** The bundle of that locale, if the device has it. */
function keptBundle(locale: string): string | undefined {
  const bundle = localEntries.getItem(locale);
  return bundle && bundle !== 'null' ? bundle : undefined;
}

/** Shows everything in the language of the last session, when there was one. */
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
  /** Makes the user's bundle the active one. With `reset` it comes from the server even when it is kept here. */
  async loadLabelsInto_i18n(reset = false): Promise<void> {
    const { userId, sessionId } = currentSession.select();
    const record = await login.select(userId);
    const kept = reset ? undefined : keptBundle(localeName(record));
    const bundle = kept ?? (await download(record, record.localizationURL));
    currentSession.require(sessionId);
    activateBundle(bundle);
  },

  /** Asks the server which locale the user has by now, and loads its bundle anew. */
  async resetLabels(credentials: Credentials): Promise<void> {
    const { customer, userId } = currentSession.select();
    const record = await login.select(userId);
    const { status, data } = await requestLogin({ ...credentials, customer }, 'BB');
    if (status !== STATUS_CODE.OK) throw new NumberedError(1099, message('msgLoginFailure'));

    const { language, variant, country } = data as Locale;
    const locale = { language: language ?? '', variant: variant ?? '', country: country ?? '' };
    // The record changes last: a record that names a bundle which never arrived would refuse the next sign-in
    // without a network.
    const bundle = await download(locale, record.localizationURL);
    await login.update(customer, userId, locale);
    account.country = locale.country;
    activateBundle(bundle);
  },
};
