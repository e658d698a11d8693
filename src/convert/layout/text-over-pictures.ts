/** Slides lay light text over dark photos. All text here is dark, so it gets a light ground where a picture lies below. */

import { PDFName, popGraphicsState, pushGraphicsState, setGraphicsState } from '@cantoo/pdf-lib';
import { area } from '../../pdf/typesetting/page-ink.ts';
import { lineWidth } from '../../pdf/typesetting/typesetter.ts';
import type { SlideBox, SlideItem } from '../flow-document.ts';
import type { FlowLayout } from './flow-layout.ts';
import { labelRoom } from './labels.ts';

const OPACITY = 0.8;
const MARGIN = 4;
/** Of the text, that lies on a picture. */
const COVERED = 0.5;

function coveredShare(text: SlideBox, picture: SlideBox): number {
  const width = Math.min(text.x + text.w, picture.x + picture.w) - Math.max(text.x, picture.x);
  const height = Math.min(text.y + text.h, picture.y + picture.h) - Math.max(text.y, picture.y);
  return (Math.max(0, width) * Math.max(0, height)) / (text.w * text.h || 1);
}

/** Where the letters themselves will stand, `height` points from the layout's `y` downwards. */
function lettersBox(layout: FlowLayout, item: SlideItem & { kind: 'text' }, scale: number, height: number): SlideBox {
  const { box, paragraphs, title } = item;
  const widest = paragraphs.reduce((most, { runs, size, level, bullet }) => {
    const scaled = size * scale;
    const indent = level * scaled * 1.2 + labelRoom(layout, bullet, scaled);
    const lines = layout.lines(layout.tokens(runs, scaled, title), box.w - indent, scaled);
    return lines.reduce((width, line) => Math.max(width, indent + lineWidth(line)), most);
  }, 0);
  const align = paragraphs.find(({ runs }) => runs.length > 0)?.align;
  const gap = align === 'center' ? (box.w - widest) / 2 : align === 'right' ? box.w - widest : 0;
  return { x: box.x + gap, y: layout.size[1] - layout.y, w: widest, h: height };
}

export function drawGround(
  layout: FlowLayout,
  item: SlideItem & { kind: 'text' },
  scale: number,
  height: number,
  pictures: readonly SlideBox[],
): void {
  if (pictures.length === 0) return;
  const letters = lettersBox(layout, item, scale, height);
  if (!pictures.some((picture) => coveredShare(letters, picture) > COVERED)) return;
  const { page, doc } = layout;
  const state = page.node.newExtGState('Ground', doc.context.obj({ Type: PDFName.of('ExtGState'), ca: OPACITY }));
  const { x, w, h } = letters;
  layout.artifact(() => {
    layout.draw(
      pushGraphicsState(),
      setGraphicsState(state),
      ...area(x - MARGIN, layout.y - h - MARGIN, w + 2 * MARGIN, h + 2 * MARGIN, [1, 1, 1]),
      popGraphicsState(),
    );
  });
}
