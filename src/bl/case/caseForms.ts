/** Requests the forms of a case as PDF files. The server can also send the forms by e-mail. */
import { failingWith } from '../../core/failures.ts';
import { message } from '../../core/messages.ts';
import { NumberedError } from '../../core/NumberedError.ts';
import { businessSettings, type Recipient } from '../../database/lists/businessSettings.ts';
import { currentSession } from '../../database/session/currentSession.ts';
import { setUp } from '../../database/session/setUp.ts';
import { settings } from '../../database/settings/settings.ts';
import { requestData } from '../../synchronization/download.ts';
import type { OpenCase } from './openCase.ts';

export type CaseForm = 'SalesOrderForm' | 'SurgeryEntryForm';

export interface FormCompany {
  readonly id: number;
  readonly companyName: string;
}

/** Returns the companies for which there are separate forms, or undefined if there is only the standard form. */
export async function selectFormCompanies({ userId }: OpenCase): Promise<FormCompany[] | undefined> {
  const [companies, isByCompany] = await Promise.all([
    settings.selectCompaniesByUserId(userId),
    settings.selectManufacturerBusinessIO(userId),
  ]);
  // The id 0 stands for the recipients of the standard form, not for a company.
  return isByCompany && companies.length > 0 ? companies.filter(({ id }) => id !== 0) : undefined;
}

/** Returns the people who can receive the standard form, or the forms of the companies with the given ids. */
export async function selectRecipients(
  { userId, branch }: OpenCase,
  choice: 'Standard' | readonly number[],
): Promise<Recipient[]> {
  if (choice === 'Standard') {
    return businessSettings.selectEmailIdByCompanyIds(userId, '', 'Standard', branch.id);
  }
  if (choice.length === 0) return [];
  return businessSettings.selectEmailIdByCompanyIds(userId, choice.join(','), 'Companies', branch.id);
}

export interface FormRequest {
  /** Empty for the standard form. */
  readonly companyIds: readonly number[];
  readonly emailIds: readonly number[];
}

interface CasePDF {
  readonly name: string;
  /** The PDF file as a data URL. */
  readonly content: string;
}

const services = { SalesOrderForm: 'getCasePDF', SurgeryEntryForm: 'getCasePDFSEF' } as const;

export const unableToMake = [2013, 'msgPDFUnableToMake'] as const;

export async function requestForm(
  { id }: OpenCase,
  form: CaseForm,
  { companyIds, emailIds }: FormRequest,
): Promise<CasePDF> {
  const { customer, sessionId } = currentSession.select();
  const addresses = await businessSettings.selectEmailIdByIds(emailIds.join(','));
  if (setUp.get()?.appMode === 'offLine') throw new NumberedError(2007, message('msgPDFRequiredOnline'));
  const values = {
    customer,
    sessionId,
    caseId: id,
    companyIds: companyIds.join('||'),
    email: addresses.join('; '),
  };
  const pdf = await failingWith(unableToMake, () => requestData<string>(services[form], values));
  return { name: `CaseNo-${id}-${form}.pdf`, content: `data:application/pdf;base64,${pdf}` };
}
