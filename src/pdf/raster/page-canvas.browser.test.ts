/*
 * Draws small PDFs with pdf.js in a real browser and checks the canvas size or the colour of
 * chosen pixels. Documents are built with pdf-lib, saved, opened again and handed to
 * `withPageCanvas`, whose callback reads the pixels while the canvas still has them. The document
 * behind `proxy` is opened once and shared; tests that need other content open their own and
 * destroy its loading task at the end. PDF heights count from the bottom but canvas rows from the
 * top, so at scale 1 a probe at height y is read near row page height minus y.
 */
import { degrees, PDFName, PDFString, rgb } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import inkProfileUrl from 'pdfjs-dist/iccs/CGATS001Compat-v2-micro.icc?url';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { readAsset } from '../../formats/read-asset.ts';
import { createPdf, savePdf } from '../document.ts';
import { openRenderDocument } from '../render-document.ts';
import { renderGrayByLongSide, renderGrayByWidth } from './gray-page.ts';
import { encodeCanvas, type PageCanvasOptions, withPageCanvas } from './page-canvas.ts';
import { PixelBuffer } from './pixel-buffer.ts';

let proxy: PDFDocumentProxy;

/** A4 with a red lower left corner and a blue stamp that isn't printed; the same turned; a poster; a till roll. */
beforeAll(async () => {
  const doc = await createPdf();
  const { context } = doc;
  for (const turn of [0, 90]) {
    const page = doc.addPage([595.28, 841.89]);
    page.setRotation(degrees(turn));
    page.drawRectangle({ x: 0, y: 0, width: 100, height: 100, color: rgb(1, 0, 0) });
    const look = context.stream('0 0 1 rg 0 0 100 100 re f', { Subtype: 'Form', BBox: [0, 0, 100, 100] });
    // It has no F entry, so its print flag is unset: only a drawing with annotations, as on
    // screen, shows it.
    const stamp = context.obj({ Subtype: 'Stamp', Rect: [200, 0, 300, 100], AP: { N: context.register(look) } });
    page.node.addAnnot(context.register(stamp));
  }
  doc.addPage([4000, 4000]);
  // So long and narrow that the length of a side sets the limit, where the square page before it
  // is limited by its number of pixels.
  doc.addPage([10, 14400]);
  proxy = await openRenderDocument(await savePdf(doc));
});
afterAll(() => proxy.loadingTask.destroy());
afterEach(() => vi.restoreAllMocks());

// Sides are rounded up unless `nearest` is asked for: 900 pixels of height give 636.4 of width, so
// 637, while a width of 640 gives 905.1 of height, so 905. Page 3 at scale 4 would be 16000 pixels
// square and shrinks to the million allowed. Page 4 would be 57600 high and stops at 32000, a
// scale of 2.22, which leaves 22.2 and so 23 pixels of width.
test.each<[number, PageCanvasOptions, number, number]>([
  [1, { scale: 200 / 72 }, 1654, 2339],
  [1, { longSide: 900 }, 637, 900],
  [1, { width: 640, rounding: 'nearest' }, 640, 905],
  [2, { scale: 1 }, 842, 596],
  [2, { scale: 1, rotation: 0 }, 596, 842],
  [3, { scale: 4, maxPixels: 1_000_000 }, 1000, 1000],
  [4, { scale: 4 }, 23, 32000],
])('page %i with %o is %i × %i pixels', async (pageNumber, options, width, height) => {
  const page = await proxy.getPage(pageNumber);
  expect(await withPageCanvas(page, options, ({ canvas }) => [canvas.width, canvas.height])).toEqual([width, height]);
});

// The two numbers at the end are the probe in points, counted from the lower left. It lies where
// only the part in question can leave colour: the line runs at height 50 and is 4 wide, so at
// height 59 only its arrowhead can be met, and the callout's probe at x 35 is left of the text box
// that RD moves in by 50.
test.each<[string, Record<string, unknown>, x: number, y: number]>([
  [
    'a line has its arrowhead',
    { Subtype: 'Line', L: [10, 50, 90, 50], LE: ['None', 'OpenArrow'], BS: { W: 4 } },
    70,
    59,
  ],
  [
    'a callout has the line to what it is about',
    { Subtype: 'FreeText', Contents: PDFString.of('A'), CL: [10, 10, 50, 50], RD: [50, 50, 0, 0], BS: { W: 4 } },
    35,
    36,
  ],
  ['a cloud has its arcs', { Subtype: 'Square', BE: { S: 'C', I: 2 }, BS: { W: 4 } }, 30, 11],
  ['a list shows its choice', { Subtype: 'Widget', FT: 'Ch', V: PDFString.of('A'), Opt: [PDFString.of('A')] }, 80, 92],
  ['an option shows that it is chosen', { Subtype: 'Widget', FT: 'Btn', Ff: 32_768, V: 'A', AS: 'A' }, 50, 50],
  ['a button is seen', { Subtype: 'Widget', FT: 'Btn', Ff: 65_536, MK: { BG: [0, 0, 1] } }, 20, 20],
])('stored without a drawing, %s', async (_, entries, x, y) => {
  const doc = await createPdf();
  const DA = PDFString.of('/Helv 10 Tf 0 g');
  // What all kinds have in common. There is no AP entry, so the renderer has to make up the look
  // itself. The row's own entries come last and would win over these.
  const annotation = {
    Type: 'Annot',
    Rect: [0, 0, 100, 100],
    F: 4,
    C: [1, 0, 0],
    T: PDFString.of('A'),
    DA,
    ...entries,
  };
  doc.addPage([100, 100]).node.addAnnot(doc.context.register(doc.context.obj(annotation as never)));
  const stored = await openRenderDocument(await savePdf(doc));
  const red = await withPageCanvas(await stored.getPage(1), { scale: 1 }, ({ context }) =>
    Array.from(context.getImageData(x, 100 - y, 1, 1).data),
  );
  // Red and green of white paper add up to 510, of pure red to 255, of blue or black to 0. Blue is
  // left out of the sum because a blue button has as much of it as the paper.
  expect(red[0] + red[1]).toBeLessThan(450);
  await stored.loadingTask.destroy();
});

test('a picture whose pixels read like its end hides nothing of what follows', async () => {
  const doc = await createPdf();
  const page = doc.addPage([100, 100]);
  // Four by two gray pixels of one byte are 8 bytes, and after the single space behind ID these
  // are " EI Q q ". The real end is the EI on the next line, so only counting the bytes finds it.
  // A reader that stops at the first EI would take picture data for operators.
  const picture = 'q 50 0 0 50 0 0 cm BI /W 4 /H 2 /BPC 8 /CS /G ID  EI Q q \nEI Q';
  const content = doc.context.stream(`${picture} 0 0 1 rg 50 50 50 50 re f`);
  page.node.set(PDFName.of('Contents'), doc.context.register(content));
  const inline = await openRenderDocument(await savePdf(doc));
  const shown = await withPageCanvas(await inline.getPage(1), { scale: 1 }, ({ context }) =>
    Array.from(context.getImageData(75, 25, 1, 1).data),
  );
  expect(shown).toEqual([0, 0, 255, 255]);
  await inline.loadingTask.destroy();
});

test('a pattern whose tiles have no distance and a stamp without a drawing are shown', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const page = doc.addPage([100, 100]);
  const tile = { PatternType: 1, PaintType: 1, TilingType: 1, BBox: [0, 0, 10, 10], XStep: 0, YStep: 0, Resources: {} };
  const P = context.register(context.stream('0 0 10 10 re f', tile));
  page.node.set(PDFName.of('Resources'), context.obj({ Pattern: { P } }));
  const content = context.stream('/Pattern cs /P scn 0 0 100 20 re f');
  page.node.set(PDFName.of('Contents'), context.register(content));
  page.node.addAnnot(context.register(context.obj({ Subtype: 'Stamp', Name: 'Draft', Rect: [10, 50, 90, 80] })));
  const odd = await openRenderDocument(await savePdf(doc));
  // Rows 80 to 89 lie in the strip filled with the pattern, rows 25 to 34 inside the stamp's Rect.
  // One dark byte is enough, because the paper is white and opaque and has none.
  const dark = await withPageCanvas(await odd.getPage(1), { scale: 1 }, ({ context: drawn }) =>
    [90, 35].map((y) => drawn.getImageData(0, y - 10, 100, 10).data.some((value) => value < 100)),
  );
  expect(dark).toEqual([true, true]);
  await odd.loadingTask.destroy();
});

test('a profile for four inks that should give three, and a frame without a width, look as in other programs', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const page = doc.addPage([100, 100]);
  const profile = context.register(context.stream(await readAsset(inkProfileUrl, ''), { N: 3 }));
  page.node.set(PDFName.of('Resources'), context.obj({ ColorSpace: { C: ['ICCBased', profile] } }));
  page.node.set(PDFName.of('Contents'), context.register(context.stream('/C cs 1 0 0 scn 0 0 100 20 re f')));
  page.node.addAnnot(context.register(context.obj({ Subtype: 'Square', Rect: [10, 50, 90, 80], C: [0, 0, 1] })));
  const odd = await openRenderDocument(await savePdf(doc));
  // Row 90 is inside the strip, where "1 0 0" has to come out as red, read as three colours and
  // not as inks. Row 20 covers the heights 79 to 80, which is the upper edge of the frame: without
  // a width it is drawn one point wide.
  const colours = await withPageCanvas(await odd.getPage(1), { scale: 1 }, ({ context: drawn }) =>
    [90, 20].map((y) => drawn.getImageData(50, y, 1, 1).data.join()),
  );
  expect(colours).toEqual(['255,0,0,255', '0,0,255,255']);
  await odd.loadingTask.destroy();
});

test('a scan is ready to be drawn, so that computing its colours never holds the window', async () => {
  const canvas = new OffscreenCanvas(40, 20);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#00f';
  context.fillRect(0, 0, 40, 20);
  const photo = await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer();
  const doc = await createPdf();
  doc.addPage([100, 100]).drawImage(await doc.embedJpg(photo), { x: 0, y: 0, width: 100, height: 100 });
  const scan = await openRenderDocument(await savePdf(doc));
  // Set after the photo is made and before the page is drawn, so it records just the drawing of
  // the page. The spy still draws. The list compared below also proves that there was exactly one
  // call.
  const drawing = vi.spyOn(CanvasRenderingContext2D.prototype, 'drawImage');
  const [red, , blue] = await withPageCanvas(await scan.getPage(1), { scale: 1 }, (page) => {
    return page.context.getImageData(50, 50, 1, 1).data;
  });
  // JPEG doesn't keep colours exactly, so pure blue is only expected to be near.
  expect([red < 9, blue > 245]).toEqual([true, true]);
  expect(drawing.mock.calls.map(([picture]) => picture instanceof VideoFrame)).toEqual([false]);
  await scan.loadingTask.destroy();
});

test('a polygon without a drawing has all its sides', async () => {
  const doc = await createPdf();
  const page = doc.addPage([100, 100]);
  const corners = { Rect: [0, 0, 100, 100], Vertices: [20, 20, 80, 20, 80, 80, 20, 80] };
  const polygon = { Subtype: 'Polygon', ...corners, C: [1, 0, 0], BS: { W: 4 } };
  page.node.addAnnot(doc.context.register(doc.context.obj(polygon)));
  const shape = await openRenderDocument(await savePdf(doc));
  // The middle of the lower, left, upper and right side, in this order; the rows count from the
  // top, so the lower side at height 20 is row 80. The left side is the one that closes the shape
  // from the last corner to the first, and Vertices doesn't repeat that corner.
  const sides = await withPageCanvas(await shape.getPage(1), { scale: 1 }, ({ context: drawn }) =>
    [50, 20, 50, 80].map((x, index) => drawn.getImageData(x, [80, 50, 20, 50][index], 1, 1).data.join()),
  );
  // A set of one colour: a single side that is missing would add white.
  expect(new Set(sides)).toEqual(new Set(['255,0,0,255']));
  await shape.loadingTask.destroy();
});

test('an entry that its program stored without a drawing is shown', async () => {
  const doc = await createPdf();
  const { context, catalog } = doc;
  const page = doc.addPage([100, 100]);
  const entry = { FT: 'Tx', T: PDFString.of('Ort'), V: PDFString.of('Weimar'), DA: PDFString.of('/Helv 20 Tf 0 g') };
  // The same object is the field and its widget, so its one reference goes into both the page's
  // annotations and the form's Fields. Its value has to be drawn from V and DA, as it has no AP.
  const field = context.register(context.obj({ Subtype: 'Widget', Rect: [10, 40, 90, 70], F: 4, ...entry }));
  page.node.addAnnot(field);
  catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [field] }));
  const form = await openRenderDocument(await savePdf(doc));
  const isShown = await withPageCanvas(await form.getPage(1), { scale: 1 }, ({ context: drawn }) =>
    drawn.getImageData(10, 30, 80, 30).data.some((value) => value < 100),
  );
  expect(isShown).toBe(true);
  await form.loadingTask.destroy();
});

test('a canvas that the device leaves empty gives way to a smaller one', async () => {
  // Taken before the spy replaces it; calling the method by its name inside the replacement would
  // call the replacement again.
  const read = CanvasRenderingContext2D.prototype.getImageData;
  vi.spyOn(CanvasRenderingContext2D.prototype, 'getImageData').mockImplementation(function (this: never, ...area) {
    const { canvas } = this as CanvasRenderingContext2D;
    // At scale 6 the page needs 3572 × 5052 pixels, about 18 million and more than 2 ** 24, so the
    // first canvas reads as empty. A smaller one gets its real pixels.
    return canvas.width * canvas.height > 2 ** 24 ? new ImageData(1, 1) : read.apply(this, area);
  });
  const corner = await withPageCanvas(await proxy.getPage(1), { scale: 6 }, ({ canvas, context }) => [
    canvas.width * canvas.height < 2 ** 24,
    context.getImageData(9, canvas.height - 9, 1, 1).data.join(),
  ]);
  expect(corner).toEqual([true, '255,0,0,255']);
});

test('a window without animation frames gets the page as the screen shows it', async () => {
  // The callback is never called, so a drawing that waited for a frame would never end and the
  // test would time out.
  vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0);
  const page = await proxy.getPage(1);
  const colours = (annotations: boolean) =>
    withPageCanvas(page, { scale: 1, annotations }, ({ context }) =>
      [50, 150, 250].map((x) => context.getImageData(x, 800, 1, 1).data.join()),
    );
  expect(await colours(true)).toEqual(['255,0,0,255', '255,255,255,255', '0,0,255,255']);
  expect((await colours(false))[2]).toBe('255,255,255,255');
});

test('shapes of a knockout group need not cut each other out', async () => {
  const doc = await createPdf();
  const page = doc.addPage([100, 100]);
  const group = { S: 'Transparency', I: true, K: true };
  const half = page.node.newExtGState('Half', doc.context.obj({ ca: 0.5 })).toString();
  // Two black fills of half opacity on the same place. In a knockout group the second replaces the
  // first and half the white stays, about 128; otherwise they add up and a quarter stays, about
  // 64. Divided by 64 and rounded, this gives 2 and 1.
  const look = doc.context.stream(`${half} gs 0 0 0 rg 0 0 100 100 re f 0 0 100 100 re f`, {
    ...{ Subtype: 'Form', BBox: [0, 0, 100, 100], Group: group },
    Resources: { ExtGState: { [half.slice(1)]: { ca: 0.5 } } },
  });
  const form = page.node.newXObject('Form', doc.context.register(look));
  page.node.addContentStream(doc.context.register(doc.context.stream(`${form} Do`)));
  const drawn = await openRenderDocument(await savePdf(doc));
  const grayOf = async (withoutKnockout: boolean) =>
    withPageCanvas(await drawn.getPage(1), { scale: 1, withoutKnockout }, ({ context }) =>
      Math.round(context.getImageData(50, 50, 1, 1).data[0] / 64),
    );
  expect([await grayOf(false), await grayOf(true)]).toEqual([2, 1]);
  await drawn.loadingTask.destroy();
});

test('pages of one size share their memory, and none sees anything of the one before', async () => {
  const [buffer, seen] = [new PixelBuffer(), new Set<unknown>()];
  // First with the stamp, then without: blue left over from the first round would show at the same
  // pixel in the second.
  for (const annotations of [true, false]) {
    await withPageCanvas(await proxy.getPage(1), { scale: 1, annotations }, async ({ canvas, context }) => {
      const { data, width } = await buffer.read({ canvas, context });
      const { data: pixels } = context.getImageData(0, 0, canvas.width, canvas.height);
      expect([data.length, data.findIndex((value, at) => value !== pixels[at])]).toEqual([pixels.length, -1]);
      const at = 4 * (800 * width + 250);
      expect([data[at], data[at + 1], data[at + 2]]).toEqual(annotations ? [0, 0, 255] : [255, 255, 255]);
      // Leaves the canvas shifted on purpose, as a caller might, before the next page is drawn on
      // it.
      context.translate(50, 0);
      seen.add(canvas).add(data.buffer);
    });
  }
  // One canvas and one buffer, each met twice. Without sharing there would be up to four.
  expect(seen.size).toBe(2);
});

test('colours stay right where the browser copies a frame in its own order, as Safari does', async () => {
  const { copyTo } = VideoFrame.prototype;
  // Ignores the format that was asked for and reports its own layout. Bytes taken as RGBA all the
  // same would turn the blue stamp into 255, 0, 0.
  vi.spyOn(VideoFrame.prototype, 'copyTo').mockImplementation(function (this: VideoFrame, data) {
    return copyTo.call(this, data, { format: 'BGRA' });
  });
  await withPageCanvas(await proxy.getPage(1), { scale: 1 }, async (page) => {
    const { data, width } = await new PixelBuffer().read(page);
    const at = 4 * (800 * width + 250);
    expect([...data.subarray(at, at + 3)]).toEqual([0, 0, 255]);
  });
});

test('the pixels are freed also after a failure, and an abort ends the drawing', async () => {
  const page = await proxy.getPage(1);
  let used: HTMLCanvasElement | undefined;
  const failing = withPageCanvas(page, { scale: 1 }, ({ canvas }) => {
    // Kept beyond the callback, because the size has to be read after the failure: a canvas set to
    // 0 × 0 gives its memory back.
    used = canvas;
    throw new Error('kaputt');
  });
  await expect(failing).rejects.toThrow('kaputt');
  expect([used?.width, used?.height]).toEqual([0, 0]);

  const run = new AbortController();
  const aborted = withPageCanvas(page, { scale: 1, signal: run.signal }, () => 'drawn');
  // Called before anything is awaited, so the drawing has started but can't have finished. The
  // promise must then fail instead of giving "drawn".
  run.abort();
  await expect(aborted).rejects.toMatchObject({ name: 'AbortError' });
});

test.each([false, true])('a canvas becomes a picture file (window hidden: %s)', async (hidden) => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden);
  const page = await proxy.getPage(1);
  const jpeg = await withPageCanvas(page, { width: 100 }, ({ canvas }) => encodeCanvas(canvas, 'image/jpeg', 0.9));
  expect((await createImageBitmap(new Blob([jpeg]))).width).toBe(100);
  // A canvas without width has no pixels to encode, and this has to end in an error with a
  // readable message, not in an empty file.
  const empty = Object.assign(document.createElement('canvas'), { width: 0 });
  await expect(encodeCanvas(empty, 'image/png')).rejects.toThrow('nicht als Bild speichern');
});

test('gray pages are turned as shown', async () => {
  // Turned by 90 degrees, the red corner moves from the lower left to the upper left, so it is the
  // first pixel: 299 × 255 / 1000 is 76. The short side is 113.1 pixels, rounded up to 114 here
  // and to 113 by `renderGrayByWidth`.
  const { image, viewport } = await renderGrayByLongSide(proxy, 2, 160);
  expect([image.width, image.height, image.data[0], image.data.at(-1)]).toEqual([160, 114, 76, 255]);
  // The image's upper right corner is the upper left one of the unturned page. `closeTo` also
  // accepts the -0 that rounding can give, which `toEqual` tells apart from 0.
  expect(viewport.convertToPdfPoint(160, 0).map(Math.round)).toEqual([expect.closeTo(0), 842]);
  expect(await renderGrayByWidth(proxy, 2, 160)).toMatchObject({ width: 160, height: 113 });
});
