/** The engine with its files in memory, as the tests use it in Node. Nothing survives the process. */
import { Engine, type Files } from './engine.ts';
import { loadSqlite } from './sqlite.ts';

export class MemoryFiles implements Files {
  private readonly addresses = new Map<string, string>();
  private made = 0;

  /** A removed file's address is never given out again, so its content is gone. */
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

/** A raw key: deriving one from a passphrase would take most of the tests' time. */
const key = `raw:${'2a'.repeat(32)}`;

export async function createMemoryEngine(): Promise<Engine> {
  return new Engine(await loadSqlite(), new MemoryFiles(), key);
}
