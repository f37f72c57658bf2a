import { afterAwake } from './awakeTime.ts';

/** Stops waiting for work that takes too long. The work itself goes on, and may still end well. */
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
