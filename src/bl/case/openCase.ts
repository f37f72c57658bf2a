/**
 * The open case, on which the user works. The object is created when a case is opened or begun, and dropped when the
 * case is closed, so no value of one case can get into the next. All pages of a case read this object and change it
 * through `changeCase`.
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

/** The value of a field for which nothing is chosen. */
export const noChoice: Named = { id: '', name: '' };

export interface ChosenProductSystem extends Named {
  readonly categoryId: Id;
  readonly categoryName: string;
  readonly quantity: number;
}

/** The values that the user can enter, and that a save stores. */
export interface CaseRecord {
  readonly caseStatusID: number;
  /** The id of the reason why the case was cancelled. Empty for other cases. */
  readonly caseCanceledCode: Id;
  readonly survey: number;
  /** The day as "2024-01-31", and the time as "08:30". Empty if not chosen. */
  readonly surgeryDate: string;
  readonly surgeryTime: string;
  readonly salesRep: Named;
  readonly coverageRep: Named;
  readonly hospital: Named;
  /** A physician from the public registry has the registry's number as id, until the server has assigned an id. */
  readonly physician: Named;
  readonly procedure: Named;
  readonly productSystems: readonly ChosenProductSystem[];
  readonly requestedItems: readonly RequestedItem[];
  /** The preference card that was chosen for the case, if any. */
  readonly preference: Named;
  /** Says whether the next save also creates a preference card from the case, and for which hospitals. */
  readonly createPreference: 'No' | 'Single' | 'All';
  readonly newPreferenceName: string;
  /** The patient's identifier, age and gender. */
  readonly caseIdentifier: {
    readonly id: string;
    readonly age: string;
    readonly genderKey: 'M' | 'F' | 'U';
  };
  /** True if the surgery revises an earlier implant. Null if the user has not answered this question. */
  readonly isRevisionSurgery: boolean | null;
  readonly manufRevised: { readonly id: Id | null; readonly name: string };
  readonly manufacturerCaseId: string;
  /** The PO of the case, or the POs of all companies in one text. See `core/companyPOs.ts`. */
  readonly po: string;
  /** The note that the next save adds to the case. Earlier notes are in the table `caseNotes`. */
  readonly notes: string;
  readonly freight: number;
  readonly totalPrice: number;
  readonly loanerBankRequest: Partial<LoanerBankRequest> | undefined;
  readonly shippingInstructions: ShippingInstructions | undefined;
}

/**
 * Says whether the user or a preference card has chosen the product systems and items of a case. The rules in
 * `preferenceCards.ts` depend on this.
 */
export interface NeedsOrigin {
  /** False if the systems and items come from the usual preference card, or if no system or item was chosen yet. */
  readonly isByHand: boolean;
  /** The text that a preference card has added to the notes. */
  readonly cardNote: string;
  /** The fields that have already had a value, even if another choice has cleared them since. */
  readonly former: readonly ('physician' | 'procedure')[];
}

/** The systems and items that the case already has count as chosen by the user. */
export const needsOriginOf = ({ productSystems, requestedItems }: CaseRecord): NeedsOrigin => ({
  isByHand: productSystems.length + requestedItems.length > 0,
  cardNote: '',
  former: [],
});

/** Groups of pages on which a case can have unsaved changes. */
export type ViewGroup =
  'patientInfo' | 'prodSys' | 'usages' | 'deletedUsages' | 'updatePrices' | 'preferenceScr';

export interface OpenCase {
  readonly userId: Id;
  /** 0 if a new case was never stored. A local id, from 1000 to 1999, until the server has accepted the case. */
  id: number;
  record: CaseRecord;
  /** The record when the case was opened or last stored. It is restored if the user leaves the case without saving. */
  original: CaseRecord;
  branch: Named;
  /** The settings of the case's branch. */
  settings: CustomerSettings;
  /** The currency of the hospital. */
  currency: Currency | undefined;
  /** The categories of product systems that the case's branch offers for the procedure. */
  productSystemCategoryIds: readonly number[];
  /** True if the procedure allows a kit check. */
  isMobileAvailabilityCheckAllowed: boolean;
  /** As in `USER_PERMISSION`. Despite the name, each permission locks a field for the user. */
  readonly permissions: ReadonlySet<number>;
  needsOrigin: NeedsOrigin;
  /** The page to which the user returns from the case. */
  openedFrom: 'list' | 'calendar';

  // The following values come from the server and the tables, not from the user.

  /** The state of the usage, as in `USAGE_STATUS`. From 2 on, the usage and its prices are locked. */
  usageStatus: number;
  isLooseItemsTempKitEnabled: boolean;
  /** The stored product systems with the server's descriptions, which the next upload must contain again. */
  assignedProdSystems: string;
  /** False if the server has a new case only for a kit check. No case list shows such a case. */
  isConfirmed: boolean;

  /** True if the case has changes that the server has not accepted. */
  isUnsaved: boolean;
  /** The value of `isUnsaved` when `original` was set. */
  wasUnsaved: boolean;
  /** True if the usage was copied when `original` was set. Leaving the case without saving restores this copy. */
  hasUsageCopy: boolean;
  /** The names of the people who have signed for unsaved usage. */
  readonly signedUnsaved: Map<Signer, string>;
  readonly unsavedGroups: Set<ViewGroup>;
  /** True if the usage or its prices have changed since the last save. The next save sends them. */
  updateUsages: boolean;
  /** The user's choices for the next used units, such as an address. Created when the usage is first opened. */
  usageChoices?: UsageChoices;
  /** The server's data on the RFID tags of the used units, if these tags have prevented the last save. */
  refusedTags?: readonly Tag[] | undefined;
}

/** True if the user has not posted the case. The pages then show no case number, and the user cannot record usage. */
export const isNewCase = ({ id, isConfirmed }: Pick<OpenCase, 'id' | 'isConfirmed'>): boolean =>
  id === 0 || !isConfirmed;

let open: OpenCase | undefined;

export const currentCase = {
  get: (): OpenCase | undefined => open,

  set(openCase: OpenCase): void {
    open = openCase;
    caseInUse.set(openCase);
    void onScreen.caseChanged.raise();
  },

  close(): void {
    open = undefined;
    caseInUse.set(undefined);
  },
};

/**
 * In a case that was never stored, only changed values count: if the user has typed a note and deleted it again, for
 * example, nothing is unsaved.
 */
export function hasUnsavedEntries(openCase: OpenCase): boolean {
  const { id, record, original, unsavedGroups, updateUsages, isConfirmed } = openCase;
  if (id === 0) return JSON.stringify(record) !== JSON.stringify(original);
  return record !== original || unsavedGroups.size > 0 || updateUsages || !isConfirmed;
}

/** The values that depend on the hospital and the procedure of the open case. */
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

/** Also marks the case as unsaved, and draws the current page again. */
export function changeCase(
  openCase: OpenCase,
  values: Partial<CaseRecord>,
  ...groups: readonly ViewGroup[]
): void {
  openCase.record = { ...openCase.record, ...values };
  markCaseAsNotSaved(openCase, ...groups);
}

/**
 * Call this function before a request. The returned function returns false if the answer is no longer useful, because
 * the user has opened another case, or changed the hospital, physician or procedure.
 */
export function sameChoices(openCase: OpenCase): () => boolean {
  const choices = ({ record, branch }: OpenCase) =>
    [record.hospital, record.physician, record.procedure, branch].map(({ id }) => id).join('|');
  const asked = choices(openCase);
  return () => currentCase.get() === openCase && choices(openCase) === asked;
}

/** Changes values that come from the server or the tables, such as a new id. This does not count as a user's change. */
export function correctRecord(openCase: OpenCase, correct: (record: CaseRecord) => CaseRecord): void {
  const isUnchanged = openCase.record === openCase.original;
  openCase.original = correct(openCase.original);
  openCase.record = isUnchanged ? openCase.original : correct(openCase.record);
  void onScreen.caseChanged.raise();
}
