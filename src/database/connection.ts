/**
 * Connects the page with the database engine. In the browser the engine runs in a worker, so that a long statement
 * never blocks the screen. In Node, where the tests run the logic, the engine is called directly.
 */
import { DatabaseError, RESULT_CODE } from './DatabaseError.ts';
import { asDatabaseError, type DatabaseName, type Engine } from './engine.ts';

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

interface Connection {
  readonly callEngine: CallEngine;
  /** The number increases each time the engine is replaced. */
  readonly engineNumber: () => number;
  /**
   * Starts a new engine in place of engine number `lost`, which has lost its files. Does nothing if that engine was
   * already replaced. Rejects all unanswered calls. This also ends their transactions, because a transaction ends at
   * the first rejected call.
   */
  readonly renewEngine: (lost: number) => Promise<void>;
}

function connectInProcess(): Connection {
  let engine: Promise<Engine> | undefined;
  return {
    async callEngine(method, ...values) {
      engine ??= import('./memoryEngine.ts').then(({ createMemoryEngine }) => createMemoryEngine());
      const run = (await engine)[method] as (...values: unknown[]) => never;
      try {
        return await run.apply(await engine, values);
      } catch (error) {
        throw asDatabaseError(error);
      }
    },
    engineNumber: () => 0,
    renewEngine: async () => undefined,
  };
}

/**
 * The worker answers calls in the order in which they are sent. So each answer belongs to the oldest unanswered call.
 */
function connectToWorker(): Connection {
  const waiting: { resolve(result: never): void; reject(error: DatabaseError): void }[] = [];
  const openFiles = new Map<DatabaseName, string>();
  let worker: Worker | undefined;
  let number = 0;
  let lost: DatabaseError | undefined;

  /** Remembers the files that a new engine must open again, even if this engine could not open them. */
  function noteFiles(method: Method, [first, second]: readonly unknown[]): void {
    if (method === 'openFile') openFiles.set(first as DatabaseName, second as string);
    if (method !== 'removeFile') return;
    for (const [name, file] of openFiles) if (file === first) openFiles.delete(name);
  }

  function stop(error: DatabaseError): void {
    worker?.terminate();
    worker = undefined;
    for (const { reject } of waiting.splice(0)) reject(error);
  }

  function start(): Worker {
    const started = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
    const giveUp = (error: DatabaseError) => {
      lost = error;
      stop(error);
    };
    started.onmessage = ({ data }: MessageEvent<EngineReply>) => {
      if (started !== worker) return;
      if ('result' in data) return waiting.shift()?.resolve(data.result as never);
      const error = new DatabaseError(data.message, data.code);
      // Stop a broken engine. It might report that changes are stored although they never reach the files.
      if (error.code === 'unavailable') giveUp(error);
      else waiting.shift()?.reject(error);
    };
    started.onerror = ({ message }) =>
      giveUp(new DatabaseError(message || 'The database worker has stopped.', 'unavailable'));
    return started;
  }

  const callEngine: CallEngine = (method, ...values) =>
    new Promise((resolve, reject) => {
      if (lost) return reject(lost);
      noteFiles(method, values);
      worker ??= start();
      worker.postMessage({ method, values });
      waiting.push({ resolve, reject });
    });

  return {
    callEngine,
    engineNumber: () => number,
    async renewEngine(broken) {
      if (broken !== number) return;
      number++;
      stop(new DatabaseError('The databases have lost their files.', RESULT_CODE.IO_ERROR));
      // Send these calls first, so that later calls find the files open.
      const opening = [...openFiles].map((file) => callEngine('openFile', ...file));
      await Promise.all(opening).catch((error: DatabaseError) => {
        throw new DatabaseError(error.message, 'unavailable');
      });
    },
  };
}

export const { callEngine, engineNumber, renewEngine } = import.meta.env.SSR
  ? connectInProcess()
  : connectToWorker();
