/** What the sign-in found out about the user, for the pages that show or respect it. */
import type { Id } from '../../core/id.ts';
import type { LoginRecord } from '../../database/session/login.ts';

export const account = {
  /** Stands on the reports. */
  fullName: '',
  country: 'US',
  /** Branches whose hospitals the user sees. */
  branches: [] as readonly Id[],
  /** The open-PO and the sales report are for those whose first role is sales representative. */
  isReportingOpen: true,
  /** The customer's page on which the user sets a new password; empty when the server named none. */
  resetPasswordURL: '',

  set({ fullName, country, roles, localizationURL }: LoginRecord): void {
    account.fullName = fullName ?? '';
    account.country = country ?? '';
    account.isReportingOpen = !roles || Number(roles.split(',')[0]) === 1;
    const host = localizationURL?.replace('/resource/properties/', '');
    account.resetPasswordURL = host ? `${host}/do/resetPassword` : '';
  },
};
