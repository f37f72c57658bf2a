/** The shipments of each case's kits as the server reports them. Those that it no longer lists stay. */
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
  /** A shipping method, of the branch or of the loaner bank. */
  readonly shipmentCarrierId: Id | null;
  readonly kitsShipped: string | readonly string[] | null;
}

export interface TrackedShipment extends ShipmentState {
  readonly caseId: number;
  readonly shipmentId: number;
  /** The carrier's. */
  readonly name: string;
  /** Joined by ",". */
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

  /** Each shipment once, although a carrier stands in the lists once for each branch. */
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
