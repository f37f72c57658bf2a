/** The server's reply that contains a whole case. */
import type { RequestedItem } from '../../database/case/caseInventoryItems.ts';
import type { CaseHeader, FullCase, reportNumbers, reportTexts } from '../../database/case/caseRecords.ts';
import type { Shipment } from '../../database/case/caseShipmentTracking.ts';
import type { ShippingInstructions } from '../../database/case/caseShippingInstructions.ts';
import type { LoanerBankRequest } from '../../database/case/loanerBankRequest.ts';
import type { SqlValue } from '../../database/commands.ts';
import type { DownloadedUsage } from '../../database/usage/usage.ts';

/** Columns that are missing in the server's reply, or have another name or type there. */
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
  /** "Male", "Female", or a code that was uploaded, such as "M". */
  readonly sex: string | null;
  readonly coverageRepID: number | null;
  /** 1 for Yes, 0 for No, null if the user has not answered this question. */
  readonly revisionSurgery: 0 | 1 | null;
  readonly imageCount: number;
  readonly accountSignatureUrl: string | null;
  readonly accountSigneeName: string | null;
  readonly salesRepSignatureUrl: string | null;
  readonly salesSigneeRepName: string | null;
}

export interface UsageReply extends DownloadedUsage {
  readonly inventoryPartId: SqlValue;
  /** 1 for a unit from a kit that is assigned to the case. The server uses 2 and 3 for other sources. */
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
    /** Null if nobody has entered a PO for the company yet. */
    readonly poNumber: string | null;
  }[];
}
