/**
 * Which elements show which label. A key of the label bundle is also the name of a class, or the id of the one
 * element, that shows its text.
 */
const keys = (names: string) => names.trim().split(/\s+/);

export interface LabelKeys {
  readonly classes: readonly string[];
  readonly ids: readonly string[];
}

const classes = [
  // Many screens
  ...keys(`
    backCustom lbl_notes save lbl_case_number lbl_catalog_number lbl_lot_code lbl_catalog lbl_quantity
    pullDownLabel pullUpLabel lbl_description lbl_cancel txt_close activityTimeout`),
  // Sign-in and its preferences
  ...keys(`
    lbl_reset_everything_then_reboot lbl_sales_rep lbl_app_mode lbl_user_name lbl_sign_in lbl_customer
    lbl_offline lbl_online lbl_sign_in_preferences lbl_sign_in_preferences_howto lbl_about_set_up_header
    lbl_select_case_view_range lbl_past lbl_future lbl_today lbl_OK lbl_rep_type lbl_sales_rep_explain
    lbl_all_linked_reps lbl_all_linked_reps_explain lbl_coverage_rep lbl_coverage_rep_explain
    lbl_caseDownloadsAppModeInfo lbl_preferences`),
  // Manual sync, about and release notes
  ...keys(`
    lbl_communicating lbl_about_header lbl_release_notes`),
  // Case list, calendars and the post-a-case page
  ...keys(`
    lbl_loaner_case lbl_consignment pullUpToLoadNextDay pullDownToLoadPrevDay lbl_case_view
    lblCaseViewSalesRep lbl_calendar lbl_jumpToToday`),
  // Case detail, its field pages and popups
  ...keys(`
    cancelCustom lbl_case_identifier lbl_revision_surgery lbl_manuf_revised use_case_number lbl_gender
    lbl_manuf_revised_title lbl_date_of_birth lbl_age lbl_tracking lbl_delete lbl_yes lbl_no
    lbl_Trelvo_Case_Number caseIdHeader`),
  // Product systems, loaner-bank and local shipping
  ...keys(`
    lbl_select_shipment_destination lbl_select_shipment_method lbl_Select_a_product_system
    a_request_inventory_items`),
  // Usage screens and requested inventory items
  ...keys(`
    a_add_items lbl_qty lbl_usage_replen_ship_method lbl_repl_ship_methods btnNext a_inventory_location
    lbl_replen_to_location lbl_select_from_assigned_kits lbl_available_invent_items
    lbl_select_from_catalog btnUsageSearchClear lbl_select_inventory_location lbl_kit_name lbl_available
    msgSelectFromInstructions btnBackToCase txt_rfid lbl_rfid_decimal lbl_rfid_hex`),
  // Pricing, price update and their popups
  ...keys(`
    lbl_total lbl_unit_list_price lbl_unit_actual_price lbl_freight lbl_sellingPrice lbl_updatedPrice
    lbl_setToZero lbl_getPriceUpdates lbl_netPrice lbl_pricing lbl_pricing_item_expanded
    lbl_pricing_item_discrepancy_code lbl_discrepancy_code lbl_getPriceUpdateOpenHeader`),
  // Inventory counts
  ...keys(`
    commit lbl_locations lbl_new_entry lbl_counted_items lbl_committed_to_server btnInventoryCountSubmit
    btnInventoryCountShowAll lbl_inventory_count_header lbl_total_inventory_count`),
  // Settings, local data and reports
  ...keys(`
    lbl_settings lbl_scanner_parsing lbl_ship_methods lbl_manufacturer_info lbl_language
    lbl_user_preferences lbl_coverage_representative lbl_rep lbl_open_po_report lbl_sales_report lbl_view
    lbl_date_range`),
  // Rows that screens build as they go
  ...keys(`
    lbl_case_coverage_rep_not_specified lbl_case_coverage_rep_scheduled_to_cover lbl_invalid_catalog`),
];

const ids = [
  // Sign-in, its preferences and the loading page
  ...keys(`
    lbl_connecting lbl_loading_cases lbl_password btnSignIn lbl_select_customer lbl_new_customer
    lbl_version lbl_new_customer_rule btnCustomerSelect lbl_mine lbl_all lbl_both lbl_refresh_all_data`),
  // Home, manual sync and about
  ...keys(`
    btnLogout lbl_case_view lbl_post_case lbl_inventory_count lbl_organizing_data lbl_about_desc
    lbl_case_sync lbl_open_po_report lbl_sales_report lbl_calendar lbl_release_notes`),
  // Case list, sort, calendar range and post-a-case
  ...keys(`
    btnCaseViewSort backBtnSortCaseBy lbl_sort_by lbl_date lbl_hospital lbl_patient_name lbl_physician
    lbl_procedure lbl_view_cases_for lbl_all_sales_reps lbl_select_date_range lbl_starts lbl_ends
    lbl_post_a_case a_select_casetype btnSearchFilter btnSearchCancel txt_search`),
  // Case detail, its field pages, signature, imaging and the availability popup
  ...keys(`
    lbl_case_type lbl_surgery_date lbl_surgery_time lbl_case_hospital lbl_case_physician
    lbl_case_procedure lbl_product_sys_category lbl_patient_info lbl_po lbl_create_pref lbl_assigned_kits
    lbl_usage lbl_pricing lbl_imaging btnCaseDetailListSaveAndPostOther btnCaseDetailListSaveAndViewCases
    btnCaseDetailListCancel lbl_type lbl_status lbl_case_status lbl_signature lbl_srep a_hospital
    a_physician a_procedure lbl_patientname a_gender lbl_unspecified lbl_male lbl_female a_notes
    a_assigned_kits a_imaging btnSignatureClear btnSignatureCancel btnSignatureAccept
    signatureAcceptanceStatement a_signature a_name msgConfirmCancelCase msgCaseWillBeLocked
    confirmCancelCase denyCancelCase lbl_coverage_representative lbl_crep btnOpenAddNewPhysician
    btnCloseAddNewPhysician lbl_track btnAddImgCamera btnAddImgLibrary btnAddImgCancel lbl_sales_rep
    btnCancelPDF btnNextPDF a_npi availabilityChk radioPostCase radioFindSurgeryDateTime
    surgeryDateTimeAvail btnNextAvailability lbl_branch_contact_email`),
  // Product systems, loaner-bank and local shipping, preferences and requested inventory items
  ...keys(`
    a_prod_systems a_selected_prod_systems a_available_prod_systems a_create_prefs lbl_for_this_hospital
    lbl_for_all_hospitals lbl_LB_shipTo lbl_LB_shipVia lbl_LB_arriveBy lbl_LB_attention
    a_selected_prod_systems_LB lbl_LB_Product_Systems lbl_local_shipTo lbl_local_shipVia
    lbl_local_arriveBy lbl_local_attention lbl_local_product_systems a_cart_requested_inventory_items
    a_request_inventory_items_search lbl_request_inventory_items a_preference lbl_no a_prefs_name
    a_selected_prefer_name`),
  // Usage screens
  ...keys(`
    a_add_usage a_view_usage lbl_add_items lbl_usage_list_and_signatures a_usage_locations
    lbl_inventory_loc lbl_ship_to_loc btnAddItems a_inventory_loc a_ship_to_location btnUsageSubmit
    a_entered_items lbl_invent_loc lbl_shipTo lbl_usages lbl_signatures lbl_account
    lbl_select_from_inventory_location lbl_select_items a_selection_type a_locations
    lbl_usage_type_replen_to lbl_usage_type_ship_to lbl_location_refresh_date lbl_location_name
    lbl_last_refresh_date lbl_usage_type_replen_method lbl_fix_invalid_catalog`),
  // Pricing
  ...keys(`
    lbl_freight pricingUnsavedUsage`),
  // Settings, local data and scanner parsing
  ...keys(`
    lbScanner lbl_user_account lbl_partner_customer_key lbl_retrieved_from_server
    lbl_product_system_categories lbl_product_systems lbl_case_status_codes lbl_kit_status_codes
    lbl_price_exception_codes lbl_warehouse_addresses lbl_warehouses lbl_sales_reps lbl_hospitals
    lbl_physicians lbl_procedures lbl_cases lbl_kits_items lbl_select_parse_method lbl_default
    lbl_modification_001 lbl_gtin_to_inventory_item lbl_app_resets lbl_highlight_instructions
    lbl_reset_password lbl_settings_options lbl_update_local_database lbl_update_language
    lbl_local_database lbl_BusinessSettings lbl_signin_preference lbl_case_shipment_status_codes`),
  // Multi-barcode popups
  ...keys(`
    multiBarCodeScannerHeader btnMultiBarcodeCamera btnMultiBarcodeUpload lbl_advanced_settings
    imgScalingSettings lbl_from_text lbl_to_text lbl_increment_text lbl_proximity_text
    uploadImageMBScanning btnResetSettings multiBarCodeScannerResultHeader multiBarCodeScannerResultGroup
    lblGroupBarcodeListHeader advancedSettingsHelpListHeader lblImageScalingText imgSheetPlacementHeader`),
];

export const allScreens: LabelKeys = { classes, ids };

/** What a user can see before the sign-in. */
export const signInScreens: LabelKeys = {
  classes: keys(`
  lbl_sign_in lbl_customer lbl_user_name backCustom lbl_app_mode lbl_preferences
  lbl_sign_in_preferences_howto lbl_rep_type lbl_sales_rep lbl_sales_rep_explain lbl_all_linked_reps
  lbl_all_linked_reps_explain lbl_coverage_rep lbl_coverage_rep_explain lbl_caseDownloadsAppModeInfo
  lbl_reset_everything_then_reboot lbl_sign_in_preferences lbl_select_case_view_range lbl_past lbl_today
  lbl_future lbl_OK lbl_cancel lbl_offline lbl_online`),
  ids: keys(`
  lbl_password btnSignIn lbl_select_customer lbl_new_customer lbl_version lbl_new_customer_rule
  btnCustomerSelect lbl_refresh_all_data lbl_parallel_download lbl_mine lbl_coverage_rep lbl_both lbl_all`),
};

/** Fields of the case detail that must be filled: their labels carry a star. */
export const requiredFields = new Set(
  keys(`lbl_case_type lbl_case_status lbl_surgery_date lbl_surgery_time lbl_case_hospital lbl_case_physician
    lbl_case_procedure lbl_sales_rep`),
);

/** Items of the case detail's choice pages. Their captions have no id of their own. */
export const choiceItems: Readonly<Record<string, string>> = {
  liUseCaseNumberNo: 'lbl_no',
  liUseCaseNumberYes: 'lbl_yes',
  liRevisionSurgeryNo: 'lbl_no',
  liRevisionSurgeryYes: 'lbl_yes',
  liGenderMale: 'lbl_male',
  liGenderFemale: 'lbl_female',
  liGenderUnspecified: 'lbl_unspecified',
};

export const placeholders: Readonly<Record<string, string>> = {
  txtUserName: 'lbl_user_name',
  txtPassword: 'lbl_password',
  txtCustomer: 'lbl_customer',
  txt_hospital_narrow_result: 'txt_narrow_result',
  txt_physician_narrow_result: 'txt_narrow_result',
  txt_narrow_result: 'txt_narrow_result',
  txtNPPESId: 'txt_NPPESId',
  txtPFirstName: 'txt_PFirstName',
  txtPLastName: 'txt_PLastName',
  txtCity: 'txt_City',
  txtState: 'txt_State',
  txtPricingNotes: 'lbl_notes',
  txtCaseDetailListNotes: 'lbl_privacy_warning_message',
};
