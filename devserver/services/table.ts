/** All services that the sample company answers, by their names. */
import { caseDownloadServices } from './caseDownload.ts';
import { caseUploadServices } from './caseUpload.ts';
import { documentServices } from './documents.ts';
import { downloadCountServices } from './downloadCounts.ts';
import { inventoryCountServices } from './inventoryCounts.ts';
import { kitCheckServices } from './kitChecks.ts';
import { photoServices } from './photos.ts';
import { pricingServices } from './pricing.ts';
import { referenceListServices } from './referenceLists.ts';
import { reportServices } from './reports.ts';
import type { Services } from './service.ts';
import { signInServices } from './signIn.ts';
import { usageServices } from './usage.ts';

/**
 * Merges the service groups into one flat object when the module loads, so a key such as
 * `updateCaseUsageItemsV2` from `usageServices` becomes a key here. Names must be unique across
 * the groups: if two share a name, the group spread later silently replaces the earlier one's
 * service. A new group has to be imported and spread here too, and keys added to a group after
 * loading do not appear.
 */
export const services: Services = {
  ...signInServices,
  ...referenceListServices,
  ...downloadCountServices,
  ...caseDownloadServices,
  ...caseUploadServices,
  ...kitCheckServices,
  ...usageServices,
  ...pricingServices,
  ...photoServices,
  ...documentServices,
  ...inventoryCountServices,
  ...reportServices,
};
