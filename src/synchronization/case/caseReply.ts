/** A whole case as the server sends it. */
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import type { CaseHeader, FullCase, reportNumbers, reportTexts } from '../../database/case/caseRecords.ts';
import type { Shipment } from '../../database/case/caseShipmentTracking.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import type { LoanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import type { SqlValue } from '../../database/commands.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';

/** Columns that the app fills itself, or that have another name in the server's reply. */
type OtherName =
  | (typeof reportTexts)[number]
  | Exclude<(typeof reportNumbers)[number], 'heightUnits'>
  | 'userId'
  | 'timestamp'
  | 'sex'
  | 'coverageRepId'
  | 'isRevisionSurgery'
  | 'caseCanceledCode'
  | 'externalItems'
  | 'usedItems'
  | 'lastModifiedTimeStamp';

interface CaseEntity extends Omit<FullCase, OtherName> {
  /** "Male", "Female", or the code that was uploaded, such as "M". */
  readonly sex: string | null;
  readonly coverageRepID: number | null;
  /** Null if not stated. */
  readonly revisionSurgery: 0 | 1 | null;
  /** The number of photos on the server. */
  readonly imageCount: number;
  readonly accountSignatureUrl: string | null;
  readonly accountSigneeName: string | null;
  readonly salesRepSignatureUrl: string | null;
  readonly salesSigneeRepName: string | null;
}

export interface UsageReply extends DownloadedUsage {
  readonly inventoryPartId: SqlValue;
  /** 1 for a unit of an assigned kit. The server has two other kinds, 2 and 3. */
  readonly usageTypeId: number;
}

export interface CaseReply {
  readonly caseServiceEntityWS: CaseEntity;
  readonly productExperienceReportWS: Pick<
    CaseHeader,
    (typeof reportTexts)[number] | (typeof reportNumbers)[number]
  >;
  readonly caseUsageFull: readonly UsageReply[];
  readonly tracking: readonly (Omit<Shipment, 'caseId' | 'country'> & {
    readonly countryCode: string | null;
  })[];
  readonly caseShippingInstructionsWS: readonly ShippingInstructions[];
  readonly loanerBankRequestWS: readonly LoanerBankRequest[];
  readonly caseRequestedInventoryWS: readonly RequestedItem[];
  readonly caseOrderPOWS: readonly {
    readonly businessUnitId: number | null;
    /** Empty until the PO is entered. */
    readonly poNumber: string | null;
  }[];
}
