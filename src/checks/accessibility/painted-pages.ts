/** The two questions that the check has to ask of the pages' content. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type ContentOp, someContentOp } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { shownOperand } from '../../pdf/content/text-runs.ts';
import { dictAt, numberAt } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { hasContentId, opensArtifact, sequenceWatcher } from '../marked-content.ts';
import { PAINTING_OPERATORS, TEXT_SHOW_OPS } from '../structure-tables.ts';
import { isLoose } from '../tagging/form-contents.ts';
import { readTextAhead, textOfPage } from '../text-ahead.ts';

/** Reads only up to the first hit. A page that can't be read has none. */
function someOp(page: PDFPage | undefined, isHit: (op: ContentOp) => boolean): boolean {
  try {
    return !!page && someContentOp(readPageContent(page.doc, page), isHit);
  } catch {
    return false;
  }
}

/** The numbers of the pages that paint something which is neither tagged nor an artifact. */
export async function findUntaggedContentPages(doc: PDFDocument, signal?: AbortSignal): Promise<number[]> {
  const found: number[] = [];
  const numbers = new Set<number>();
  const areNumbered = doc.getPages().some(({ node }) => numberAt(node, 'StructParents') !== undefined);
  for (const [index, page] of doc.getPages().entries()) {
    await breathe();
    signal?.throwIfAborted();
    const resources = pageResources(page);
    const named = dictAt(resources, 'Properties');
    // A copy of a page has its marks, but the tags only lead to the first.
    const number = numberAt(page.node, 'StructParents');
    const isKnown = number === undefined ? !areNumbered : !numbers.has(number);
    if (number !== undefined) numbers.add(number);
    const isMarked = sequenceWatcher((op) => opensArtifact(op) || (isKnown && hasContentId(op, named)));
    if (someOp(page, (op) => !isMarked(op) && isLoose(doc, op, resources))) found.push(index + 1);
  }
  return found;
}

/** So many different bytes aren't all blanks, in whatever fonts. */
const PLAINLY_TEXT = 16;

/** Most pages show in their first lines that they have text, which spares the engine reading all of it. */
function plainlyShowsText(page: PDFPage | undefined): boolean {
  const codes = new Set<number>();
  return someOp(page, (op) => {
    const shown = TEXT_SHOW_OPS.has(op.operator) ? shownOperand(op) : undefined;
    for (const item of shown?.type === 'array' ? shown.items : [shown])
      if (item?.type === 'string') for (const byte of item.bytes) codes.add(byte);
    return codes.size >= PLAINLY_TEXT;
  });
}

const FEWEST_CHARACTERS = 3;

const isGraphic = ({ operator }: ContentOp) => PAINTING_OPERATORS.has(operator) && !TEXT_SHOW_OPS.has(operator);

/** The numbers of the pages without text, apart from empty ones: no text recognition could mend those. */
export async function findPicturePages(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  signal?: AbortSignal,
): Promise<number[]> {
  // The pages of a dynamic form are laid out from its text.
  if (proxy.isPureXfa) return [];
  const pages = doc.getPages();
  const doubtful: number[] = [];
  for (let index = 0; index < proxy.numPages; index++) {
    await breathe();
    signal?.throwIfAborted();
    if (!plainlyShowsText(pages[index])) doubtful.push(index);
  }
  readTextAhead(proxy, signal, doubtful);
  const found: number[] = [];
  for (const index of doubtful) {
    const characters = (await textOfPage(proxy, index)).reduce((sum, { str }) => sum + str.trim().length, 0);
    await breathe();
    signal?.throwIfAborted();
    // Word processors write a blank or just the page number onto an empty page.
    if (characters < FEWEST_CHARACTERS && someOp(pages[index], isGraphic)) found.push(index + 1);
  }
  return found;
}
