import { type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { expectQpdfAccepts } from '../../../scripts/judges/pdf-judges.ts';
import { linkedPages, marksIn } from '../../pdf/copying/linked-pages-fixture.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { dictAt, dictsAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { readOutline, writeOutline } from '../../pdf/outline/outline.ts';
import { ONLY_FIELDS } from '../../pdf/xfa/hidden-pages.ts';
import { mergePdfs } from '../merge/merge-pdfs.ts';
import { bookmark, numberedPages, pageOrder, reopened } from '../pages-fixture.ts';
import { duplicatePages, extractPages, insertPagesFrom, pagesToNewPdf } from './insert-pages.ts';

const fieldNames = (doc: PDFDocument) =>
  doc
    .getForm()
    .getFields()
    .map((field) => field.getName());

test('extracted pages bring their fields, bookmarks and title, and nothing else', async () => {
  const source = await linkedPages();
  source.setTitle('Akte');
  const named = { ...bookmark('benannt', 0), target: { kind: 'keep', dest: PDFString.of('zwei') } } as const;
  writeOutline(source, [
    bookmark('eins', 0, [named]),
    bookmark('leer', undefined),
    bookmark('Ordner', undefined, [bookmark('drei', 2)]),
  ]);
  const bytes = await extractPages(await savePdf(source), [2, 1]);
  const doc = await loadPdf(bytes);
  expect(await marksIn(bytes)).toEqual(['FORM-2', 'FORM-3', 'TEXT-2', 'TEXT-3', 'WERT-2', 'WERT-3']);
  expect(readOutline(doc)).toEqual([
    { ...named, target: { kind: 'page', page: 1, top: 150 } },
    bookmark('Ordner', undefined, [bookmark('drei', 0)]),
  ]);
  expect(fieldNames(doc)).toEqual(['Person.Feld2', 'Person.Feld3']);
  expect(`${entryAt(dictAt(doc.catalog, 'AcroForm'), 'DA')}`).toBe('(/F1 9 Tf 0 g)');
  expect(doc.getTitle()).toBe('Akte');
  await expectQpdfAccepts(bytes);
});

test('copies follow the last chosen page, and their fields get free names', async () => {
  const numbered = await numberedPages(5);
  await duplicatePages(numbered, [3, 1]);
  expect(pageOrder(await reopened(numbered))).toEqual([0, 1, 2, 3, 3, 1, 4]);

  const form = await linkedPages();
  await duplicatePages(form, [0]);
  await duplicatePages(form, [0]);
  expect(fieldNames(await reopened(form)).slice(2)).toEqual(['Person.Feld3', 'Person_2.Feld1', 'Person_3.Feld1']);
});

test('a calculated field goes on calculating, unless the names in its script are no longer its own', async () => {
  const source = await linkedPages();
  const order = source.context.obj([source.getPage(1).node.Annots()!.get(0)]);
  dictAt(source.catalog, 'AcroForm')!.set(PDFName.of('CO'), order);
  const target = await numberedPages(1);
  await insertPagesFrom(target, source, [0, 1]);
  await insertPagesFrom(target, source, [0, 1]);
  expect(dictsAt(dictAt(target.catalog, 'AcroForm'), 'CO')).toEqual(dictsAt(target.getPage(2).node, 'Annots'));
});

test('the placeholder pages of a dynamic form are not copied', async () => {
  const doc = await numberedPages(1);
  doc.catalog.set(PDFName.of('NeedsRendering'), doc.context.obj(true));
  doc.catalog.set(PDFName.of('AcroForm'), doc.context.obj({ XFA: [] }));
  await expect(pagesToNewPdf(doc, [0])).rejects.toThrow(ONLY_FIELDS);
});

test('merged files each get a bookmark that holds their own', async () => {
  const first = await numberedPages(3);
  writeOutline(first, [bookmark('Schluss', 2)]);
  const files = [
    { bytes: await savePdf(first), name: 'a.b.pdf', pages: [1, 2] },
    { bytes: await savePdf(await numberedPages(1)) },
  ];
  const merged = await loadPdf(await mergePdfs(files, { bookmarkPerFile: true }));
  expect(pageOrder(merged)).toEqual([1, 2, 0]);
  expect(readOutline(merged)).toEqual([bookmark('a.b', 0, [bookmark('Schluss', 1)]), bookmark('Dokument', 2)]);
});
