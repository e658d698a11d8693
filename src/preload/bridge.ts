/** What host, bridge script and interface agree on: the bridge in the page, its records and the names of the channels. */

export interface OpenedFile {
  name: string;
  /** Absolute. The host reads again and writes only paths that came to it from outside. */
  path: string;
  bytes: Uint8Array;
  /** When it was last written, in milliseconds since the epoch. */
  modified: number;
  /** The host's word that it opened this path, which holds after the next start too. */
  ticket: string;
  /** The path as the system spells it, without links. Two paths that lead to one file have the same. */
  place: string;
}

/** What names a file to the host. Records of older versions lack the place. */
export type HostFile = Pick<OpenedFile, 'path' | 'ticket'> & Partial<Pick<OpenedFile, 'place'>>;

export interface FileFilter {
  name: string;
  /** Without the dot. */
  extensions: string[];
}

export interface FileMarks {
  /** When it was last written, in milliseconds since the epoch. */
  modified: number;
  /** Bytes. */
  size: number;
}

export interface DesktopContext {
  /** The operating system as the runtime names it: "win32", "darwin", "linux" … */
  platform: string;
  version: string;
  language: 'de' | 'en';
}

export interface ServiceStatus {
  /** Only on macOS, and only when the program runs from an application bundle. */
  supported: boolean;
  installed: boolean;
}

export interface DefaultAppStatus {
  platform: string;
  /** Null where the host can't tell. */
  isDefault: boolean | null;
}

export interface UpdateState {
  phase: 'off' | 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'current';
  /** The offered version, from "available" on. */
  version?: string;
  /** 0 to 100, while downloading. */
  percent?: number;
}

type EndSubscription = () => void;

/** The page sees it as `parvelaDesktop`. */
export interface DesktopBridge extends DesktopContext {
  /** Files that came before the first subscription are kept for it. */
  onOpenFiles(callback: (files: OpenedFile[]) => void): EndSubscription;
  onOpenRequest(callback: () => void): EndSubscription;
  /**
   * The host asks for files itself: the web view's own dialogs don't tell where a file lies, and one that is open already
   * would become a second document. Empty when the person cancels.
   */
  chooseFiles(options: { multiple: boolean; filters: FileFilter[] }): Promise<HostFile[]>;
  /** Where to save. Null when the person cancels. */
  choosePlace(options: { name: string; filters: FileFilter[] }): Promise<HostFile | null>;
  /** A file that the host has opened before, also in an earlier start, as it is now. */
  reread(file: HostFile): Promise<OpenedFile>;
  /** Its time and length alone: reading a file from a network drive may take long. */
  look(file: HostFile): Promise<FileMarks>;
  save(path: string, bytes: Uint8Array): Promise<true>;
  /** Whether a protected document has unsaved changes: the host words its question before closing by it. */
  reportProtectedChanges(exist: boolean): void;
  pdfService: {
    status(): Promise<ServiceStatus>;
    install(): Promise<ServiceStatus>;
    remove(): Promise<ServiceStatus>;
  };
  defaults: {
    status(): Promise<DefaultAppStatus>;
    choose(): Promise<DefaultAppStatus>;
  };
  updates: {
    /** Calls back with the current state at once, then with every change. */
    onState(callback: (state: UpdateState) => void): EndSubscription;
    check(): void;
    install(): void;
  };
}

export const BRIDGE_NAME = 'parvelaDesktop';

/** The page process gets the context as this argument, followed by its JSON. */
export const CONTEXT_ARGUMENT = '--parvela-context=';

export const CHANNELS = {
  openFiles: 'parvela:open-files',
  openRequest: 'parvela:open-request',
  updateState: 'parvela:update-state',
  chooseFiles: 'parvela:choose-files',
  choosePlace: 'parvela:choose-place',
  reread: 'parvela:reread',
  look: 'parvela:look',
  save: 'parvela:save',
  protectedChanges: 'parvela:protected-changes',
  serviceStatus: 'parvela:service-status',
  serviceInstall: 'parvela:service-install',
  serviceRemove: 'parvela:service-remove',
  defaultStatus: 'parvela:default-status',
  defaultChoose: 'parvela:default-choose',
  currentUpdate: 'parvela:current-update',
  updateCheck: 'parvela:update-check',
  updateInstall: 'parvela:update-install',
} as const;

/** How a request comes back. The runtime would put words of its own before the message of a thrown error. */
export type Answer = { value: unknown } | { error: string };

/** Where an organisation's files lie unless a setting says otherwise. `%ProgramData%` stands for the system's own value. */
export function orgFolder(platform: string): string {
  if (platform === 'win32') return '%ProgramData%\\Parvela';
  return platform === 'darwin' ? '/Library/Application Support/Parvela' : '/etc/parvela';
}
