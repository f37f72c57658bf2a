/** All data of the sample company. They are kept in memory, so a reset or a restart restores the original data. */
import { createBranchSettings, createDefaultManufacturer } from './branches.ts';
import { largeCasePlans, smallCasePlans } from './casePlans.ts';
import { createCases } from './cases.ts';
import { type CatalogItem, createCatalog, createGtins, type GtinEntry } from './catalog.ts';
import { addDays } from './dateTexts.ts';
import {
  createPhysicians,
  createPreferenceCards,
  type Physician,
  type PreferenceCard,
} from './physicians.ts';
import { createHospitals, type Hospital } from './places.ts';
import type { SurgicalCase } from './surgicalCase.ts';
import { createMoreSalesReps, createUsers, isSalesRep, type User } from './users.ts';

export type SampleSize = 'small' | 'large';

const sizes = {
  small: { catalog: 500, hospitals: 9, physicians: 15, moreReps: 0 },
  large: { catalog: 100_000, hospitals: 240, physicians: 600, moreReps: 20 },
};
const largeCaseCount = 5000;

/** A count of a warehouse, which the app sends in several requests. */
export interface CountBatch {
  readonly warehouseId: number;
  readonly createdDate: string;
  notes: string;
  readonly lines: string[];
  /** The PNG pictures of the signatures, by "salesRep" or "account". */
  readonly signatures: Record<string, Buffer>;
}

export interface Sample {
  readonly users: User[];
  /**
   * The customers that the app can select, and whether their users sign in on the sign-on page. `hasCompanyPOs` is true
   * if a hospital gives a PO to each company.
   */
  readonly customers: Map<string, { SSOEnabled: boolean; hasCompanyPOs?: boolean }>;
  readonly passwordsSet: string;
  readonly branchSettings: Record<string, unknown>[];
  readonly defaultManufacturer: Record<string, unknown>;
  readonly hospitals: readonly Hospital[];
  readonly physicians: Physician[];
  readonly preferenceCards: PreferenceCard[];
  readonly catalog: readonly CatalogItem[];
  /** The catalog items by their numbers in capital letters. */
  readonly itemsByNumber: ReadonlyMap<string, CatalogItem>;
  readonly gtins: readonly GtinEntry[];
  readonly cases: Map<number, SurgicalCase>;
  readonly countBatches: Map<number, CountBatch>;
  /** The unique ids of all counted units, so that a unit that is sent again is not counted twice. */
  readonly countedUnits: Set<string>;
  /** Errors that are added to the counts in `getDownloadCountsV4`, by field, so that a list seems to be out of date. */
  readonly countErrors: Map<string, number>;
  /** Returns a new id. No two things have the same id, even if they are of different kinds. */
  nextId(): number;
  /** The time, in milliseconds, by the sample's own clock. The clock started on the day given to `createSample`. */
  now(): number;
}

export function createSample(size: SampleSize, today: Date = new Date()): Sample {
  const counts = sizes[size];
  const clockAhead = today.getTime() - Date.now();
  let lastId = 900_000;
  const catalog = createCatalog(counts.catalog);
  const physicians = createPhysicians(counts.physicians);
  const hospitals = createHospitals(counts.hospitals);
  const users = [...createUsers(), ...createMoreSalesReps(counts.moreReps)];
  const plans =
    size === 'small' ? smallCasePlans() : largeCasePlans(largeCaseCount, users.filter(isSalesRep));
  return {
    users,
    customers: new Map([
      ['north', { SSOEnabled: false }],
      ['summit', { SSOEnabled: true }],
      ['harbor', { SSOEnabled: false, hasCompanyPOs: true }],
    ]),
    passwordsSet: addDays(today, -30).toISOString(),
    branchSettings: createBranchSettings(),
    defaultManufacturer: createDefaultManufacturer(),
    hospitals,
    physicians,
    preferenceCards: createPreferenceCards(physicians),
    catalog,
    itemsByNumber: new Map(catalog.map((item) => [item.catNum.toUpperCase(), item])),
    gtins: createGtins(catalog),
    cases: createCases(plans, { today, users, hospitals, physicians, catalog }),
    countBatches: new Map(),
    countedUnits: new Set(),
    countErrors: new Map(),
    nextId() {
      lastId += 1;
      return lastId;
    },
    now: () => Date.now() + clockAhead,
  };
}

/** Sets the time of the last change. Adds at least a second, because the app receives this time without fractions. */
export function markAsChanged(surgicalCase: SurgicalCase, sample: Sample): void {
  surgicalCase.modified = Math.max(sample.now(), surgicalCase.modified + 1000);
}
