/** The open documents and which of them is shown. Bytes, engine document, version and history change only through the edit transaction. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { Protection } from '../../pdf/encryption/protection-record.ts';
import { createStore } from '../../ui/create-store.ts';
import type { FileHandle } from '../files/file-handle.ts';
import type { SidebarPanelId, ToolId } from '../tools/tool-id.ts';
import type { EarlierBytes } from './earlier-bytes.ts';

/** Entries of the engine's store. */
type TypedFields = readonly (readonly [key: string, entry: object])[];

/** The PDF before a step. Entries share their bytes with the document and with each other. */
export interface UndoEntry {
  bytes: EarlierBytes;
  /** What belongs to this state besides and was never written into bytes: `bytesOfState` gives both. */
  input?: readonly (readonly [key: string, value: object])[];
  /** What was typed into fields between the step before and this state: undoing that step leaves it filled in. */
  typed?: TypedFields;
  /** The German name of the step. */
  label: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** When it was last undone or redone. Missing for what the editors on the pages have taken back. */
  movedAt?: number;
  /** For a step that made another document of it: the name and the file that belong to these bytes. */
  file?: DocumentFile;
}

export type DocumentFile = Pick<OpenDocument, 'name' | 'handle'>;

/** A record is never changed in place: whoever holds one holds the state of that moment. */
export interface OpenDocument {
  id: string;
  /** With extension. */
  name: string;
  /** Those it had before it was saved under another: the device may keep copies by them. */
  formerNames?: readonly string[];
  /** As last installed, without the input that still waits in the engine: `currentBytes` gives both. */
  bytes: Uint8Array;
  /** The engine's document for `bytes`. Replaced with every version and closed four seconds later. */
  proxy: PDFDocumentProxy;
  /** Rises with every installed change. */
  version: number;
  /** Has changes that are not saved. */
  dirty: boolean;
  /** Oldest first; the last one is undone next. */
  undo: UndoEntry[];
  /** The last one is redone next. */
  redo: UndoEntry[];
  /** What `bytes` have of the text typed into fields since the last step. */
  typed?: UndoEntry['typed'];
  /** What the file was opened with; stays when an edit has made the bytes unencrypted, so that undo can go back. */
  password?: string;
  /** What saving applies. */
  protection?: Protection;
  /** The protection the file came with. While it is the same object, a signed file keeps its own encryption. */
  openedProtection?: Protection;
  /** Its file was locked against changes. Saving drops that lock, but keeps the password to open it. */
  restricted?: boolean;
  /** Has no protection of its own, but holds contents of a document that has one: an attachment, a report. */
  confidential?: boolean;
  /** Something that was typed or drawn waits in the engine and isn't in `bytes`. */
  hasInput?: boolean;
  /** Key of the waiting input that the last save wrote; empty when it wrote none. */
  savedInput: string;
  /** The file as it was opened or last saved, where protection or typed input make it differ from `bytes`. */
  storedFile?: Uint8Array;
  handle?: FileHandle;
  /** The entry of the recent list that holds this document's unsaved work, when it was opened from there. */
  recentId?: string;
  tool: ToolId | null;
  /** The tool list is shown beside the document. */
  toolsOpen: boolean;
  /** The open sidebar panel. */
  panel: SidebarPanelId | null;
  /** German name of the task that runs. */
  busy: string | null;
  /** How far that task is, 0 to 1; absent while it doesn't say. */
  progress?: number;
  /** What is being asked of a server, and the way to give that up. */
  serverWait?: { label: string; giveUp: () => void };
  /** The page in view, counted from 1. */
  page: number;
  /** Id of the document in the second half of a split view. */
  split: string | null;
}

type Change = Partial<OpenDocument> | ((current: OpenDocument) => Partial<OpenDocument>);

interface DocumentState {
  /** In the order of the tabs. */
  docs: OpenDocument[];
  /** Null shows the home screen. */
  active: string | null;
  /** `behind` leaves the document in front that is shown. */
  add(record: OpenDocument, behind?: boolean): void;
  remove(id: string): void;
  activate(id: string | null): void;
  /** Give a function wherever the new value depends on the old one. */
  patch(id: string, change: Change): void;
}

/**
 * Fields in the panels report what was typed into them when they are left, and one that goes with its panel isn't. So it
 * is left before a key, or a file that opens, puts something else in the panel's place. False when the focus is in none.
 */
export function leaveField(): boolean {
  const field = typeof document === 'undefined' ? null : document.activeElement;
  if (!field?.matches('input, textarea') || field.closest('.pv-viewer, [role=dialog]')) return false;
  (field as HTMLElement).blur();
  return true;
}

export const documentStore = createStore<DocumentState>((set) => ({
  docs: [],
  active: null,
  add: (record, behind = false) => {
    if (!behind) leaveField();
    set(({ docs, active }) => ({ docs: [...docs, record], active: behind ? active : record.id }));
  },
  remove: (id) =>
    set(({ docs, active }) => {
      const index = docs.findIndex((doc) => doc.id === id);
      if (index < 0) return {};
      const left = docs.toSpliced(index, 1);
      const next = left[index] ?? left.at(-1);
      return { docs: left, active: active === id ? (next?.id ?? null) : active };
    }),
  activate: (id) => {
    leaveField();
    set({ active: id });
  },
  patch: (id, change) =>
    set(({ docs }) => {
      const index = docs.findIndex((doc) => doc.id === id);
      if (index < 0) return {};
      const current = docs[index];
      return { docs: docs.with(index, { ...current, ...(typeof change === 'function' ? change(current) : change) }) };
    }),
}));

let madeIds = 0;

export function makeDocumentId(): string {
  return `doc-${Date.now().toString(36)}-${madeIds++}`;
}

export function getDocument(id: string): OpenDocument | undefined {
  return documentStore.getState().docs.find((doc) => doc.id === id);
}

/**
 * What is made from the document now isn't locked against changes as its file was. Of a file that needs a password to open,
 * the tools tell that the password is gone, and ask only once.
 */
export const losesRestrictions = ({ restricted, protection, openedProtection }: OpenDocument) =>
  !!restricted && !protection && !openedProtection;

/** The device keeps no copy of such a document, for recovery or in the recent list: it would lie there unprotected. */
export function isConfidential({ password, protection, confidential }: OpenDocument): boolean {
  return password !== undefined || !!protection || !!confidential;
}

/** Opens the tool, or closes it when it is open. */
export function toggleTool(id: string, tool: ToolId): void {
  documentStore.getState().patch(id, (doc) => ({ tool: doc.tool === tool ? null : tool }));
}

/** Goes back from an open tool to the list; without one it shows or hides the list. */
export function toggleToolList(id: string): void {
  documentStore
    .getState()
    .patch(id, (doc) => (doc.tool ? { tool: null, toolsOpen: true } : { toolsOpen: !doc.toolsOpen }));
}

/** Opens the sidebar panel, or closes it when it is open. */
export function togglePanel(id: string, panel: SidebarPanelId | null): void {
  documentStore.getState().patch(id, (doc) => ({ panel: doc.panel === panel ? null : panel }));
}

export function showPanel(id: string, panel: SidebarPanelId | null): void {
  documentStore.getState().patch(id, { panel });
}

export const NARROW_SCREEN = '(max-width: 767px)';

export function isNarrowScreen(): boolean {
  return typeof window !== 'undefined' && window.matchMedia(NARROW_SCREEN).matches;
}

/** Below this width, sidebar and tool area together would leave the page a strip. */
export function hasRoomForBothPanels(): boolean {
  return typeof window === 'undefined' || window.matchMedia('(min-width: 64rem)').matches;
}
