import { afterAwake } from './awakeTime.ts';

/** Rejects if the work takes too long. The work itself continues, and may still succeed. */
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
