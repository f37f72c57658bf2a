import { defineConfig } from 'vite';
import { company } from './devserver/vitePlugin.ts';

export default defineConfig({
  plugins: [company()],
  // The release address of `npm start` is the sample company, which answers at the same port.
  server: { port: 4041, strictPort: true },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@evolu/sqlite-wasm'] },
  build: { target: 'es2023' },
});
