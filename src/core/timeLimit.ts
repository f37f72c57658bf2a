import { afterAwake } from './awakeTime.ts';

/**
 * Resolves with the result of the work, or rejects if the app has been visible for `milliseconds` before the work has
 * ended. The work itself is not stopped.
 */
export async function within<T>(milliseconds: number, work: Promise<T>): Promise<T> {
  let cancel = () => {};
  const limit = new Promise<never>((_, reject) => {
    cancel = afterAwake(milliseconds, () => reject(new Error(`Not done within ${milliseconds} ms.`)));
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    cancel();
  }
}
