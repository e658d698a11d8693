/*
 * Checks which Liberation file a font name leads to, and what embedding it does to a document's
 * fonts. A helper builds a one-page document from a content string and a table of font
 * dictionaries, and looks fonts up by resource name. Since embedding changes those dictionaries in
 * place, the same lookup shows their new entries afterwards. The last test has poppler judge the
 * saved document before and after.
 */
import { PDFRef } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { fontsNotEmbedded, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { writePageContent } from '../content/page-content.ts';
import { createPdf, savePdf } from '../document.ts';
import { dictAt, entryAt, itemsOf, nameAt, numberAt, pdfName } from '../objects/dict-entries.ts';
import { substituteFontFor } from './substitute-files.ts';
import { embedSubstituteFonts } from './substitute-fonts.ts';

test.each([
  ['ABCDEF+Courier-Oblique', 'Mono-Italic'],
  ['Arial-BoldItalicMT', 'Sans-BoldItalic'],
  ['Times New Roman,Bold', 'Serif-Bold'],
  ['Helv', 'Sans-Regular'],
  ['ArialNarrow', undefined],
  ['Helvetica-Condensed', undefined],
  ['Verdana', undefined],
])('the substitute for %s', (name, style) => {
  // Where no substitute is expected, `style` is undefined and `&&` hands that on as the expected
  // file.
  expect(substituteFontFor(name)?.file).toBe(style && `liberation/Liberation${style}.ttf`);
});

async function documentWith(content: string, fonts: Record<string, object>) {
  const doc = await createPdf();
  const page = doc.addPage();
  const entries = Object.entries(fonts).map(([name, font]) => [name, { Type: 'Font', Subtype: 'Type1', ...font }]);
  const Font = doc.context.obj(Object.fromEntries(entries) as Record<string, string>);
  page.node.set(pdfName('Resources'), doc.context.obj({ Font }));
  writePageContent(doc, page, new TextEncoder().encode(content));
  return { doc, font: (name: string) => dictAt(Font, name) };
}

test('fonts keep their letters and widths, and share one file', async () => {
  const { doc, font } = await documentWith('', {
    standard: { BaseFont: 'Helvetica-Bold' },
    again: { BaseFont: 'ABCDEF+Helvetica-Bold' },
    windows: { BaseFont: 'Arial', Subtype: 'TrueType', Encoding: 'WinAnsiEncoding' },
    own: { BaseFont: 'Arial', Subtype: 'TrueType', Encoding: { Differences: [2, 'fi', 128, 'Euro', 'bullet'] } },
    foreign: { BaseFont: 'Verdana' },
    composite: { BaseFont: 'Arial', Subtype: 'Type0' },
  });
  // Subset tags are cut off before names are gathered, so `again` falls together with `standard`,
  // as `own` does with `windows`.
  expect(await embedSubstituteFonts(doc)).toEqual([
    { from: 'Helvetica-Bold', to: 'LiberationSans-Bold' },
    { from: 'Arial', to: 'LiberationSans' },
  ]);
  const differences = (name: string) => itemsOf(entryAt(dictAt(font(name), 'Encoding'), 'Differences')).join(' ');
  const range = (name: string) => [numberAt(font(name), 'FirstChar'), numberAt(font(name), 'LastChar')];
  // A number opens each run of codes that differ from WinAnsi: 40 to 95 are the same in both
  // encodings, so 96 has to be stated anew.
  expect(differences('standard')).toMatch(/^39 \/quoteright 96 \/quoteleft 164 \/fraction/);
  expect(range('standard')).toEqual([32, 255]);
  // The old font has no "ü", but a form may be filled in with it later.
  const widths = itemsOf(entryAt(font('standard'), 'Widths'));
  expect([`${widths[65 - 32]}`, `${widths[252 - 32]}`]).toEqual(['722', '611']);
  expect(nameAt(font('windows'), 'Encoding')).toBe('WinAnsiEncoding');
  // Euro at 128 is WinAnsi's own and drops out, so 129 opens a run; code 2 pulls FirstChar below
  // 32.
  expect([differences('own'), range('own')]).toEqual(['2 /fi 129 /bullet', [2, 255]]);
  expect(font('own')!.get(pdfName('Encoding'))).toBeInstanceOf(PDFRef);
  expect(dictAt(font('again'), 'FontDescriptor')).toBe(dictAt(font('standard'), 'FontDescriptor'));
  // Verdana matches no family. Arial does, but Type0 isn't among the simple font types.
  expect(['foreign', 'composite'].map((name) => dictAt(font(name), 'FontDescriptor'))).toEqual([undefined, undefined]);
});

test('poppler finds the fonts embedded and reads the same text, whatever its encoding', async () => {
  // Octal codes: MacRoman has ü at 237 and ß at 247; Courier states no encoding, and the standard
  // one has ß at 373.
  const { doc } = await documentWith('BT 50 700 Td /A 12 Tf (Gr\\237\\247e) Tj 0 -20 Td /B 12 Tf (Stra\\373e) Tj ET', {
    A: { BaseFont: 'Times-Roman', Encoding: 'MacRomanEncoding' },
    B: { BaseFont: 'Courier' },
  });
  expect(await fontsNotEmbedded(await savePdf(doc))).toEqual(['Times-Roman', 'Courier']);
  await embedSubstituteFonts(doc);
  const saved = await savePdf(doc);
  expect(await fontsNotEmbedded(saved)).toEqual([]);
  expect((await popplerText(saved)).trim()).toBe('Grüße\nStraße');
});
