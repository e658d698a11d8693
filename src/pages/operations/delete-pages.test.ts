/*
 * Deletes and replaces pages in small documents and searches the saved result for anything left of
 * them. The fixtures put marks such as `TEXT-2` into each place that can hold on to a page, so a
 * forgotten reference shows up as a mark that should be gone. Most changes go through
 * `changeSoundly`, which takes the bytes and the change and gives back the new bytes and document;
 * the others call the operation directly on a document in memory.
 */
import { type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { linkedPages, marksIn } from '../../pdf/copying/linked-pages-fixture.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { dictsAt } from '../../pdf/objects/dict-entries.ts';
import { readOutline, writeOutline } from '../../pdf/outline/outline.ts';
import { bookmark, numberedPages, pageOrder, reopened } from '../pages-fixture.ts';
import { deletePages, replacePage } from './delete-pages.ts';

/**
 * What may remain once the second page has gone, whether it was deleted or replaced.
 */
const WITHOUT_PAGE_2 = ['FORM-1', 'FORM-3', 'TEXT-1', 'TEXT-3', 'WERT-1', 'WERT-3'];
const fieldNames = (doc: PDFDocument) =>
  doc
    .getForm()
    .getFields()
    .map((field) => field.getName());

/** Each page has a bookmark, and tags that repeat its text and refer to its widget. */
async function original() {
  const doc = await linkedPages();
  writeOutline(doc, [bookmark('zwei', 1, [bookmark('drei', 2)])]);
  const K = doc.getPages().map(({ ref, node }, index) => {
    // Each tag holds piece 0 of its page and the page's first annotation, so it hangs on the page
    // in two ways.
    const K = [0, { Type: 'OBJR', Obj: node.Annots()!.get(0) }];
    return doc.context.register(doc.context.obj({ S: 'P', Pg: ref, ActualText: PDFString.of(`TEXT-${index + 1}`), K }));
  });
  const ParentTree = { Nums: [0, K] };
  doc.catalog.set(PDFName.of('StructTreeRoot'), doc.context.obj({ K: { S: 'Document', K }, ParentTree }));
  return savePdf(doc);
}

test('nothing of a deleted page stays: no content, value, tag, bookmark or link to it', async () => {
  // Set from within the callback, because the result of `changeSoundly` is used only for the bytes
  // and the document.
  let lost: unknown;
  const remove = (doc: PDFDocument) => {
    lost = deletePages(doc, [1]);
  };
  const { bytes, doc } = await changeSoundly(await original(), remove, { pages: 'all' });
  expect(await marksIn(bytes)).toEqual(WITHOUT_PAGE_2);
  expect(fieldNames(doc)).toEqual(['Person.Feld1', 'Person.Feld3']);
  // The bookmark `drei` stood below the deleted `zwei`. It moves up to the top level, and its page
  // index falls from 2 to 1.
  expect(readOutline(doc)).toEqual([bookmark('drei', 1)]);
  expect(dictsAt(doc.getPage(0).node, 'Annots')).toHaveLength(2);
  expect(lost).toEqual({ links: 1, bookmarks: 1 });
});

test('names of what only a deleted page had leave with it: destinations, articles and layers', async () => {
  const doc = await linkedPages();
  const { catalog, context } = doc;
  const [first, second] = doc.getPages();
  const add = (entries: object) => context.register(context.obj({ ...entries }));
  const text = (name: string, page: number) => PDFString.of(`${name}-${page}`);
  const layers = [1, 2].map((page) => add({ Type: 'OCG', Name: text('EBENE', page) }));
  // The group's label belongs to no layer object, so `GRUPPE-2` goes only if the order list is
  // cleared of groups left empty.
  const Order = [layers[0], [PDFString.of('GRUPPE-2'), layers[1]]];
  catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: layers, D: { Order, ON: layers } }));
  const threads = [first, second].map((page, index) => {
    // The annotation is what uses the layer, so layer 2 loses its use along with the second page.
    const note = add({ Subtype: 'Square', Rect: [0, 0, 9, 9], OC: layers[index] });
    page.node.addAnnot(note);
    return add({ F: add({ P: page.ref }), I: { Title: text('ARTIKEL', index + 1) } });
  });
  catalog.set(PDFName.of('Threads'), context.obj(threads));
  // Destinations can be named in two places, this dictionary and the name tree below, and a name
  // may lead to a bare array or to a dictionary with `D`. Both places and both forms are covered.
  catalog.set(PDFName.of('Dests'), context.obj({ 'ALT-1': [first.ref, 'Fit'], 'ALT-2': [second.ref, 'Fit'] }));
  const Names = [text('ZIEL', 1), [first.ref, 'Fit'], text('ZIEL', 2), { D: [second.ref, 'Fit'] }];
  catalog.set(PDFName.of('Names'), context.obj({ Dests: { Names } }));
  const { doc: changed } = await changeSoundly(await savePdf(doc), (doc) => deletePages(doc, [1]), { pages: 'all' });
  // Goes through all indirect objects rather than from the catalog down, so that an object nothing
  // refers to any more is found too.
  const everything = changed.context.enumerateIndirectObjects().join();
  const names = everything.match(/(ALT|ARTIKEL|EBENE|GRUPPE|ZIEL)-\d/g);
  expect([...new Set(names)].sort()).toEqual(['ALT-1', 'ARTIKEL-1', 'EBENE-1', 'ZIEL-1']);
});

test('nothing of a replaced page stays, and its bookmark leads to the new one', async () => {
  const other = await savePdf(await numberedPages(8));
  const { bytes, doc } = await changeSoundly(await original(), (doc) => replacePage(doc, 1, other, 7), {
    pages: 'all',
  });
  expect(await marksIn(bytes)).toEqual(WITHOUT_PAGE_2);
  // The outer pages both read 0 in this fixture, so the 7 in the middle is what proves the
  // exchange.
  expect(pageOrder(doc)).toEqual([0, 7, 0]);
  // Bookmarks need no change, because the new page takes over the reference of the old one.
  expect(readOutline(doc)).toEqual([bookmark('zwei', 1, [bookmark('drei', 2)])]);
});

test('a form page in place of another shows its values, and shares none with fields of the same name', async () => {
  const form = async (value: string) => {
    const doc = await numberedPages(2);
    const field = doc.getForm().createTextField('Name');
    field.addToPage(doc.getPage(0));
    field.setText(value);
    return savePdf(doc);
  };
  const doc = await loadPdf(await form('Altmann'));
  // Without a source index the first page of the other file is taken, which is the one with the
  // field.
  expect(await replacePage(doc, 1, await form('Neubauer'))).toEqual({ pagesInFile: 2, hadFields: true, lostLinks: 0 });
  // The incoming field is flattened before copying: one `Name` remains in the form, and the new
  // page has no annotations.
  expect([fieldNames(doc), dictsAt(doc.getPage(1).node, 'Annots').length]).toEqual([['Name'], 0]);
  // The flattened value must still be drawn, and after that of the first page. `[\s\S]*` also
  // spans line breaks.
  expect(await popplerText(await savePdf(doc))).toMatch(/Altmann[\s\S]*Neubauer/);
});

test('replacing a page leaves its neighbours', async () => {
  const doc = await numberedPages(3);
  await replacePage(doc, 1, await savePdf(await numberedPages(8)), 7);
  expect(pageOrder(await reopened(doc))).toEqual([0, 7, 2]);
});

test('a group of buttons keeps those of the other pages, with their export values', async () => {
  const doc = await numberedPages(2);
  // One field with a button on each page, so deleting a page may take away a button but not the
  // field.
  const group = doc.getForm().createRadioGroup('Wahl');
  group.addOptionToPage('ja', doc.getPage(0));
  group.addOptionToPage('nein', doc.getPage(1));
  const changed = await changeSoundly(await savePdf(doc), (doc) => deletePages(doc, [0]), { pages: 'all' });
  expect(changed.doc.getForm().getRadioGroup('Wahl').getOptions()).toEqual(['nein']);
});

test('one page must stay', async () => {
  const doc = await numberedPages(3);
  // The count is checked before anything is changed, so the same document can serve for the next
  // deletion.
  expect(() => deletePages(doc, [0, 1, 2])).toThrow('Ein Dokument braucht mindestens eine Seite.');
  // Both indices count from the document as it was, so removing page 0 must not shift the 2.
  deletePages(doc, [0, 2]);
  expect(pageOrder(doc)).toEqual([1]);
});
