/** Defines the rows of the case page in their order. A row without `opens` only shows a value. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { CaseSummary } from '../../bl/case/caseSummary.ts';
import { requiredSigners } from '../../bl/case/caseSummary.ts';
import { isNewCase, type OpenCase } from '../../bl/case/openCase.ts';
import { countSystems } from '../../bl/case/productSystems.ts';
import { countItems } from '../../bl/case/requestedItems.ts';
import type { RequiredField, UsageAnswer } from '../../bl/case/requiredFields.ts';
import { type CaseField, isLoanerCase, takesUsage } from '../../bl/case/statusRules.ts';
import { waitingPhotos } from '../../bl/case/waitingPhotos.ts';
import { app } from '../../bl/settings/app.ts';
import { showDate, showTime } from '../../core/dates.ts';
import { CASE_STATUS_CODE } from '../../core/enums.ts';
import { label } from '../../core/labels.ts';
import { beginningOf } from '../../core/text.ts';
import { openPricing } from '../pricing/openPricing.ts';
import { openUsage } from '../usage/openUsage.ts';
import { openCasePhotos } from './casePhotos.ts';
import { caseStatus } from './caseStatus.ts';
import { openCreatePreference, preferenceLabels } from './createPreference.ts';
import { manufacturerCaseIdName, openManufacturerCaseId } from './manufacturerCaseId.ts';
import { companyPORows, poRow } from './purchaseOrderRows.ts';
import { openSurgeryDate, openSurgeryTime } from './surgeryTime.ts';

export interface CaseRow {
  readonly id: string;
  /** The key of the label, or a function that returns the text. */
  readonly name: string | ((openCase: OpenCase) => unknown);
  readonly valueId?: string;
  readonly value: (openCase: OpenCase, summary: CaseSummary) => unknown;
  readonly isShown?: (openCase: OpenCase, summary: CaseSummary) => boolean;
  /**
   * Shows a "*" before the name of the row. If the value is the name of a field, the page also asks the user to fill in
   * this field.
   */
  readonly isRequired?: true | RequiredField;
  /** The answer in this row that some branches require before usage is entered. */
  readonly usageAnswer?: UsageAnswer;
  /** If this field is locked, the row cannot be tapped. */
  readonly field?: CaseField;
  readonly opens?: `#${string}` | ((openCase: OpenCase) => unknown);
}

/** Draws rows with text fields, such as the PO. */
type DrawnRows = (openCase: OpenCase, summary: CaseSummary) => TemplateResult | typeof nothing;

const hasStatus =
  (...ids: readonly number[]) =>
  ({ original }: OpenCase) =>
    ids.includes(original.caseStatusID);
const isPosted = (openCase: OpenCase) => !isNewCase(openCase);
const hasRevisionInfo = ({ settings }: OpenCase) => settings.revisionInfoEnabled;

const answer = (isYes: boolean | null) => (isYes === null ? '' : label(isYes ? 'lbl_yes' : 'lbl_no'));

/** Draws the number of used units and, if signatures are required, "Y" if all exist or "N" if not. */
export function usageState(openCase: OpenCase, { usage, isSigned }: CaseSummary) {
  const signatures = html`&nbsp;/&nbsp;<span class="usageSignaturesYN">${isSigned ? 'Y' : 'N'}</span>`;
  return html`<span class="usageCartCount">${usage}</span>${requiredSigners(openCase).length > 0 ? signatures : nothing}`;
}

/** Draws the number of photos on the server, and a note if other photos are still unsent. */
function photoState(openCase: OpenCase, { photos }: CaseSummary) {
  const count = photos > 0 ? `(${photos})` : '';
  const isWaiting = waitingPhotos(openCase).some(({ isSent }) => !isSent);
  return isWaiting ? html`${count} <span class="open">${label('lbl_not_sent_yet')}</span>` : count;
}

export const caseRowGroups: readonly (readonly (CaseRow | DrawnRows)[])[] = [
  [
    {
      id: 'caseDetailListCaseType',
      name: 'lbl_case_type',
      valueId: 'lblCaseDetailListCaseType',
      value: (openCase) => label(isLoanerCase(openCase) ? 'lbl_loaner_case' : 'lbl_consignment'),
      isRequired: true,
    },
    {
      id: 'caseDetailListStatus',
      name: 'lbl_case_status',
      valueId: 'lblCaseDetailListStatus',
      value: ({ record }) => caseStatus(record.caseStatusID),
      isRequired: true,
      field: 'caseStatus',
      opens: '#caseDetailList_status',
    },
    {
      id: 'caseDetailListSurgeryDate',
      name: 'lbl_surgery_date',
      valueId: 'txtCaseDetailListSurgeryDate',
      value: ({ record }) => showDate(record.surgeryDate),
      isRequired: 'surgeryDate',
      field: 'surgeryDate',
      opens: openSurgeryDate,
    },
    {
      id: 'caseDetailListSurgeryTime',
      name: 'lbl_surgery_time',
      valueId: 'lblCaseDetailListSurgeryTime',
      value: ({ record }) => showTime(record.surgeryTime),
      isRequired: 'surgeryTime',
      field: 'surgeryTime',
      opens: openSurgeryTime,
    },
  ],
  [
    {
      id: 'caseDetailListSalesRep',
      name: 'lbl_sales_rep',
      valueId: 'lblCaseDetailListSalesRep',
      value: ({ record }) => record.salesRep.name,
      isRequired: 'salesRep',
      field: 'salesRep',
      opens: '#caseDetailList_salesRep',
    },
    {
      id: 'caseDetailListHospital',
      name: 'lbl_case_hospital',
      valueId: 'lblCaseDetailListHospital',
      value: ({ record }) => record.hospital.name,
      isRequired: 'hospital',
      field: 'hospital',
      opens: '#caseDetailList_hospital',
    },
    {
      id: 'caseDetailListPhysician',
      name: 'lbl_case_physician',
      valueId: 'lblCaseDetailListPhysician',
      value: ({ record }) => record.physician.name,
      isRequired: 'physician',
      field: 'physician',
      opens: '#caseDetailList_physician',
    },
    {
      id: 'caseDetailListProcedure',
      name: 'lbl_case_procedure',
      valueId: 'lblCaseDetailListProcedure',
      value: ({ record }) => record.procedure.name,
      isRequired: 'procedure',
      field: 'procedure',
      opens: '#caseDetailList_procedure',
    },
    {
      id: 'caseDetailListProductSystemCategory',
      name: 'lbl_product_sys_category',
      valueId: 'lblCaseDetailListProductSystemCategory',
      value: ({ record }) => `(${countSystems(record.productSystems)})`,
      isShown: (openCase) => !hasStatus(CASE_STATUS_CODE.RECONCILED)(openCase),
      field: 'productSystems',
      opens: '#caseDetailList_productsSystemsCategory',
    },
    {
      // Only reconciled cases have this row. For all other cases, the page of the product systems shows these items.
      id: 'caseDetailListRequestedItems',
      name: 'a_cart_requested_inventory_items',
      value: (openCase) => `(${countItems(openCase)})`,
      isShown: (openCase) => hasStatus(CASE_STATUS_CODE.RECONCILED)(openCase) && countItems(openCase) > 0,
      field: 'productSystems',
      opens: '#case_requested_inventory_items_view',
    },
    {
      id: 'caseDetailListCoverageRep',
      name: 'lbl_coverage_representative',
      valueId: 'lblCaseDetailListCoverageRep',
      value: ({ record }) => record.coverageRep.name,
      field: 'coverageRep',
      opens: '#caseDetailList_coverageRep',
    },
  ],
  [
    {
      id: 'caseDetailListCaseIdenifier',
      name: 'lbl_case_identifier',
      valueId: 'spanCaseDetailListCaseIdentifier',
      value: ({ record }) => (app.userSettings.caseIdentifierEnabled ? record.caseIdentifier.id : ''),
      usageAnswer: 'caseIdentifier',
      opens: '#caseDetailList_caseIdentifier',
    },
    {
      id: 'caseDetailListRevisionSurgery',
      name: 'lbl_revision_surgery',
      valueId: 'spanCaseDetailListRevisionSurgery',
      value: ({ record }) => answer(record.isRevisionSurgery),
      isShown: hasRevisionInfo,
      usageAnswer: 'revisionSurgery',
      field: 'revisionSurgery',
      opens: '#caseDetailList_revisionSurgery',
    },
    {
      id: 'caseDetailListManufRevised',
      name: 'lbl_manuf_revised',
      valueId: 'spanCaseDetailListManufRevised',
      value: ({ record }) => (record.isRevisionSurgery ? record.manufRevised.name : ''),
      isShown: hasRevisionInfo,
      field: 'manufRevised',
      opens: '#caseDetailList_manufRevised',
    },
    {
      id: 'caseDetailListManufCaseIdName',
      name: manufacturerCaseIdName,
      valueId: 'txtCaseDetailListManufCaseId',
      value: ({ record }) => record.manufacturerCaseId,
      isShown: ({ settings }) => settings.caseIdNameEnabled,
      usageAnswer: 'manufacturerCaseId',
      field: 'manufacturerCaseId',
      opens: openManufacturerCaseId,
    },
  ],
  [
    poRow,
    companyPORows,
    {
      id: 'caseDetailListNotes',
      name: 'a_notes',
      valueId: 'lblCaseDetailListNotes',
      value: ({ record }) => beginningOf(record.notes),
      opens: '#caseDetailList_notes',
    },
    {
      id: 'caseDetailListCreatePreferences',
      name: 'lbl_create_pref',
      valueId: 'lblCaseCreatePreferences',
      value: ({ record }) => label(preferenceLabels[record.createPreference]),
      isShown: (_, { isOnline }) => isOnline,
      field: 'createPreference',
      opens: openCreatePreference,
    },
  ],
  [
    {
      id: 'caseDetailListAssignedKits',
      name: 'lbl_assigned_kits',
      valueId: 'lblAssignedKitCount',
      value: (_, { kits }) => kits,
      isShown: (openCase) => isPosted(openCase) && !hasStatus(CASE_STATUS_CODE.NEW)(openCase),
      field: 'assignedKits',
      opens: '#caseDetailList_assignedKits',
    },
    {
      id: 'caseDetailListUsage',
      name: (openCase) =>
        label(requiredSigners(openCase).length > 0 ? 'lbl_usage_and_signatures' : 'lbl_usage'),
      value: usageState,
      // Used units are shown even if the case was cancelled later.
      isShown: (openCase, { usage }) => takesUsage(openCase) || usage > 0,
      opens: openUsage,
    },
    {
      id: 'caseDetailListPricing',
      name: 'lbl_pricing',
      value: () => '',
      isShown: isPosted,
      field: 'pricing',
      opens: openPricing,
    },
    {
      id: 'lnkCaseDetailListImaging',
      name: 'lbl_imaging',
      valueId: 'lbl_imaging_count',
      value: photoState,
      isShown: isPosted,
      field: 'imaging',
      opens: openCasePhotos,
    },
    {
      id: 'caseDetailListTracking',
      name: 'lbl_tracking',
      valueId: 'lbl_track',
      value: () => label('lbl_track'),
      isShown: (_, { shipments }) => shipments > 0,
      opens: '#caseDetailList_tracking',
    },
  ],
];
