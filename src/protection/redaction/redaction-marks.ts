/** What is to be blacked out, kept in the document as Redact annotations. The content beneath them is still there. */

import { PDFArray, PDFDict, type PDFDocument, PDFNumber, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { randomUuid } from '../../formats/uuid.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { type Quad, quadRect } from '../../pdf/geometry/quad.ts';
import { boundingRect, growRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfDate, pdfText } from '../../pdf/pdf-strings.ts';
import { eraseAnnotations } from '../sanitising/erase-annotations.ts';
import { isSlanted, slantedAreas, slantedOutline } from './slanted-text.ts';

export const REDACTION_REASONS = [
  'Personenbezogene Daten (Art. 4 Nr. 1 DSGVO)',
  'Besondere Kategorien personenbezogener Daten (Art. 9 DSGVO)',
  'Geschäfts- oder Betriebsgeheimnis',
  'Rechte und Freiheiten Dritter (Art. 15 Abs. 4 DSGVO)',
  'Nicht Gegenstand der Anfrage',
  'Sonstiger Grund',
];

export const REDACTION_FILLS = {
  black: { label: 'Schwarz', rgb: [0, 0, 0] },
  white: { label: 'Weiß', rgb: [1, 1, 1] },
  gray: { label: 'Grau', rgb: [0.55, 0.57, 0.6] },
} satisfies Record<string, { label: string; rgb: Rgb }>;

const MARK_COLOR: Rgb = [0.85, 0.18, 0.13];
const WASH = 0.18;

export interface RedactionMarkOptions {
  /** May be empty. */
  reason: string;
  author?: string;
  /** Of the applied area; black when absent. */
  fill?: Rgb;
  /** Written on the applied area. */
  overlay?: string;
}

export interface RedactionMark {
  pageIndex: number;
  ref: PDFRef;
  /** One for each piece of marked text, or the one that was drawn. */
  rects: Rect[];
  /** What is blacked out: the same, but many small ones for a piece that stands at a slant. */
  areas: Rect[];
  /** The corners of such pieces; undefined for the others. */
  slanted: (Quad | undefined)[];
  reason: string;
  fill: Rgb;
  overlay: string;
}

/** What is offered as the text on the black. */
export function shortReason(reason: string): string {
  return /\((Art\.[^)]*)\)/.exec(reason)?.[1] ?? (reason.length > 28 ? `${reason.slice(0, 26)}…` : reason);
}

export function rectAround(rects: readonly Rect[]): Rect {
  return boundingRect(rects.flatMap(([x1, y1, x2, y2]) => [[x1, y1] as const, [x2, y2] as const]));
}

/** Beside each other on one line, as the words of a scan and the blanks between them are. */
function goesOn([x1, y1, x2, y2]: Rect, [otherX1, otherY1, otherX2, otherY2]: Rect): boolean {
  const shared = Math.min(y2, otherY2) - Math.max(y1, otherY1);
  return x1 <= otherX2 && otherX1 <= x2 && shared > Math.min(y2 - y1, otherY2 - otherY1) / 2;
}

/** As many as one sees: a line counts once, however many pieces its text has. */
export function countAreas(marks: readonly Pick<RedactionMark, 'rects'>[]): number {
  return marks
    .map(
      ({ rects }) => rects.filter((rect, index) => !rects.slice(0, index).some((other) => goesOn(rect, other))).length,
    )
    .reduce((sum, count) => sum + count, 0);
}

function rectOperator([x1, y1, x2, y2]: Rect): string {
  return `${[x1, y1, x2 - x1, y2 - y1].map(formatPdfNumber).join(' ')} re`;
}

function collectNumbers(array: PDFObject | undefined): number[] {
  return itemsOf(array).flatMap((item) => (item instanceof PDFNumber ? item.asNumber() : []));
}

/** With its corners sorted: files may give them in any order. */
export function annotRect(annot: PDFDict): Rect | undefined {
  const numbers = collectNumbers(entryAt(annot, 'Rect'));
  return numbers.length >= 4 ? normalizeRect(numbers) : undefined;
}

/** Hidden fields and signatures without a picture may have no size at all. */
const SMALLEST = 0.5;
/** As a share of the shorter side, and in points. */
const EDGE = 0.18;
const WIDEST_EDGE = 4;

/** Fields often reach a little into the line or the field beside them: what a mark touches there is not the field. */
export function coreOf(rect: Rect): Rect {
  const side = Math.min(rect[2] - rect[0], rect[3] - rect[1]);
  return growRect(rect, side > SMALLEST ? -Math.min(EDGE * side, WIDEST_EDGE) : SMALLEST);
}

type Pieces = Pick<RedactionMark, 'rects' | 'areas' | 'slanted'>;

/** The path around each piece. */
export function outlineOperators({ rects, slanted }: Pieces): string[] {
  return rects.map((rect, index) => {
    const corners = slanted[index];
    return corners ? slantedOutline(corners) : rectOperator(rect);
  });
}

function appearance(doc: PDFDocument, bounds: Rect, pieces: Pieces): PDFRef {
  const color = MARK_COLOR.join(' ');
  const paint = (operator: string) => outlineOperators(pieces).map((path) => `${path} ${operator}`);
  const lines = ['q', '/GS0 gs', `${color} rg`, ...paint('f'), 'Q', `${color} RG`, '1 w', ...paint('S')];
  const Resources = { ExtGState: { GS0: { ca: WASH, CA: WASH } } };
  const form = doc.context.stream(lines.join('\n'), { Type: 'XObject', Subtype: 'Form', BBox: bounds, Resources });
  return doc.context.register(form);
}

/** Of the text that `quads` lie on, else of the one area. */
function piecesOf(quads: readonly (readonly number[])[], rect: Rect | undefined): Pieces {
  if (quads.length === 0) return { rects: rect ? [rect] : [], areas: rect ? [rect] : [], slanted: [] };
  return {
    rects: quads.map(quadRect),
    areas: quads.flatMap((quad) => (isSlanted(quad) ? slantedAreas(quad) : [quadRect(quad)])),
    slanted: quads.map((quad) => (isSlanted(quad) ? (quad as Quad) : undefined)),
  };
}

export function addRedactionMark(
  doc: PDFDocument,
  pageIndex: number,
  { quads = [], rect }: { quads?: readonly (readonly number[])[]; rect?: readonly number[] },
  { reason, author, fill = REDACTION_FILLS.black.rgb, overlay }: RedactionMarkOptions,
): PDFRef {
  const pieces = piecesOf(quads, rect && normalizeRect(rect));
  if (pieces.rects.length === 0) throw new Error('Es ist kein Bereich gewählt.');
  const bounds = rectAround(pieces.rects);
  const now = pdfDate();
  const mark = doc.context.obj({
    Type: 'Annot',
    Subtype: 'Redact',
    Rect: bounds,
    C: MARK_COLOR,
    IC: fill,
    Contents: pdfText(reason),
    Subj: pdfText('Schwärzung'),
    M: now,
    CreationDate: now,
    NM: pdfText(randomUuid()),
    F: 4,
    AP: { N: appearance(doc, bounds, pieces) },
    ...(quads.length > 0 && { QuadPoints: quads.flat() }),
    ...(author && { T: pdfText(author) }),
    ...(overlay && { OverlayText: pdfText(overlay) }),
  });
  const ref = doc.context.register(mark);
  doc.getPage(pageIndex).node.addAnnot(ref);
  return ref;
}

export function drawRedactionMark(doc: PDFDocument, mark: PDFDict): void {
  const pieces = markedPieces(mark);
  const { length } = pieces.rects;
  if (length > 0) mark.set(pdfName('AP'), doc.context.obj({ N: appearance(doc, rectAround(pieces.rects), pieces) }));
}

function markedPieces(mark: PDFDict): Pieces {
  const numbers = collectNumbers(entryAt(mark, 'QuadPoints'));
  const quads = Array.from({ length: Math.floor(numbers.length / 8) }, (_, at) => numbers.slice(8 * at, 8 * at + 8));
  return piecesOf(quads, annotRect(mark));
}

export function listRedactionMarks(doc: PDFDocument): RedactionMark[] {
  return doc.getPages().flatMap(({ node }, pageIndex) => {
    const annots = entryAt(node, 'Annots');
    return (annots instanceof PDFArray ? annots.asArray() : []).flatMap((ref) => {
      const mark = doc.context.lookup(ref);
      if (!(ref instanceof PDFRef) || !(mark instanceof PDFDict) || !hasName(mark, 'Subtype', 'Redact')) return [];
      const color = collectNumbers(entryAt(mark, 'IC'));
      const fill = color.length === 3 ? (color as Rgb) : REDACTION_FILLS.black.rgb;
      const [reason, overlay] = ['Contents', 'OverlayText'].map((key) => decodePdfText(entryAt(mark, key)));
      return { pageIndex, ref, ...markedPieces(mark), reason, fill, overlay };
    });
  });
}

export function removeRedactionMarks(doc: PDFDocument, accept: (mark: RedactionMark) => boolean = () => true): void {
  const marks = listRedactionMarks(doc).filter(accept);
  eraseAnnotations(
    doc,
    marks.map(({ ref }) => doc.context.lookup(ref, PDFDict)),
  );
}
