/** The rows of the local data page, in their order. A row has the id of the list that it stands for. */
import { html, type TemplateResult } from 'lit-html';

interface LocalDataRow {
  readonly id: string;
  readonly name: TemplateResult;
  /** Id of the element that holds the counts. */
  readonly counts?: string;
}

export const localDataRows: readonly LocalDataRow[] = [
  {
    id: 'downloadItemProductSystemCategories',
    name: html`<span id="lbl_product_system_categories">Product System Categories</span>`,
    counts: 'lblSettingsProductSystemCategories',
  },
  {
    id: 'downloadItemProductSystems',
    name: html`<span id="lbl_product_systems">Product Systems</span>`,
    counts: 'lblSettingsProductSystems',
  },
  {
    id: 'downloadItemCaseStatusCodes',
    name: html`<span id="lbl_case_status_codes">Case Status Codes</span>`,
    counts: 'lblSettingsCaseStatusCodes',
  },
  {
    id: 'downloadItemCaseShipmentStatusCodes',
    name: html`<span id="lbl_case_shipment_status_codes">Case Shipment Status Codes</span>`,
    counts: 'lblSettingsCaseShipmentStatusCodes',
  },
  {
    id: 'downloadItemKitStatusCodes',
    name: html`<span id="lbl_kit_status_codes">Kit Status Codes</span>`,
    counts: 'lblSettingsKitStatusCodes',
  },
  {
    id: 'downloadItemPriceExceptionCodes',
    name: html`<span id="lbl_price_exception_codes">Price Exception Codes</span>`,
    counts: 'lblSettingsPriceExceptionCodes',
  },
  {
    id: 'downloadItemBusinessSettings',
    name: html`<span id="lbl_BusinessSettings">Business Settings</span>`,
    counts: 'lblSettingsBusinessSettings',
  },
  {
    id: 'downloadItemWarehouseAddress',
    name: html`<span id="lbl_warehouse_addresses">Warehouse Addresses</span>`,
    counts: 'lblSettingsWarehouseAddresses',
  },
  {
    id: 'downloadItemWarehouses',
    name: html`<span id="lbl_warehouses">Warehouses</span>`,
    counts: 'lblSettingsWarehouses',
  },
  {
    id: 'downloadItemSalesReps',
    name: html`<span id="lbl_sales_reps">Sales Reps</span>`,
    counts: 'lblSettingsSalesReps',
  },
  {
    id: 'downloadItemHospitals',
    name: html`<span id="lbl_hospitals">Hospitals</span>`,
    counts: 'lblSettingsHospitals',
  },
  {
    id: 'downloadItemPhysicians',
    name: html`<span id="lbl_physicians">Physicians</span>`,
    counts: 'lblSettingsPhysicians',
  },
  {
    id: 'downloadItemProcedures',
    name: html`<span id="lbl_procedures">Procedures</span>`,
    counts: 'lblSettingsProcedures',
  },
  {
    id: 'downloadItemCases',
    name: html`<span id="lbl_cases">Cases</span>`,
    counts: 'lblSettingsCases',
  },
  {
    id: 'downloadItemKits',
    name: html`<span id="lbl_kits_items">Kits (Items)</span>`,
    counts: 'lblSettingsKits',
  },
  {
    id: 'downloadItemCatalog',
    name: html`<span class="lbl_catalog">Catalog</span>`,
    counts: 'lblInventoryItems',
  },
  {
    id: 'downloadItemGtins',
    name: html`<span id="lbl_gtin_to_inventory_item">GTINs</span>`,
    counts: 'lblGtinToInventoryItem',
  },
  {
    id: 'downloadItemManufacturerInfo',
    name: html`<span class="lbl_manufacturer_info">Manufacturer Info</span>`,
  },
  {
    id: 'downloadItemReplenShipMethods',
    name: html`<span class="lbl_repl_ship_methods">Replenishment Ship Methods</span>`,
    counts: 'lblReplShipMethods',
  },
  {
    id: 'downloadItemShipMethods',
    name: html`<span class="lbl_ship_methods">Shipping Methods</span>`,
    counts: 'lblShipMethods',
  },
  {
    id: 'downloadItemCoverageReps',
    name: html`<span class="lbl_coverage_representative">Coverage Representative</span>`,
    counts: 'lblCoverageReps',
  },
  { id: 'downloadLanguage', name: html`<span class="lbl_language">Language</span>` },
  {
    id: 'downloadItemUserPreferences',
    name: html`<span class="lbl_user_preferences">Case Edit Restrictions</span>`,
    counts: 'lblCaseEditRestrictions',
  },
];
