import sqlite3InitModule, { type Sqlite3Static } from '@evolu/sqlite-wasm';

/** SQLite without words of its own on the console: whoever asked for a statement is told that it failed. */
export function loadSqlite(): Promise<Sqlite3Static> {
  Object.assign(globalThis, { sqlite3ApiConfig: { warn: () => undefined } });
  return sqlite3InitModule();
}
