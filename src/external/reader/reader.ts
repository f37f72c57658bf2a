/**
 * The page's side of the barcode reader, which works in a worker: a picture takes it seconds. Worker and programs are
 * loaded when a reader is opened; once it is closed, the memory that they took is free again.
 */
export interface ReaderRequest {
  readonly frame: ImageBitmap;
}

export type ReaderReply = { readonly texts: readonly string[] } | { readonly message: string };

export interface Reader {
  /** The texts of the barcodes in one frame of a film, from top to bottom. One frame at a time. */
  readFrame(frame: ImageBitmap): Promise<readonly string[]>;
  /** What is being read then rejects. */
  close(): void;
}

export function openReader(): Reader {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
  let fail: (error: Error) => void = () => undefined;
  worker.onerror = ({ message }) => fail(new Error(message || 'The barcode reader has stopped.'));
  return {
    readFrame: (frame) =>
      new Promise((resolve, reject) => {
        fail = reject;
        worker.onmessage = ({ data }: MessageEvent<ReaderReply>) =>
          'texts' in data ? resolve(data.texts) : reject(new Error(data.message));
        worker.postMessage({ frame } satisfies ReaderRequest, [frame]);
      }),
    close() {
      worker.terminate();
      fail(new Error('The barcode reader was closed.'));
    },
  };
}
