import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { addLink, listLinks } from '../../annotations/links/links.ts';
import { savePdf } from '../../pdf/document.ts';
import { replacePage } from './delete-pages.ts';

const SIZE = 10;

/** Lines of a page, the first at 700 and each 20 below. */
async function sheet(lines: readonly string[], pages = 1): Promise<PDFDocument> {
  const doc = await PDFDocument.create();
  const [first] = Array.from({ length: pages }, () => doc.addPage([600, 800]));
  for (const [index, line] of lines.entries()) first.drawText(line, { x: 50, y: 700 - 20 * index, size: SIZE });
  return doc;
}

test('a corrected page that comes alone keeps the links of the old one, each over its words', async () => {
  const old = await sheet(
    ['Nach Weber [1] gilt die Norm.', 'Auch Ahrens [1] sieht es so.', 'Siehe Kapitel 3 im Anhang.'],
    4,
  );
  const font = old.embedStandardFont(StandardFonts.Helvetica);
  const width = (text: string) => font.widthOfTextAtSize(text, SIZE);
  const link = (line: number, before: string, text: string, page: number) => {
    const [x, y] = [50 + width(before), 700 - 20 * line];
    addLink(old, 0, [x - 1, y - 3, x + width(text) + 1, y + 9], { kind: 'page', page });
  };
  link(0, 'Nach Weber ', '[1]', 1);
  link(1, 'Auch Ahrens ', '[1]', 2);
  link(2, 'Siehe ', 'Kapitel 3', 3);

  const corrected = await savePdf(
    await sheet(['Ein neuer Satz.', 'Nach Weber [1] gilt die Norm.', 'Nur Ahrens [1] sieht es so.', 'Ende.']),
  );
  let lost: unknown;
  const replace = async (doc: PDFDocument) => {
    lost = (await replacePage(doc, 0, corrected)).lostLinks;
  };
  const { doc } = await changeSoundly(await savePdf(old), replace, { pages: 'all' });
  const rects = [
    [1, 'Nach Weber ', 1],
    [2, 'Nur Ahrens ', 2],
  ] as const;
  expect(listLinks(doc).map(({ rect, target }) => [rect.map(Math.round), target])).toEqual(
    rects.map(([line, before, page]) => {
      const [x, y] = [50 + width(before), 700 - 20 * line];
      return [[x - 1, y - 3, x + width('[1]') + 1, y + 9].map(Math.round), { kind: 'page', page }];
    }),
  );
  expect(lost).toBe(1);
});
