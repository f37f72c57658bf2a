/**
 * Opens the encrypted databases with SQLite and runs statements, in the browser's worker or, with files in memory, in
 * Node. The engine cannot run two transactions of a database at the same time, so `commands.ts` runs them one after
 * another.
 */
import type { Database, SqlValue as NativeValue, PreparedStatement, Sqlite3Static } from '@evolu/sqlite-wasm';
import { DatabaseError, isOfKind, RESULT_CODE } from './DatabaseError.ts';
import { type BindRow, bindable, createRowBinder } from './rowBinder.ts';

export type DatabaseName = 'default' | 'customer';

/** A value for a statement. A list is stored as a text with "," between its elements, true as 1 and false as 0. */
export type SqlValue = string | number | boolean | null | undefined | readonly (string | number)[];

interface StatementResult {
  readonly columns: string[];
  readonly rows: NativeValue[][];
  readonly rowsAffected: number;
  /** The number of rows that were changed since the database was opened. */
  readonly totalChanges: number;
  readonly insertId: number;
}

/**
 * A statement that is run several times, each time with the next `width` values. If `width` is 0, the statement is run
 * once, without values.
 */
export interface Change {
  readonly sql: string;
  readonly width: number;
  readonly values: readonly unknown[];
}

/** The place where the database files are stored: the browser's file system, or memory. */
export interface Files {
  /** Reserves room for the file, and returns the address that SQLite needs to open the file. */
  address(file: string): Promise<string>;
  names(): string[];
  remove(file: string): void;
}

/**
 * The size of SQLite's page cache in KB. With a smaller cache, SQLite would read and write the same pages many times
 * while it stores a long list.
 */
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

  /**
   * Opens the file as the database `name`, and creates the file if it does not exist. Closes the file that was open as
   * this database.
   */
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

  /** Returns the names of the databases on the device, each once. */
  fileNames(): string[] {
    return [...new Set(this.paths().map((path) => path.split('.')[0] as string))];
  }

  /**
   * Deletes the database `file`. Another build with a different passphrase may have its own file for this database.
   * That file is kept, because it may contain unsent work.
   */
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

  /** True if this build could not read the existing file, and has created a new file since the start. */
  isBesideAnother(file: string): boolean {
    return this.besideAnother.has(file);
  }

  /** Returns the names of the database files. SQLite's additional files have a "-" in their names. */
  private paths(): string[] {
    return this.files.names().filter((name) => !name.includes('-'));
  }

  /**
   * Returns the files of one database. A build with another passphrase cannot read the existing file, and must not
   * change it. So such a build creates another file, such as "north.1".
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
      // With a write-ahead log, the next opening ignores a transaction that was interrupted. With a rollback journal,
      // half of the transaction would remain, because the browser's file layer does not find a journal from an earlier
      // run. This is also the first statement that fails if the passphrase is wrong.
      database.exec('PRAGMA locking_mode=exclusive; PRAGMA journal_mode=wal');
      // This statement reads the schema, which cannot be read before the settings above.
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

  /**
   * Stores the number `stamp` in the file as part of the running transaction. Does nothing if no row has changed since
   * the transaction began. `changesBefore`: the value of `totalChanges` at that time.
   */
  stamp(name: DatabaseName, changesBefore: number, stamp: number): void {
    const database = this.database(name);
    if (database.changes(true) !== changesBefore) database.exec(`PRAGMA user_version = ${Math.trunc(stamp)}`);
  }

  /**
   * Runs many changes inside a transaction, and prepares each statement only once. If the disk is full, SQLite ends the
   * transaction by itself. This function then throws, so that the remaining changes are not stored without the earlier
   * ones.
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

  /** For code that runs in the same thread as the engine. */
  database(name: DatabaseName): Database {
    const current = this.open.get(name);
    if (!current) throw new DatabaseError(`The ${name} database is not open.`, 'notOpen');
    return current.database;
  }

  private isInTransaction(database: Database): boolean {
    // The types of the SQLite package do not declare this function.
    const { sqlite3_get_autocommit } = this.sqlite.capi as unknown as {
      sqlite3_get_autocommit(database: Database): number;
    };
    return sqlite3_get_autocommit(database) === 0;
  }
}

/** Converts errors of SQLite and of the browser to a `DatabaseError`. */
export function asDatabaseError(error: unknown): DatabaseError {
  if (error instanceof DatabaseError) return error;
  // After an error in its WebAssembly code, the engine cannot be used any more.
  if (error instanceof WebAssembly.RuntimeError) return new DatabaseError(error.message, 'unavailable');
  const { name, message = String(error), resultCode } = error as Partial<Error> & { resultCode?: number };
  // The browser has closed the file. Phones do this to apps in the background.
  if (name === 'InvalidStateError') return new DatabaseError(message, RESULT_CODE.IO_ERROR);
  if (name === 'QuotaExceededError') return new DatabaseError(message, RESULT_CODE.FULL);
  const text = message.replace(/^SQLITE_\w+: sqlite3 result code \d+: /, '');
  return new DatabaseError(text, resultCode ?? 'unknown');
}
