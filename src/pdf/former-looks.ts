/**
 * What graphics programs keep beside a page's content to show or open it: a small picture, and the drawing itself. Both
 * still hold what was changed or deleted on the page, and the program would open the old state.
 */

import { type PDFDocument, type PDFObject, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { readXmpText, replaceXmp } from './catalog-metadata.ts';
import { deleteEntries, dictAt, entryAt, itemsOf, pdfName } from './objects/dict-entries.ts';

/** The settings of headers and watermarks, which go on being true. */
const MARK_SETTINGS = 'ADBE_CompoundType';

/** Small pictures of the pages, and where a layout program placed what. */
const XMP_PREVIEWS = /<(\w+:(?:Thumbnails|PageInfo))[\s>].*?<\/\1\s*>/gs;

export function dropXmpPreviews(doc: PDFDocument): void {
  const xmp = readXmpText(doc);
  const bare = xmp.replace(XMP_PREVIEWS, '');
  if (bare !== xmp) replaceXmp(doc, bare);
}

/** The names under which programs keep a drawing with this page; their notes without one stay. */
function storedDrawings({ node }: PDFPage): string[] {
  const notes = dictAt(node, 'PieceInfo');
  const names = notes?.keys().map((key) => key.decodeText()) ?? [];
  const holdsDrawing = (name: string) => {
    const note = dictAt(notes, name);
    const parts = dictAt(note, 'Private');
    const values = parts?.keys().map((key) => parts.lookup(key)) ?? [];
    return [entryAt(note, 'Private'), ...values].some((value) => value instanceof PDFStream);
  };
  return names.filter((name) => name !== MARK_SETTINGS && holdsDrawing(name));
}

const contentsOf = ({ node }: PDFPage): PDFObject[] => {
  const contents = node.get(pdfName('Contents'));
  return [contents, ...itemsOf(entryAt(node, 'Contents'))].filter((part) => part !== undefined);
};

/**
 * Call it before a change. What it gives takes out, after the change, what shows the former state of changed pages, and
 * says whether a drawing was among that.
 */
export function watchFormerLooks(doc: PDFDocument): () => boolean {
  const pages = doc.getPages();
  const kept = pages
    .filter((page, index) => index === 0 || entryAt(page.node, 'Thumb') || entryAt(page.node, 'PieceInfo'))
    .map((page) => ({ page, contents: contentsOf(page) }));
  return () => {
    const isChanged = ({ page, contents }: (typeof kept)[number]) => {
      const now = contentsOf(page);
      return now.length !== contents.length || now.some((part, index) => part !== contents[index]);
    };
    const changed = kept.filter(isChanged).map(({ page }) => page);
    // They show the first page.
    if (changed.includes(pages[0]) || doc.getPages()[0] !== pages[0]) dropXmpPreviews(doc);
    let hadDrawing = false;
    for (const page of changed) {
      const drawings = storedDrawings(page);
      hadDrawing ||= drawings.length > 0;
      deleteEntries(page.node, 'Thumb');
      deleteEntries(dictAt(page.node, 'PieceInfo'), ...drawings);
    }
    return hadDrawing;
  };
}
