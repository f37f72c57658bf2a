/**
 * What differs from one build to the next: addresses, the passphrase of the local databases, codes of single
 * customers. The values come from the environment files beside package.json; `.env.example` explains each.
 */
const text = (value: unknown) => String(value ?? '');

/**
 * A release gets neither. The build knows this condition, and each setting by its full name; of the environment as a
 * whole it would put every value into the app.
 */
const ofTestServers =
  import.meta.env.VITE_DEVELOPMENT === 'true'
    ? {
        testProxy: text(import.meta.env.VITE_TEST_PROXY),
        developmentProxy: text(import.meta.env.VITE_DEVELOPMENT_PROXY),
        testWebHost: text(import.meta.env.VITE_TEST_WEB_HOST),
      }
    : { testProxy: '', developmentProxy: '', testWebHost: '' };

export const buildSettings = {
  productionProxy: text(import.meta.env.VITE_PRODUCTION_PROXY),
  ...ofTestServers,
  databasePassphrase: text(import.meta.env.VITE_DATABASE_PASSPHRASE),
  singleSignOnPlaceholder: text(import.meta.env.VITE_SINGLE_SIGN_ON_PLACEHOLDER),
  identityProviderOrigin: text(import.meta.env.VITE_IDENTITY_PROVIDER_ORIGIN),
  /** Where the public registry of physicians is searched. The server asks it for the app. */
  physicianRegistry: text(import.meta.env.VITE_PHYSICIAN_REGISTRY),
  /** Customers whose scanners start with the parsing method "Modification 001", joined by ",". */
  modification001Customers: text(import.meta.env.VITE_MODIFICATION_001_CUSTOMERS),
  /** Pages and switches that only the people who build the app see. */
  development: import.meta.env.DEV || import.meta.env.VITE_DEVELOPMENT === 'true',
};
