import { type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerPicture, unpackedObjects } from '../../../../scripts/judges/pdf-judges.ts';
import { addOwnText } from '../../../editing/own-text/own-text.ts';
import { encodeLatin1 } from '../../../formats/bytes.ts';
import { writePageContent } from '../../../pdf/content/page-content.ts';
import { createPdf, loadPdf, savePdf } from '../../../pdf/document.ts';
import { dictAt, dictsAt, nameAt, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { writeOutline } from '../../../pdf/outline/outline.ts';
import { CROPPED_TEXT_WARNING, croppedWarning } from '../../../protection/sanitising/cropped-text.ts';
import { bookmark, numberedPages } from '../../pages-fixture.ts';
import { cutOutside } from './cut-outside.ts';

/** At ten points, "Offen" ends before the middle of the page and "Geheim" begins behind it. */
const line = (font = 'Text') => `BT /${font} 10 Tf 240 300 Td [(Offen) -5000 (Geheim)] TJ ET`;

function drawnFont({ context }: PDFDocument) {
  const letters = [...new Set('OffenGeheim')];
  const glyph = context.register(context.stream('5 0 d0 0 0 4 7 re f'));
  return context.obj({
    Type: 'Font',
    Subtype: 'Type3',
    FontBBox: [0, 0, 0, 0],
    FontMatrix: [0.1, 0, 0, 0.1, 0, 0],
    FirstChar: 0,
    LastChar: 127,
    Widths: Array.from({ length: 128 }, () => 5),
    CharProcs: Object.fromEntries(letters.map((letter) => [letter, glyph])),
    Encoding: { Differences: letters.flatMap((letter) => [letter.charCodeAt(0), pdfName(letter)]) },
  });
}

/** `draw` gives the page's content, unless it draws by itself. */
async function croppedPage(draw: (doc: PDFDocument) => unknown): Promise<PDFDocument> {
  const doc = await createPdf();
  const page = doc.addPage([600, 400]);
  const Text = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding' };
  page.node.set(pdfName('Resources'), doc.context.obj({ Font: { Text, Drawn: drawnFont(doc) }, XObject: {} }));
  const content = await draw(doc);
  if (typeof content === 'string') writePageContent(doc, page, encodeLatin1(content));
  page.setCropBox(0, 0, 300, 400);
  return loadPdf(await savePdf(doc));
}

function drawForms(doc: PDFDocument): string {
  const { context } = doc;
  const resources = doc.getPage(0).node.Resources();
  const form = (content: string, entries: object) =>
    context.register(context.stream(content, { Subtype: 'Form', BBox: [0, 0, 900, 900], ...entries }));
  const Inner = form(line(), { Matrix: [1, 0, 0, 1, 0, -50], Resources: { Font: dictAt(resources, 'Font') } });
  const Outer = form('1 0 0 1 0 50 cm /Inner Do', { Resources: { XObject: { Inner } } });
  dictAt(resources, 'XObject')?.set(pdfName('Outer'), Outer);
  return '/Outer Do';
}

/** Hexadecimal strings as plain ones. */
async function fileText(doc: PDFDocument): Promise<string> {
  const objects = await unpackedObjects(await savePdf(doc));
  const plain = (_: string, digits: string) =>
    (digits.match(/../g) ?? []).map((two) => String.fromCharCode(Number(`0x${two}`))).join('');
  return objects.replaceAll(/<([\dA-F]+)>/gi, plain).replaceAll('\0', '');
}

test.each<[string, (doc: PDFDocument) => unknown]>([
  ['a line', () => line()],
  ['letters that the file draws', () => line('Drawn')],
  ['a form in a form', drawForms],
  ['marked content', () => `/Span <</ActualText (Offen Geheim)>> BDC ${line()} EMC`],
  [
    'an added text',
    (doc) => {
      const style = { font: { family: 'mono', bold: false, italic: false }, size: 10, color: [0, 0, 0] } as const;
      return addOwnText(doc, 0, [240, 300], 'Offen       Geheim', { ...style, color: [0, 0, 0] }).then(() => {});
    },
  ],
])('of %s, what was cropped away leaves the file', async (_, draw) => {
  const doc = await croppedPage(draw);
  expect(await fileText(doc)).toContain('Geheim');
  await cutOutside(doc, doc.getPages());
  expect(await fileText(doc)).not.toContain('Geheim');
  expect(await fileText(doc)).toContain('Offen');
});

test('the lines just below and above the crop leave the file, and are warned of until then', async () => {
  const shown = [92, 150, 204].map((y) => `1 0 0 1 10 ${y} Tm (${y === 150 ? 'Offen' : 'Geheim'}) Tj`);
  const doc = await croppedPage(() => `BT /Text 10 Tf ${shown.join(' ')} ET`);
  const page = doc.getPage(0);
  page.setCropBox(0, 100, 600, 100);
  expect(await croppedWarning([page])).toBe(CROPPED_TEXT_WARNING);
  await cutOutside(doc, [page]);
  expect((await fileText(doc)).match(/Offen|Geheim/g)).toEqual(['Offen']);
});

test('tags, links and filled fields beyond the crop go, comments and empty fields stay', async () => {
  const doc = await croppedPage((made) => {
    const { catalog, context } = made;
    const { node, ref } = made.getPage(0);
    const annot = (Subtype: string, x: number, entries: object) =>
      context.register(context.obj({ Type: 'Annot', Subtype, Rect: [x, 50, x + 40, 70], ...entries }));
    const field = (T: string, x: number, V?: string) =>
      annot('Widget', x, { FT: 'Tx', T: PDFString.of(T), ...(V && { V: PDFString.of(V) }) });
    const fields = [field('Name', 100, 'Offen'), field('Konto', 400, 'Geheim'), field('Datum', 450)];
    const link = annot('Link', 400, { A: { S: 'URI', URI: PDFString.of('https://geheim.example') } });
    const note = annot('Text', 400, { Contents: PDFString.of('Bitte melden') });
    node.set(pdfName('Annots'), context.obj([...fields, link, note]));
    node.set(pdfName('StructParents'), context.obj(0));
    catalog.set(pdfName('AcroForm'), context.obj({ Fields: fields }));
    const tags = ['Offen', 'Geheim'].map((word, id) =>
      context.register(context.obj({ S: 'Figure', Pg: ref, K: id, Alt: PDFString.of(`Foto ${word}`) })),
    );
    const ParentTree = { Nums: [0, context.obj(tags)] };
    catalog.set(pdfName('StructTreeRoot'), context.obj({ K: { S: 'Document', K: tags }, ParentTree }));
    return [100, 400].map((x, id) => `/Figure <</MCID ${id}>> BDC ${x} 200 50 50 re f EMC`).join(' ');
  });
  await cutOutside(doc, doc.getPages());
  const text = await fileText(doc);
  expect(text.match(/geheim/gi)).toBeNull();
  expect(text).toMatch(/Foto Offen/);
  expect(dictsAt(doc.getPage(0).node, 'Annots').map((annot) => nameAt(annot, 'Subtype'))).toEqual([
    'Widget',
    'Widget',
    'Text',
  ]);
});

test('of a picture that the crop cuts through, only what is seen stays, in its place', async () => {
  const doc = await croppedPage((made) => {
    const { context } = made;
    const rows = Array.from({ length: 4 }, () => [...'Offen       Geheim      '].map((sign) => sign.charCodeAt(0)));
    const entries = { Subtype: 'Image', Width: 24, Height: 4, ColorSpace: 'DeviceGray', BitsPerComponent: 8 };
    const picture = context.register(context.flateStream(Uint8Array.from(rows.flat()), entries));
    dictAt(made.getPage(0).node.Resources(), 'XObject')?.set(pdfName('Scan'), picture);
    return 'q 600 0 0 400 0 0 cm /Scan Do Q';
  });
  const before = await popplerPicture(await savePdf(doc), 400);
  await cutOutside(doc, doc.getPages());
  expect(await fileText(doc)).not.toContain('Geheim');
  const after = await popplerPicture(await savePdf(doc), 400);
  expect(after?.width).toBe(before?.width);
  const worst = after!.pixels.reduce((most, value, at) => Math.max(most, Math.abs(value - before!.pixels[at])), 0);
  expect(worst).toBeLessThan(8);
});

test('bookmarks to headings that were cropped away are named, those to the page are not', async () => {
  const doc = await numberedPages(1);
  const at = (title: string, top: number) => ({
    ...bookmark(title, 0),
    target: { kind: 'page', page: 0, top } as const,
  });
  writeOutline(doc, [at('Seite', 300), at('Oben', 260), at('Mitte', 150), at('Unten', 40)]);
  doc.getPage(0).setCropBox(0, 100, 200, 100);
  expect((await cutOutside(doc, doc.getPages())).bookmarks).toEqual(['Oben', 'Unten']);
});
