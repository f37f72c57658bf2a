/**
 * The downloads of what the server has decided for the user's branches. They have no messages of their own: the
 * sign-in and the download list each say in their own words that one has failed.
 */
import { requireOpen } from '../../database/customerDatabase.ts';
import { manufRevisedChoises, type SentChoice } from '../../database/lists/manufRevisedChoises.ts';
import { type ServerRecord, settings } from '../../database/settings/settings.ts';
import { localEntries } from '../../platform/localStorage.ts';
import { type Download, requestData, requestList } from '../download.ts';

export const settingsDownloads = {
  async settings(customer, userId, sessionId) {
    const branches = await requestList<ServerRecord>('getSettingsMultiBranchV4', { customer, sessionId });
    if (!branches[0]) throw new Error('The user has no branch.');
    requireOpen(customer);
    await settings.saveMultiple(userId, branches);
    // The download list asks for this before it knows a branch, so the first one's answer counts.
    localEntries.setItem('parallelLoadingEnabled', String(branches[0].parallelLoadingEnabled));
  },

  /** Only after `settings`: the manufacturer's values go into the rows of the branches. */
  async defaultManufacturer(customer, userId, sessionId) {
    const manufacturer = await requestData<ServerRecord>('getDefaultManufacturerV4', { customer, sessionId });
    // Anything that is no error counts as a good reply, and would empty every field.
    if (!manufacturer.id && !manufacturer.name) throw new Error('The server named no manufacturer.');
    requireOpen(customer);
    await settings.saveDefaultManufacturer(userId, manufacturer);
  },

  async manufacturerRevisedChoices(customer, userId, sessionId) {
    const service = 'getAllManufacturerRevisedChoiceCodesV4';
    const choices = await requestList<SentChoice>(service, { customer, sessionId });
    requireOpen(customer);
    await manufRevisedChoises.save(userId, choices);
  },
} satisfies Record<string, Download>;
