import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { onScreen } from '../../src/bl/onScreen.ts';
import { languages } from '../../src/bl/session/languages.ts';
import { STATUS_CODE } from '../../src/core/enums.ts';
import { activateBundle, hasLabels, label } from '../../src/core/labels.ts';
import { currentSession } from '../../src/database/session/currentSession.ts';
import { type LoginRecord, login } from '../../src/database/session/login.ts';
import { localEntries } from '../../src/platform/localStorage.ts';
import { methods } from '../../src/synchronization/methods.ts';

const base = 'https://north.example.com/resource/properties/';
const english = '# All\nlbl_a=Doctor\nlbl_b = Case \\: \\#1\nlbl_c=1=2\n';
/** The server's answer for each locale: a label file, an HTTP status, or the error of a lost connection. */
let files: Record<string, string | number | Error>;
let asked: string[];
const labelsMissing = vi.fn();

const signIn = (language: string, country = '', variant = '') =>
  login.save({
    customer: 'north',
    userId: 7,
    sessionId: 's1',
    parameters: '',
    ...{ language, country, variant },
    localizationURL: base,
  } as LoginRecord);

beforeAll(() => {
  currentSession.save({ ...currentSession.select(), customer: 'north', userId: 7 });
  onScreen.askForCustomer.listen(labelsMissing);
});

beforeEach(() => {
  activateBundle('');
  for (const key of localEntries.keys()) if (key.startsWith('en') || key === '') localEntries.removeItem(key);
  asked = [];
  files = { en: english, en_US: '\uFEFF# nothing\n', en_US_PZK: 'lbl_d=New\r\nlbl_a=Surgeon\r\n' };
  vi.stubGlobal('fetch', async (url: string) => {
    const locale = url.slice(`${base}ApplicationResources_`.length, -'.properties'.length);
    asked.push(locale);
    const file = files[locale] ?? 404;
    if (file instanceof Error) throw file;
    return typeof file === 'string' ? new Response(file) : new Response('Not here', { status: file });
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  labelsMissing.mockClear();
});

test('merges the label files of the locale, and downloads them only once', async () => {
  await signIn('en', 'US', 'PZK');
  await languages.loadLabelsInto_i18n();
  expect(asked).toEqual(['en', 'en_US', 'en_US_PZK']);
  expect(localEntries.getItem('en_US_PZK')).toBe('lbl_a=Surgeon\nlbl_b = Case \\: \\#1\nlbl_d=New\n');
  expect(label('lbl_b')).toBe('Case : #1');

  activateBundle('');
  await languages.loadLabelsInto_i18n();
  expect([asked.length, label('lbl_a')]).toEqual([3, 'Surgeon']);
});

test.each([
  { locale: ['en', '', 'PZK'], files: ['en'], key: 'en_PZK' },
  { locale: ['en', 'MX', ''], files: ['en', 'en_MX'], key: 'en_MX' },
  { locale: ['', '', ''], files: ['en'], key: undefined },
] as const)(
  'downloads the label files $files for the locale $locale',
  async ({ locale, files: expected, key }) => {
    await signIn(...(locale as [string, string, string]));
    await languages.loadLabelsInto_i18n();
    expect(asked).toEqual(expected);
    expect(label('lbl_a')).toBe('Doctor');
    expect(localEntries.keys().filter((name) => name.startsWith('en') || name === '')).toEqual(
      key ? [key] : [],
    );
  },
);

test('tells the user if the locale has no labels, and asks for the customer again', async () => {
  files.en = '# nothing\n';
  await signIn('en', 'US');
  await expect(languages.loadLabelsInto_i18n()).rejects.toMatchObject({
    text: expect.stringContaining('Could not find language files'),
    number: 1088,
  });
  expect(labelsMissing).toHaveBeenCalledOnce();
  expect(localEntries.getItem('en_US')).toBeNull();
});

test.each([new TypeError('no network'), 503])(
  'keeps the old labels if the download of new labels fails with %s',
  async (failure) => {
    await signIn('en', 'US');
    localEntries.setItem('en_US', 'lbl_a=Old\n');
    files.en_US = failure;
    await expect(languages.loadLabelsInto_i18n(true)).rejects.toMatchObject({ number: 1088 });
    expect([localEntries.getItem('en_US'), hasLabels()]).toEqual(['lbl_a=Old\n', false]);
    expect(labelsMissing).not.toHaveBeenCalled();
  },
);

test('updates the labels to the language that the server now has for the user', async () => {
  await signIn('de');
  const rep7 = { customer: 'north', userName: 'Rep7', password: 'pw' };
  const answer = vi.spyOn(methods, 'login');
  answer.mockResolvedValue({ status: STATUS_CODE.WARNING, data: null });
  await expect(languages.resetLabels(rep7)).rejects.toMatchObject({ number: 1099 });

  answer.mockResolvedValue({ status: STATUS_CODE.OK, data: { language: 'en', country: 'US', userId: 9 } });
  files.en_US = new TypeError('no network');
  await expect(languages.resetLabels(rep7)).rejects.toMatchObject({ number: 1088 });
  expect((await login.select(7)).language).toBe('de');

  files.en_US = '';
  await languages.resetLabels(rep7);
  expect(answer.mock.lastCall?.[0]).toEqual({
    customer: 'north',
    username: 'Rep7~1027',
    password: 'pw',
    platform: 'BB',
    independent: 'F',
  });
  expect(await login.select(7)).toMatchObject({ userId: 7, language: 'en', country: 'US', variant: '' });
  expect(label('lbl_a')).toBe('Doctor');
});
