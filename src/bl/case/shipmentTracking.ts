/** The shipments of a case's kits, as the last download has them. */
import { caseShipmentTracking, type TrackedShipment } from '../../database/case/caseShipmentTracking.ts';
import { caseShipmentStatusCodes } from '../../database/lists/caseShipmentStatusCodes.ts';
import type { OpenCase } from './openCase.ts';

export interface Tracking extends TrackedShipment {
  /** Of the label that names the state; nothing for a state that no list knows. */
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

/** The carrier's page for the shipment; nothing when there is none. */
export function trackingLink(shipment: Tracking): string | undefined {
  const { trackingURL, trackingNumber, country } = shipment;
  if (isCancelled(shipment) || !trackingURL || !trackingNumber || !/^https?:\/\//i.test(trackingURL)) {
    return undefined;
  }
  // Replies lose every "&", and a blank stands in its place.
  return `${trackingURL.replaceAll(' ', '&')}${trackingNumber}&${country ?? ''}`;
}
