import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { missingLength } from '../../build/releaseLength.ts';
import { dependencies } from '../../package.json';

let folder = '';

const buildRelease = () =>
  build({
    mode: 'production',
    envDir: false,
    logLevel: 'silent',
    build: { outDir: folder, emptyOutDir: true },
  });

const settings = {
  VITE_PRODUCTION_PROXY: 'https://server.example.org/proxy',
  VITE_DATABASE_PASSPHRASE: 'zebra',
  VITE_SINGLE_SIGN_ON_PLACEHOLDER: 'zebrazeb',
  VITE_IDENTITY_PROVIDER_ORIGIN: 'https://login.example.org',
  VITE_PHYSICIAN_REGISTRY: 'https://registry.example.org/api/',
};
const testServers = {
  VITE_TEST_PROXY: 'https://test.example.org/proxy',
  VITE_DEVELOPMENT_PROXY: 'http://127.0.0.9:4041/proxy',
  VITE_TEST_WEB_HOST: 'pages.example.org',
};

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'trelvo-release-'));
});
afterAll(() => rm(folder, { recursive: true }));

// Remove the development settings of the tests themselves.
beforeEach(() => {
  for (const name of Object.keys(process.env)) if (name.startsWith('VITE_')) vi.stubEnv(name, undefined);
});
afterEach(() => vi.unstubAllEnvs());

test('builds a release with its settings and all licences, but without the test servers and development tools', async () => {
  for (const [name, value] of Object.entries({ ...settings, ...testServers })) vi.stubEnv(name, value);
  await buildRelease();
  const files = await readdir(folder, { recursive: true, withFileTypes: true });
  const texts = files
    .filter((file) => file.isFile())
    .map((file) => readFile(join(file.parentPath, file.name), 'latin1'));
  const code = (await Promise.all(texts)).join('\n');
  for (const own of [settings.VITE_PRODUCTION_PROXY, 'btnSignIn']) expect(code.includes(own), own).toBe(true);
  const foreign = ['maple', 'databaseConsole', ...Object.values(testServers)];
  expect(foreign.filter((text) => code.includes(text))).toEqual([]);
  // The list must also contain the dependencies that only the workers use.
  const licences = await readFile(join(folder, 'licences.txt'), 'utf8');
  const unnamed = Object.keys(dependencies).filter((name) => !licences.includes(`\n${name} `));
  expect(unnamed).toEqual([]);
  expect(licences).toContain('GNU LESSER GENERAL PUBLIC LICENSE');
  // Browsers recognise the encoding by this character.
  expect(licences.startsWith('\uFEFF')).toBe(true);
}, 60_000);

test('refuses to build if a setting is missing, or still has the address from the example', async () => {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
  vi.stubEnv('VITE_DATABASE_PASSPHRASE', '');
  vi.stubEnv('VITE_IDENTITY_PROVIDER_ORIGIN', 'https://login.example.com');
  await expect(buildRelease()).rejects.toThrow(
    /^Set VITE_DATABASE_PASSPHRASE, VITE_IDENTITY_PROVIDER_ORIGIN before you build/,
  );
});

test.each([
  ['24.12.0', '24.12.1'],
  ['24.12.9', '25.1.0'],
  ['24.12.0', '25.12.0'],
])('gives the service workers of the releases %s and %s different lengths', (former, next) => {
  const length = (own: number, release: string) => own + missingLength(own, release);
  const lengths = (release: string) => [4000, 4123, 19000].map((own) => length(own, release));
  expect(lengths(next).filter((one) => lengths(former).includes(one))).toEqual([]);
});
