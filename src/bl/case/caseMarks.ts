/**
 * Whether the open case has changes that the server has not accepted, and how its pages show that: a red title and
 * a "*" after the case number. Pages ask `caseMark` when they draw themselves.
 */
import { shared } from '../../core/sharedState.ts';
import { onScreen } from '../onScreen.ts';

/** Pages whose titles turn red with a group, and whether a "*" comes with it. */
const viewGroups = {
  patientInfo: { pages: ['caseDetailList_patientInformation'], star: true },
  prodSys: {
    pages: [
      'caseDetailList_productsSystemsCategory',
      'caseDetailList_productsSystemsCategory_products',
      'case_requested_inventory_items',
    ],
    star: true,
  },
  usages: {
    pages: ['caseDetailList_usage', 'caseDetailList_usage_addItems', 'caseDetailList_usage_locations'],
    star: true,
  },
  deletedUsages: { pages: ['caseDetailList_usage_list', 'caseDetailList_usage'], star: true },
  updatePrices: { pages: ['caseDetailList_PriceUpdate'], star: false },
  preferenceScr: { pages: ['caseDetailList_productsSystemsCategory'], star: false },
} as const;

export type ViewGroup = keyof typeof viewGroups;

/** Changed usage shows on these pages too, without a "*". */
const usageTitles = [
  'caseDetailList',
  'caseDetailList_usage',
  'caseDetailList_usage_list',
  'caseDetailList_usage_addItems',
  'caseDetailList_usage_addItems_catalog',
  'caseDetailList_usage_location',
  'caseDetailList_usage_inventory_locations',
  'caseDetailList_selection_type',
  'caseDetailList_usage_catalog',
];

const redTitles = new Set<string>();
const stars = new Set<string>();

export interface CaseMark {
  readonly redTitle: boolean;
  readonly star: boolean;
}

export function caseMark(page: string): CaseMark {
  return { redTitle: redTitles.has(page), star: stars.has(page) };
}

const asList = (groups: ViewGroup | readonly ViewGroup[]) => (typeof groups === 'string' ? [groups] : groups);

/** Without a group only the case number itself is marked. */
export function markCaseAsNotSaved(groups: ViewGroup | readonly ViewGroup[] = []): void {
  shared.noSaveG = true;
  for (const group of asList(groups)) {
    const { pages, star } = viewGroups[group];
    for (const page of pages) {
      redTitles.add(page);
      if (star) stars.add(page);
    }
    if (group === 'usages') for (const page of usageTitles) redTitles.add(page);
  }
  onScreen.showCaseMarks();
}

/** No title stays red; a "*" goes only with its group, whose changes were saved. */
export function markCaseAsSaved(groups: ViewGroup | readonly ViewGroup[] = []): void {
  shared.noSaveG = false;
  redTitles.clear();
  for (const group of asList(groups)) {
    const { pages, star } = viewGroups[group];
    if (star) for (const page of pages) stars.delete(page);
  }
  onScreen.showCaseMarks();
}
