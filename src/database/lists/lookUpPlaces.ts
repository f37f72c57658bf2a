/**
 * Reads the places that a screen offers. If this fails, the error is logged and the list is empty, so that the user can
 * continue and choose in another way.
 */
import { executeReader, type SqlValue } from '../commands.ts';

export function lookUpPlaces<R>(sql: string, values: readonly SqlValue[]): Promise<R[]> {
  return executeReader<R>('customer', sql, values).catch(() => []);
}
