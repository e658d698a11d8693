/*
 * Writes bookmark trees into a small linked document and reads them back. Where a round trip would
 * not show the detail, the tests look at the raw dictionaries instead, as for the sign of a count,
 * or change them by hand to imitate what other programs write.
 */
import { type PDFDict, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { linkedPages } from '../copying/linked-pages-fixture.ts';
import { loadPdf, savePdf } from '../document.ts';
import { type OutlineNode, readOutline, writeOutline } from './outline.ts';

const node = (title: string, rest: Partial<OutlineNode> = {}): OutlineNode => ({
  title,
  target: { kind: 'none' },
  children: [],
  open: false,
  ...rest,
});
/**
 * `lookup` follows references, so a path of keys can cross indirect objects.
 */
const follow = (dict: PDFDict, ...keys: string[]) =>
  keys.reduce((current, key) => current.lookup(PDFName.of(key)) as PDFDict, dict);

test('what is written is read again after saving', async () => {
  const doc = await linkedPages();
  // Among the cases are a top edge of 0, which must not pass for a missing one, and views that say
  // more than the top edge.
  const nodes = [
    node('Größe (1', { target: { kind: 'page', page: 2, top: 0 }, bold: true, color: [1, 0, 0.5] }),
    node('Oben', { open: true, italic: true, children: [node('Unten', { target: { kind: 'page', page: 1 } })] }),
    node('Detail', { target: { kind: 'page', page: 1, view: ['FitR', 10, 20, 90, 60] } }),
    node('Vergrößert', { target: { kind: 'page', page: 1, top: 70, view: ['XYZ', null, 70, 2] } }),
    node('Benannt', { target: { kind: 'keep', dest: PDFString.of('zwei') } }),
  ];
  writeOutline(doc, nodes);
  expect(readOutline(await loadPdf(await savePdf(doc)))).toEqual(nodes);
  writeOutline(doc, []);
  expect(doc.catalog.has(PDFName.of('Outlines'))).toBe(false);
});

test.each([
  [false, '-5', '1'],
  [true, '5', '6'],
])('open %s: the counts are those of the visible rows', async (open, itemCount, rootCount) => {
  const doc = await linkedPages();
  // Open, `a` shows itself and three children; with `b` that makes 5 rows. A closed parent stores
  // -5 and leaves the root 1 row, an open one stores 5 and gives 6.
  const children = [node('a', { open: true, children: ['1', '2', '3'].map((title) => node(title)) }), node('b')];
  writeOutline(doc, [node('oben', { open, children })]);
  expect(`${follow(doc.catalog, 'Outlines', 'First', 'Count')}`).toBe(itemCount);
  expect(`${follow(doc.catalog, 'Outlines', 'Count')}`).toBe(rootCount);
});

test('a chain that goes in a circle ends, and a GoTo action is a page target', async () => {
  const doc = await linkedPages();
  writeOutline(doc, [node('a'), node('b')]);
  const root = follow(doc.catalog, 'Outlines');
  // After the last item comes the first again, which must not be read twice.
  follow(root, 'Last').set(PDFName.of('Next'), root.get(PDFName.of('First'))!);
  follow(root, 'Last').set(PDFName.of('A'), doc.context.obj({ S: 'GoTo', D: [doc.getPage(1).ref, 'FitH', 70] }));
  const target = { kind: 'page', page: 1, top: 70, view: ['FitH', 70] } as const;
  expect(readOutline(doc)).toEqual([node('a'), node('b', { target })]);
});
