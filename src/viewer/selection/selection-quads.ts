/** The selected text of a view as exact quads on its pages, line by line, on turned and cropped pages too. */

import type { Quad } from '../../pdf/geometry/quad.ts';
import type { PagePoint } from '../placing/placement-mode.ts';
import { getPageView, getViewer, type PageView, pageViewAround, type ViewerEntry } from '../registry.ts';
import { lettersIn, type SelectedLetters, type SelectedText } from './selected-items.ts';
import { caretAt, caretEnds, textAngle } from './text-direction.ts';

export interface PageQuads {
  /** 1-based. */
  page: number;
  /** None on a page between others whose text the window lacks, as it was scrolled past too quickly: all of it is selected. */
  quads: Quad[];
  /**
   * The very letters. The text that the pointer selects is set in a stand-in font, so the quads lie beside the page's own
   * letters by some points: what is written to a document goes through `onLetters`.
   */
  letters?: SelectedLetters[];
}

/** A piece of a line in the frame of its text: `along` the line and `up` from it. */
interface Piece {
  /** Degrees against the clock. */
  angle: number;
  from: number;
  to: number;
  bottom: number;
  top: number;
}

/** Pixels. */
const SMALLEST = 0.5;
/** Degrees. */
const SAME_ANGLE = 0.1;

function selectedRange({ container }: ViewerEntry): Range | null {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return null;
  const range = selection.getRangeAt(0);
  return container.contains(range.commonAncestorContainer) ? range : null;
}

/** The pieces of text in a range, each with the part of it that is selected. */
export function* selectedTexts(range: Range): Generator<SelectedText> {
  const root = range.commonAncestorContainer;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  for (let node: Node | null = root instanceof Text ? root : walker.nextNode(); node; node = walker.nextNode()) {
    const text = node as Text;
    if (!range.intersectsNode(text) || !text.parentElement?.closest('.textLayer')) continue;
    const from = text === range.startContainer ? range.startOffset : 0;
    const to = text === range.endContainer ? range.endOffset : text.length;
    if (to > from) yield { node: text, from, to };
  }
}

/** Client coordinates to PDF user space of a page. */
export function clientToPdf(page: PageView, x: number, y: number): PagePoint {
  const { left, top } = page.div.getBoundingClientRect();
  const { clientLeft, clientTop } = page.div;
  return page.viewport.convertToPdfPoint(x - left - clientLeft, y - top - clientTop) as PagePoint;
}

const turned = (degrees: number): [number, number] => {
  const angle = (degrees * Math.PI) / 180;
  return [Math.cos(angle), Math.sin(angle)];
};

function pieceOf(page: PageView, node: Text, from: number, to: number): Piece | null {
  const carets = [caretAt(node, from), caretAt(node, to)];
  const width = Math.hypot(carets[1].x - carets[0].x, carets[1].y - carets[0].y);
  if (width <= SMALLEST || carets[0].height <= SMALLEST) return null;
  const corners = carets
    .flatMap((caret) => Object.values(caretEnds(caret, node)))
    .map((corner) => clientToPdf(page, ...corner));
  const angle = textAngle(node);
  const [cos, sin] = turned(angle);
  const along = corners.map(([x, y]) => x * cos + y * sin);
  const up = corners.map(([x, y]) => y * cos - x * sin);
  return {
    angle,
    from: Math.min(...along),
    to: Math.max(...along),
    bottom: Math.min(...up),
    top: Math.max(...up),
  };
}

/** Whether a piece stands in a line and no further from its end than the text is high. */
function continues(line: Piece, piece: Piece): boolean {
  const [lineHeight, height] = [line.top - line.bottom, piece.top - piece.bottom];
  const overlap = Math.min(line.top, piece.top) - Math.max(line.bottom, piece.bottom);
  return (
    Math.abs(line.angle - piece.angle) < SAME_ANGLE &&
    overlap >= Math.min(lineHeight, height) / 2 &&
    piece.from <= line.to + height &&
    piece.to >= line.from - height
  );
}

/** Joins pieces to lines; pieces of the same line come from left to right. */
function joinLines(pieces: Piece[]): Piece[] {
  const lines: Piece[] = [];
  for (const piece of pieces.toSorted((a, b) => b.top - a.top || a.from - b.from)) {
    const line = lines.find((candidate) => continues(candidate, piece));
    if (!line) lines.push({ ...piece });
    else {
      line.from = Math.min(line.from, piece.from);
      line.to = Math.max(line.to, piece.to);
      line.bottom = Math.min(line.bottom, piece.bottom);
      line.top = Math.max(line.top, piece.top);
    }
  }
  return lines;
}

function quadOf({ angle, from, to, bottom, top }: Piece): Quad {
  const [cos, sin] = turned(angle);
  const corner = (along: number, up: number) => [along * cos - up * sin, along * sin + up * cos];
  return [...corner(from, top), ...corner(to, top), ...corner(from, bottom), ...corner(to, bottom)] as Quad;
}

/** Whether the window has the text of a page, if only an empty one. */
const hasText = (page: PageView | undefined) => !!page?.div.querySelector('.textLayer .endOfContent');

/** Page by page what is selected in the view; empty without a selection. */
export function selectionQuads(viewId: string): PageQuads[] {
  const entry = getViewer(viewId);
  const range = entry && selectedRange(entry);
  if (!range) return [];
  const pieces = new Map<number, (Piece & { text: SelectedText })[]>();
  for (const text of selectedTexts(range)) {
    const { node, from, to } = text;
    const page = pageViewAround(entry, node.parentElement);
    const piece = page && pieceOf(page, node, from, to);
    if (piece) pieces.set(page.id, [...(pieces.get(page.id) ?? []), { ...piece, text }]);
  }
  const pages = [...pieces.keys()];
  const found: PageQuads[] = [];
  for (let page = pages[0]; page <= pages[pages.length - 1]; page++) {
    const own = pieces.get(page);
    if (own) found.push({ page, quads: joinLines(own).map(quadOf), letters: lettersIn(own.map(({ text }) => text)) });
    else if (!hasText(getPageView(entry, page))) found.push({ page, quads: [] });
  }
  return found;
}
