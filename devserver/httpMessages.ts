/** Reading requests and writing answers, as the company and its pages need it. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { gzip } from 'node:zlib';
import { transmit } from './line.ts';

/** The page may come from another address than the server's. No cookies are in play. */
export const openToAllPages = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST, DELETE, OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type',
};

/** Only path and query count; an address that makes no sense counts as "/". */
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

/** Compressed like the answers of any real server; what is short would only grow. */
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
 * Breaks the connection off. The answer begins first: a browser that has seen nothing yet would send the request
 * again by itself, and the tests would count it twice.
 */
export function breakOff(response: ServerResponse): void {
  response.writeHead(200, { ...openToAllPages, 'Content-Type': 'application/json; charset=utf-8' });
  response.write('{', () => response.destroy());
}
