/**
 * Reads what the picture of a signature says in pixels or outlines, and what it hides on a scan. Handwriting, stamps and
 * logos are what people expect there; a price or a clause isn't.
 */

import { degrees, type PDFDict, type PDFDocument, PDFName, PDFObjectCopier } from '@cantoo/pdf-lib';
import type { PageViewport, PDFPageProxy } from 'pdfjs-dist';
import { type LinePicture, type PrintedLine, readPrintedLines } from '../../ocr/printed-lines.ts';
import { appearanceMatrix, appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { cmOperator, translateMatrix } from '../../pdf/geometry/matrix.ts';
import { growRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { entryAt, numberArray } from '../../pdf/objects/dict-entries.ts';
import { grayRows } from '../../pdf/raster/gray-page.ts';
import { withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import type { LaterNote, PicturedSignature } from './later-annotations.ts';
import { lineOfWords, signerNames, statementIn } from './signature-pictures.ts';
import { isSigningLabel } from './signed-entries.ts';

/** Pixels per point: the small print of a stamp can be read. */
const SCALE = 3;
const MOST_PIXELS = 12_000_000;
/** In points, around what is hidden: the rest of its words. */
const AROUND = 40;
/** Points of confidence: what is read below may be a scribble. */
const READ = 70;
/** Of a line's height: that of a font of this size. */
const SIZE_PER_HEIGHT = 1.3;

export interface PictureFinding {
  notes: LaterNote[];
  misleads: boolean;
}

const rectOf = (widget: PDFDict): Rect => normalizeRect(numberArray(entryAt(widget, 'Rect'), 4) as Rect);

/** On a page of its own each: drawing the document's pages would take far longer, and mix them with its text. */
async function picturesAlone(doc: PDFDocument, signatures: readonly PicturedSignature[]): Promise<Uint8Array> {
  const alone = await createPdf();
  const copier = PDFObjectCopier.for(doc.context, alone.context);
  for (const { widget, pageNumber } of signatures) {
    const look = appearanceStreamOf(doc, widget)?.stream;
    const matrix = look && appearanceMatrix(widget, look);
    const [x1, y1, x2, y2] = rectOf(widget);
    const page = alone.addPage([x2 - x1, y2 - y1]);
    page.setRotation(degrees(pageRotation(doc.getPage(pageNumber - 1))));
    if (!matrix) continue;
    const name = page.node.newXObject('Look', alone.context.register(copier.copy(look)));
    const content = alone.context.stream(`q ${cmOperator(translateMatrix(matrix, -x1, -y1))} ${name} Do Q`);
    page.node.set(PDFName.of('Contents'), alone.context.register(content));
  }
  return savePdf(alone);
}

interface Drawn extends LinePicture {
  viewport: PageViewport;
}

function drawGray(page: PDFPageProxy): Promise<Drawn> {
  const options = { scale: SCALE, maxPixels: MOST_PIXELS, annotations: false, withoutText: true };
  return withPageCanvas(page, options, ({ canvas: { width, height }, context, viewport }) => ({
    image: { data: grayRows(context, width, 0, height), width, height },
    scale: viewport.scale,
    viewport,
  }));
}

async function drawAll(bytes: Uint8Array, pageNumbers: Iterable<number>, password?: string) {
  const proxy = await openRenderDocument(bytes, { password });
  const drawn = new Map<number, Drawn>();
  try {
    for (const pageNumber of pageNumbers) drawn.set(pageNumber, await drawGray(await proxy.getPage(pageNumber)));
  } finally {
    await proxy.loadingTask.destroy();
  }
  return drawn;
}

function inPixels({ image, viewport }: Drawn, [x1, y1, x2, y2]: Rect): Rect {
  const corners = [viewport.convertToViewportPoint(x1, y1), viewport.convertToViewportPoint(x2, y2)];
  const [left, top, right, bottom] = normalizeRect(corners.flat() as Rect).map(Math.round);
  return [Math.max(0, left), Math.max(0, top), Math.min(image.width, right), Math.min(image.height, bottom)];
}

interface Cut extends LinePicture {
  /** On the drawn page. */
  left: number;
  top: number;
}

function cutOut(drawn: Drawn, rect: Rect): Cut {
  const { image, scale } = drawn;
  const [left, top, right, bottom] = inPixels(drawn, rect);
  const [width, height] = [Math.max(0, right - left), Math.max(0, bottom - top)];
  const data = new Uint8Array(width * height);
  for (let y = 0; y < height; y++) {
    const from = (top + y) * image.width + left;
    data.set(image.data.subarray(from, from + width), y * width);
  }
  return { image: { data, width, height }, scale, left, top };
}

const wordsOf = ({ words }: PrintedLine) => words.filter(({ confidence }) => confidence >= READ);

function judgeText(signature: PicturedSignature, lines: readonly PrintedLine[], scale: number): PictureFinding {
  const read = lines.flatMap((line) => {
    const text = wordsOf(line)
      .map((word) => word.text)
      .join(' ');
    const height = Math.max(0, ...line.words.map(({ bbox }) => bbox.y1 - bbox.y0));
    return text ? [lineOfWords(text, (height / scale) * SIZE_PER_HEIGHT)] : [];
  });
  const { widget, letters, pageNumber } = signature;
  const found = read.length > 0 ? statementIn(widget, letters, read) : undefined;
  if (!found) return { notes: [], misleads: false };
  return { notes: [{ kind: 'pictured', text: found.text, pageNumber }], misleads: found.readsAsContract };
}

/** Words beside those of a signature's line: one may be misread. */
const MOST_UNKNOWN = 1;

/** Whether what is hidden is more than the labels of a line to sign on. */
function hidesText(
  drawn: Drawn,
  { left, top }: Cut,
  lines: readonly PrintedLine[],
  { widget, hidden }: PicturedSignature,
): boolean {
  const names = signerNames(widget);
  const areas = hidden.map((area) => inPixels(drawn, area));
  const words = lines.flatMap(wordsOf).filter(({ bbox: { x0, y0, x1, y1 } }) => {
    const [x, y] = [left + (x0 + x1) / 2, top + (y0 + y1) / 2];
    return areas.some((area) => x > area[0] && x < area[2] && y > area[1] && y < area[3]);
  });
  const unknown = words.filter(({ text }) => /\p{L}{3}/u.test(text) && !isSigningLabel(text, names));
  return words.some(({ text }) => /[1-9]/.test(text)) || unknown.length > MOST_UNKNOWN;
}

/** `shown` are the bytes of `doc`, as the rendering engine opens them. */
export async function readPictured(
  shown: Uint8Array,
  doc: PDFDocument,
  pictured: readonly PicturedSignature[],
  password?: string,
): Promise<Map<PDFDict, PictureFinding>> {
  // Each signature comes once for every one before it.
  const signatures = [...new Map(pictured.map((signature) => [signature.widget, signature])).values()];
  const hiding = signatures.filter(({ hidden }) => hidden.length > 0);
  try {
    const own = await drawAll(
      await picturesAlone(doc, signatures),
      signatures.map((_, index) => index + 1),
    );
    const scans =
      hiding.length > 0
        ? await drawAll(shown, new Set(hiding.map(({ pageNumber }) => pageNumber)), password)
        : new Map();
    const cuts = hiding.map(({ widget, pageNumber }) =>
      cutOut(scans.get(pageNumber)!, growRect(rectOf(widget), AROUND)),
    );
    const read = await readPrintedLines([...own.values(), ...cuts]);
    return new Map(
      signatures.map((signature, index) => {
        const found = judgeText(signature, read[index], SCALE);
        const at = hiding.indexOf(signature);
        const scan = scans.get(signature.pageNumber);
        const covers = at >= 0 && hidesText(scan!, cuts[at], read[signatures.length + at], signature);
        return [signature.widget, { ...found, misleads: found.misleads || covers }];
      }),
    );
  } catch (error) {
    // Mostly the text recognition, which the first use needs a connection for.
    console.warn(error);
    return new Map(
      signatures.map(({ widget, pageNumber }) => {
        return [widget, { notes: [{ kind: 'unread', text: '', pageNumber }], misleads: false }];
      }),
    );
  }
}
