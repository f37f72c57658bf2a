/** What the sign-in found out about the user, for the pages that show or respect it. */
import type { Id } from '../../core/id.ts';
import { isSalesRep, type LoginRecord } from '../../database/session/login.ts';

export const account = {
  /** Stands on the home page. */
  fullName: '',
  isSalesRep: false,
  /** By it the user sees the sign of a currency, or its code. */
  country: '',
  /** Branches whose hospitals the user sees. */
  branches: [] as readonly Id[],
  /** The customer's page on which the user sets a new password; empty when the server named none. */
  resetPasswordURL: '',

  set({ fullName, country, roles, localizationURL }: LoginRecord): void {
    account.fullName = fullName ?? '';
    account.isSalesRep = isSalesRep(roles);
    account.country = country ?? '';
    const host = localizationURL?.replace('/resource/properties/', '');
    account.resetPasswordURL = host ? `${host}/do/resetPassword` : '';
  },
};
