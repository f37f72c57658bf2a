import { build, type Rollup } from 'vite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** The app as it is released, not written anywhere. */
const release = () =>
  build({
    mode: 'production',
    envDir: false,
    logLevel: 'silent',
    build: { write: false },
  }) as Promise<Rollup.RollupOutput>;

const settings = {
  VITE_PRODUCTION_PROXY: 'https://server.example.org/proxy',
  VITE_DATABASE_PASSPHRASE: 'zebra',
  VITE_SINGLE_SIGN_ON_PLACEHOLDER: 'zebrazeb',
  VITE_IDENTITY_PROVIDER_ORIGIN: 'https://login.example.org',
  VITE_PHYSICIAN_REGISTRY: 'https://registry.example.org/api/',
};

// The tests themselves run with the settings of development.
beforeEach(() => {
  for (const name of Object.keys(process.env)) if (name.startsWith('VITE_')) vi.stubEnv(name, undefined);
});
afterEach(() => vi.unstubAllEnvs());

test('a release has its own settings, and neither the pages nor the passphrase of development', async () => {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
  const { output } = await release();
  const code = output.map((file) => (file.type === 'chunk' ? file.code : String(file.source))).join('\n');
  expect(code.includes(settings.VITE_PRODUCTION_PROXY)).toBe(true);
  expect(code.includes('btnSignIn')).toBe(true);
  for (const ours of ['maple', 'databaseConsole']) expect(code.includes(ours), ours).toBe(false);
}, 60_000);

test('without its settings nothing is built', async () => {
  vi.stubEnv('VITE_PRODUCTION_PROXY', settings.VITE_PRODUCTION_PROXY);
  await expect(release()).rejects.toThrow(/^Set VITE_DATABASE_PASSPHRASE, .* before you build/);
});
