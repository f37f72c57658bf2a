import type { Session } from '../database/session/currentSession.ts';

/** `signal` cancels the upload, for example if the user opens the case. */
export interface SendingSession extends Session {
  readonly signal?: AbortSignal;
}
