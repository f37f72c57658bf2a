/**
 * The types of a stored case. Its header row in `caseHeaders` and its full row in `caseDetailFull` share many columns.
 * Screens and uploads use both rows as one record, `CaseDetail`.
 */
import { unpackDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';

/** The columns of a report about the experience with the products. The app does not use this report. */
export const reportTexts = [
  'activityDesc',
  'complications',
  'consequencesDesc',
  'contactName',
  'decontamination',
  'eventDesc',
  'eventLocation',
  'implantRevision',
  'notReturned',
  'products',
] as const;
export const reportNumbers = [
  'activityLevel',
  'consequences',
  'heightUnits',
  'patientHeight',
  'patientWeight',
  'returned',
  'surgicalApproach',
  'weightUnits',
] as const;

type ProductReport = Record<(typeof reportTexts)[number], string | null> &
  Record<(typeof reportNumbers)[number], number | null>;

interface CommonColumns extends ProductReport {
  /** A new case has an id from 1000 to 1999 until the server has accepted it. */
  id: number;
  userId: number;
  branchId: number;
  caseStatusID: number | null;
  salesRepID: number | null;
  hospitalID: number | null;
  /** The server's id of the physician, or the national provider id if the server does not know the physician yet. */
  physicianID: number | null;
  procTypeID: number | null;
  /** The surgery time in the hospital's time zone, packed as "2024||01||31||08||30". */
  procDateTime: string | null;
  /**
   * The surgery time in milliseconds, or 0. This value is wrong if the device's time zone has changed since the row was
   * written. `procDateTime` is always right.
   */
  timestamp: number;
  patient: string | null;
  dob: string | null;
  sex: string | null;
  /** The new note that will be sent with the case, or the notes that were downloaded. */
  notes: string | null;
  freight: number | null;
  errorCode: number | null;
  survey: number | null;
  /** 0: no usage, 1: usage recorded, 2: used items reordered, 3: prices sent. From 2 on, the usage is locked. */
  usageStatus: number | null;
  /** The server's time stamp for the usage. Sent with the next usage to detect changes by others. */
  usageTimestamp: string | null;
  /** 1 if the surgery revises an earlier surgery, 0 if not, and null if the question was not answered. */
  isRevisionSurgery: number | null;
  manufacturerRevisionId: number | null;
  manufacturerCaseNamedValue: string | null;
}

export interface CaseHeader extends CommonColumns {
  /** The time of the last change according to the server's clock, packed as "2024||01||31||08||30||00". */
  modifiedDate: string;
  /** "*" while the case has changes that the server has not accepted. */
  noSave: string | null;
  /** 1 if the full case must be downloaded, 2 while the case is being sent, otherwise 0. */
  updateDetail: number | null;
  /** The number of photos that the server has of the case. */
  imageCount: number;
}

export interface CaseDetail extends CommonColumns {
  ageOfPatient: number | string | null;
  /** This column and the five columns below are packed texts: see `core/packedTexts.ts`. */
  assignedInventoryItems: string | null;
  assignedKits: string | null;
  /** The chosen product systems with their quantities. */
  assignedProdSystems: string | null;
  /** The chosen product systems with the names of their categories. */
  productSystems: string | null;
  externalItems: string | null;
  usedItems: string | null;
  hasCapPrice: number | null;
  /** The PO of the case, or one PO for each company: `"9||A1","83||null"`. */
  po: string | null;
  totalPrice: number | null;
  caseCanceledCode: number | string | null;
  coverageRepId: number | null;
  hospitalName: string | null;
  physicianName: string | null;
  procedureName: string | null;
  branchName: string | null;
  primaryInvoiceId: number | null;
  physicianPreferenceId: string | null;
  /** 0 if the user cannot request single items for the case, otherwise 1. */
  isLooseItemsTempKitEnabled: number;
}

export interface FullCase extends CaseDetail {
  /** 0 if the case was stored only for a kit check, otherwise 1. Lists do not show unconfirmed cases. */
  isConfirmed: number;
  /** The time at which the row was last written, in milliseconds, according to the device's clock. */
  lastModifiedTimeStamp: string | null;
}

/** Some columns of the header row, the full row, or both. */
export type CaseColumns = { readonly [Column in keyof (CaseHeader & FullCase)]?: SqlValue };

/** The values of a row to store. Missing columns are stored as empty, and other fields are ignored. */
export type CaseValues<Row> = { readonly [Column in keyof Row]?: SqlValue } & {
  readonly id: Id;
  readonly branchId: Id;
};

/** Returns undefined if `procDateTime` is not a packed time. */
export function surgeryTimestamp(procDateTime: SqlValue): number | undefined {
  return unpackDate(typeof procDateTime === 'string' ? procDateTime : '')?.valueOf();
}

/** True if the surgery revises an earlier surgery. Null if the user has not answered this question. */
export function revisionAnswer({ isRevisionSurgery }: Pick<CaseHeader, 'isRevisionSurgery'>): boolean | null {
  if (isRevisionSurgery === 1) return true;
  return isRevisionSurgery === 0 ? false : null;
}
