import { degrees, PDFDocument } from '@cantoo/pdf-lib';
import { beforeEach, expect, test } from 'vitest';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { loadPageRuns } from '../../pdf/content/page-runs.ts';
import { countStampedPages, removeMarks, removeStamps } from '../../pdf/content/stamp-markers.ts';
import { shownOperand, type TextRun, walkShownCodes } from '../../pdf/content/text-runs.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { pageFrame } from '../../pdf/drawing/page-placement.ts';
import { type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { entryAt } from '../../pdf/objects/dict-entries.ts';
import { addOwnText, deleteOwnText } from '../own-text/own-text.ts';
import type { TextStyle } from '../rich-text/rich-runs.ts';
import { findMarks } from './earlier-marks.ts';
import { type HeaderFooterOptions, stampBates, stampHeaderFooter, stampWatermark } from './page-marks.ts';
import { recipientCopies } from './recipient-copies.ts';

const NONE = { left: '', center: '', right: '' };
const PLAIN: HeaderFooterOptions = {
  header: NONE,
  footer: NONE,
  size: 10,
  margin: 30,
  color: [0, 0, 0],
  startNumber: 1,
};

let doc: PDFDocument;

/** Ten pages with a line each; the second is turned, the third shows only a part of its sheet. */
beforeEach(async () => {
  doc = await PDFDocument.create();
  for (let page = 0; page < 10; page++) doc.addPage([400, 600]).drawText(`Inhalt ${page + 1}`, { x: 50, y: 500 });
  doc.getPage(1).setRotation(degrees(90));
  doc.getPage(2).setCropBox(100, 50, 200, 300);
});

/** What a run shows, for the letters that these tests use. */
function textOfRun({ info, ...run }: TextRun, op: ContentOp): string {
  const letters = Array.from({ length: 350 }, (_, code) => String.fromCharCode(code));
  const byCode = new Map(letters.map((letter) => [String(info?.encode(letter) ?? letter), letter]));
  let text = '';
  walkShownCodes(shownOperand(op), { info, ...run }, (_start, _width, _advance, code) => {
    text += byCode.get(String(info?.twoByte ? [code >> 8, code & 255] : [code])) ?? '?';
  });
  return text;
}

/** Each drawn text with the place where it begins, as seen. */
async function seenTexts(source: PDFDocument, pageIndex: number) {
  const bytes = await savePdf(source);
  const { runs, ops } = await loadPageRuns(bytes, pageIndex);
  const page = (await loadPdf(bytes)).getPage(pageIndex);
  const frame = pageFrame(page);
  // The frame maps seen points to the page; two unit steps give its inverse.
  const [ox, oy] = frame.toUser(0, 0);
  const [ax, ay] = frame.toUser(1, 0);
  const [bx, by] = frame.toUser(0, 1);
  const [ux, uy, vx, vy] = [ax - ox, ay - oy, bx - ox, by - oy];
  const toSeen: Matrix = [ux, vx, uy, vy, -(ox * ux + oy * uy), -(ox * vx + oy * vy)];
  return runs.map((run) => {
    const text = textOfRun(run, ops[run.index]);
    const [x, y] = transformPoint(toSeen, run.origin);
    const [endX, endY] = transformPoint(toSeen, run.end);
    return { text, x: Math.round(x), y: Math.round(y), endX: Math.round(endX), isLevel: Math.abs(endY - y) < 0.01 };
  });
}

test('a footer counts pages, stands at the seen bottom of turned and cropped pages, and goes without a trace', async () => {
  const before = await seenTexts(doc, 1);
  const footer = { ...NONE, center: 'Seite {seite} von {SEITEN}' };
  await stampHeaderFooter(doc, { ...PLAIN, footer, startNumber: 5 });
  expect((await seenTexts(doc, 0)).at(-1)).toMatchObject({ text: 'Seite 5 von 14', y: 30 });
  expect((await seenTexts(doc, 9)).at(-1)).toMatchObject({ text: 'Seite 14 von 14' });
  for (const [page, width] of [
    [1, 600],
    [2, 200],
  ]) {
    const mark = (await seenTexts(doc, page)).at(-1)!;
    expect(mark).toMatchObject({ text: `Seite ${5 + page} von 14`, y: 30, isLevel: true });
    expect(Math.abs(mark.x + mark.endX - width)).toBeLessThanOrEqual(1);
  }
  expect(countStampedPages(doc)).toEqual({ HeaderFooter: 10, Bates: 0, Watermark: 0 });
  expect(removeStamps(doc, 'HeaderFooter')).toBe(10);
  expect(await seenTexts(doc, 1)).toEqual(before);
});

test('all six texts stand at their places; a file name may hold anything', async () => {
  const texts = { left: 'links', center: '{datei}', right: 'rechts' };
  await stampHeaderFooter(doc, { ...PLAIN, header: texts, footer: texts, fileName: '$& {seite}', pages: [0] });
  const [, ...marks] = await seenTexts(doc, 0);
  expect(marks.map(({ text }) => text)).toEqual(['links', '$& {seite}', 'rechts', 'links', '$& {seite}', 'rechts']);
  expect(marks.map(({ y }) => y)).toEqual([562, 562, 562, 30, 30, 30]);
  expect([marks[0].x, marks[2].endX]).toEqual([30, 370]);
  expect(countStampedPages(doc).HeaderFooter).toBe(1);
});

test('new watermarks replace old ones on their pages only', async () => {
  const mark = { size: 40, angle: 45, opacity: 0.2, color: [1, 0, 0] as const };
  await stampWatermark(doc, { ...mark, text: 'ALT' });
  await stampHeaderFooter(doc, { ...PLAIN, header: { ...NONE, left: 'Kopf' } });
  await stampWatermark(doc, { ...mark, text: 'NEU', pages: [0, 1], replace: true });
  const texts = await Promise.all([0, 1, 2].map(async (page) => (await seenTexts(doc, page)).map(({ text }) => text)));
  expect(texts).toEqual([
    ['Inhalt 1', 'Kopf', 'NEU'],
    ['Inhalt 2', 'Kopf', 'NEU'],
    ['Inhalt 3', 'ALT', 'Kopf'],
  ]);
});

test('what is deleted leaves none of its letters in the file, and other pages keep theirs', async () => {
  const style: TextStyle = { font: { family: 'sans', bold: false, italic: false }, size: 11, color: [0, 0, 0] };
  const letterFonts = () =>
    doc.context.enumerateIndirectObjects().filter(([, object]) => entryAt(resolveDict(doc, object), 'DescendantFonts'));
  const reload = async () => {
    doc = await loadPdf(await savePdf(doc));
  };
  await stampWatermark(doc, { text: 'Für Jana Groß', size: 30, angle: 45, opacity: 0.2, color: [1, 0, 0] });
  const id = await addOwnText(doc, 0, [50, 50], 'Łódź', style, 0);
  await reload();
  expect(letterFonts()).toHaveLength(2);
  removeStamps(doc, 'Watermark', [0]);
  deleteOwnText(doc, 0, id);
  await reload();
  expect(letterFonts()).toHaveLength(1);
  removeStamps(doc, 'Watermark');
  await reload();
  expect(letterFonts()).toHaveLength(0);
});

test('a watermark runs through the middle of the page as seen', async () => {
  await stampWatermark(doc, { text: 'MITTE', size: 40, angle: 0, opacity: 0.2, color: [1, 0, 0] });
  const { x, endX, y } = (await seenTexts(doc, 1)).at(-1)!;
  expect([(x + endX) / 2, y]).toEqual([300, 200 - 0.35 * 40]);
});

test('a watermark that has to fit is set smaller rather than cut off', async () => {
  const text = 'Vertraulich · Kanzlei Berger & Partner Rechtsanwälte mbB';
  await stampWatermark(doc, { text, size: 30, fit: true, angle: 0, opacity: 0.2, color: [1, 0, 0] });
  const { x, endX } = (await seenTexts(doc, 1)).at(-1)!;
  expect([x > 0, endX < 600]).toEqual([true, true]);
});

test('page numbers replace earlier footers, and headers such as the names of annexes stay', async () => {
  await stampHeaderFooter(doc, { ...PLAIN, header: { ...NONE, right: 'Anlage K1' }, footer: { ...NONE, left: 'Alt' } });
  const footer = { ...NONE, center: 'Seite {seite}' };
  await stampHeaderFooter(doc, { ...PLAIN, footer, pages: [0], replace: true });
  expect((await seenTexts(doc, 0)).map(({ text }) => text)).toEqual(['Inhalt 1', 'Anlage K1', 'Seite 1']);
});

test('a page number at the head goes when page numbers at the foot replace it or are removed', async () => {
  const header = { left: 'Anlage K1', center: 'Akte 7', right: 'Seite {seite} von {seiten}' };
  await stampHeaderFooter(doc, { ...PLAIN, header });
  const saved = await savePdf(doc);
  const replaced = await loadPdf(saved);
  await stampHeaderFooter(replaced, { ...PLAIN, footer: { ...NONE, center: '{seite}' }, replace: true });
  expect((await seenTexts(replaced, 0)).map(({ text }) => text)).toEqual(['Inhalt 1', 'Anlage K1', 'Akte 7', '1']);
  const removed = await loadPdf(saved);
  removeMarks(removed, (index) => findMarks(removed, index, 'PageNumber'));
  expect((await seenTexts(removed, 9)).map(({ text }) => text)).toEqual(['Inhalt 10', 'Anlage K1', 'Akte 7']);
});

test('Bates numbers are filled up with zeros and replaced on all pages', async () => {
  const bates = { prefix: 'AKTE-', suffix: '', digits: 6, position: 'footer', slot: 'right', size: 9 } as const;
  expect(await stampBates(doc, { ...bates, start: 1, margin: 20 })).toEqual({
    first: 'AKTE-000001',
    last: 'AKTE-000010',
  });
  await stampBates(doc, { ...bates, start: 1234567, margin: 0, replace: true });
  const marks = (await seenTexts(doc, 2)).slice(1);
  expect(marks).toMatchObject([{ text: 'AKTE-1234569', y: 0, endX: 200 }]);
});

test('each recipient gets a copy with their name', async () => {
  doc.setKeywords(['Angebot']);
  const bytes = await doc.save();
  const copies = await recipientCopies(bytes, ['Ada $&', ' ', 'Bo'], 'Für {Empfänger}, {datum}', {
    date: '05.01.2026',
  });
  expect(copies.map(({ name }) => name)).toEqual(['Ada $&', 'Bo']);
  const copy = await loadPdf(copies[0].bytes);
  expect(copy.getKeywords()).toBe('Angebot Ausfertigung für Ada $&');
  expect((await seenTexts(copy, 9)).at(-1)?.text).toBe('Für Ada $&, 05.01.2026');
});

test('a name that would come out as empty boxes is refused: such a copy could not be traced', async () => {
  await expect(recipientCopies(await savePdf(doc), ['王'], 'Für {empfänger}')).rejects.toThrow('„王“ fehlt');
});
