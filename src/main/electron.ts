/** Binds the host to Electron. Decisions live in the host; this only passes them on. */

import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { app, BrowserWindow, dialog, ipcMain, Menu, protocol, screen, session, shell } from 'electron';
import { startHost } from './main.ts';
import type { HostWindow, Platform, WindowEvents } from './platform.ts';

/**
 * The hooks in setRequestRules share this pattern, so that an id noted on sending is also in the
 * range of those that see it answered or fail.
 */
const HTTPS = { urls: ['https://*/*'] };

/** The lock carries the files: the command line that another start hands over has been reordered and mixed with switches. */
const filesOf = (data: unknown): string[] => {
  // Nothing about the shape is taken for granted: null, a missing list or another kind of value
  // gives an empty list, and { files: ['/a.pdf', 3] } gives ['/a.pdf'].
  const files = (data as { files?: unknown } | null)?.files;
  return Array.isArray(files) ? files.filter((file) => typeof file === 'string') : [];
};

// Left alone, the spell checker fetches its dictionary from a third party at every start.
app.on('session-created', (created) => {
  created.setSpellCheckerDictionaryDownloadURL(`${pathToFileURL(join(process.resourcesPath, 'dictionaries'))}/`);
});

// Without it Linux offers no voice for reading aloud.
if (process.platform === 'linux') app.commandLine.appendSwitch('enable-speech-dispatcher');

/**
 * The host knows only HostWindow, but dialogs need the BrowserWindow behind it. Filled by
 * hostWindow alone; the weak key lets an entry go once nobody holds its HostWindow.
 */
const windows = new WeakMap<HostWindow, BrowserWindow>();

function wireWindow(window: BrowserWindow, events: WindowEvents): void {
  const page = window.webContents;
  window.once('ready-to-show', events.painted);
  window.on('close', events.closing);
  window.on('closed', events.closed);
  page.on('did-finish-load', events.loaded);
  page.on('did-fail-load', (_event, code, description, address, isMainFrame) => {
    if (isMainFrame) events.loadFailed(code, description, address);
  });
  // Not for frames: the one that prints loads an address of another kind.
  page.on('will-navigate', (event) => {
    if (!events.navigating(event.url)) event.preventDefault();
  });
  page.on('will-attach-webview', (event) => event.preventDefault());
  // Here preventing means that the page's wish to stay is ignored.
  page.on('will-prevent-unload', (event) => {
    if (events.leaving()) event.preventDefault();
  });
  // No page gets a window of its own: the address goes to the host, which decides what becomes of
  // it, and the request is denied either way.
  page.setWindowOpenHandler(({ url }) => {
    events.windowRefused(url);
    return { action: 'deny' };
  });
}

function hostWindow(window: BrowserWindow): HostWindow {
  const page = window.webContents;
  const host: HostWindow = {
    // A failed load also arrives as did-fail-load, where it is handled. The empty catch keeps the
    // same failure from becoming an unhandled rejection.
    load: (address) => void window.loadURL(address).catch(() => {}),
    isLoading: () => page.isLoadingMainFrame(),
    send: (channel, content) => {
      // News for the page, such as the state of an update, can come after its window has gone, and
      // a destroyed window's page can't be used.
      if (!window.isDestroyed()) page.send(channel, content);
    },
    run: (script) => page.executeJavaScript(script),
    normalBounds: () => window.getNormalBounds(),
    isMaximized: () => window.isMaximized(),
    toggleMaximized: () => (window.isMaximized() ? window.unmaximize() : window.maximize()),
    bringForward: () => {
      if (window.isMinimized()) window.restore();
      window.show();
      window.focus();
    },
    show: () => window.show(),
    close: () => window.close(),
  };
  windows.set(host, window);
  return host;
}

/**
 * Plain values are read once, while this module loads; what can change or has to wait for the
 * runtime is a function. argvSkip passes over what isn't the person's: the first two of "electron
 * . a.pdf", only the first of an installed program's "parvela a.pdf".
 */
const electronPlatform: Platform = {
  os: process.platform,
  version: app.getVersion(),
  packaged: app.isPackaged,
  runtimeVersions: { electron: process.versions.electron, chrome: process.versions.chrome },
  argv: process.argv,
  argvSkip: process.defaultApp ? 2 : 1,
  workingDirectory: process.cwd(),
  interfaceFolder: join(app.getAppPath(), 'app'),
  bridgeScript: join(app.getAppPath(), 'host', 'preload.js'),

  dataFolder: () => app.getPath('userData'),
  setDataFolder: (folder) => app.setPath('userData', folder),
  locale: () => app.getLocale(),
  workAreas: () => {
    const primary = screen.getPrimaryDisplay();
    const others = screen.getAllDisplays().filter(({ id }) => id !== primary.id);
    return [primary, ...others].map(({ workArea }) => workArea);
  },
  registerScheme: (scheme) => protocol.registerSchemesAsPrivileged([scheme]),
  // True for the first instance. For a later one it is false, and by then the files have gone to
  // the first, which gets them with second-instance.
  takeLock: (files) => app.requestSingleInstanceLock({ files }),
  onSecondStart: (listener) => {
    app.on('second-instance', (_event, _argv, _folder, data) => listener(filesOf(data)));
  },
  onOpenFile: (listener) => {
    app.on('open-file', (event, file) => {
      event.preventDefault();
      listener(file);
    });
  },
  onActivate: (listener) => void app.on('activate', listener),
  onAllClosed: (listener) => void app.on('window-all-closed', listener),
  whenReady: () => app.whenReady(),
  finishBeforeQuit: (unfinished) => {
    // Quitting comes by here again after the work: the first pass holds it and waits, the next
    // asks anew, and the program ends once unfinished gives null. The promise has to resolve, or
    // quit isn't called again.
    app.on('will-quit', (event) => {
      const work = unfinished();
      if (!work) return;
      event.preventDefault();
      void work.then(() => app.quit());
    });
  },
  quit: () => app.quit(),
  // Ends at once, without will-quit, so the wait in finishBeforeQuit doesn't apply.
  exit: (code) => app.exit(code),

  serve: (scheme, handler) => protocol.handle(scheme, handler),
  setPermissionRule: (isGranted) => {
    // Chromium asks in two ways, by a request and by a check that wants its answer at once. One
    // rule for both keeps them from contradicting each other.
    session.defaultSession.setPermissionRequestHandler((_page, permission, answer) => answer(isGranted(permission)));
    session.defaultSession.setPermissionCheckHandler((_page, permission) => isGranted(permission));
    // Comes when the person picks a folder such as "Dokumente" or "Downloads". Unanswered, the picker never returns.
    session.defaultSession.on('file-system-access-restricted', (_event, _place, answer) =>
      answer(isGranted('fileSystem') ? 'allow' : 'deny'),
    );
  },
  setRequestRules: (rules) => {
    const { webRequest } = session.defaultSession;
    webRequest.onBeforeSendHeaders(HTTPS, ({ id, requestHeaders }, answer) => {
      rules.sending(id, requestHeaders);
      answer({});
    });
    webRequest.onHeadersReceived(HTTPS, ({ id, method, responseHeaders }, answer) => {
      const changed = rules.received(id, method, responseHeaders ?? {});
      answer(changed ? { responseHeaders: changed.headers, statusLine: changed.statusLine } : {});
    });
    webRequest.onErrorOccurred(HTTPS, ({ id }) => rules.ended(id));
  },
  onDownloadFailed: (listener) => {
    session.defaultSession.on('will-download', (_event, item) => {
      // The save path is empty as long as no place was chosen; the suggested name then stands in.
      const fail = () => listener(basename(item.getSavePath()) || item.getFilename());
      item.once('done', (_done, state) => state === 'interrupted' && fail());
      // A full disk counts as a pause, after which the page could go on. It doesn't.
      item.on('updated', (_update, state) => {
        // Cancelling ends the download with the state cancelled, which the listener for done
        // ignores, so that one failure is reported once.
        if (state !== 'interrupted') return;
        fail();
        item.cancel();
      });
    });
  },
  handle: (channel, answer) => {
    ipcMain.handle(channel, (event, ...content) => answer(event.senderFrame?.url ?? '', ...content));
  },
  listen: (channel, listener) => void ipcMain.on(channel, (event) => listener(event.senderFrame?.url ?? '')),

  createWindow: (options, events) => {
    const window = new BrowserWindow(options);
    window.setMenuBarVisibility(false);
    wireWindow(window, events);
    return hostWindow(window);
  },
  setMenu: (menu) => Menu.setApplicationMenu(Menu.buildFromTemplate(menu)),
  setAboutPanel: (applicationName, applicationVersion, copyright) => {
    if (process.platform === 'darwin') app.setAboutPanelOptions({ applicationName, applicationVersion, copyright });
  },
  ask: (window, question) => dialog.showMessageBoxSync(windows.get(window)!, question),
  showMessage: (window, message) => {
    // Without a window, or with one not made here, the message stands alone rather than attached
    // to a parent.
    const parent = window && windows.get(window);
    void (parent ? dialog.showMessageBox(parent, message) : dialog.showMessageBox(message));
  },
  chooseFiles: async (window, options) => (await dialog.showOpenDialog(windows.get(window)!, options)).filePaths,
  choosePlace: async (window, options) => (await dialog.showSaveDialog(windows.get(window)!, options)).filePath,
  openExternal: (address) => shell.openExternal(address),
  loadUpdateService: async () => (await import('electron-updater')).autoUpdater,
};

startHost(electronPlatform);
