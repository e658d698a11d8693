/** Scans for tests: lines of text as a picture on a page, with nothing to select. */

import { degrees } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../pdf/document.ts';
import { loadFontFile } from '../pdf/fonts/substitute-files.ts';
import { encodeCanvas } from '../pdf/raster/page-canvas.ts';

/** In points, as the page is seen. The first line's baseline begins at `left`, `top` from the upper left corner. */
export const SCAN = { width: 400, height: 200, left: 40, top: 60, size: 18 };

const SHINING_THROUGH = '#d2d2d2';

interface ScanPage {
  /** What follows a tab begins in the middle of the page. */
  lines: string[];
  ink?: string;
  paper?: string;
  /** Further lines below, in another colour. */
  more?: { lines: string[]; ink: string };
  /** Printed on the back of the thin sheet, from where it shines through below the other lines. */
  behind?: string[];
  /** The picture is stored turned back by as much, so that the page shows it upright. */
  rotate?: 0 | 90 | 180 | 270;
  /** Degrees by which the sheet lay askew, clockwise around its middle. */
  slant?: number;
  /** Ruled like a table, with a line of text in each row and its words in columns so many points wide. */
  column?: number;
  /** Each letter in a box so many points wide, as on payment slips. */
  box?: number;
  /** A photo with a shadow that falls slantwise over its lower part, full of the specks that phones see there. */
  isShaded?: boolean;
}

function shade(context: CanvasRenderingContext2D): void {
  const { width, height } = context.canvas;
  const shadow = context.createLinearGradient(0, 0, width, 0.6 * height);
  for (const [at, light] of [
    [0, '#f5f5f5'],
    [0.35, '#ebebeb'],
    [0.6, '#828282'],
    [1, '#696969'],
  ] as const)
    shadow.addColorStop(at, light);
  context.resetTransform();
  context.globalCompositeOperation = 'multiply';
  context.fillStyle = shadow;
  context.fillRect(0, 0, width, height);
  const pixels = context.getImageData(0, 0, width, height);
  let random = 7;
  const speck = () => {
    random = (random * 16807) % 2147483647;
    return random / 2147483647 - 0.5;
  };
  for (let at = 0; at < pixels.data.length; at += 4) {
    const change = 20 * (speck() + speck() + speck());
    for (let color = at; color < at + 3; color++) pixels.data[color] += change;
  }
  context.putImageData(pixels, 0, 0);
}

/** One of the program's own, so that every machine draws the same letters. */
async function loadTypeface(): Promise<string> {
  const face = new FontFace('Scan', await loadFontFile('liberation/LiberationSans-Regular.ttf'));
  document.fonts.add(await face.load());
  return face.family;
}

let typeface: Promise<string> | undefined;

export async function scannedPdf(pages: ScanPage[], { width, height, left, top, size } = SCAN): Promise<Uint8Array> {
  const doc = await createPdf();
  typeface ??= loadTypeface();
  const family = await typeface;
  for (const {
    lines,
    ink = 'black',
    paper = 'white',
    more,
    behind = [],
    rotate = 0,
    slant = 0,
    column,
    box,
    isShaded,
  } of pages) {
    const [across, down] = rotate % 180 ? [height, width] : [width, height];
    const canvas = Object.assign(document.createElement('canvas'), { width: across * 3, height: down * 3 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = paper;
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.scale(3, 3);
    context.translate(across / 2, down / 2);
    context.rotate(((slant - rotate) * Math.PI) / 180);
    context.translate(-width / 2, -height / 2);
    context.font = `${size}px ${family}`;
    const inks = [...lines.map(() => ink), ...(more?.lines ?? []).map(() => more!.ink)];
    for (const [index, line] of [...lines, ...(more?.lines ?? [])].entries()) {
      context.fillStyle = inks[index];
      const baseline = top + index * size * 1.5;
      for (const [place, part] of column || box ? [] : line.split('\t').entries())
        context.fillText(part, place ? width / 2 : left, baseline);
      for (const [place, letter] of box ? [...line].entries() : []) {
        const x = left + place * box!;
        context.fillText(letter, x + (box! - context.measureText(letter).width) / 2, baseline);
        context.strokeRect(x, baseline - size * 1.1, box!, size * 1.3);
      }
      for (const [place, word] of column ? line.split(' ').entries() : []) {
        context.fillText(word, left + place * column!, baseline);
        context.strokeRect(left + place * column! - size / 3, baseline - size * 1.1, column!, size * 1.5);
      }
    }
    context.fillStyle = SHINING_THROUGH;
    context.translate(width, 0);
    context.scale(-1, 1);
    for (const [index, line] of behind.entries())
      context.fillText(line, left, top + (lines.length + index) * size * 1.5);
    if (isShaded) shade(context);
    const page = doc.addPage([across, down]);
    page.setRotation(degrees(rotate));
    page.drawImage(await doc.embedJpg(await encodeCanvas(canvas, 'image/jpeg', 0.9)), { width: across, height: down });
  }
  return savePdf(doc);
}
