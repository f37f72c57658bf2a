/** Data about the signed-in user, which are set at each sign-in. */
import type { Id } from '../../core/id.ts';
import { isSalesRep, type LoginRecord } from '../../database/session/login.ts';

export const account = {
  fullName: '',
  isSalesRep: false,
  /** Decides whether prices show their currency as a sign such as "$", or as a code such as "USD". */
  country: '',
  /** The user sees only hospitals of these branches. */
  branches: [] as readonly Id[],
  /** The page on which the user sets a new password. Empty if the server has not sent the address. */
  resetPasswordURL: '',

  set({ fullName, country, roles, localizationURL }: LoginRecord): void {
    account.fullName = fullName ?? '';
    account.isSalesRep = isSalesRep(roles);
    account.country = country ?? '';
    const host = localizationURL?.replace('/resource/properties/', '');
    account.resetPasswordURL = host ? `${host}/do/resetPassword` : '';
  },
};
