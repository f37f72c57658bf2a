/** Reads the values that the rows of the case page show, for example the number of kits or photos. */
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
  /** The companies that have separate POs in this case. Undefined if the case has a single PO. */
  readonly companies: readonly Company[] | undefined;
  /** True if the app is on line. If not, the page hides what needs the server, such as the check of the kits. */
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
  // Return the present state, so that the page shows the right rows at once. If a row were added a moment later, the
  // rows below would move while the user taps.
  get isOnline() {
    return isOnline();
  },
};

/** Returns the people whose signature the branch requires. */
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
