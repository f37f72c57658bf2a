/**
 * SQLite itself: opens the encrypted databases and runs statements on them. The same engine runs in the
 * browser's worker and, with files in memory, in Node. Whoever calls it keeps the order of the transactions.
 */
import type { Database, SqlValue as NativeValue, PreparedStatement, Sqlite3Static } from '@evolu/sqlite-wasm';
import { DatabaseError, isOfKind, RESULT_CODE } from './DatabaseError.ts';
import { type BindRow, bindable, createRowBinder } from './rowBinder.ts';

export type DatabaseName = 'default' | 'customer';

/** What a statement takes. A list is stored as its elements joined by ",", true and false as 1 and 0. */
export type SqlValue = string | number | boolean | null | undefined | readonly (string | number)[];

interface StatementResult {
  readonly columns: string[];
  readonly rows: NativeValue[][];
  readonly rowsAffected: number;
  /** Since the database was opened. */
  readonly totalChanges: number;
  readonly insertId: number;
}

/** A statement that is run once for every `width` values; once, if it takes none. */
export interface Change {
  readonly sql: string;
  readonly width: number;
  readonly values: readonly unknown[];
}

/** Where the database files are kept. */
export interface Files {
  /** Makes room for the file and gives the address under which SQLite opens it. */
  address(file: string): Promise<string>;
  names(): string[];
  remove(file: string): void;
}

/** In KB. With less, a long list has its pages written and read again and again. */
const pageCache = 32_000;

export class Engine {
  private readonly open = new Map<DatabaseName, { file: string; path: string; database: Database }>();
  private readonly besideAnother = new Set<string>();
  private readonly bindRow: BindRow;

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly files: Files,
    private readonly passphrase: string,
  ) {
    this.bindRow = createRowBinder(sqlite);
  }

  /** Opens the file, which is made when it is missing, in place of the one that the database had before. */
  async openFile(name: DatabaseName, file: string): Promise<void> {
    const current = this.open.get(name);
    if (current?.file === file) return;
    current?.database.close();
    this.open.delete(name);
    const found = await this.findOwn(file);
    if (!found && this.pathsOf(file).length > 0) this.besideAnother.add(file);
    const path = found?.path ?? this.freePath(file);
    const database = found?.database ?? (await this.openPath(path));
    this.open.set(name, { file, path, database });
  }

  /** The databases on the device, each once. */
  fileNames(): string[] {
    return [...new Set(this.paths().map((path) => path.split('.')[0] as string))];
  }

  /** Only this build's own: nobody knows what is in another one. */
  async removeFile(file: string): Promise<void> {
    let path: string | undefined;
    for (const [name, current] of this.open) {
      if (current.file !== file) continue;
      current.database.close();
      this.open.delete(name);
      path = current.path;
    }
    if (!path) {
      const found = await this.findOwn(file);
      found?.database.close();
      path = found?.path;
    }
    for (const name of this.files.names()) {
      if (name === path || name.startsWith(`${path}-`)) this.files.remove(name);
    }
  }

  /** Whether the database had to be made since the start, although there was one, which this build cannot read. */
  isBesideAnother(file: string): boolean {
    return this.besideAnother.has(file);
  }

  /** SQLite's own side files have a "-" in their names, a database never has. */
  private paths(): string[] {
    return this.files.names().filter((name) => !name.includes('-'));
  }

  /**
   * A build with another passphrase cannot read a database, and must not touch it: it makes one of its own beside it,
   * with a number at the end of its name. Each build then finds the one that it can read.
   */
  private pathsOf(file: string): string[] {
    return this.paths()
      .filter((path) => path === file || path.startsWith(`${file}.`))
      .sort();
  }

  private freePath(file: string): string {
    const taken = this.pathsOf(file);
    let path = file;
    for (let number = 1; taken.includes(path); number++) path = `${file}.${number}`;
    return path;
  }

  private async findOwn(file: string): Promise<{ path: string; database: Database } | undefined> {
    for (const path of this.pathsOf(file)) {
      try {
        return { path, database: await this.openPath(path) };
      } catch (error) {
        if (!isOfKind(asDatabaseError(error).code, 'NOT_A_DATABASE')) throw error;
      }
    }
    return undefined;
  }

  private async openPath(path: string): Promise<Database> {
    const database = new this.sqlite.oo1.DB(await this.files.address(path), 'c');
    try {
      database.exec(`PRAGMA cipher='sqlcipher'; PRAGMA legacy=4; PRAGMA key='${this.passphrase}'`);
      // With a write-ahead log, what a closed page left unfinished is ignored at the next opening. The rollback
      // journal would not do: the browser's file layer never reports it as left over, so half a transaction
      // would stay. Reading the mode is also what first tries the passphrase.
      database.exec('PRAGMA locking_mode=exclusive; PRAGMA journal_mode=wal');
      // Only now: it reads the schema, which is not possible before.
      database.exec(`PRAGMA cache_size=${-pageCache}`);
      return database;
    } catch (error) {
      database.close();
      throw error;
    }
  }

  run(name: DatabaseName, sql: string, values: readonly unknown[]): StatementResult {
    const database = this.database(name);
    const changesBefore = database.changes(true);
    const statement = database.prepare(sql);
    try {
      if (values.length > 0) statement.bind(values.map(bindable));
      const columns = statement.columnCount > 0 ? statement.getColumnNames() : [];
      const rows: NativeValue[][] = [];
      while (statement.step()) rows.push(statement.get([]));
      const totalChanges = Number(database.changes(true));
      return {
        columns,
        rows,
        rowsAffected: totalChanges - changesBefore,
        totalChanges,
        insertId: Number(this.sqlite.capi.sqlite3_last_insert_rowid(database)),
      };
    } finally {
      statement.finalize();
    }
  }

  /** Writes the number into the file, with the changes of a transaction that had begun at `changesBefore`; without any not. */
  stamp(name: DatabaseName, changesBefore: number, stamp: number): void {
    const database = this.database(name);
    if (database.changes(true) !== changesBefore) database.exec(`PRAGMA user_version = ${Math.trunc(stamp)}`);
  }

  /**
   * Runs many changes within a transaction; a statement that comes up again is prepared only once. SQLite ends a
   * transaction by itself when the disk is full; changes that were already on their way must not be stored alone.
   */
  runAll(name: DatabaseName, changes: readonly Change[]): void {
    const database = this.database(name);
    if (!this.isInTransaction(database)) throw new DatabaseError('The transaction has ended.', 'unknown');
    const prepared = new Map<string, PreparedStatement>();
    try {
      for (const { sql, width, values } of changes) {
        const statement = prepared.get(sql) ?? database.prepare(sql);
        prepared.set(sql, statement);
        let at = 0;
        do {
          if (width > 0) this.bindRow(statement, values.slice(at, at + width));
          statement.stepReset();
          at += width;
        } while (at < values.length);
      }
    } finally {
      for (const statement of prepared.values()) statement.finalize();
    }
  }

  /** The open database itself, for code on the engine's own thread. */
  database(name: DatabaseName): Database {
    const current = this.open.get(name);
    if (!current) throw new DatabaseError(`The ${name} database is not open.`, 'notOpen');
    return current.database;
  }

  private isInTransaction(database: Database): boolean {
    // The package has this function but forgets its type.
    const { sqlite3_get_autocommit } = this.sqlite.capi as unknown as {
      sqlite3_get_autocommit(database: Database): number;
    };
    return sqlite3_get_autocommit(database) === 0;
  }
}

/** SQLite's failures in the form that the rest of the app knows. */
export function asDatabaseError(error: unknown): DatabaseError {
  if (error instanceof DatabaseError) return error;
  // After a fault of its machine code the engine can do nothing more.
  if (error instanceof WebAssembly.RuntimeError) return new DatabaseError(error.message, 'unavailable');
  const { name, message = String(error), resultCode } = error as Partial<Error> & { resultCode?: number };
  // The browser has closed the file, as a phone does with those of an app in the background.
  if (name === 'InvalidStateError') return new DatabaseError(message, RESULT_CODE.IO_ERROR);
  if (name === 'QuotaExceededError') return new DatabaseError(message, RESULT_CODE.FULL);
  const text = message.replace(/^SQLITE_\w+: sqlite3 result code \d+: /, '');
  return new DatabaseError(text, resultCode ?? 'unknown');
}
