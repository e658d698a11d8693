/*
 * Checks `systemPlace` for three systems on one machine, since the system's name, the home folder
 * and the commands are all passed in. The macOS part makes and removes a real link in a temporary
 * home. The Linux and Windows parts replace the command and the opening of addresses with
 * functions that record what they were given.
 */
import { mkdtempSync, readlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { systemPlace } from './system.ts';

const home = mkdtempSync(join(tmpdir(), 'parvela-home-'));
const settings = { home, run: async () => '', openExternal: async () => {} };

test('the print dialog’s entry points to the program, and can be removed when that is gone', async () => {
  const executable = '/Programme/Parvela.app/Contents/MacOS/Parvela';
  const mac = systemPlace({ ...settings, os: 'darwin', executable });
  expect(await mac.serviceStatus()).toEqual({ supported: true, installed: false });
  await mac.installService();
  // Installing twice must work, as the second call replaces the link that the first one made.
  expect(await mac.installService()).toEqual({ supported: true, installed: true });
  // The link leads to the bundle, not to the executable inside it. The target needn't exist for
  // the link to count as installed.
  expect(readlinkSync(join(home, 'Library/PDF Services/In Parvela öffnen'))).toBe('/Programme/Parvela.app');
  expect(await mac.removeService()).toEqual({ supported: true, installed: false });
  expect(await mac.removeService()).toEqual({ supported: true, installed: false });

  const fromSources = systemPlace({ ...settings, os: 'darwin', executable: '/usr/bin/electron' });
  await expect(fromSources.installService()).rejects.toThrow('wenn Parvela als Programm installiert ist');
});

test('Linux keeps the program for PDF files, Windows is asked to show its settings', async () => {
  let program = 'viewer.desktop';
  // Acts like `xdg-mime`: `default` stores the name that follows, and `query` falls through to the
  // return, which gives the stored one.
  const run = async (_program: string, [verb, name]: string[]) => {
    if (verb === 'default') program = name;
    return program;
  };
  const linux = systemPlace({ ...settings, os: 'linux', executable: '', run });
  expect(await linux.defaultStatus()).toEqual({ platform: 'linux', isDefault: false });
  expect(await linux.chooseDefault()).toEqual({ platform: 'linux', isDefault: true });

  const opened: string[] = [];
  const openExternal = async (address: string) => void opened.push(address);
  const windows = systemPlace({ ...settings, os: 'win32', executable: '', openExternal });
  expect(await windows.chooseDefault()).toEqual({ platform: 'win32', isDefault: null });
  expect(opened).toEqual(['ms-settings:defaultapps?registeredAppUser=Parvela']);
});
