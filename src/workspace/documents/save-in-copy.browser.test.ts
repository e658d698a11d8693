/*
 * Each case saves typed or drawn input into a file whose structure is unusual, then opens the
 * result afresh to see what arrived. The starting bytes are bent on purpose, by swapping the
 * form's XFA or by pointing the catalog at the wrong object. Input then goes into an open render
 * document, and `bytesWithInput` joins it with those bytes. Fields and annotations are read back
 * through the rendering engine, XFA through the object library.
 */
import { type PDFArray, type PDFDocument, PDFName, PDFStream, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { createPdf, loadPdf, modifyPdf } from '../../pdf/document.ts';
import { resolveDict, resolveObject } from '../../pdf/object-readers.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { draw, makeForm, textOf, typeInto } from './fixtures/form.ts';
import { bytesWithInput } from './pending-input.ts';

/**
 * Holds "Ada" as the field's value, so finding "Grace" in the saved packets shows that the data
 * was rewritten and not just carried over.
 */
const XFA = `<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/"><template xmlns="http://www.xfa.org/schema/xfa-template/3.0/"/><xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data><name>Ada</name></xfa:data></xfa:datasets></xdp:xdp>`;

const formOf = (doc: PDFDocument) => resolveDict(doc, doc.catalog.get(PDFName.of('AcroForm')))!;

/**
 * The cast to an array is part of the check: a form still saved with one single XFA stream has no
 * `asArray`, and the test fails here. Packet names between the streams are no streams and count as
 * empty text.
 */
function packetTexts(doc: PDFDocument): string {
  const packets = resolveObject(doc, formOf(doc).get(PDFName.of('XFA'))) as PDFArray;
  const streams = packets.asArray().map((part) => resolveObject(doc, part));
  const contents = streams.map((part) => (part instanceof PDFStream ? decodeStreamBytes(doc, part) : undefined));
  return contents.map((bytes) => decodeLatin1(bytes ?? new Uint8Array())).join('');
}

// The second form has an array with nothing but a packet name, so its saved packets need only
// contain an empty data element.
test.each([
  ['all of its XFA in one stream', '<name>Grace</name>', ({ context }: PDFDocument) => context.stream(XFA)],
  ['XFA that lacks its data', '<xfa:data/>', ({ context }: PDFDocument) => context.obj([PDFString.of('datasets')])],
])('what is typed into a form with %s is saved', async (_, data, xfaOf) => {
  const bytes = await modifyPdf(await makeForm(), (doc) => {
    formOf(doc).set(PDFName.of('XFA'), doc.context.register(xfaOf(doc)));
  });
  const proxy = await openRenderDocument(bytes);
  await typeInto(proxy, 'name', 'Grace');
  draw({ proxy }, 'line', 50);
  const saved = await bytesWithInput({ bytes, proxy });
  const reopened = await openRenderDocument(saved);
  expect(await textOf(reopened, 'name')).toBe('Grace');
  const comments = await (await reopened.getPage(1)).getAnnotations();
  expect(comments.map(({ subtype }) => subtype)).toContain('Ink');
  expect(packetTexts(await loadPdf(saved))).toContain(data);
  for (const { loadingTask } of [proxy, reopened]) await loadingTask.destroy();
});

test('a drawing is saved in a file that names its page where the list of pages belongs', async () => {
  const doc = await createPdf();
  const { ref } = doc.addPage([300, 400]);
  // Without object streams the catalog stays readable text, and Latin-1 maps each byte to one
  // character and back, so the replacement below can work on a string.
  const text = decodeLatin1(await doc.save({ useObjectStreams: false }));
  // The catalog now names the page itself instead of the page tree's root. Offsets in the file
  // stay right as long as both object numbers have equally many digits.
  const bytes = encodeLatin1(text.replace(/\/Pages \d+ 0 R/, `/Pages ${ref.objectNumber} 0 R`));
  const proxy = await openRenderDocument(bytes);
  draw({ proxy }, 'line', 50);
  const reopened = await openRenderDocument(await bytesWithInput({ bytes, proxy }));
  expect(await (await reopened.getPage(1)).getAnnotations()).toMatchObject([{ subtype: 'Ink' }]);
  for (const { loadingTask } of [proxy, reopened]) await loadingTask.destroy();
});
