import { NumberedError } from '../../core/NumberedError.ts';

/** Throws the server's message if the server has sent an error instead of a report. */
export function refuseReport(reply: unknown, number: number): void {
  const { error, message } = Object(reply) as { error?: unknown; message?: unknown };
  if (error === true) throw new NumberedError(number, String(message ?? ''));
}
