import sqlite3InitModule, { type Sqlite3Static } from '@evolu/sqlite-wasm';

/** Loads SQLite without its warnings on the console. If a statement fails, the caller gets the error anyway. */
export function loadSqlite(): Promise<Sqlite3Static> {
  Object.assign(globalThis, { sqlite3ApiConfig: { warn: () => undefined } });
  return sqlite3InitModule();
}
