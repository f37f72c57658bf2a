/** Reads the shipments with the kits of a case, as they were last downloaded. */
import { caseShipmentTracking, type TrackedShipment } from '../../database/case/caseShipmentTracking.ts';
import { caseShipmentStatusCodes } from '../../database/lists/caseShipmentStatusCodes.ts';
import type { OpenCase } from './openCase.ts';

export interface Tracking extends TrackedShipment {
  /** The label key for the status of the shipment. Undefined if the status is not in the list of codes. */
  readonly statusKey: string | undefined;
}

export async function getShipmentTracking({ userId, id }: OpenCase): Promise<Tracking[]> {
  const [shipments, codes] = await Promise.all([
    caseShipmentTracking.select(userId, id),
    caseShipmentStatusCodes.select(userId),
  ]);
  return shipments.map((shipment) => ({
    ...shipment,
    statusKey: codes.find(({ name }) => name === shipment.shipmentStatus)?.label_key ?? undefined,
  }));
}

export const isCancelled = ({ shipmentStatus }: Tracking): boolean => shipmentStatus === 'Canceled';

/** Returns the address of the carrier's page about the shipment. */
export function trackingLink(shipment: Tracking): string | undefined {
  const { trackingURL, trackingNumber, country } = shipment;
  if (isCancelled(shipment) || !trackingURL || !trackingNumber || !/^https?:\/\//i.test(trackingURL)) {
    return undefined;
  }
  // The server's replies contain a space in place of each "&".
  return `${trackingURL.replaceAll(' ', '&')}${trackingNumber}&${country ?? ''}`;
}
