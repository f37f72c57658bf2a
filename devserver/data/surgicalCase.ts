/** The data that the company has about a case. */
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';
import type { CatalogItem } from './catalog.ts';

export interface KitItem {
  readonly id: number;
  readonly item: CatalogItem;
  readonly lotCode: string;
  /** A text with decimal digits. Empty if the item has no tag. */
  readonly rfid: string;
}

export interface Kit {
  readonly id: number;
  readonly name: string;
  /** The id of a warehouse. */
  readonly locationId: number;
  readonly statusId: number;
  /** 7 if the items of the kit are not offered for the usage of the case. */
  readonly assignmentStatusId: number;
  readonly items: readonly KitItem[];
}

interface RequestedSystem {
  readonly productSystemId: number;
  readonly categoryId: number;
  readonly quantity: number;
}

export interface RequestedItem {
  readonly item: CatalogItem;
  readonly quantity: number;
}

export interface Note {
  readonly id: number;
  readonly text: string;
  readonly author: string;
  readonly writtenAt: number;
}

/** 1: from an assigned kit. 2: from the catalog. 3: from a stock location. */
export type UsageType = 1 | 2 | 3;

export interface UsageLine {
  readonly id: number;
  readonly catalog: string;
  readonly lotCode: string;
  readonly description: string;
  /** 0 if the unit is not from a kit. */
  readonly kitItemId: number;
  readonly quantity: number;
  readonly shipTo: number;
  readonly replenishTo: number;
  readonly listPrice: number;
  price: number;
  priceException: number;
  contractName: string;
  readonly notes: string;
  readonly replenishmentMethod: number;
  readonly rfid: string;
  readonly type: UsageType;
  readonly companyId: number;
  readonly currencyCode: string;
  /** The type of the cap that sets the price. 0 means no cap. */
  readonly capTypeId: number;
}

export interface Shipment {
  readonly shipmentId: number;
  readonly shipmentCarrierId: number;
  readonly shipmentStatus: string;
  readonly kitsShipped: readonly string[];
  readonly trackingURL: string;
  readonly trackingNumber: string;
  readonly countryCode: string;
}

export interface ShippingInstructions {
  readonly shipToAddressId: number;
  readonly attention: string;
  readonly arriveByDate: string;
  readonly shippingMethodId: number;
}

export interface LoanerBankRequest extends ShippingInstructions {
  readonly id: number;
  readonly productSystemIds: readonly number[];
}

export interface Signature {
  readonly name: string;
  /** PNG. */
  readonly picture: Buffer;
}

export interface Photo {
  readonly id: number;
  readonly comments: string;
  readonly category: number;
  /** JPEG. */
  readonly picture: Buffer;
}

export interface SurgicalCase {
  readonly id: number;
  /** The time of the last change in milliseconds. */
  modified: number;
  /** True if the case is missing in all lists, as if it had been deleted. */
  isHidden: boolean;
  /** False if the case was only sent for a kit check, and not posted. */
  isConfirmed: boolean;
  branchId: number;
  statusId: number;
  cancelTypeId: number;
  salesRepId: number;
  /** 0 if nobody covers the case. */
  coverageRepId: number;
  hospitalId: number;
  physicianId: number;
  procedureId: number;
  /** The time as "YYYY||MM||DD||HH||mm", by the hospital's clock. */
  surgeryTime: string;
  patient: string;
  birthDate: string;
  age: number;
  sex: string;
  revisionSurgery: 0 | 1 | null;
  revisionChoiceId: number;
  caseReference: string;
  freight: number;
  preferenceCardId: string;
  invoiceId: number;
  /** 0: no usage. 1: entered. 2: reordered. 3: prices locked. */
  usageStatus: number;
  usageTimestamp: string;
  /** Identifies the latest batch of usage. `start` is the number of lines before this batch. */
  lastUsageBatch: { readonly key: string; readonly start: number };
  /** The PO of the case, if the customer does not have a PO for each company. */
  purchaseOrder: string;
  /** The POs by company. Empty texts for missing POs. */
  companyOrders: Map<number, string>;
  systems: RequestedSystem[];
  requestedItems: RequestedItem[];
  kits: Kit[];
  notes: Note[];
  usage: UsageLine[];
  shipments: Shipment[];
  shippingInstructions: ShippingInstructions | undefined;
  loanerBankRequest: LoanerBankRequest | undefined;
  salesRepSignature: Signature | undefined;
  accountSignature: Signature | undefined;
  photos: Photo[];
}

/** Creates the company's record for a case that the app sends for the first time. */
export function createEmptyCase(id: number, modified: number): SurgicalCase {
  return {
    id,
    modified,
    isHidden: false,
    isConfirmed: true,
    branchId: 0,
    statusId: CASE_STATUS_CODE.NEW,
    cancelTypeId: 0,
    salesRepId: 0,
    coverageRepId: 0,
    hospitalId: 0,
    physicianId: 0,
    procedureId: 0,
    surgeryTime: '',
    patient: '',
    birthDate: '',
    age: 0,
    sex: '',
    revisionSurgery: null,
    revisionChoiceId: 0,
    caseReference: '',
    freight: 0,
    preferenceCardId: '',
    invoiceId: 0,
    usageStatus: 0,
    usageTimestamp: '',
    lastUsageBatch: { key: '', start: 0 },
    purchaseOrder: '',
    companyOrders: new Map(),
    systems: [],
    requestedItems: [],
    kits: [],
    notes: [],
    usage: [],
    shipments: [],
    shippingInstructions: undefined,
    loanerBankRequest: undefined,
    salesRepSignature: undefined,
    accountSignature: undefined,
    photos: [],
  };
}
