/** Reads requests and writes answers, for the company and its pages. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { gzip } from 'node:zlib';
import { transmit } from './line.ts';

/** Allows requests from pages with another address than the server's. This is safe, because no cookies are used. */
export const openToAllPages = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST, DELETE, OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type',
};

/** Returns the path and query of a request, as a URL with a fixed host. An invalid address becomes "/". */
export function readUrl(request: IncomingMessage): URL {
  const address = `http://127.0.0.1${request.url ?? '/'}`;
  return new URL(URL.canParse(address) ? address : 'http://127.0.0.1/');
}

export async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks).toString('utf8');
}

const compressible = /^text|json|javascript|wasm|svg/;

/** Sends an answer. Compresses it, as real servers do, except for short answers, which would become longer. */
export function send(
  response: ServerResponse,
  status: number,
  contentType: string,
  body: string | Buffer,
): void {
  const headers = { ...openToAllPages, 'Content-Type': contentType, 'Cache-Control': 'no-store' };
  const plain = Buffer.from(body);
  const accepted = String(response.req.headers['accept-encoding']);
  if (plain.length < 1000 || !compressible.test(contentType) || !accepted.includes('gzip')) {
    response.writeHead(status, headers);
    void transmit(response, plain);
    return;
  }
  gzip(plain, (_, packed) => {
    response.writeHead(status, { ...headers, 'Content-Encoding': 'gzip' });
    void transmit(response, packed);
  });
}

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  send(response, status, 'application/json; charset=utf-8', JSON.stringify(value) ?? '');
}

/**
 * Breaks the connection after the answer has begun. Otherwise the browser would send the request again by itself, and
 * the tests would count the request twice.
 */
export function breakOff(response: ServerResponse): void {
  response.writeHead(200, { ...openToAllPages, 'Content-Type': 'application/json; charset=utf-8' });
  response.write('{', () => response.destroy());
}
