/** Asks the server which of a case's used units carry catalog numbers that it does not know. */
import type { Id } from '../../core/id.ts';
import type { Session } from '../../database/session/currentSession.ts';

/**
 * The numbers that the server rejects, each once, in ascending order; their units are marked as invalid. Rejects when
 * the server gives no answer.
 */
export async function validateUsageCatalogNumber(_session: Session, _caseId: Id): Promise<string[]> {
  throw new Error('Not built yet.');
}
