/*
 * Adds, changes and deletes annotations on blank pages, then reads the result back from their
 * dictionaries or from the text that Poppler and MuPDF find. Tests that need a finished file go
 * through `changeSoundly`, which gives its bytes and a document; the others work on a loaded
 * document in memory. Where a page has a single comment, the first of `idsOn` addresses it.
 */
import { PDFDict, type PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { loadPdf } from '../../pdf/document.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { dictAt, entryAt, numberAt } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import {
  type AnnotationEntries,
  innerRectOf,
  numbersOf,
  rectOf,
  setEntries,
  textOf,
} from '../appearances/annotation-entries.ts';
import { BLUE, blankPages, COMMENT_KINDS, idsOn } from '../comment-fixture.ts';
import { addReply, addStickyNote } from './add-annotations.ts';
import { addAnnotation } from './annotation-fields.ts';
import {
  deleteAnnotation,
  moveAnnotation,
  readAnnotationStyle,
  setAnnotationContents,
  setAnnotationRect,
  setAnnotationStyle,
} from './change-annotation.ts';
import { annotationId, findAnnotation, getAnnotationDict } from './find-annotation.ts';
import { addStampAnnotation } from './stamps.ts';

const withComment = async (kind: string, rotation = 0) =>
  changeSoundly(await blankPages(rotation), COMMENT_KINDS[kind], { pages: [0] });
/**
 * Looks the dictionary up anew at each call, so it also serves after a change. The page must have
 * an annotation, since the result is taken as present.
 */
const firstOf = (doc: PDFDocument) => getAnnotationDict(doc, 0, idsOn(doc)[0])!;

test.each([
  ['rectangle', [98.5, 68.5, 201.5, 131.5]],
  ['arrow', [88, 58, 212, 142]],
  ['underline', [100, 100, 200, 130]],
  ['note', [140, 88, 162, 110]],
  ['caret', [135, 86.5, 165, 104.5]],
])('a %s has its rectangle, a name of its own and an appearance', async (kind, rect) => {
  const annot = firstOf((await withComment(kind)).doc);
  expect(rectOf(annot)).toEqual(rect);
  // The shape of a random UUID: version 4 opens the third group, and 8, 9, a or b the fourth.
  expect(textOf(annot, 'NM')).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  // A box equal to the rectangle lets readers place the drawing without stretching it.
  expect(numbersOf(dictAt(dictAt(annot, 'AP'), 'N'), 'BBox')).toEqual(rect);
});

test('only the exact id on the right page addresses an annotation', async () => {
  const { doc } = await withComment('note');
  const [id] = idsOn(doc);
  const finds = (text: string, pageIndex = 0) => findAnnotation(doc, pageIndex, text) !== null;
  // A plain comparison of strings would fail the second case, and a lenient parser would let the
  // last four through.
  expect([id, `${id}0`, `${id}3`, id.slice(0, -1), `R${id}`, ` ${id}`].map((text) => finds(text))).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
  // A wrong page index has to give a plain miss, not an exception, and `addReply` gives null
  // before it writes anything.
  expect([finds(id, 1), finds(id, 7), addReply(doc, 1, id, { color: BLUE })]).toEqual([false, false, null]);
});

test('a comment leaves the content of its page alone, and pages that share their list of annotations', async () => {
  const doc = await loadPdf(await blankPages());
  // One array serves as the list of every page, so the note reaches page 0 alone only if that page
  // gets a list of its own first.
  const shared = doc.context.register(doc.context.obj([]));
  const Contents = doc.context.register(doc.context.stream('q Q'));
  for (const { node } of doc.getPages()) setEntries(node, { Annots: shared, Contents });
  COMMENT_KINDS.note(doc);
  expect([idsOn(doc, 0).length, idsOn(doc, 1).length]).toEqual([1, 0]);
  // `toBe` asks for the very same stream object, so a rewritten or wrapped copy would fail even if
  // it drew the same.
  expect(entryAt(doc.getPage(0).node, 'Contents')).toBe(doc.context.lookup(Contents));
});

test('deleting takes the whole thread with its pop-ups and nothing else, also when it is appended', async () => {
  const { bytes, doc } = await changeSoundly(
    await blankPages(),
    (made) => {
      const note = (contents: string) => addStickyNote(made, 0, [50, 50], { color: BLUE, contents });
      const reply = addReply(made, 0, annotationId(note('A')), { color: BLUE, contents: 'B' })!;
      const Parent = addReply(made, 0, annotationId(reply), { color: BLUE, contents: 'C' })!;
      // The pop-up is tied to the last reply by `Parent` alone, so `threadOf` has to go from A to
      // B to C and then to the pop-up.
      addAnnotation(made, 0, { Subtype: 'Popup', Rect: [0, 0, 9, 9], Parent });
      note('Bleibt');
    },
    { pages: [0] },
  );
  // The ids read from `doc` still hold here, as appending keeps the object numbers of the file. Of
  // the five annotations only the last, at index 4, is outside the thread.
  const after = await loadPdf(await appendToPdf(bytes, (loaded) => deleteAnnotation(loaded, 0, idsOn(doc)[0])));
  expect(idsOn(after)).toEqual([idsOn(doc)[4]]);
});

test('moving shifts every point of a drawing, and its pop-up', async () => {
  const doc = await loadPdf(await blankPages());
  // Here the drawing leads to the pop-up through its `Popup` entry, the only link that
  // `shiftAnnotation` follows.
  const Popup = addAnnotation(doc, 0, { Subtype: 'Popup', Rect: [0, 0, 9, 9] });
  const id = annotationId(
    addAnnotation(doc, 0, {
      Subtype: 'Ink',
      Rect: [1, 2, 3, 4],
      InkList: [
        [1, 2, 3, 4],
        [2, 2],
      ],
      Popup,
    }),
  );
  moveAnnotation(doc, 0, id, 10, 100);
  expect(readAnnotationStyle(doc, 0, id)?.rect).toEqual([11, 102, 13, 104]);
  // `InkList` is a list of strokes, each shifted by itself: x by 10 and y by 100, so 1 2 becomes
  // 11 102.
  expect(String(entryAt(getAnnotationDict(doc, 0, id)!, 'InkList'))).toBe('[ [ 11 102 13 104 ] [ 12 102 ] ]');
  expect(rectOf(doc.context.lookup(Popup, PDFDict))).toEqual([10, 100, 19, 109]);
});

// A new author causes no redraw, and a stamp keeps its drawing whatever the colour. An opacity of
// 1.5 is cut to 1 but still causes a redraw.
test.each([
  ['arrow', { author: 'Ben' }, true],
  ['stamp', { color: BLUE }, true],
  ['arrow', { opacity: 1.5 }, false],
])('restyling a %s with %o keeps its appearance: %s', async (kind, change, isKept) => {
  const { doc } = await withComment(kind);
  // As text, the entry shows the reference to the drawing and not its content, so a redraw is
  // noticed even if it looks the same.
  const before = String(entryAt(firstOf(doc), 'AP'));
  await setAnnotationStyle(doc, 0, idsOn(doc)[0], change);
  expect(String(entryAt(firstOf(doc), 'AP')) === before).toBe(isKept);
  expect(numberAt(firstOf(doc), 'CA') ?? 1).toBe(1);
});

test('a rectangle that was resized keeps its new size when it is restyled', async () => {
  const { doc } = await withComment('rectangle');
  // The corners come in the wrong order on purpose; they are stored as 10, 20, 90, 50. The
  // restyling below then draws anew and must not grow the rectangle by the line width again.
  setAnnotationRect(doc, 0, idsOn(doc)[0], [90, 50, 10, 20]);
  await setAnnotationStyle(doc, 0, idsOn(doc)[0], { color: [1, 0, 0], opacity: 0.5 });
  const rect = [10, 20, 90, 50];
  expect(readAnnotationStyle(doc, 0, idsOn(doc)[0])).toEqual({ color: [1, 0, 0], opacity: 0.5, author: 'Anna', rect });
  expect(numbersOf(dictAt(dictAt(firstOf(doc), 'AP'), 'N'), 'BBox')).toEqual(rect);
});

test('marks of other programs are still seen whole, and the text under them, when they are recoloured', async () => {
  const doc = await loadPdf(await blankPages());
  const green = [0, 0.6, 0] as [number, number, number];
  const multiply = { ExtGState: { X: { BM: 'Multiply' } } };
  // Stands for a drawing made elsewhere. Its blend mode lets the text below show through and has
  // to pass to the new drawing.
  const N = doc.context.register(doc.context.stream('', { Subtype: 'Form', Resources: multiply }));
  const recoloured = async (entries: AnnotationEntries) => {
    const id = annotationId(addAnnotation(doc, 0, { C: [1, 1, 0], ...entries }));
    await setAnnotationStyle(doc, 0, id, { color: green });
    const annot = getAnnotationDict(doc, 0, id)!;
    return { annot, drawing: dictAt(dictAt(annot, 'AP'), 'N') };
  };
  // The area has the colour of the line, so `interiorFor` turns it green as well.
  const area = await recoloured({ Subtype: 'Square', Rect: [10, 10, 90, 90], IC: [1, 1, 0], AP: { N } });
  expect(numbersOf(area.annot, 'IC')).toEqual(green);
  expect(String(dictAt(area.drawing, 'Resources'))).toContain('/BM /Multiply');
  const ink = await recoloured({ Subtype: 'Ink', Rect: [10, 10, 90, 90], InkList: [[20, 20, 80, 80]], AP: { N } });
  expect(String(dictAt(ink.drawing, 'Resources'))).toContain('/BM /Multiply');

  // Left to the readers, a stroke wider than half its rectangle would be a thin line.
  const minus = { Subtype: 'Ink', Rect: [8, 8, 92, 12], InkList: [[10, 10, 90, 10]], BS: { W: 4 } };
  // The rectangle is 4 high, so half of it is 2, less than the stroke's 4.
  expect((await recoloured(minus)).drawing).toBeDefined();

  const QuadPoints = [10, 30, 60, 30, 10, 20, 60, 20];
  // The rectangle lies far from the marked text. The new drawing takes its box from the points: x
  // from 10 to 60, y from 20 to 30.
  const misplaced = await recoloured({ Subtype: 'Highlight', Rect: [200, 0, 210, 9], QuadPoints });
  expect(numbersOf(misplaced.drawing, 'BBox')).toEqual([10, 20, 60, 30]);
  const thick = await recoloured({ Subtype: 'Square', Rect: [10, 10, 90, 90], RD: [0, 0, 0, 0], BS: { W: 6 } });
  // Half of the 6 wide stroke lies inside: 10 + 3 = 13 and 90 - 3 = 87.
  expect(innerRectOf(thick.annot, 3)).toEqual([13, 13, 87, 87]);
});

test('an arrow that was resized stays so when it is restyled', async () => {
  const { doc } = await withComment('arrow');
  // The old rectangle, 88 58 212 142, measures 124 by 84, so both sides double. The start at 100,
  // 130 goes to (100 - 88) * 2 = 24 and (130 - 58) * 2 = 144. Were `L` left as it was, the redraw
  // would put the arrow back in its old place.
  setAnnotationRect(doc, 0, idsOn(doc)[0], [0, 0, 248, 168]);
  await setAnnotationStyle(doc, 0, idsOn(doc)[0], { color: [1, 0, 0] });
  expect(numbersOf(firstOf(doc), 'L')).toEqual([24, 144, 224, 24]);
});

test.each([
  ['text box', 0],
  ['text box', 90],
  ['measurement', 0],
])('the new text of a %s shows whole on a page turned by %i', async (kind, rotation) => {
  const { bytes, doc } = await withComment(kind, rotation);
  // Ł and ź are missing from the Windows Latin encoding of the standard fonts, so this text can't
  // be drawn with those alone.
  const text = 'Hallo Welt (schön), Łódź und mehr';
  const changed = await changeSoundly(
    bytes,
    (loaded) => {
      // Rich text left in place would win over the new contents in readers, so the change has to
      // remove it.
      setEntries(firstOf(loaded), { RC: pdfText('<p>Hallo</p>') });
      return setAnnotationContents(loaded, 0, idsOn(doc)[0], text);
    },
    { pages: [0] },
  );
  expect(entryAt(firstOf(changed.doc), 'RC')).toBeUndefined();
  // The box may break the text into lines, so any run of white space counts as one space.
  expect((await popplerText(changed.bytes)).replace(/\s+/g, ' ').trim()).toBe(text);
});

test('a stamp leaves out a name that it has no letters for', async () => {
  const stamp = (doc: PDFDocument) => addStampAnnotation(doc, 0, [150, 100], 'Final', { author: '王小明' });
  const { bytes, doc } = await changeSoundly(await blankPages(), stamp, { pages: [0] });
  // Anchored at both ends, so that neither substitute signs nor a stray comma may stand where the
  // name was left out. `T` still keeps the full name.
  expect(await popplerText(bytes)).toMatch(/^\s*ERLEDIGT\s+\d\d\.\d\d\.\d{4}, \d\d:\d\d\s*$/);
  expect(textOf(firstOf(doc), 'T')).toBe('王小明');
});

test('a text box of another program keeps its size when it is recoloured', async () => {
  const { doc } = await withComment('text box');
  // The two entries disagree on the size, 20 against 14. The 14 of `DS` has to survive, while the
  // colour comes from the change.
  setEntries(firstOf(doc), { DA: pdfText('/F0 20 Tf'), DS: pdfText("font: 'Arial',sans-serif 14.00pt;color:#0000D3") });
  await setAnnotationStyle(doc, 0, idsOn(doc)[0], { color: [1, 0, 0] });
  expect(textOf(firstOf(doc), 'DA')).toBe('/Helv 14 Tf 1 0 0 rg');
});

test.each([0, 90, 180, 270])('a stamp reads from left to right on a page turned by %i', async (rotation) => {
  const { bytes } = await withComment('stamp', rotation);
  const { stdout } = await runJudge('mutool', ['draw', '-F', 'stext', '-o', '-', 'a.pdf', '1'], { 'a.pdf': bytes });
  // MuPDF gives the direction on the page as it is seen, so 1 0 is upright at each rotation.
  // Turning can leave a negative zero, which means the same.
  expect(/<line [^>]*dir="([^"]+)"/.exec(stdout)?.[1].replace('-0', '0')).toBe('1 0');
  expect(await popplerText(bytes)).toMatch(/GEPRÜFT\s+Anna, \d\d\.\d\d\.\d{4}, \d\d:\d\d/);
});
