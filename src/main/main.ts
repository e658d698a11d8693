/** The host of the desktop program: one instance, one window, and the files that come from outside. */

import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import { CHANNELS, type DesktopBridge, type OpenedFile } from '../preload/bridge.ts';
import { startBootProbe } from './boot-probe.ts';
import { argument, filesFromArgv } from './files/argv.ts';
import { type OpenedFiles, openedFiles } from './files/opened-files.ts';
import { unfinishedWrites } from './files/replace-file.ts';
import { APP_ORIGIN, APP_SCHEME, PRODUCT_NAME, PUBLISHER } from './identity.ts';
import { answerRequests, takeMessages } from './ipc.ts';
import { log } from './log.ts';
import { appRequestRules } from './page/cors.ts';
import { orgDir } from './page/org-dir.ts';
import { isPermissionGranted } from './page/permissions.ts';
import { appProtocolHandler } from './page/protocol.ts';
import type { HostWindow, Platform } from './platform.ts';
import { runCommand, systemPlace } from './system.ts';
import { setupUpdater, type Updater, updateFeedUrl } from './updater.ts';
import { showAbout } from './window/about.ts';
import { showDownloadFailure } from './window/download-failure.ts';
import { buildMenu } from './window/menu.ts';
import { type Language, pickLanguage } from './window/strings.ts';
import { createWindow } from './window/window.ts';

/** Call it before the runtime is ready: the scheme has to be known by then. */
export function startHost(platform: Platform): void {
  const { argv } = platform;
  platform.registerScheme({
    scheme: APP_SCHEME,
    privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true, codeCache: true },
  });
  const profile = argument(argv, 'test-profile');
  // Before the lock and the key file: Electron ties the lock to this folder, so a test profile
  // runs beside the person's own program, with tickets of its own.
  if (profile) platform.setDataFolder(profile);
  const files = filesFromArgv(argv, platform.argvSkip, platform.workingDirectory);
  // Without the lock the files have already gone to the running instance, and this one ends before
  // it makes a window.
  if (platform.takeLock(files)) runHost(platform, files);
  else platform.quit();
}

/** Answers what the interface asks of the system and of its own files. */
function offerServices(platform: Platform, opened: OpenedFiles, updater: Updater): void {
  const system = systemPlace({
    os: platform.os,
    executable: process.execPath,
    home: homedir(),
    run: runCommand,
    openExternal: platform.openExternal,
  });
  // The methods of opened are passed without their object; that works because they don't use this,
  // only what openedFiles holds for them.
  answerRequests(platform, {
    [CHANNELS.reread]: opened.reread,
    [CHANNELS.look]: opened.look,
    [CHANNELS.save]: opened.save,
    [CHANNELS.serviceStatus]: system.serviceStatus,
    [CHANNELS.serviceInstall]: system.installService,
    [CHANNELS.serviceRemove]: system.removeService,
    [CHANNELS.defaultStatus]: system.defaultStatus,
    [CHANNELS.defaultChoose]: system.chooseDefault,
    [CHANNELS.currentUpdate]: updater.state,
  });
  takeMessages(platform, { [CHANNELS.updateCheck]: updater.check, [CHANNELS.updateInstall]: updater.install });
}

/**
 * Listeners for files are set first, since a file can arrive before the runtime is ready; the rest
 * is set up after whenReady. What arrives too early waits in pending or isOpenWanted until the
 * page has loaded.
 */
function runHost(platform: Platform, ownFiles: string[]): void {
  const opened = openedFiles(join(platform.dataFolder(), 'file-tickets.key'));
  /** Files that came while the window was missing or its page was loading. */
  const pending: OpenedFile[] = [];
  /** The menu's "open", likewise. */
  let isOpenWanted = false;
  let language: Language = 'en';
  let ready = false;
  // painted and loaded belong to this window: showInterface resets both whenever it makes another.
  let window: HostWindow | null = null;
  let painted = false;
  let loaded = false;
  let probe = () => {};
  /** Set while the host itself closes the window: the program then goes on without one. */
  let closeAnswer: ((closed: boolean) => void) | null = null;

  let hasProtectedChanges = false;
  const noteProtectedChanges = (exist: unknown) => {
    // Comes from the page unchecked: only a real true counts.
    hasProtectedChanges = exist === true;
  };

  function showInterface(): HostWindow {
    painted = false;
    loaded = false;
    const created = createWindow(platform, language, {
      painted: () => {
        painted = true;
      },
      loaded: () => {
        loaded = true;
        if (isOpenWanted) created.send(CHANNELS.openRequest);
        isOpenWanted = false;
        // splice empties the list while handing it over, so that a reload of the page, which comes
        // by here again, doesn't open the files twice.
        if (pending.length > 0) created.send(CHANNELS.openFiles, pending.splice(0));
        probe();
      },
      hasProtectedChanges: () => hasProtectedChanges,
      stayed: () => {
        closeAnswer?.(false);
        closeAnswer = null;
      },
      closed: () => {
        // A window that closes late must not wipe out its successor.
        if (window === created) window = null;
        // Unlike in stayed, closeAnswer is kept: onAllClosed comes next and would quit the program
        // if it found none. reopen clears it.
        closeAnswer?.(true);
      },
    });
    window = created;
    created.load(`${APP_ORIGIN}/`);
    return created;
  }

  async function open(paths: readonly string[]) {
    // Reading can take long, so ready, window and loaded are looked at afterwards, as they are
    // then.
    const files = await opened.read(paths);
    if (files.length === 0) return;
    if (ready && !window) showInterface();
    // loaded stays true while the page reloads; isLoading notices that, and the files wait until
    // it has loaded again.
    if (window && loaded && !window.isLoading()) window.send(CHANNELS.openFiles, files);
    else pending.push(...files);
    // Before its first frame the window would show an empty ground. It comes by itself then.
    if (painted) window?.bringForward();
  }

  function requestOpen() {
    const target = window ?? showInterface();
    if (loaded && !target.isLoading()) target.send(CHANNELS.openRequest);
    else isOpenWanted = true;
  }

  /** What the dialogs show comes from the page. Where they lead comes from the person alone. */
  const fileDialogs = {
    async chooseFiles(options: unknown) {
      const { multiple, filters } = options as Parameters<DesktopBridge['chooseFiles']>[0];
      const several = multiple ? (['multiSelections'] as const) : [];
      // Admitting gives each path its ticket and allows saving to it. After a cancelled dialog the
      // list is empty, and so is the answer.
      return opened.admit(await platform.chooseFiles(window!, { filters, properties: ['openFile', ...several] }));
    },
    async choosePlace(options: unknown) {
      const { name, filters } = options as Parameters<DesktopBridge['choosePlace']>[0];
      const properties = ['createDirectory' as const, 'showOverwriteConfirmation' as const];
      // Of the page's name only the last part counts: ../other/a.pdf becomes a.pdf, so the page
      // can't choose the folder.
      const path = await platform.choosePlace(window!, { defaultPath: basename(name), filters, properties });
      return path ? (await opened.admit([path]))[0] : null;
    },
  };

  const hostedWindow = {
    async close() {
      // Settled by the window's events: stayed gives false, closed gives true; without a window it
      // is true at once. closeAnswer is set before the call to close, so that no event can come
      // too early for it.
      const closed = await new Promise<boolean>((resolve) => {
        closeAnswer = resolve;
        if (window) window.close();
        else resolve(true);
      });
      // The page is gone, but saves it asked for may still run; whoever closed the window goes on
      // only after them.
      if (closed) await unfinishedWrites();
      return closed;
    },
    reopen() {
      closeAnswer = null;
      if (!window) showInterface();
    },
  };

  platform.onSecondStart((paths) => void open(paths));
  platform.onOpenFile((path) => void open([path]));
  platform.onAllClosed(() => {
    // On macOS a program lives on without windows. Elsewhere this one does so only while
    // closeAnswer is set.
    if (platform.os !== 'darwin' && !closeAnswer) platform.quit();
  });
  platform.onActivate(() => {
    if (ready && !window) showInterface();
  });
  platform.finishBeforeQuit(unfinishedWrites);

  void platform.whenReady().then(() => {
    language = pickLanguage(platform.locale());
    const folders = { root: platform.interfaceFolder, orgDir: orgDir(platform.os, process.env) };
    platform.serve(APP_SCHEME, appProtocolHandler(folders));
    platform.setPermissionRule(isPermissionGranted);
    platform.setRequestRules(appRequestRules());
    platform.onDownloadFailed((name) => showDownloadFailure(platform, language, window, name));
    const updater = setupUpdater({
      packaged: platform.packaged,
      feed: updateFeedUrl(),
      log,
      // Without a window the news is dropped; a later page can ask by currentUpdate.
      announce: (state) => window?.send(CHANNELS.updateState, state),
      load: platform.loadUpdateService,
      window: hostedWindow,
    });
    offerServices(platform, opened, updater);
    answerRequests(platform, {
      [CHANNELS.protectedChanges]: noteProtectedChanges,
      [CHANNELS.chooseFiles]: fileDialogs.chooseFiles,
      [CHANNELS.choosePlace]: fileDialogs.choosePlace,
    });
    const menu = buildMenu(platform.os, language, {
      open: requestOpen,
      about: () => showAbout(platform, language, window),
      toggleMaximized: () => window?.toggleMaximized(),
    });
    platform.setMenu(menu);
    platform.setAboutPanel(PRODUCT_NAME, platform.version, `© ${PUBLISHER}`);
    if (platform.argv.includes('--test-boot')) {
      // Has to be set before showInterface, whose loaded event calls the probe.
      probe = startBootProbe(platform, () => window, hostedWindow.close);
    }
    // Set before the window is made, and the window made before the files are read: open then
    // finds one and doesn't make a second.
    ready = true;
    showInterface();
    void open(ownFiles);
  });
}
