/*
 * Accepts suggestions in small PDFs and reads the resulting text back with Poppler.
 * `withSuggestion` draws one line and marks a place in it, and `accepted` measures the text items
 * through the render document before it applies the first suggestion to the same bytes. Marks are
 * computed from the font's own widths, so they sit exactly on the drawn words. The last test takes
 * the way through an open document instead, where a message is shown as well.
 */
import { degrees, PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { modifyPdf } from '../../pdf/document.ts';
import { pageFrame } from '../../pdf/drawing/page-placement.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import { toastStore } from '../../ui/notify.ts';
import { openTestDocument } from '../../viewer/view-fixture.tsx';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { blankPages, idsOn } from '../comment-fixture.ts';
import { acceptSuggestion, applySuggestion } from './apply-suggestion.ts';
import { addInsertSuggestion, addReplaceSuggestion, listSuggestions } from './suggestions.ts';

/** Wide letters first: by the count of letters alone, the first "il" would be taken for the last. */
const LINE = 'WWWWWW il il il';

/** The place after that much of the line, `up` above its baseline. */
type Place = (before: string, up?: number) => [number, number];

/**
 * The page is turned, and the text with it, so that the line reads upright in each case. `suggest`
 * gets `at` to place its marks in the same frame.
 */
async function withSuggestion(rotation: number, suggest: (doc: PDFDocument, at: Place) => void): Promise<Uint8Array> {
  return modifyPdf(await blankPages(rotation), (doc) => {
    const [page, font] = [doc.getPage(0), doc.embedStandardFont(StandardFonts.Helvetica)];
    // Starts from 20 to the right and 100 up as the reader sees the page, and `toUser` turns that
    // into page coordinates. The size of 12 must match the one the line is drawn in, or the marks
    // would miss their words.
    const at: Place = (before, up = 0) => pageFrame(page).toUser(20 + font.widthOfTextAtSize(before, 12), 100 + up);
    const [x, y] = at('');
    page.drawText(LINE, { x, y, font, size: 12, rotate: degrees(rotation) });
    suggest(doc, at);
  });
}

async function accepted(bytes: Uint8Array) {
  const proxy = await openRenderDocument(bytes);
  // The render document counts pages from 1, `applySuggestion` from 0: both mean the same page.
  const items = await measuredTextItems(await proxy.getPage(1));
  await proxy.loadingTask.destroy();
  return changeSoundly(bytes, (doc) => applySuggestion(doc, 0, listSuggestions(doc)[0].id, items), { pages: [0] });
}

const replace =
  (original: string, up = 0) =>
  (doc: PDFDocument, at: Place) => {
    // Two corners 10 above the baseline, then two 3 below it, from the start to the end of the
    // first "il". `up` lifts the whole mark off its line.
    const quad = [10 + up, -3 + up].flatMap((height) => [...at('WWWWWW ', height), ...at('WWWWWW il', height)]);
    addReplaceSuggestion(doc, 0, [quad], original, 'neu', 'Anna');
  };
/**
 * Placed right behind the second "il", so the new text must land before the third.
 */
const insert = (doc: PDFDocument, at: Place) => addInsertSuggestion(doc, 0, at('WWWWWW il il'), 12, 'il', ' neu');

test.each([
  [0, replace('il'), 'WWWWWW neu il il'],
  [90, replace('il'), 'WWWWWW neu il il'],
  [0, insert, 'WWWWWW il il neu il'],
  [270, insert, 'WWWWWW il il neu il'],
])(
  'on a page turned by %i an accepted suggestion changes the word it marks, and goes',
  async (rotation, suggest, expected) => {
    const { bytes, doc } = await accepted(await withSuggestion(rotation, suggest));
    expect((await popplerText(bytes)).trim()).toBe(expected);
    // The suggestion's own annotation has to be gone once its text is in the page.
    expect(idsOn(doc)).toEqual([]);
  },
);

// The first mark lies on the line but names a word that isn't there. The second names the right
// word but floats 50 points above it.
test.each([
  [replace('weg'), '„weg“ steht nicht mehr in dieser Zeile.'],
  [replace('il', 50), 'Die Zeile des Vorschlags wurde nicht gefunden.'],
])('a suggestion that no longer fits is refused', async (suggest, message) => {
  await expect(accepted(await withSuggestion(0, suggest))).rejects.toThrow(message);
});

test('a longer text makes the lines of its paragraph flow on inside their column', async () => {
  // "einstimmig" begins two lines in a row, so that only the position of the mark tells which one
  // is meant.
  const lines = ['Der Verein hat im Mai', 'einstimmig gewählt, und', 'einstimmig war auch die', 'Wahl der Kasse.'];
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    const font = doc.embedStandardFont(StandardFonts.Helvetica);
    doc.getPage(0).drawText(lines.join('\n'), { x: 20, y: 150, font, size: 12, lineHeight: 14 });
    const right = 20 + font.widthOfTextAtSize('einstimmig', 12);
    // The second line has its baseline at 150 - 14 = 136, and the mark reaches from 10 above it to
    // 3 below.
    const quad = [20, 146, right, 146, 20, 133, right, 133];
    addReplaceSuggestion(doc, 0, [quad], 'einstimmig', 'mit großer Mehrheit');
  });
  const text = await popplerText((await accepted(bytes)).bytes);
  // Line breaks may move, so white space is evened out first. `replace` with a string changes only
  // the first match, hence the second "einstimmig" must survive.
  expect(text.replace(/\s+/g, ' ').trim()).toBe(lines.join(' ').replace('einstimmig', 'mit großer Mehrheit'));
  // The longest line had 23 characters. Without a new break, the changed one would have 32: "mit
  // großer Mehrheit gewählt, und".
  expect(Math.max(...text.split('\n').map(({ length }) => length))).toBeLessThan(28);
});

test('an accepted suggestion says that the data of an e-invoice stay as they were', async () => {
  const bytes = await modifyPdf(await withSuggestion(0, replace('il')), (doc) =>
    doc.attach(new TextEncoder().encode('<Invoice/>'), 'factur-x.xml'),
  );
  const { id } = await openTestDocument(bytes);
  // Listed from a separate copy of the same bytes, so the suggestion fits the document that was
  // opened.
  await acceptSuggestion(id, listSuggestions(await PDFDocument.load(bytes))[0]);
  expect(await popplerText(getDocument(id)!.bytes)).toContain('WWWWWW neu');
  // Polled, since the message may appear only after the change is done. The array also demands
  // that it is the only one.
  await expect
    .poll(() => toastStore.getState().toasts.map(({ text }) => text))
    .toEqual([expect.stringContaining('Die Daten der E-Rechnung bleiben')]);
});
