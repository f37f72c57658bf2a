/**
 * Downloads the settings of the user's branches. The errors contain no message for the user, because the callers add
 * their own messages.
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
    // Store the value of the first branch separately, because the page with the downloads needs it before a branch is
    // known.
    localEntries.setItem('parallelLoadingEnabled', String(branches[0].parallelLoadingEnabled));
  },

  /** Must run after `settings`: this download writes the manufacturer's values into the rows of the branches. */
  async defaultManufacturer(customer, userId, sessionId) {
    const manufacturer = await requestData<ServerRecord>('getDefaultManufacturerV4', { customer, sessionId });
    // Reject an empty reply, because it would clear all fields of the manufacturer.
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
