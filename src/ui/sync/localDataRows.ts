/** The rows of the local data page, in their order. A row has the id of the list that it stands for. */
import { html, type TemplateResult } from 'lit-html';

type LocalDataRow = readonly [
  id: string,
  name: TemplateResult,
  /** Id of the element that holds the counts. */
  counts?: string,
];

export const localDataRows: readonly LocalDataRow[] = [
  [
    'downloadItemProductSystemCategories',
    html`<span id="lbl_product_system_categories">Product System Categories</span>`,
    'lblSettingsProductSystemCategories',
  ],
  [
    'downloadItemProductSystems',
    html`<span id="lbl_product_systems">Product Systems</span>`,
    'lblSettingsProductSystems',
  ],
  [
    'downloadItemCaseStatusCodes',
    html`<span id="lbl_case_status_codes">Case Status Codes</span>`,
    'lblSettingsCaseStatusCodes',
  ],
  [
    'downloadItemCaseShipmentStatusCodes',
    html`<span id="lbl_case_shipment_status_codes">Case Shipment Status Codes</span>`,
    'lblSettingsCaseShipmentStatusCodes',
  ],
  [
    'downloadItemKitStatusCodes',
    html`<span id="lbl_kit_status_codes">Kit Status Codes</span>`,
    'lblSettingsKitStatusCodes',
  ],
  [
    'downloadItemPriceExceptionCodes',
    html`<span id="lbl_price_exception_codes">Price Exception Codes</span>`,
    'lblSettingsPriceExceptionCodes',
  ],
  [
    'downloadItemBusinessSettings',
    html`<span id="lbl_BusinessSettings">Business Settings</span>`,
    'lblSettingsBusinessSettings',
  ],
  [
    'downloadItemWarehouseAddress',
    html`<span id="lbl_warehouse_addresses">Warehouse Addresses</span>`,
    'lblSettingsWarehouseAddresses',
  ],
  ['downloadItemWarehouses', html`<span id="lbl_warehouses">Warehouses</span>`, 'lblSettingsWarehouses'],
  ['downloadItemSalesReps', html`<span id="lbl_sales_reps">Sales Reps</span>`, 'lblSettingsSalesReps'],
  ['downloadItemHospitals', html`<span id="lbl_hospitals">Hospitals</span>`, 'lblSettingsHospitals'],
  ['downloadItemPhysicians', html`<span id="lbl_physicians">Physicians</span>`, 'lblSettingsPhysicians'],
  ['downloadItemProcedures', html`<span id="lbl_procedures">Procedures</span>`, 'lblSettingsProcedures'],
  ['downloadItemCases', html`<span id="lbl_cases">Cases</span>`, 'lblSettingsCases'],
  ['downloadItemKits', html`<span id="lbl_kits_items">Kits (Items)</span>`, 'lblSettingsKits'],
  ['downloadItemCatalog', html`<span class="lbl_catalog">Catalog</span>`, 'lblInventoryItems'],
  ['downloadItemGtins', html`<span id="lbl_gtin_to_inventory_item">GTINs</span>`, 'lblGtinToInventoryItem'],
  ['downloadItemManufacturerInfo', html`<span class="lbl_manufacturer_info">Manufacturer Info</span>`],
  [
    'downloadItemReplenShipMethods',
    html`<span class="lbl_repl_ship_methods">Replenishment Ship Methods</span>`,
    'lblReplShipMethods',
  ],
  ['downloadItemShipMethods', html`<span class="lbl_ship_methods">Shipping Methods</span>`, 'lblShipMethods'],
  [
    'downloadItemCoverageReps',
    html`<span class="lbl_coverage_representative">Coverage Representative</span>`,
    'lblCoverageReps',
  ],
  ['downloadLanguage', html`<span class="lbl_language">Language</span>`],
  [
    'downloadItemUserPreferences',
    html`<span class="lbl_user_preferences">Case Edit Restrictions</span>`,
    'lblCaseEditRestrictions',
  ],
];
