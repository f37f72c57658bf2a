/** Services for the list of cases with missing POs, and for the sales report. */
import { isoMinute } from '../data/dateTexts.ts';
import { markAsChanged } from '../data/sample.ts';
import type { SurgicalCase } from '../data/surgicalCase.ts';
import { drawSalesChart } from '../salesChart.ts';
import { findCases } from './caseDownload.ts';
import { nameFinder } from './caseReply.ts';
import { requireCase } from './caseUpload.ts';
import { unpackFields } from './packedTexts.ts';
import type { Context, Parameters, Services } from './service.ts';

/**
 * All three reports start from this selection: the cases that `findCases` returns for the rep and
 * the dates, without those that have no used units.
 */
function usedCases(parameters: Parameters, { sample, user }: Context): SurgicalCase[] {
  const salesRepId = parameters.text('salesRepId');
  const [start, end] = [parameters.text('startDate'), parameters.text('endDate')];
  return findCases(sample, user, salesRepId, start, end).filter(({ usage }) => usage.length);
}

/**
 * Rounds once, after adding, which removes the small errors of binary fractions: 3 units at 0.1
 * add up to 0.30000000000000004 and give 0.3.
 */
function totalOf({ usage }: SurgicalCase): number {
  return Math.round(usage.reduce((sum, line) => sum + line.price * line.quantity, 0) * 100) / 100;
}

/**
 * Takes the name finder as an argument, so that a report creates it once and not again for each
 * row.
 */
function reportRow(surgicalCase: SurgicalCase, findNames: ReturnType<typeof nameFinder>) {
  const { hospitalName, branchName } = findNames(surgicalCase);
  return {
    caseId: surgicalCase.id,
    surgeryDate: isoMinute(surgicalCase.surgeryTime),
    hospitalName,
    caseStatusId: String(surgicalCase.statusId),
    branchName,
  };
}

export const reportServices: Services = {
  // Gives one row for each case with an empty `purchaseOrder`. Each currency of the usage is named
  // once, with "," between them, but `dollarValue` adds the amounts without converting them.
  getCasePOReport(parameters, context) {
    const findNames = nameFinder(context.sample);
    return usedCases(parameters, context)
      .filter(({ purchaseOrder }) => !purchaseOrder)
      .map((surgicalCase) => ({
        ...reportRow(surgicalCase, findNames),
        dollarValue: totalOf(surgicalCase),
        currencyCodes: [...new Set(surgicalCase.usage.map((line) => line.currencyCode))].join(),
      }));
  },

  // Looks at the orders of each company instead of the `purchaseOrder` of the case, so one case
  // can give several rows or none. The order id joins both ids: case 1205 and company 9 give
  // 120509. This stays unique only while company ids are below 100.
  getCasePOReportByOrder(parameters, context) {
    const findNames = nameFinder(context.sample);
    return usedCases(parameters, context).flatMap((surgicalCase) =>
      [...surgicalCase.companyOrders]
        .filter(([, number]) => !number)
        .map(([businessUnitId]) => ({
          ...reportRow(surgicalCase, findNames),
          orderId: surgicalCase.id * 100 + businessUnitId,
          businessUnitId,
        })),
    );
  },

  updateCasePO(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    surgicalCase.purchaseOrder = parameters.text('po');
    markAsChanged(surgicalCase, sample);
    return { responseCode: '0' };
  },

  updateCasePOByOrder(parameters, { sample }) {
    const surgicalCase = requireCase(sample, parameters);
    // The text "9||A-17" sets the number of company 9 to "A-17". Without a second field the number
    // becomes empty, and the order is listed by `getCasePOReportByOrder` again.
    const [companyId, number = ''] = unpackFields(parameters.text('po'));
    surgicalCase.companyOrders.set(Number(companyId), number);
    markAsChanged(surgicalCase, sample);
    return { responseCode: '0' };
  },

  /** Returns a chart with the sales of each day of a month. */
  getSalesReport(parameters, context) {
    const cases = usedCases(parameters, context);
    // Without sales the answer is an empty text, not an empty chart.
    if (!cases.length) return '';
    const days = new Array<number>(31).fill(0);
    for (const surgicalCase of cases) {
      // The time of a surgery is a packed text with the day as its third field. Day 1 belongs to
      // index 0. The month is not checked, so the dates of the request must stay within one month,
      // or equal days of different months add up.
      const day = Number(surgicalCase.surgeryTime.split('||')[2]);
      days[day - 1] = (days[day - 1] ?? 0) + totalOf(surgicalCase);
    }
    // The title follows the start date alone. `Date` counts months from 0, so "2024||3||1" needs
    // the 2 to become "March 2024".
    const [year, month] = parameters.text('startDate').split('||').map(Number);
    const name = new Date(year ?? 0, (month ?? 1) - 1).toLocaleString('en-US', {
      month: 'long',
      year: 'numeric',
    });
    return drawSalesChart(`Sales ${name}`, days).toString('base64');
  },
};
