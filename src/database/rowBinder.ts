/**
 * Gives a prepared statement the values of one row after another. The package's own way takes longer than SQLite takes
 * to store them, so numbers and plain texts go straight to the engine; the package binds what is left.
 */
import type { SqlValue as NativeValue, PreparedStatement, Sqlite3Static } from '@evolu/sqlite-wasm';

/** They give SQLite's result code, 0 for success. */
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

/** The text stays where it is until the row is stored, and nobody has to release it. */
const staysInPlace = 0;

/** For all plain texts of one row; one that finds no room is left to the package. */
const roomForTexts = 16_384;

export type BindRow = (statement: PreparedStatement, row: readonly unknown[]) => void;

export function bindable(value: unknown): NativeValue {
  return (Array.isArray(value) ? value.join(',') : (value ?? null)) as NativeValue;
}

export function createRowBinder({ wasm }: Sqlite3Static): BindRow {
  const engine = wasm.exports as EngineFunctions;
  const room = wasm.alloc(roomForTexts);

  /** False for a text that takes more than one byte a character, or has the character 0. */
  function write(text: string, place: number): boolean {
    // Asked for each time: once the engine's memory has grown, what is written into the old view is lost.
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
      // Also after a failure, which the package puts into words.
      if (result !== 0) statement.bind(position, bindable(value));
    }
  };
}
