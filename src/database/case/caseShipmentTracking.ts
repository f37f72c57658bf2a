/** The shipments of the cases' kits, from the server. Shipments that the server no longer lists are kept. */
import type { Id } from '../../core/id.ts';
import { executeReader } from '../commands.ts';
import { replaceRows, type Steps, tableChanges } from '../steps.ts';

interface ShipmentState {
  readonly shipmentStatus: string | null;
  readonly trackingURL: string | null;
  readonly trackingNumber: string | null;
  readonly country: string | null;
}

export interface Shipment extends ShipmentState {
  readonly caseId: Id;
  readonly shipmentId: Id;
  /** The id of a shipping method of the branch or the loaner bank. */
  readonly shipmentCarrierId: Id | null;
  readonly kitsShipped: string | readonly string[] | null;
}

export interface TrackedShipment extends ShipmentState {
  readonly caseId: number;
  readonly shipmentId: number;
  /** The name of the carrier. */
  readonly name: string;
  /** The names of the kits, joined by ",". */
  readonly kitsShipped: string | null;
}

const changes = tableChanges({
  saveMultiple: (userId: Id, shipments: readonly Shipment[] | null | undefined): Steps => [
    replaceRows(
      'caseShipmentTracking',
      { userId },
      [
        'caseId',
        'shipmentId',
        'shipmentCarrierId',
        'shipmentStatus',
        'kitsShipped',
        'trackingURL',
        'trackingNumber',
        'country',
      ],
      shipments,
    ),
  ],
});

const carrierOf = (table: 'shippingMethods' | 'loanerBankShippingMethods') => `
  (SELECT name FROM ${table} WHERE userId = shipment.userId AND id = shipment.shipmentCarrierId)`;

export const caseShipmentTracking = {
  ...changes,

  /**
   * Returns each shipment once. A join with the carriers would repeat the shipment for each branch that uses its
   * carrier.
   */
  select(userId: Id, caseId: Id): Promise<TrackedShipment[]> {
    const sql = `
      SELECT
        caseId, shipmentId,
        ifnull(${carrierOf('shippingMethods')}, ${carrierOf('loanerBankShippingMethods')}) AS name,
        shipmentStatus, kitsShipped, trackingURL, trackingNumber, country
      FROM caseShipmentTracking shipment
      WHERE userId = ? AND caseId = ? AND name IS NOT NULL
      ORDER BY shipmentId`;
    return executeReader('customer', sql, [userId, caseId]);
  },
};
