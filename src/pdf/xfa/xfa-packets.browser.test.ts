/*
 * Follows typed values through saving: a fixture form is opened in the engine, values go into its
 * annotation storage, and the saved bytes are opened again or their XML is read directly. Both
 * views matter, since the engine may show a number differently from how the file holds it. Storage
 * keys come from the document that is open at the time, so the tests find inputs by their position
 * in the form. The last test needs no PDF and checks how the XML is cut into packets.
 */
import { PDFArray, PDFDict, PDFName } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { loadPdf } from '../document.ts';
import { encryptWithPassword } from '../encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../encryption/protection-record.ts';
import { openRenderDocument } from '../render-document.ts';
import { makeXfaForm, XFA_DATA, XFA_END, XFA_START, XFA_TEMPLATE, xfaField, xfaGroup, xfaWith } from './xfa-fixture.ts';
import { xfaInputs } from './xfa-inputs.ts';
import { splitPackets } from './xfa-packets.ts';

const DECLARED = '<?xml version="1.0" encoding="UTF-8"?>\n';

/**
 * The list follows the order of the inputs in the form: `ort` is at 0, `name` at 1, and what
 * `xfaWith` adds starts at 2.
 */
const values = (doc: PDFDocumentProxy) => xfaInputs(doc).map(({ attributes }) => attributes?.value ?? '');

const password = 'geheim';
const locked = async (bytes: Uint8Array) =>
  encryptWithPassword(bytes, { userPassword: password, ownerPassword: 'Chef', permissions: DEFAULT_PERMISSIONS });

/** All packets of the form. */
async function savedXml(saved: Uint8Array): Promise<string> {
  const pdf = await loadPdf(saved, password);
  // The typed lookup throws unless `XFA` is an array, so a form that came in as one stream must
  // have been saved as packets.
  const packets = pdf.catalog.lookup(PDFName.of('AcroForm'), PDFDict).lookup(PDFName.of('XFA'), PDFArray).asArray();
  // Names stand at even places and streams at odd ones; joining only the streams gives the whole
  // XML.
  return packets.map((packet, index) => (index % 2 ? decodeLatin1(decodeStreamBytes(pdf, packet)!) : '')).join('');
}

type Packets = [name: string, xml: string][];
/**
 * The postamble closes the root that the preamble opens, so a data packet has to go in at index 2,
 * between template and postamble.
 */
const withoutData: Packets = [
  ['preamble', XFA_START],
  ['template', XFA_TEMPLATE],
  ['postamble', XFA_END],
];

test('amounts typed as people here write them reach the data of an XFA form as numbers, and come back whole', async () => {
  const amount = (name: string) => xfaField(name, '<value><decimal/></value>', '<numericEdit/>');
  const form = xfaWith(['a', 'b', 'c', 'd', 'e'].map(amount).join(''), '<a>7,25</a><b/><c/><d/><e/>');
  const doc = await openRenderDocument(await makeXfaForm(form));
  expect(values(doc)[2]).toBe('7.25');
  const typed = ['1.234,56', '0,10 €', '12.50', '00123'];
  // The raw text goes into the storage without passing through `dataValue`, so saving itself has
  // to turn "1.234,56" into 1234.56. The offset of 3 skips `ort`, `name` and the untouched `a`.
  for (const [index, value] of typed.entries())
    doc.annotationStorage.setValue(xfaInputs(doc)[index + 3].attributes!.dataId!, { value });
  const saved = await doc.saveDocument();
  await doc.loadingTask.destroy();

  const again = await openRenderDocument(saved);
  expect(values(again).slice(2)).toEqual(['7.25', '1234.56', '0.1', '12.5', '00123']);
  await again.loadingTask.destroy();
  // The file keeps the digits as typed, 0.10 and 12.50, although the reopened form shows 0.1 and
  // 12.5.
  expect(await savedXml(saved)).toContain('<b>1234.56</b><c>0.10</c><d>12.50</d><e>00123</e>');
});

test('a form with formatted entries can be saved, and an emptied one stays empty', async () => {
  const formatted = ['a', 'b'].map(
    (name) => `<${name}><body xmlns="http://www.w3.org/1999/xhtml"><p>Ein <b>Wort</b></p></body></${name}>`,
  );
  const doc = await openRenderDocument(
    await makeXfaForm(xfaWith(['a', 'b'].map((name) => xfaField(name)).join(''), formatted.join(''))),
  );
  // The third value empties `a`, while `b` is left alone.
  for (const [index, value] of ['Bonn', 'Eva', ''].entries())
    doc.annotationStorage.setValue(xfaInputs(doc)[index].attributes!.dataId!, { value });
  const saved = await savedXml(await doc.saveDocument());
  await doc.loadingTask.destroy();
  expect(saved).toMatch(/<ort>Bonn<\/ort><name>Eva<\/name><a\/>/);
  // One "Wort" remains, the one in `b`: emptying `a` removes its formatted body and saving leaves
  // the other as it was.
  expect(saved.match(/Wort/g)).toHaveLength(1);
});

test('groups that the data of an XFA form lack are added around what is typed into their fields', async () => {
  // The inner `name` shares its name with the field in `person`, so a value can only be placed
  // rightly by its group as well.
  const child = `<subform name="kind" layout="tb">${xfaField('name')}${xfaField('alter')}</subform>`;
  const doc = await openRenderDocument(await makeXfaForm(xfaWith(child + child + xfaField('datum'))));
  const typed = ['Köln', 'Eva', 'Jan', '7', 'Ida', '9', 'heute'];
  for (const [index, value] of typed.entries())
    doc.annotationStorage.setValue(xfaInputs(doc)[index].attributes!.dataId!, { value });
  const saved = await doc.saveDocument();
  await doc.loadingTask.destroy();
  // Each repeated group keeps its own pair of values, Jan with 7 and Ida with 9, and `datum`
  // follows them as in the template.
  expect(await savedXml(saved)).toContain(
    '<kind><name>Jan</name><alter>7</alter></kind><kind><name>Ida</name><alter>9</alter></kind><datum>heute</datum>',
  );
  const again = await openRenderDocument(saved);
  expect(values(again)).toEqual(typed);
  await again.loadingTask.destroy();
});

// The rows hold functions, so a file is only built when its own test runs. The last column is the
// town expected before typing, empty where the file has no data.
test.each([
  ['one stream', () => makeXfaForm(`${DECLARED}${XFA_START}${XFA_TEMPLATE}\n${XFA_DATA}${XFA_END}`), 'Köln'],
  ['one without data', () => makeXfaForm(`<x:xdp xmlns:x="http://ns.adobe.com/xdp/">${XFA_TEMPLATE}</x:xdp>`), ''],
  ['an encrypted one', async () => locked(await makeXfaForm()), 'Köln'],
  ['packets', () => makeXfaForm(withoutData.toSpliced(2, 0, ['datasets', XFA_DATA])), 'Köln'],
  ['packets without data', () => makeXfaForm(withoutData), ''],
])('what is typed into an XFA form can be saved: %s', async (_, make, town) => {
  const bytes = await make();
  const doc = await openRenderDocument(bytes, { password });
  expect(doc.isPureXfa).toBe(true);
  expect(values(doc)).toEqual([town, '']);
  // The ampersand has to be escaped in the XML, and Ł lies outside Latin-1.
  doc.annotationStorage.setValue(xfaInputs(doc)[1].attributes!.dataId!, { value: 'Jürgen & Łucja' });
  const saved = await doc.saveDocument();
  await doc.loadingTask.destroy();
  // What a signature covers stays as it is.
  expect(saved.subarray(0, bytes.length)).toEqual(bytes);

  const again = await openRenderDocument(saved, { password });
  expect(again.isPureXfa).toBe(true);
  expect(values(again)).toEqual([town, 'Jürgen & Łucja']);
  await again.loadingTask.destroy();

  const whole = new DOMParser().parseFromString(await savedXml(saved), 'text/xml');
  // Sorting leaves the order of the packets open, but a second `datasets` beside the first would
  // still fail.
  expect([...whole.documentElement.children].map(({ localName }) => localName).sort()).toEqual([
    'datasets',
    'template',
  ]);
  expect(whole.querySelector('data name')?.textContent).toBe('Jürgen & Łucja');
});

test.each([
  ['only some fields', XFA_DATA],
  ['an empty root', '<xfa:datasets><xfa:data><antrag/></xfa:data></xfa:datasets>'],
  ['nothing', ''],
])('entries and preset values are saved when the data of the file hold %s', async (_, data) => {
  const preset = (value: string) => `<value>${value}</value>`;
  // With `ort` and `name` in front, the inputs are: 2 and 3 the two `alter` rows, 4 `iban`, 5
  // `land`, 6 `anzahl`, 7 and 8 the options. The replacement puts the preset into the last option,
  // "Frau", just before its closing tag.
  const fields = [
    `<subform name="kind" layout="tb">${xfaField('alter')}</subform>`.repeat(2),
    xfaField('iban', '<bind match="dataRef" ref="$.konto.iban"/>'),
    xfaField('land', preset('<text>DE</text>')),
    xfaField('anzahl', preset('<integer>0</integer>')),
    xfaGroup('anrede', ['Herr', 'Frau']).replace('</field></exclGroup>', `${preset('<text>Frau</text>')}$&`),
  ];
  const doc = await openRenderDocument(await makeXfaForm(xfaWith(fields.join('')).replace(XFA_DATA, data)));
  const [, , , second, iban] = xfaInputs(doc).map(({ attributes }) => attributes!.dataId!);
  doc.annotationStorage.setValue(second, { value: '7' });
  doc.annotationStorage.setValue(iban, { value: 'DE02' });
  const again = await openRenderDocument(await doc.saveDocument());
  // The 7 must stay in the second row though the first is empty. The comparison starts at 2
  // because `ort` depends on the data: "Köln" in the first case, empty in the others.
  expect(values(again).slice(2, 7)).toEqual(['', '7', 'DE02', 'DE', '0']);
  const ticks = xfaInputs(again).map(({ attributes }) => Boolean(attributes!.checked));
  expect(ticks.slice(7)).toEqual([false, true]);
  for (const one of [doc, again]) await one.loadingTask.destroy();
});

test('packets are cut at the elements inside the root, each readable on its own', () => {
  // Each piece would mislead a simple search for tags: "/>" inside an attribute, a closing tag
  // inside CDATA and "<q>" inside a processing instruction.
  const config = '<config a="/>">x<![CDATA[</config>]]></config> <?p <q>?>';
  const xml = `${DECLARED}<!-- <a> -->${XFA_START}\n${config}${XFA_DATA}<form/>\n${XFA_END}\n`;
  const packets = splitPackets(xml)!;
  expect(packets.map(({ name }) => name)).toEqual(['xdp:xdp', 'config', 'datasets', 'form', '/xdp:xdp']);
  const parse = (text: string) => new DOMParser().parseFromString(text, 'text/xml').documentElement;
  // The first and last packets are the root's bare tags and cannot be parsed alone. `datasets`
  // uses a prefix declared on the root, so its packet has to bring that declaration along.
  for (const packet of packets.slice(1, -1)) expect(parse(packet.xml).localName).toBe(packet.name);
  expect(parse(packets.map((packet) => packet.xml).join('')).textContent).toBe(parse(xml).textContent);
  // No root at all, a root that closes itself and tags that don't match give null instead of
  // packets.
  for (const broken of ['', 'Text', '<xdp/>', '<xdp><template></xdp>']) expect(splitPackets(broken)).toBeNull();
});
