import { availableParallelism } from 'node:os';
import { resolve } from 'node:path';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';
import { answerJudgeRequest, missingJudges } from './scripts/judges/programs.mjs';

const executablePath = (await findChromium()) ?? undefined;

/** A folder of real e-invoices for the test that reads them all. They may not be part of the repository. */
const invoices = process.env.PARVELA_INVOICES ? resolve(process.env.PARVELA_INVOICES) : '';

/**
 * The projects run one after another: side by side they take the machine from each other, and tests that wait for the
 * program to answer run out of time. Tabs and walks each drive a browser of several processes.
 */
const BROWSERS = Number(process.env.PARVELA_JOBS) || Math.max(1, Math.floor(availableParallelism() / 2));

/** A busy machine may take its time; a limit costs some only where a test fails. */
const PATIENT = { expect: { poll: { timeout: 60_000 } }, hookTimeout: 120_000 };

/** `*.test.ts` runs in Node, `*.browser.test.ts(x)` in a real Chromium, `e2e/*.test.ts` walks through the built program. */
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          environment: 'node',
          include: ['src/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: ['**/*.browser.test.*'],
          setupFiles: ['scripts/judges/node-setup.ts'],
          testTimeout: 120_000,
          ...PATIENT,
          sequence: { groupOrder: 0 },
        },
      },
      {
        extends: './vite.config.ts',
        // Whatever the program imports is bundled before the first test; found later, it would reload a running one.
        optimizeDeps: {
          entries: ['src/**/*.{ts,tsx}', '!src/{main,preload}/**', '!src/**/*.test.ts', 'src/**/*.browser.test.ts'],
        },
        server: { fs: { allow: ['.', ...(invoices ? [invoices] : [])] } },
        test: {
          name: 'browser',
          env: { PARVELA_INVOICES: invoices, PARVELA_MISSING_JUDGES: missingJudges().join(' ') },
          include: ['{src,scripts}/**/*.browser.test.{ts,tsx}'],
          setupFiles: ['scripts/empty-device.ts', 'scripts/judges/browser-setup.ts'],
          testTimeout: 180_000,
          ...PATIENT,
          maxWorkers: BROWSERS,
          sequence: { groupOrder: 1 },
          browser: {
            enabled: true,
            connectTimeout: 300_000,
            headless: true,
            screenshotFailures: false,
            commands: { askJudge: (_, request) => answerJudgeRequest(request) },
            provider: playwright({ launchOptions: { executablePath, timeout: 120_000 } }),
            instances: [{ browser: 'chromium' }],
            // By its name a field would be lost when it gets another one between the question and the key.
            locators: { testIdAttribute: 'data-element-id' },
          },
        },
      },
      {
        test: {
          name: 'walks',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['e2e/serve-program.ts'],
          setupFiles: ['scripts/judges/node-setup.ts'],
          // On a slow laptop an errand from the scan to the archive takes three minutes.
          testTimeout: 600_000,
          ...PATIENT,
          maxWorkers: BROWSERS,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
