/** Where a case's shipment is. A shipment carries the code's `name`. */
import { labelledCodes } from './labelledCodes.ts';

export const caseShipmentStatusCodes = labelledCodes('caseShipmentStatusCodes');
