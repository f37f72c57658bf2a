/**
 * The settings that differ between builds: addresses, the passphrase of the local databases, codes of single customers.
 * They come from the environment files beside package.json; `.env.example` explains each.
 */
const text = (value: unknown) => String(value ?? '');

/**
 * Empty in a release, which must not contain these addresses. The build replaces each `import.meta.env.NAME` by its
 * value, and removes the unused branch. Code that used `import.meta.env` as a whole would put every value into the app.
 */
const testServerAddresses =
  import.meta.env.VITE_DEVELOPMENT === 'true'
    ? {
        testProxy: text(import.meta.env.VITE_TEST_PROXY),
        developmentProxy: text(import.meta.env.VITE_DEVELOPMENT_PROXY),
        testWebHost: text(import.meta.env.VITE_TEST_WEB_HOST),
      }
    : { testProxy: '', developmentProxy: '', testWebHost: '' };

export const buildSettings = {
  productionProxy: text(import.meta.env.VITE_PRODUCTION_PROXY),
  ...testServerAddresses,
  databasePassphrase: text(import.meta.env.VITE_DATABASE_PASSPHRASE),
  singleSignOnPlaceholder: text(import.meta.env.VITE_SINGLE_SIGN_ON_PLACEHOLDER),
  identityProviderOrigin: text(import.meta.env.VITE_IDENTITY_PROVIDER_ORIGIN),
  /** Address of the public registry of physicians. The app searches the registry through the server. */
  physicianRegistry: text(import.meta.env.VITE_PHYSICIAN_REGISTRY),
  /** Codes, joined by ",", of the customers whose scanners start with the parsing method "Modification 001". */
  modification001Customers: text(import.meta.env.VITE_MODIFICATION_001_CUSTOMERS),
  /** True if the app shows the pages and switches that only its developers may see. */
  development: import.meta.env.DEV || import.meta.env.VITE_DEVELOPMENT === 'true',
};
