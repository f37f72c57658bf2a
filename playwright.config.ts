/** Browser tests: a phone's Chromium against the sample company. `npm run test:screens -- -g "words of a title"` runs one. */
import { defineConfig, devices } from '@playwright/test';
import { findChromium } from './test/screens/findChromium.ts';

export default defineConfig({
  testDir: 'test/screens',
  globalSetup: './test/screens/globalSetup.ts',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // A busy machine is no fault of the app. Only a test that fails waits for so long.
  timeout: 120_000,
  expect: { timeout: 30_000 },
  // One that passes at the second try is reported as flaky.
  retries: process.env.CI ? 1 : 0,
  reporter: 'list',
  use: {
    ...devices['Pixel 7'],
    viewport: { width: 390, height: 844 },
    // Pages come in at once.
    contextOptions: { reducedMotion: 'reduce' },
    launchOptions: {
      executablePath: findChromium(),
      // No test runs long enough to gain from a SQLite that the browser compiles a second time, for speed.
      // As every user's browser does.
      ignoreDefaultArgs: ['--disable-popup-blocking'],
      args: ['--js-flags=--no-wasm-tier-up --no-wasm-dynamic-tiering'],
    },
    // Of the app's source, module by module. Tests of the built app take theirs from fixtures.ts.
    ...(process.env.TRELVO_SOURCE_URL && { baseURL: process.env.TRELVO_SOURCE_URL }),
    // The app's own files come from the server, where a test can change the answer.
    serviceWorkers: 'block',
    screenshot: 'only-on-failure',
  },
});
