/** What the company keeps about one surgical case. */
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';
import type { CatalogItem } from './catalog.ts';

export interface KitItem {
  readonly id: number;
  readonly item: CatalogItem;
  readonly lotCode: string;
  /** Decimal text; "" without a tag. */
  readonly rfid: string;
}

export interface Kit {
  readonly id: number;
  readonly name: string;
  /** A warehouse. */
  readonly locationId: number;
  readonly statusId: number;
  /** 7: its items are not offered for the case's usage. */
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

/** 1 a unit of an assigned kit, 2 an item of the catalog, 3 one from a stock location. */
export type UsageType = 1 | 2 | 3;

export interface UsageLine {
  readonly id: number;
  readonly catalog: string;
  readonly lotCode: string;
  readonly description: string;
  /** 0: from no kit. */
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
  /** 1 and 3 have a fixed price code, 0 is no cap. */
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
  /** Milliseconds of the last change. */
  modified: number;
  /** Left out of every list, as if the case had been deleted. */
  isHidden: boolean;
  /** False: saved only so that its kits could be checked. */
  isConfirmed: boolean;
  branchId: number;
  statusId: number;
  cancelTypeId: number;
  salesRepId: number;
  /** 0: none. */
  coverageRepId: number;
  hospitalId: number;
  physicianId: number;
  procedureId: number;
  /** "YYYY||MM||DD||HH||mm" on the hospital's own clock. */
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
  /** 0 none, 1 entered, 2 reordered, 3 prices locked. */
  usageStatus: number;
  usageTimestamp: string;
  /** Which batch of usage came last, and how many lines stood before it. */
  lastUsageBatch: { readonly key: string; readonly start: number };
  /** The one purchase order of a case, where the companies don't each have their own. */
  purchaseOrder: string;
  /** By company; "" where the number is still missing. */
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

/** As a case starts that the app sends for the first time. */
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
