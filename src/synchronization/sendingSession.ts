import type { Session } from '../database/session/currentSession.ts';

/** In which a case is being sent. The signal ends that: the user wants to open the case. */
export interface SendingSession extends Session {
  readonly signal?: AbortSignal;
}
