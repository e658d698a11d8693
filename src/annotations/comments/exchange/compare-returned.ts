/** Before comments are read in: whether the pages of the returned copies are still the document's. */

import { type PDFDocument, PDFHexString, PDFString } from '@cantoo/pdf-lib';
import { bytesEqual, fromHex } from '../../../formats/bytes.ts';
import { decodeXmlFile } from '../../../formats/text-decoding.ts';
import { parseXml } from '../../../formats/xml.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { resolveItems } from '../../../pdf/object-readers.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { askConfirm } from '../../../ui/prompt-store.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { runReadingTask } from '../../../workspace/documents/document-task.ts';
import { currentBytes } from '../../../workspace/documents/edit-document.ts';
import { namedAnnotations } from '../../builders/annotation-names.ts';
import { type CommentFile, isPdf, openReturned } from './import-files.ts';
import { matchPages, type PageMatch, type PagePlaces } from './match-pages.ts';
import { commentedPages, matchXfdfPages } from './xfdf-pages.ts';

interface Comparison {
  file: CommentFile;
  /** Undefined when no page looks like one of the document. */
  places: PagePlaces | undefined;
  shifts?: PageMatch['shifts'];
  /** Of the pages with comments the first that has another place now. */
  moved?: number;
  /** Of the pages with comments the first that isn't the same at its place. */
  changed?: number;
  /** Where the comments come to, of the document's pages, although it shows something else. */
  otherPages: number[];
  /** The file names another PDF as the one that was commented. */
  isOfAnother?: boolean;
}

/** The first half of a document's identifier stays through all its versions. Without one on both sides, nobody can tell. */
function namesAnother(doc: PDFDocument, xfdf: Element): boolean {
  const [ids] = xfdf.getElementsByTagNameNS('*', 'ids');
  const named = fromHex(ids?.getAttribute('original') ?? '');
  const [own] = resolveItems(doc, doc.context.trailerInfo.ID);
  const known = own instanceof PDFString || own instanceof PDFHexString ? own.asBytes() : named;
  return named.length > 0 && known.length > 0 && !bytesEqual(named, known);
}

/** Without `same` nobody can tell whether a page was changed. */
function differences(
  commented: readonly number[],
  places: PagePlaces | undefined,
  same?: PageMatch['same'],
): Omit<Comparison, 'file'> {
  const moved = commented.find((index) => ![index, undefined].includes(places?.[index]));
  const changed = same ? commented.filter((index) => places?.[index] !== undefined && !same.has(index)) : [];
  const otherPages = places ? changed.map((index) => places[index]!) : [...commented];
  return { places, moved, changed: changed[0], otherPages };
}

async function compareXfdf(record: OpenDocument, file: CommentFile): Promise<Comparison[]> {
  const doc = await pdfDocumentCache(await currentBytes(record), record.password);
  const root = parseXml(decodeXmlFile(file.bytes));
  // What can't be read is named after the import.
  if (!root) return [];
  const commented = commentedPages(root);
  if (namesAnother(doc, root)) return [{ file, ...differences(commented, undefined), isOfAnother: true }];
  const { places, same, shifts } = await matchXfdfPages({ doc, proxy: record.proxy }, root);
  return commented.length > 0 && (places || same) ? [{ file, ...differences(commented, places, same), shifts }] : [];
}

async function compare(record: OpenDocument, file: CommentFile, passwords: readonly string[]): Promise<Comparison[]> {
  if (!isPdf(file.bytes)) return compareXfdf(record, file);
  // What can't be read is named after the import.
  const copy = await openReturned(file.bytes, passwords).catch(() => undefined);
  const commented = copy?.doc.getPageIndices().filter((index) => namedAnnotations(copy.doc, index).length > 0) ?? [];
  if (!copy || commented.length === 0) return [];
  const doc = await pdfDocumentCache(await currentBytes(record), record.password);
  const proxy = await openRenderDocument(file.bytes, { password: copy.password }).catch(() => undefined);
  if (!proxy) return [];
  try {
    const match = await matchPages({ doc, proxy: record.proxy }, { doc: copy.doc, proxy });
    return [{ file, ...differences(commented, match?.places, match?.same), shifts: match?.shifts }];
  } finally {
    void proxy.loadingTask.destroy();
  }
}

const SKIP = { key: 'skip', label: 'Datei auslassen', variant: 'ghost' } as const;

async function isWanted({ file: { name }, places, moved, changed, isOfAnother }: Comparison): Promise<boolean> {
  if (!places || changed !== undefined) {
    const reason = isOfAnother
      ? `„${name}“ gehört nach eigener Angabe zu einem anderen PDF.`
      : `Keine Seite von „${name}“ gleicht einer Seite dieses Dokuments.`;
    const body =
      places && changed !== undefined
        ? `Seite ${changed + 1} von „${name}“ hat nicht denselben Inhalt wie Seite ${places[changed]! + 1} hier. Sie kann eine frühere Fassung sein oder aus einem ähnlichen Dokument stammen, etwa einer anderen Rechnung. Die Kommentare kämen an dieselbe Stelle der Seite.`
        : `${reason} Die Kommentare kämen nach der Seitenzahl an ihren Platz.`;
    const take = { key: 'take', label: 'Trotzdem einlesen', variant: 'danger' } as const;
    return (await askConfirm('Gehört die Datei zu diesem Dokument?', body, [SKIP, take])) === 'take';
  }
  if (moved === undefined) return true;
  const body = `Das Dokument hat inzwischen andere Seiten als „${name}“: Was dort auf Seite ${moved + 1} steht, steht hier auf Seite ${places[moved]! + 1}. Die Kommentare kommen auf die Seiten, zu denen sie gehören.`;
  const take = { key: 'take', label: 'Passend einlesen', variant: 'primary' } as const;
  return (await askConfirm('Die Seiten haben sich verschoben', body, [SKIP, take])) === 'take';
}

/** The files to read in, with the places of their pages; undefined when the document was closed meanwhile. */
export async function compareReturned(
  documentId: string,
  label: string,
  files: readonly CommentFile[],
  passwords: readonly string[],
): Promise<CommentFile[] | undefined> {
  const compared = await runReadingTask(documentId, label, async (record, { onProgress }) => {
    const found: Comparison[] = [];
    for (const [done, file] of files.entries()) {
      onProgress(done, files.length);
      found.push(...(await compare(record, file, passwords)));
    }
    return found;
  });
  if (!compared) return undefined;
  const wanted: CommentFile[] = [];
  for (const file of files) {
    const comparison = compared.find((one) => one.file === file);
    if (!comparison) wanted.push(file);
    else if (await isWanted(comparison)) {
      const { places, shifts, otherPages } = comparison;
      wanted.push({ ...file, places, shifts, otherPages });
    }
  }
  return wanted;
}
