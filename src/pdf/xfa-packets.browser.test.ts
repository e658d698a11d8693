/*
 * Builds small dynamic XFA forms, types into them through pdf.js and checks what the saved file
 * holds. `xfaForm` stores the XML as one stream or as named packets, and `inputs` collects the
 * drawn controls, whose `dataId` is the key for the typed value. The saved bytes are then opened
 * twice, by pdf.js for the values and by the PDF library for the XML itself. The last test cuts a
 * text with `splitPackets` directly, without any PDF.
 */
import { PDFArray, PDFDict, PDFName, PDFString } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { decodeLatin1 } from '../crypto/bytes.ts';
import { decodeStreamBytes } from './content/page-content.ts';
import { createPdf, loadPdf, savePdf } from './document.ts';
import { encryptWithPassword } from './encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from './encryption/protection-record.ts';
import { openRenderDocument } from './render-document.ts';
import { splitPackets } from './xfa-packets.ts';

/**
 * The comment in the second field contains a closing tag, so a plain search for the first
 * `</template>` would cut the packet too early.
 */
const TEMPLATE = `<template xmlns="http://www.xfa.org/schema/xfa-template/3.3/"><subform name="antrag" layout="tb">
  <pageSet><pageArea><contentArea w="200mm" h="280mm"/><medium short="210mm" long="297mm"/></pageArea></pageSet>
  <subform name="person" w="200mm" layout="tb">
    <field name="ort" w="100mm" h="10mm"><ui><textEdit/></ui></field>
    <field name="name" w="100mm" h="10mm"><ui><textEdit/></ui><!-- </template> ist erst unten --></field>
  </subform>
</subform></template>`;
/**
 * The prefix `xfa` is declared only in `START`. Cut out alone, this packet is not readable unless
 * the declaration comes along.
 */
const DATA =
  '<xfa:datasets><xfa:data><antrag><person><ort>Köln</ort><name/></person></antrag></xfa:data></xfa:datasets>';
const START = '<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/" xmlns:xfa=\'http://www.xfa.org/schema/xfa-data/1.0/\'>';
const DECLARED = '<?xml version="1.0" encoding="UTF-8"?>\n';

async function xfaForm(xml: string | [name: string, xml: string][]): Promise<Uint8Array> {
  const pdf = await createPdf();
  pdf.addPage().drawText('Bitte warten');
  const { catalog, context } = pdf;
  const stream = (text: string) => context.register(context.flateStream(new TextEncoder().encode(text)));
  // `XFA` is either a single stream or a flat array in which each name is followed by its stream.
  const packets =
    typeof xml === 'string' ? stream(xml) : xml.flatMap(([name, text]) => [PDFString.of(name), stream(text)]);
  catalog.set(PDFName.of('AcroForm'), context.obj({ XFA: packets, Fields: [] }));
  catalog.set(PDFName.of('NeedsRendering'), context.obj(true));
  return savePdf(pdf);
}

interface Drawn {
  name: string;
  attributes?: Record<string, string>;
  value?: string;
  children?: (Drawn | null)[];
}

async function inputs(doc: PDFDocumentProxy): Promise<Drawn[]> {
  // Walks depth first, so the controls come in the order of the drawing: `ort` first, then `name`.
  const all = (node: Drawn | null): Drawn[] =>
    node ? [...(node.name === 'input' ? [node] : []), ...(node.children ?? []).flatMap(all)] : [];
  return all((await (await doc.getPage(1)).getXfa()) as Drawn);
}

const values = async (doc: PDFDocumentProxy) => (await inputs(doc)).map(({ attributes }) => attributes?.value ?? '');

const password = 'geheim';
const locked = async (bytes: Uint8Array) =>
  encryptWithPassword(bytes, { userPassword: password, ownerPassword: 'Chef', permissions: DEFAULT_PERMISSIONS });

// The last column is what `ort` shows at first: the town where the file brings data, nothing where
// it has only the template. In the encrypted case the data stands before the template.
test.each([
  ['one stream', () => xfaForm(`${DECLARED}${START}${TEMPLATE}\n${DATA}</xdp:xdp>`), 'Köln'],
  ['one stream without data', () => xfaForm(`<x:xdp xmlns:x="http://ns.adobe.com/xdp/">${TEMPLATE}</x:xdp>`), ''],
  ['one encrypted stream', async () => locked(await xfaForm(`${START}${DATA}${TEMPLATE}</xdp:xdp>`)), 'Köln'],
  [
    'packets without data',
    () =>
      xfaForm([
        ['preamble', START],
        ['template', TEMPLATE],
        ['end', '</xdp:xdp>'],
      ]),
    '',
  ],
  [
    'packets',
    () =>
      xfaForm([
        ['', START],
        ['template', TEMPLATE],
        ['datasets', DATA],
        ['', '</xdp:xdp>'],
      ]),
    'Köln',
  ],
])('what is typed into an XFA form can be saved: %s', async (_, make, town) => {
  const bytes = await make();
  const doc = await openRenderDocument(bytes, { password });
  expect(doc.isPureXfa).toBe(true);
  expect(await values(doc)).toEqual([town, '']);
  const [, name] = await inputs(doc);
  // `&` has to be escaped in XML, and `Ł` does not exist in Latin-1, so careless writing of either
  // would show.
  doc.annotationStorage.setValue(name.attributes!.dataId, { value: 'Jürgen & Łucja' });
  const saved = await doc.saveDocument();
  await doc.loadingTask.destroy();
  // What a signature covers stays as it is.
  expect(saved.subarray(0, bytes.length)).toEqual(bytes);

  const again = await openRenderDocument(saved, { password });
  expect(again.isPureXfa).toBe(true);
  expect(await values(again)).toEqual([town, 'Jürgen & Łucja']);
  await again.loadingTask.destroy();

  const pdf = await loadPdf(saved, password);
  // The lookup insists on an array, even where the form began as one stream. Saving must therefore
  // have split it into packets.
  const packets = pdf.catalog.lookup(PDFName.of('AcroForm'), PDFDict).lookup(PDFName.of('XFA'), PDFArray).asArray();
  // Odd places hold the streams, even ones the names. Read as Latin-1, the `Ł` survives only if
  // the XML spells it as a character reference.
  const xml = packets.map((packet, index) => (index % 2 ? decodeLatin1(decodeStreamBytes(pdf, packet)!) : ''));
  const whole = new DOMParser().parseFromString(xml.join(''), 'text/xml');
  // Sorted, because the order of the packets does not matter here. `datasets` must be there even
  // if the form came without data, or the typed name would have no place.
  expect([...whole.documentElement.children].map(({ localName }) => localName).sort()).toEqual([
    'datasets',
    'template',
  ]);
  expect(whole.querySelector('data name')?.textContent).toBe('Jürgen & Łucja');
});

test('packets are cut at the elements inside the root, each readable on its own', () => {
  // Each piece holds something that looks like a tag and is none: in a comment before the root, in
  // an attribute, in CDATA and in a processing instruction.
  const xml = `${DECLARED}<!-- <a> -->${START}\n<config a="/>">x<![CDATA[</config>]]></config> <?p <q>?>${DATA}<form/>\n</xdp:xdp>\n`;
  const packets = splitPackets(xml)!;
  expect(packets.map(({ name }) => name)).toEqual(['xdp:xdp', 'config', 'datasets', 'form', '/xdp:xdp']);
  // The first and last packets are the root's opening and closing tags, which are no XML documents
  // by themselves.
  for (const packet of packets.slice(1, -1)) {
    const { documentElement } = new DOMParser().parseFromString(packet.xml, 'text/xml');
    expect(documentElement.localName).toBe(packet.name);
  }
  const parse = (text: string) => new DOMParser().parseFromString(text, 'text/xml').documentElement;
  // Joined again, the packets must give the same text as the uncut XML, so that nothing between
  // the elements gets lost.
  expect(parse(packets.map((packet) => packet.xml).join('')).textContent).toBe(parse(xml).textContent);
  // No XML, a root without anything in it and an element left open all give null instead of a
  // partial result.
  for (const broken of ['', 'Text', '<xdp/>', '<xdp><template></xdp>']) expect(splitPackets(broken)).toBeNull();
});
