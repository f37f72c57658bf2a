/** The states of a shipment. A shipment contains the `name` of its state, not the id. */
import { labelledCodes } from './labelledCodes.ts';

export const caseShipmentStatusCodes = labelledCodes('caseShipmentStatusCodes');
