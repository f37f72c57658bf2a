/** Which of the changes of a plan go to the server, and what their user must know of the others'. */
import { type Claim, judge, showsArrival } from '../../core/claims.ts';
import { message } from '../../core/messages.ts';
import type { PlanFieldName } from './planFields.ts';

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
