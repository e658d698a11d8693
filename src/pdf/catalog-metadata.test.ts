/*
 * Checks that changed entries of a document reach its XMP packet where the packet has them
 * already. Each case stores a packet, hands over a description and compares the whole text, so the
 * markup around a change must come back as it was.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { describeInXmp, readXmpText } from './catalog-metadata.ts';
import { createPdf } from './document.ts';

const item = (text: string) => `<rdf:li>${text}</rdf:li>`;
const AUTHORS = `<dc:creator><rdf:Seq>${item('Anna')}${item('Bert')}</rdf:Seq></dc:creator>`;

async function documentWith(packet: string) {
  const doc = await createPdf();
  doc.setTitle('Alt');
  doc.setAuthor('Anna, Bert');
  const stream = doc.context.stream(new TextEncoder().encode(packet), { Type: 'Metadata', Subtype: 'XML' });
  doc.catalog.set(PDFName.of('Metadata'), doc.context.register(stream));
  return doc;
}

/**
 * Title and author as `documentWith` sets them, so a case changes only what it overrides. The
 * unchanged author is one text here but two items in the packet, which must stay two.
 */
const OLD = { title: 'Alt', author: 'Anna, Bert', subject: '', keywords: [] };

test.each([
  [
    'a new title, with the authors as they are',
    `<dc:title><rdf:Alt>${item('Alt')}</rdf:Alt></dc:title>${AUTHORS}<x/>`,
    { ...OLD, title: 'Grüße & <Co>' },
    `<dc:title><rdf:Alt><rdf:li xml:lang="x-default">Grüße &amp; &lt;Co&gt;</rdf:li></rdf:Alt></dc:title>${AUTHORS}<x/>`,
  ],
  ['an author taken out', `<a/>${AUTHORS}<b/>`, { ...OLD, author: '' }, '<a/><b/>'],
  ['keywords in an attribute', `<r pdf:Keywords='x'/>`, { ...OLD, keywords: ['a', 'b'] }, '<r pdf:Keywords="a, b"/>'],
  ['nothing that the packet leaves out', '<a/>', { ...OLD, title: 'Neu' }, '<a/>'],
])('the packet takes over %s', async (_, packet, description, result) => {
  const doc = await documentWith(packet);
  describeInXmp(doc, description);
  expect(readXmpText(doc)).toBe(result);
});
