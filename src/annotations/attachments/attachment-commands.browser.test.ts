import { expect, test } from 'vitest';
import { attachFile, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { readXmpText, replaceXmp } from '../../pdf/catalog-metadata.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { removeAttachment } from './attachment-commands.ts';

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
  await removeAttachment(id, 'Aufmaß.csv');
  expect(await state()).toEqual([['factur-x.xml'], true]);
  await removeAttachment(id, 'factur-x.xml');
  expect(await state()).toEqual([[], false]);
});
