/** Plans the surgeries: their days, representatives and states. `cases.ts` creates the cases from these plans. */
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';
import { Random } from './random.ts';
import type { User } from './users.ts';

/**
 * A plan contains no date, only a distance from today, so it fits any day on which the server
 * starts. `surgeryTime` in `cases.ts` calculates the date.
 */
export interface CasePlan {
  /** The number of days from today. */
  readonly day: number;
  /** "HH:mm" */
  readonly time: string;
  /** User ids. */
  readonly salesRepId: number;
  /**
   * 0 if nobody covers the case.
   */
  readonly coverageRepId: number;
  /**
   * A value of `CASE_STATUS_CODE`. It decides which kits, shipments and usage the case gets later.
   */
  readonly statusId: number;
}

/**
 * Ids of sample users. A sales representative in a plan has to exist among the users, or the
 * creation of the cases stops with an error.
 */
const rep7 = 1007;
const rep8 = 1008;
const lead2 = 1002;
const tech4 = 1004;
const nobody = 0;

/**
 * Both representatives are plain numbers, so the compiler does not notice if they are exchanged in
 * a row.
 */
type Row = readonly [day: number, time: string, salesRepId: number, coverageRepId: number, statusId: number];

/** Few enough cases to know them all: those of rep7, those that rep7 covers, and those of other users. */
const smallPlan: readonly Row[] = [
  [0, '07:30', rep7, nobody, CASE_STATUS_CODE.SHIPPED],
  [0, '09:15', rep7, tech4, CASE_STATUS_CODE.ASSEMBLED],
  [0, '11:00', rep7, nobody, CASE_STATUS_CODE.NEW],
  [0, '13:45', rep7, nobody, CASE_STATUS_CODE.RECONCILED],
  [0, '06:30', rep7, nobody, CASE_STATUS_CODE.RETURNED],
  [0, '08:00', rep8, rep7, CASE_STATUS_CODE.SHIPPED],
  [0, '12:30', lead2, rep7, CASE_STATUS_CODE.KITS_ASSIGNED],
  [0, '10:00', rep8, nobody, CASE_STATUS_CODE.ASSEMBLED],
  [1, '07:30', rep7, nobody, CASE_STATUS_CODE.KITS_ASSIGNED],
  [1, '14:00', lead2, tech4, CASE_STATUS_CODE.NEW],
  [2, '08:45', rep7, nobody, CASE_STATUS_CODE.NEW],
  [3, '07:30', rep8, rep7, CASE_STATUS_CODE.NEW],
  [5, '10:30', rep7, nobody, CASE_STATUS_CODE.CANCELLED],
  [8, '07:00', rep7, nobody, CASE_STATUS_CODE.NEW],
  [12, '15:00', rep8, nobody, CASE_STATUS_CODE.NEW],
  [16, '09:00', rep7, nobody, CASE_STATUS_CODE.NEW],
  [-1, '07:30', rep7, nobody, CASE_STATUS_CODE.RETURNED],
  [-1, '11:30', rep7, nobody, CASE_STATUS_CODE.RECONCILED],
  [-2, '08:15', lead2, nobody, CASE_STATUS_CODE.RETURNED],
  [-3, '13:00', rep7, tech4, CASE_STATUS_CODE.CHECKED_IN],
  [-5, '07:45', rep8, rep7, CASE_STATUS_CODE.CHECKED_IN],
  [-7, '09:30', rep7, nobody, CASE_STATUS_CODE.CLOSED],
  [-10, '10:15', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-14, '07:30', rep8, nobody, CASE_STATUS_CODE.CLOSED],
  [-20, '12:00', rep7, nobody, CASE_STATUS_CODE.CLOSED],
  // These cases are for the reports, which show several months.
  [-26, '08:30', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-38, '07:30', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-47, '13:15', rep7, nobody, CASE_STATUS_CODE.CLOSED],
  [-61, '10:00', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-83, '09:45', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-110, '07:30', rep7, nobody, CASE_STATUS_CODE.CLOSED],
  [-142, '11:30', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-42, '12:00', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-57, '08:15', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-90, '10:45', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
  [-122, '07:30', rep7, nobody, CASE_STATUS_CODE.CHECKED_IN],
];

/**
 * Keeps the order of the rows. The position of a plan determines the id of its case, so a row that
 * is inserted in the middle changes the ids of all cases after it.
 */
export function smallCasePlans(): CasePlan[] {
  return smallPlan.map(([day, time, salesRepId, coverageRepId, statusId]) => ({
    day,
    time,
    salesRepId,
    coverageRepId,
    statusId,
  }));
}

const daysAround = 45;

/** Plans many cases. A third of them belong to rep7, so that the case list of one user is long. */
export function largeCasePlans(count: number, salesReps: readonly User[]): CasePlan[] {
  // Every value below is drawn from this one generator, so an additional draw changes the plans
  // that follow.
  const random = new Random(5000);
  return Array.from({ length: count }, () => {
    // The day is drawn first, because it limits the states. A surgery in 3 days or later is at
    // most prepared, one from today to the day after tomorrow can be shipped, and a past one has
    // at least come back or been reconciled. NEW stands twice in its list to get a larger share.
    const day = random.integer(-daysAround, daysAround);
    // The second draw can also return rep7, if `salesReps` contains that user. The share of rep7
    // is then larger than a third.
    const salesRepId = random.chance(1 / 3) ? rep7 : random.pick(salesReps).userId;
    const stages =
      day > 2
        ? [
            CASE_STATUS_CODE.NEW,
            CASE_STATUS_CODE.NEW,
            CASE_STATUS_CODE.KITS_ASSIGNED,
            CASE_STATUS_CODE.CANCELLED,
          ]
        : day >= 0
          ? [
              CASE_STATUS_CODE.KITS_ASSIGNED,
              CASE_STATUS_CODE.ASSEMBLED,
              CASE_STATUS_CODE.SHIPPED,
              CASE_STATUS_CODE.RECONCILED,
            ]
          : [
              CASE_STATUS_CODE.RETURNED,
              CASE_STATUS_CODE.CHECKED_IN,
              CASE_STATUS_CODE.RECONCILED,
              CASE_STATUS_CODE.CLOSED,
            ];
    // The fourth choice for the coverage is rep7, except in rep7's own cases, where it is nobody.
    // So no user covers a case of their own there.
    return {
      day,
      time: `${String(random.integer(7, 17)).padStart(2, '0')}:${random.pick(['00', '15', '30', '45'])}`,
      salesRepId,
      coverageRepId: random.pick([nobody, nobody, tech4, salesRepId === rep7 ? nobody : rep7]),
      statusId: random.pick(stages),
    };
  });
}
