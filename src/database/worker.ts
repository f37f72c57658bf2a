/** Runs the database engine in a worker, and answers the page's calls one after another. */
import { createBrowserEngine } from './browserEngine.ts';
import type { EngineReply, EngineRequest } from './connection.ts';
import { DatabaseError } from './DatabaseError.ts';
import { asDatabaseError } from './engine.ts';

const engine = createBrowserEngine('trelvo').catch((error: unknown) => {
  throw error instanceof DatabaseError ? error : new DatabaseError(String(error), 'unavailable');
});
let turn: Promise<void> = Promise.resolve();

async function answer({ method, values }: EngineRequest): Promise<EngineReply> {
  try {
    const run = (await engine)[method] as (...values: unknown[]) => unknown;
    return { result: await run.apply(await engine, values) };
  } catch (error) {
    const { message, code } = asDatabaseError(error);
    return { message, code };
  }
}

self.onmessage = ({ data }: MessageEvent<EngineRequest>) => {
  turn = turn.then(async () => self.postMessage(await answer(data)));
};
