/**
 * The page's side of the engine. In the browser the engine lives in a worker, so that no statement ever
 * holds up the screen; in Node, where the logic runs under test, it is called directly.
 */
import { DatabaseError } from './DatabaseError.ts';
import { asDatabaseError, type Engine } from './engine.ts';

type Method = Exclude<keyof Engine, 'database'>;

export interface EngineRequest<M extends Method = Method> {
  readonly method: M;
  readonly values: Parameters<Engine[M]>;
}

export type EngineReply =
  { readonly result: unknown } | { readonly message: string; readonly code: DatabaseError['code'] };

type CallEngine = <M extends Method>(
  method: M,
  ...values: Parameters<Engine[M]>
) => Promise<Awaited<ReturnType<Engine[M]>>>;

function callInProcess(): CallEngine {
  let engine: Promise<Engine> | undefined;
  return async (method, ...values) => {
    engine ??= import('./memoryEngine.ts').then(({ createMemoryEngine }) => createMemoryEngine());
    const run = (await engine)[method] as (...values: unknown[]) => never;
    try {
      return await run.apply(await engine, values);
    } catch (error) {
      throw asDatabaseError(error);
    }
  };
}

/** The worker answers in the order in which it is asked, so the oldest question gets each answer. */
function callWorker(): CallEngine {
  const waiting: { resolve(result: never): void; reject(error: DatabaseError): void }[] = [];
  let worker: Worker | undefined;
  let lost: DatabaseError | undefined;

  function start(): Worker {
    const started = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
    const giveUp = (error: DatabaseError) => {
      lost = error;
      started.terminate();
      for (const { reject } of waiting.splice(0)) reject(error);
    };
    started.onmessage = ({ data }: MessageEvent<EngineReply>) => {
      if ('result' in data) return waiting.shift()?.resolve(data.result as never);
      const error = new DatabaseError(data.message, data.code);
      // A broken engine might still answer, and report as stored what never reaches the files.
      if (error.code === 'unavailable') giveUp(error);
      else waiting.shift()?.reject(error);
    };
    started.onerror = ({ message }) =>
      giveUp(new DatabaseError(message || 'The database worker has stopped.', 'unavailable'));
    return started;
  }

  return (method, ...values) =>
    new Promise((resolve, reject) => {
      worker ??= start();
      if (lost) return reject(lost);
      worker.postMessage({ method, values });
      waiting.push({ resolve, reject });
    });
}

export const callEngine = import.meta.env.SSR ? callInProcess() : callWorker();
