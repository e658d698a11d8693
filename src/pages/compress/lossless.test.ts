/*
 * Builds a PDF that wastes room, compresses it without a target resolution, and checks that the
 * result is much smaller but renders to identical pixels. The saved file is then loaded again, to
 * see that the double picture is stored once and that a font lost its unused letters only where
 * nobody can type with it.
 */
import { PDFRawStream } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerPicture } from '../../../scripts/judges/pdf-judges.ts';
import { bytesEqual } from '../../formats/bytes.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { readFontFile } from '../../pdf/fonts/files/font-file.ts';
import { embedSubstituteFonts } from '../../pdf/fonts/substitute-fonts.ts';
import { dictAt, hasName, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { compressDocument } from './compress-document.ts';

/**
 * The octal codes are ü and ß in WinAnsi. Code 1 has no letter there and becomes the euro sign
 * only through the font's own differences, so a subset has to respect these.
 */
const CONTENT = `q 100 0 0 100 50 300 cm /A Do Q q 100 0 0 100 200 300 cm /B Do Q /Fm Do
BT /Own 30 Tf 50 200 Td (Gr\\374\\337e \\001) Tj ET`;

/** Two whole font files, one of them for a form's fields, and a gentle picture that was stored twice and badly. */
async function wastefulPdf(): Promise<Uint8Array> {
  const doc = await createPdf();
  const { context } = doc;
  const { node } = doc.addPage([400, 420]);
  const font = (BaseFont: string, Encoding: object | string) =>
    context.register(context.obj({ Type: 'Font', Subtype: 'TrueType', BaseFont, Encoding } as Record<string, string>));
  const Own = font('Arial', { BaseEncoding: 'WinAnsiEncoding', Differences: [1, 'Euro'] });
  const Typed = font('Courier', 'WinAnsiEncoding');
  // A row has 600 bytes. Going right a pixel adds 0.6 to each colour, going down a row adds 1, and
  // sums above 255 wrap around. Neighbours are thus nearly equal, which plain deflate hardly uses
  // but row differences do.
  const samples = Uint8Array.from({ length: 3 * 200 * 200 }, (_, at) => at / 600 + (at % 600) / 5 + (at % 3) * 40);
  // Each call registers another stream with the same samples, so A and B are equal but separate
  // objects.
  const picture = () =>
    context.register(
      context.flateStream(samples, {
        Subtype: 'Image',
        Width: 200,
        Height: 200,
        BitsPerComponent: 8,
        ColorSpace: 'DeviceRGB',
      }),
    );
  // The form has no resources of its own and draws with the page's fonts. Its "J" occurs nowhere
  // in the page's content, so it survives only if the text of forms is counted as well.
  const Fm = context.register(
    context.stream('BT /Own 30 Tf 50 100 Td (Jahr) Tj /Typed 30 Tf ( 27) Tj ET', {
      Subtype: 'Form',
      BBox: [0, 0, 400, 420],
    }),
  );
  node.set(pdfName('Resources'), context.obj({ Font: { Own, Typed }, XObject: { A: picture(), B: picture(), Fm } }));
  // Fields can be filled in with any letter later, so a font listed here has to stay whole.
  doc.catalog.set(pdfName('AcroForm'), context.obj({ Fields: [], DR: { Font: { Typed } } }));
  writePageContent(doc, doc.getPage(0), new TextEncoder().encode(CONTENT));
  await embedSubstituteFonts(doc);
  return savePdf(doc);
}

test('a wasteful file gets much smaller and looks the same to the last pixel', async () => {
  const before = await wastefulPdf();
  const doc = await loadPdf(before);
  await compressDocument(doc, { quality: 1 });
  const after = await savePdf(doc);
  expect(after.length).toBeLessThan(before.length / 4);
  // Both files are rendered in the same way, and a single differing byte fails the test.
  const [was, is] = await Promise.all([before, after].map((bytes) => popplerPicture(bytes, 400)));
  expect(bytesEqual(is!.pixels, was!.pixels)).toBe(true);

  const small = await loadPdf(after);
  const objects = small.context.enumerateIndirectObjects().map(([, object]) => object);
  expect(
    objects.filter((object) => object instanceof PDFRawStream && hasName(object.dict, 'Subtype', 'Image')),
  ).toHaveLength(1);
  const fonts = dictAt(small.getPage(0).node.Resources(), 'Font');
  const [own, typed] = ['Own', 'Typed'].map((name) => dictAt(fonts, name));
  // Gives undefined when no font file can be read, which matches neither true nor false below.
  const holds = (font: typeof own, letter: string) =>
    readFontFile(small, dictAt(font, 'FontDescriptor'))?.drawsCode(letter.charCodeAt(0), letter);
  // "X" is drawn nowhere: Own loses it, while Typed keeps it for the fields.
  expect([holds(own, 'J'), holds(own, 'X'), holds(typed, 'X')]).toEqual([true, false, true]);
  // Nobody must set new text in what lacks letters.
  expect([nameAt(own, 'BaseFont'), nameAt(typed, 'BaseFont')]).toEqual([
    expect.stringMatching(/^[A-Z]{6}\+/),
    'LiberationMono',
  ]);
});
