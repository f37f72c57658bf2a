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
  /** What stands on the server and what was entered here, for the user. */
  readonly shown: string;
  readonly entered: string;
}

/** A change that its user has to hand to the office. */
export interface NotTaken {
  readonly field?: PlanFieldName;
  readonly name: string;
  readonly entered: string;
}

const nameEntry = (name: string, words: string) => [name, words].filter(Boolean).join(': ');

export function tellNotTaken(changes: readonly NotTaken[]): string[] {
  const lines = new Set(changes.map(({ name, entered }) => nameEntry(name, entered)));
  return lines.size > 0 ? [message('msgPlanNotTaken', [...lines].join('\n'))] : [];
}

interface Settled {
  /** Whether what has this key goes as it stands here. */
  readonly isOwn: (key: string) => boolean;
  readonly notTaken: readonly NotTaken[];
  /** What else the user must know. */
  readonly notices: readonly string[];
}

/** What the case, as it is on the server now, no longer takes. */
export type Locked = Pick<ReadonlySet<string>, 'has'>;

export function settle(questions: readonly Question[], locked: Locked): Settled {
  const hasArrived = questions.some(showsArrival);
  const own = new Set<string>();
  const notTaken: NotTaken[] = [];
  const told: Record<string, string[]> = { msgPlanReplaced: [], msgPlanKept: [] };
  for (const question of questions) {
    const { key, field, name, shown, entered, present } = question;
    const { isOwn, isContested } = judge(question, hasArrived);
    const isRefused = isOwn && question.own !== present && locked.has(field);
    if (isOwn && !isRefused) own.add(key);
    if (isRefused) notTaken.push({ field, name, entered });
    else if (isContested) told[isOwn ? 'msgPlanReplaced' : 'msgPlanKept']?.push(nameEntry(name, shown));
  }
  return {
    isOwn: (key) => own.has(key),
    notTaken,
    notices: Object.entries(told).flatMap(([key, lines]) =>
      lines.length > 0 ? message(key, [...new Set(lines)].join('\n')) : [],
    ),
  };
}
