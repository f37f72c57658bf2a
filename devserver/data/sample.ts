/** The whole state of the sample company. It lives in memory: a reset, or a new start, brings the beginning back. */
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

/** One count of a warehouse, sent in several requests. */
export interface CountBatch {
  readonly warehouseId: number;
  readonly createdDate: string;
  notes: string;
  readonly lines: string[];
  /** By side, "salesRep" or "account". PNG. */
  readonly signatures: Record<string, Buffer>;
}

export interface Sample {
  readonly users: User[];
  /**
   * The customers that the app may name, and whether they sign in through the sign-on page. Hospitals may owe a PO to
   * each of a customer's companies.
   */
  readonly customers: Map<string, { SSOEnabled: boolean; hasCompanyPOs?: boolean }>;
  readonly passwordsSet: string;
  readonly branchSettings: Record<string, unknown>[];
  readonly defaultManufacturer: Record<string, unknown>;
  readonly hospitals: readonly Hospital[];
  readonly physicians: Physician[];
  readonly preferenceCards: PreferenceCard[];
  readonly catalog: readonly CatalogItem[];
  /** By catalog number in capitals. */
  readonly itemsByNumber: ReadonlyMap<string, CatalogItem>;
  readonly gtins: readonly GtinEntry[];
  readonly cases: Map<number, SurgicalCase>;
  readonly countBatches: Map<number, CountBatch>;
  /** The unique ids of all counted units, whatever their batch: what is sent again is counted once. */
  readonly countedUnits: Set<string>;
  /** By the field of `getDownloadCountsV4`: what is added to the count, so that a list looks outdated. */
  readonly countErrors: Map<string, number>;
  /** Ids for whatever is new: one running number, so that no two things ever share one. */
  nextId(): number;
  /** Milliseconds on the sample's own clock, which started at the day that it was made for. */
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

/** Stamps tell seconds apart, so a second change within one of them still gets a later stamp. */
export function markAsChanged(surgicalCase: SurgicalCase, sample: Sample): void {
  surgicalCase.modified = Math.max(sample.now(), surgicalCase.modified + 1000);
}
