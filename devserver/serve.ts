/** Serves a built app and the sample company at one address, for the tests in the browser. */
import { readFile } from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, normalize } from 'node:path';
import { type Company, type CompanyOptions, createCompany } from './company.ts';
import { readUrl, send } from './httpMessages.ts';

const contentTypes: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.properties': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
};

async function sendFile(root: string, pathname: string, response: ServerResponse): Promise<void> {
  try {
    // `normalize` removes ".." here, because the path begins with "/". So no file outside of the folder can be read.
    const path = normalize(decodeURIComponent(pathname));
    const file = join(root, path.endsWith('/') ? `${path}index.html` : path);
    send(response, 200, contentTypes[extname(file)] ?? 'application/octet-stream', await readFile(file));
  } catch {
    send(response, 404, 'text/plain; charset=utf-8', `Nothing at ${pathname}`);
  }
}

export interface ServeOptions extends Partial<CompanyOptions> {
  /** 0 chooses any free port. */
  readonly port: number;
  /** The folder of the built app. If missing, only the company answers. */
  readonly root?: string;
}

export interface RunningCompany {
  readonly url: string;
  readonly company: Company;
  close(): Promise<void>;
}

export async function serve({ port, root, ...options }: ServeOptions): Promise<RunningCompany> {
  const company = createCompany({ size: 'small', ...options });
  const server = createServer(async (request, response) => {
    if (await company.handle(request, response)) return;
    const { pathname } = readUrl(request);
    if (root) await sendFile(root, pathname, response);
    else send(response, 404, 'text/plain; charset=utf-8', `Nothing at ${pathname}`);
  });
  // Keep idle connections open for longer than the default. Otherwise a client that was busy for some seconds would
  // send its next request on a connection that the server is closing.
  server.keepAliveTimeout = 120_000;
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  const { port: opened } = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${opened}`,
    company,
    close() {
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      server.closeAllConnections();
      return closed;
    },
  };
}
