/**
 * Where the pages of an XFDF file are in the document now. The format only counts them: what the program writes also says
 * how they looked, and in the files of others the comments that are known tell.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { normalizeRect } from '../../../pdf/geometry/rect.ts';
import { rectOf, textOf } from '../../appearances/annotation-entries.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import {
  markOf,
  matchLooks,
  type PageLook,
  type PageMatch,
  type PagePlaces,
  pageLooks,
  type ReadFile,
  takePlacesBeside,
  withShifts,
} from './match-pages.ts';
import { findShift, isMoved, type PageShift } from './page-shift.ts';
import { parseNumberList } from './xfdf-look.ts';

/** In a namespace of its own, so that other programs pass it over. */
const NAMESPACE = 'urn:parvela:pages';

type PageText = NonNullable<PageLook['text']>;

/** Known by so little that no text can be told from it; those that are alike then are left out. */
function withoutWords({ mark, starts }: PageText): PageText {
  const known = [...starts].map(([text, start]) => [markOf(text).slice(0, 2), start] as const);
  const isOnly = (wanted: string) => known.filter(([key]) => key === wanted).length === 1;
  return { mark, starts: new Map(known.filter(([key]) => isOnly(key))) };
}

/** The pieces of text nearest to the four corners: more aren't needed to tell how all of it has moved. */
function cornerPieces(starts: PageText['starts']): [key: string, start: Point][] {
  const farthest = [-1, 1].flatMap((x) =>
    [-1, 1].map((y) => [...starts].reduce((a, b) => (b[1][0] * x + b[1][1] * y > a[1][0] * x + a[1][1] * y ? b : a))),
  );
  return [...new Set(farthest)];
}

function describeText(text: PageText | undefined): string {
  const known = text && withoutWords(text);
  if (!known || known.starts.size === 0) return '-';
  const pieces = cornerPieces(known.starts).map(([key, start]) => [key, ...start.map(formatPdfNumber)].join(','));
  return [known.mark, ...pieces].join(':');
}

function readText(description = '-'): PageText | undefined {
  const [mark, ...pieces] = description.split(':');
  const starts = pieces.map((piece): [string, Point] => {
    const [key, x, y] = piece.split(',');
    return [key, [Number(x), Number(y)]];
  });
  return pieces.length > 0 ? { mark, starts: new Map(starts) } : undefined;
}

export function pageMarksElement(looks: readonly PageLook[]): string[] {
  if (looks.length === 0) return [];
  const texts = looks.map(({ text }) => describeText(text)).join(' ');
  return [`  <pages xmlns="${NAMESPACE}" texts="${texts}">${looks.map(({ mark }) => mark).join(' ')}</pages>`];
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
const rectOfElement = (annot: Element) => normalizeRect(parseNumberList(annot.getAttribute('rect')));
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

/** How the known comments of each page were moved since, all together. One that was dragged by itself tells nothing. */
function shiftsByComments(doc: PDFDocument, xfdf: Element, places: PagePlaces): Map<number, PageShift> {
  const shifts = new Map<number, PageShift>();
  for (const page of commentedPages(xfdf)) {
    const place = places[page];
    if (place === undefined || place >= doc.getPageCount()) continue;
    const corner = ([left, , , top]: readonly number[]): Point => [left, top];
    const now = listPageAnnotations(doc, place).map(({ dict }) => [textOf(dict, 'NM'), corner(rectOf(dict))] as const);
    const before = annotsOf(xfdf)
      .filter((annot) => pageOf(annot) === page && !annot.getAttribute('inreplyto'))
      .map((annot) => [annot.getAttribute('name') ?? '', corner(rectOfElement(annot))] as const)
      .filter(([name, start]) => name && start.every(Number.isFinite));
    const shift = findShift(new Map(before), new Map(now));
    if (shift && isMoved(shift)) shifts.set(page, shift);
  }
  return shifts;
}

/** `places` and `same` are undefined when nothing says where the pages are, and `same` when nothing says how they looked. */
type XfdfMatch = Partial<PageMatch>;

/** `xfdf` is the file's root. */
export async function matchXfdfPages(file: ReadFile, xfdf: Element): Promise<XfdfMatch> {
  const [element] = xfdf.getElementsByTagNameNS(NAMESPACE, 'pages');
  const marks = element?.textContent?.match(/\w+/g);
  const texts = element?.getAttribute('texts')?.split(' ');
  const looks = marks?.map((mark, page): PageLook => ({ mark, words: new Set(), text: readText(texts?.[page]) }));
  // Where a page can't be read, the comments may still tell.
  const present = looks && (await pageLooks(file).catch(() => undefined));
  const match = present && (await matchLooks(present, looks));
  if (match) {
    const known = present.map((look) => ({ ...look, text: look.text && withoutWords(look.text) }));
    return withShifts(match, known, looks);
  }
  const places = placesByComments(file.doc, xfdf);
  const shifts = shiftsByComments(file.doc, xfdf, places ?? file.doc.getPageIndices());
  return {
    places: places ?? (shifts.size > 0 ? file.doc.getPageIndices() : undefined),
    same: present && new Set(),
    ...(shifts.size > 0 && { shifts }),
  };
}
