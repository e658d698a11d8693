/*
 * Removes attachments from an opened document and reads its current bytes back after each step.
 * The first test watches whether the metadata still names the invoice's file, the second bends the
 * file's name list by hand to get a doubled key and a file missing from it. Both use a local
 * `state` that fetches the document anew, since an edit gives it other bytes.
 */
import { PDFArray, PDFDict, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { attachFile, embeddedFileBytes, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { readXmpText, replaceXmp } from '../../pdf/catalog-metadata.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { removeAttachment } from './attachment-commands.ts';
import { attachmentBytes, listAttachments } from './list-attachments.ts';

/**
 * Metadata that names the invoice's file, which the first test looks for as plain text.
 */
const INVOICE = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description xmlns:fx="urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#" fx:DocumentFileName="factur-x.xml"/>
</rdf:RDF></x:xmpmeta>`;

test('a document that loses its invoice data no longer says that it has some', async () => {
  const pdf = await createPdf();
  pdf.addPage();
  for (const name of ['factur-x.xml', 'Aufmaß.csv']) attachFile(pdf, name, new Uint8Array(9));
  replaceXmp(pdf, INVOICE);
  const id = (await openDocumentBytes('Rechnung.pdf', await savePdf(pdf)))!;
  const state = async () => {
    const doc = await pdfDocumentCache(getDocument(id)!.bytes);
    return [listEmbeddedFiles(doc).map(({ name }) => name), readXmpText(doc).includes('factur-x.xml')];
  };
  // Losing a file that is no invoice must leave the metadata alone.
  await removeAttachment(id, 'Aufmaß.csv');
  expect(await state()).toEqual([['factur-x.xml'], true]);
  await removeAttachment(id, 'factur-x.xml');
  expect(await state()).toEqual([[], false]);
});

test('files under one key and files that only the catalog names are shown, told apart and removed', async () => {
  const pdf = await createPdf();
  pdf.addPage();
  // Each file holds its own index as its single byte, so two of the same name can be told apart.
  for (const [index, name] of ['Aufmaß.csv', 'Beleg.csv', 'Beleg.csv', 'factur-x.xml'].entries())
    attachFile(pdf, name, Uint8Array.of(index));
  const tree = pdf.catalog.lookup(PDFName.of('Names'), PDFDict).lookup(PDFName.of('EmbeddedFiles'), PDFDict);
  const names = tree.lookup(PDFName.of('Names'), PDFArray);
  // The list alternates keys and values, so the key of file n is at 2n.
  const keyOf = (file: number) => names.get(2 * file);
  // Sorted: Beleg.csv, Beleg.csv (2), factur-x.xml, Aufmaß.csv
  names.set(2, keyOf(0));
  // The value moves up to 4 once the key is gone, so the second call removes it and the pair is
  // out.
  names.remove(4);
  names.remove(4);
  const id = (await openDocumentBytes('Rechnung.pdf', await savePdf(pdf)))!;
  const state = async () => {
    const { bytes, proxy } = getDocument(id)!;
    const doc = await pdfDocumentCache(bytes);
    const listed = listEmbeddedFiles(doc).map((file) => [file.id, file.name, ...embeddedFileBytes(doc, file)!]);
    const shown = (await listAttachments(proxy)).map(async ({ id: key, filename }) => [
      key,
      filename,
      ...(await attachmentBytes(proxy, key)),
    ]);
    // The panel takes ids from the engine's list and removal looks them up in the other, so both
    // must agree on ids, names, content and order.
    expect(await Promise.all(shown)).toEqual(listed);
    // Sorts by the content byte, which is the order of attaching.
    return listed.sort(([, , a], [, , b]) => Number(a) - Number(b));
  };
  expect(await state()).toEqual([
    ['Aufmaß.csv', 'Aufmaß.csv', 0],
    ['Beleg.csv', 'Beleg.csv', 1],
    ['Beleg.csv (2)', 'Beleg.csv', 2],
    ['factur-x.xml', 'factur-x.xml', 3],
  ]);
  await removeAttachment(id, 'Beleg.csv');
  expect((await state()).map(([, , content]) => content)).toEqual([0, 2, 3]);
  await removeAttachment(id, 'factur-x.xml');
  expect((await state()).map(([, , content]) => content)).toEqual([0, 2]);
});
