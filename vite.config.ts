import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { codeSplitting } from './scripts/chunks.mjs';
import { copyEngineData } from './scripts/engine-data.mjs';
import { engineStyles } from './scripts/engine-styles.mjs';
import { firstDocument } from './scripts/first-document.mjs';
import { licences } from './scripts/licences.mjs';
import { offlineWorker } from './scripts/offline-worker.mjs';
import { invoiceSchemas } from './scripts/schemas.mjs';
import { trustList } from './scripts/trust-list.mjs';

copyEngineData();

/** Off for test runs against a working tree that others are changing: the server then keeps what it first read. */
const followChanges = process.env.PARVELA_FOLLOW !== 'off';

export default defineConfig({
  plugins: [react(), tailwindcss(), invoiceSchemas(), trustList(), licences(), offlineWorker(), firstDocument()],
  css: { postcss: { plugins: [engineStyles()] } },
  cacheDir: process.env.PARVELA_CACHE ?? 'node_modules/.vite',
  server: { host: '127.0.0.1', hmr: followChanges ? undefined : false, watch: followChanges ? undefined : null },
  // Found only when the first invoice is checked; bundling it then would reload the page.
  optimizeDeps: { exclude: ['xmllint-wasm'] },
  // The address of the account service, built in; without it the program asks where it was loaded from.
  envPrefix: ['VITE_', 'PARVELA_ACCOUNT_URL'],
  build: {
    target: 'es2023',
    chunkSizeWarningLimit: 1500,
    // People who only want to see the program build it too.
    rolldownOptions: {
      checks: { bundlerTimings: false, ineffectiveDynamicImport: false },
      preserveEntrySignatures: 'allow-extension',
      output: { codeSplitting: codeSplitting() },
    },
  },
  worker: { format: 'es' },
});
