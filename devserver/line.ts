/**
 * The line between the app and the company. It is as fast as this machine, until `POST /dev/line` makes it one on
 * which a representative waits. All that a process serves shares it.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';

export interface Line {
  /** Megabits a second, both directions together; without it there is no limit. */
  readonly mbit?: number;
  /** Milliseconds from a request to its answer, however short they are. */
  readonly delay?: number;
}

let line: Line = {};

/** The moment up to which the line is taken. */
let takenUntil = 0;

export function setLine(next: Line): void {
  line = next;
  takenUntil = 0;
}

/** Resolves when so many bytes have got through. */
export async function pass(bytes: number): Promise<void> {
  if (!line.mbit) return;
  const now = performance.now();
  takenUntil = Math.max(takenUntil, now) + (8 * bytes) / (1000 * line.mbit);
  await wait(takenUntil - now);
}

/** Answers that are under way together take turns. */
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
