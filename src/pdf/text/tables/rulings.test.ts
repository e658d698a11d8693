import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { writePageContent } from '../../content/page-content.ts';
import { createPdf } from '../../document.ts';
import { findRulings } from './rulings.ts';

test('the lines of a page printed onto a sheet are found where they are seen', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  const { context } = document;
  const form = context.stream('20 40 m 220 40 l S', {
    Subtype: 'Form',
    BBox: [0, 0, 600, 800],
    Matrix: [0.5, 0, 0, 0.5, 0, 0],
  } as never);
  page.node.set(PDFName.Resources, context.obj({ XObject: { Sheet: context.register(form) } }));
  writePageContent(document, page, new TextEncoder().encode('q 1 0 0 1 300 400 cm /Sheet Do Q'));
  expect(findRulings(document, 0)).toMatchObject({ horizontal: [{ at: 420, from: 310, to: 410 }], vertical: [] });
});

test('a circle to tick draws no lines through its cell, though it has short strokes between its curves', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  const circle = '300 405.1 m 300 405 l 300 402 298 400 295.1 400 c 295 400 l 292 400 290 402 290 405 c S';
  writePageContent(document, page, new TextEncoder().encode(`${circle} 250 420 m 350 420 l S`));
  expect(findRulings(document, 0)).toMatchObject({ horizontal: [{ at: 420 }], vertical: [] });
});

test('a thin line that is filled between its four corners is one, though its path is left open', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  writePageContent(document, page, new TextEncoder().encode('100 420.48 m 180 420.48 l 180 420 l 100 420 l f'));
  const [line] = findRulings(document, 0).horizontal;
  expect(line).toMatchObject({ at: expect.closeTo(420.24), from: 100, to: 180 });
});

/** Boxes of one height from left to right, all in one colour or each in its own. */
const rowOfBoxes = (y: number, edges: number[], isPlain: boolean) =>
  edges.slice(1).map((x2, index) => `${isPlain ? 0.9 : index / 9} g ${edges[index]} ${y} ${x2 - edges[index]} 20 re f`);

test.each([
  ['the striped rows of a table are no bars', true, 0],
  ['bars of several colours are a chart', false, 1],
])('%s', async (_, isPlain, count) => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  const rows = [
    [50, 120, 300, 500],
    [50, 450, 500],
    [50, 140, 220],
  ].map((edges, index) => rowOfBoxes(700 - 40 * index, edges, isPlain));
  writePageContent(document, page, new TextEncoder().encode(rows.flat().join('\n')));
  expect(findRulings(document, 0).charts).toHaveLength(count);
});

test('the coloured names of columns are no bars, however many lines of groups stand above them', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  // Over three lines, over two below a group, and on the last below two groups.
  const boxes = ['50 700 60 60', '110 700 60 40', '170 700 60 20', '170 720 120 20', '110 740 180 20', '230 700 60 20'];
  writePageContent(document, page, new TextEncoder().encode(`0.2 g ${boxes.map((box) => `${box} re f`).join(' ')}`));
  expect(findRulings(document, 0).charts).toHaveLength(0);
});

test('the shaded rows of tables below each other are no bars, though each table has its own width', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  const stripes = [300, 220, 160].flatMap((width, table) =>
    [0, 1, 2].map((row) => `50 ${700 - 120 * table - 24 * row} ${width} 12 re f`),
  );
  writePageContent(document, page, new TextEncoder().encode(`0.9 g ${stripes.join(' ')}`));
  expect(findRulings(document, 0).charts).toHaveLength(0);
});

test('the strips of a colour gradient are no lines', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  const strips = Array.from({ length: 40 }, (_, index) => {
    const [left, right] = [100 + 0.4 * index, 100.4 + 0.4 * index];
    return `0.${500 + index} 0.6 0.8 rg ${left} 400 m ${left} 413 l ${right} 413 l ${right} 400 l h f`;
  });
  writePageContent(document, page, new TextEncoder().encode(strips.join(' ')));
  expect(findRulings(document, 0)).toMatchObject({ horizontal: [], vertical: [] });
});

test('a border that is drawn in pieces of several colours stays one', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  const pieces = [0, 1, 2].map((index) => `0.${index + 1} g ${100 + 80 * index} 400 80 0.5 re f`);
  writePageContent(document, page, new TextEncoder().encode(pieces.join(' ')));
  expect(findRulings(document, 0).horizontal.length).toBeGreaterThanOrEqual(3);
});
