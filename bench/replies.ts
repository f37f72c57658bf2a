/** The server's replies, kept by the browser: downloaded once more from there, nearly all time is the app's own. */

export interface RecordedReplies {
  /** How long each reply took to arrive, in milliseconds. */
  readonly times: readonly number[];
  /** From now on the kept replies answer, each its own request. */
  replay(): void;
  /** The server answers again. */
  stop(): void;
}

export function recordReplies(): RecordedReplies {
  const request = globalThis.fetch;
  const replies = new Map<string, Blob>();
  const times: number[] = [];
  globalThis.fetch = async (url, options) => {
    const start = performance.now();
    const reply = await (await request(url, options)).blob();
    times.push(performance.now() - start);
    replies.set(String(options?.body), reply);
    return new Response(reply);
  };
  return {
    times,
    replay() {
      globalThis.fetch = async (_, options) => new Response(replies.get(String(options?.body)));
    },
    stop() {
      globalThis.fetch = request;
    },
  };
}
