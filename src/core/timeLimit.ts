import { afterAwake } from './awakeTime.ts';

/**
 * Rejects if the work takes longer than `milliseconds`, but does not stop the work. The time during which the app is
 * hidden does not count.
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
