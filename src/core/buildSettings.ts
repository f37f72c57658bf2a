/** The settings of a build, from the environment files beside package.json. `.env.example` explains each setting. */
const text = (value: unknown) => String(value ?? '');

/**
 * The addresses of the test servers. The build tool removes them from a release, because the condition is false there.
 * Never use `import.meta.env` without a name: the build tool would then put all settings into the app.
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
  /** The address of the public registry of physicians, which the app searches through the server. */
  physicianRegistry: text(import.meta.env.VITE_PHYSICIAN_REGISTRY),
  /** Codes, joined by ",", of the companies for which "Modification 001" is the usual method of reading barcodes. */
  modification001Customers: text(import.meta.env.VITE_MODIFICATION_001_CUSTOMERS),
  /** True if the app shows the pages and switches for its developers. */
  development: import.meta.env.DEV || import.meta.env.VITE_DEVELOPMENT === 'true',
};
