/** The program's place in the system: the print dialog's PDF menu on macOS, and the program for PDF files. */

import { execFile } from 'node:child_process';
import { lstat, mkdir, rm, symlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import type { DefaultAppStatus, ServiceStatus } from '../preload/bridge.ts';
import { PRODUCT_NAME } from './identity.ts';

const PDF_SERVICE_NAME = 'In Parvela öffnen';
/**
 * In milliseconds. A command still running then is killed, and the promise of `runCommand`
 * rejects.
 */
const COMMAND_TIMEOUT = 10_000;

type RunCommand = (program: string, args: string[]) => Promise<string>;

/** Started directly, without a shell. Gives what it printed. */
export const runCommand: RunCommand = async (program, args) =>
  (await promisify(execFile)(program, args, { timeout: COMMAND_TIMEOUT, killSignal: 'SIGKILL' })).stdout;

/** The application bundle that an executable lies in. */
function appBundle(executable: string): string | null {
  // The lazy match stops at the first `.app` that ends a path segment, so a bundle nested in
  // another gives the outer one. `/Programme/Parvela.app/Contents/MacOS/Parvela` gives
  // `/Programme/Parvela.app`; `/usr/bin/electron` gives null.
  return executable.match(/^.*?\.app(?=\/|$)/)?.[0] ?? null;
}

interface SystemSettings {
  os: string;
  executable: string;
  home: string;
  run: RunCommand;
  openExternal: (address: string) => Promise<void>;
}

interface SystemPlace {
  serviceStatus(): Promise<ServiceStatus>;
  installService(): Promise<ServiceStatus>;
  removeService(): Promise<ServiceStatus>;
  defaultStatus(): Promise<DefaultAppStatus>;
  chooseDefault(): Promise<DefaultAppStatus>;
}

export function systemPlace({ os, executable, home, run, openExternal }: SystemSettings): SystemPlace {
  // Null outside macOS and when the program doesn't run from a bundle; `installService` then
  // refuses, as there is nothing to link to.
  const bundle = os === 'darwin' ? appBundle(executable) : null;
  const servicePath = join(home, 'Library', 'PDF Services', PDF_SERVICE_NAME);

  async function serviceStatus(): Promise<ServiceStatus> {
    if (os !== 'darwin') return { supported: false, installed: false };
    // Also a link to a program that is gone: it can still be removed.
    const installed = await lstat(servicePath).then(
      () => true,
      () => false,
    );
    // The two values are independent: a program run outside a bundle can't install the entry, yet
    // may find one and remove it.
    return { supported: bundle !== null, installed };
  }

  async function defaultStatus(): Promise<DefaultAppStatus> {
    if (os !== 'linux') return { platform: os, isDefault: null };
    // A query that fails, for instance because `xdg-mime` is missing, counts as not being the
    // default.
    const program = await run('xdg-mime', ['query', 'default', 'application/pdf']).catch(() => '');
    return { platform: os, isDefault: /parvela/i.test(program) };
  }

  return {
    serviceStatus,
    async installService() {
      if (!bundle) {
        throw new Error('Den PDF-Dienst gibt es unter macOS, wenn Parvela als Programm installiert ist.');
      }
      await mkdir(dirname(servicePath), { recursive: true });
      // `symlink` fails when the name is taken, so an older link has to go first. With `force`, a
      // missing one is no error.
      await rm(servicePath, { force: true });
      await symlink(bundle, servicePath);
      return serviceStatus();
    },
    async removeService() {
      // Removes the link itself; the bundle it leads to stays.
      await rm(servicePath, { force: true });
      return serviceStatus();
    },
    defaultStatus,
    async chooseDefault() {
      if (os === 'win32') {
        await openExternal(`ms-settings:defaultapps?registeredAppUser=${encodeURIComponent(PRODUCT_NAME)}`);
      } else if (os === 'linux') {
        // A failure isn't reported here. The status queried below shows whether the change took
        // effect.
        await run('xdg-mime', ['default', 'parvela.desktop', 'application/pdf']).catch(() => {});
      }
      // On Windows this is null even after the settings open, because the choice is then still the
      // person's.
      return defaultStatus();
    },
  };
}
