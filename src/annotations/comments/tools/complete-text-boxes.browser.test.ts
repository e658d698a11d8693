/*
 * Checks that text boxes keep their words, size, place and frame when they are drawn anew. The
 * first test hands bytes straight to completeTextBoxes; the last one reaches it as a contributed
 * converter, by saving a typed box that waits in the engine's pending input. Between them,
 * editorStart compares where the engine would begin its text in boxes that drawFreeText has drawn.
 * Results are read back from the written bytes, not from the objects that were changed.
 */
import { PDFDict, PDFString } from '@cantoo/pdf-lib';
import { AnnotationEditorType } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { popplerText } from '../../../../scripts/judges/pdf-judges.ts';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { decodeStreamBytes } from '../../../pdf/content/page-content.ts';
import { loadPdf, modifyPdf } from '../../../pdf/document.ts';
import { dictAt, entryAt } from '../../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../../pdf/pdf-strings.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { addDrawing, bytesWithInput } from '../../../workspace/documents/pending-input.ts';
import { contribute } from '../../../workspace/tools/contributed.ts';
import { numbersOf, rectOf, textOf } from '../../appearances/annotation-entries.ts';
import { drawFreeText, freeTextStyle } from '../../appearances/free-text.ts';
import { addAnnotation } from '../../builders/annotation-fields.ts';
import { annotationId, listPageAnnotations } from '../../builders/find-annotation.ts';
import { blankPages } from '../../comment-fixture.ts';
import { completeTextBoxes } from './complete-text-boxes.ts';

test('a line longer than the page goes on below in its own size', async () => {
  // 148 characters without a line break, all of them Western European: only the rule for 40
  // characters in a line picks this box.
  const value = `${'Dieser Satz ist länger als das Blatt breit ist. '.repeat(3)}Ende`;
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    const DA = PDFString.of('/Helv 12 Tf 0 g');
    addAnnotation(doc, 0, { Subtype: 'FreeText', Rect: [2, 150, 298, 166], Contents: pdfText(value), DA });
  });
  const completed = await completeTextBoxes(bytes, [{ pageIndex: 0, value }]);
  const [{ dict }] = listPageAnnotations(await loadPdf(completed), 0);
  const [, bottom, right, top] = rectOf(dict);
  // The top edge stays at 166 and the box grows downwards. It was 16 points high, so more than 40
  // means several lines instead of smaller letters.
  expect([top, right <= 300, top - bottom > 40]).toEqual([166, true, true]);
  expect((await popplerText(completed)).replace(/\s+/g, ' ')).toContain('breit ist. Ende');
});

/** Where the engine's editor begins, on the page. */
async function editorStart(rotation: number, text: string): Promise<number[]> {
  const bytes = await modifyPdf(await blankPages(rotation), async (doc) => {
    const DA = PDFString.of('/Helv 12 Tf 0 g');
    // 40 points high: room for one line of 12 points, but not for four, which need at least 48.
    const Rect = [100, 80, 140, 120];
    const ref = addAnnotation(doc, 0, { Subtype: 'FreeText', Rect, Contents: pdfText(text), DA });
    await drawFreeText(doc, doc.context.lookup(ref, PDFDict), doc.getPage(0));
  });
  const proxy = await openRenderDocument(bytes);
  const [{ rect, textPosition }] = await (await proxy.getPage(1)).getAnnotations();
  await proxy.loadingTask.destroy();
  // textPosition counts from the first corner of rect, so only their sum can be compared between
  // boxes whose rect may differ.
  return textPosition.map((value: number, axis: number) => Math.round(value + rect[axis]));
}

test.each([0, 90, 180, 270])(
  'a text box of several lines stays where it is when it is opened, turned by %i°',
  async (rotation) => {
    expect(await editorStart(rotation, 'Eins\nZwei\nDrei\nVier')).toEqual(await editorStart(rotation, 'Eins'));
  },
);

test.each([
  [0, 0],
  [20, -10],
])('a text box with a frame and a line keeps both when its words change, moved by %i, %i', async (dx, dy) => {
  contribute({ converters: { textBoxes: async () => completeTextBoxes } });
  // Red in DA is the frame's colour, #000080 in DS the text's. RD moves the text's left edge to 50
  // + 60 = 110, where the line in CL ends.
  const look = {
    Rect: [50, 60, 250, 140],
    RD: [60, 2, 2, 20],
    CL: [55, 135, 80, 90, 110, 90],
    C: [1, 1, 0.8],
    BS: { W: 2 },
    DA: PDFString.of('1 0 0 rg /Helv 12 Tf'),
    DS: PDFString.of('font: Helvetica 12pt; color:#000080'),
  };
  let id = '';
  const bytes = await modifyPdf(await blankPages(), async (doc) => {
    const ref = addAnnotation(doc, 0, { Subtype: 'FreeText', Contents: pdfText('Hier fehlt die Quelle.'), ...look });
    await drawFreeText(doc, doc.context.lookup(ref, PDFDict), doc.getPage(0));
    id = annotationId(ref);
  });
  const proxy = await openRenderDocument(bytes);
  const [{ rect, textPosition }] = await (await proxy.getPage(1)).getAnnotations();
  // firstBase takes the font size off the top of a typed box to find its first line. The 12 added
  // here cancels that, so the shift found is exactly dx, dy.
  const [x, y] = [rect[0] + textPosition[0] + dx, rect[1] + textPosition[1] + 12 + dy];
  const typed = { annotationType: AnnotationEditorType.FREETEXT, id, pageIndex: 0, popupRef: '', rotation: 0 };
  // The new words are short and Western European, so the box is redrawn only because its id leads
  // findFramed to the framed one.
  addDrawing(proxy, {
    ...typed,
    value: 'Hier steht sie.',
    rect: [x, y - 16, x + 80, y],
    fontSize: 12,
    color: [0, 0, 128],
  });
  // The typed box waits in the proxy, which therefore has to live until the bytes are written.
  const saved = await loadPdf(await bytesWithInput({ bytes, proxy }));
  await proxy.loadingTask.destroy();
  const { dict } = listPageAnnotations(saved, 0)[0];
  // Even places are x, odd ones y: moved by 20, -10, the Rect becomes 70, 50, 270, 130.
  const moved = (points: number[]) => points.map((value, index) => Math.round(value + (index % 2 ? dy : dx)));
  expect(textOf(dict, 'Contents')).toBe('Hier steht sie.');
  expect(rectOf(dict).map(Math.round)).toEqual(moved(look.Rect));
  expect(numbersOf(dict, 'CL').map(Math.round)).toEqual(moved(look.CL));
  expect(freeTextStyle(dict)).toEqual({ color: [0, 0, expect.closeTo(0.5, 1)], frameColor: [1, 0, 0], size: 12 });
  const drawing = decodeLatin1(decodeStreamBytes(saved, entryAt(dictAt(dict, 'AP'), 'N'))!);
  expect(drawing).toMatch(/1 0 0 RG[\s\S]*1 1 0\.8 rg/);
});
