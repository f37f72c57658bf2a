/** Records the server's replies. When they are used again, almost all of the measured time is the app's own. */

export interface RecordedReplies {
  /** The milliseconds until each reply had arrived. */
  readonly times: readonly number[];
  /** Answers all further requests with the recorded replies. */
  replay(): void;
  /** Sends all further requests to the server. */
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
