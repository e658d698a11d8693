import { expect, test } from 'vitest';
import { fontsNotEmbedded, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { loadFontFile } from '../../pdf/fonts/substitute-files.ts';
import { readCodeTexts } from '../../pdf/fonts/to-unicode.ts';
import { dictsAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { readConformanceClaims } from '../conformance-claims.ts';
import { documentWith, helvetica } from '../print/print-fixture.ts';
import { markPdfUa } from './mark-pdf-ua.ts';

test('marking puts missing fonts into the file', async () => {
  const doc = await documentWith('BT /F 9 Tf 5 50 Td (Antrag) Tj ET', () => ({
    resources: { Font: { F: helvetica() } },
  }));
  await markPdfUa(doc);
  expect(readConformanceClaims(doc)).toEqual(['PDF/UA-1']);
  expect(await fontsNotEmbedded(await savePdf(doc))).toEqual([]);
});

/** Codes that are only numbers of glyphs, and nothing in the PDF that says what they mean. */
async function withoutTexts(subset: boolean) {
  const source = await createPdf();
  source.registerFontkit(await import('@cantoo/fontkit'));
  const font = await source.embedFont(await loadFontFile('liberation/LiberationSans-Regular.ttf'), { subset });
  source.addPage([200, 100]).drawText('Grüße', { x: 10, y: 50, size: 20, font });
  const doc = await loadPdf(await savePdf(source));
  for (const dict of dictsAt(pageResources(doc.getPage(0)), 'Font')) dict.delete(pdfName('ToUnicode'));
  return doc;
}

test('text that only the font file can read becomes readable', async () => {
  const doc = await withoutTexts(false);
  expect(await popplerText(await savePdf(doc))).not.toContain('Grüße');
  await markPdfUa(doc);
  expect(await popplerText(await savePdf(doc))).toContain('Grüße');
});

test('a range of all codes, as scanners write it, becomes one that strict readers take', async () => {
  const doc = await withoutTexts(false);
  const [font] = dictsAt(pageResources(doc.getPage(0)), 'Font');
  const map = '1 beginbfrange\n<0000> <FFFF> <0000>\nendbfrange endcmap CMapName currentdict /CMap defineresource pop';
  font.set(pdfName('ToUnicode'), doc.context.register(doc.context.stream(map)));
  const before = [...readCodeTexts(doc, font)!];
  await markPdfUa(doc);
  const after = [...readCodeTexts(doc, font)!];
  expect(after).toHaveLength(new Set('Grüße').size);
  expect(before).toEqual(expect.arrayContaining(after));
});

test('a font whose codes nobody can read is named, and nothing is marked', async () => {
  const doc = await withoutTexts(true);
  await expect(markPdfUa(doc)).rejects.toThrow(/welche Zeichen sie zeigen: LiberationSans/);
  expect(readConformanceClaims(doc)).toEqual([]);
});
