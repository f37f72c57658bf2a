/**
 * What the device keeps of a case. The list row in `caseHeaders` and the full row in `caseDetailFull` have many
 * columns in common; screens and uploads get both as one `CaseDetail`.
 */
import { unpackDate } from '../../core/dates.ts';
import type { Id } from '../../core/id.ts';
import type { SqlValue } from '../commands.ts';

/** The server's report on experience with the products, which the app only keeps. */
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
  /** From 1000 to 1999 until the server has accepted a case made on the device. */
  id: number;
  userId: number;
  branchId: number;
  caseStatusID: number | null;
  salesRepID: number | null;
  hospitalID: number | null;
  /** The national provider id while the server does not know the physician yet. */
  physicianID: number | null;
  procTypeID: number | null;
  /** Surgery time on the hospital's clock, packed. The day of the surgery is the one that stands here. */
  procDateTime: string | null;
  /** The same in milliseconds, 0 when the case has none; another moment for a device that has changed its time zone. */
  timestamp: number;
  patient: string | null;
  dob: string | null;
  sex: string | null;
  /** A note that the next upload sends, or the notes as they were downloaded. */
  notes: string | null;
  freight: number | null;
  errorCode: number | null;
  survey: number | null;
  /** 0 no usage, 1 entered, 2 reordered, 3 prices sent; from 2 on usage and prices are locked. */
  usageStatus: number | null;
  /** The server's mark of the usage it holds, sent back with the next upload of usage. */
  usageTimestamp: string | null;
  /** Nothing when not stated. */
  isRevisionSurgery: number | null;
  manufacturerRevisionId: number | null;
  manufacturerCaseNamedValue: string | null;
}

export interface CaseHeader extends CommonColumns {
  /** When the case last changed, on the server's clock, packed. */
  modifiedDate: string;
  /** "*" while the server has not accepted a change made on the device. */
  noSave: string | null;
  /** 1 while the full case is to be downloaded. */
  updateDetail: number | null;
  /** Photos that the server holds. */
  imageCount: number;
}

/** Header and full row as one record. */
export interface CaseDetail extends CommonColumns {
  ageOfPatient: number | string | null;
  /** Packed, as are kits and product systems. */
  assignedInventoryItems: string | null;
  assignedKits: string | null;
  /** Chosen product systems with their quantities. */
  assignedProdSystems: string | null;
  /** The same by category. */
  productSystems: string | null;
  externalItems: string | null;
  usedItems: string | null;
  hasCapPrice: number | null;
  /** One PO, or one for each company: `"9||A1","83||null"`. */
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
  /** 0: the case takes no loose items. */
  isLooseItemsTempKitEnabled: number;
}

export interface FullCase extends CaseDetail {
  /** 0 for a case stored only to ask whether its kits are free, which the lists leave out. */
  isConfirmed: number;
  /** When the row was last written, on the device's clock, in milliseconds. */
  lastModifiedTimeStamp: string | null;
}

/** Some columns of a case, from either of its rows. */
export type CaseColumns = { readonly [Column in keyof (CaseHeader & FullCase)]?: SqlValue };

/** A record to be stored: columns that it lacks are stored empty. Fields that are no columns are passed over. */
export type CaseValues<Row> = { readonly [Column in keyof Row]?: SqlValue } & {
  readonly id: Id;
  readonly branchId: Id;
};

/** The `timestamp` that goes with a surgery time; nothing when the text is none. */
export function surgeryTimestamp(procDateTime: SqlValue): number | undefined {
  return unpackDate(typeof procDateTime === 'string' ? procDateTime : '')?.valueOf();
}

/** Whether the surgery revises an earlier one; null while nobody has answered. */
export function revisionAnswer({ isRevisionSurgery }: Pick<CaseHeader, 'isRevisionSurgery'>): boolean | null {
  if (isRevisionSurgery === 1) return true;
  return isRevisionSurgery === 0 ? false : null;
}
