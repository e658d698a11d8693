/** A video or sound on a page: the file inside the PDF, and an area that shows a still and plays it. */

import { type PDFDocument, PDFName, PDFRawStream, type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { pageRotation, visibleBoxSize } from '../../pdf/drawing/page-placement.ts';
import { escapePdfString, pdfText } from '../../pdf/pdf-strings.ts';
import { turnMatrix } from '../images/image-geometry.ts';
import { tagAnnotation } from './media-structure.ts';
import { asciiFileName } from './media-types.ts';

export interface MediaFile {
  bytes: Uint8Array;
  name: string;
  mime: string;
}

export interface VideoPoster {
  /** JPEG */
  jpg: Uint8Array;
  /** Pixels. */
  width: number;
  height: number;
}

/** Points: on areas whose short side is smaller the play button shrinks. */
const FULL_SIZE = 56;
const DISC_RADIUS = 19.2;

const rounded = (value: number) => formatPdfNumber(Math.round(value * 100) / 100);

/** A filled circle; `prefix` sets its colour. */
export function circlePath(cx: number, cy: number, r: number, prefix: string): string {
  const k = 0.5523 * r;
  const curves = [
    [cx + r, cy + k, cx + k, cy + r, cx, cy + r],
    [cx - k, cy + r, cx - r, cy + k, cx - r, cy],
    [cx - r, cy - k, cx - k, cy - r, cx, cy - r],
    [cx + k, cy - r, cx + r, cy - k, cx + r, cy],
  ].map((points) => `${points.map(rounded).join(' ')} c`);
  return ['q', prefix, `${rounded(cx + r)} ${rounded(cy)} m`, ...curves, 'f Q'].join(' ');
}

function appearanceLines(width: number, height: number, hasStill: boolean): string[] {
  const [w, h] = [width, height].map(formatPdfNumber);
  const scale = Math.min(1, Math.min(width, height) / FULL_SIZE);
  const [cx, cy] = [width / 2, height / 2];
  const point = (x: number, y: number) => `${formatPdfNumber(cx + x * scale)} ${formatPdfNumber(cy + y * scale)}`;
  return [
    hasStill ? `q ${w} 0 0 ${h} 0 0 cm /Still Do Q` : `0.094 0.133 0.212 rg 0 0 ${w} ${h} re f`,
    circlePath(cx, cy, DISC_RADIUS * scale, '0 0 0 rg /GS0 gs'),
    `1 1 1 rg ${point(-4.8, 8.64)} m ${point(9.6, 0)} l ${point(-4.8, -8.64)} l h f`,
  ];
}

/**
 * `rect` is in the page's own space. `packed` is the file in Flate form when the caller has it already: media are
 * packed in a worker, not while the window waits.
 */
export async function addMediaAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  [x1, y1, x2, y2]: readonly number[],
  file: MediaFile,
  poster: VideoPoster | null,
  description: string,
  packed?: Uint8Array,
): Promise<PDFRef> {
  const { context } = doc;
  const page = doc.getPage(pageIndex);
  const [width, height] = visibleBoxSize(page, [x1, y1, x2, y2]);
  const turn = pageRotation(page);
  const still = poster && (await doc.embedJpg(poster.jpg));
  const appearance = context.register(
    context.stream(appearanceLines(width, height, still !== null).join('\n'), {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: [0, 0, width, height],
      // Upright as seen. Readers move the turned box into the rectangle.
      ...(turn !== 0 && { Matrix: [...turnMatrix(turn)] }),
      Resources: {
        ...(still && { XObject: { Still: still.ref } }),
        ExtGState: { GS0: { Type: 'ExtGState', ca: 0.55 } },
      },
    }),
  );
  const data = packed ?? context.flateStream(file.bytes).getContents();
  const embedded = context.register(
    PDFRawStream.of(
      context.obj({
        Type: 'EmbeddedFile',
        Subtype: PDFName.of(file.mime),
        Filter: 'FlateDecode',
        Params: { Size: file.bytes.length },
      }),
      data,
    ),
  );
  const label = pdfText(description);
  const annotation = context.nextRef();
  const clip = {
    Type: 'MediaClip',
    S: 'MCD',
    N: pdfText(file.name),
    CT: PDFString.of(escapePdfString(file.mime)),
    D: {
      Type: 'Filespec',
      F: PDFString.of(escapePdfString(asciiFileName(file.name))),
      UF: pdfText(file.name),
      EF: { F: embedded, UF: embedded },
      Desc: label,
    },
    Alt: [PDFString.of(''), label],
    P: { TF: PDFString.of('TEMPACCESS') },
  };
  context.assign(
    annotation,
    context.obj({
      Type: 'Annot',
      Subtype: 'Screen',
      Rect: [x1, y1, x2, y2],
      F: 4,
      T: label,
      Contents: label,
      P: page.ref,
      AP: { N: appearance },
      A: {
        Type: 'Action',
        S: 'Rendition',
        OP: 0,
        AN: annotation,
        R: { Type: 'Rendition', S: 'MR', N: label, C: clip, P: { Type: 'MediaPlayParams', BE: { C: true } } },
      },
    }),
  );
  page.node.addAnnot(annotation);
  tagAnnotation(doc, pageIndex, annotation, description);
  return annotation;
}
