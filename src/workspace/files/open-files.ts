/** Opens whatever the person picked or dropped: a PDF as it is, everything else as a new PDF made from it. */

import { decodeLatin1 } from '../../formats/bytes.ts';
import { stripExtension } from '../../formats/file-names.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { dialogStore } from '../../ui/dialog-store.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { MOST_NOTICES, notify } from '../../ui/notify.ts';
import { isDialogOpen, isTypingTarget } from '../../ui/shortcut.ts';
import { documentStore, getDocument } from '../documents/document-store.ts';
import { loadConverter } from '../tools/contributed.ts';
import type { ToolId } from '../tools/tool-id.ts';
import { openOnce } from './already-open.ts';
import type { ConvertedFile } from './conversion-notes.ts';
import { type ConversionFormat, OFFICE_FORMAT_NAMES } from './converters.ts';
import { noteContent } from './file-changes.ts';
import { readFileBytes } from './files.ts';
import { type OpenOptions, openDocumentBytes, reportUnreadable } from './open-document.ts';
import { whileOpening } from './opening-store.ts';
import { type PickedFile, pickDocuments } from './pick-files.ts';

/**
 * The kinds that classifyFile can name. A file with none of them goes to the office converter,
 * unless its bytes turn out to be a PDF.
 */
type OpenKind = 'pdf' | 'image' | 'xml' | 'text';

/**
 * Endings that differ from the name of their format.
 */
const OTHER_ENDINGS: Record<string, ConversionFormat> = { htm: 'html', markdown: 'md' };

/**
 * Goes by the name alone: "Brief.DOCX" gives docx. A name without a dot is taken as an ending as a
 * whole. hasOwn keeps endings such as "constructor" from being found on the object's prototype.
 */
export function detectConversionKind(name: string): ConversionFormat | null {
  const ending = name.toLowerCase().split('.').at(-1)!;
  if (Object.hasOwn(OFFICE_FORMAT_NAMES, ending)) return ending as ConversionFormat;
  return Object.hasOwn(OTHER_ENDINGS, ending) ? OTHER_ENDINGS[ending] : null;
}

/** In order: the first kind whose media type or ending fits. */
const KINDS: [kind: OpenKind, type: RegExp, ending: RegExp][] = [
  ['pdf', /^application\/pdf$/, /\.pdf$/i],
  ['image', /^image\/(png|jpeg)$/, /\.(png|jpe?g)$/i],
  ['xml', /\bxml\b/, /\.xml$/i],
  ['text', /^text\/plain$/, /\.txt$/i],
];

export function classifyFile({ name, type }: Pick<File, 'name' | 'type'>): OpenKind | null {
  // Comes first, so that a convertible ending wins over the media type: brief.docx stays without a
  // kind even as application/pdf.
  if (detectConversionKind(name)) return null;
  // One of the two is enough, as the browser often leaves the type empty: "scan" with image/jpeg
  // is an image, and so is "scan.jpg" without a type.
  return KINDS.find(([, media, ending]) => media.test(type) || ending.test(name))?.[0] ?? null;
}

/** Some files have other bytes before the PDF begins. */
export function looksLikePdf(bytes: Uint8Array): boolean {
  // Latin-1 has a sign for every byte, so whatever stands before the mark can't make the decoding
  // fail.
  return decodeLatin1(bytes.subarray(0, 1024)).includes('%PDF-');
}

/** A file doesn't open, for the reason that its message tells the person. */
class Refusal extends Error {}

const unknownKind = (name: string) =>
  new Refusal(
    `${name} lässt sich nicht öffnen. Parvela öffnet PDF, Bilder, Text, Word, OpenDocument, HTML und E-Rechnungen.`,
  );

/**
 * The handle is left out: a PDF made from another format isn't tied to the file it came from, so
 * saving doesn't write into that.
 */
type FileOptions = Pick<OpenOptions, 'tool' | 'behind'>;

/**
 * Opens with the invoice tool, whichever tool was asked for. Only errors that the reader knows as
 * its own become a refusal with their message. Others go on to openFiles, which reports the file
 * as unreadable.
 */
async function openInvoiceXml(name: string, bytes: Uint8Array, { behind }: FileOptions): Promise<string | null> {
  const reader = await loadConverter('invoice');
  try {
    const pdf = await reader.toPdf(bytes, name);
    // Without await here, a failure while opening would pass by the catch below.
    return await openDocumentBytes(`${stripExtension(name)}.pdf`, pdf, { dirty: true, tool: 'invoice', behind });
  } catch (error) {
    if (!reader.isInvoiceError(error)) throw error;
    throw new Refusal(`${name}: ${errorMessage(error)}`);
  }
}

async function openOfficeFile(
  name: string,
  bytes: Uint8Array,
  options: FileOptions,
  converted: ConvertedFile[],
): Promise<string | null> {
  const format = detectConversionKind(name);
  if (!format) throw unknownKind(name);
  try {
    const convertToPdf = await loadConverter('office');
    let missing: string | undefined;
    // The converter reports a loss through the callback while it works. If it does so more than
    // once, the last sentence stays.
    const pdf = await convertToPdf(format, bytes, name, (sentence) => {
      missing = sentence;
    });
    const id = await openDocumentBytes(`${stripExtension(name)}.pdf`, pdf, { dirty: true, ...options });
    // Only for a document that did open: when the person cancels, no notice about the conversion
    // follows.
    if (id) converted.push({ name, format: OFFICE_FORMAT_NAMES[format], missing });
    return id;
  } catch (error) {
    console.error(error);
    throw new Refusal(`${name}: ${errorMessage(error, 'Die Datei ließ sich nicht umwandeln.')}`);
  }
}

interface ReadImage {
  name: string;
  bytes: Uint8Array;
}

/** No browser shows pictures much larger than this. */
const MOST_PIXELS = 250_000_000;

/** Refuses what the platform can't decode, which the PDF library would not notice. */
async function checkImage(name: string, bytes: Uint8Array): Promise<void> {
  try {
    // Decoding is the whole test. The bitmap isn't used and is closed at once to free its memory.
    (await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>]))).close();
  } catch (error) {
    console.error(error);
    const { pixelSize } = await import('../../pdf/drawing/pixel-size.ts');
    // If no size can be read, both sides are 0 and the picture counts as damaged.
    const { width = 0, height = 0 } = pixelSize(bytes) ?? {};
    const size = [width, height].map((side) => side.toLocaleString('de')).join(' × ');
    // The limit only chooses the words, after decoding has failed. 19,866 × 28,087 are 557,976,342
    // pixels, so that picture is too large. One above the limit that the browser does decode isn't
    // refused.
    const reason = width * height > MOST_PIXELS ? `mit ${size} Pixeln zu groß` : 'beschädigt';
    throw new Refusal(`${name} konnte nicht geöffnet werden. Das Bild ist ${reason}.`);
  }
}

/**
 * Reports its failures itself, since openFiles calls it after the loop whose catch reports those
 * of single files.
 */
async function openImages(images: readonly ReadImage[], options: FileOptions): Promise<string | null> {
  const name = images.length === 1 ? `${stripExtension(images[0].name)}.pdf` : 'Bilder.pdf';
  try {
    return await whileOpening(name, async () => {
      const { imagesToPdf } = await import('../../pdf/drawing/images-to-pdf.ts');
      return openDocumentBytes(name, await imagesToPdf(images), { dirty: true, ...options });
    });
  } catch (error) {
    reportUnreadable(name, error);
    return null;
  }
}

async function openText(name: string, bytes: Uint8Array, options: FileOptions): Promise<string | null> {
  const { decodePlainText } = await import('../../formats/plain-text.ts');
  const { textToPdf } = await import('../../pdf/drawing/text-to-pdf.ts');
  const title = stripExtension(name);
  return openDocumentBytes(`${title}.pdf`, await textToPdf(decodePlainText(bytes), title), { dirty: true, ...options });
}

/** Whoever is writing in the document in front stays there: its dialog would go with it, and the next letters nowhere. */
function watchWriting(signal: AbortSignal): () => boolean {
  let written: EventTarget | null = null;
  const note = (event: Event) => {
    if (isTypingTarget(event)) written = event.target;
  };
  // Capturing hears the input even when a field stops the event on its way up. The signal removes
  // the listener.
  window.addEventListener('input', note, { capture: true, signal });
  const isInDialog = () => isDialogOpen() && dialogStore.getState().current === null;
  // Typing counts only as long as the same field still has the focus and lies within a document.
  const isOnPage = () => written === document.activeElement && (written as Element).closest('[data-document]') !== null;
  // written has to be checked first, as isOnPage calls closest on it.
  return () => isInDialog() || (written !== null && isOnPage());
}

/**
 * One after another. Images are collected into one document at the end. Gives the id of the last one that opened. That
 * one is shown in the end, the first one until then: showing each of many would take most of the time.
 */
export async function openFiles(
  files: readonly PickedFile[],
  { tool }: { tool?: ToolId } = {},
): Promise<string | null> {
  const images: ReadImage[] = [];
  const refused: string[] = [];
  const converted: ConvertedFile[] = [];
  let last: string | null = null;
  const opening = new AbortController();
  const isWriting = watchWriting(opening.signal);
  const open = async ({ file, handle }: PickedFile): Promise<string | null> => {
    const { name } = file;
    const kind = classifyFile(file);
    const bytes = await readFileBytes(file).catch((error) => {
      console.error(error);
      // Browsers hand over a dropped folder as if it were a file.
      throw new Refusal(`${name} lässt sich nicht lesen. Ist es ein Ordner, dann öffne die Dateien darin.`);
    });
    // behind is a function because it is asked only when the document is ready: by then another
    // may have opened, or the person may have begun to write.
    const options = { tool, behind: () => last !== null || isWriting() };
    // The bytes count as well, so a PDF with a wrong ending opens. One that is called a PDF is
    // tried even without the mark.
    if (kind === 'pdf' || looksLikePdf(bytes)) {
      const openPdf = () => openDocumentBytes(name, bytes, { handle, ...options });
      if (!handle) return openPdf();
      noteContent(handle, file, bytes);
      const id = await openOnce(handle, bytes, openPdf);
      // If the file was already open, openOnce gives that document, and the options in openPdf
      // never reached it.
      if (id && tool) documentStore.getState().patch(id, { tool });
      return id;
    }
    if (kind === 'image') {
      // Checked one by one, so that a broken picture is refused by name and the others still
      // become a document.
      await checkImage(name, bytes);
      images.push({ name, bytes });
      return null;
    }
    if (kind === 'text') return openText(name, bytes, options);
    if (kind === 'xml') return openInvoiceXml(name, bytes, options);
    return openOfficeFile(name, bytes, options, converted);
  };
  for (const picked of files) {
    const { name } = picked.file;
    try {
      // Null comes from a cancelled question or a collected image, and then the document opened
      // before stays the last.
      last = (await whileOpening(name, () => open(picked))) ?? last;
    } catch (error) {
      refused.push(name);
      if (error instanceof Refusal) notify.error(error.message);
      else reportUnreadable(name, error);
    }
  }
  if (converted.length > 0) (await import('./conversion-notes.ts')).tellConversions(converted);
  // Each refusal already had its own notice, but of so many not all stay in view. The lasting one
  // collects the names.
  if (refused.length > MOST_NOTICES) {
    const names = listWithMore(refused, 20);
    notify.lasting(`${refused.length} von ${files.length} Dateien wurden nicht geöffnet: ${names}.`);
  }
  // These need no look at last: their document becomes the last one itself, so only writing keeps
  // it behind.
  if (images.length > 0) last = (await openImages(images, { tool, behind: isWriting })) ?? last;
  // The document may have been closed again while later files were opening, and then there is
  // nothing to show.
  const opened = last && getDocument(last);
  if (opened && isWriting()) notify.info(`${opened.name} ist in einem eigenen Tab geöffnet.`);
  else if (opened) documentStore.getState().activate(opened.id);
  opening.abort();
  return last;
}

export async function openFilesFromPicker(): Promise<void> {
  const files = await pickDocuments();
  // Nothing picked means nothing to do.
  if (files.length > 0) await openFiles(files);
}
