/** The code lists of the sample company, such as the states of cases and the ways of shipping. */
import { branches, loanerBankBranchId } from './branches.ts';
import { fixedPriceCodes } from './rarePrices.ts';

/**
 * Ids come from the position in the list, starting at 1, so the order of the names is part of the
 * data. Inserting a name in the middle gives all names after it a new id; a name added at the end
 * changes nothing else.
 */
function labelled(names: readonly (readonly [name: string, labelKey: string])[]) {
  return names.map(([name, label_key], index) => ({ id: index + 1, name, label_key }));
}

/**
 * The ids run from 1 for 'New' to 9 for 'Cancelled'.
 */
export const caseStatusCodes = labelled([
  ['New', 'lbl.new'],
  ['Kits Assigned', 'lbl.kits_assigned'],
  ['Assembled', 'lbl.assembled'],
  ['Shipped', 'lbl.shipped'],
  ['Returned', 'lbl.returned'],
  ['Checked In', 'lbl.checked_in'],
  ['Consignment', 'lbl.reconciled'],
  ['Closed', 'lbl.closed'],
  ['Cancelled', 'lbl.cancelled'],
]);

/**
 * The id and the number in the label key come from the same position, so they agree: 'Product
 * Recall' is second and gets id 2 and `lbl.case_cancel_type_02`. `as const` keeps each pair a
 * tuple, because `labelled` does not accept plain string arrays.
 */
export const caseCancelTypes = labelled(
  [
    'Not Specified',
    'Product Recall',
    'Patient Conditions',
    'Insurance Not Approved',
    'Medical Office Cancel Surgery',
    'Surgery Postponed Without Date',
    'No Usage Registered',
    'Competitors Product Preferred',
    'Used Hospital Inventory',
    'Instruments Not Available',
    'Implants Not Available',
    'Technical Representative Not Available',
    'Customer Credit Block',
    'Delivery Issues',
    'Duplicate Order',
    'Pricing not established',
    'Surgery postponed with a new date',
    'Duplicated Surgery',
    'System Issues',
    'Insufficient Funding',
    'COVID19',
    'Natural Disaster',
    'No Reason',
  ].map((name, index) => [name, `lbl.case_cancel_type_${String(index + 1).padStart(2, '0')}`] as const),
);

/**
 * These ids are counted separately from `caseStatusCodes`: 'Shipped' is 2 here, but 4 there.
 */
export const caseShipmentStatusCodes = labelled([
  ['Scheduled', 'lbl.shipment_status_scheduled'],
  ['Shipped', 'lbl.shipment_status_shipped'],
  ['Received', 'lbl.shipment_status_received'],
  ['Canceled', 'lbl.shipment_status_cancelled'],
]);

/**
 * Ids are positions here too, but without a `label_key`, which is why `labelled` is not used.
 */
export const kitStatusCodes = [
  'Available',
  'Assigned',
  'Assembled',
  'Shipped',
  'At Hospital',
  'Returned',
].map((name, index) => ({ id: index + 1, name }));

/** The price lookup offers codes with the type "0". */
const ownPriceCodes = branches.flatMap(({ branchId }, index) => [
  { id: 801 + 10 * index, name: 'Contract price not loaded', branchId, type: '0' },
  { id: 802 + 10 * index, name: 'Negotiated with the hospital for this surgery only', branchId, type: '0' },
  { id: 803 + 10 * index, name: 'Implant opened, not used', branchId, type: '1' },
  { id: 804 + 10 * index, name: 'Trial product', branchId, type: '0', businessUnitId: 83 },
]);

/**
 * Each branch has its own block of ten ids for its own codes: 801 to 804 for the first branch, 811
 * to 814 for the second. Only 'Trial product' has a `businessUnitId`.
 */
export const priceExceptionCodes = [...ownPriceCodes, ...fixedPriceCodes];

/**
 * Exactly one choice is the default, and it is active. The inactive choice stays in the list, so
 * readers have to check `active`.
 */
export const revisedChoices = [
  { id: 1, name: 'Own product', active: true, default: true },
  { id: 2, name: "Another maker's product", active: true, default: false },
  { id: 3, name: 'Unknown', active: true, default: false },
  { id: 4, name: 'Not recorded (old)', active: false, default: false },
];

/**
 * These methods have no branch, unlike the shipping methods below.
 */
export const replenishmentMethods = [
  { id: 31, name: 'Ground', description: 'Three to five days', active: true, default: true, eRPCode: 'GRD' },
  {
    id: 32,
    name: 'Second day',
    description: 'Within two days',
    active: true,
    default: false,
    eRPCode: '2DA',
  },
  {
    id: 33,
    name: 'Next day, first delivery',
    description: 'Before 10:30',
    active: true,
    default: false,
    eRPCode: 'NDF',
  },
  {
    id: 34,
    name: 'Own van',
    description: 'No longer offered',
    active: false,
    default: false,
    eRPCode: 'VAN',
  },
];

/**
 * None of these ids is also in `loanerBankShippingMethods`, because a shipment contains only the id of its carrier, and
 * does not say which of the two lists the id is from.
 */
export const shippingMethods = branches.flatMap(({ branchId }, index) => [
  { id: 51 + 10 * index, branchId, name: 'Swiftline Ground' },
  { id: 52 + 10 * index, branchId, name: 'Swiftline Overnight' },
  { id: 53 + 10 * index, branchId, name: "Courier O'Dell (same day)" },
]);

/**
 * The ids in `shippingMethods` grow by 10 for each branch, so a fourth branch has 81 to 83, and a
 * fifth would have 91 to 93 and clash with these two.
 */
export const loanerBankShippingMethods = [
  { id: 91, branchId: loanerBankBranchId, name: 'Loaner Ground' },
  { id: 92, branchId: loanerBankBranchId, name: 'Loaner Overnight' },
];

/** Each permission locks a field of existing cases. The users of the sample company can change all fields. */
export const userPermissions: { id: number; name: string }[] = [];
