/**
 * Where the pages of an XFDF file are in the document now. The format only counts them: what the program writes also says
 * how they looked, and in the files of others the comments that are known tell.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { textOf } from '../../appearances/annotation-entries.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import {
  matchLooks,
  type PageLook,
  type PageMatch,
  type PagePlaces,
  pageLooks,
  type ReadFile,
  takePlacesBeside,
} from './match-pages.ts';

/** In a namespace of its own, so that other programs pass it over. */
const NAMESPACE = 'urn:parvela:pages';

export function pageMarksElement(looks: readonly PageLook[]): string[] {
  if (looks.length === 0) return [];
  return [`  <pages xmlns="${NAMESPACE}">${looks.map(({ mark }) => mark).join(' ')}</pages>`];
}

/** The one page that each key stands on; keys of several pages tell nothing. */
function onlyPages(entries: readonly (readonly [key: string, page: number])[]): Map<string, number> {
  const pages = new Map<string, number>();
  const several = new Set<string>();
  for (const [key, page] of entries) {
    if ((pages.get(key) ?? page) !== page) several.add(key);
    pages.set(key, page);
  }
  return new Map([...pages].filter(([key]) => key && !several.has(key)));
}

const annotsOf = (xfdf: Element) => Array.from(xfdf.getElementsByTagNameNS('*', 'annots')[0]?.children ?? []);
const pageOf = (annot: Element) => Number(annot.getAttribute('page'));

/** More than any document has, so that a wrong number doesn't make an endless list. */
const MOST_PAGES = 100_000;

/** The indices that the file gives them, from the first. */
export function commentedPages(xfdf: Element): number[] {
  const pages = new Set(annotsOf(xfdf).map(pageOf));
  return [...pages].filter((page) => Number.isInteger(page) && page >= 0 && page < MOST_PAGES).sort((a, b) => a - b);
}

function placesByComments(doc: PDFDocument, xfdf: Element): PagePlaces | undefined {
  const known = onlyPages(
    doc
      .getPageIndices()
      .flatMap((page) => listPageAnnotations(doc, page).map(({ dict }) => [textOf(dict, 'NM'), page] as const)),
  );
  const inFile = onlyPages(annotsOf(xfdf).map((annot) => [annot.getAttribute('name') ?? '', pageOf(annot)] as const));
  const places: (number | undefined)[] = Array.from({ length: (commentedPages(xfdf).at(-1) ?? 0) + 1 });
  const free = new Set(doc.getPageIndices());
  for (const [name, page] of inFile) {
    const place = known.get(name);
    if (place !== undefined && page in places && (places[page] === undefined || place === page)) places[page] = place;
  }
  for (const place of places) if (place !== undefined) free.delete(place);
  if (places.every((place, page) => place === undefined || place === page)) return undefined;
  takePlacesBeside(places, free);
  return places;
}

/** Both are undefined when nothing says where the pages are, and `same` when nothing says how they looked. */
interface XfdfMatch {
  places?: PagePlaces;
  same?: PageMatch['same'];
}

/** `xfdf` is the file's root. */
export async function matchXfdfPages(file: ReadFile, xfdf: Element): Promise<XfdfMatch> {
  const marks = xfdf.getElementsByTagNameNS(NAMESPACE, 'pages')[0]?.textContent?.match(/\w+/g);
  const looks = marks?.map((mark): PageLook => ({ mark, words: new Set() }));
  // Where a page can't be read, the comments may still tell.
  const present = looks && (await pageLooks(file).catch(() => undefined));
  const match = present && (await matchLooks(present, looks));
  return match ?? { places: placesByComments(file.doc, xfdf), same: present && new Set() };
}
