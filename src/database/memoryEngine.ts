/** Creates an engine that keeps its files in memory, for the tests in Node. The data are lost when the process ends. */
import { Engine, type Files } from './engine.ts';
import { loadSqlite } from './sqlite.ts';

export class MemoryFiles implements Files {
  private readonly addresses = new Map<string, string>();
  private made = 0;

  /** Returns the file's address. A file that was removed gets a new address, so that its old content is not found. */
  async address(file: string): Promise<string> {
    const address = this.addresses.get(file) ?? `/${file}.${++this.made}`;
    this.addresses.set(file, address);
    return address;
  }

  names(): string[] {
    return [...this.addresses.keys()];
  }

  remove(file: string): void {
    this.addresses.delete(file);
  }
}

/** An encryption key. With a passphrase, most of the tests' time would be spent on deriving the key. */
const key = `raw:${'2a'.repeat(32)}`;

export async function createMemoryEngine(): Promise<Engine> {
  return new Engine(await loadSqlite(), new MemoryFiles(), key);
}
