/** Reads the values that the rows of the case page show. */
import { assignedKits } from '../../database/case/assignedKits.ts';
import { caseHeaders } from '../../database/case/caseHeaders.ts';
import { caseShipmentTracking } from '../../database/case/caseShipmentTracking.ts';
import { type CaseSignatures, caseSignatures, type Signer } from '../../database/case/caseSignatures.ts';
import { usage } from '../../database/usage/usage.ts';
import { isOnline } from '../connectivity.ts';
import type { OpenCase } from './openCase.ts';
import { type Company, selectOrderingCompanies } from './purchaseOrders.ts';

export interface CaseSummary {
  readonly kits: number;
  readonly usage: number;
  /** True if everybody who must sign for the usage has signed. */
  readonly isSigned: boolean;
  readonly photos: number;
  readonly shipments: number;
  /** The companies with separate POs. Undefined if the case has a single PO. */
  readonly companies: readonly Company[] | undefined;
  /** If the app is off line, the page hides what needs the server. */
  readonly isOnline: boolean;
}

/** The values that the page shows until the summary has been read. */
export const noSummary: CaseSummary = {
  kits: 0,
  usage: 0,
  isSigned: false,
  photos: 0,
  shipments: 0,
  companies: undefined,
  // Show the right rows at once. If a row were added a moment later, the rows below would move while the user taps.
  get isOnline() {
    return isOnline();
  },
};

export function requiredSigners({ settings }: OpenCase): readonly Signer[] {
  return [
    ...(Number(settings.usageSignatureCaptureSalesRep) === 1 ? (['salesRep'] as const) : []),
    ...(Number(settings.usageSignatureCaptureAccountRep) === 1 ? (['account'] as const) : []),
  ];
}

function isSigned(openCase: OpenCase, signatures: CaseSignatures | null): boolean {
  const hasSigned = (signer: Signer) =>
    (['Name', 'Data', 'Url'] as const).some((part) => signatures?.[`${signer}Signature${part}`]);
  return requiredSigners(openCase).every(hasSigned);
}

export async function readCaseSummary(openCase: OpenCase): Promise<CaseSummary> {
  const { userId, id } = openCase;
  const online = isOnline();
  const [kits, units, signatures, photos, shipments, companies] = await Promise.all([
    assignedKits.select(userId, id),
    usage.count(userId, id),
    caseSignatures.select(userId, id),
    online && id !== 0 ? caseHeaders.selectImageCount(userId, id) : 0,
    caseShipmentTracking.select(userId, id),
    selectOrderingCompanies(openCase),
  ]);
  return {
    kits: kits.length,
    usage: units ?? 0,
    isSigned: isSigned(openCase, signatures),
    photos,
    shipments: shipments.length,
    companies,
    isOnline: online,
  };
}
