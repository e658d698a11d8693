/** What text pages and slides share: title, language, fonts, pictures and page numbers. */

import { concatTransformationMatrix, drawObject, PDFName, popGraphicsState, pushGraphicsState } from '@cantoo/pdf-lib';
import { createPdf } from '../../pdf/document.ts';
import type { EmbeddedImage } from '../../pdf/drawing/embed-png.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { breathe } from '../../pdf/pause.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { resourceName, rounded } from '../../pdf/typesetting/page-ink.ts';
import type { FlowImage } from '../flow-document.ts';
import type { Gaps } from '../gaps.ts';
import { addNode, FlowLayout, type StructNode } from './flow-layout.ts';
import { FLOW_MARGIN, FLOW_MUTED_COLOR } from './flow-style.ts';

const LANGUAGE_TAG = /^[a-z]{2,8}(-[a-z\d]{1,8})*$/i;

export async function startLayout(
  { title, lang }: { title?: string; lang?: string },
  fallbackTitle: string,
  size: [width: number, height: number],
  gaps?: Gaps,
): Promise<FlowLayout> {
  // Reading the file took one go.
  await breathe();
  const doc = await createPdf();
  doc.setTitle(title || fallbackTitle, { showInWindowTitleBar: true });
  // A file may claim any text as its language.
  doc.catalog.set(PDFName.of('Lang'), pdfText(lang && LANGUAGE_TAG.test(lang) ? lang : 'de-DE'));
  const [regular, semibold] = await Promise.all([embedAppFont(doc), embedAppFont(doc, 'semibold')]);
  return new FlowLayout(doc, regular, semibold, size, gaps);
}

/** 96 pixels per inch. */
const POINTS_PER_PIXEL = 0.75;

/** As large as the file says, else by its pixels, but never larger than the room. */
export function pictureSize(image: EmbeddedImage, { width: given }: FlowImage, roomWidth: number, roomHeight: number) {
  const ratio = image.height / image.width;
  const width = Math.min(given ?? image.width * POINTS_PER_PIXEL, roomWidth, roomHeight / ratio);
  return { width, height: width * ratio };
}

/** `x` and `y` are the lower left corner. */
export function drawFigure(
  layout: FlowLayout,
  parent: StructNode,
  image: EmbeddedImage,
  alt: string | undefined,
  [x, y, width, height]: [x: number, y: number, width: number, height: number],
): void {
  const attrs = { O: 'Layout', BBox: [x, y, x + width, y + height], Placement: 'Block' };
  const node = addNode(parent, 'Figure', { alt: alt ?? '', attrs });
  layout.marked(node, 'Figure', () => {
    layout.draw(
      pushGraphicsState(),
      concatTransformationMatrix(rounded(width), 0, 0, rounded(height), rounded(x), rounded(y)),
      drawObject(resourceName(layout.page, 'XObject', image.ref)),
      popGraphicsState(),
    );
  });
}

/** At the left margin or `indent` points further in. */
export async function drawPicture(
  layout: FlowLayout,
  parent: StructNode,
  picture: FlowImage,
  indent = 0,
): Promise<void> {
  const image = await layout.picture(picture);
  if (!image) return;
  const { width, height } = pictureSize(image, picture, layout.width - indent, layout.size[1] - 2 * FLOW_MARGIN);
  layout.ensure(height);
  drawFigure(layout, parent, image, picture.alt, [FLOW_MARGIN + indent, layout.y - height, width, height]);
  layout.y -= height + 10;
}

/** "2 / 7" at the lower right of every page. */
export function numberPages(layout: FlowLayout, size: number, margin: number, baseline: number): void {
  const pages = layout.doc.getPages();
  for (const [index, page] of pages.entries()) {
    const text = `${index + 1} / ${pages.length}`;
    const x = layout.size[0] - margin - layout.regular.width(text) * size;
    layout.page = page;
    layout.artifact(() =>
      layout.show(layout.regular.encode(text), layout.regular, size, x, baseline, FLOW_MUTED_COLOR),
    );
  }
}
