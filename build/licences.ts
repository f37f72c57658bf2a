/**
 * Writes the licences of all packages in the app to `licences.txt`. The packages are found from the modules that the
 * build reads, so a new dependency is included automatically.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** Licences that the packages themselves do not contain. */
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

/** Remembers the packages in the workers, which are built separately from the page, and before it. */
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
    // Begin with a byte order mark, so that browsers know the encoding even if the web server does not send it.
    const source = ['\uFEFFThis app contains programs of others.', ...packages, others].join('\n\n');
    this.emitFile({ type: 'asset', fileName: 'licences.txt', source });
  },
};
