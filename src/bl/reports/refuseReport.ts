import { NumberedError } from '../../core/NumberedError.ts';

/** A server that has no report for the user says why in the place of it. */
export function refuseReport(reply: unknown, number: number): void {
  const { error, message } = Object(reply) as { error?: unknown; message?: unknown };
  if (error === true) throw new NumberedError(number, String(message ?? ''));
}
