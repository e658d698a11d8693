/**
 * Stands in for Electron in walks: shows the interface in Chromium, serves the host's own scheme through request
 * routing and carries the bridge's channels. The page lies at an HTTPS address, since Chromium knows no `app` scheme.
 */

import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { BrowserWindowConstructorOptions, MenuItemConstructorOptions, MessageBoxOptions } from 'electron';
import type { BrowserContext, Page, Request } from 'playwright-core';
import { buildHostScript } from '../scripts/desktop-build.mjs';
import { startHost } from '../src/main/main.ts';
import type { RequestHandler } from '../src/main/page/protocol.ts';
import type { HostWindow, Platform, WindowEvents } from '../src/main/platform.ts';
import { launchBrowser } from './program.ts';

/**
 * The host knows its pages by the first address and Chromium by the second. Whatever crosses
 * between them has to be translated, or the host would take its own page for a foreign one.
 */
const APP = 'app://parvela';
const STAND_IN = 'https://parvela.test';
const toApp = (address: string) => address.replace(STAND_IN, APP);
const fromApp = (address: string) => address.replace(APP, STAND_IN);

/** Chromium's permissions under the runtime's names. */
const PERMISSIONS = {
  'clipboard-read': 'clipboard-read',
  'clipboard-sanitized-write': 'clipboard-write',
  geolocation: 'geolocation',
  notifications: 'notifications',
  media: 'microphone',
  midi: 'midi',
};

let bridgeScript: Promise<string> | null = null;

/**
 * Keeps the promise rather than the text, so starts that overlap wait for the same build instead
 * of running one each.
 */
function buildBridgeScript(): Promise<string> {
  bridgeScript ??= (async () => {
    const folder = mkdtempSync(join(tmpdir(), 'parvela-bridge-'));
    await buildHostScript('src/preload/preload.ts', folder, 'preload.js');
    return readFileSync(join(folder, 'preload.js'), 'utf8');
  })();
  return bridgeScript;
}

/** Runs in the page before its scripts. Like the runtime, it lets only copies and functions pass between the worlds. */
function pageSide(script: string, argv: string[], platform: string): string {
  // Init scripts run in frames too, so the first line keeps the bridge to the top window. The
  // preload script becomes the body of a function whose parameters replace require, process and
  // location; it therefore sees the protocol app: although the page lies at HTTPS. pass wraps
  // functions so that arguments and results are copied, waits for promises, and walks through
  // plain objects part by part. Anything else goes through structuredClone, which throws on a
  // function inside an array. tellPage walks over a copy of the listeners, so one may remove
  // itself while it is called.
  return `(() => {
    if (window !== top) return;
    const listeners = new Map();
    const of = (channel) => listeners.get(channel) ?? listeners.set(channel, new Set()).get(channel);
    const call = window.callHost;
    window.tellPage = (channel, content) => { for (const listener of [...of(channel)]) listener({}, content); };
    const ipcRenderer = {
      on: (channel, listener) => of(channel).add(listener),
      off: (channel, listener) => of(channel).delete(listener),
      invoke: (channel, ...content) => call('ask', channel, content),
      send: (channel, ...content) => void call('tell', channel, content),
    };
    const pass = (value) => {
      if (typeof value === 'function') return (...content) => pass(value(...content.map(pass)));
      if (value instanceof Promise) return value.then(pass);
      const plain = value && Object.getPrototypeOf(value) === Object.prototype;
      return plain ? Object.fromEntries(Object.entries(value).map(([name, part]) => [name, pass(part)])) : structuredClone(value);
    };
    const contextBridge = { exposeInMainWorld: (name, bridge) => { window[name] = pass(bridge); } };
    const modules = { electron: { contextBridge, ipcRenderer } };
    const process = { argv: ${JSON.stringify(argv)}, platform: ${JSON.stringify(platform)} };
    ((require, process, location) => {${script}})((name) => modules[name], process, { protocol: 'app:' });
  })()`;
}

export interface DesktopOptions {
  /** What the person gives on the command line, and the folder they are in. */
  args?: string[];
  folder?: string;
  /**
   * Reaches the host as its system and the preload script as process.platform, so both sides
   * agree.
   */
  os?: string;
  locale?: string;
  /** Runs in the page before its scripts, for example to fill its storage. */
  beforePage?: string;
}

/** One computer: what the program leaves here is there at the next start. */
export class Desktop {
  readonly dataFolder = mkdtempSync(join(tmpdir(), 'parvela-desktop-'));
  /** Addresses the system's own programs were given. */
  readonly openedOutside: string[] = [];
  /**
   * Holds questions that wait for an answer as well as plain messages, in the order they came.
   */
  readonly questions: MessageBoxOptions[] = [];
  /** What the person chooses in the next dialogs for files; nothing cancels. */
  chosenFiles: string[] = [];
  chosenPlace = '';
  /** The number of the button that the person presses. */
  answer = 0;
  /**
   * Console errors and uncaught exceptions from the pages, gathered over all starts on this
   * computer.
   */
  readonly errors: string[] = [];
  menu: MenuItemConstructorOptions[] = [];
  windowOptions: BrowserWindowConstructorOptions | null = null;
  bringForwards = 0;
  /** Counts the starts that found the program running and ended at once. */
  quits = 0;
  /** Codes of starts that ended by themselves. */
  readonly exits: number[] = [];
  /**
   * The newest window. It stays here after that window has closed, until another one is created.
   */
  private page: Promise<Page> | null = null;
  private context: BrowserContext | null = null;
  /**
   * Doubles as the lock: as long as it is null, no program counts as running.
   */
  private secondStart: ((files: string[]) => void) | null = null;
  /** The operating system opens a file with the program. */
  openFromSystem: (file: string) => void = () => {};
  /** The disk refuses a file of this name that the page hands out. */
  refuseDownload: (name: string) => void = () => {};

  /** Starts the program as from a command line. */
  start(options: DesktopOptions = {}): void {
    // Each start gets a platform of its own, while the fields of this object are shared between
    // them. That is how a second start finds the first.
    startHost(this.platform(options));
  }

  async window(): Promise<Page> {
    // The host creates its window some time after start has returned, so this looks again every 20
    // ms. It sets no limit of its own; the test's timeout ends a wait that is in vain.
    while (!this.page) await new Promise((resolve) => setTimeout(resolve, 20));
    return this.page;
  }

  async close(): Promise<void> {
    // Closes the windows of this computer but leaves the browser running for the next test. There
    // is no context if the program never became ready.
    await this.context?.close();
  }

  private platform({ args = [], folder = tmpdir(), os = 'linux', locale = 'de-DE', beforePage = '' }: DesktopOptions) {
    // script and context are filled in by whenReady, so a window can be created only after that
    // has resolved.
    let script = '';
    let context: BrowserContext;
    let serve: RequestHandler = async () => new Response(null, { status: 404 });
    let isGranted = (_permission: string) => false;
    let allClosed = () => {};
    // Questions and one-way messages share this map, so a channel has one listener, and a later
    // registration replaces an earlier one.
    const answers = new Map<string, (sender: string, ...content: unknown[]) => unknown>();

    const openPage = async (options: BrowserWindowConstructorOptions, events: WindowEvents): Promise<Page> => {
      const page = await context.newPage();
      const { width = 1440, height = 900 } = options;
      await page.setViewportSize({ width, height });
      await page.exposeBinding('callHost', ({ frame }, _kind, channel: string, content: unknown[]) =>
        answers.get(channel)?.(toApp(frame.url()), ...content),
      );
      // beforePage comes first, so the storage it fills is ready for the bridge and for the
      // interface.
      await page.addInitScript({
        content: `${beforePage};\n${pageSide(script, options.webPreferences?.additionalArguments ?? [], os)}`,
      });
      page.on('console', (message) => message.type() === 'error' && this.errors.push(message.text()));
      page.on('pageerror', (error) => this.errors.push(String(error)));
      // An open dialog blocks the page until it is answered. The host decides: if it agrees to
      // leaving, the dialog is accepted and the page goes; otherwise the page stays.
      page.on('dialog', (dialog) => void (events.leaving() ? dialog.accept() : dialog.dismiss()));
      page.on('load', () => {
        events.loaded();
      });
      // The first load stands for the first paint. Later reloads report loaded alone.
      page.once('load', events.painted);
      page.on('close', () => {
        events.closing();
        events.closed();
        allClosed();
      });

      // Tells the window's own navigation from that of a popup. A frame inside the page counts as
      // foreign too.
      const ownNavigation = (request: Request) => {
        try {
          return request.frame() === page.mainFrame();
        } catch {
          // A second window's first request, before that window is there.
          return false;
        }
      };
      // Routing sits on the context, not on the page, so that a popup's first request is caught as
      // well. Playwright asks the latest route first, so after a window has been replaced, the new
      // window's events are the ones that count.
      await context.route('**/*', async (route, request) => {
        const address = toApp(request.url());
        if (request.isNavigationRequest() && !ownNavigation(request)) {
          events.windowRefused(address);
          return route.abort();
        }
        // "Aborted" leaves the page as it is; other reasons would show an error page.
        if (request.isNavigationRequest() && !events.navigating(address)) return route.abort('aborted');
        // Nothing is fetched from the network: a request either belongs to the program's own
        // address or ends here.
        if (!address.startsWith(APP)) return route.abort();
        // The host's status and headers are passed on as they are, so a content policy among them
        // takes effect in Chromium.
        const response = await serve({ url: address });
        await route.fulfill({
          status: response.status,
          headers: Object.fromEntries(response.headers),
          body: Buffer.from(await response.arrayBuffer()),
        });
      });
      page.on('popup', (popup) => void popup.close());
      return page;
    };

    const platform: Platform = {
      os,
      version: '1.2.3',
      packaged: false,
      runtimeVersions: { electron: '0', chrome: '0' },
      argv: ['parvela', ...args],
      argvSkip: 1,
      workingDirectory: folder,
      interfaceFolder: resolve(process.env.PARVELA_DIST ?? 'dist'),
      bridgeScript: 'preload.js',
      dataFolder: () => this.dataFolder,
      setDataFolder: () => {},
      locale: () => locale,
      workAreas: () => [{ x: 0, y: 0, width: 1920, height: 1080 }],
      registerScheme: () => {},
      // A start that finds a listener hands over its files and gets false. The program must
      // therefore take the lock before it registers its own listener, or it would mistake itself
      // for a second start.
      takeLock: (files) => {
        this.secondStart?.(files);
        return this.secondStart === null;
      },
      onSecondStart: (listener) => {
        this.secondStart = listener;
      },
      onOpenFile: (listener) => {
        this.openFromSystem = listener;
      },
      onActivate: () => {},
      onAllClosed: (listener) => {
        allClosed = listener;
      },
      whenReady: async () => {
        script = await buildBridgeScript();
        // A service worker could answer requests before the routing sees them, so none may
        // register.
        context = await (await launchBrowser()).newContext({ locale, serviceWorkers: 'block' });
        this.context = context;
      },
      finishBeforeQuit: () => {},
      // Counts and does no more: the windows stay open, so a test can go on after a second start
      // has quit.
      quit: () => {
        this.quits++;
      },
      exit: (code) => void this.exits.push(code),
      serve: (_scheme, handler) => {
        serve = handler;
      },
      // The rule is consulted when a window loads, so it has to be set before that.
      setPermissionRule: (rule) => {
        isGranted = rule;
      },
      setRequestRules: () => {},
      // Keeps the host's listener, so that a test can report a failed download without a real one.
      onDownloadFailed: (listener) => {
        this.refuseDownload = listener;
      },
      handle: (channel, answer) => void answers.set(channel, answer),
      listen: (channel, listener) => void answers.set(channel, listener),
      // The host expects a window at once, but opening a page takes time. The object is returned
      // immediately, and those of its methods that need the page wait for it.
      createWindow: (options, events) => {
        this.windowOptions = options;
        const opening = openPage(options, events);
        this.page = opening;
        let loading = false;
        const host: HostWindow = {
          load: async (address) => {
            const page = await opening;
            const granted = Object.entries(PERMISSIONS).filter(([name]) => isGranted(name));
            // The grants come before the page loads, so its first scripts already find them. What
            // the rule leaves out is not granted.
            await context.grantPermissions(granted.map(([, name]) => name));
            loading = true;
            // Rejects when the navigation is aborted. The error is swallowed so that the loading
            // mark is taken back in that case too.
            await page.goto(fromApp(address)).catch(() => {});
            loading = false;
          },
          isLoading: () => loading,
          send: async (channel, content) => {
            await (await opening).evaluate(
              ([name, value]) => (window as unknown as { tellPage: (...all: unknown[]) => void }).tellPage(name, value),
              [channel, content],
            );
          },
          run: async (code) =>
            JSON.parse(JSON.stringify(await (await opening).evaluate(code)).replaceAll(STAND_IN, APP)),
          // Reports the size the host asked for, at the corner of the screen; nothing moves or
          // resizes the window here.
          normalBounds: () => ({ x: 0, y: 0, width: options.width ?? 0, height: options.height ?? 0 }),
          isMaximized: () => false,
          toggleMaximized: () => {},
          bringForward: () => {
            this.bringForwards++;
          },
          show: () => {},
          // Lets the page object first, as a person's click on the close button would. It can
          // therefore finish with the window still open.
          close: async () => (await opening).close({ runBeforeUnload: true }),
        };
        return host;
      },
      setMenu: (menu) => {
        this.menu = menu;
      },
      setAboutPanel: () => {},
      ask: (_window, question) => {
        // The answer is given at once, so a test has to set it before it causes the question.
        this.questions.push(question);
        return this.answer;
      },
      showMessage: (_window, message) => void this.questions.push(message),
      chooseFiles: async () => this.chosenFiles,
      choosePlace: async () => this.chosenPlace,
      openExternal: async (address) => void this.openedOutside.push(address),
      loadUpdateService: async () => undefined,
    };
    return platform;
  }
}
