/*
 * Renders comments from the fixture in our own view and in two command line readers, then compares
 * the ink they leave on the page. Each picture is reduced to the same two measures, where its ink
 * lies and how much light it takes away, so small differences in smoothing between renderers don't
 * count. The same measures also compare a comment with itself after a change of colour, and check
 * how far a cloud reaches.
 */
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { modifyPdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { setAnnotationStyle } from '../builders/change-annotation.ts';
import { blankPages, COMMENT_KINDS, idsOn } from '../comment-fixture.ts';

interface Ink {
  /** Left, top, right and bottom of all that isn't white, in points. */
  box: number[];
  /** How much red, green and blue it takes from the white page, in whole pixels. */
  taken: number[];
}

const SCALE = 2;

function inkOf(canvas: OffscreenCanvas | HTMLCanvasElement): Ink {
  const { width, height } = canvas;
  const { data } = (canvas.getContext('2d') as CanvasRenderingContext2D).getImageData(0, 0, width, height);
  // Begins inside out, so the first inked pixel sets all four edges. A blank picture leaves it
  // that way, with nothing taken.
  let box = [width, height, 0, 0];
  const taken = [0, 0, 0];
  for (let pixel = 0; pixel < width * height; pixel++) {
    // Near white counts as paper: 245, 245, 245 adds up to 735 and is skipped, while pure yellow
    // has 510 and counts.
    if (data[pixel * 4] + data[pixel * 4 + 1] + data[pixel * 4 + 2] > 720) continue;
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    box = [Math.min(box[0], x), Math.min(box[1], y), Math.max(box[2], x), Math.max(box[3], y)];
    for (const part of [0, 1, 2]) taken[part] += 1 - data[pixel * 4 + part] / 255;
  }
  return { box: box.map((edge) => edge / SCALE), taken };
}

async function ourInk(bytes: Uint8Array): Promise<Ink> {
  const proxy = await openRenderDocument(bytes);
  const page = await proxy.getPage(1);
  const viewport = page.getViewport({ scale: SCALE });
  const canvas = Object.assign(document.createElement('canvas'), { width: viewport.width, height: viewport.height });
  await page.render({ canvas, viewport }).promise;
  await proxy.loadingTask.destroy();
  return inkOf(canvas);
}

/**
 * A point is 1/72 inch, so 144 dots per inch give the two pixels per point of our own canvas, and
 * inkOf can divide each box by SCALE.
 */
const DPI = String(72 * SCALE);
const READERS = {
  pdftoppm: ['-r', DPI, '-png', '-singlefile', 'a.pdf', 'a'],
  mutool: ['draw', '-r', DPI, '-o', 'a.png', 'a.pdf', '1'],
};

async function theirInk(reader: keyof typeof READERS, bytes: Uint8Array): Promise<Ink> {
  const { files } = await runJudge(reader, READERS[reader], { 'a.pdf': bytes });
  const picture = await createImageBitmap(new Blob([files['a.png']]));
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d')!.drawImage(picture, 0, 0);
  return inkOf(canvas);
}

const total = ({ taken }: Ink) => taken[0] + taken[1] + taken[2];

/**
 * Edges may differ by less than 2 points. The amount is relative to ours: a tolerance of 0.3
 * accepts 1.2 times our ink but not 1.4 times.
 */
function expectAlike(ink: Ink, ours: Ink, tolerance: number, who: string): void {
  expect(Math.max(...ink.box.map((edge, index) => Math.abs(edge - ours.box[index]))), `place, ${who}`).toBeLessThan(2);
  expect(Math.abs(total(ink) / total(ours) - 1), `amount, ${who}`).toBeLessThan(tolerance);
}

const KINDS = Object.keys(COMMENT_KINDS);

test.each([
  ...KINDS.map((kind) => [kind, 0] as const),
  ...['stamp', 'caret', 'measurement'].map((kind) => [kind, 90] as const),
])('other readers show a %s as our view does, on a page turned by %i', async (kind, rotation) => {
  const bytes = await modifyPdf(await blankPages(rotation), COMMENT_KINDS[kind]);
  const ours = await ourInk(bytes);
  // Without this, a comment that our view leaves blank would make the ratio in expectAlike
  // meaningless.
  expect(total(ours)).toBeGreaterThan(100);
  for (const reader of ['pdftoppm', 'mutool'] as const) expectAlike(await theirInk(reader, bytes), ours, 0.3, reader);
});

test.each(KINDS.filter((kind) => kind !== 'stamp'))('a %s keeps its shape when it is turned green', async (kind) => {
  const paint = (bytes: Uint8Array, color: [number, number, number]) =>
    modifyPdf(bytes, (doc) => setAnnotationStyle(doc, 0, idsOn(doc)[0], { color }));
  const made = await modifyPdf(await blankPages(), COMMENT_KINDS[kind]);
  const [before, after] = [await ourInk(made), await ourInk(await paint(made, [0, 1, 0]))];
  expectAlike(after, before, kind === 'caret' ? 0.15 : 0.07, 'after');
  // Green ink takes red and blue from the white page but no green, so the loss of blue has to rise
  // by more than a tenth and that of green has to fall.
  expect(after.taken[2]).toBeGreaterThan(before.taken[2] * 1.1);
  expect(after.taken[1]).toBeLessThan(before.taken[1]);
});

test('the arcs of a cloud lie outside its corners', async () => {
  const { box } = await ourInk(await modifyPdf(await blankPages(), COMMENT_KINDS.cloud));
  expect(box.map((edge, index) => Math.abs(edge - [100, 70, 200, 130][index]) > 6)).toEqual([true, true, true, true]);
});
