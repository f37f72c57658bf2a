/**
 * What was changed here while somebody else may have changed the same on the server. Each change is judged by the values
 * that the server may have had of it when the user made it.
 */
import { message } from '../../core/messages.ts';
import type { PlanFieldName } from './planFields.ts';

export interface Claim {
  readonly own: string;
  /**
   * The value before the change, then those that were sent without an answer. None when an earlier version of the app
   * has not kept them: then the user's value simply holds.
   */
  readonly known: readonly string[];
  readonly present: string;
}

/** One thing that its user may have changed. */
export interface Question extends Claim {
  /** Tells it from all others of the case. */
  readonly key: string;
  readonly field: PlanFieldName;
  /** For the user. */
  readonly name: string;
  /** What stands on the server, for the user; empty when it has no words. */
  readonly shown: string;
}

/** `isContested`: two have changed it, and its user must know which of them has given way. */
interface Verdict {
  readonly isOwn: boolean;
  readonly isContested: boolean;
}

/** `hasArrived`: something else in the case shows that the server has taken what was sent last. */
function judge({ own, known, present }: Claim, hasArrived: boolean): Verdict {
  if (own === present) return { isOwn: true, isContested: false };
  if (known.length > 0 && known.every((value) => value === own)) return { isOwn: false, isContested: false };
  const isForeign = known.length > 0 && !known.includes(present);
  const isSent = known.length > 1 && known.at(-1) === own;
  // What the server had taken is no longer unsent, and the later value stays.
  if (isSent && (hasArrived || isForeign)) return { isOwn: false, isContested: true };
  return { isOwn: true, isContested: isForeign };
}

/** Only the last sending can have brought the server from another value to this one. */
const showsArrival = ({ known, present }: Claim): boolean =>
  known.length > 1 && known.indexOf(present) === known.length - 1;

interface Settled {
  /** Whether what has this key goes as it stands here. */
  readonly isOwn: (key: string) => boolean;
  readonly notices: readonly string[];
}

/** `locked`: what the case, as it is on the server now, no longer takes. */
export function settle(questions: readonly Question[], locked: ReadonlySet<string>): Settled {
  const hasArrived = questions.some(showsArrival);
  const own = new Set<string>();
  const told = { msgPlanNotTaken: [], msgPlanReplaced: [], msgPlanKept: [] } as Record<string, string[]>;
  for (const question of questions) {
    const { key, field, name, shown, present } = question;
    const { isOwn, isContested } = judge(question, hasArrived);
    const isRefused = isOwn && question.own !== present && locked.has(field);
    if (isOwn && !isRefused) own.add(key);
    if (isRefused) told.msgPlanNotTaken?.push(name);
    else if (isContested) {
      told[isOwn ? 'msgPlanReplaced' : 'msgPlanKept']?.push(shown ? `${name}: ${shown}` : name);
    }
  }
  return {
    isOwn: (key) => own.has(key),
    notices: Object.entries(told).flatMap(([key, lines]) =>
      lines.length > 0 ? message(key, [...new Set(lines)].join('\n')) : [],
    ),
  };
}
