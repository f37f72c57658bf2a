/**
 * Delivers the licences of what others have written, in `licences.txt` beside the built page. Packages are found by
 * the modules that the build has read, so that a new dependency is there without anybody's doing.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** What no package says of itself. */
const others = readFileSync(join(import.meta.dirname, 'otherLicences.txt'), 'utf8');

const folders = new Set<string>();

function collect(modules: Iterable<string>): void {
  for (const id of modules) {
    const [, folder] = /^\0?(.*\/node_modules\/(?:@[^/]+\/)?[^/]+)\//.exec(id) ?? [];
    if (folder) folders.add(folder);
  }
}

function describe(folder: string): string {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const texts = readdirSync(folder)
    .filter((file) => /^(licen[cs]e|copying|notice)/i.test(file))
    .map((file) => readFileSync(join(folder, file), 'utf8').trim());
  if (texts.length === 0 && !others.includes(`\n${name}: `)) {
    throw new Error(`${name} comes without its licence. Add it to build/otherLicences.txt.`);
  }
  const title = `${name} ${version} (${license})`;
  return [`${title}\n${'-'.repeat(title.length)}`, ...texts].join('\n\n');
}

/** For the workers, which are built apart from the page, and before it. */
export const collectLicences: Plugin = {
  name: 'collect-licences',
  apply: 'build',
  generateBundle() {
    collect(this.getModuleIds());
  },
};

export const deliverLicences: Plugin = {
  name: 'deliver-licences',
  apply: 'build',
  generateBundle() {
    collect(this.getModuleIds());
    const packages = [...folders].sort().map(describe);
    // The mark at its beginning tells a browser the encoding where the web server does not.
    const source = ['\uFEFFThis app contains programs of others.', ...packages, others].join('\n\n');
    this.emitFile({ type: 'asset', fileName: 'licences.txt', source });
  },
};
