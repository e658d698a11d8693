/** Embedded files, wherever they hang: in the document's list, on a page, or in what a link or a button does. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { drawnText } from '../../pdf/annotations/drawn-text.ts';
import { drawAnnotsIntoPage } from '../../pdf/annotations/flatten-annotations.ts';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { dropInvoiceEntries } from '../../pdf/metadata/invoice-entries.ts';
import {
  deleteEntries,
  dictAt,
  dictOf,
  dictsAt,
  entryAt,
  hasName,
  nameAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { pruneUnreachableObjects } from '../../pdf/prune.ts';
import { allAnnots, eraseAnnotations } from './erase-annotations.ts';
import { eraseObjects } from './erase-objects.ts';

const MEDIA = /\.(?:mp[34]|m4[av]|mov|wav|webm|og[gv]|flv|f4v|swf|u3d|prc|png|jpe?g)$/i;
/** Deeper lists go in a circle. */
const MAX_DEPTH = 9;

function assetsIn(list: PDFDict | undefined, depth = 0): PDFDict[] {
  if (!list || depth > MAX_DEPTH) return [];
  return [...dictsAt(list, 'Names'), ...dictsAt(list, 'Kids').flatMap((kid) => assetsIn(kid, depth + 1))];
}

/** Videos, sounds and models are a part of the page that shows them, not attachments. */
function playedFiles(doc: PDFDocument): Set<PDFDict | undefined> {
  const played = new Set<PDFDict | undefined>();
  const isMedia = (file: PDFDict) => ['UF', 'F'].some((key) => MEDIA.test(decodePdfText(entryAt(file, key))));
  walkDicts(doc, (dict) => {
    if (hasName(dict, 'S', 'MCD')) played.add(dictAt(dict, 'D'));
    played.add(dictAt(dictAt(dict, 'Movie'), 'F'));
    const assets = assetsIn(dictAt(dictAt(dict, 'RichMediaContent'), 'Assets'));
    for (const file of assets.filter(isMedia)) played.add(file);
  });
  return played;
}

function embeddedFiles(doc: PDFDocument): PDFDict[] {
  const files: PDFDict[] = [];
  const played = playedFiles(doc);
  walkDicts(doc, (dict) => {
    if (dictAt(dict, 'EF') && !played.has(dict)) files.push(dict);
  });
  return files;
}

/** What opens one of the files, or a place in one. */
function actionsWith(doc: PDFDocument, files: ReadonlySet<PDFDict | undefined>): PDFDict[] {
  const actions: PDFDict[] = [];
  walkDicts(doc, (dict) => {
    const file = entryAt(dict, 'F');
    if (nameAt(dict, 'S') && (files.has(dictOf(file)) || (!file && hasName(dict, 'S', 'GoToE')))) actions.push(dict);
  });
  return actions;
}

/** In some documents a word of the text is itself the attachment, with its picture in place of the letters. */
function keepWords(doc: PDFDocument): void {
  const isWord = (annot: PDFDict) =>
    hasName(annot, 'Subtype', 'FileAttachment') &&
    (annotFlags(annot) & ANNOT_FLAGS.hidden) === 0 &&
    drawnText(doc, annot).trim() !== '';
  for (const page of doc.getPages()) drawAnnotsIntoPage(doc, page, pageAnnots(page).filter(isWord));
}

/** Gives one for the document's list of files, however long, and one for each file that hangs elsewhere. */
export function removeAttachments(doc: PDFDocument): number {
  const { catalog } = doc;
  const listed = new Set(listEmbeddedFiles(doc).map(({ stream }) => stream?.dict));
  const hadList = !!dictAt(catalog, 'Names')?.delete(pdfName('EmbeddedFiles')) || listed.size > 0;
  // Without its files a portfolio would open as an empty window.
  deleteEntries(catalog, 'AF', 'Collection');
  if (hasName(catalog, 'PageMode', 'UseAttachments')) deleteEntries(catalog, 'PageMode');
  // Pages, pictures and tags may have files associated with them as well.
  walkDicts(doc, (dict) => {
    if ([dictAt(dict, 'AF'), ...dictsAt(dict, 'AF')].some((file) => dictAt(file, 'EF'))) deleteEntries(dict, 'AF');
  });
  keepWords(doc);
  const annots = allAnnots(doc).filter((annot) => hasName(annot, 'Subtype', 'FileAttachment'));
  eraseAnnotations(doc, annots);
  // What hung on these is not to be counted again.
  pruneUnreachableObjects(doc);
  const others = embeddedFiles(doc);
  eraseObjects(doc, [...others, ...actionsWith(doc, new Set(others))]);
  dropInvoiceEntries(doc);
  const isListed = (file: PDFDict) => dictsAt(file, 'EF').some((content) => listed.has(content));
  return Number(hadList) + annots.length + others.filter((file) => !isListed(file)).length;
}
