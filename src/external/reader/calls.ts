/** Sends requests to a web worker. */

type Answer = { readonly result: unknown } | { readonly message: string };

export interface Calls {
  /**
   * Returns the worker's answer. Send the next request only after that. The objects in `given` are moved to the worker,
   * not copied.
   */
  ask<Result>(request: unknown, given?: Transferable[]): Promise<Result>;
  /** Stops the worker. A running request rejects. */
  close(): void;
}

export function callWorker(worker: Worker): Calls {
  let fail: (error: Error) => void = () => undefined;
  worker.onerror = ({ message }) => fail(new Error(message || 'The barcode reader has stopped.'));
  return {
    ask: <Result>(request: unknown, given: Transferable[] = []) =>
      new Promise<Result>((resolve, reject) => {
        fail = reject;
        worker.onmessage = ({ data }: MessageEvent<Answer>) =>
          'result' in data ? resolve(data.result as Result) : reject(new Error(data.message));
        worker.postMessage(request, given);
      }),
    close() {
      worker.terminate();
      fail(new Error('The barcode reader was closed.'));
    },
  };
}

/** Called in the worker. Answers each request with the result of `work`. */
export function answerCalls<Request>(work: (request: Request) => Promise<unknown>): void {
  const answer = async (request: Request): Promise<Answer> => {
    try {
      return { result: await work(request) };
    } catch (error) {
      return { message: String(error) };
    }
  };
  self.onmessage = async ({ data }: MessageEvent<Request>) => self.postMessage(await answer(data));
}
