/** Finds the pages of a returned copy in the document, where pages may have come, gone or moved since it went out. */

import { type PDFDocument, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { sha256 } from '@noble/hashes/sha2.js';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { bytesEqual, toHex } from '../../../formats/bytes.ts';
import { readPageContent } from '../../../pdf/content/page-content.ts';
import { contentStreams, usedResources } from '../../../pdf/copying/used-resources.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { dictAt } from '../../../pdf/objects/dict-entries.ts';
import { breathe } from '../../../pdf/pause.ts';
import { pageResources } from '../../../pdf/resources/stream-content.ts';
import { readTextContent } from '../../../pdf/text/page-text-items.ts';
import { findShift, isMoved, type PageShift, textStarts } from './page-shift.ts';

/** For each page of the copy the index that it has in the document; undefined when it is gone. */
export type PagePlaces = readonly (number | undefined)[];

export interface PageMatch {
  places: PagePlaces;
  /** Pages of the copy that show the very same there. All others only resemble their place, as two invoices do. */
  same: ReadonlySet<number>;
  /** How what these pages of the copy show was moved or scaled since. */
  shifts?: ReadonlyMap<number, PageShift>;
}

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

/** A scan with a stamp or a page number has fewer letters, and is known by its picture. */
const FEW_LETTERS = 150;

export interface PageLook {
  /**
   * The same whichever program has written the page. Made of its letters, or where these are few also of its pictures, and
   * so short that no text can be told from it.
   */
  mark: string;
  words: ReadonlySet<string>;
  /** Of all that the page draws, also beyond its edges. Absent where only the file tells how a page looked. */
  content?: string;
  /** Only of pages that can be read: their letters alone, on paper of whatever size, and where each piece of text starts. */
  text?: { mark: string; starts: ReadonlyMap<string, Point> };
}

const MARK_BYTES = 6;
export const markOf = (...parts: (string | number)[]) =>
  toHex(sha256(new TextEncoder().encode(parts.join(' '))).subarray(0, MARK_BYTES));

export async function pageLooks({ doc, proxy }: ReadFile): Promise<PageLook[]> {
  const looks: PageLook[] = [];
  for (const [index, page] of doc.getPages().entries()) {
    // Pages are often numbered after copies went out, and are still the same.
    const { items } = await readTextContent(await proxy.getPage(index + 1), { artifacts: false });
    const letters = items.map(({ str }) => str.replace(/\s/g, '')).join('');
    const text = items.map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str)).join('');
    const pictures = letters.length < FEW_LETTERS ? pictureSizes(doc, page) : '';
    // Letters can also be drawn as lines.
    const drawing = letters || pictures ? '' : readPageContent(doc, page).length;
    looks.push({
      mark: markOf(Math.round(page.getWidth()), Math.round(page.getHeight()), letters, pictures, drawing),
      words: new Set(text.split(/\s+/).filter(Boolean)),
      content: markOf(toHex(sha256(readPageContent(doc, page))), pictureSizes(doc, page)),
      text: letters ? { mark: markOf(letters), starts: textStarts(items) } : undefined,
    });
    await breathe();
  }
  return looks;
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

/**
 * Gives each page that has no place yet the one of its candidates that is nearest to where its neighbour went. A place is
 * given once.
 */
function takeNearest(
  places: (number | undefined)[],
  free: Set<number>,
  candidatesOf: (index: number) => number[],
): void {
  let shift = 0;
  for (const index of places.keys()) {
    const distance = (place: number) => Math.abs(place - index - shift);
    places[index] ??= candidatesOf(index).sort((a, b) => distance(a) - distance(b))[0];
    const place = places[index];
    if (place === undefined) continue;
    free.delete(place);
    shift = place - index;
  }
}

/** The share of their words that two pages have in common. */
function likeness({ words }: PageLook, other: PageLook): number {
  let common = 0;
  for (const word of words) if (other.words.has(word)) common++;
  return (2 * common) / Math.max(1, words.size + other.words.size);
}

/** A new date and new page numbers change fewer words. */
const ALIKE = 0.75;
/** Pages that differ by no more are told apart by their order. */
const NEARLY_AS_ALIKE = 0.1;

/** For each page without a place the free ones that show nearly its text and resemble no other page more. */
async function alikePages(
  places: PagePlaces,
  free: ReadonlySet<number>,
  looks: readonly PageLook[],
  copied: readonly PageLook[],
): Promise<Map<number, number[]>> {
  const pairs: { index: number; place: number; share: number }[] = [];
  const [bestOfPage, bestOfPlace] = [new Map<number, number>(), new Map<number, number>()];
  for (const index of places.keys()) {
    if (places[index] !== undefined) continue;
    for (const place of free) {
      const share = likeness(copied[index], looks[place]);
      if (share < ALIKE) continue;
      pairs.push({ index, place, share });
      bestOfPage.set(index, Math.max(share, bestOfPage.get(index) ?? 0));
      bestOfPlace.set(place, Math.max(share, bestOfPlace.get(place) ?? 0));
    }
    await breathe();
  }
  const isBest = ({ index, place, share }: (typeof pairs)[number]) =>
    share >= Math.max(bestOfPage.get(index)!, bestOfPlace.get(place)!) - NEARLY_AS_ALIKE;
  const found = new Map<number, number[]>();
  for (const pair of pairs.filter(isBest)) found.set(pair.index, [...(found.get(pair.index) ?? []), pair.place]);
  return found;
}

/** A page that was changed since still stands beside its neighbours. */
export function takePlacesBeside(places: (number | undefined)[], free: Set<number>): void {
  const take = (index: number, neighbour: number | undefined, step: 1 | -1) => {
    if (places[index] !== undefined || neighbour === undefined || !free.delete(neighbour + step)) return;
    places[index] = neighbour + step;
  };
  for (const index of places.keys()) take(index, places[index - 1], 1);
  for (const index of [...places.keys()].reverse()) take(index, places[index + 1], -1);
}

/**
 * One of them was cropped since: the same is drawn there, and what is seen of the one is a part of the other. The drawing
 * alone doesn't tell, as each file may count the letters of its fonts from 1. A word may be cut at the edge.
 */
function isCropped(one: PageLook, other: PageLook): boolean {
  if (!one.content || one.content !== other.content) return false;
  const [fewer, more] = [one.words, other.words].sort((a, b) => a.size - b.size);
  return fewer.size > 0 && [...fewer].filter((word) => more.has(word)).length >= ALIKE * fewer.size;
}

/** None when no page of the copy looks like one of the document. */
export async function matchLooks(
  looks: readonly PageLook[],
  copied: readonly PageLook[],
): Promise<PageMatch | undefined> {
  const places: (number | undefined)[] = copied.map(() => undefined);
  const free = new Set(looks.keys());
  takeNearest(places, free, (index) => [...free].filter((place) => looks[place].mark === copied[index].mark));
  takeNearest(places, free, (index) => [...free].filter((place) => isCropped(looks[place], copied[index])));
  const same = new Set([...places.keys()].filter((index) => places[index] !== undefined));
  const hasSameText = (index: number, place: number) =>
    !!copied[index].text && copied[index].text.mark === looks[place].text?.mark;
  takeNearest(places, free, (index) => [...free].filter((place) => hasSameText(index, place)));
  const alike = await alikePages(places, free, looks, copied);
  takeNearest(places, free, (index) => (alike.get(index) ?? []).filter((place) => free.has(place)));
  if (places.every((place) => place === undefined)) return undefined;
  takePlacesBeside(places, free);
  return { places, same };
}

export function withShifts(match: PageMatch, looks: readonly PageLook[], copied: readonly PageLook[]): PageMatch {
  const same = new Set(match.same);
  const shifts = new Map<number, PageShift>();
  for (const [index, place] of match.places.entries()) {
    const [text, now] = [copied[index].text, place === undefined ? undefined : looks[place].text];
    const shift = text && text.mark === now?.mark ? findShift(text.starts, now.starts) : undefined;
    if (!shift) continue;
    same.add(index);
    if (isMoved(shift)) shifts.set(index, shift);
  }
  return { places: match.places, same, ...(shifts.size > 0 && { shifts }) };
}

export async function matchPages(file: ReadFile, copy: ReadFile): Promise<PageMatch | undefined> {
  if (await hasSamePages(file.doc, copy.doc)) {
    const places = copy.doc.getPageIndices();
    return { places, same: new Set(places) };
  }
  const [looks, copied] = [await pageLooks(file), await pageLooks(copy)];
  const match = await matchLooks(looks, copied);
  return match && withShifts(match, looks, copied);
}
