/** What a representative has sold in a month. The server draws the report. */
import { STATUS_CODE } from '../../core/enums.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { methods } from '../../synchronization/methods.ts';
import { refuseReport } from './refuseReport.ts';

/** Of a month, "YYYY-MM". A PNG in base64; empty when nothing was sold. */
export async function salesReportRequest(month: string): Promise<string> {
  const { customer, sessionId, userId } = currentSession.select();
  const packedMonth = month.replace('-', '||');
  const { status, data } = await methods.getSalesReport({
    customer,
    sessionId,
    salesRepId: userId,
    startDate: `${packedMonth}||01`,
    // Whatever the month's length.
    endDate: `${packedMonth}||31`,
  });
  refuseReport(data, 2091);
  if (data === '') return '';
  if (status !== STATUS_CODE.OK || typeof data !== 'string') {
    throw new NumberedError(2094, 'No web service response or Internet connection');
  }
  return data;
}
