import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { defineConfig, type Plugin } from 'vite';
import { VitePWA } from 'vite-plugin-pwa';
import { collectLicences, deliverLicences } from './build/licences.ts';
import { tellReleasesApart } from './build/releaseLength.ts';
import { company } from './devserver/vitePlugin.ts';

/** Settings that every build needs. Without them, the app would start, but could not be used. */
const required = [
  'VITE_PRODUCTION_PROXY',
  'VITE_DATABASE_PASSPHRASE',
  'VITE_SINGLE_SIGN_ON_PLACEHOLDER',
  'VITE_IDENTITY_PROVIDER_ORIGIN',
  'VITE_PHYSICIAN_REGISTRY',
];

const refuseMissingSettings: Plugin = {
  name: 'build-settings',
  apply: 'build',
  configResolved({ env, mode }) {
    const isOfExample = (value: string) => mode === 'production' && value.includes('.example.com');
    const missing = required.filter((name) => !env[name] || isOfExample(env[name]));
    if (missing.length === 0) return;
    const text = `Set ${missing.join(', ')} before you build; .env.example says what each is for.`;
    // Vite prints the stack of an error. Print only the message, so that it can be found.
    throw Object.assign(new Error(text), { stack: text });
  },
};

/** What the built page may load and run. The development server needs more, so it does not use this policy. */
const contentSecurityPolicy = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "worker-src 'self'",
  "style-src 'self'",
  // The server has the pictures of signatures at another address.
  "img-src 'self' data: blob: https:",
  "media-src 'self' blob:",
  "connect-src 'self' https:",
  "manifest-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ');

const restrictPage: Plugin = {
  name: 'content-security-policy',
  apply: 'build',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      attrs: { 'http-equiv': 'Content-Security-Policy', content: contentSecurityPolicy },
      injectTo: 'head-prepend',
    },
  ],
};

const digest = (file: string) => `sha256-${createHash('sha256').update(readFileSync(file)).digest('base64')}`;

/** Makes the built app installable. Gives the service worker a list of all files to store, with their digests. */
const installable = VitePWA({
  strategies: 'injectManifest',
  srcDir: 'src',
  filename: 'serviceWorker.ts',
  injectRegister: false,
  injectManifest: {
    rollupFormat: 'iife',
    globPatterns: ['**/*'],
    maximumFileSizeToCacheInBytes: 20_000_000,
  },
  integration: {
    beforeBuildServiceWorker({ injectManifest }) {
      // Remove these entries, because the list already contains all files of the folder.
      delete injectManifest.additionalManifestEntries;
      injectManifest.manifestTransforms = [
        (files) => ({
          manifest: files.map(({ url, size }) => ({
            url,
            size,
            revision: null,
            integrity: digest(join(injectManifest.globDirectory, url)),
          })),
        }),
      ];
    },
    configureCustomSWViteBuild(build) {
      build.logLevel = 'warn';
    },
  },
  manifest: {
    name: 'Trelvo',
    short_name: 'Trelvo',
    description: 'Surgical cases, on line and off line',
    display: 'standalone',
    background_color: '#ffffff',
    theme_color: '#ffffff',
    icons: [
      { src: 'icon-192.png', sizes: '192x192', type: 'image/png' },
      { src: 'icon-512.png', sizes: '512x512', type: 'image/png' },
      { src: 'icon-full-512.png', sizes: '512x512', type: 'image/png', purpose: 'maskable' },
    ],
  },
});

export default defineConfig({
  plugins: [
    company(),
    refuseMissingSettings,
    restrictPage,
    deliverLicences,
    installable,
    tellReleasesApart(),
  ],
  // At `npm start`, the app and the sample company have the same address. It must be 127.0.0.1, because the sign-on
  // page is opened there, and a server at "localhost" may listen at another address.
  server: { host: '127.0.0.1', port: 4041, strictPort: true },
  worker: { format: 'es', plugins: () => [collectLicences] },
  optimizeDeps: { exclude: ['@evolu/sqlite-wasm'] },
  build: { target: 'es2023' },
});
