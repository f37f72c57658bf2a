/** The rows of the local data page, from top to bottom. Each row has the same id as its list in `bl/sync/items.ts`. */

type LocalDataRow = readonly [
  id: string,
  /** The key of the row's label. */
  name: string,
  /** The id of the element that shows the counts. */
  counts?: string,
];

export const localDataRows: readonly LocalDataRow[] = [
  [
    'downloadItemProductSystemCategories',
    'lbl_product_system_categories',
    'lblSettingsProductSystemCategories',
  ],
  ['downloadItemProductSystems', 'lbl_product_systems', 'lblSettingsProductSystems'],
  ['downloadItemCaseStatusCodes', 'lbl_case_status_codes', 'lblSettingsCaseStatusCodes'],
  [
    'downloadItemCaseShipmentStatusCodes',
    'lbl_case_shipment_status_codes',
    'lblSettingsCaseShipmentStatusCodes',
  ],
  ['downloadItemKitStatusCodes', 'lbl_kit_status_codes', 'lblSettingsKitStatusCodes'],
  ['downloadItemPriceExceptionCodes', 'lbl_price_exception_codes', 'lblSettingsPriceExceptionCodes'],
  ['downloadItemBusinessSettings', 'lbl_BusinessSettings', 'lblSettingsBusinessSettings'],
  ['downloadItemWarehouseAddress', 'lbl_warehouse_addresses', 'lblSettingsWarehouseAddresses'],
  ['downloadItemWarehouses', 'lbl_warehouses', 'lblSettingsWarehouses'],
  ['downloadItemSalesReps', 'lbl_sales_reps', 'lblSettingsSalesReps'],
  ['downloadItemHospitals', 'lbl_hospitals', 'lblSettingsHospitals'],
  ['downloadItemPhysicians', 'lbl_physicians', 'lblSettingsPhysicians'],
  ['downloadItemProcedures', 'lbl_procedures', 'lblSettingsProcedures'],
  ['downloadItemCases', 'lbl_cases', 'lblSettingsCases'],
  ['downloadItemKits', 'lbl_kits_items', 'lblSettingsKits'],
  ['downloadItemCatalog', 'lbl_catalog', 'lblInventoryItems'],
  ['downloadItemGtins', 'lbl_gtin_to_inventory_item', 'lblGtinToInventoryItem'],
  ['downloadItemManufacturerInfo', 'lbl_manufacturer_info'],
  ['downloadItemReplenShipMethods', 'lbl_repl_ship_methods', 'lblReplShipMethods'],
  ['downloadItemShipMethods', 'lbl_ship_methods', 'lblShipMethods'],
  ['downloadItemCoverageReps', 'lbl_coverage_representative', 'lblCoverageReps'],
  ['downloadLanguage', 'lbl_language'],
  ['downloadItemUserPreferences', 'lbl_user_preferences', 'lblCaseEditRestrictions'],
];
