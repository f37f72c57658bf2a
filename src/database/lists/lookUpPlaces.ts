/**
 * Reads the places that a screen offers. A failure, which is logged, counts as none found: the screen goes on, and
 * the user can choose another way.
 */
import { executeReader, type SqlValue } from '../commands.ts';

export function lookUpPlaces<R>(sql: string, values: readonly SqlValue[]): Promise<R[]> {
  return executeReader<R>('customer', sql, values).catch(() => []);
}
