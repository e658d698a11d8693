/**
 * People go on writing while their document is redacted. What they write comes into the redacted file without having been
 * looked through, so that is made up for here.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { readTextContent } from '../../../pdf/text/page-text-items.ts';
import { closedDrafts } from '../../../workspace/documents/closed-drafts.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { bytesWhileTyping } from '../../../workspace/documents/edit-document.ts';
import { draftRecords } from '../../../workspace/documents/open-drafts.ts';
import { typedTexts } from '../finding/typed-texts.ts';
import type { LostWords } from '../lost-words.ts';

/** What an editor keeps beside the text: the comment that is answered stands in the document, and was looked through. */
const NOT_TYPED = ['comment', 'written'];

function textsIn(record: unknown): string[] {
  if (typeof record === 'string') return record.startsWith('data:') ? [] : [record];
  if (typeof record !== 'object' || !record || ArrayBuffer.isView(record)) return [];
  return Object.entries(record).flatMap(([key, value]) => (NOT_TYPED.includes(key) ? [] : textsIn(value)));
}

const typedOn = (doc: PDFDocument) =>
  doc.getPageIndices().flatMap((pageIndex) => typedTexts(doc, pageIndex).map(({ text }) => text));

/** Call it as soon as the document has the redacted bytes: what is written from then on is written with them in sight. */
export async function wroteLostWords(id: string, redacted: Uint8Array, lost: LostWords): Promise<boolean> {
  const record = getDocument(id);
  if (!record) return false;
  const texts = textsIn([draftRecords(id), closedDrafts(id, record.version)]);
  const bytes = await bytesWhileTyping(record);
  if (bytes !== redacted) {
    const known = new Set(typedOn(await pdfDocumentCache(redacted)));
    texts.push(...typedOn(await pdfDocumentCache(bytes)).filter((text) => !known.has(text)));
  }
  if (!texts.some((text) => lost.foundIn(text))) return false;
  const readText = async (pageIndex: number) =>
    (await readTextContent(await record.proxy.getPage(pageIndex + 1))).items.map(({ str }) => str).join(' ');
  await lost.compareWithPages(texts, record.proxy.numPages, readText);
  return texts.some((text) => lost.foundIn(text));
}
