/**
 * Adds spaces to the service worker, so that its length differs from release to release. The file always has the same
 * name, and some web servers recognise a new version only by its time and length. In reproducible container images, all
 * files have the same time.
 */
import { appendFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Plugin } from 'vite';
import { version } from '../src/core/version.ts';

/** Release numbers that can follow each other leave different remainders when divided by this number. */
const divisor = 9973;

/** Returns how many characters to add to a file, so that its length differs from the previous and the next release. */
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
    // Run this last, because the service worker is written after the other files.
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
