/*
 * Draws a page in the browser before and after an edit and checks that nothing outside the edited
 * line looks different. pageWith builds the PDF bytes, look renders them and groups their text
 * into lines, and a line found there goes to replaceLineText or replaceParagraphText. The edited
 * bytes pass through look again, and the two pictures are held against each other. The page stays
 * usable for compare until the close that look returns is called.
 */
import { degrees, PDFName } from '@cantoo/pdf-lib';
import type { PDFPageProxy } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../pdf/document.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import { groupTextLines, type TextLine } from '../../pdf/text/text-lines.ts';
import { replaceLineText, replaceParagraphText } from './edit-engine.ts';

/**
 * Both draw and compare must use this scale, as compare turns page points into places in the drawn
 * picture. At 2 the page of 300 × 200 points gives 600 × 400 pixels.
 */
const SCALE = 2;

/** Letters a and b as a full and a half box. */
const DRAWN_GLYPHS = { a: '600 0 0 0 500 700 d1 0 0 500 700 re f', b: '600 0 0 0 500 350 d1 0 0 500 350 re f' };

/** A page of 300 × 200 points with fonts of every kind; `Sub` holds only the letters of "Die Rechnung ist bezahlt". */
async function pageWith(content: string, turn = 0): Promise<Uint8Array> {
  const document = await createPdf();
  const { context } = document;
  const page = document.addPage([300, 200]);
  page.setRotation(degrees(turn));
  const subset = await embedAppFont(document);
  // The codes of these letters are known once the font has encoded them, so contents write SUBSET
  // where the encoded string has to go.
  const encoded = subset.encodeText('Die Rechnung ist bezahlt').toString();
  const glyphs = Object.entries(DRAWN_GLYPHS).map(([name, glyph]) => [name, context.register(context.stream(glyph))]);
  // Codes 97 and 98 are its whole encoding, so letters other than a and b must come from another
  // font. At size 12 a letter moves the text on by 600 × 0.001 × 12 = 7.2 points.
  const drawn = {
    Type: 'Font',
    Subtype: 'Type3',
    FontBBox: [0, 0, 600, 700],
    FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
    CharProcs: Object.fromEntries(glyphs),
    Encoding: { Type: 'Encoding', Differences: [97, 'a', 'b'] },
    FirstChar: 97,
    LastChar: 98,
    Widths: [600, 600],
  };
  // With N at 1 the ink runs evenly from none to full black, so a tint of 1 is as dark as plain
  // black.
  const tint = { FunctionType: 2, Domain: [0, 1], C0: [0, 0, 0, 0], C1: [0, 0, 0, 1], N: 1 };
  const resources = {
    Font: { Plain: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' }, Drawn: drawn, Sub: subset.ref },
    ExtGState: { Pale: { ca: 0.3 } },
    ColorSpace: { Black: ['Separation', 'Black', 'DeviceCMYK', tint] },
  };
  page.node.set(PDFName.Resources, context.obj(resources));
  page.node.set(PDFName.Contents, context.register(context.stream(content.replaceAll('SUBSET', encoded))));
  return savePdf(document);
}

async function draw(page: PDFPageProxy): Promise<ImageData> {
  const viewport = page.getViewport({ scale: SCALE });
  const canvas = document.createElement('canvas');
  canvas.width = viewport.width;
  canvas.height = viewport.height;
  await page.render({ canvas, viewport }).promise;
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}

async function look(bytes: Uint8Array) {
  const document = await openRenderDocument(bytes);
  const page = await document.getPage(1);
  const picture = await draw(page);
  const lines = groupTextLines(await pageTextItems(page));
  return { page, picture, lines, close: () => document.loadingTask.destroy() };
}

/** Pixels that differ beside the line, and the darkest one on it. */
function compare(page: PDFPageProxy, { origin, dir, width, size }: TextLine, before: ImageData, after: ImageData) {
  const viewport = page.getViewport({ scale: SCALE });
  // Upwards is (-uy, ux). A level line of size 12 gets a box from 0.6 points before its start to 3
  // behind its end, and from 3.6 below the baseline to 13.2 above it.
  const [ux, uy] = dir;
  // In some typefaces letters begin a little before their place.
  const corners = [-size / 20, width + size / 4].flatMap((along) =>
    [-0.3 * size, 1.1 * size].map((up) =>
      viewport.convertToViewportPoint(origin[0] + ux * along - uy * up, origin[1] + uy * along + ux * up),
    ),
  );
  const [xs, ys] = [0, 1].map((axis) => corners.map((corner) => corner[axis]));
  let changed = 0;
  let darkest = 255;
  for (let index = 0; index < after.data.length; index += 4) {
    const x = (index / 4) % after.width;
    const y = Math.floor(index / 4 / after.width);
    const inside = x >= Math.min(...xs) && x <= Math.max(...xs) && y >= Math.min(...ys) && y <= Math.max(...ys);
    // Red stands for brightness here, which is enough for grey text. Inside the box pixels may
    // change freely; outside, a difference in red, green or blue counts the pixel once.
    if (inside) darkest = Math.min(darkest, after.data[index]);
    else if ([0, 1, 2].some((channel) => before.data[index + channel] !== after.data[index + channel])) changed++;
  }
  return { changed, darkest };
}

/**
 * Strokes close around the place where the level lines stand, so painting beyond a line's own box
 * shows up as changed pixels.
 */
const BESIDE = '0.8 0.2 0.2 RG 20 90 260 40 re S 150 90 m 150 130 l S BT /Plain 9 Tf 20 30 Td (Fuss) Tj ET';

test.each([
  [
    'a subset of a composite font',
    'BT /Sub 12 Tf 30 105 Td SUBSET Tj 0 -40 Td SUBSET Tj ET',
    0,
    'Die Rechnung',
    /^Sub$/,
  ],
  [
    'a table row drawn in one go',
    'BT /Plain 12 Tf 30 105 Td [(Name) -8000 (Betrag) -3000 (x)] TJ (y) Tj ET',
    0,
    'Titel',
    /^Plain$/,
  ],
  [
    'a font without an encoding',
    'BT /Plain 12 Tf 30 105 Td (Hallo) Tj ( -) Tj 50 0 Td (Welt) Tj ET',
    0,
    'Grüße',
    /^Plain$/,
  ],
  ['the full tint of an ink', '/Black cs 1 scn BT /Plain 12 Tf 30 105 Td (Hallo) Tj ET', 0, 'Halle', /^Plain$/],
  [
    'glyphs that the file draws',
    'BT /Drawn 12 Tf 30 105 Td (abab) Tj 5 0 Td /Plain 12 Tf 80 0 Td (da) Tj ET',
    0,
    'ba',
    /^Drawn$/,
  ],
  ['glyphs that the file lacks', 'BT /Drawn 12 Tf 30 105 Td (abab) Tj ET', 0, 'Ort', /Helvetica|Courier/],
  ['a page turned by 90°', 'BT /Plain 12 Tf 0 1 -1 0 60 40 Tm (Hallo) Tj 0 -30 Td (Welt) Tj ET', 90, 'Hall', /^Plain$/],
  [
    'a state that the page leaves behind',
    '.5 0 0 .5 9 9 cm 1 Tc BT /Plain 24 Tf 60 205 Td (Hallo) Tj ET',
    0,
    'Hal',
    /^Plain$/,
  ],
])('new text in %s changes nothing beside its line', async (_, content, turn, text, font) => {
  // The strokes are closed off by q and Q so that their red doesn't reach the content. The content
  // itself stays open, because the last case needs its scaling and letter spacing still in force
  // at the end of the page.
  const bytes = await pageWith(`q ${BESIDE} Q ${content}`, turn);
  const before = await look(bytes);
  // The foot text Fuss is drawn first, so the line to edit is expected at index 1.
  const line = before.lines[1];
  const edited = await modifyPdf(bytes, (document) => replaceLineText(document, 0, line, text));
  const after = await look(edited);

  const { changed, darkest } = compare(before.page, line, before.picture, after.picture);
  expect(changed).toBe(0);
  // Text that came out blank or pale would pass the check of the surroundings alone.
  expect(darkest).toBeLessThan(60);
  const others = before.lines.filter((other) => other !== line).map((other) => other.text);
  expect(after.lines.map((now) => now.text).sort()).toEqual([...others, text].sort());
  const now = after.lines.find((other) => other.text === text)!;
  expect(Math.hypot(now.origin[0] - line.origin[0], now.origin[1] - line.origin[1])).toBeLessThan(0.01);
  const saved = await loadPdf(edited);
  const start = readPageRuns(saved, saved.getPage(0)).runs.findLast(
    ({ origin, glyphs }) => glyphs > 0 && Math.hypot(origin[0] - line.origin[0], origin[1] - line.origin[1]) < 0.01,
  );
  expect(start?.font).toMatch(font);
  await Promise.all([before.close(), after.close()]);
});

test('a paragraph that is moved and moved back looks as it did', async () => {
  const content = 'BT /Sub 12 Tf 14 TL 30 150 Td SUBSET Tj T* SUBSET Tj T* SUBSET Tj ET';
  const bytes = await pageWith(content);
  const before = await look(bytes);
  const text = before.lines.map((line) => line.text).join('\n');
  const move = (from: Uint8Array, lines: TextLine[], dx: number, dy: number) =>
    modifyPdf(from, (document) => replaceParagraphText(document, 0, lines, text, {}, { dx, dy }));
  const moved = await move(bytes, before.lines, 7, -33);
  const between = await look(moved);
  // The third line starts at 150 - 2 × 14 = 122, so the move by 7 and -33 takes it from (30, 122)
  // to (37, 89).
  expect(between.lines[2].origin.map(Math.round)).toEqual([37, 89]);
  const after = await look(await move(moved, between.lines, -7, 33));
  await between.close();
  // There is no tolerance here, so a visible remainder of the two moves would fail the test.
  expect(after.picture.data.every((value, index) => value === before.picture.data[index])).toBe(true);
  await Promise.all([before.close(), after.close()]);
});

test('pale text stays pale', async () => {
  const bytes = await pageWith('BT /Pale gs /Plain 30 Tf 30 105 Td (Hallo) Tj ET');
  const before = await look(bytes);
  const [line] = before.lines;
  const after = await look(await modifyPdf(bytes, (document) => replaceLineText(document, 0, line, 'Hall')));
  // Black at an opacity of 0.3 on white gives about 255 × 0.7 = 178, whereas opaque letters would
  // come close to 0.
  expect(compare(before.page, line, before.picture, after.picture).darkest).toBeGreaterThan(150);
  await Promise.all([before.close(), after.close()]);
});
