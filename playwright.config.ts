/** Tests in a phone-sized Chromium, with the sample company. `npm run test:screens -- -g "title"` runs one test. */
import { defineConfig, devices } from '@playwright/test';
import { findChromium } from './test/screens/findChromium.ts';

export default defineConfig({
  testDir: 'test/screens',
  globalSetup: './test/screens/globalSetup.ts',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // Long enough for a busy machine. Only a test that fails waits for so long.
  timeout: 120_000,
  expect: { timeout: 30_000 },
  // A test that passes only at the second attempt is reported as flaky.
  retries: process.env.CI ? 1 : 0,
  reporter: 'list',
  use: {
    ...devices['Pixel 7'],
    viewport: { width: 390, height: 844 },
    // Show new pages without an animation.
    contextOptions: { reducedMotion: 'reduce' },
    launchOptions: {
      executablePath: findChromium(),
      // Block pop-ups, as the browsers of users do.
      ignoreDefaultArgs: ['--disable-popup-blocking'],
      // Compile SQLite only once. A second, faster version takes longer to compile than a test can save.
      args: ['--js-flags=--no-wasm-tier-up --no-wasm-dynamic-tiering'],
    },
    // Tests the app's source at this address, if the variable is set. Otherwise fixtures.ts serves the built app.
    ...(process.env.TRELVO_SOURCE_URL && { baseURL: process.env.TRELVO_SOURCE_URL }),
    // Load all files from the server, where a test can change the answers.
    serviceWorkers: 'block',
    screenshot: 'only-on-failure',
  },
});
