/** What the host needs of the runtime it lives in. `electron.ts` binds it to Electron. */

import type {
  BrowserWindowConstructorOptions,
  CustomScheme,
  MenuItemConstructorOptions,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from 'electron';
import type { AppUpdater } from 'electron-updater';
import type { RequestRules } from './page/cors.ts';
import type { RequestHandler } from './page/protocol.ts';
import type { Area } from './window/window-state.ts';

export type UpdateService = Pick<
  AppUpdater,
  | 'autoDownload'
  | 'autoInstallOnAppQuit'
  | 'logger'
  | 'on'
  | 'setFeedURL'
  | 'checkForUpdates'
  | 'downloadUpdate'
  | 'quitAndInstall'
>;

export interface HostWindow {
  /** What goes wrong is reported through `loadFailed`. */
  load(address: string): void;
  /** Of the page itself: the frame that prints counts for nothing. */
  isLoading(): boolean;
  send(channel: string, content?: unknown): void;
  /** Runs a script in the page and gives its value. */
  run(script: string): Promise<unknown>;
  /** Where it stands when neither maximised nor minimised. */
  normalBounds(): Area;
  isMaximized(): boolean;
  toggleMaximized(): void;
  /** Restored when minimised, visible, with the focus. */
  bringForward(): void;
  show(): void;
  /** Asks the page first, which may want to stay. */
  close(): void;
}

export interface WindowEvents {
  /** The page has its first frame. Comes once. */
  painted(): void;
  loaded(): void;
  loadFailed(code: number, description: string, address: string): void;
  /** False keeps the page where it is. */
  navigating(address: string): boolean;
  /** The page asked for a second window. It never gets one. */
  windowRefused(address: string): void;
  /** The page doesn't want to go. True lets it go all the same. */
  leaving(): boolean;
  closing(): void;
  closed(): void;
}

export interface Platform {
  /** As `process.platform`. */
  readonly os: string;
  readonly version: string;
  readonly packaged: boolean;
  readonly runtimeVersions: { electron: string; chrome: string };
  readonly argv: readonly string[];
  /** How many leading arguments are the runtime's own. */
  readonly argvSkip: number;
  readonly workingDirectory: string;
  /** Holds the files of the interface. */
  readonly interfaceFolder: string;
  readonly bridgeScript: string;

  dataFolder(): string;
  setDataFolder(folder: string): void;
  locale(): string;
  /** The primary display's first. */
  workAreas(): Area[];
  registerScheme(scheme: CustomScheme): void;
  /** False when the program already runs; it then gets these files. */
  takeLock(files: string[]): boolean;
  onSecondStart(listener: (files: string[]) => void): void;
  /** The operating system asks to open a file (macOS). May come before the runtime is ready. */
  onOpenFile(listener: (file: string) => void): void;
  onActivate(listener: () => void): void;
  onAllClosed(listener: () => void): void;
  whenReady(): Promise<void>;
  /** What still has to end before the program may; null when nothing does. */
  finishBeforeQuit(unfinished: () => Promise<unknown> | null): void;
  quit(): void;
  exit(code: number): void;

  serve(scheme: string, handler: RequestHandler): void;
  setPermissionRule(isGranted: (permission: string) => boolean): void;
  setRequestRules(rules: RequestRules): void;
  /** A file that the page handed out didn't get to its place. A person who cancels is no failure. */
  onDownloadFailed(listener: (name: string) => void): void;
  /** `sender` is the address of the frame that asks; empty when it has none. */
  handle(channel: string, answer: (sender: string, ...content: unknown[]) => Promise<unknown>): void;
  listen(channel: string, listener: (sender: string) => void): void;

  createWindow(options: BrowserWindowConstructorOptions, events: WindowEvents): HostWindow;
  setMenu(menu: MenuItemConstructorOptions[]): void;
  /** The system's own panel on macOS. */
  setAboutPanel(name: string, version: string, copyright: string): void;
  /** Waits for the answer and gives the button's number. */
  ask(window: HostWindow, question: MessageBoxOptions): number;
  showMessage(window: HostWindow | null, message: MessageBoxOptions): void;
  /** Paths of existing files; empty when the person cancels. */
  chooseFiles(window: HostWindow, options: OpenDialogOptions): Promise<string[]>;
  /** A path to write to; empty when the person cancels. */
  choosePlace(window: HostWindow, options: SaveDialogOptions): Promise<string>;
  openExternal(address: string): Promise<void>;
  loadUpdateService(): Promise<UpdateService | undefined>;
}
