/** What must hold after every change of a document, so that each test states only what is its own. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRawStream, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { expect } from 'vitest';
import { loadPdf, modifyPdf } from '../../src/pdf/document.ts';
import { hasJudge } from './judge.ts';
import { expectQpdfAccepts } from './pdf-judges.ts';

export interface ChangeOptions {
  /** Indexes of the pages that the change may touch, or `all` when it touches, adds, removes or moves any. */
  pages?: readonly number[] | 'all';
  password?: string;
}

/** Entries that lead away from the page, or that only number it. */
const NOT_OF_THE_PAGE = new Set([
  '/Parent',
  '/P',
  '/Dest',
  '/D',
  '/Kids',
  '/Length',
  '/StructParents',
  '/StructParent',
]);

/** An object with all it refers to, free of object numbers. Empty lists and dictionaries count as absent. */
function describe(doc: PDFDocument, value: PDFObject | undefined, above: readonly PDFObject[]): unknown {
  const object = value instanceof PDFRef ? doc.context.lookup(value) : value;
  if (!object || above.includes(object)) return undefined;
  const below = (part: PDFObject) => describe(doc, part, [...above, object]);
  if (object instanceof PDFRawStream) return [below(object.dict), object.contents.join()];
  if (object instanceof PDFStream) return below(object.dict);
  if (object instanceof PDFArray) return object.size() ? object.asArray().map(below) : undefined;
  if (!(object instanceof PDFDict)) return String(object);
  const entries = object
    .entries()
    .filter(([key]) => !NOT_OF_THE_PAGE.has(String(key)))
    .map(([key, part]) => [String(key), below(part)])
    .filter(([, part]) => part !== undefined);
  return entries.length ? Object.fromEntries(entries) : undefined;
}

const describePages = (doc: PDFDocument, except: readonly number[]) =>
  doc.getPages().map((page, index) => (except.includes(index) ? 'may change' : describe(doc, page.node, [])));

/** The result reopens, the other pages are as they were, and qpdf accepts it. Gives the reopened document. */
export async function expectSoundChange(
  before: Uint8Array,
  after: Uint8Array,
  { pages = [], password }: ChangeOptions = {},
): Promise<PDFDocument> {
  const reopened = await loadPdf(after, password);
  if (pages !== 'all') {
    expect(describePages(reopened, pages), 'other pages').toEqual(
      describePages(await loadPdf(before, password), pages),
    );
  }
  if (hasJudge('qpdf')) await expectQpdfAccepts(after, { original: before, password });
  return reopened;
}

/** Makes the change the way the program does, checks the above, and gives the result. */
export async function changeSoundly(
  before: Uint8Array,
  change: (doc: PDFDocument) => unknown,
  options: ChangeOptions = {},
): Promise<{ bytes: Uint8Array; doc: PDFDocument }> {
  const bytes = await modifyPdf(before, change, options.password);
  return { bytes, doc: await expectSoundChange(before, bytes, options) };
}
