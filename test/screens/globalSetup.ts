/** Once for all browser tests: builds the app, and serves its source for those that open single modules. */
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { build, createServer } from 'vite';

export default async function globalSetup(): Promise<() => Promise<void>> {
  // A folder of its own, so that two runs in one checkout do not meet.
  const folder = resolve('node_modules/.cache', `trelvo-test-${process.pid}`);
  const page = join(folder, 'page');
  // A raw key. Deriving one from a passphrase takes as long as all the rest of a start.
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
