/**
 * What differs from one build to the next: addresses, the passphrase of the local databases, codes of single
 * customers. The values come from the environment files beside package.json; `.env.example` explains each.
 */
const environment = import.meta.env as Record<string, string | boolean | undefined>;

function setting(name: string): string {
  return String(environment[`VITE_${name}`] ?? '');
}

export const buildSettings = {
  productionProxy: setting('PRODUCTION_PROXY'),
  testProxy: setting('TEST_PROXY'),
  developmentProxy: setting('DEVELOPMENT_PROXY'),
  testWebHost: setting('TEST_WEB_HOST'),
  databasePassphrase: setting('DATABASE_PASSPHRASE'),
  singleSignOnPlaceholder: setting('SINGLE_SIGN_ON_PLACEHOLDER'),
  identityProviderOrigin: setting('IDENTITY_PROVIDER_ORIGIN'),
  /** Where the public registry of physicians is searched. The server asks it for the app. */
  physicianRegistry: setting('PHYSICIAN_REGISTRY'),
  /** Customers whose scanners start with the parsing method "Modification 001", joined by ",". */
  modification001Customers: setting('MODIFICATION_001_CUSTOMERS'),
  /** Pages and switches that only the people who build the app see. */
  development: environment.DEV === true || setting('DEVELOPMENT') === 'true',
};
