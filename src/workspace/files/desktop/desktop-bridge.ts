/** What the desktop host offers the interface. Its presence is the one test for running inside the desktop program. */

import { type DesktopBridge, orgFolder } from '../../../preload/bridge.ts';

export const desktopBridge = (globalThis as { parvelaDesktop?: DesktopBridge }).parvelaDesktop;

/** Where an organisation puts its policy, in words that end a sentence. Without a platform the program runs in a browser. */
export function policyFolderText(platform: string | undefined): { on: string; into: string } {
  if (!platform) return { on: 'neben der App', into: 'neben die App' };
  const folder = orgFolder(platform);
  return { on: `im Ordner ${folder}`, into: `in den Ordner ${folder}` };
}
