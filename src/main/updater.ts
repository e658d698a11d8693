/**
 * Looks for new versions and installs them when asked. The update service checks each download against its checksum,
 * and on Windows and macOS against the publisher's signature; nothing here switches that off.
 */

import type { UpdateState } from '../preload/bridge.ts';
import { messageOf } from './log.ts';
import type { UpdateService } from './platform.ts';

const EVERY_MS = 6 * 60 * 60 * 1000;
const RESTART_DELAY = 1200;

/** Only an HTTPS address is a feed. The build puts the setting's value in place of the name. */
export function updateFeedUrl(setting = process.env.PARVELA_UPDATE_URL): string {
  const address = setting?.trim() ?? '';
  return address.startsWith('https://') ? address : '';
}

interface UpdaterSettings {
  packaged: boolean;
  feed: string;
  log: (message: string) => void;
  announce: (state: UpdateState) => void;
  load: () => Promise<UpdateService | undefined>;
  window: {
    /** False when the person stays with unsaved work. */
    close(): Promise<boolean>;
    /** The installer didn't start after all. */
    reopen(): void;
  };
}

export interface Updater {
  state(): UpdateState;
  check(): void;
  install(): void;
}

export function setupUpdater({ packaged, feed, log, announce, load, window }: UpdaterSettings): Updater {
  let state: UpdateState = { phase: 'off' };
  let installWhenReady = false;
  let restarting = false;
  let service: UpdateService | undefined;
  const logError = (error: unknown) => log(`updater: ${messageOf(error)}`);
  const set = (next: UpdateState) => {
    state = next;
    announce(next);
  };

  /** The installer ends whatever still runs, so the window goes first. */
  async function restart() {
    if (restarting) return;
    restarting = await window.close();
    if (restarting) service?.quitAndInstall(true, true);
  }

  function check() {
    if (state.phase !== 'downloading' && state.phase !== 'ready') service?.checkForUpdates().catch(logError);
  }

  function install() {
    if (state.phase === 'ready') {
      void restart();
    } else if (state.phase === 'available' || state.phase === 'downloading') {
      installWhenReady = true;
      if (state.phase === 'available') service?.downloadUpdate().catch(logError);
    }
  }

  async function start() {
    if (!feed) return log('updater: no PARVELA_UPDATE_URL at build time, staying off');
    if (!packaged) return log('updater: not a packaged build, staying off');
    const updates = await load();
    if (!updates) return log('updater: electron-updater did not hand one over');
    updates.logger = null;
    updates.autoDownload = false;
    updates.autoInstallOnAppQuit = true;
    updates.setFeedURL({ provider: 'generic', url: feed });
    service = updates;
    set({ phase: 'idle' });
    updates.on('error', (error) => {
      logError(error);
      installWhenReady = false;
      if (restarting) window.reopen();
      restarting = false;
      // Not "current": nobody knows whether it is.
      set({ phase: 'idle' });
    });
    updates.on('checking-for-update', () => set({ phase: 'checking' }));
    updates.on('update-available', ({ version }) => set({ phase: 'available', version }));
    updates.on('update-not-available', () => set({ phase: 'current' }));
    updates.on('download-progress', ({ percent }) =>
      set({ phase: 'downloading', version: state.version ?? '', percent }),
    );
    updates.on('update-downloaded', ({ version }) => {
      set({ phase: 'ready', version });
      if (installWhenReady) setTimeout(() => void restart(), RESTART_DELAY);
      installWhenReady = false;
    });
    log(`updater: checking ${feed}`);
    check();
    setInterval(check, EVERY_MS).unref();
  }

  void start().catch(logError);
  return { state: () => state, check, install };
}
