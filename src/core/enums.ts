/** The codes that the server and the local tables use for replies, cases, usage and permissions. */

export const STATUS_CODE = { OK: 0, WARNING: 1, ERROR: 2 } as const;
export type StatusCode = (typeof STATUS_CODE)[keyof typeof STATUS_CODE];

export const CASE_STATUS_CODE = {
  NEW: 1,
  KITS_ASSIGNED: 2,
  ASSEMBLED: 3,
  SHIPPED: 4,
  RETURNED: 5,
  CHECKED_IN: 6,
  RECONCILED: 7,
  CLOSED: 8,
  CANCELLED: 9,
} as const;

/** The states of the usage, which consists of all units that were used in the case. */
export const USAGE_STATUS = { NONE: 0, RECORDED: 1, REORDERED: 2, PRICES_LOCKED: 3 } as const;

/** True if nobody can change the usage of the case and its prices any more. */
export const isUsagePassedOn = (usageStatus: number): boolean =>
  usageStatus === USAGE_STATUS.REORDERED || usageStatus === USAGE_STATUS.PRICES_LOCKED;

/** Each permission locks one field of a case: a user with `HOSPITAL` cannot change the hospital. */
export const USER_PERMISSION = {
  DEFAULT: 0,
  CASE_TYPE: 1,
  CASE_STATUS: 2,
  SURGERY_DATE_SLIDER: 3,
  SURGERY_TIME_SLIDER: 4,
  SURGERY_DATE: 5,
  SURGERY_TIME: 6,
  SALES_REP: 7,
  PHYSICIAN: 8,
  PROCEDURE: 9,
  CASE_IDENTIFIER: 10,
  DATE_OF_BIRTH: 11,
  AGE: 12,
  SPECIAL_INSTRUCTIONS: 13,
  NOTES: 14,
  PRICE: 15,
  HOSPITAL: 16,
  GENDER: 17,
  HOSPITAL_PO: 18,
  MANUF_CASE_ID_NAME: 19,
  CASE_APPROVAL: 20,
  COVERAGE_REP: 21,
} as const;
