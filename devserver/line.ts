/**
 * Simulates the connection between the app and the company. It is as fast as this machine, until `POST /dev/line` makes
 * it slow. All servers in a process share the connection.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';

export interface Line {
  /** Megabits per second, for both directions together. Unlimited if missing. */
  readonly mbit?: number;
  /** Milliseconds from a request to its answer, in addition to the time for the transfer. */
  readonly delay?: number;
}

let line: Line = {};

/** The time at which the connection is free again, because everything that was sent before has arrived. */
let takenUntil = 0;

export function setLine(next: Line): void {
  line = next;
  takenUntil = 0;
}

/** Resolves when this number of bytes has been sent over the connection. */
export async function pass(bytes: number): Promise<void> {
  if (!line.mbit) return;
  const now = performance.now();
  takenUntil = Math.max(takenUntil, now) + (8 * bytes) / (1000 * line.mbit);
  await wait(takenUntil - now);
}

/** The number of bytes that are sent at a time. Answers that are sent together take turns after each piece. */
const piece = 16_384;

export async function transmit(response: ServerResponse, body: Buffer): Promise<void> {
  if (line.delay) await wait(line.delay);
  for (let at = 0; at < body.length && !response.destroyed; at += piece) {
    const part = body.subarray(at, at + piece);
    await pass(part.length);
    response.write(part);
  }
  response.end();
}
