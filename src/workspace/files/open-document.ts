/** From the bytes of a PDF to an open document, with the questions for a password or a certificate. */

import { type PDFDocumentProxy, PermissionFlag } from 'pdfjs-dist';
import { plainFileName } from '../../formats/file-names.ts';
import { DEFAULT_PERMISSIONS, type Protection } from '../../pdf/encryption/protection-record.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import { openRenderDocument, PasswordError } from '../../pdf/render-document.ts';
import { notify } from '../../ui/notify.ts';
import { askPassword } from '../../ui/prompt-store.ts';
import {
  documentStore,
  hasRoomForBothPanels,
  isNarrowScreen,
  makeDocumentId,
  type OpenDocument,
} from '../documents/document-store.ts';
import { findKey, lookForSignatures } from '../documents/file-marks.ts';
import { enterFields, type FieldEntries, trackFormEdits } from '../documents/pending-input.ts';
import { settingsStore } from '../settings/settings.ts';
import { loadConverter } from '../tools/contributed.ts';
import type { SidebarPanelId, ToolId } from '../tools/tool-id.ts';
import type { FileHandle } from './file-handle.ts';
import { announceEmbeddedInvoice, announceMissingEnd, showRequestedAttachments } from './open-notices.ts';

export interface OpenOptions {
  handle?: FileHandle;
  /** The document exists nowhere else yet, or has changes that aren't saved. */
  dirty?: boolean;
  tool?: ToolId;
  panel?: SidebarPanelId;
  /** A document that comes back after a crash keeps its id, and so its record on the device. */
  id?: string;
  recentId?: string;
  /** What was typed into the form and isn't in the bytes. */
  fields?: FieldEntries;
  /** Another document stays in front. As a function it is asked once this one is ready. */
  behind?: boolean | (() => boolean);
  /** For plain bytes made from a protected document: saving encrypts them, and until then the device keeps no copy. */
  protection?: Protection;
  /** For what is taken from a protected document and saved without its protection: the device keeps no copy. */
  confidential?: boolean;
}

export function reportUnreadable(name: string, error: unknown): void {
  console.error(error);
  const reason = error instanceof PdfError ? error.message : 'Die Datei ist beschädigt oder kein gültiges PDF.';
  notify.error(`${name} konnte nicht geöffnet werden. ${reason}`);
}

/** Null when the person cancels. */
async function loadWithPasswordPrompt(
  name: string,
  bytes: Uint8Array,
): Promise<{ proxy: PDFDocumentProxy; password?: string } | null> {
  let password: string | undefined;
  while (true) {
    try {
      return { proxy: await openRenderDocument(bytes, { password }), password };
    } catch (error) {
      if (!(error instanceof PasswordError)) throw error;
      const answer = await askPassword(name, error.wrong || password !== undefined);
      if (answer === null) return null;
      password = answer;
    }
  }
}

/** Any other file stays as it is. Null when the person cancels. */
export async function withoutCertificateLock(name: string, bytes: Uint8Array) {
  const plain = { bytes, protection: undefined };
  if (!(await findKey(bytes, '/Adobe.PubSec'))) return plain;
  const tools = await loadConverter('certificates');
  if (!(await tools.isNeeded(bytes))) return plain;
  const { unlockCertificateEncrypted } = await import('./unlock-certificate.ts');
  return unlockCertificateEncrypted(tools, name, bytes);
}

/** The new document's id, or null when the person cancels a question. Fails when the bytes are no readable PDF. */
export async function openDocumentBytes(
  fileName: string,
  bytes: Uint8Array,
  options: OpenOptions = {},
): Promise<string | null> {
  const name = plainFileName(fileName);
  const { handle, dirty = false, tool, panel, id = makeDocumentId(), recentId, behind } = options;
  const unlocked = await withoutCertificateLock(name, bytes);
  if (!unlocked) return null;
  const loaded = await loadWithPasswordPrompt(name, unlocked.bytes);
  if (!loaded) return null;
  const { proxy, password } = loaded;
  // With page 1 at hand the view sets up its pages in one go. Without it, it shows none at all.
  await proxy.getPage(1).catch((error) => {
    void proxy.loadingTask.destroy();
    throw error;
  });
  await lookForSignatures(unlocked.bytes);
  const openedProtection: Protection | undefined =
    unlocked.protection ??
    (password === undefined
      ? undefined
      : { userPassword: password, ownerPassword: password, permissions: DEFAULT_PERMISSIONS });
  const allowed = unlocked.protection ? null : await proxy.getPermissions().catch(() => null);
  // A file that needs a password to open may allow everything.
  const isRestricted = !!allowed && (password === undefined || allowed.size < Object.keys(PermissionFlag).length);
  const { openTools, openPanel } = settingsStore.getState();
  const narrow = isNarrowScreen();
  const isCrowded = narrow || (!!tool && !hasRoomForBothPanels());
  const sidebar = panel ?? (isCrowded || openPanel === 'none' ? null : openPanel);
  const record: OpenDocument = {
    id,
    name,
    bytes: unlocked.bytes,
    proxy,
    version: 0,
    dirty,
    undo: [],
    redo: [],
    password,
    protection: openedProtection ?? options.protection,
    openedProtection,
    restricted: isRestricted || undefined,
    confidential: options.confidential,
    savedInput: '',
    storedFile: bytes === unlocked.bytes ? undefined : bytes,
    handle,
    recentId,
    tool: tool ?? null,
    toolsOpen: !narrow && openTools && (hasRoomForBothPanels() || !sidebar),
    panel: sidebar,
    busy: null,
    page: 1,
    split: null,
  };
  if (options.fields) enterFields(proxy, options.fields);
  documentStore.getState().add(record, typeof behind === 'function' ? behind() : behind);
  trackFormEdits(id, proxy);
  announceMissingEnd(name, bytes);
  if (tool !== 'invoice') void announceEmbeddedInvoice(id, proxy);
  void showRequestedAttachments(id, proxy);
  return id;
}
