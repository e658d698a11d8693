/** Tells of what people may take for gone and what goes along with pages that leave their document. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { listWithMore } from '../formats/list-text.ts';
import { pageAnnots } from '../pdf/annotations/annotation-look.ts';
import { hiddenGroups } from '../pdf/content/hidden-groups.ts';
import { pdfDocumentCache } from '../pdf/document-cache.ts';
import { resolveDict } from '../pdf/object-readers.ts';
import { entryAt, hasName } from '../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../pdf/pdf-strings.ts';
import { pagesWithHiding } from '../protection/sanitising/blackened-text.ts';
import { croppedWarning } from '../protection/sanitising/cropped-text.ts';
import { MARKED_TEXT_WARNING } from '../protection/sanitising/staying-text.ts';
import { notify } from '../ui/notify.ts';

const isMarked = (page: PDFPage) => pageAnnots(page).some((annot) => hasName(annot, 'Subtype', 'Redact'));

/** Empty for pages without marks. */
export const markedNote = (going: readonly PDFPage[]) => (going.some(isMarked) ? MARKED_TEXT_WARNING : '');

/** A document made of pages of another. */
interface MadeOfPages {
  name: string;
  bytes: Uint8Array;
}

async function bringsHiddenLayers(source: PDFDocument, made: readonly MadeOfPages[]): Promise<boolean> {
  if (hiddenGroups(source).size === 0) return false;
  // Pages bring only those layers that they use.
  for (const { bytes } of made) if (hiddenGroups(await pdfDocumentCache(bytes)).size > 0) return true;
  return false;
}

/** What nobody sees on the pages, and the title, which may name somebody else. */
async function unseenNote(going: readonly PDFPage[], made: readonly MadeOfPages[]): Promise<string> {
  const source = going[0].doc;
  const title = decodePdfText(entryAt(resolveDict(source, source.context.trailerInfo.Info), 'Title'))?.trim();
  const unseen = [
    ...((await bringsHiddenLayers(source, made)) ? ['ausgeschaltete Ebenen'] : []),
    ...((await pagesWithHiding(source, undefined, going)).length > 0 ? ['Text unter Flächen oder Bildern'] : []),
    // Its file's name tells as much.
    ...(title && !made.every(({ name }) => name.includes(title)) ? [`der Titel „${title}“`] : []),
  ];
  return unseen.length > 0 ? `Geht mit, auch wenn es niemand sieht: ${listWithMore(unseen)}.` : '';
}

/** Looking at scans takes a while, for which no task needs to wait. */
export async function noteStayingText(going: readonly PDFPage[], made: readonly MadeOfPages[]): Promise<void> {
  const marked = markedNote(going);
  if (marked) notify.info(marked);
  const cropped = await croppedWarning(going).catch(() => undefined);
  if (cropped) notify.info(cropped);
  const unseen = await unseenNote(going, made).catch(() => '');
  if (unseen) notify.info(unseen);
}
