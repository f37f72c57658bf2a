// Loads the measurements through Vite, because they are written in TypeScript.
import { runnerImport } from 'vite';

const { module } = await runnerImport(new URL('measure.ts', import.meta.url).pathname);
await module.measure(process.argv.slice(2));
