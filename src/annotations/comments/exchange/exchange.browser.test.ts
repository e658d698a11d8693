/*
 * Sends comments through the whole exchange and compares what arrives with what was sent. Most
 * tests build a PDF with `made`, turn it into a returned PDF or an XFDF text, and read it into
 * another PDF with `imported`, which gives back the new bytes, the notice and the threads. The
 * same case often runs by both ways, since a comment must be known again whether it comes as PDF
 * or as XFDF. Further tests look at how pages of a copy are found in the document, and at the
 * reports in CSV and PDF. External judges check the files where the own reader would be too
 * lenient.
 */
import { type PDFDocument, PDFName, PDFString, StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { runJudge } from '../../../../scripts/judges/judge.ts';
import { expectQpdfAccepts, popplerText } from '../../../../scripts/judges/pdf-judges.ts';
import { stampBates } from '../../../editing/marks/page-marks.ts';
import { parseXml } from '../../../formats/xml.ts';
import { writeFormData } from '../../../forms/exchange/write-form-data.ts';
import { fill, makeForm } from '../../../forms/fields/fields-fixture.ts';
import { annotFlags } from '../../../pdf/annotations/annotation-look.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../../pdf/document.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { dictAt, entryAt, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../../pdf/pdf-strings.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { borderWidthOf, numbersOf, setEntries, textOf } from '../../appearances/annotation-entries.ts';
import { isSeenThrough } from '../../appearances/drawing.ts';
import {
  addLineAnnotation,
  addReply,
  addShapeAnnotation,
  addStickyNote,
  addTextMarkupAnnotation,
} from '../../builders/add-annotations.ts';
import { addAnnotation } from '../../builders/annotation-fields.ts';
import {
  moveAnnotation,
  removeThread,
  setAnnotationContents,
  setAnnotationStyle,
} from '../../builders/change-annotation.ts';
import {
  annotationId,
  annotsToChange,
  getAnnotationDict,
  listPageAnnotations,
} from '../../builders/find-annotation.ts';
import { BLUE, blankPages, COMMENT_KINDS, idsOn } from '../../comment-fixture.ts';
import { addMeasurementAnnotation, listMeasurements } from '../../measuring/measurement-annotations.ts';
import { measure } from '../../measuring/measuring.ts';
import { addInsertSuggestion, addReplaceSuggestion, listSuggestions } from '../../review/suggestions.ts';
import { type CommentItem, commentLabel, commentText, filterThreads } from '../comment-item.ts';
import { listComments } from '../list-comments.ts';
import { buildCommentSummaryPdf, writeCommentsCsv } from './comment-reports.ts';
import { importCommentFiles } from './import-files.ts';
import { describeCommentImport } from './import-result.ts';
import { withMarkedWords } from './marked-words.ts';
import { matchPages, pageLooks } from './match-pages.ts';
import { mergeCommentsFromPdf } from './merge-comments.ts';
import { importXfdfComments } from './read-xfdf.ts';
import { writeCommentsXfdf } from './write-xfdf.ts';
import { matchXfdfPages } from './xfdf-pages.ts';

async function threadsOf(bytes: Uint8Array): Promise<readonly CommentItem[]> {
  const proxy = await openRenderDocument(bytes);
  // Closes the engine's document whether or not the listing succeeds.
  return listComments(proxy).finally(() => proxy.loadingTask.destroy());
}

/** "A(B(C)) D" */
const outline = (threads: readonly CommentItem[]): string =>
  threads.map(({ contents, replies }) => contents + (replies.length ? `(${outline(replies)})` : '')).join(' ');

/**
 * No looks of the pages are passed on, so these files are like those of programs that write none.
 */
const xfdfOf = async (bytes: Uint8Array) =>
  writeCommentsXfdf(await threadsOf(bytes), 'A & B.pdf', await loadPdf(bytes));
/**
 * For elements as other programs might write them, including broken ones.
 */
const xfdfWith = (elements: string) => `<xfdf xmlns="http://ns.adobe.com/xfdf/"><annots>${elements}</annots></xfdf>`;
/**
 * Starts from two blank pages, so an index of 2 or more is a page that the document lacks.
 */
const made = async (change: (doc: PDFDocument) => unknown) => modifyPdf(await blankPages(), change);

async function imported(into: Uint8Array, contents: (Uint8Array | string)[], passwords?: string[]) {
  // The names count from 1 in the given order, and the notices refer to unreadable files by them:
  // the third is 'Datei 3'.
  const files = contents.map((content, index) => ({
    name: `Datei ${index + 1}`,
    bytes: typeof content === 'string' ? new TextEncoder().encode(content) : content,
  }));
  let notice = '';
  const bytes = await modifyPdf(into, async (doc) => {
    // Caught in a variable because modifyPdf hands back the bytes.
    notice = describeCommentImport(await importCommentFiles(doc, files, passwords));
  });
  return { bytes, notice, threads: await threadsOf(bytes) };
}

/**
 * Each note sits at the same spot of the first page, so notes differ by text, author and name, not
 * by place.
 */
const note = (doc: PDFDocument, contents: string, author = 'Anna') =>
  annotationId(addStickyNote(doc, 0, [50, 50], { color: BLUE, contents, author }));
const reply = (doc: PDFDocument, id: string, contents: string, author?: string) =>
  annotationId(addReply(doc, 0, id, { color: BLUE, contents, author })!);

/** As the engine's editors and many other programs write them: without a name. */
const nameless = (text: string, extra = {}) => ({
  Subtype: 'Text',
  Rect: [1, 1, 20, 20],
  Contents: pdfText(text),
  ...extra,
});

test('comments are listed as threads; a group, a reply to a link and a circle of replies lose none', async () => {
  const threads = await threadsOf(
    await made((doc) => {
      // Added first but placed on the second page, so it has to come last in the list.
      addAnnotation(doc, 1, nameless('Hinten'));
      // Evaluated from the inside: B answers A, and C answers B.
      reply(doc, reply(doc, note(doc, 'A'), 'B'), 'C');
      // A link is no comment. Its answer has no thread to join and must stand as one of its own.
      const link = addAnnotation(doc, 0, { Subtype: 'Link', Rect: [0, 0, 9, 9] });
      const IRT = addAnnotation(doc, 0, nameless('D', { IRT: link }));
      // A member of a group is not an answer, so the second D is listed beside the first one and
      // not below it.
      addAnnotation(doc, 0, nameless('D', { IRT, RT: 'Group' }));
      const own = doc.context.nextRef();
      // The reference is drawn before the object exists, so that the comment can answer itself. A
      // walk that starts only from comments without a parent would miss it.
      doc.context.assign(own, doc.context.obj(nameless('Kreis', { IRT: own })));
      annotsToChange(doc, 0).push(own);
    }),
  );
  expect(outline(threads)).toBe('A(B(C)) D D Kreis Hinten');
  expect(threads[0]).toMatchObject({ page: 1, author: 'Anna', color: '#0000ff', date: expect.any(Date) });
  // Blanks around the search and its case don't count, and a hit in an answer keeps the thread
  // from its root: C is found, A and B stay.
  expect(outline(filterThreads(threads, ' c '))).toBe('A(B(C))');
  // The label is searched too; each comment here is a 'Notiz', so nothing is filtered out.
  expect(outline(filterThreads(threads, 'NOTIZ'))).toBe(outline(threads));
});

// The notes have the same text, place and kind, so the author is what keeps them apart when they
// have no names.
test.each([
  ['named notes', (author: string) => made((doc) => note(doc, 'Hm', author))],
  [
    'notes without names',
    (author: string) => made((doc) => addAnnotation(doc, 0, nameless('Hm', { T: pdfText(author) }))),
  ],
])('two people’s %s on copies of one file both arrive, once, whichever way they come', async (_, comment) => {
  const copies = [await comment('Anna'), await comment('Ben')];
  const xfdfs = await Promise.all(copies.map(xfdfOf));
  // The first import goes once by XFDF and once by PDF. The second then brings both kinds of
  // copies and the document's own export, and none of them may count as new.
  for (const first of [xfdfs, copies]) {
    // The last entry is no XML at all. It must be named without keeping the others from being
    // read.
    const { bytes, notice } = await imported(await blankPages(), [...first, 'kein XML']);
    expect(notice).toBe('2 Kommentare von Anna, Ben übernommen. Nicht lesbar: Datei 3.');
    expect((await imported(bytes, [...xfdfs, ...copies, await xfdfOf(bytes)])).notice).toBe('Keine neuen Kommentare.');
  }
});

test('the own export is known again: twins, and comments that have no object number', async () => {
  const bytes = await made((doc) => {
    // Two comments that are equal in everything, which must neither merge into one nor multiply.
    for (const _ of [1, 2]) addAnnotation(doc, 0, nameless('Zwilling'));
    // Written straight into the page's list, so it has no reference by which it could be
    // identified.
    annotsToChange(doc, 0).push(doc.context.obj(nameless('Direkt')));
  });
  const xfdf = await xfdfOf(bytes);
  // The same file adds nothing to its source but all three comments to an empty copy, so the twins
  // are counted and not just compared.
  expect((await imported(bytes, [xfdf])).notice).toBe('Keine neuen Kommentare.');
  expect(outline((await imported(await blankPages(), [xfdf])).threads)).toBe('Zwilling Zwilling Direkt');
});

test('XFDF carries text, threads and geometry to an empty copy', async () => {
  // Angle brackets, an ampersand and quotes need escaping in XML, and a bare carriage return would
  // be read back as a line feed if it were written as it is.
  const text = '<Größe> & "mehr"\rZeile';
  const bytes = await made(async (doc) => {
    reply(doc, reply(doc, note(doc, text), 'B'), 'C');
    // One after the other, because the checks below rely on the order of the annotations.
    for (const kind of ['arrow', 'highlight', 'text box']) await COMMENT_KINDS[kind](doc);
    addAnnotation(doc, 0, { Subtype: 'Ink', Rect: [0, 0, 9, 9], InkList: [[1, 2, 3, 4]] });
  });
  const xfdf = await xfdfOf(bytes);
  // The own parser might forgive what other programs reject, so xmllint confirms that the file is
  // well-formed.
  expect((await runJudge('xmllint', ['--noout', 'a.xfdf'], { 'a.xfdf': xfdf })).status).toBe(0);
  // The note was set at 50, 50 as its upper left corner and is 22 wide and high, which gives 50,
  // 28 to 72, 50.
  expect(xfdf).toMatch(
    /<text page="0" rect="50.00,28.00,72.00,50.00" name="[\w-]{36}" date="D:\d{14}Z" title="Anna" color="#0000FF" flags="print" /,
  );

  const copy = await imported(await blankPages(), [xfdf]);
  await expectQpdfAccepts(copy.bytes);
  expect(outline(copy.threads)).toBe(outline(await threadsOf(bytes)));
  // The first three annotations are the note and its two answers; the rest follow in the order
  // they were made.
  const [line, highlight, box, ink] = listPageAnnotations(await loadPdf(copy.bytes), 0)
    .slice(3)
    .map(({ dict }) => dict);
  expect(numbersOf(line, 'L')).toEqual([100, 130, 200, 70]);
  expect(numbersOf(highlight, 'QuadPoints')).toHaveLength(8);
  // The colour of a text box belongs to its text and is kept in DA, so no C may appear; there it
  // would be a background.
  expect([entryAt(box, 'C'), String(entryAt(box, 'DA'))]).toEqual([undefined, '(/Helv 12 Tf 0 0 1 rg)']);
  expect(String(entryAt(ink, 'InkList'))).toBe('[ [ 1 2 3 4 ] ]');
});

test('a stroke with the text marker is as wide after XFDF, and its text is seen through it', async () => {
  const InkList = [[10, 20, 90, 20]];
  // The rectangle is the stroke with half its width of 12 around it: x from 10 - 6 to 90 + 6, and
  // y from 20 - 6 to 20 + 6.
  const marker = { Subtype: 'Ink', IT: 'InkHighlight', Rect: [4, 14, 96, 26], C: [1, 1, 0], BS: { W: 12 }, InkList };
  const copy = await imported(await blankPages(), [await xfdfOf(await made((doc) => addAnnotation(doc, 0, marker)))]);
  const [{ dict }] = listPageAnnotations(await loadPdf(copy.bytes), 0);
  // The intent makes the stroke transparent to the text below it, so both the intent and the width
  // have to survive.
  expect([isSeenThrough(dict), borderWidthOf(dict)]).toEqual([true, 12]);
});

test('XFDF keeps a struck-out word with the caret that replaces it, and a hidden note hidden', async () => {
  const bytes = await made((doc) => {
    addReplaceSuggestion(doc, 0, [[10, 30, 60, 30, 10, 20, 60, 20]], 'alt', 'neu');
    // The flags 2 for hidden and 4 for print together give 6.
    addAnnotation(doc, 0, nameless('Erledigt', { F: 6 }));
  });
  const xfdf = await xfdfOf(bytes);
  // Swaps the two lines, so that the caret comes before the strike-out it refers to. A reader that
  // resolves references as it goes would lose the link.
  const caretFirst = xfdf.replace(/(.*<strikeout.*\n)(.*<caret.*\n)/, '$2$1');
  // If the pattern no longer fitted the written file, the loop would test the same order twice
  // without anyone noticing.
  expect(caretFirst).not.toBe(xfdf);
  for (const file of [xfdf, caretFirst]) {
    const doc = await loadPdf((await imported(await blankPages(), [file])).bytes);
    const found = listPageAnnotations(doc, 0).map(({ dict }) => [
      nameAt(dict, 'Subtype'),
      annotFlags(dict),
      nameAt(dict, 'RT'),
      nameAt(dictAt(dict, 'IRT'), 'Subtype'),
    ]);
    // Sorted because the two files give different orders. Missing entries become empty in the
    // joined text, hence 'StrikeOut,4,,' for the one that refers to nothing.
    expect(found.map(String).sort()).toEqual(['Caret,4,Group,StrikeOut', 'StrikeOut,4,,', 'Text,6,,']);
  }
});

test('what a reviewer decided in another program is read in German, also after XFDF', async () => {
  const bytes = await made((doc) => {
    const IRT = addAnnotation(doc, 0, nameless('Preis prüfen'));
    const decided = { IRT, State: pdfText('Accepted'), StateModel: pdfText('Review') };
    // This text only repeats the state in English, so the German word for the state is shown in
    // its place.
    addAnnotation(doc, 0, nameless('Accepted set by Ben', decided));
    // Here the reviewer added words of their own, which must not be replaced by the state alone.
    addAnnotation(doc, 0, nameless('Accepted, aber erst im Mai', decided));
  });
  const copy = await imported(await blankPages(), [await xfdfOf(bytes)]);
  // Checked on the source and on the copy, so that the state itself is known to have travelled and
  // not just the text.
  for (const file of [bytes, copy.bytes]) {
    const [{ replies }] = await threadsOf(file);
    expect(replies.map(commentText)).toEqual(['Angenommen', 'Accepted, aber erst im Mai']);
  }
});

test('suggested changes can still be accepted after XFDF', async () => {
  const bytes = await made((doc) => {
    // The ampersand in the old text checks the escaping on the way as well.
    addReplaceSuggestion(doc, 0, [[10, 30, 60, 30, 10, 20, 60, 20]], 'a & b', 'neu');
    addInsertSuggestion(doc, 0, [90, 50], 12, '', 'vorn');
  });
  // Comparing the lists of suggestions shows that the link between the struck-out text and the new
  // one is intact, not only the annotations.
  const found = async (file: Uint8Array) => listSuggestions(await loadPdf(file));
  expect(await found((await imported(await blankPages(), [await xfdfOf(bytes)])).bytes)).toEqual(await found(bytes));
});

// Builds annotations that between them use the entries compared at the end, writes them to XFDF
// and expects the same entries in the same order on an empty copy.
test('XFDF carries the look of shapes, the ends of lines, and what a caret asks to insert', async () => {
  const bytes = await made((doc) => {
    const style = { color: BLUE, width: 4, opacity: 0.5 };
    addShapeAnnotation(doc, 0, [10, 10, 60, 60], 'square', { ...style, fill: [1, 0, 0] });
    addLineAnnotation(doc, 0, [10, 10], [60, 60], { ...style, endings: ['ClosedArrow', 'None'] });
    addAnnotation(doc, 0, { Subtype: 'Caret', Rect: [5, 5, 15, 15], F: 4, Contents: pdfText('sehr') });
    // The flags are 4 for print and 128 for locked, so a flag beyond the usual one has to travel
    // too.
    const drawn = { Rect: [10, 10, 60, 60], Vertices: [20, 20, 50, 20, 40, 50], IC: [0, 1, 0], F: 4 + 128 };
    // A dash pattern belongs to the border style, and the umlaut in the subject checks the
    // encoding.
    addAnnotation(doc, 0, { ...drawn, Subtype: 'Polygon', BS: { W: 2, S: 'D', D: [6, 3] }, Subj: pdfText('Käse') });
    addAnnotation(doc, 0, { ...drawn, Subtype: 'PolyLine', BS: { W: 1 }, LE: ['None', 'Circle'] });
    // A callout adds its line, the inner margins, the end of the line and the alignment to the
    // plain text box below.
    const callout = {
      IT: 'FreeTextCallout',
      CL: [20, 180, 60, 90, 80, 60],
      RD: [70, 0, 0, 130],
      LE: 'OpenArrow',
      Q: 1,
    };
    const box = {
      Subtype: 'FreeText',
      F: 4,
      Rect: [10, 10, 190, 190],
      DA: PDFString.of('0 0 1 rg /Cour 9 Tf'),
      BS: { W: 1 },
    };
    addAnnotation(doc, 0, { ...box, ...callout, Contents: pdfText('hier') });
    // The rich text has markup of its own and an escaped ampersand, which must not be escaped
    // twice or resolved once too often.
    const RC = pdfText('<body xmlns="http://www.w3.org/1999/xhtml"><p><b>fett</b> &amp; mehr</p></body>');
    const DS = pdfText('font: bold 9pt Helvetica; color:#FF0000');
    addAnnotation(doc, 0, { ...box, RC, DS, Contents: pdfText('fett & mehr') });
    // A width of 0 means no border, which differs from a missing width: that would stand for 1.
    addShapeAnnotation(doc, 0, [10, 10, 60, 60], 'circle', { ...style, width: 0, fill: BLUE });
    const dimension = { Subtype: 'Line', Rect: [12, 12, 58, 58], L: [20, 20, 50, 50], F: 4, C: BLUE, IT: 'LineArrow' };
    const IRT = addAnnotation(doc, 0, {
      ...dimension,
      BS: { W: 1, S: 'S' },
      LE: ['None', 'None'],
      CP: 'Top',
      CO: [3, 4],
    });
    // A member of a group may have its own colour and text, and these must not be overwritten by
    // those of the annotation it belongs to.
    const joined = { IRT, RT: 'Group', C: [1, 0, 0], Contents: pdfText('eigener Text') };
    addAnnotation(doc, 0, { ...drawn, ...joined, Subtype: 'Polygon', BS: { W: 2, S: 'I' } });
  });
  const copy = await imported(await blankPages(), [await xfdfOf(bytes)]);
  // A missing entry reads 'undefined', so the comparison also notices entries that the import adds
  // on its own.
  const looks = async (file: Uint8Array) =>
    listPageAnnotations(await loadPdf(file), 0).map(({ dict }) =>
      [
        'Subtype',
        'Rect',
        'BS',
        'CA',
        'IC',
        'LE',
        'Contents',
        'Subj',
        'F',
        'IT',
        'CL',
        'RD',
        'Q',
        'RC',
        'DS',
        'DA',
        'CP',
        'CO',
        'RT',
      ].map((key) => String(entryAt(dict, key))),
    );
  expect(await looks(copy.bytes)).toEqual(await looks(bytes));
});

// Each row gives the elements of a file and the outline expected afterwards, where the document
// already holds the comment A with the name 'a'. An element with that name and no text leaves A as
// it is. If two elements share the name, the one that matches A is known and the other comes in as
// a comment of its own. What has no usable page, place or parent is dropped without stopping the
// rest.
test.each([
  [
    'an answer to a known comment',
    '<text name="a" rect="0,0,9,9"/><text inreplyto="a"><contents>B</contents></text>',
    'A(B)',
  ],
  [
    'answers before their parents',
    '<text inreplyto="b"><contents>C</contents></text><text name="b" inreplyto="a"><contents>B</contents></text>',
    'A(B(C))',
  ],
  [
    'only rich text',
    '<Text rect="0 0 9 9"><contents-richtext><body><p>B</p><p>C</p></body></contents-richtext></Text>',
    'A B\nC',
  ],
  [
    'one name for several comments',
    '<text name="a" rect="0,0,9,9"><contents>A</contents></text><text name="a" rect="0,0,9,9"><contents>B</contents></text>',
    'A B',
  ],
  [
    'an open bracket',
    '<freetext rect="0,0,90,20"><contents>B</contents><defaultappearance>(x 9 Tf</defaultappearance></freetext>',
    'A B',
  ],
  [
    'nothing usable',
    '<text page="2" rect="0,0,9,9"/><text page="x" rect="0,0,9,9"/><text/><line start="1,1"/><ink rect="0,0,9,9"/><stamp rect="0,0,9,9"/><text inreplyto="x"/>',
    'A',
  ],
])('XFDF with %s', async (_, elements, expected) => {
  // The fixed name lets the elements of the rows refer to this comment.
  const bytes = await made((doc) => addAnnotation(doc, 0, nameless('A', { NM: PDFString.of('a') })));
  expect(outline((await imported(bytes, [xfdfWith(elements)])).threads)).toBe(expected);
});

const MISSING_PAGES = 'Nicht übernommen: Kommentare auf Seiten, die das Dokument nicht hat.';

test('what an XFDF file has beyond the document and the program is named', async () => {
  // Two stamps are counted together, and page 7 lies beyond the two pages of the document. The
  // notice names what was left out in the order of the file.
  const elements =
    '<stamp rect="0,0,9,9"/><stamp rect="0,0,9,9"/><fileattachment rect="0,0,9,9"/><text page="7" rect="0,0,9,9"/><link/>';
  expect((await imported(await blankPages(), [xfdfWith(elements)])).notice).toBe(
    'Nicht übernommen: Stempel (2), Dateianhang, Kommentare auf Seiten, die das Dokument nicht hat, Link.',
  );
});

test('what was filled into the returned copy’s form stays behind, and is named', async () => {
  // The second field has its value in both files, so it must not be mistaken for a new entry.
  const form = await makeForm([{ name: 'ort' }, { name: 'tag', value: '1.5.' }]);
  const returned = await modifyPdf(form, (doc) => fill(doc, 'ort', 'Kiel'));
  // The file from the form writer has no comments. The empty list is put in front of the fields,
  // and `$&` puts the matched tag back behind it.
  const xfdf = writeFormData(await loadPdf(returned), 'xfdf', 'a.pdf').replace('<fields>', '<annots/>$&');
  for (const file of [returned, new TextEncoder().encode(xfdf)])
    expect((await imported(form, [file])).notice).toBe('Nicht übernommen: Einträge in Formularfeldern.');
});

test('of a comment that was reworded the newer text holds, whichever way it comes back', async () => {
  const original = await made((doc) => note(doc, 'Alt'));
  // Changes text and date of the same comment and leaves its name, so the import sees another
  // version and not another comment.
  const reworded = (text: string, year: number) =>
    modifyPdf(original, (doc) => {
      const [{ dict }] = listPageAnnotations(doc, 0);
      setEntries(dict, { Contents: pdfText(text), M: PDFString.of(`D:${year}0101`) });
    });
  // The note itself carries the date of today, so 2099 is newer and replaces it, while 2001 is
  // older and is left aside.
  for (const [text, year, expected] of [
    ['Neu', 2099, 'Neu'],
    ['Älter', 2001, 'Alt'],
  ] as const) {
    const copy = await reworded(text, year);
    for (const file of [copy, await xfdfOf(copy)]) {
      const { threads, notice } = await imported(original, [file]);
      // The notice has to agree with the outcome: a comment is reported as taken exactly when its
      // text was.
      expect([outline(threads), notice.startsWith('Ein Kommentar von Anna')]).toEqual([expected, expected === text]);
    }
  }
});

test('a comment that was moved or recoloured since comes back so by XFDF, with its answers', async () => {
  const original = await made((doc) => {
    const quads = [[10, 30, 60, 30, 10, 20, 60, 20]];
    addTextMarkupAnnotation(doc, 0, quads, 'Highlight', { color: BLUE, contents: 'A' });
    // The answer hangs on the highlight, which is replaced below. It must still belong to it
    // afterwards.
    addReply(doc, 0, idsOn(doc)[0], { color: BLUE, contents: 'B' });
    addShapeAnnotation(doc, 0, [10, 10, 60, 60], 'square', { color: BLUE, contents: 'C', width: 2 });
  });
  const moved = await modifyPdf(original, async (doc) => {
    // The middle entry is the answer, which is not changed here.
    const [highlight, , square] = idsOn(doc);
    moveAnnotation(doc, 0, highlight, 20, 50);
    await setAnnotationStyle(doc, 0, square, { color: [1, 0, 0] });
    // The later date makes the changed versions win over those in the document.
    for (const id of [highlight, square]) setEntries(getAnnotationDict(doc, 0, id)!, { M: PDFString.of('D:20990101') });
  });
  const { bytes, threads, notice } = await imported(original, [await xfdfOf(moved)]);
  // Two comments were changed. The answer came along unchanged and is not counted.
  expect([outline(threads), notice]).toEqual(['A(B) C', '2 Kommentare übernommen.']);
  const places = async (file: Uint8Array) =>
    listPageAnnotations(await loadPdf(file), 0).map(({ dict }) =>
      ['Rect', 'C', 'QuadPoints', 'NM'].map((key) => String(entryAt(dict, key))),
    );
  // The name is compared as well, since a new one would cut off the answers and make later copies
  // look like new comments.
  expect(await places(bytes)).toEqual(await places(moved));
  // Once taken over, the same file must find nothing left to do.
  expect((await imported(bytes, [await xfdfOf(moved)])).notice).toBe('Keine neuen Kommentare.');
});

test('a text that was changed under its old date holds, also when another copy still has the old one', async () => {
  const original = await made((doc) => {
    note(doc, 'Alt');
    // A fixed date that both versions keep, so the date can't decide which text is newer.
    setEntries(listPageAnnotations(doc, 0)[0].dict, { M: PDFString.of('D:20260101') });
  });
  const reworded = await modifyPdf(original, (doc) =>
    setEntries(listPageAnnotations(doc, 0)[0].dict, { Contents: pdfText('Neu') }),
  );
  for (const file of [reworded, await xfdfOf(reworded)]) {
    // The copies with the old text come after the changed one. They must not bring it back,
    // although their date is just as new.
    const { threads, notice } = await imported(original, [file, original, await xfdfOf(original)]);
    expect([outline(threads), notice]).toEqual(['Neu', 'Ein Kommentar von Anna übernommen.']);
  }
});

test('a comment without a date stays without one, so that a later wording of it is taken', async () => {
  const file = (text: string) => xfdfWith(`<text name="a" rect="9,9,29,29"><contents>${text}</contents></text>`);
  const first = await imported(await blankPages(), [file('Tür')]);
  // If the import put in the current date, a later wording without a date could no longer be
  // recognized as the newer one.
  expect(first.threads).toMatchObject([{ contents: 'Tür', date: null }]);
  const { threads } = await imported(first.bytes, [file('Tor')]);
  expect(threads.map(({ contents }) => contents)).toEqual(['Tor']);
});

test('comments that were deleted or carried out stay away, unless someone went on with them', async () => {
  const copy = await made((doc) => {
    note(doc, 'Preis?');
    // An answer by someone else, so the settled thread has more than one author.
    reply(doc, note(doc, 'Frist?'), 'Ja', 'Ben');
    addReplaceSuggestion(doc, 0, [[10, 30, 60, 30, 10, 20, 60, 20]], 'alt', 'neu');
    note(doc, 'Bleibt');
  });
  // Also the own ones, which went out with the document.
  const settled = await modifyPdf(copy, (doc) => {
    // The list is made before the loop begins, so removing threads doesn't disturb it.
    for (const { dict } of listPageAnnotations(doc, 0))
      if (textOf(dict, 'Contents') !== 'Bleibt') removeThread(doc, 0, dict);
  });
  // This copy goes on with one settled thread and has a new note besides.
  const later = await modifyPdf(copy, (doc) => {
    // Looked up by text, as the comments were made in another copy and their identifiers aren't at
    // hand here.
    const id = (text: string) =>
      annotationId(listPageAnnotations(doc, 0).find(({ dict }) => textOf(dict, 'Contents') === text)!.ref!);
    reply(doc, id('Frist?'), 'Bis Mai', 'Anna');
    note(doc, 'Neu');
  });
  for (const [first, second] of [
    [copy, later],
    [await xfdfOf(copy), await xfdfOf(later)],
  ]) {
    // Nothing was added to the threads in this copy, so the settled ones stay away and the notice
    // says so.
    const again = await imported(settled, [first]);
    expect([outline(again.threads), again.notice]).toEqual([
      'Bleibt',
      'Keine neuen Kommentare. Was hier schon erledigt ist, bleibt weg.',
    ]);
    const { threads, notice } = await imported(again.bytes, [second]);
    expect(outline(threads)).toBe('Bleibt Frist?(Ja Bis Mai) Neu');
    // The four are 'Frist?', 'Ja', 'Bis Mai' and 'Neu': a new answer brings its whole thread back.
    // The price question and the suggestion, with which nobody went on, stay away.
    expect(notice).toBe('4 Kommentare von Anna, Ben übernommen. Was hier schon erledigt ist, bleibt weg.');
  }
});

/** A page for each text. */
async function pagesShowing(...texts: string[]) {
  const doc = await createPdf();
  const font = await doc.embedFont(StandardFonts.Helvetica);
  // The fixed line height lets a text with line breaks fill several lines of the page.
  for (const text of texts) doc.addPage([300, 200]).drawText(text, { x: 20, y: 180, font, size: 9, lineHeight: 12 });
  const bytes = await savePdf(doc);
  // Both views are opened from the same saved bytes, because the matching reads the objects of a
  // file as well as its rendered text.
  return { doc: await loadPdf(bytes), proxy: await openRenderDocument(bytes) };
}

// The places are indexed by the copy's pages and hold the page in the document: [0, undefined, 1]
// says that the second page is gone and the third is now the second. An edited page still gets its
// place from the neighbours that were found. If no page is found, there are no places at all.
test.each([
  ['a cover was put before them', 'Deckblatt eins zwei drei', [1, 2, 3]],
  ['one was taken out', 'eins drei', [0, undefined, 1]],
  ['they were moved', 'drei eins zwei', [1, 2, 0]],
  ['a cover came and one was edited', 'Deckblatt eins ZWEI drei', [1, 2, 3]],
  ['they are others', 'vier fünf', undefined],
])('the pages of a returned copy are found when %s', async (_, words, places) => {
  const [file, copy] = [await pagesShowing(...words.split(' ')), await pagesShowing('eins', 'zwei', 'drei')];
  expect((await matchPages(file, copy))?.places).toEqual(places);
  for (const { proxy } of [file, copy]) void proxy.loadingTask.destroy();
});

test.each([
  ['a cover', ['Deckblatt', 'Miete', 'Kaution', 'Garten'], [1, 2, 3]],
  ['one page less', ['Miete', 'Garten'], [0, undefined, 1]],
])('pages with a new date and new numbers at their foot are found again, with %s', async (_, pages, places) => {
  // The date and the count of pages change the last line of each page, while nine lines stay the
  // same. That share must be enough to find a page again.
  const printed = (names: string[], day: string) =>
    pagesShowing(
      ...names.map((name, index) => {
        const text = Array.from({ length: 9 }, (_, line) => `${name}${line} nach dem Vertrag`).join('\n');
        return `${text}\nStand ${day}, Seite ${index + 1} von ${names.length}`;
      }),
    );
  const [file, copy] = [await printed(pages, '15.1.'), await printed(['Miete', 'Kaution', 'Garten'], '12.1.')];
  expect((await matchPages(file, copy))?.places).toEqual(places);
  for (const { proxy } of [file, copy]) void proxy.loadingTask.destroy();
});

test('pages that got a cover and numbers after the copy went out are the same', async () => {
  const [plain, copy] = [await pagesShowing('Deckblatt', 'eins', 'zwei'), await pagesShowing('eins', 'zwei')];
  const numbers = { prefix: '', suffix: '', start: 1, digits: 4, position: 'footer', slot: 'center' } as const;
  // The numbers are stamped on the cover too, so each page of the document has something that the
  // copy lacks.
  const bytes = await modifyPdf(await savePdf(plain.doc), (doc) =>
    stampBates(doc, { ...numbers, size: 9, margin: 20 }),
  );
  const file = { doc: await loadPdf(bytes), proxy: await openRenderDocument(bytes) };
  // `same` holds indices of the copy's pages. Both count as unchanged, so no question would be
  // asked about them.
  expect(await matchPages(file, copy)).toEqual({ places: [1, 2], same: new Set([0, 1]) });
  for (const { proxy } of [plain, file, copy]) void proxy.loadingTask.destroy();
});

test('pages that were cropped and got a cover after the copy went out are the same', async () => {
  const plain = await pagesShowing('Heizung links', 'Bad oben');
  const opened = async (bytes: Uint8Array) => ({ doc: await loadPdf(bytes), proxy: await openRenderDocument(bytes) });
  // This text lies at x = 200, to the right of where the page is cut below.
  const sent = await modifyPdf(await savePdf(plain.doc), (doc) =>
    doc.getPage(0).drawText('Ablauf rechts', { x: 200, y: 180, size: 9 }),
  );
  const now = await modifyPdf(sent, (doc) => {
    // The page now ends at x = 150, so the text at 200 is out of sight though still in the file.
    // The crop comes before the new page, which would otherwise be page 0.
    doc.getPage(0).setCropBox(0, 0, 150, 200);
    doc.insertPage(0, [300, 200]);
  });
  const [file, copy] = [await opened(now), await opened(sent)];
  expect(await matchPages(file, copy)).toEqual({ places: [1, 2], same: new Set([0, 1]) });
  for (const { proxy } of [plain, file, copy]) void proxy.loadingTask.destroy();
});

/** A page for each picture's length in bytes, with a stamp on all. */
async function scanned(lengths: number[], stamp = '') {
  const doc = await createPdf();
  const font = await doc.embedFont(StandardFonts.Helvetica);
  for (const length of lengths) {
    // One row of grey bytes, so the width is also the length of the picture's data. The length is
    // what makes one picture differ from another.
    const picture = { Subtype: 'Image', Width: length, Height: 1, ColorSpace: 'DeviceGray', BitsPerComponent: 8 };
    const Im = doc.context.register(doc.context.stream('x'.repeat(length), picture));
    const page = doc.addPage([300, 200]);
    page.node.set(PDFName.Resources, doc.context.obj({ XObject: { Im } }));
    // The picture has the same name and size on each page, so the content streams are equal and
    // only the picture behind the name differs.
    page.node.set(PDFName.Contents, doc.context.register(doc.context.stream('q 300 0 0 200 0 0 cm /Im Do Q')));
    if (stamp) page.drawText(stamp, { font, size: 9 });
  }
  const bytes = await savePdf(doc);
  return { doc: await loadPdf(bytes), proxy: await openRenderDocument(bytes) };
}

test('invoices of one template, and scans with the same stamp, only resemble each other', async () => {
  // The first pages differ in a single number, as two invoices do; the second pages are alike.
  const invoice = (number: number) =>
    pagesShowing(
      `Praxis Dr. Müller, Hauptstraße 5, 50667 Köln\nFür die Behandlung erlauben wir uns zu berechnen: ${number}\nBitte überweisen Sie den Betrag innerhalb von vierzehn Tagen.`,
      'Allgemeine Hinweise',
    );
  const [file, copy] = [await invoice(1047), await invoice(1048)];
  // The first page gets a place because it resembles its counterpart, but it is missing from
  // `same`, which is what leads to the question before an import.
  expect(await matchPages(file, copy)).toEqual({ places: [0, 1], same: new Set([1]) });
  // The stamp gives both first pages the same text, while their pictures have 5 and 4 bytes. Equal
  // text must not hide the other picture.
  const [stamped, other] = [await scanned([5, 1], 'Seite 1'), await scanned([4, 1], 'Seite 1')];
  expect((await matchPages(stamped, other))?.same).toEqual(new Set([1]));
  for (const { proxy } of [file, copy, stamped, other]) void proxy.loadingTask.destroy();
});

test('scanned pages are told apart by their pictures', async () => {
  const [file, copy] = [await scanned([3, 1, 2]), await scanned([1, 2, 3])];
  // The picture with one byte is second in the document, that with two is third and that with
  // three is first, hence [1, 2, 0].
  expect((await matchPages(file, copy))?.places).toEqual([1, 2, 0]);
  for (const { proxy } of [file, copy]) void proxy.loadingTask.destroy();
});

test.each([
  ['a cover was put before them', 'Deckblatt eins zwei drei', [1, 2, 3]],
  ['one was taken out', 'eins drei', [0, undefined, 1]],
  ['a cover came and one was edited', 'Deckblatt eins ZWEI drei', [1, 2, 3]],
  ['they are others', 'vier fünf', undefined],
])('the pages of an XFDF file are found when %s', async (_, words, places) => {
  const [file, copy] = [await pagesShowing(...words.split(' ')), await pagesShowing('eins', 'zwei', 'drei')];
  // No comments are needed: the looks written into the file are what the pages are found by.
  const xfdf = writeCommentsXfdf([], 'A.pdf', copy.doc, await pageLooks(copy));
  expect((await matchXfdfPages(file, parseXml(xfdf)!)).places).toEqual(places);
  for (const { proxy } of [file, copy]) void proxy.loadingTask.destroy();
});

test('in an XFDF file of another program, known comments tell where the pages are now', async () => {
  // The note on the first page is the only hint at where the pages went, as the file has no looks
  // and the pages are blank.
  const original = await made((doc) => {
    note(doc, 'Alt');
    doc.addPage([300, 200]);
  });
  // A comment that the document doesn't know, on the page after the one with the known note.
  const xfdf = (await xfdfOf(original)).replace('</annots>', '<text page="1" name="neu" rect="9,9,29,29"/></annots>');
  const bytes = await modifyPdf(original, (doc) => void doc.insertPage(0, [300, 200]));
  const [doc, proxy] = [await loadPdf(bytes), await openRenderDocument(bytes)];
  const { places } = await matchXfdfPages({ doc, proxy }, parseXml(xfdf)!);
  void proxy.loadingTask.destroy();
  // The known note has gone from page 0 to 1. The same step is applied to the page after it, which
  // puts that one at 2.
  expect(places).toEqual([1, 2]);
  expect((await importXfdfComments(doc, xfdf, places)).added).toBe(1);
  // The known note stays single on page 1, and the new one lands on page 2 instead of the page
  // that its number names.
  expect(doc.getPageIndices().map((index) => idsOn(doc, index).length)).toEqual([0, 1, 1, 0]);
});

test('a measurement keeps its scale in XFDF', async () => {
  const scale = { ratio: 50, unit: 'm' } as const;
  const ends: Point[] = [
    [50, 50],
    [200, 50],
  ];
  // The two ends are 150 points apart, and the label is the distance worked out at this scale.
  const measured = measure('distance', ends, scale);
  const xfdf = await xfdfOf(await made((doc) => addMeasurementAnnotation(doc, 0, measured, scale)));
  expect((await runJudge('xmllint', ['--noout', 'a.xfdf'], { 'a.xfdf': xfdf })).status).toBe(0);
  const [listed] = listMeasurements(await loadPdf((await imported(await blankPages(), [xfdf])).bytes));
  // Only the unit is compared here. The ratio may come back slightly rounded and is checked with a
  // tolerance.
  expect(listed).toMatchObject({ kind: 'distance', label: measured.label, scale: { unit: 'm' } });
  expect(listed.scale?.ratio).toBeCloseTo(50);
});

test('comments go to the places that their pages have now', async () => {
  const returned = await loadPdf(await made((doc) => note(doc, 'A')));
  const doc = await loadPdf(await blankPages());
  // Page 0 of the copy is now page 1; the second page has no place.
  const { added } = await mergeCommentsFromPdf(doc, returned, [1, undefined]);
  expect([added, idsOn(doc).length, idsOn(doc, 1).length]).toEqual([1, 0, 1]);
});

test('a comment without a name is known again on a page that has moved', async () => {
  const returned = await loadPdf(await made((doc) => addAnnotation(doc, 0, nameless('A'))));
  // The same comment is already at the new place. It must be looked for there and not on the page
  // with the old number, or it would come twice.
  const doc = await loadPdf(await made((doc) => addAnnotation(doc, 1, nameless('A'))));
  const { added } = await mergeCommentsFromPdf(doc, returned, [1, undefined]);
  expect([added, idsOn(doc, 1).length]).toEqual([0, 1]);
});

test('a comment without a name that was changed in the returned copy replaces the old one', async () => {
  const original = await made((doc) => addAnnotation(doc, 0, nameless('A')));
  // Without a name, the changed comment could be taken for a new one and stand beside the old
  // text. The outline has to show B alone.
  const returned = await modifyPdf(original, (doc) => setAnnotationContents(doc, 0, idsOn(doc)[0], 'B'));
  for (const file of [returned, await xfdfOf(returned)]) {
    expect(outline((await imported(original, [file])).threads)).toBe('B');
  }
});

const withoutNames = (bytes: Uint8Array, NM?: () => ReturnType<typeof pdfText>) =>
  modifyPdf(bytes, (doc) => {
    // Without the second argument the name is removed. With it, the function is called for each
    // comment, so each gets a name of its own.
    for (const { dict } of listPageAnnotations(doc, 0)) setEntries(dict, { NM: NM?.() });
  });

test('comments come once, also from programs that drop their names or give new ones; deleted ones stay away', async () => {
  const sent = await made((doc) => {
    for (const kind of ['note', 'highlight']) COMMENT_KINDS[kind](doc);
    addReply(doc, 0, idsOn(doc)[0], { color: BLUE, contents: 'Stimmt.' });
  });
  // Counts across all comments, so that no two of the new names are equal.
  let count = 0;
  const renamed = await withoutNames(sent, () => pdfText(`neu-${count++}`));
  // The names are dropped, replaced, and replaced on the way through XFDF. In none of these cases
  // may a comment or its answer come in a second time.
  for (const copy of [await withoutNames(sent), renamed, await xfdfOf(renamed)])
    expect((await imported(sent, [copy])).notice).toBe('Keine neuen Kommentare.');
  // Removes the note with its answer; the highlight stays.
  const settled = await modifyPdf(sent, (doc) => removeThread(doc, 0, listPageAnnotations(doc, 0)[0].dict));
  // The removed thread has to be recognized without its name, or it would come back with the next
  // copy.
  expect((await imported(settled, [await withoutNames(sent)])).notice).toContain('bleibt weg');
});

test('a returned PDF brings its answers, and nothing of its pages', async () => {
  const original = await made((doc) => note(doc, 'A'));
  const returned = await modifyPdf(original, (doc) => {
    reply(doc, idsOn(doc)[0], 'B', 'Ben');
    // The action points to a page that is added to the copy in the same step. Copying the comment
    // with everything it refers to would bring that page along.
    addAnnotation(doc, 0, nameless('Sprung', { A: { S: 'GoTo', D: [doc.addPage().ref, 'Fit'] } }));
    // Page 2 exists in the copy since the line above, but not in the document, so this comment is
    // left out and named.
    addAnnotation(doc, 2, nameless('Zu weit'));
  });
  const { bytes, threads, notice } = await imported(original, [returned]);
  expect([outline(threads), notice]).toEqual([
    'A(B) Sprung',
    `2 Kommentare von Ben, Unbekannt übernommen. ${MISSING_PAGES}`,
  ]);
  const objects = (await loadPdf(bytes)).context.enumerateIndirectObjects();
  // The line break in the pattern keeps the page tree's own /Pages entry from being counted.
  expect(objects.filter(([, object]) => /\/Type \/Page\n/.test(String(object)))).toHaveLength(2);
});

test('a protected copy is opened with the document’s own password', async () => {
  const copy = await made((doc) => note(doc, 'Geheim'));
  // The first password is the one for opening, the second the owner's; the import is given the
  // first.
  const { files } = await runJudge('qpdf', ['--encrypt', 'auf', 'chef', '256', '--', 'a.pdf', 'b.pdf'], {
    'a.pdf': copy,
  });
  // The passwords are tried in turn, so a wrong one before the right one does no harm.
  const tried = async (passwords: string[]) => imported(await blankPages(), [files['b.pdf'].slice()], passwords);
  expect(outline((await tried(['alt', 'auf'])).threads)).toBe('Geheim');
  expect((await tried(['alt'])).notice).toBe('Keine neuen Kommentare. Nicht lesbar: Datei 1.');
});

test('the summary and the table hold every comment with its answers', async () => {
  const threads = await threadsOf(
    await made((doc) => {
      // The text begins like a formula and is long enough to run on to a second page of the
      // summary.
      reply(doc, note(doc, `=1+1 ${'lang '.repeat(1500)}Ende`), 'Ja');
      // A comment with nothing but a blank must still be listed with its label.
      addAnnotation(doc, 1, nameless(' '));
    }),
  );
  // The breaks between lines depend on the layout, so each run of white space is folded into one
  // blank.
  const text = (await popplerText(await buildCommentSummaryPdf('Vertrag.pdf', threads))).replace(/\s+/g, ' ');
  expect(text).toMatch(/^Kommentare zu Vertrag.pdf 2 Kommentare, eine Antwort. Erstellt am .* Seite 1 Notiz · Anna · /);
  // 'Seite 1 von 2' is the footer of the summary itself, while 'Seite 2' is the heading for the
  // commented page of the document.
  expect(text).toMatch(/Seite 1 von 2 .*Ende Antwort von Unbekannt · .* Ja Seite 2 Notiz Seite 2 von 2/);
  const rows = writeCommentsCsv(threads).split('\r\n');
  // The apostrophe in front keeps a spreadsheet from calculating a text that starts with an equals
  // sign.
  expect(rows[1]).toMatch(/^1;1;Notiz;Anna;[\d. :]+;'=1\+1/);
  // The answer carries the number of its thread. Its missing author stays empty here, where the
  // summary writes 'Unbekannt'.
  expect(rows[2]).toMatch(/^1;1;Antwort;;[\d. :]+;Ja$/);
});

test('a highlight without a comment tells the words that it marks', async () => {
  const bytes = await made((doc) => {
    const page = doc.getPage(0);
    page.drawText('Die Miete steigt', { x: 20, y: 100, size: 12 });
    page.drawText('im Mai um zehn Euro.', { x: 20, y: 80, size: 12 });
    page.drawText('Es gilt der Miet-', { x: 20, y: 60, size: 12 });
    page.drawText('vertrag vom Mai.', { x: 20, y: 40, size: 12 });
    const lines = [
      [45, 112, 150, 112, 45, 97, 150, 97],
      [10, 92, 58, 92, 10, 77, 58, 77],
    ];
    // The marked text breaks inside a word. The hyphen at the end of the line has to go, so that
    // 'Miet-' and 'vertrag' become one word.
    const divided = [
      [10, 72, 150, 72, 10, 57, 150, 57],
      [10, 52, 150, 52, 10, 37, 150, 37],
    ];
    addTextMarkupAnnotation(doc, 0, divided, 'Highlight', { color: BLUE });
    addTextMarkupAnnotation(doc, 0, lines, 'Highlight', { color: BLUE });
    // The same place with a text of its own: that text is kept, and the marked words don't replace
    // it.
    addTextMarkupAnnotation(doc, 0, lines, 'Underline', { color: BLUE, contents: 'Warum?' });
  });
  const proxy = await openRenderDocument(bytes);
  const rows = writeCommentsCsv(await withMarkedWords(proxy, await listComments(proxy))).split('\r\n');
  // The heading is left out, and the text is the last column of each row.
  const texts = rows.slice(1, 4).map((row) => row.split(';').at(-1));
  // The order of the marks in the table doesn't matter for this test.
  expect(texts).toEqual(
    expect.arrayContaining(['„Miete steigt im Mai“', 'Warum?', '„Es gilt der Mietvertrag vom Mai.“']),
  );
  await proxy.loadingTask.destroy();
});

test('arrows and lines are told apart', async () => {
  const line = { color: BLUE, width: 2 };
  const threads = await threadsOf(
    await made((doc) => {
      // Both lines have the same ends, colour and width, so the label can come only from the
      // arrowhead.
      for (const arrow of [true, false]) addLineAnnotation(doc, 0, [20, 50], [90, 50], { ...line, arrow });
    }),
  );
  expect(threads.map(commentLabel)).toEqual(['Pfeil', 'Linie']);
});
