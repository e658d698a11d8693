/** What floors above add to opening, saving and copying. Tools contribute them, and each entry loads when first needed. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { CertificateProtection } from '../../pdf/encryption/protection-record.ts';
import type { FileHandle, ServerFile } from './file-handle.ts';

export const OFFICE_FORMAT_NAMES = {
  docx: 'Word',
  odt: 'OpenDocument',
  html: 'HTML',
  xlsx: 'Excel',
  ods: 'OpenDocument-Tabelle',
  pptx: 'PowerPoint',
  odp: 'OpenDocument-Präsentation',
  md: 'Markdown',
} as const;

export type ConversionFormat = keyof typeof OFFICE_FORMAT_NAMES;

type Lock = CertificateProtection['lock'];

/** A person's certificate with its key, as far as opening a document looks into it. */
export interface KeyHolder {
  certificate: { subject: unknown; issuerDer: Uint8Array; serial: Uint8Array };
}

export interface CertificateTools<Holder extends KeyHolder = KeyHolder> {
  /** False for a document that only has such a file attached. */
  isNeeded(bytes: Uint8Array): Promise<boolean>;
  /** The identity that was last read since the program started. */
  remembered(): Holder | null;
  remember(identity: Holder, fileName: string): void;
  readIdentity(file: Uint8Array, password: string): Promise<Holder>;
  decrypt(bytes: Uint8Array, identity: Holder): Promise<{ bytes: Uint8Array; lock: Lock }>;
  encrypt(bytes: Uint8Array, lock: Lock): Promise<Uint8Array>;
  /** Who can open the document, in the order of its envelopes. */
  recipients(lock: Lock): { issuerDer: Uint8Array; serial: Uint8Array }[];
  subjectName(certificate: Holder['certificate']): string;
  issuerName(issuerDer: Uint8Array): string;
  /** Another certificate is needed: the document isn't encrypted for this one. */
  isWrongIdentity(error: unknown): boolean;
  /** Another file or password may help; the error's message says so in the next question. */
  isWorthAnotherTry(error: unknown): boolean;
}

export interface InvoiceReader {
  /** The invoice as a readable PDF. */
  toPdf(xml: Uint8Array, name: string): Promise<Uint8Array>;
  /** The error's message tells the person why the file is no invoice. */
  isInvoiceError(error: unknown): boolean;
}

/** A changed document as a file. */
export interface SavedChange {
  bytes: Uint8Array;
  /** A sentence for each standard that the document followed until now. */
  lost: string[];
}

export interface Converters {
  /** Tagged PDF from an office, web or Markdown file. `tell` gets one text on what is missing in it or not expected there, if anything is. */
  office: () => Promise<
    (format: ConversionFormat, bytes: Uint8Array, name: string, tell: (sentence: string) => void) => Promise<Uint8Array>
  >;
  invoice: () => Promise<InvoiceReader>;
  certificates: () => Promise<CertificateTools>;
  /** Finds a file on a server again. Fails with a sentence when the person isn't connected there. */
  serverFiles: () => Promise<(file: ServerFile) => Promise<FileHandle>>;
  /** Draws what was typed into fields. `written` is `original` with the input appended. */
  typedFields: () => Promise<
    (original: Uint8Array, written: Uint8Array, typed: readonly TypedField[], password?: string) => Promise<Uint8Array>
  >;
  /** Draws the fields whose drawing lacks what they hold. */
  wholeEntries: () => Promise<(bytes: Uint8Array) => Promise<Uint8Array>>;
  /** Draws the comments that only the view shows. */
  bareComments: () => Promise<(bytes: Uint8Array, proxy: PDFDocumentProxy) => Promise<Uint8Array>>;
  /** Takes out the layers that mustn't be on paper. */
  printedLayers: () => Promise<(bytes: Uint8Array, proxy: PDFDocumentProxy, viewId: string) => Promise<Uint8Array>>;
  /** Names the fields whose texts are too long to be seen whole, if there are any. */
  cutFields: () => Promise<(bytes: Uint8Array) => Promise<void>>;
  /** Draws those of the text boxes just saved by the engine that it could not draw itself. */
  textBoxes: () => Promise<
    (
      bytes: Uint8Array,
      typed: readonly TypedTextBox[],
      before: { bytes: Uint8Array; proxy: PDFDocumentProxy; password?: string },
    ) => Promise<Uint8Array>
  >;
  /** Takes out what answered the comments that the engine has just deleted. */
  deletedDrawings: () => Promise<
    (
      bytes: Uint8Array,
      deleted: readonly DeletedDrawing[],
      before: { bytes: Uint8Array; password?: string },
    ) => Promise<Uint8Array>
  >;
  /** Notes in `doc` which comments the earlier versions of its signed file had: written anew, it has none of them. */
  deletedComments: () => Promise<(doc: PDFDocument, before: Uint8Array, password?: string) => Promise<void>>;
  /** Saves a document that says it follows a standard, and lets it say so only while that is true. */
  standards: () => Promise<(doc: PDFDocument, before: Uint8Array, password?: string) => Promise<SavedChange>>;
  /** The same for a document that something was appended to: `written` begins with `before`. */
  appendedStandards: () => Promise<
    (written: Uint8Array, before: Uint8Array, password?: string) => Promise<SavedChange>
  >;
  /**
   * The texts of pages by page number, in the engine's order, and which of them a view shows whose layers are switched so.
   * A page that isn't there shows them all.
   */
  shownTexts: () => Promise<
    (
      proxy: PDFDocumentProxy,
      layers: Iterable<[id: string, layer: { visible: boolean }]>,
      pageNumbers: readonly number[],
    ) => Promise<ReadonlyMap<number, ShownText[]>>
  >;
  /** Tells of text that is only covered on pages whose text was copied. */
  coveredTexts: () => Promise<(proxy: PDFDocumentProxy, pageNumbers: readonly number[]) => Promise<void>>;
}

export interface ShownText {
  /** With the ends of lines that follow it. */
  text: string;
  isShown: boolean;
}

export interface TypedField {
  /** The engine's name of the widget. */
  id: string;
  /** A text, or whether it is ticked. */
  value?: unknown;
  /** What the field shows where that isn't its value, such as "1.000" for 1000. */
  shown?: string;
}

export interface DeletedDrawing {
  pageIndex: number;
  /** Of the annotation that it was. */
  id: string;
}

export interface TypedTextBox {
  pageIndex: number;
  value: string;
  /** Its lines are longer than the box is wide. */
  isWrapped?: boolean;
  /** Of the annotation that it changes; a new one has none. */
  id?: string | null;
  rect?: number[];
  fontSize?: number;
  /** 0 to 255 each. */
  color?: number[];
  rotation?: number;
}
