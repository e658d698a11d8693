/*
 * Checks that marks on selected text lie on the letters as the page draws them, even where the
 * selectable text has other widths. showLetters builds a page with unusual letter widths and
 * selects one letter of it. The first test writes a strike, a link and a comment and reads their
 * corners back from the document; the second asks the engine's patched marker for its boxes, which
 * it gets right only after the letters have been measured.
 */
import { PDFName } from '@cantoo/pdf-lib';
import type { AnnotationEditorUIManager } from 'pdfjs-dist';
import { expect, onTestFinished, test } from 'vitest';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { selectionQuads } from '../../../viewer/selection/selection-quads.ts';
import { A5, makePages, openTestDocument, pageDrawn, showDocument } from '../../../viewer/view-fixture.tsx';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { numbersOf, pointsOf } from '../../appearances/annotation-entries.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import { linkSelection } from '../../links/link-commands.ts';
import { markText } from '../comment-commands.ts';
import { markLetters, measureWhileMarking } from './mark-letters.ts';
import { markSelectedText } from './marked-text.ts';

/** In thousandths of the size, and unlike those of any font that the selectable text is set in. */
const WIDTHS = { i: 1000, w: 300 };

/** The sixth letter stands from 70 to 90 points. */
async function showLetters() {
  const bytes = await makePages([A5], (pdf) => {
    const { context } = pdf;
    // The index is the character code, as FirstChar is 0. Characters without a width of their own
    // get 500.
    const Widths = Array.from({ length: 128 }, (_, code) => WIDTHS[String.fromCharCode(code) as 'i'] ?? 500);
    const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', FirstChar: 0, LastChar: 127, Widths };
    const { node } = pdf.getPage(0);
    node.setFontDictionary(PDFName.of('F'), context.register(context.obj(font)));
    // At size 20 a w is 300 / 1000 * 20 = 6 points wide and an i 20 points. The text starts at 40,
    // so five w end at 40 + 30 = 70, and the first i reaches from there to 90.
    node.addContentStream(context.register(context.stream('BT /F 20 Tf 40 300 Td (wwwwwiiiii) Tj ET')));
  });
  const doc = await openTestDocument(bytes);
  const shown = await showDocument(doc);
  onTestFinished(shown.close);
  const { div } = await pageDrawn(shown.entry, 1);
  const text = [...div.querySelectorAll('.textLayer span')].find(({ textContent }) => textContent === 'wwwwwiiiii')!;
  // Offsets 5 to 6 take in the first i alone, right where narrow letters turn into wide ones and a
  // wrong width shows most.
  getSelection()!.setBaseAndExtent(text.firstChild!, 5, text.firstChild!, 6);
  return { id: doc.id, entry: shown.entry, text };
}

test.each([
  ['a strike', (id: string) => markSelectedText(id, selectionQuads(id), 'StrikeOut')],
  ['a link', (id: string) => linkSelection(id, selectionQuads(id), { kind: 'page', page: 0 })],
  ['a comment', (id: string) => markText(id, selectionQuads(id), 'Highlight', { contents: 'Stimmt das?' })],
])('%s lies on the selected letter, not on the next one', async (_, mark) => {
  const { id } = await showLetters();
  await mark(id);
  const [{ dict }] = listPageAnnotations(await pdfDocumentCache(getDocument(id)!.bytes), 0);
  const xs = pointsOf(numbersOf(dict, 'QuadPoints')).map(([x]) => x);
  expect(Math.min(...xs)).toBeCloseTo(70, 0);
  expect(Math.max(...xs)).toBeCloseTo(90, 0);
});

test("the engine's marker lies on the selected letter too", async () => {
  const { id, entry, text } = await showLetters();
  const putDown = new AbortController();
  onTestFinished(() => putDown.abort());
  markLetters();
  measureWhileMarking(id, putDown.signal);
  // Starts the measuring, which listens for this on the container. A dispatched event leaves the
  // selection as it is, where a real press could clear it.
  text.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  const manager = entry.editor as unknown as AnnotationEditorUIManager;
  const edges = () => {
    // The boxes are shares of the page, so the page width turns them back into points.
    const [{ x, width }] = manager.getSelectionBoxes(text.closest<HTMLDivElement>('.textLayer')!)!;
    return [x, x + width].map((edge) => Math.round(edge * A5[0]));
  };
  // Nobody awaits the measuring, so the first boxes may still be the engine's own.
  await expect.poll(edges).toEqual([70, 90]);
});
