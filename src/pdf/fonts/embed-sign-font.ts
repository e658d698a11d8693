/** Gives Symbol and ZapfDingbats a font file. Their letters are signs, which no text font could stand in for. */

import type { PDFDict, PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import dingbatsUrl from 'pdfjs-dist/standard_fonts/FoxitDingbats.pfb?url';
import symbolUrl from 'pdfjs-dist/standard_fonts/FoxitSymbol.pfb?url';
import { readAsset } from '../../formats/read-asset.ts';
import { pdfName } from '../objects/dict-entries.ts';
import { fontDifferences } from './font-info.ts';
import { signCodePoint } from './sign-names.ts';
import type { SignFont } from './standard-metrics.ts';
import { writeToUnicode } from './to-unicode.ts';

const FILES = {
  Symbol: { url: symbolUrl, name: 'FoxitSymbol' },
  ZapfDingbats: { url: dingbatsUrl, name: 'FoxitDingbats' },
};

/**
 * The descriptor's flag for a font with signs outside the standard Latin letters.
 */
const SYMBOLIC = 4;

/**
 * Both fonts get the same measures. The subtype `Type1C` declares the file's bytes to be a bare
 * CFF program.
 */
async function addDescriptor(doc: PDFDocument, { url, name }: (typeof FILES)['Symbol']): Promise<PDFRef> {
  const { context } = doc;
  const bytes = await readAsset(url, 'Die Ersatzschrift');
  return context.register(
    context.obj({
      Type: 'FontDescriptor',
      FontName: name,
      Flags: SYMBOLIC,
      FontBBox: [-180, -293, 1090, 1010],
      ItalicAngle: 0,
      Ascent: 1010,
      Descent: -293,
      CapHeight: 1010,
      StemV: 85,
      FontFile3: context.register(context.flateStream(bytes, { Subtype: 'Type1C' })),
    }),
  );
}

/** Gives the name of the file's font. `descriptors` keeps what is in the document already. */
export async function embedSignFont(
  doc: PDFDocument,
  font: PDFDict,
  { name, glyphs }: SignFont,
  descriptors: Map<string, PDFRef>,
): Promise<string> {
  const file = FILES[name];
  // Only the first font of a name loads the file. Calls with the same map should be awaited one
  // after another: two at once would both find no descriptor and embed the file twice.
  const descriptor = descriptors.get(name) ?? (await addDescriptor(doc, file));
  descriptors.set(name, descriptor);
  // Kept by name, not by code, because the font's differences can move a sign to another code.
  const widths = new Map(Array.from(glyphs.values(), (glyph) => [glyph.name, glyph.width]));
  // Later entries win, so the font's own differences override the built-in codes.
  const names = new Map([
    ...Array.from(glyphs, ([code, glyph]) => [code, glyph.name] as const),
    ...fontDifferences(font),
  ]);
  // Names without a known width are dropped. The codes must rise, as the first and the last bound
  // the list of widths.
  const codes = [...names.keys()].filter((code) => widths.has(names.get(code)!)).sort((a, b) => a - b);
  const texts = codes.map((code) => [code, signCodePoint(names.get(code)!)] as const);
  // The widths cover the gaps too: codes 33 and 35 alone give three entries, with 0 for 34.
  const [FirstChar, LastChar] = [codes[0], codes.at(-1)!];
  const entries = doc.context.obj({
    Type: 'Font',
    Subtype: 'Type1',
    BaseFont: file.name,
    FontDescriptor: descriptor,
    Encoding: { Type: 'Encoding', Differences: codes.flatMap((code) => [code, pdfName(names.get(code)!)]) },
    FirstChar,
    LastChar,
    Widths: Array.from(
      { length: LastChar - FirstChar + 1 },
      (_, index) => widths.get(names.get(FirstChar + index) ?? '') ?? 0,
    ),
  });
  // Readers know the names of these signs only from the standard fonts themselves.
  const known = texts.flatMap(([code, point]) => (point ? [[code, String.fromCodePoint(point)] as const] : []));
  // A map to characters that the font already has is kept.
  if (!font.has(pdfName('ToUnicode'))) font.set(pdfName('ToUnicode'), writeToUnicode(doc, new Map(known), 2));
  // Changes the dictionary in place, so whatever refers to the font gets the new file; keys that
  // aren't set here remain.
  for (const [key, value] of entries.entries()) font.set(key, value);
  return file.name;
}
