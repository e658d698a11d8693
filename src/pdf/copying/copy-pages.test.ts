/*
 * Checks what copied pages bring along and what they leave behind, with a small linked document as
 * the source. Most tests copy into an empty document through `copied` and then look at the page
 * objects or at the marks found in the saved bytes. The last one copies within a single document,
 * where links to pages that weren't copied must survive.
 */
import { type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../document.ts';
import { resolveDict, resolveItems } from '../object-readers.ts';
import { actionDestination, readDestinationTarget } from '../outline/destinations.ts';
import { copyPages } from './copy-pages.ts';
import { linkedPages, marksIn } from './linked-pages-fixture.ts';

async function copied(pageIndices: number[], source?: PDFDocument) {
  const doc = await createPdf();
  for (const page of await copyPages(doc, source ?? (await linkedPages()), pageIndices)) doc.addPage(page);
  return doc;
}

const annotations = (page: PDFPage) =>
  resolveItems(page.doc, page.node.get(PDFName.Annots)).map((item) => resolveDict(page.doc, item)!);

/**
 * The first annotation is the form field's widget, the others are links. Page numbers count from 0
 * in the page's own document.
 */
const linkTargets = (page: PDFPage) =>
  annotations(page)
    .slice(1)
    .map((link) => link.get(PDFName.of('Dest')) ?? actionDestination(page.doc, link.get(PDFName.of('A'))))
    .map((destination) => readDestinationTarget(page.doc, destination)?.page);

test('a copied page brings nothing of the pages that it links to or shares fields and resources with', async () => {
  const doc = await copied([0]);
  // Looks at the saved bytes, since a leftover object shows up there even if no page draws it.
  expect(await marksIn(await savePdf(doc))).toEqual(['FORM-1', 'TEXT-1', 'WERT-1']);
  expect(linkTargets(doc.getPage(0))).toEqual([]);
  expect(annotations(doc.getPage(0))[0].get(PDFName.of('P'))).toBe(doc.getPage(0).ref);
});

test('links among the copied pages lead to the copies, named ones too', async () => {
  // Reversed order: the first link leads to source page 2, now 0, and the second to page 1, which
  // stays 1.
  expect(linkTargets((await copied([2, 1, 0])).getPage(2))).toEqual([0, 1]);
});

test('a form without resources of its own keeps what it takes from the page', async () => {
  const source = await linkedPages();
  const forms = resolveDict(source, source.getPage(0).node.Resources()!.get(PDFName.XObject))!;
  // `#33` is the escaped digit 3, so this draws `X3`. The name has to be decoded before it is
  // looked up in the page's resources.
  const borrowing = source.context.stream('/X#33 Do', { Subtype: 'Form', BBox: [0, 0, 9, 9] });
  forms.set(PDFName.of('X1'), source.context.register(borrowing));
  expect(await marksIn(await savePdf(await copied([0], source)))).toEqual(['FORM-3', 'TEXT-1', 'WERT-1']);
});

test('a layer that is switched off stays off, and comes only with its page', async () => {
  const doc = await copied([0]);
  const properties = resolveDict(doc, doc.catalog.get(PDFName.of('OCProperties')))!;
  const forms = resolveDict(doc, doc.getPage(0).node.Resources()!.get(PDFName.XObject))!;
  const layer = resolveDict(doc, forms.get(PDFName.of('X1')))!.get(PDFName.of('OC'));
  expect(resolveItems(doc, properties.get(PDFName.of('OCGs')))).toEqual([layer]);
  expect(resolveItems(doc, resolveDict(doc, properties.get(PDFName.of('D')))!.get(PDFName.of('OFF')))).toEqual([layer]);
  // Page 1 uses no layer, so not even an empty entry may appear.
  expect((await copied([1])).catalog.has(PDFName.of('OCProperties'))).toBe(false);
});

test('within one document each copy has widgets of its own and links to the pages that stay', async () => {
  const doc = await linkedPages();
  for (const page of await copyPages(doc, doc, [0, 0])) doc.addPage(page);
  // Three pages plus two copies: index 4 is the second copy, and its links still lead to the
  // originals.
  expect(linkTargets(doc.getPage(4))).toEqual([2, 1]);
  expect(new Set([0, 3, 4].map((index) => annotations(doc.getPage(index))[0])).size).toBe(3);
  // The document now has five pages, so index 5 is the first invalid one; the message counts from
  // 1.
  await expect(copyPages(doc, doc, [5])).rejects.toThrow('keine Seite 6');
});
