import { readFileSync } from 'node:fs';
import type { PDFDict } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerPicture, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { bytesEqual } from '../../formats/bytes.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { listedResources } from '../../pdf/content/unused-resources.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { readFontFile } from '../../pdf/fonts/files/font-file.ts';
import { readCodeTexts } from '../../pdf/fonts/to-unicode.ts';
import { dictAt, dictsAt } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { rawDocument } from '../secrets-fixture.ts';
import { forgetLetters } from './forget-letters.ts';

const TRUE_TYPE = readFileSync('data/fonts/liberation/LiberationSans-Bold.ttf');
/** In the compact format, despite its name. */
const COMPACT = readFileSync('node_modules/pdfjs-dist/standard_fonts/FoxitSerif.pfb');

const [SECRET, SHOWN] = ['Krumbiegl', 'Anl\\344ge'];

/** Page 2 has the name, page 1 goes on using the font. */
async function sharedFont(kind: string) {
  const { doc, add, stream, page } = await rawDocument();
  const isCompact = kind === 'compact';
  const file = isCompact
    ? { FontFile3: stream(COMPACT, { Subtype: 'Type1C' }) }
    : { FontFile2: stream(TRUE_TYPE, { Length1: TRUE_TYPE.length }) };
  const descriptor = { Type: 'FontDescriptor', FontName: 'ABCDEF+Bold', Flags: 32, ItalicAngle: 0, StemV: 80 };
  const font = add({
    Type: 'Font',
    Subtype: isCompact ? 'Type1' : 'TrueType',
    BaseFont: 'ABCDEF+Bold',
    Encoding: 'WinAnsiEncoding',
    FirstChar: 0,
    LastChar: 255,
    Widths: Array.from({ length: 256 }, () => 600),
    ToUnicode: stream('beginbfchar <4B> <004B> <41> <0041> endbfchar'),
    FontDescriptor: add({
      ...descriptor,
      FontBBox: [0, 0, 1000, 1000],
      Ascent: 900,
      Descent: -200,
      CapHeight: 700,
      ...file,
    }),
  });
  for (const text of [SHOWN, SECRET])
    page(`BT /F 20 Tf 20 300 Td (${text}) Tj ET`, { Resources: { Font: { F: font } } });
  return doc;
}

test.each(['TrueType', 'compact'])('a %s font forgets the letters that only a redacted page had', async (kind) => {
  const original = await savePdf(await sharedFont(kind));
  const doc = await loadPdf(original);
  const [other, redacted] = doc.getPages();
  const former = listedResources(doc, redacted);
  writePageContent(doc, redacted, new Uint8Array());
  await forgetLetters(doc, former);

  const font: PDFDict = dictsAt(pageResources(other), 'Font')[0];
  const file = readFontFile(doc, dictAt(font, 'FontDescriptor'))!;
  const draws = (letter: string) => !!file.outlineOfCode?.(letter.charCodeAt(0), letter)?.length;
  expect([...'Krumbi'].filter(draws)).toEqual([]);
  expect([...'Anlge'].filter(draws).join('')).toBe('Anlge');
  expect([...readCodeTexts(doc, font)!.values()]).toEqual(['A']);
  expect(`${font}`.match(/\b600\b/g)).toHaveLength(6);

  const bytes = await savePdf(doc);
  expect((await popplerText(bytes)).trim()).toBe('Anläge');
  const [before, after] = await Promise.all([original, bytes].map((file) => popplerPicture(file, 400)));
  expect(bytesEqual(after!.pixels, before!.pixels)).toBe(true);
});
