import { defineConfig } from 'vitest/config';

export default defineConfig({
  mode: 'development',
  test: {
    include: ['test/logic/**/*.test.ts'],
    // Long enough for a busy machine.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    onConsoleLog: (text) => !text.includes('Lit is in dev mode'),
  },
});
