/*
 * Attaches, lists and detaches files, mostly checking after a save and reload, so that what counts
 * is the written document. Each file holds a single byte, by which two of equal name can be told
 * apart. A file is removed by its key in the name tree, which can differ from its name.
 */
import { type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, loadPdf, savePdf } from '../document.ts';
import { resolveItems } from '../object-readers.ts';
import { attachFile, detachFile, embeddedFileBytes, listEmbeddedFiles } from './embedded-files.ts';
import { mimeTypeFor } from './mime-types.ts';

const reopened = async (doc: PDFDocument) => loadPdf(await savePdf(doc));
/**
 * One row for each file, in the order of the tree: its name, then its bytes.
 */
const contents = (doc: PDFDocument) =>
  listEmbeddedFiles(doc).map((file) => [file.name, ...embeddedFileBytes(doc, file)!]);

test('brackets, umlauts and equal names survive; removing one leaves the other', async () => {
  let doc = await createPdf();
  for (const [index, name] of ['Daten.csv', 'Daten.csv', 'Bericht (Entwurf.txt', 'Maße.txt'].entries()) {
    attachFile(doc, name, Uint8Array.of(index));
  }
  doc = await reopened(doc);
  expect(contents(doc)).toEqual([
    ['Bericht (Entwurf.txt', 2],
    ['Daten.csv', 0],
    ['Daten.csv', 1],
    ['Maße.txt', 3],
  ]);
  // Sorted by key, index 1 is the file with byte 0, under `Daten.csv`; its twin has the key
  // `Daten.csv (2)`. So the last check finds no `Daten.csv` to remove, though a file of that name
  // is left.
  detachFile(doc, listEmbeddedFiles(doc)[1].id);
  doc = await reopened(doc);
  expect(contents(doc)).toEqual([
    ['Bericht (Entwurf.txt', 2],
    ['Daten.csv', 1],
    ['Maße.txt', 3],
  ]);
  expect(resolveItems(doc, doc.catalog.get(PDFName.of('AF')))).toHaveLength(3);
  expect(() => detachFile(doc, 'Daten.csv')).toThrow('nicht mehr im Dokument');
});

test('a tree with Kids and a file without Params can be added to and removed from', async () => {
  const doc = await createPdf();
  // A direct dictionary with F but no UF, so the name has to come from F.
  const spec = { F: PDFString.of('alt.txt'), EF: { F: doc.context.register(doc.context.stream(Uint8Array.of(7))) } };
  const Kids = [{ Names: [PDFString.of('0001'), spec] }];
  doc.catalog.set(PDFName.of('Names'), doc.context.obj({ EmbeddedFiles: { Kids } }));
  attachFile(doc, 'neu.txt', Uint8Array.of(8), { description: ' Zahlen ' });
  expect(contents(await reopened(doc))).toEqual([
    ['alt.txt', 7],
    ['neu.txt', 8],
  ]);
  // By the tree's key, since `alt.txt` is only the file's name.
  detachFile(doc, '0001');
  expect(listEmbeddedFiles(doc)).toMatchObject([{ id: 'neu.txt', description: 'Zahlen' }]);
});

test('a file that a page names as its own leaves the document all the same', async () => {
  const doc = await createPdf();
  const [gone, kept] = ['weg.csv', 'bleibt.csv'].map((name) => attachFile(doc, name, Uint8Array.of(1)));
  // Without clearing this list too, the page would still lead to the removed file's stream.
  doc.addPage().node.set(PDFName.of('AF'), doc.context.obj([gone, kept]));
  detachFile(doc, 'weg.csv');
  const objects = (await reopened(doc)).context.enumerateIndirectObjects().map(([, object]) => String(object));
  expect(objects.filter((object) => object.includes('/Type /EmbeddedFile'))).toHaveLength(1);
  expect(resolveItems(doc, doc.getPage(0).node.get(PDFName.of('AF')))).toEqual([kept]);
});

test.each([
  ['a.XML', 'application/xml'],
  ['a.tar.gz', 'application/octet-stream'],
  ['constructor', 'application/octet-stream'],
])('%s is %s', (name, type) => expect(mimeTypeFor(name)).toBe(type));
