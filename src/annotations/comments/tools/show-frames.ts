/**
 * While something can be written or drawn on the pages, the engine shows the text boxes of others as bare text. Here they keep
 * their frame, the colour behind it and the line to what they are about. Each moves with its text, and goes with it.
 */

import type { PDFDict } from '@cantoo/pdf-lib';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { type Rgb, rgbToHex } from '../../../pdf/geometry/colors.ts';
import { getPageView, getViewer } from '../../../viewer/registry.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { borderWidthOf, colorAt, innerRectOf, numbersOf, pointsOf } from '../../appearances/annotation-entries.ts';
import { freeTextStyle } from '../../appearances/free-text.ts';
import { getAnnotationDict } from '../../builders/find-annotation.ts';
import { isFramed } from './framed-text-boxes.ts';

/** The engine's editor of a text box, as far as it is used here. */
interface TextBox {
  annotationElementId: string | null;
  div: HTMLElement | null;
}

const SVG = 'http://www.w3.org/2000/svg';

function shape(name: string, attributes: Record<string, string | number>): Element {
  const element = document.createElementNS(SVG, name);
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, `${value}`);
  return element;
}

/** In points of the page, from its lower left corner upwards. */
function drawFrame(annot: PDFDict): Element[] {
  const width = borderWidthOf(annot, 0);
  const background = colorAt(annot, 'C');
  const [x1, y1, x2, y2] = innerRectOf(annot, width / 2);
  const paint = (color: Rgb | undefined) => (color ? rgbToHex(color) : 'none');
  const stroke = paint(freeTextStyle(annot).frameColor);
  const line = { points: pointsOf(numbersOf(annot, 'CL')).join(' '), fill: 'none', stroke, 'stroke-width': width || 1 };
  const box = { x: x1, y: y1, width: x2 - x1, height: y2 - y1, fill: paint(background) };
  return [
    shape('polyline', line),
    ...(width || background ? [shape('rect', { ...box, stroke, 'stroke-width': width })] : []),
  ];
}

/** Where each box began, in percent of its page: it may have been moved before its page is drawn again. */
const origins = new WeakMap<TextBox, [left: number, top: number]>();

/** Until `signal` ends it. */
export function showFrames(documentId: string, signal: AbortSignal): void {
  const entry = getViewer(documentId);
  const show = async (pageNumber: number) => {
    const record = getDocument(documentId);
    const boxes = [...((entry?.editor?.getEditors(pageNumber - 1) ?? []) as Iterable<TextBox>)].filter(
      ({ annotationElementId, div }) => annotationElementId && div?.classList.contains('freeTextEditor'),
    );
    const page = getPageView(entry, pageNumber);
    if (!record || !page || boxes.length === 0) return;
    const doc = await pdfDocumentCache(record.bytes, record.password);
    const { pageWidth, pageHeight, pageX, pageY } = page.viewport.rawDims as Record<string, number>;
    for (const box of boxes) {
      const annot = getAnnotationDict(doc, pageNumber - 1, box.annotationElementId!);
      const { div } = box;
      if (!annot || !isFramed(annot) || !div || div.querySelector('.pv-frame')) continue;
      const { style, dataset } = div;
      const [left, top] = origins.get(box) ?? [Number.parseFloat(style.left), Number.parseFloat(style.top)];
      origins.set(box, [left, top]);
      const frame = shape('svg', { class: 'pv-frame', 'aria-hidden': 'true' }) as SVGSVGElement;
      const turn = `rotate(${-Number(dataset.editorRotation ?? 0)}deg) scale(var(--total-scale-factor))`;
      frame.style.cssText = `position:absolute;left:${-div.clientLeft}px;top:${-div.clientTop}px;width:1px;height:1px;overflow:visible;pointer-events:none;z-index:-1;transform-origin:0 0;transform:${turn}`;
      const [x, y] = [pageX + (left * pageWidth) / 100, pageY + pageHeight - (top * pageHeight) / 100];
      const upwards = shape('g', { transform: `matrix(1 0 0 -1 ${-x} ${y})` });
      upwards.append(...drawFrame(annot));
      frame.append(upwards);
      div.prepend(frame);
    }
  };
  entry?.eventBus.on('editorsrendered', ({ pageNumber }: { pageNumber: number }) => void show(pageNumber), { signal });
}
