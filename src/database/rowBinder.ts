/**
 * Binds the values of rows to a prepared statement. The `bind` function of the SQLite package is slower than storing
 * the row. So numbers and ASCII texts are passed directly to SQLite, and `bind` is only used for other values.
 */
import type { SqlValue as NativeValue, PreparedStatement, Sqlite3Static } from '@evolu/sqlite-wasm';

/** SQLite's own functions for binding. Each returns 0 for success. */
interface EngineFunctions {
  sqlite3_bind_int(statement: number, position: number, value: number): number;
  sqlite3_bind_double(statement: number, position: number, value: number): number;
  sqlite3_bind_text(
    statement: number,
    position: number,
    text: number,
    length: number,
    release: number,
  ): number;
}

/** The value of `release` for a text that stays in memory until the row is stored. */
const staysInPlace = 0;

/** The memory for the ASCII texts of one row, in bytes. Texts that do not fit are bound with `bind`. */
const roomForTexts = 16_384;

export type BindRow = (statement: PreparedStatement, row: readonly unknown[]) => void;

export function bindable(value: unknown): NativeValue {
  return (Array.isArray(value) ? value.join(',') : (value ?? null)) as NativeValue;
}

export function createRowBinder({ wasm }: Sqlite3Static): BindRow {
  const engine = wasm.exports as EngineFunctions;
  const room = wasm.alloc(roomForTexts);

  /** Copies a text into the engine's memory. Returns false if the text is not ASCII, or contains a NUL character. */
  function write(text: string, place: number): boolean {
    // Get the memory again for each text, because it may have grown. Texts written to the old view would be lost.
    const memory = wasm.heap8u();
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index);
      if (code === 0 || code > 127) return false;
      memory[place + index] = code;
    }
    return true;
  }

  return (statement, row) => {
    const { pointer = 0 } = statement;
    let place = room;
    for (let index = 0; index < row.length; index++) {
      const value = row[index];
      const position = index + 1;
      let result: number | undefined;
      if (typeof value === 'number') {
        if ((value | 0) === value) result = engine.sqlite3_bind_int(pointer, position, value);
        else if (!Number.isInteger(value)) result = engine.sqlite3_bind_double(pointer, position, value);
      } else if (typeof value === 'string') {
        const { length } = value;
        if (place + length <= room + roomForTexts && write(value, place)) {
          result = engine.sqlite3_bind_text(pointer, position, place, length, staysInPlace);
          place += length;
        }
      }
      // Use `bind` for all values that were not bound above. If SQLite has refused a value, `bind` throws a readable
      // error.
      if (result !== 0) statement.bind(position, bindable(value));
    }
  };
}
