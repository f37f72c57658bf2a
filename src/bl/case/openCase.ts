/**
 * The case that the user works on. It is made when a case is opened or begun, and dropped when it is closed, so that
 * nothing of one case can reach the next. All pages of a case read and change it, and whatever works on a case is given
 * it. `currentCase` holds the one that is open now. Every entry goes through `changeCase`.
 */
import type { Id } from '../../core/id.ts';
import { caseInUse } from '../../database/case/caseInUse.ts';
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import type { Signer } from '../../database/case/caseSignatures.ts';
import type { LoanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import { onScreen } from '../onScreen.ts';
import type { Currency } from '../pricing/currencies.ts';
import type { CustomerSettings } from '../settings/customerSettings.ts';
import type { UsageChoices } from '../usage/usageChoices.ts';
import type { Tag } from './rfidCheck.ts';

export interface Named {
  readonly id: Id;
  readonly name: string;
}

/** Stands where nobody and nothing is chosen. */
export const noChoice: Named = { id: '', name: '' };

/** A product system that the case needs. */
export interface ChosenProductSystem extends Named {
  readonly categoryId: Id;
  readonly categoryName: string;
  readonly quantity: number;
}

/** What the user enters, and what a save stores. Pages change it through `changeCase`. */
export interface CaseRecord {
  readonly caseStatusID: number;
  /** Why the case was cancelled; empty otherwise. */
  readonly caseCanceledCode: Id;
  readonly survey: number;
  /** "YYYY-MM-DD" and "HH:mm"; empty while not chosen. */
  readonly surgeryDate: string;
  readonly surgeryTime: string;
  readonly salesRep: Named;
  readonly coverageRep: Named;
  readonly hospital: Named;
  /** One from the public registry has his number there as id until the server knows him. */
  readonly physician: Named;
  readonly procedure: Named;
  readonly productSystems: readonly ChosenProductSystem[];
  readonly requestedItems: readonly RequestedItem[];
  /** The physician's preference card, with id "" when none is chosen. */
  readonly preference: Named;
  /** Whether the save also makes such a card, and for which hospitals. */
  readonly createPreference: 'No' | 'Single' | 'All';
  readonly newPreferenceName: string;
  /** How the patient is identified. */
  readonly caseIdentifier: {
    readonly id: string;
    readonly age: string;
    readonly genderKey: 'M' | 'F' | 'U';
  };
  /** Null while nobody has answered. */
  readonly isRevisionSurgery: boolean | null;
  readonly manufRevised: { readonly id: Id | null; readonly name: string };
  readonly manufacturerCaseId: string;
  /** One PO, or one for each company, packed as the tables hold them. */
  readonly po: string;
  /** The note that the next save adds. Earlier notes are read from their table. */
  readonly notes: string;
  readonly freight: number;
  readonly totalPrice: number;
  /** None while the case asks no loaner bank for anything. */
  readonly loanerBankRequest: Partial<LoanerBankRequest> | undefined;
  readonly shippingInstructions: ShippingInstructions | undefined;
}

/** Where what a case asks for comes from, by which another choice keeps or exchanges it: see `preferenceCards.ts`. */
export interface NeedsOrigin {
  /** Otherwise the case has it from the usual card, or asks for nothing yet. */
  readonly isByHand: boolean;
  /** What a card has written into the notes. */
  readonly cardNote: string;
  /** Who has stood in the case before. Another branch or representative may have emptied his place. */
  readonly former: readonly ('physician' | 'procedure')[];
}

/** For a case that begins with what is in its record. */
export const needsOriginOf = ({ productSystems, requestedItems }: CaseRecord): NeedsOrigin => ({
  isByHand: productSystems.length + requestedItems.length > 0,
  cardNote: '',
  former: [],
});

/** Parts of a case whose pages show that they have unsaved changes. */
export type ViewGroup =
  'patientInfo' | 'prodSys' | 'usages' | 'deletedUsages' | 'updatePrices' | 'preferenceScr';

export interface OpenCase {
  readonly userId: Id;
  /** 0 while a new case has not been stored; from 1000 to 1999 until the server has accepted it. */
  id: number;
  record: CaseRecord;
  /** As the record was when the case was opened, or stored on its page: what going back without saving returns to. */
  original: CaseRecord;
  branch: Named;
  /** Those of its branch. */
  settings: CustomerSettings;
  /** Of its hospital. */
  currency: Currency | undefined;
  /** Those of its procedure in its branch, by which product systems are offered. */
  productSystemCategoryIds: readonly number[];
  /** Its procedure lets the user ask whether the kits are free. */
  isMobileAvailabilityCheckAllowed: boolean;
  /** Those of the user, by the numbers of `USER_PERMISSION`: each locks a field. */
  readonly permissions: ReadonlySet<number>;
  needsOrigin: NeedsOrigin;
  /** Where the user comes from, and returns to. */
  openedFrom: 'list' | 'calendar';

  // What the server and the tables know of it, and no page enters

  /** 0 no usage, 1 entered, 2 reordered, 3 prices sent; from 2 on usage and prices are locked. */
  usageStatus: number;
  isLooseItemsTempKitEnabled: boolean;
  /** The stored selection with its descriptions, which the server wants back. */
  assignedProdSystems: string;
  /** False while a new case is with the server only to ask whether its kits are free. No list shows it then. */
  isConfirmed: boolean;

  /** It has changes that the server has not accepted. */
  isUnsaved: boolean;
  /** Whether it had them when `original` was taken. */
  wasUnsaved: boolean;
  /** Whether its usage was copied together with `original`. */
  hasUsageCopy: boolean;
  /** Whoever has signed for usage that is not saved, by name. */
  readonly signedUnsaved: Map<Signer, string>;
  /** The parts with such changes. */
  readonly unsavedGroups: Set<ViewGroup>;
  /** Its usage or prices changed since the last save, which then sends them. */
  updateUsages: boolean;
  /** Made when its usage is first opened. */
  usageChoices?: UsageChoices;
  /** What the server knows of its tags, after a save that failed for them. */
  refusedTags?: readonly Tag[] | undefined;
}

/** Until its user has posted it, a case has no number to show, and nothing can be recorded for it. */
export const isNewCase = ({ id, isConfirmed }: Pick<OpenCase, 'id' | 'isConfirmed'>): boolean =>
  id === 0 || !isConfirmed;

let open: OpenCase | undefined;

export const currentCase = {
  get: (): OpenCase | undefined => open,

  /** Takes the place of the one before. */
  set(openCase: OpenCase): void {
    open = openCase;
    caseInUse.set(openCase);
    void onScreen.caseChanged.raise();
  },

  /** At home, when the user leaves the case, and whenever nobody is signed in any more. */
  close(): void {
    open = undefined;
    caseInUse.set(undefined);
  },
};

/** Since the case was opened, or stored. A new case is marked for what it began with, too. */
export function hasUnsavedEntries(openCase: OpenCase): boolean {
  const { id, record, original, unsavedGroups, updateUsages, isConfirmed } = openCase;
  if (id === 0) return JSON.stringify(record) !== JSON.stringify(original);
  return record !== original || unsavedGroups.size > 0 || updateUsages || !isConfirmed;
}

/** What the open case knows of its hospital and its procedure, beside their names. */
export type Surroundings = Pick<
  OpenCase,
  'branch' | 'settings' | 'currency' | 'productSystemCategoryIds' | 'isMobileAvailabilityCheckAllowed'
>;

export const surroundingsOf = ({
  branch,
  settings,
  currency,
  productSystemCategoryIds,
  isMobileAvailabilityCheckAllowed,
}: Surroundings): Surroundings => ({
  branch,
  settings,
  currency,
  productSystemCategoryIds,
  isMobileAvailabilityCheckAllowed,
});

/** Without a group only the case number itself is marked. */
export function markCaseAsNotSaved(openCase: OpenCase, ...groups: readonly ViewGroup[]): void {
  openCase.isUnsaved = true;
  for (const group of groups) openCase.unsavedGroups.add(group);
  void onScreen.caseChanged.raise();
}

export function markCaseAsSaved(openCase: OpenCase): void {
  openCase.isUnsaved = false;
  openCase.unsavedGroups.clear();
  void onScreen.caseChanged.raise();
}

/** The way in which every page enters something. The page that is shown then draws itself. */
export function changeCase(
  openCase: OpenCase,
  values: Partial<CaseRecord>,
  ...groups: readonly ViewGroup[]
): void {
  openCase.record = { ...openCase.record, ...values };
  markCaseAsNotSaved(openCase, ...groups);
}

/**
 * For an answer that comes late: whether it still belongs to the open case, with the hospital, the physician, the
 * procedure and the branch for which it was asked.
 */
export function sameChoices(openCase: OpenCase): () => boolean {
  const choices = ({ record, branch }: OpenCase) =>
    [record.hospital, record.physician, record.procedure, branch].map(({ id }) => id).join('|');
  const asked = choices(openCase);
  return () => currentCase.get() === openCase && choices(openCase) === asked;
}

/** What the server or the tables say of a stored case: no change of its user's. */
export function correctRecord(openCase: OpenCase, correct: (record: CaseRecord) => CaseRecord): void {
  const isUnchanged = openCase.record === openCase.original;
  openCase.original = correct(openCase.original);
  openCase.record = isUnchanged ? openCase.original : correct(openCase.record);
  void onScreen.caseChanged.raise();
}
