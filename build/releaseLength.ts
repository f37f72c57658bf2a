/**
 * Phones in use ask for the service worker at one address only, and a web server may tell its versions by time and length
 * alone. Where all files have the same time, as in reproducible container images, its length must tell.
 */
import { appendFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Plugin } from 'vite';
import { version } from '../src/core/version.ts';

/** No two releases that can follow each other have the same rest. */
const divisor = 9973;

/** How many characters a file of this length needs, so that no neighbouring release has its length. */
export function missingLength(length: number, release: string): number {
  const number = release.split('.').reduce((sum, part) => sum * 100 + Number(part), 0);
  return (((number - length) % divisor) + divisor) % divisor;
}

export function tellReleasesApart(): Plugin {
  let folder = '';
  return {
    name: 'release-length',
    apply: 'build',
    configResolved({ root, build }) {
      folder = resolve(root, build.outDir);
    },
    // Only now the service worker is there.
    closeBundle: {
      sequential: true,
      order: 'post',
      async handler(error?: Error) {
        if (error) return;
        const file = join(folder, 'serviceWorker.js');
        const { size } = await stat(file);
        await appendFile(file, ' '.repeat(missingLength(size, version)));
      },
    },
  };
}
