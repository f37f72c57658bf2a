/** The products of the sample company: categories, their product systems, and the procedures that need them. */
import { branches } from './branches.ts';

/**
 * One line becomes many catalog items: one for each size in each product system of the category,
 * all at the same price.
 */
interface PartLine {
  /**
   * Needs to be unique only within its category. 'P' occurs in three categories, but the code of
   * the system in front keeps the catalog numbers apart.
   */
  readonly code: string;
  /**
   * Ends with a comma or reads on, because the catalog appends the size: "Tibial tray, size 2".
   */
  readonly name: string;
  /**
   * The position gives the last two digits of the catalog number: 'size 3' of the tibial tray is
   * second, so it is VPK-T02. Inserting a size renumbers the ones after it.
   */
  readonly sizes: readonly string[];
  readonly price: number;
}

export interface ProductSystem {
  readonly id: number;
  readonly name: string;
  /**
   * Begins the catalog numbers, so no two systems may share a code, even in different categories.
   */
  readonly code: string;
  readonly description: string;
}

interface Category {
  readonly id: number;
  readonly name: string;
  /**
   * Copied to each catalog item of the category.
   */
  readonly companyId: number;
  readonly systems: readonly ProductSystem[];
  /**
   * Parts belong to the category and not to a system, so all systems of a category have the same
   * parts and prices.
   */
  readonly parts: readonly PartLine[];
}

/**
 * Both sides of a size stay together: 'size 2' gives 'size 2 left' and then 'size 2 right', so
 * these become F01 and F02, and size 3 starts at F03.
 */
const sides = (sizes: readonly string[]) => sizes.flatMap((size) => [`${size} left`, `${size} right`]);

/**
 * The catalog numbers its items in this order, system by system, beginning with id 10001. The
 * three knee systems have 19 items each, so the first hip item is 10058. A new size or system
 * therefore shifts the ids of all items after it, while preference cards refer to item 10001 by
 * its id. Procedures and preference cards also contain the category ids.
 */
export const categories: readonly Category[] = [
  {
    id: 301,
    name: 'Knee',
    companyId: 9,
    systems: [
      {
        id: 401,
        name: 'Velantra Primary Knee',
        code: 'VPK',
        description: 'Cruciate retaining and stabilised',
      },
      { id: 402, name: 'Velantra Revision Knee', code: 'VRK', description: 'Stems, sleeves and augments' },
      { id: 403, name: 'Orrin Partial Knee', code: 'OPK', description: 'Medial and lateral' },
    ],
    parts: [
      {
        code: 'F',
        name: 'Femoral component, cemented,',
        sizes: sides(['size 2', 'size 3', 'size 4', 'size 5']),
        price: 2890,
      },
      { code: 'T', name: 'Tibial tray,', sizes: ['size 2', 'size 3', 'size 4', 'size 5'], price: 1745.5 },
      {
        code: 'I',
        name: 'Tibial insert, highly crosslinked,',
        sizes: ['9 mm', '11 mm', '13 mm', '15 mm'],
        price: 890,
      },
      { code: 'P', name: 'Patella button,', sizes: ['29 mm', '32 mm', '35 mm'], price: 412.75 },
    ],
  },
  {
    id: 302,
    name: 'Hip',
    companyId: 9,
    systems: [
      { id: 411, name: 'Morrowby Hip Stem', code: 'MHS', description: 'Uncemented, collared' },
      { id: 412, name: 'Talvia Acetabular Cup', code: 'TAC', description: 'Porous shells and liners' },
      { id: 413, name: 'Brisa Fracture Hip "Short Stem"', code: 'BFH', description: 'For hemiarthroplasty' },
    ],
    parts: [
      {
        code: 'S',
        name: 'Femoral stem, standard offset,',
        sizes: ['size 8', 'size 9', 'size 10', 'size 11', 'size 12'],
        price: 3120,
      },
      { code: 'H', name: 'Ceramic head, 36 mm,', sizes: ['-3.5', '+0', '+3.5', '+7'], price: 1180 },
      { code: 'C', name: 'Acetabular shell,', sizes: ['50 mm', '52 mm', '54 mm', '56 mm'], price: 1960 },
      { code: 'L', name: 'Liner, 10 degree lip,', sizes: ['50 mm', '52 mm', '54 mm', '56 mm'], price: 745 },
    ],
  },
  {
    id: 303,
    name: 'Shoulder',
    companyId: 83,
    systems: [
      { id: 421, name: 'Arcelle Reverse Shoulder', code: 'ARS', description: 'Glenosphere and humeral tray' },
      { id: 422, name: 'Arcelle Anatomic Shoulder', code: 'AAS', description: 'Stemless and short stem' },
    ],
    parts: [
      { code: 'G', name: 'Glenosphere,', sizes: ['36 mm', '39 mm', '42 mm'], price: 2210 },
      { code: 'B', name: 'Baseplate with central screw,', sizes: ['25 mm', '30 mm'], price: 1540 },
      { code: 'H', name: 'Humeral stem,', sizes: ['size 7', 'size 9', 'size 11', 'size 13'], price: 2675 },
    ],
  },
  {
    id: 304,
    name: 'Trauma and Extremities',
    companyId: 83,
    systems: [
      { id: 431, name: 'Kestrin Small Fragment', code: 'KSF', description: '2.7 and 3.5 mm' },
      { id: 432, name: 'Kestrin Distal Radius', code: 'KDR', description: 'Volar plates' },
      {
        id: 433,
        name: 'Kestrin Périarticulaire: plaques anatomiques à angle variable pour tibia distal et péroné',
        code: 'KPA',
        description: 'Variable angle plates',
      },
    ],
    parts: [
      { code: 'P', name: 'Locking plate,', sizes: sides(['4 holes', '6 holes', '8 holes']), price: 865 },
      {
        code: 'LS',
        name: 'Locking screw, 3.5 mm,',
        sizes: ['12 mm', '14 mm', '16 mm', '18 mm', '20 mm', '24 mm'],
        price: 94.25,
      },
      {
        code: 'CS',
        name: 'Cortex screw, 3.5 mm,',
        sizes: ['12 mm', '14 mm', '16 mm', '18 mm', '20 mm', '24 mm'],
        price: 38.4,
      },
    ],
  },
  {
    id: 305,
    name: 'Biologics',
    companyId: 83,
    systems: [{ id: 441, name: 'Ossavine Bone Graft', code: 'OBG', description: 'Granules and putty' }],
    parts: [
      { code: 'G', name: 'Granules, 60% porous,', sizes: ['5 cc', '10 cc', '15 cc'], price: 540 },
      { code: 'P', name: 'Putty in syringe,', sizes: ['1 cc', '5 cc'], price: 615 },
    ],
  },
];

/** One record for each category and branch, because every branch sells everything. */
export const productCategories = branches.flatMap(({ branchId }) =>
  categories.map(({ id, name, systems }, index) => ({
    id,
    name,
    branchId,
    productSystemIDs: systems.map((system) => system.id),
    sequence: index + 1,
  })),
);

/**
 * Each system is stored with its category, so a lookup by id also leads to the parts and the
 * company. The map keeps the order of `categories`, and a repeated id would silently replace the
 * earlier system.
 */
export const systemsById = new Map(
  categories.flatMap((category) =>
    category.systems.map((system) => [system.id, { ...system, category }] as const),
  ),
);

/**
 * Repeats all twelve systems for each branch and leaves out the code and the category. It is
 * computed while the module loads, so it has to stay below `systemsById`.
 */
export const productSystems = branches.flatMap(({ branchId }) =>
  [...systemsById.values()].map(({ id, name, description }) => ({ id, name, description, branchId })),
);

export interface Procedure {
  readonly id: number;
  readonly name: string;
  /**
   * An empty list would remove the procedure from `procedureRecords`.
   */
  readonly categoryIds: readonly number[];
  /**
   * Inactive procedures still get records, but `salesRepRecords` leaves them out of the lists of
   * the representatives.
   */
  readonly active: 0 | 1;
  /**
   * A text, unlike `active`, and passed on unchanged.
   */
  readonly kitCheck: '0' | '1';
}

/**
 * Preference cards refer to 501 and 503, so these ids have to stay.
 */
export const procedures: readonly Procedure[] = [
  { id: 501, name: 'Total Knee Replacement', categoryIds: [301], active: 1, kitCheck: '1' },
  { id: 502, name: 'Revision Total Knee Replacement', categoryIds: [301, 305], active: 1, kitCheck: '1' },
  { id: 503, name: 'Total Hip Replacement', categoryIds: [302], active: 1, kitCheck: '1' },
  {
    id: 504,
    name: 'Hemiarthroplasty after Fracture of the Femoral Neck',
    categoryIds: [302, 304],
    active: 1,
    kitCheck: '1',
  },
  { id: 505, name: 'Reverse Shoulder Replacement', categoryIds: [303], active: 1, kitCheck: '1' },
  { id: 506, name: 'Distal Radius Fixation', categoryIds: [304], active: 1, kitCheck: '0' },
  { id: 507, name: 'Ankle Replacement (discontinued)', categoryIds: [304], active: 0, kitCheck: '0' },
];

/**
 * A record holds one category, despite the plural in `productSystemCategoryIDs`. Procedure 502
 * therefore appears twice in each branch, with 301 and with 305, and the seven procedures make
 * nine records for each branch. Neither `id` nor `id` with `branchId` is a unique key.
 */
export const procedureRecords = branches.flatMap(({ branchId }) =>
  procedures.flatMap(({ id, name, categoryIds, active, kitCheck }) =>
    categoryIds.map((categoryId) => ({
      active,
      id,
      name,
      productSystemCategoryIDs: categoryId,
      branchId,
      salesRepId: 0,
      isMobileAvailabilityCheckAllowed: kitCheck,
    })),
  ),
);

/**
 * `createHospitals` gives this currency to all hospitals except the third.
 */
export const currencyCode = 'USD';
