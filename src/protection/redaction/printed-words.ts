/**
 * On scans the text lies hidden over or under a picture, and often beside what is printed there: lower, higher, wider or
 * narrower. A mark on it is fitted to the print that one sees.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PageViewport, PDFDocumentProxy } from 'pdfjs-dist';
import { findPieces, type Ink, type InkPiece } from '../../forms/detection/scans/scan-ink.ts';
import { picturedText } from '../../pdf/content/pictured-text.ts';
import type { Quad } from '../../pdf/geometry/quad.ts';
import { type GrayImage, grayRows } from '../../pdf/raster/gray-page.ts';
import { type PageCanvas, withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { isOnLine, lineSpans, nearestLine, type Span, shared } from './printed-lines.ts';

/** In pixels: 200 to the inch on A4. */
const LONG_SIDE = 2340;

/** The height of a mark's box, and where its baseline and the middle of its small letters are, from below. */
const [BOX_HEIGHT, BASELINE, HEART] = [1.3, 0.17, 0.4];

/** All lengths from here on are shares of the text size. How far around a mark its print may lie. */
const REACH = 1.9;
/** No letter has a stroke as long: these are rules and frames. */
const LONGEST_STROKE = 2.2;
/** Between words, at least; also as a share of the small letters' height. */
const [NARROWEST_GAP, GAP_BY_HEIGHT] = [0.17, 0.38];
/** Both ends of a line have to lie closer for the text to be laid along the print. */
const FARTHEST_END = 2.5;
/** How much longer or shorter than its print a line of text is at most that is as long. */
const SAME_LENGTH = 0.2;
/** How far behind the beginning of its mark the print of a word begins at most. */
const LATEST_START = 0.45;
/** Between words. Ink that is as near to the end of the looked at part goes on beyond it, and no line ends there. */
const WIDEST_BLANK = 0.7;
/** Room around the ink for what is too pale to be seen as such. */
const EDGE = 0.12;
/** How far apart the middles of two words of one line lie at most. */
const SAME_HEART = 0.3;
/** Above and below the middle of the hidden letters. */
const HEARTS_EDGE = 0.2;
/** Of the grays around a line: most is paper, and at least so much is ink, even where the line is short. */
const [PAPER_RANK, INK_RANK] = [0.7, 0.004];
/** Less contrast between the two is none. */
const LEAST_CONTRAST = 30;
/** From the foot of a line's letters to where the next line begins, with its accents. */
const LINE_FOOT = 0.28;

interface PagePicture {
  image: GrayImage;
  viewport: PageViewport;
}

/** A mark's own frame: `from` and `to` are shares of the text size along its text. */
interface Frame {
  at: (along: number, up: number) => [x: number, y: number];
  seen: (x: number, y: number) => [along: number, up: number];
  size: number;
  length: number;
}

/** Its origin is on the mark's left edge, in the middle of the small letters. */
function frameOf([aboveX, aboveY, , , x, y, endX, endY]: Quad): Frame | undefined {
  const [wide, high] = [Math.hypot(endX - x, endY - y), Math.hypot(aboveX - x, aboveY - y)];
  if (!wide || !high) return undefined;
  const size = high / BOX_HEIGHT;
  const [ux, uy] = [((endX - x) / wide) * size, ((endY - y) / wide) * size];
  const [nx, ny] = [((aboveX - x) / high) * size, ((aboveY - y) / high) * size];
  const [startX, startY] = [x + HEART * (aboveX - x), y + HEART * (aboveY - y)];
  return {
    at: (along, up) => [startX + along * ux + up * nx, startY + along * uy + up * ny],
    seen: (px, py) => [
      ((px - startX) * ux + (py - startY) * uy) / size ** 2,
      ((px - startX) * nx + (py - startY) * ny) / size ** 2,
    ],
    size,
    length: wide / size,
  };
}

/** The part of the picture around the frame, laid straight. */
function straightPart({ image, viewport }: PagePicture, { at, size }: Frame, from: number, to: number) {
  const scale = viewport.scale * size;
  const pixel = (along: number, up: number) => viewport.convertToViewportPoint(...at(along, up));
  const [[x0, y0], [x1, y1], [x2, y2]] = [pixel(from, REACH), pixel(from + 1, REACH), pixel(from, REACH - 1)];
  const [width, height] = [Math.ceil((to - from) * scale), Math.ceil(2 * REACH * scale)];
  const data = new Uint8Array(width * height).fill(255);
  for (let row = 0, index = 0; row < height; row++) {
    for (let column = 0; column < width; column++, index++) {
      const [along, down] = [column / scale, row / scale];
      const x = Math.floor(x0 + along * (x1 - x0) + down * (x2 - x0));
      const y = Math.floor(y0 + along * (y1 - y0) + down * (y2 - y0));
      if (x >= 0 && y >= 0 && x < image.width && y < image.height) data[index] = image.data[y * image.width + x];
    }
  }
  return { part: { data, width, height }, scale };
}

function inkOn({ data, width, height }: GrayImage): Ink | undefined {
  const counts = new Uint32Array(256);
  for (const gray of data) counts[gray]++;
  const [paper, dark] = [PAPER_RANK, INK_RANK].map((rank) => {
    let [gray, below] = [0, counts[0]];
    while (gray < 255 && below <= Math.floor(rank * data.length)) below += counts[++gray];
    return gray;
  });
  if (!(paper - dark >= LEAST_CONTRAST)) return undefined;
  return { data: data.map((gray) => (gray < (paper + dark) / 2 ? 1 : 0)), width, height };
}

/**
 * Clears runs of ink, `step` pixels apart, that are longer than `longest`. A thin rule that isn't quite straight changes to
 * and fro between two rows, which lie `aside` of each other.
 */
function clearRuns(
  ink: Uint8Array,
  [from, step, aside]: number[],
  count: number,
  longest: number,
  all: Uint8Array,
): void {
  for (let start = 0; start < count; start++) {
    let end = start;
    while (end < count && (all[from + end * step] || all[from + end * step + aside])) end++;
    if (end - start > longest)
      for (let at = start; at < end; at++) ink[from + at * step] = ink[from + at * step + aside] = 0;
    start = end;
  }
}

function withoutRules({ data, width, height }: Ink, longest: number): Ink {
  const ink = data.slice();
  for (let y = 0; y < height - 1; y++) clearRuns(ink, [y * width, 1, width], width, longest, data);
  for (let x = 0; x < width - 1; x++) clearRuns(ink, [x, width, 1], height, longest, data);
  return { data: ink, width, height };
}

/** Words, or larger groups of them where they touch. */
function groupWords(pieces: readonly InkPiece[], gap: number): { span: Span; pieces: InkPiece[] }[] {
  const words: { span: Span; pieces: InkPiece[] }[] = [];
  for (const piece of [...pieces].sort((a, b) => a.x1 - b.x1)) {
    const last = words.at(-1);
    if (last && piece.x1 - last.span[1] < gap) {
      last.span[1] = Math.max(last.span[1], piece.x2);
      last.pieces.push(piece);
    } else words.push({ span: [piece.x1, piece.x2], pieces: [piece] });
  }
  return words;
}

/** From where to where the text of the mark's line runs, and to where with the blank behind its last word. */
function lineOf({ seen, length }: Frame, items: readonly PageTextItem[]): [...Span, withBlank: number] {
  const ends = items.flatMap(({ str, transform: [a, b, , , x, y], width, wordReach = [] }) => {
    const [from, up] = seen(x, y);
    const end = (share: number) =>
      seen(x + (share * a * width) / (Math.hypot(a, b) || 1), y + (share * b * width) / (Math.hypot(a, b) || 1));
    const [to, upThere] = end(1);
    const [withBlank] = end(Math.max(1, ...wordReach.flatMap((share) => share ?? [])));
    const isOnLine = str.trim() && Math.abs(up + HEART * BOX_HEIGHT - 0.3) < 0.3 && Math.abs(upThere - up) < 0.3;
    return isOnLine && to > from && to - from < 100 ? [{ from, to, withBlank }] : [];
  });
  if (ends.length === 0) return [0, length, length];
  return [
    Math.min(...ends.map(({ from }) => from)),
    Math.max(...ends.map(({ to }) => to)),
    Math.max(...ends.map(({ withBlank }) => withBlank)),
  ];
}

/** Where the print of a mark is looked for. */
interface Search {
  frame: Frame;
  /** From where to where the text of its line runs, and from where to where the picture is looked at. */
  line: ReturnType<typeof lineOf>;
  from: number;
  to: number;
}

function searchFor(quad: Quad, items: readonly PageTextItem[]): Search | undefined {
  const frame = frameOf(quad);
  if (!frame) return undefined;
  const line = lineOf(frame, items);
  const around = FARTHEST_END + WIDEST_BLANK;
  const [from, to] = [Math.min(0, line[0]) - around, Math.max(frame.length, line[1]) + around];
  return { frame, line, from, to };
}

/** Only the rows that are looked at: reading all pixels of a page takes longer than drawing it. */
function readAround({ canvas: { width, height }, context, viewport }: PageCanvas, searches: readonly Search[]) {
  const bands = searches
    .map(({ frame, from, to }): Span => {
      const corners = [from, to].flatMap((along) => [-REACH, REACH].map((up) => frame.at(along, up)));
      const rows = corners.map((corner) => viewport.convertToViewportPoint(...corner)[1]);
      return [Math.max(0, Math.floor(Math.min(...rows)) - 1), Math.min(height, Math.ceil(Math.max(...rows)) + 2)];
    })
    .sort((a, b) => a[0] - b[0]);
  const image: GrayImage = { data: new Uint8Array(width * height), width, height };
  let read = 0;
  for (const [top, bottom] of bands) {
    const start = Math.max(top, read);
    if (start >= bottom) continue;
    image.data.set(grayRows(context, width, start, bottom), start * width);
    read = bottom;
  }
  return { image, viewport };
}

/** The whole of a line's words as one mark: a stroke or a blank between them has hardly any print to be fitted to. */
function joinInLines(quads: readonly Quad[]): Quad[] {
  const joined: Quad[] = [];
  for (const quad of quads) {
    const last = joined.at(-1);
    const [own, next] = [last && frameOf(last), frameOf(quad)];
    if (!last || !own || !next) {
      joined.push(quad);
      continue;
    }
    const [start, end] = [next.at(0, 0), next.at(next.length, 0)];
    const [[from, up], [to, upThere]] = [own.seen(...start), own.seen(...end)];
    const goesOn = to > from && from > own.length / 2 && from < own.length + WIDEST_BLANK;
    if (!goesOn || Math.max(Math.abs(up), Math.abs(upThere)) > SAME_HEART) {
      joined.push(quad);
      continue;
    }
    const [x, y] = own.at(0, 0);
    const length = Math.hypot(end[0] - x, end[1] - y);
    const high = (Math.max(own.size, next.size) * BOX_HEIGHT) / length;
    const [nx, ny] = [(y - end[1]) * high, (end[0] - x) * high];
    const corner = ([px, py]: readonly number[], share: number) => [px + share * nx, py + share * ny];
    const edges = [1 - HEART, -HEART].flatMap((share) => [...corner([x, y], share), ...corner(end, share)]);
    joined[joined.length - 1] = edges as Quad;
  }
  return joined;
}

/** The same mark for letters of another size on the same baseline. */
function withSize([aboveX, aboveY, , , x, y, endX, endY]: Quad, share: number): Quad {
  const [upX, upY] = [aboveX - x, aboveY - y];
  const at = (px: number, py: number, up: number) => [px + up * upX, py + up * upY];
  const [low, high] = [BASELINE * (1 - share), BASELINE + (1 - BASELINE) * share];
  return [at(x, y, high), at(endX, endY, high), at(x, y, low), at(endX, endY, low)].flat() as Quad;
}

/** The mark that covers the print as well; `isSure` is false where the print can't be told. */
function coverPrint(
  quad: Quad,
  items: readonly PageTextItem[],
  picture: PagePicture,
  search = searchFor(quad, items),
): { quad: Quad; isSure: boolean } {
  const unsure = { quad, isSure: false };
  if (!search) return unsure;
  const { frame, line, from, to } = search;
  const { at, length } = frame;
  const { part, scale } = straightPart(picture, frame, from, to);
  const allInk = inkOn(part);
  if (!allInk) return unsure;
  const ink = withoutRules(allInk, LONGEST_STROKE * scale);
  const column = (along: number) => Math.round((along - from) * scale);

  const lines = lineSpans(ink, [column(-1), column(length + 1)], scale);
  const nearest = nearestLine(lines, (REACH + (HEART - BASELINE) * BOX_HEIGHT) * scale, scale);
  if (!nearest) return unsure;
  const { own, isSure, size } = nearest;
  if (size) return coverPrint(withSize(quad, size), items, picture);

  const pieces = findPieces(ink).filter((piece) => isOnLine([piece.y1, piece.y2], own, lines, scale));
  const words = groupWords(pieces, Math.min(NARROWEST_GAP * scale, GAP_BY_HEIGHT * (own[1] - own[0])));
  if (words.length === 0) return unsure;

  // Along the line the text may be narrower or wider than the print.
  const [first, last] = [words[0].span[0], words[words.length - 1].span[1]].map((x) => x / scale + from);
  const [start, end, withBlank] = line;
  const isSameLine = Math.abs(first - start) < FARTHEST_END && Math.abs(last - end) < FARTHEST_END;
  // Some store each word narrower than it is printed, and the blank behind it fills the rest.
  const isFilled = Math.abs(last - first - (withBlank - start)) < SAME_LENGTH;
  const stretch = isSameLine ? (last - first) / ((isFilled ? withBlank : end) - start) : 1;
  const printed = (along: number) => column(isSameLine ? first + (along - start) * stretch : along);
  const inner = Math.min(0.25, length / 3);
  const marked: Span = [printed(inner), printed(length - inner)];
  const letters = words.flatMap(({ span, pieces }) => {
    if (shared(span, marked) > (span[1] - span[0]) / 2) return pieces;
    // The middle of a mark for a single letter is narrower than the letter.
    return pieces.filter(({ x1, x2 }) => shared([x1, x2], marked) > Math.min(x2 - x1, marked[1] - marked[0]) / 2);
  });
  if (letters.length === 0) return unsure;
  // A tail may touch the next line's letters, and be one piece with them.
  const feet = lines.map(([, foot]) => foot + LINE_FOOT * scale);
  const upper = Math.max(0, ...feet.filter((foot) => foot < own[0]));
  const lower = own[1] + LINE_FOOT * scale;
  const [left, right] = [
    Math.min(...letters.map(({ x1 }) => x1)) / scale + from - EDGE,
    Math.max(...letters.map(({ x2 }) => x2)) / scale + from + EDGE,
  ];
  // Where the line can't be laid along the print, a mark lies on other words unless it begins and ends with some.
  const isFitting = isSameLine || (left < LATEST_START && right > length - WIDEST_BLANK - EDGE);
  // Over the hidden letters too: what a mark doesn't reach stays in the text.
  const [x1, x2] = [Math.min(left, 0), Math.max(right, length)];
  // Of "1." perhaps only the full stop was found, but the mark lies over the digit as well.
  const covered = pieces.filter((piece) => shared([piece.x1, piece.x2], [column(x1), column(x2)]) > 0);
  const [top, bottom] = [
    REACH - Math.max(upper, Math.min(...covered.map(({ y1 }) => y1))) / scale + EDGE,
    REACH - Math.min(lower, Math.max(...covered.map(({ y2 }) => y2))) / scale - EDGE,
  ];
  const [high, low] = [
    Math.max(top, Math.min(BOX_HEIGHT * (1 - HEART), top + 2 * EDGE), HEARTS_EDGE),
    Math.min(bottom, Math.max(-BOX_HEIGHT * HEART, bottom - 2 * EDGE), -HEARTS_EDGE),
  ];
  return { quad: [at(x1, high), at(x2, high), at(x1, low), at(x2, low)].flat() as Quad, isSure: isSure && isFitting };
}

/** Fits the marks of one page to its print. Only a scan is drawn for that. */
export async function fitToPrint(
  { proxy, doc }: { proxy: PDFDocumentProxy; doc: PDFDocument },
  pageNumber: number,
  marks: readonly (readonly Quad[])[],
  items: readonly PageTextItem[],
): Promise<{ quads: Quad[]; isSure: boolean }[]> {
  const isScan = marks.some((quads) => quads.length > 0) && picturedText(doc, doc.getPage(pageNumber - 1));
  if (!isScan) return marks.map((quads) => ({ quads: [...quads], isSure: true }));
  const lines = marks.map(joinInLines);
  const searches = new Map(lines.flat().map((quad) => [quad, searchFor(quad, items)]));
  const wanted = [...searches.values()].filter((search) => search !== undefined);
  const page = await proxy.getPage(pageNumber);
  const picture = await withPageCanvas(page, { longSide: LONG_SIDE }, (drawn) => readAround(drawn, wanted));
  return lines.map((quads) => {
    const covering = quads.map((quad) => coverPrint(quad, items, picture, searches.get(quad)));
    return { quads: covering.map(({ quad }) => quad), isSure: covering.every(({ isSure }) => isSure) };
  });
}
