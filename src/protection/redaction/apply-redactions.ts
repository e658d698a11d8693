/**
 * Applies the marks for good. Each marked page is built anew from a picture of it, so nothing of its old content is left
 * to find; then everything else goes that could repeat that content.
 */

import { PDFArray, type PDFDocument, type PDFFont, type PDFObject, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { bytesEqual, encodeLatin1 } from '../../formats/bytes.ts';
import { groupBy } from '../../formats/group-by.ts';
import { dropParts, partsThat } from '../../pdf/carried-parts.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { picturedText } from '../../pdf/content/pictured-text.ts';
import { coveredAreas, coveredPoint, REDACTED_POINT, SCANNED_POINT } from '../../pdf/content/redacted-point.ts';
import { dropUnusedResourcesBreathing, listedResources } from '../../pdf/content/unused-resources.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { dropXmpPreviews } from '../../pdf/former-looks.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { dropClaims } from '../../pdf/metadata/xmp-claims.ts';
import { deleteEntries, dictAt, entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { someDict, walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { breathe, type PageStep } from '../../pdf/pause.ts';
import { findReachableRefs, pruneUnreachableObjects } from '../../pdf/prune.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { eraseObjects, strayPages, structureDicts } from '../sanitising/erase-objects.ts';
import { eraseUnseenSignatures } from '../sanitising/erase-signatures.ts';
import { removeForeignNotes, removeMetadata } from '../sanitising/remove-metadata.ts';
import { typedTexts } from './finding/typed-texts.ts';
import { forgetLetters } from './forget-letters.ts';
import { InvisibleText, type SortedItem, sortLetters } from './invisible-text.ts';
import { LostWords } from './lost-words.ts';
import { fillOperators } from './mark-fills.ts';
import { MarkedNames, type ReadableNames } from './marked-names.ts';
import type { PagePicture, RedactionRasterizer } from './page-pictures.ts';
import { countAreas, listRedactionMarks, REDACTION_REASONS, type RedactionMark } from './redaction-marks.ts';
import { clearRepeatedWords } from './repeated-words.ts';
import { seenAreas } from './seen-areas.ts';
import { removeUnderMarks } from './under-marks.ts';

export interface RedactionReport {
  /** Indexes of the pages that had marks, ascending. */
  pages: number[];
  /** One for each page and reason, with the number of areas. */
  marks: { pageIndex: number; reason: string; count: number }[];
  annotationsRemoved: number;
  fieldsRemoved: number;
  /** The names of the fields that were calculated from these. */
  totals: string[];
  /** Away from the marks, because words that are gone stood in their address. */
  linksRemoved: number;
  /** They held such words, or stand on no page and went with the metadata. */
  signaturesRemoved: number;
  objectsRemoved: number;
  /** Where words that left the pages still stand, each as it reads after "in". */
  stillIn: string[];
  /** Names and numbers under the marks that the pages still show elsewhere. */
  readable: ReadableNames;
  /** The document has embedded files, which redacting leaves as they are. */
  hasAttachments: boolean;
  /** It said that it follows PDF/A or PDF/UA, and no longer does. */
  hadClaims: boolean;
  /** The document's, without words that left the pages. */
  fileName: string;
  lost: LostWords;
}

interface ApplyOptions {
  fileName?: string;
  /** Also removes the document's metadata. */
  metadata?: boolean;
  /** Called before each page; throwing ends the run. */
  onPage?: (done: number, total: number) => void;
  /** Called while all pages are looked through for what the marks covered, with 0 to 1; throwing ends the run. */
  onCheck?: (progress: number) => void;
}

/** How often all pages are looked through. */
const LOOKS = 5;

export const redactedAreas = ({ marks }: RedactionReport) => marks.reduce((sum, { count }) => sum + count, 0);

function contentStreams({ node }: PDFPage): PDFStream[] {
  const contents = entryAt(node, 'Contents');
  return (contents instanceof PDFArray ? itemsOf(contents) : [contents]).filter((part) => part instanceof PDFStream);
}

/**
 * Cutting double pages in two, or clippings out of a page, leaves each part with the content of all, in one stream or in
 * copies of it. So the other parts have to be rebuilt too.
 */
function otherHalves(doc: PDFDocument, marked: readonly PDFPage[]): PDFPage[] {
  const mainStream = (page: PDFPage) =>
    contentStreams(page).sort((a, b) => b.getContentsSize() - a.getContentsSize())[0];
  const boxesOf = ({ node }: PDFPage) =>
    `${['MediaBox', 'CropBox'].map((key) => node.getInheritableAttribute(pdfName(key)))}`;
  const objectsUsed = (page: PDFPage) => `${`${pageResources(page)}`.match(/\d+ \d+ R/g)}`;
  const sources = marked.flatMap((page) => {
    const stream = mainStream(page);
    return stream ? [{ page, stream, size: stream.getContentsSize(), boxes: boxesOf(page) }] : [];
  });
  return doc.getPages().filter((page) => {
    const stream = mainStream(page);
    if (!stream || marked.includes(page)) return false;
    const size = stream.getContentsSize();
    // The pages of a scan have the same few operators, each for a picture of its own.
    const isCopy = (source: (typeof sources)[number]) =>
      source.size === size &&
      objectsUsed(source.page) === objectsUsed(page) &&
      bytesEqual(source.stream.getContents(), stream.getContents());
    return sources.some((source) => source.boxes !== boxesOf(page) && (source.stream === stream || isCopy(source)));
  });
}

/** Of earlier times. They are still black in the new picture. */
function formerAreas(page: PDFPage): Rect[] {
  try {
    return coveredAreas(readPageContent(page.doc, page));
  } catch {
    // Damaged content is replaced by what the engine could make of it.
    return [];
  }
}

interface Writers {
  font: PDFFont;
  text: InvisibleText;
}

async function rebuildPage(
  page: PDFPage,
  { jpeg, view: [x1, y1, x2, y2] }: PagePicture,
  marks: readonly RedactionMark[],
  letters: readonly SortedItem[],
  { font, text }: Writers,
): Promise<void> {
  const { doc, node } = page;
  const covered = seenAreas([...formerAreas(page), ...marks.flatMap(({ rects }) => rects)]);
  const points = [REDACTED_POINT, ...(picturedText(doc, page) ? [SCANNED_POINT] : []), coveredPoint(covered)];
  const image = await doc.embedJpg(jpeg);
  const { lines, fonts } = text.operators(letters);
  const frame = [x2 - x1, 0, 0, y2 - y1, x1, y1].map(formatPdfNumber).join(' ');
  const fills = marks.flatMap((mark) => fillOperators(mark, pageRotation(page), font));
  writePageContent(
    doc,
    page,
    encodeLatin1([...points, 'q', `${frame} cm`, '/Im0 Do', 'Q', ...fills, 'q', ...lines, 'Q'].join('\n')),
  );
  node.set(pdfName('Resources'), doc.context.obj({ XObject: { Im0: image.ref }, Font: fonts }));
  deleteEntries(node, 'Thumb', 'PieceInfo', 'StructParents', 'Metadata', 'Group');
}

/** Tags repeat text as descriptions, and bookmarks and destinations may point into their tree. */
function removeStructure(doc: PDFDocument): void {
  const tags = structureDicts(doc);
  if (tags.size > 0) {
    walkDicts(doc, (dict) => {
      if (entryAt(dict, 'SD') instanceof PDFArray) deleteEntries(dict, 'SD');
    });
  }
  dropParts(doc, partsThat(doc, 'redacting', 'goes'));
  eraseObjects(doc, [...tags, ...strayPages(doc)]);
}

/** Layout programs keep small pictures of the pages, and even their whole source, in the metadata. */
function removePreviews(doc: PDFDocument): void {
  removeForeignNotes(doc);
  dropXmpPreviews(doc);
}

function countByReason(pageIndex: number, marks: readonly RedactionMark[], lost: LostWords): RedactionReport['marks'] {
  // Other programs note the marked text itself where the reason stands.
  const reasonOf = ({ reason }: RedactionMark) => (REDACTION_REASONS.includes(reason) ? reason : lost.blackOut(reason));
  return Array.from(groupBy(marks, reasonOf), ([reason, group]) => ({
    pageIndex,
    reason,
    count: countAreas(group),
  }));
}

/** Anywhere, also on its pages and in actions. */
export const hasAttachments = (doc: PDFDocument): boolean =>
  someDict(doc, (dict) => !!dictAt(dict, 'EF') || hasName(dict, 'Type', 'EmbeddedFile'));

/** Changes the document in place; after a failure it has to be thrown away. */
export async function applyRedactions(
  doc: PDFDocument,
  { render, readText }: Pick<RedactionRasterizer, 'render' | 'readText'>,
  { fileName = '', metadata = false, onPage, onCheck }: ApplyOptions = {},
): Promise<RedactionReport> {
  const pages = doc.getPages();
  const allMarks = listRedactionMarks(doc).filter(({ rects }) => rects.length > 0);
  const marksByPage = groupBy(allMarks, ({ pageIndex }) => pages[pageIndex]);
  const marked = [...marksByPage.keys()];
  const nothing = {
    annotationsRemoved: 0,
    fieldsRemoved: 0,
    totals: [],
    linksRemoved: 0,
    signaturesRemoved: 0,
    stillIn: [],
    readable: { pageNumbers: [], masked: [] },
    hadClaims: false,
    hasAttachments: false,
    fileName,
    lost: new LostWords(),
  };
  if (marked.length === 0) return { pages: [], marks: [], ...nothing, objectsRemoved: pruneUnreachableObjects(doc) };

  const areasOf = (page: PDFPage) => marksByPage.get(page)?.flatMap(({ areas }) => areas) ?? [];
  const { texts, fieldsRemoved, totals, annotationsRemoved } = removeUnderMarks(
    doc,
    new Map(marked.map((page) => [page, areasOf(page)])),
  );
  const font = await embedAppFont(doc);
  const writers = { font, text: new InvisibleText(doc, font) };
  const lost = new LostWords();
  const names = new MarkedNames();
  for (const text of texts) {
    lost.noteText(text);
    names.noteText(text);
  }
  const formerlyListed = new Set<PDFObject>();
  const rebuilt = [...marked, ...otherHalves(doc, marked)];
  for (const [done, page] of rebuilt.entries()) {
    onPage?.(done, rebuilt.length);
    const pageIndex = pages.indexOf(page);
    const listed = listedResources(doc, page);
    const hasPictures = [...listed].some((one) => one instanceof PDFStream && hasName(one.dict, 'Subtype', 'Image'));
    const picture = await render(pageIndex, areasOf(page), hasPictures);
    const letters = sortLetters(picture.items, areasOf(page));
    lost.notePage(pageIndex, letters);
    names.notePage(pageIndex, letters);
    for (const resource of listed) formerlyListed.add(resource);
    await rebuildPage(page, picture, marksByPage.get(page) ?? [], letters, writers);
  }

  let looks = 0;
  const nextLook = (): PageStep => {
    const before = looks++;
    return async (pageIndex) => {
      onCheck?.((before + pageIndex / pages.length) / LOOKS);
      await breathe();
    };
  };
  removeStructure(doc);
  // The XFA form holds every value a second time, and the pages' text as well.
  deleteEntries(dictAt(doc.catalog, 'AcroForm'), 'XFA');
  deleteEntries(doc.catalog, 'NeedsRendering');
  const hadClaims = dropClaims(doc);
  if (metadata) removeMetadata(doc);
  else removePreviews(doc);
  let signaturesRemoved = metadata ? eraseUnseenSignatures(doc) : 0;
  await dropUnusedResourcesBreathing(doc, formerlyListed, nextLook());
  let objectsRemoved = pruneUnreachableObjects(doc, await findReachableRefs(doc));
  await forgetLetters(doc, formerlyListed, nextLook());
  const reasons = allMarks.map(({ reason }) => reason).filter((reason) => !REDACTION_REASONS.includes(reason));
  const repeated = await clearRepeatedWords(doc, lost, readText, [...reasons, fileName], nextLook);
  const { places, linksRemoved } = repeated;
  signaturesRemoved += repeated.signaturesRemoved;
  objectsRemoved += pruneUnreachableObjects(doc, await findReachableRefs(doc));
  const typedOn = (pageIndex: number) =>
    typedTexts(doc, pageIndex)
      .map(({ text }) => text)
      .join('\n');
  return {
    pages: marked.map((page) => pages.indexOf(page)),
    marks: [...marksByPage.values()].flatMap((marks) => countByReason(marks[0].pageIndex, marks, lost)),
    hadClaims,
    fieldsRemoved,
    totals,
    annotationsRemoved: annotationsRemoved + linksRemoved,
    linksRemoved,
    signaturesRemoved,
    objectsRemoved,
    stillIn: places,
    readable: await names.stillReadable(pages.length, readText, typedOn, nextLook()),
    hasAttachments: hasAttachments(doc),
    fileName: lost.blackOut(fileName),
    lost,
  };
}
