/*
 * Builds a small PDF in which several forms share one program font, takes away the first form with
 * its text, and checks which letters the font still tells of. The bytes go through saving and
 * loading in between, since the letters are dropped from a document as read from its file.
 * Unreachable objects have to be pruned first: a form left behind would still count its letters as
 * used.
 */
import { PDFDict, type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerText } from '../../../../scripts/judges/pdf-judges.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../document.ts';
import { indirectObjects } from '../../library/private-members.ts';
import { dictAt, pdfName } from '../../objects/dict-entries.ts';
import { pruneUnreachableObjects } from '../../prune.ts';
import { embedAppFont } from '../app-font.ts';
import { readCodeTexts } from '../to-unicode.ts';
import { forgetAppFontLetters } from './app-font-letters.ts';

/** Each text in a form of its own, all in one font. */
async function formsWith(texts: string[], finish?: (doc: PDFDocument) => unknown): Promise<Uint8Array> {
  const doc = await createPdf();
  const page = doc.addPage([300, 200]);
  const font = await embedAppFont(doc);
  const fonts = { Resources: { Font: { Text: font.ref } } };
  for (const [index, text] of texts.entries()) {
    // The lines stand 20 apart, the first at 150 and the second at 130.
    const content = `BT /Text 12 Tf 1 0 0 1 20 ${150 - 20 * index} Tm ${font.encodeText(text)} Tj ET`;
    const form = doc.context.stream(content, { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 300, 200], ...fonts });
    page.node.setXObject(pdfName(`F${index}`), doc.context.register(form));
  }
  const drawn = doc.context.stream(texts.map((_, index) => `/F${index} Do`).join(' '));
  page.node.set(pdfName('Contents'), doc.context.register(drawn));
  await finish?.(doc);
  return savePdf(doc);
}

/**
 * Reads the letters from the fonts' code maps, not from the pages. They are sorted by character
 * code, so "Ž" comes after all plain letters.
 */
async function lettersIn(bytes: Uint8Array): Promise<string> {
  const doc = await loadPdf(bytes);
  const dicts = [...indirectObjects(doc).values()].filter((object) => object instanceof PDFDict);
  return dicts
    .flatMap((dict) => [...(readCodeTexts(doc, dict)?.values() ?? [])])
    .sort()
    .join('');
}

/** As when a field is emptied. */
const withoutFirst = (bytes: Uint8Array) =>
  modifyPdf(bytes, (doc) => {
    const { node } = doc.getPage(0);
    node.set(pdfName('Contents'), doc.context.register(doc.context.stream('/F1 Do')));
    dictAt(node.Resources(), 'XObject')!.delete(pdfName('F0'));
    pruneUnreachableObjects(doc);
    forgetAppFontLetters(doc);
  });

test('the letters of a text that is gone leave the font that others share', async () => {
  const bytes = await withoutFirst(await formsWith(['Łódź', 'Žofie']));
  expect(await lettersIn(bytes)).toBe('efioŽ');
  expect(await popplerText(bytes)).toContain('Žofie');
});

test('a font that something else may use keeps all its letters', async () => {
  const share = async (doc: PDFDocument) => {
    const font = await embedAppFont(doc);
    // The catalog is no form, so this mention alone makes the font's use unknown, and the "Ł" of
    // the removed text has to stay.
    doc.catalog.set(pdfName('Fremd'), doc.context.obj({ Font: font.ref, Text: PDFString.of('x') }));
  };
  expect(await lettersIn(await withoutFirst(await formsWith(['Łd', 'Žo'], share)))).toBe('doŁŽ');
});
