/** Decides which of the user's changes to a case are sent, and creates messages about the other changes. */
import { type Claim, judge, showsArrival } from '../../core/claims.ts';
import { message } from '../../core/messages.ts';
import type { PlanFieldName } from './planFields.ts';

/** A value of a case that the user may have changed, with its texts for messages. */
export interface Question extends Claim {
  /** The unique key of the value, for example "hospitalID". */
  readonly key: string;
  readonly field: PlanFieldName;
  readonly name: string;
  /** The server's value as text for the user. */
  readonly shown: string;
  readonly entered: string;
}

/** A change that the case no longer accepts. The user has to report this change to the office. */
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
  /** True if the user's value for this key is sent. */
  readonly isOwn: (key: string) => boolean;
  readonly notTaken: readonly NotTaken[];
  /** Messages about values that both the user and somebody else have changed. */
  readonly notices: readonly string[];
}

/** The fields that cannot be changed any more, because of the case's state on the server. */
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
