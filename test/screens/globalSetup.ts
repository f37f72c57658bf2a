/** Runs once before all browser tests. Builds the app, and serves its source for tests that import single modules. */
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { build, createServer } from 'vite';

export default async function globalSetup(): Promise<() => Promise<void>> {
  // Two runs in the same checkout must not overwrite each other's files.
  const folder = resolve('node_modules/.cache', `trelvo-test-${process.pid}`);
  const page = join(folder, 'page');
  // Deriving a key from a passphrase takes as long as everything else that the app does at its start.
  process.env.VITE_DATABASE_PASSPHRASE = `raw:${'2a'.repeat(32)}`;
  await build({
    mode: 'development',
    logLevel: 'error',
    build: { outDir: page, emptyOutDir: true, minify: false },
  });
  const source = await createServer({
    logLevel: 'error',
    cacheDir: join(folder, 'modules'),
    server: { host: '127.0.0.1', port: 0, strictPort: false, hmr: false, watch: null },
  });
  await source.listen();
  process.env.TRELVO_PAGE = page;
  process.env.TRELVO_SOURCE_URL = source.resolvedUrls?.local[0] ?? '';
  return async () => {
    await source.close();
    await rm(folder, { recursive: true, force: true });
  };
}
