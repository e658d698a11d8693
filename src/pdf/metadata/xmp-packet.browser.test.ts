/*
 * Checks that claiming PDF/UA and PDF/A rewrites a packet without losing foreign entries, and that
 * an absent or unusable packet is replaced. Each test builds a document, changes its packet
 * through the claim functions and parses the stored text again. Values are looked up by namespace,
 * so the prefixes in the source packet don't matter.
 */
import { expect, test } from 'vitest';
import { parseXml } from '../../formats/xml.ts';
import { readXmpText, replaceXmp } from '../catalog-metadata.ts';
import { createPdf } from '../document.ts';
import { claimPdfUa, setPdfAClaim } from './xmp-claims.ts';
import { readXmpPacket, writeXmpPacket } from './xmp-packet.ts';
import { XMP_NAMESPACES } from './xmp-tree.ts';

const INVOICE = 'urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#';
const { rdf, pdfaid, pdfaExtension, pdfaSchema, pdfuaid, dc } = XMP_NAMESPACES;

/** Own and foreign values in one description, descriptions inside descriptions, odd prefixes, a stray ampersand. */
const PACKET = `<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?><x:xmpmeta xmlns:x="adobe:ns:meta/">
<r:RDF xmlns:r="${rdf}"><!-- <r:Description> -->
 <r:Description r:about='uuid:1' xmlns:id='${pdfaid}' id:part='3' id:conformance='U' xmlns:fx="${INVOICE}" fx:Version="1.0">
  <fx:DocumentType>Soll & Haben &#x20AC;<![CDATA[<1>]]></fx:DocumentType>
  <Mark xmlns="urn:other">fremd</Mark>
 </r:Description>
 <r:Description xmlns:e="${pdfaExtension}" xmlns:s="${pdfaSchema}"><e:schemas><r:Bag><r:li>
  <r:Description s:namespaceURI="${INVOICE}"><s:prefix>fx</s:prefix></r:Description>
 </r:li></r:Bag></e:schemas></r:Description>
</r:RDF></x:xmpmeta><?xpacket end="w"?>`;

async function documentWith(packet?: string) {
  const doc = await createPdf();
  doc.setTitle('Müller & "Söhne"\u0001');
  if (packet) replaceXmp(doc, packet);
  // Finds elements only, so a former attribute such as `fx:Version` shows up because packets are
  // written with elements.
  const texts = (namespace: string, name: string) =>
    Array.from(parseXml(readXmpText(doc))!.getElementsByTagNameNS(namespace, name), (node) => node.textContent);
  return { doc, texts };
}

test('claims keep what is foreign and share the one list of schemas', async () => {
  const { doc, texts } = await documentWith(PACKET);
  claimPdfUa(doc);
  // The second call must add nothing: the mark is replaced, and its description is already
  // declared.
  claimPdfUa(doc);
  const packet = readXmpPacket(doc);
  setPdfAClaim(packet, 2);
  writeXmpPacket(doc, packet);

  // Attributes are read before children, hence the version first. The stray ampersand survives,
  // and CDATA stays undecoded.
  expect(texts(INVOICE, '*')).toEqual(['1.0', 'Soll & Haben €<1>']);
  expect(texts('urn:other', 'Mark')).toEqual(['fremd']);
  expect(texts(pdfaid, '*')).toEqual(['2', 'B']);
  expect(texts(pdfuaid, 'part')).toEqual(['1']);
  expect(texts(pdfaExtension, 'schemas')).toHaveLength(1);
  expect(texts(pdfaSchema, 'prefix')).toEqual(['fx', 'pdfuaid']);
  expect(readXmpText(doc)).toContain('<pdfaid:part>2</pdfaid:part>');
});

// The last packet nests 50,000 unclosed elements; the parser's depth limit keeps recursive walks
// from overflowing.
test.each([undefined, 'no XML at all <<', `<a:b xmlns:a="urn:a">${'<a:b>'.repeat(50_000)}`])(
  'a document without a usable packet gets one with its title (%#)',
  async (packet) => {
    const { doc, texts } = await documentWith(packet);
    claimPdfUa(doc);
    expect(texts(dc, 'title')).toEqual(['Müller & "Söhne"']);
    // Without `pdfaid:part` the PDF/UA mark gets no description, so no schema list is written.
    expect(texts(pdfaExtension, 'schemas')).toEqual([]);
  },
);
