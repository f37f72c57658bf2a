/** Downloads the report about what the user has sold in a month. */
import { STATUS_CODE } from '../../core/enums.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { methods } from '../../synchronization/methods.ts';
import { refuseReport } from './refuseReport.ts';

/** Returns the report of a month, such as "2030-05", as a PNG in base64, or "" if nothing was sold. */
export async function salesReportRequest(month: string): Promise<string> {
  const { customer, sessionId, userId } = currentSession.select();
  const packedMonth = month.replace('-', '||');
  const { status, data } = await methods.getSalesReport({
    customer,
    sessionId,
    salesRepId: userId,
    startDate: `${packedMonth}||01`,
    // Day 31 stands for the end of each month.
    endDate: `${packedMonth}||31`,
  });
  refuseReport(data, 2091);
  if (data === '') return '';
  if (status !== STATUS_CODE.OK || typeof data !== 'string') {
    throw new NumberedError(2094, 'No web service response or Internet connection');
  }
  return data;
}
