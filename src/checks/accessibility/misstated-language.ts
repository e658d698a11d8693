/** Notices a document that names another language than its text is in, which reading aloud turns into nonsense. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { someContentOp } from '../../pdf/content/content-ops.ts';
import { dictAt } from '../../pdf/objects/dict-entries.ts';
import { pageResources, tryReadPage } from '../../pdf/resources/stream-content.ts';
import { readDocumentLanguage, textAt } from '../catalog-readers.ts';
import { plainlyOtherLanguage } from '../guess-language.ts';
import { opensSequence } from '../marked-content.ts';
import { textOfPage } from '../text-ahead.ts';
import { markText } from './content-marks.ts';
import { isLanguageTag } from './language-tag.ts';
import { type StructTree, walkStructTree } from './struct-tree.ts';

const LANGUAGE_PAGES = 3;

/** The text of the first pages. */
export async function firstWords(proxy: PDFDocumentProxy): Promise<string> {
  const texts: string[] = [];
  for (let index = 0; index < Math.min(LANGUAGE_PAGES, proxy.numPages); index++) {
    texts.push((await textOfPage(proxy, index)).map(({ str }) => str).join(' '));
  }
  return texts.join(' ');
}

/** Word processors name the document's language once and that of a text beside it, in its tag or where it is drawn. */
function isNamedBeside(doc: PDFDocument, { elems }: StructTree, language: string): boolean {
  const isIt = (tag: string | undefined) => tag?.slice(0, 2).toLowerCase() === language.slice(0, 2);
  if (elems.some(({ dict }) => isIt(textAt(dict, 'Lang')))) return true;
  return doc
    .getPages()
    .slice(0, LANGUAGE_PAGES)
    .some((page) => {
      const named = dictAt(pageResources(page), 'Properties');
      const content = tryReadPage(page);
      return content && someContentOp(content, (op) => opensSequence(op) && isIt(markText(op, named, 'Lang')));
    });
}

/** The language that the document should name instead; nothing when its own may be right. */
export async function misstatedLanguage(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  tree = walkStructTree(doc),
): Promise<string | undefined> {
  const stated = readDocumentLanguage(doc) ?? '';
  if (!isLanguageTag(stated) || proxy.isPureXfa) return undefined;
  const other = plainlyOtherLanguage(await firstWords(proxy), stated);
  return other && !isNamedBeside(doc, tree, other) ? other : undefined;
}
