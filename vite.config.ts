import { defineConfig, type Plugin } from 'vite';
import { company } from './devserver/vitePlugin.ts';

/** An app without these would look finished and reach nobody. */
const required = [
  'VITE_PRODUCTION_PROXY',
  'VITE_DATABASE_PASSPHRASE',
  'VITE_SINGLE_SIGN_ON_PLACEHOLDER',
  'VITE_IDENTITY_PROVIDER_ORIGIN',
  'VITE_PHYSICIAN_REGISTRY',
];

const refuseMissingSettings: Plugin = {
  name: 'build-settings',
  apply: 'build',
  configResolved({ env }) {
    const missing = required.filter((name) => !env[name]);
    if (missing.length === 0) return;
    const text = `Set ${missing.join(', ')} before you build; .env.example says what each is for.`;
    // Vite prints the stack, in which nobody would find the sentence.
    throw Object.assign(new Error(text), { stack: text });
  },
};

export default defineConfig({
  plugins: [company(), refuseMissingSettings],
  // The release address of `npm start` is the sample company, which answers at the same port.
  server: { port: 4041, strictPort: true },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@evolu/sqlite-wasm'] },
  build: { target: 'es2023' },
});
