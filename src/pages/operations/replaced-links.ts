/**
 * Takes the links of a replaced page over to the corrected one. A page that comes alone has lost those that led to its
 * neighbours, and one that was printed has none.
 */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { rectOf } from '../../annotations/appearances/annotation-entries.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { type Glyph, glyphOrigin, isBlankGlyph, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { deleteEntries, hasName, pdfName, readNumberArray } from '../../pdf/objects/dict-entries.ts';

/** A page's letters as one text, each with the glyph that shows it. Blanks and hyphens change with the line ends. */
interface Letters {
  text: string;
  glyphs: Glyph[];
}

function pageLetters(page: PDFPage): Letters {
  const letters: Letters = { text: '', glyphs: [] };
  for (const glyph of pageGlyphs(readPageRuns(page.doc, page))) {
    const text = isBlankGlyph(glyph) ? '' : (glyph.text ?? String.fromCharCode(glyph.code)).replace(/[\s\u00ad-]/g, '');
    letters.text += text;
    letters.glyphs.push(...new Array<Glyph>(text.length).fill(glyph));
  }
  return letters;
}

function middleOf(glyph: Glyph): Point {
  const [x, y] = glyphOrigin(glyph);
  const { dir, userSize } = glyph.run;
  const [along, up] = [glyph.width / 2, userSize / 4];
  return [x + dir[0] * along - dir[1] * up, y + dir[1] * along + dir[0] * up];
}

const holds = ([left, bottom, right, top]: Rect, [x, y]: Point) => x > left && x < right && y > bottom && y < top;

interface OldLink {
  link: PDFDict;
  rect: Rect;
  /** Where its letters start and end in those of the page. */
  start: number;
  end: number;
}

const linksOf = (page: PDFPage) => pageAnnots(page).filter((annot) => hasName(annot, 'Subtype', 'Link'));

/** How many letters on each side tell a link from others with the same text, such as "[1]": few where more were changed. */
const BESIDE = [
  [16, 16],
  [16, 0],
  [0, 16],
  [8, 0],
  [0, 8],
];

/** The one place where the link's letters stand with those beside them. */
function findLetters({ text }: Letters, now: string, { start, end }: OldLink): number | undefined {
  for (const [before, after] of BESIDE) {
    const from = Math.max(0, start - before);
    const wanted = text.slice(from, end + after);
    const at = now.indexOf(wanted);
    if (at >= 0 && wanted.length >= 8 && now.indexOf(wanted, at + 1) < 0) return at + start - from;
  }
  return undefined;
}

/** The link over the same letters on the new page; undefined where they stand on two lines there. */
function movedLink({ link, rect }: OldLink, old: readonly Glyph[], now: readonly Glyph[]): PDFDict | undefined {
  const shiftAt = (index: number): Point => {
    const [from, to] = [old.at(index)!, now.at(index)!].map(glyphOrigin);
    return [to[0] - from[0], to[1] - from[1]];
  };
  const [first, last] = [shiftAt(0), shiftAt(-1)];
  if (Math.abs(first[1] - last[1]) > 1) return undefined;
  const isRigid = Math.abs(first[0] - last[0]) < 1;
  const copy = link.clone();
  deleteEntries(copy, 'P', 'StructParent', 'QuadPoints');
  const [left, bottom, right, top] = rect;
  copy.set(pdfName('Rect'), link.context.obj([left + first[0], bottom + first[1], right + last[0], top + last[1]]));
  const quads = isRigid && readNumberArray(link.get(pdfName('QuadPoints')));
  if (quads) copy.set(pdfName('QuadPoints'), link.context.obj(quads.map((value, index) => value + first[index % 2])));
  return copy;
}

/** Call it while the old page is still there. What it gives puts the links on the new one, and says how many are missing. */
export function keepLinks(doc: PDFDocument, old: PDFPage): (page: PDFPage) => number {
  const links = linksOf(old);
  if (links.length === 0) return () => 0;
  const letters = pageLetters(old);
  const found = links.flatMap((link): OldLink[] => {
    const rect = normalizeRect(rectOf(link));
    const inside = letters.glyphs.flatMap((glyph, index) => (holds(rect, middleOf(glyph)) ? index : []));
    const [start, end] = [inside[0], inside.length > 0 ? inside.at(-1)! + 1 : 0];
    return end - start === inside.length ? [{ link, rect, start, end }] : [];
  });
  return (page) => {
    const present = linksOf(page).map((link) => normalizeRect(rectOf(link)));
    const now = pageLetters(page);
    const added = found.flatMap((link) => {
      const at = findLetters(letters, now.text, link);
      if (at === undefined) return [];
      const glyphs = now.glyphs.slice(at, at + link.end - link.start);
      if (present.some((rect) => glyphs.some((glyph) => holds(rect, middleOf(glyph))))) return [];
      return movedLink(link, letters.glyphs.slice(link.start, link.end), glyphs) ?? [];
    });
    for (const link of added) page.node.addAnnot(doc.context.register(link));
    return Math.max(0, links.length - present.length - added.length);
  };
}
