/** Copies what the engine has drawn of an XFA page into a PDF page. Inputs are only collected. */

import {
  concatTransformationMatrix,
  type PDFFont,
  type PDFImage,
  PDFNumber,
  PDFOperator,
  PDFOperatorNames,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
  rgb,
} from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { embedPhoto, jpegOrientation } from '../../pdf/drawing/embed-photo.ts';
import { imageType } from '../../pdf/drawing/images-to-pdf.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { canEncode } from '../../pdf/fonts/standard-fonts.ts';

/**
 * What the functions here hand on while one page is copied. Fonts and pictures are shared by the
 * pages of a document, whereas the origin and the inputs belong to one page.
 */
export interface PageCopy {
  page: PDFPage;
  /** The drawn page on the screen, where a pixel is a point. */
  origin: DOMRect;
  /** Regular, bold, italic, bold italic. */
  fonts: PDFFont[];
  /** By their files' content: a logo on every page is embedded once. */
  pictures: Map<string, PDFImage>;
  /**
   * Filled by copyDrawing in the order of the drawing, and read by the caller afterwards.
   */
  inputs: HTMLElement[];
}

/**
 * The screen counts downwards from the top and a PDF upwards from the bottom, so the lower edge
 * becomes `y`. On a page 842 high, a box that ends 100 below the origin gets y = 742.
 */
export function pageBox({ page, origin }: PageCopy, { left, bottom, width, height }: DOMRect) {
  return { x: left - origin.left, y: page.getHeight() - (bottom - origin.top), width, height };
}

/**
 * Undefined means that nothing is to be painted: for "none", which has no numbers, and for nearly
 * transparent colours such as "rgba(0, 0, 0, 0)".
 */
function cssColorToRgb(text: string) {
  const [red, green, blue, alpha = 1] = text.startsWith('rgb') ? text.match(/[\d.]+/g)!.map(Number) : [];
  return blue === undefined || alpha < 0.05 ? undefined : rgb(red / 255, green / 255, blue / 255);
}

/**
 * Paints each side as a filled strip inside the box, because sides may differ in width and colour.
 * With y = 100, a height of 20 and a top border of 2, the top strip starts at 118.
 */
function drawBorders(copy: PageCopy, box: ReturnType<typeof pageBox>, style: CSSStyleDeclaration): void {
  for (const side of ['top', 'bottom', 'left', 'right'] as const) {
    const size = Number.parseFloat(style.getPropertyValue(`border-${side}-width`));
    const color = cssColorToRgb(style.getPropertyValue(`border-${side}-color`));
    const strips = {
      top: { y: box.y + box.height - size, height: size },
      bottom: { height: size },
      left: { width: size },
      right: { x: box.x + box.width - size, width: size },
    };
    if (size > 0 && color) copy.page.drawRectangle({ ...box, ...strips[side], color });
  }
}

const ARC_STEPS = 96;

/** The engine's only paths are arcs. As short lines, measured from the page's top left corner. */
function arcOutline({ origin }: PageCopy, arc: SVGPathElement): string {
  // One point more than there are steps, so that both ends of the arc are included. Lengths are
  // measured in the drawing's own units, and the matrix then takes each point to the screen.
  const points = Array.from({ length: ARC_STEPS + 1 }, (_, step) => {
    const point = DOMPoint.fromPoint(arc.getPointAtLength((arc.getTotalLength() * step) / ARC_STEPS));
    const { x, y } = point.matrixTransform(arc.getScreenCTM() ?? undefined);
    return `${(x - origin.left).toFixed(2)} ${(y - origin.top).toFixed(2)}`;
  });
  return `M ${points.join(' L ')}`;
}

function drawShape(copy: PageCopy, shape: SVGGraphicsElement): void {
  const style = getComputedStyle(shape);
  const [color, borderColor] = [style.fill, style.stroke].map(cssColorToRgb);
  // A width of 0 or one that can't be read counts as 1.
  const thickness = Number.parseFloat(style.strokeWidth) || 1;
  const paint = { color, borderColor, borderWidth: borderColor ? thickness : 0 };
  const box = pageBox(copy, shape.getBoundingClientRect());
  // A bounding box wouldn't tell which way a slanted line runs, so both ends are converted as
  // points, that is, as boxes without size.
  if (shape instanceof SVGLineElement) {
    const at = (x: SVGAnimatedLength, y: SVGAnimatedLength) => {
      const point = new DOMPoint(x.baseVal.value, y.baseVal.value).matrixTransform(shape.getScreenCTM() ?? undefined);
      return pageBox(copy, new DOMRect(point.x, point.y));
    };
    const line = { start: at(shape.x1, shape.y1), end: at(shape.x2, shape.y2) };
    if (borderColor) copy.page.drawLine({ ...line, thickness, color: borderColor });
  } else if (shape instanceof SVGPathElement) {
    const path = arcOutline(copy, shape);
    // The outline counts downwards from the top, as SVG does, so it is anchored at the page's
    // upper edge.
    if (color || borderColor) copy.page.drawSvgPath(path, { x: 0, y: copy.page.getHeight(), ...paint });
  } else if (color || borderColor) {
    // An ellipse is placed by its centre and its two radii, not by a corner.
    const [xScale, yScale] = [box.width / 2, box.height / 2];
    if (shape instanceof SVGRectElement) copy.page.drawRectangle({ ...box, ...paint });
    else copy.page.drawEllipse({ x: box.x + xScale, y: box.y + yScale, xScale, yScale, ...paint });
  }
}

/** Through a canvas, unless a PDF can hold the picture as it is. */
async function embedPicture({ page: { doc } }: PageCopy, image: HTMLImageElement, file: Uint8Array) {
  // A PDF shows the pixels of a JPEG as stored and ignores a turn noted in the file, so only an
  // upright one is taken over byte for byte. The rest is redrawn and stored as PNG.
  if (imageType(file) === 'jpg' && jpegOrientation(file) === 1) return embedPhoto(doc, file);
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
  canvas.getContext('2d')!.drawImage(image, 0, 0);
  return doc.embedPng(await (await canvas.convertToBlob()).arrayBuffer());
}

async function drawImage(copy: PageCopy, image: HTMLImageElement, style: CSSStyleDeclaration): Promise<void> {
  // Zero when the picture couldn't be loaded.
  if (!image.naturalWidth) return;
  const file = new Uint8Array(await (await fetch(image.src)).arrayBuffer());
  // One character for each byte: a string is compared by content in a Map, an array only by
  // identity.
  const key = decodeLatin1(file);
  // If embedding fails, the picture is left out and the rest of the page is still copied.
  const picture = copy.pictures.get(key) ?? (await embedPicture(copy, image, file).catch(() => undefined));
  if (!picture) return;
  copy.pictures.set(key, picture);
  const box = image.getBoundingClientRect();
  // Only width and height change, so the picture stays at the top left of its box. A square
  // picture in a box of 100 by 50 becomes 50 by 50.
  if (style.objectFit === 'contain') Object.assign(box, picture.scaleToFit(box.width, box.height));
  copy.page.drawImage(picture, pageBox(copy, box));
}

/**
 * Splits a text into the pieces that stand on one line each. The browser doesn't say where it
 * wrapped, so each letter is measured alone, and a jump in height or back to the left begins a new
 * run.
 */
function textRuns(node: Text): { text: string; box: DOMRect }[] {
  const runs: { text: string; box: DOMRect }[] = [];
  const range = new Range();
  for (const { 0: letter, index } of node.data.matchAll(/./gsu)) {
    range.setStart(node, index);
    range.setEnd(node, index + letter.length);
    const box = range.getBoundingClientRect();
    const run = runs.at(-1);
    if (/\s/.test(letter)) {
      // Spaces before the first letter are dropped, and a space without width, as at a line's end,
      // is added only if none precedes it. The box grows with the next letter, not here.
      if (run && (box.width > 0 || !run.text.endsWith(' '))) run.text += ' ';
    } else if (!run || Math.abs(box.top - run.box.top) > box.height / 2 || box.right < run.box.right) {
      runs.push({ text: letter, box });
    } else {
      run.text += letter;
      run.box.width = box.right - run.box.left;
    }
  }
  return runs.map(({ text, box }) => ({ text: text.trimEnd(), box }));
}

async function drawText(copy: PageCopy, node: Text, style: CSSStyleDeclaration): Promise<void> {
  const { page, fonts } = copy;
  const size = Number.parseFloat(style.fontSize) || 10;
  // For example, weight 700 and italic give 1 + 2 = 3, the bold italic font.
  const standard = fonts[Number(Number(style.fontWeight) >= 600) + (style.fontStyle === 'normal' ? 0 : 2)];
  const stretch = (percent: number) =>
    page.pushOperators(PDFOperator.of(PDFOperatorNames.SetTextHorizontalScaling, [PDFNumber.of(percent)]));
  for (const { text, box } of textRuns(node)) {
    const font = canEncode(standard, text) ? standard : await embedAppFont(page.doc);
    // The PDF font may run wider or narrower than the one on the screen. If the box is 90 wide and
    // the text would take 100, it is set at 90 percent. The limits keep letters from being
    // distorted too far, and a width of 0 leaves them as they are.
    const scale = Math.min(1.25, Math.max(0.75, box.width / font.widthOfTextAtSize(text, size) || 1));
    const isStretched = Math.abs(scale - 1) > 0.01;
    const { x, y, height } = pageBox(copy, box);
    if (isStretched) stretch(Math.round(scale * 1000) / 10);
    // `y` is the lower edge of the letter's box; the baseline is taken to lie 19 percent of the
    // height above it.
    page.drawText(text, { x, y: y + 0.19 * height, size, font, color: cssColorToRgb(style.color) });
    // The scaling stays in force for later texts until it is set again.
    if (isStretched) stretch(100);
  }
}

/** Letters can only be measured upright, so the element is copied unturned into a turned system of coordinates. */
async function copyTurned(copy: PageCopy, element: HTMLElement, style: CSSStyleDeclaration): Promise<void> {
  // The computed style is live, so the matrix has to be read before the transform is taken off
  // below.
  const { a, b, c, d, e, f } = new DOMMatrix(style.transform);
  const [across, down] = style.transformOrigin.split(' ').map(Number.parseFloat);
  const { transform } = element.style;
  element.style.transform = 'none';
  const { left, top } = element.getBoundingClientRect();
  const { x, y } = pageBox(copy, new DOMRect(left + across, top + down));
  // With y pointing up, b and c change sign, and the last two numbers keep the turning point in
  // place. For a = d = 0, b = -1, c = 1 and a turning point of (100, 700) they are 800 and 600,
  // which maps (100, 700) to itself.
  const turn = concatTransformationMatrix(a, -b, -c, d, x + e - a * x + c * y, y - f + b * x - d * y);
  copy.page.pushOperators(pushGraphicsState(), turn);
  // Without its inline transform the element takes the ordinary path and doesn't come back here.
  await copyDrawing(copy, element);
  copy.page.pushOperators(popGraphicsState());
  // Collected inputs are measured later and must then lie where the form shows them.
  element.style.transform = transform;
}

/**
 * Walks the drawing depth first and in document order: background, borders, then children one
 * after the other, so that what is inside is painted over what surrounds it.
 */
export async function copyDrawing(copy: PageCopy, element: Element): Promise<void> {
  const style = getComputedStyle(element);
  // The form may need what it hides.
  if (element.matches('[xfaHidden]') && style.display === 'none')
    copy.inputs.push(...element.querySelectorAll<HTMLElement>('input, textarea, select'));
  if (element.matches('button') || style.display === 'none' || style.visibility === 'hidden') return;
  // Asks the inline style, because the computed one gives a matrix and no longer the word.
  if (element instanceof HTMLElement && element.style.transform.includes('rotate'))
    return copyTurned(copy, element, style);
  if (element instanceof HTMLImageElement) return drawImage(copy, element, style);
  const box = pageBox(copy, element.getBoundingClientRect());
  const hasArea = box.width > 0 && box.height > 0;
  if (element instanceof SVGElement) {
    for (const shape of element.querySelectorAll<SVGGraphicsElement>('line, rect, ellipse, path'))
      drawShape(copy, shape);
  } else if (element.matches('input, textarea, select')) {
    if (hasArea) copy.inputs.push(element as HTMLElement);
    // The entry itself isn't painted, since the field will show it. Checkboxes and radio buttons
    // get their frame from the widget, in adjustField.
    if (hasArea && !element.matches('[type=checkbox], [type=radio]')) drawBorders(copy, box, style);
  } else {
    const color = cssColorToRgb(style.backgroundColor);
    if (hasArea && color) copy.page.drawRectangle({ ...box, color });
    if (hasArea) drawBorders(copy, box, style);
    // Children are visited even if the element has no area, as they may reach beyond it.
    for (const child of element.childNodes) {
      if (child instanceof Text) await drawText(copy, child, style);
      else if (child instanceof Element) await copyDrawing(copy, child);
    }
  }
}
