import { defineConfig } from 'vitest/config';

export default defineConfig({
  mode: 'development',
  test: {
    include: ['test/logic/**/*.test.ts'],
    onConsoleLog: (text) => !text.includes('Lit is in dev mode'),
  },
});
