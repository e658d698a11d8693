/** Finds the pages of a returned copy in the document, where pages may have come, gone or moved since it went out. */

import { type PDFDocument, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { bytesEqual } from '../../../formats/bytes.ts';
import { readPageContent } from '../../../pdf/content/page-content.ts';
import { contentStreams, usedResources } from '../../../pdf/copying/used-resources.ts';
import { dictAt } from '../../../pdf/objects/dict-entries.ts';
import { breathe } from '../../../pdf/pause.ts';
import { pageResources } from '../../../pdf/resources/stream-content.ts';
import { readTextContent } from '../../../pdf/text/page-text-items.ts';

/** For each page of the copy the index that it has in the document; undefined when it is gone. */
export type PagePlaces = readonly (number | undefined)[];

/** One file, as both libraries read it. */
export interface ReadFile {
  doc: PDFDocument;
  proxy: PDFDocumentProxy;
}

function pictureSizes(doc: PDFDocument, page: PDFPage): string {
  const resources = pageResources(page);
  const used = resources && dictAt(usedResources(doc, resources, contentStreams(page)), 'XObject');
  const pictures = (used?.values() ?? []).map((value) => doc.context.lookup(value));
  return pictures.map((picture) => (picture instanceof PDFStream ? picture.getContentsSize() : '')).join();
}

/** What a page shows, the same whichever program has written it: its letters, or else its pictures. */
async function pageMarks({ doc, proxy }: ReadFile): Promise<string[]> {
  const marks: string[] = [];
  for (const [index, page] of doc.getPages().entries()) {
    const { items } = await readTextContent(await proxy.getPage(index + 1));
    const letters = items.map(({ str }) => str.replace(/\s/g, '')).join('');
    marks.push(`${[page.getWidth(), page.getHeight()].map(Math.round)} ${letters || pictureSizes(doc, page)}`);
    await breathe();
  }
  return marks;
}

async function hasSamePages(doc: PDFDocument, copy: PDFDocument): Promise<boolean> {
  const pages = copy.getPages();
  if (doc.getPageCount() !== pages.length) return false;
  for (const [index, page] of doc.getPages().entries()) {
    const other = pages[index];
    if (!bytesEqual(readPageContent(doc, page), readPageContent(copy, other))) return false;
    // The pages of a scan all have the same few operators.
    if (pictureSizes(doc, page) !== pictureSizes(copy, other)) return false;
    await breathe();
  }
  return true;
}

/** Each page goes to the one with its marks that is nearest to where its neighbour went. */
function placesByMarks(marks: readonly string[], copied: readonly string[]): (number | undefined)[] {
  const free = new Set(marks.keys());
  let shift = 0;
  return copied.map((mark, index) => {
    const distance = (place: number) => Math.abs(place - index - shift);
    const [place] = [...free].filter((one) => marks[one] === mark).sort((a, b) => distance(a) - distance(b));
    if (place === undefined) return undefined;
    free.delete(place);
    shift = place - index;
    return place;
  });
}

/** None when no page of the copy looks like one of the document. */
export async function matchPages(file: ReadFile, copy: ReadFile): Promise<PagePlaces | undefined> {
  if (await hasSamePages(file.doc, copy.doc)) return copy.doc.getPageIndices();
  const marks = await pageMarks(file);
  const places = placesByMarks(marks, await pageMarks(copy));
  if (places.every((place) => place === undefined)) return undefined;
  const free = new Set(marks.keys());
  for (const place of places) if (place !== undefined) free.delete(place);
  // A page whose text was changed since still stands beside its neighbours.
  const takePlaceBeside = (index: number, neighbour: number | undefined, step: 1 | -1) => {
    if (places[index] !== undefined || neighbour === undefined || !free.delete(neighbour + step)) return;
    places[index] = neighbour + step;
  };
  for (const index of places.keys()) takePlaceBeside(index, places[index - 1], 1);
  for (const index of [...places.keys()].reverse()) takePlaceBeside(index, places[index + 1], -1);
  return places;
}
