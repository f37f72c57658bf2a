import { defineConfig } from 'vitest/config';

export default defineConfig({
  mode: 'development',
  test: {
    include: ['test/logic/**/*.test.ts'],
    // A busy machine is no fault of the app.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    onConsoleLog: (text) => !text.includes('Lit is in dev mode'),
  },
});
