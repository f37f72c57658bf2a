/** What the device holds for the signed-in user: the number of rows of each list, for the settings page. */
export interface UserSettings {
  userName: string;
  customer: string;
  caseIdentifierEnabled: boolean;
  userRoles: number;
  prodSystemCats: number;
  productSystems: number;
  caseStatusCodes: number;
  caseShipmentStatusCodes: number;
  kitStatusCodes: number;
  priceExceptionCodes: number;
  businessSettings: number;
  warehouseAddresses: number;
  warehouses: number;
  salesReps: number;
  hospitals: number;
  physicians: number;
  procedures: number;
  cases: number;
  /** Kits, then their items in parentheses, such as "4 (37)". */
  kits: string;
  inventoryItems: number;
  gtinToInventoryItems: number;
  replShipMethods: number;
  shipMethods: number;
  coverageReps: number;
  caseEditRestrictions: number;
}
