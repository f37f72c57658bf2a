/** Creates an open case for tests without a database: a stored loaner case in status New with all required fields. */
import { type CaseRecord, needsOriginOf, type OpenCase } from '../../src/bl/case/openCase.ts';
import { emptyRecord } from '../../src/bl/case/recordFields.ts';
import { customerSettings } from '../../src/bl/settings/customerSettings.ts';
import { CASE_STATUS_CODE } from '../../src/core/enums.ts';

export function sampleCase(record: Partial<CaseRecord> = {}, values: Partial<OpenCase> = {}): OpenCase {
  const whole: CaseRecord = {
    ...emptyRecord,
    caseStatusID: CASE_STATUS_CODE.NEW,
    surgeryDate: '2030-03-05',
    surgeryTime: '08:00',
    salesRep: { id: 7, name: 'Maya' },
    coverageRep: { id: 0, name: '' },
    hospital: { id: 3, name: 'Northfield General' },
    physician: { id: 4, name: 'Dr. Quist' },
    procedure: { id: 5, name: 'Total Knee' },
    ...record,
  };
  return {
    userId: 7,
    id: 5001,
    record: whole,
    original: whole,
    branch: { id: 1, name: 'Lakeshore' },
    settings: customerSettings(),
    currency: undefined,
    productSystemCategoryIds: [],
    isMobileAvailabilityCheckAllowed: false,
    needsOrigin: needsOriginOf(whole),
    permissions: new Set(),
    openedFrom: 'list',
    usageStatus: 0,
    isLooseItemsTempKitEnabled: true,
    assignedProdSystems: '',
    isConfirmed: true,
    isUnsaved: false,
    wasUnsaved: false,
    hasUsageCopy: false,
    signedUnsaved: new Map(),
    unsavedGroups: new Set(),
    updateUsages: false,
    ...values,
  };
}
