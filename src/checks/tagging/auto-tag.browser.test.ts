/*
 * Builds small documents from raw content operators, has them tagged, and compares the tags read
 * back with an outline in which each entry is a structure path followed by its text. All tests but
 * one go through `repair`, which calls `open` before and after the change, so the judged result is
 * a written and reloaded file. Where text stands, its font and size, and the lines around it are
 * what the outlines depend on, so a changed coordinate can turn a list into a table. `open` ties
 * each renderer document to the running test, which lets tests go on reading further pages from
 * the returned `proxy`.
 */
import { type PDFDocument, PDFName, PDFNumber, PDFString } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { expectSoundChange } from '../../../scripts/judges/changed-document.ts';
import { drawnPage } from '../../../scripts/judges/drawn-page.ts';
import { popplerStructure, readTaggedPage } from '../../../scripts/judges/tagged-text.ts';
import { removeLink } from '../../annotations/links/links.ts';
import { stampWatermark } from '../../editing/marks/page-marks.ts';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { indirectObjects } from '../../pdf/library/private-members.ts';
import { dictAt } from '../../pdf/objects/dict-entries.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { checkAccessibility } from '../accessibility/check-accessibility.ts';
import { isRepairable } from '../accessibility/check-item.ts';
import { documentOf, literal, setEntries, show, untaggedArticle } from '../accessibility/page-fixture.ts';
import { repairAccessibility } from '../accessibility/repair-accessibility.ts';
import { walkStructTree } from '../accessibility/struct-tree.ts';
import { textAt } from '../catalog-readers.ts';
import { autoTag } from './auto-tag.ts';

/**
 * Saves first and loads both documents from the same bytes, so the checks see one state through
 * the library and through the renderer. `failed` keeps the order in which the checks report and
 * holds only the verdict `fail`; a test that wants the detail of a check that did not fail has to
 * look in `items`.
 */
async function open(source: PDFDocument) {
  const bytes = await savePdf(source);
  const [doc, proxy] = await Promise.all([loadPdf(bytes), openRenderDocument(bytes)]);
  // Vitest accepts this call only while a test runs, so `open` and `repair` cannot be used at the
  // top level. Destroying the proxy any earlier would break the tests that read page 2 and later
  // ones after `repair` has returned.
  onTestFinished(() => proxy.loadingTask.destroy());
  const items = await checkAccessibility({ doc, proxy });
  return { bytes, doc, proxy, items, failed: items.filter(({ verdict }) => verdict === 'fail').map(({ id }) => id) };
}

/**
 * The repair changes `before.doc` in place, a copy loaded from the bytes of `source`. The returned
 * `doc`, `proxy`, `bytes` and `failed` come from a second round of saving and loading, so tests
 * must look at these and not at `source`. `page` is page 1 alone; others are read with
 * `readTaggedPage` and the returned proxy.
 */
async function repair(source: PDFDocument) {
  const before = await open(source);
  // The ids come from the checks of the untouched document, so a repair is asked for only where
  // the first round of checks gave an item that counts as repairable.
  const ids = before.items.filter(isRepairable).map(({ id }) => id);
  const counts = await repairAccessibility(before.doc, { name: 'Bericht.pdf', proxy: before.proxy }, ids);
  const after = await open(before.doc);
  // Runs in each test that repairs, so a test can fail here although its own expectations about
  // the outline hold. It needs the bytes from before the change, which is why `open` returns them.
  await expectSoundChange(before.bytes, after.bytes, { pages: 'all' });
  return { ...after, before, counts, page: await readTaggedPage(after.proxy, 1) };
}

// Covers the whole way once, with an article that holds headings, columns, a table, a figure, a
// list and a link. The watermark is stamped before the repair, so the tagging meets it as ordinary
// page content and has to tell it from the article by itself.
test('an article is tagged in reading order, without its watermark', async () => {
  const article = await untaggedArticle();
  await stampWatermark(article, { text: 'VERTRAULICH', size: 60, angle: 45, opacity: 0.3, color: [1, 0, 0] });
  const { before, failed, counts, page, doc, bytes } = await repair(article);
  expect(before.failed).toEqual(['title', 'lang', 'tagged', 'tabs', 'links']);
  // Entries are cut to path and first word, as `H1 Bericht`. The figure and the link show no text
  // of their own here, so their entries are the bare path. The order of the array is the reading
  // order: the left column comes before the right one, and the link comes last.
  expect(page.outline.map((line) => line.split(' ').slice(0, 2).join(' '))).toEqual([
    'H1 Bericht',
    'P Links',
    'P Rechts',
    'P Diese',
    'Table/TR/TH Ware',
    'Table/TR/TH Farbe',
    'Table/TR/TD Tisch',
    'Table/TR/TD Braun',
    'Figure',
    'L/LI/LBody 1.',
    'L/LI/LBody 2.',
    'Link',
  ]);
  expect(page.artifacts).toBe('VERTRAULICH');
  expect(counts).toEqual({ pages: 1, blocks: 6, figures: 1, tables: 1, annotations: 1 });
  // None of the five earlier failures is left. The remaining one was not among them: it turns up
  // once there are tags, one of which is a figure.
  expect(failed).toEqual(['alt']);
  // `doc` has its tags by now, so a second run must refuse instead of adding another tree. The
  // match on the message makes sure that it fails for this reason and no other.
  await expect(autoTag(doc, async () => [], new Set())).rejects.toThrow('Das Dokument hat schon Tags.');
  // Poppler serves as a second reader of the same bytes. The `s` flag lets the dots cross line
  // breaks, and the anchors demand that the text begins with the title and ends with the last item
  // of the list.
  expect(await popplerStructure(bytes)).toMatch(/^Bericht\s+Links steht.*Zweitens kommt das$/s);
});

// The same form is page text in one case and decoration in the other; what differs is whether the
// page has text besides it. The second content also brings a mark with id 0 although nothing in
// the test gives it a tag, so that id must not survive next to the new one.
test.each([
  ['alone on its page is read', '/Fm Do', ['P Im Formular']],
  ['beside other text is a letterhead', `/Fm Do /P <</MCID 0>> BDC ${show('Brief', 50, 700)} EMC`, ['P Brief']],
])('a form %s, and old ids are gone', async (_, content, outline) => {
  const { page, failed } = await repair(await documentOf(content));
  expect(page.outline).toEqual(outline);
  // One paragraph needs one id. In the second case the page had a marked sequence already, and its
  // mark must not be counted in addition to the one that the tagging writes.
  expect(page.ids).toHaveLength(1);
  expect(failed).toEqual([]);
});

test('text that lies in very many forms is read, too', async () => {
  const doc = await documentOf('/Fm Do');
  const { context } = doc;
  const objects = dictAt(pageResources(doc.getPage(0)), 'XObject')!;
  // Each turn wraps the current form in a new one and stores that under the same name, so after 30
  // turns the text lies 31 forms deep. Since every level calls its content `Fm`, the name has to
  // be looked up in the resources of the form that uses it; looking it up on the page would lead
  // to the outermost form again.
  for (let depth = 0; depth < 30; depth++) {
    const Resources = { XObject: { Fm: objects.get(PDFName.of('Fm'))! } };
    const around = literal(context, { Subtype: 'Form', BBox: [0, 0, 600, 800], Resources });
    objects.set(PDFName.of('Fm'), context.register(context.stream('/Fm Do', around as never)));
  }
  const { page, failed } = await repair(doc);
  expect(page.outline).toEqual(['P Im Formular']);
  expect(failed).toEqual([]);
});

test('a page that is listed twice is read in both places', async () => {
  const texts = ['Der Rat kam am Abend', 'zusammen und beriet.'].map((text, row) => show(text, 50, 700 - 12 * row));
  const doc = await documentOf(show('Bericht', 50, 750, 'F 20') + texts.join(''));
  const tree = doc.catalog.Pages();
  // Pushing the same entry again makes both page numbers lead to one page object. `Count` has to
  // be raised by hand, as changing the array does not touch it, and the document is saved and
  // loaded so that its list of pages is built from the changed tree.
  tree.Kids().push(tree.Kids().get(0));
  tree.set(PDFName.of('Count'), PDFNumber.of(2));
  const { proxy, failed } = await repair(await loadPdf(await savePdf(doc)));
  expect(failed).toEqual([]);
  // Both places must give the full outline. If ids or tags were handed out once per place, the
  // second pass over the shared page could spoil what the first had written.
  for (const number of [1, 2])
    expect((await readTaggedPage(proxy, number)).outline).toEqual([
      'H1 Bericht',
      'P Der Rat kam am Abend zusammen und beriet.',
    ]);
});

// The matrix halves the whole page and moves it by 100, so the title set at 24 is drawn at 12 and
// its baseline at 780 lands on 490. Headings must be found by sizes as they are drawn, across two
// nested forms, and the page must still look the same afterwards.
test('a page printed as one form, in which another holds half of it, has its headings and paragraphs', async () => {
  const doc = await documentOf('q .5 0 0 .5 100 100 cm /Whole Do Q');
  const { context } = doc;
  const [page] = doc.getPages();
  const own = pageResources(page)!;
  // The two fonts are taken from the page so that the forms can give them names of their own. In
  // `half` the names are swapped: `F 20` is the bold font and `B 10` the regular one. Text moved
  // out of that form under its old font names would change its look, and its heading would lose
  // its weight.
  const [Helvetica, Bold] = ['F', 'B'].map((name) => dictAt(own, 'Font')!.get(PDFName.of(name))!);
  const gradient = {
    PatternType: 2,
    Shading: {
      ShadingType: 2,
      ColorSpace: 'DeviceRGB',
      Coords: [0, 0, 600, 0],
      Function: { FunctionType: 2, Domain: [0, 1], C0: [1, 0, 0], C1: [0, 0, 1], N: 1 },
    },
  };
  const group = { Type: 'Group', S: 'Transparency', I: true };
  const form = (content: string, resources: object) =>
    context.register(
      context.stream(
        content,
        literal(context, { Subtype: 'Form', BBox: [0, 0, 600, 842], Group: group, Resources: resources }) as never,
      ),
    );
  // Their names mean other fonts than on the page, and than in each other.
  const half = form(
    show('Antrag', 50, 600, 'F 20') + show('Der Antrag liegt seit drei Wochen beim Amt.', 50, 570, 'B 10'),
    { Font: { F: Bold, B: Helvetica } },
  );
  // The gradient is known by its name only in the resources of this form, like the inner form
  // `Half`. Both names have to stay resolvable wherever the content ends up, or the rectangle and
  // half of the text would be missing from the drawing compared below.
  const whole = form(
    `/Pattern cs /P0 scn 300 650 200 100 re f 0 g ${show('Bericht', 50, 780, 'B 24')}${show('Diese Woche hat das Amt wieder alle Briefe gelesen.', 50, 740)}/Half Do`,
    { Font: { F: Helvetica, B: Bold }, Pattern: { P0: gradient }, XObject: { Half: half } },
  );
  dictAt(own, 'XObject')!.set(PDFName.of('Whole'), whole);
  const { page: tagged, failed, before, bytes } = await repair(doc);
  expect(tagged.outline).toEqual([
    'H1 Bericht',
    'P Diese Woche hat das Amt wieder alle Briefe gelesen.',
    'H2 Antrag',
    'P Der Antrag liegt seit drei Wochen beim Amt.',
  ]);
  expect(failed).toEqual([]);
  // The outline says nothing about looks, so the page is drawn from the old and the new bytes and
  // compared value by value. Differences of 1 and 2 pass, 3 does not.
  const [old, now] = [await drawnPage(before.bytes, 1), await drawnPage(bytes, 1)];
  // Gradients are rounded differently on pages without transparency.
  expect(now.pixels.every((pixel, index) => Math.abs(pixel - old.pixels[index]) < 3)).toBe(true);
  // Neither form may be left in the resources of the page: their content has to be part of the
  // page itself. The optional call lets a page without any `XObject` entry pass as well.
  const forms = dictAt(pageResources((await loadPdf(bytes)).getPage(0)), 'XObject');
  expect(['Whole', 'Half'].filter((name) => forms?.has(PDFName.of(name)))).toEqual([]);
});

// Pages 1 to 3 carry a word and a number that counts up at the same place. Page 4 is an image,
// page 5 a single blank, page 6 an image with 40 blanks, page 7 only a number. Blanks do not count
// as text, so 4 and 6 are reported; 5 has no image and 7 has nothing but its number, so they are
// not.
test('page numbers become artifacts; a scan lacks text, a page that is empty but for its number does not', async () => {
  const pages = ['Eins', 'Zwei', 'Drei'].map((word, index) => show(word, 50, 700) + show(`Seite ${index + 1}`, 50, 30));
  const { page, items } = await repair(
    await documentOf(
      ...pages,
      '/Im Do',
      show(' ', 50, 700),
      `/Im Do ${show(' '.repeat(40), 50, 700)}`,
      show('7', 50, 30),
    ),
  );
  expect(page).toMatchObject({ outline: ['P Eins'], artifacts: 'Seite 1' });
  expect(items.find(({ id }) => id === 'text')?.detail).toMatch(/^Seite 4, 6 enthalten nur ein Bild/);
});

// Calls `autoTag` directly, because the written operators matter here and not the tags. On the
// first page only a colour change lies between the stroke and the fill, so one pair of marks holds
// both. On the second page each fill sits in its own `q` and `Q`, where a shared mark would have
// to reach across saved states.
test('strokes that follow each other share one mark, and very many marks are no trouble', async () => {
  const doc = await documentOf('0 0 m 1 1 l S 1 g 0 0 1 1 re f', 'q 0 0 1 1 re f Q '.repeat(40_000));
  await autoTag(doc, async () => [], new Set());
  const [few, many] = doc.getPages().map((page) => decodeLatin1(readPageContent(doc, page)));
  expect(few.trim()).toBe('/Artifact BMC 0 0 m 1 1 l S 1 g 0 0 1 1 re f EMC');
  // Splitting at 40,000 closing marks gives 40,001 parts, so each rectangle has exactly one mark.
  expect(many.split('EMC')).toHaveLength(40_001);
});

// The formula stands at 664, the height of the fourth line on the left (700 - 3 * 12), and its
// pieces are 60 apart. Together with the lines of both columns that looks like rows of cells. The
// inline image is one pixel stretched to 20 by 1, as thin as the rule of a fraction.
test('columns of text with formulas make no table, and the rule of a fraction no figure', async () => {
  const left = [
    'Links steht ein langer Text, der in',
    'der zweiten Zeile weitergeht, und',
    'der auch eine dritte Zeile hat und',
    'hier eine vierte, die letzte.',
  ];
  const right = [
    'Rechts steht die Formel, die man',
    'als letztes liest, weil sie erst',
    'nach dem linken Text kommt, also:',
  ];
  const { page } = await repair(
    await documentOf(
      [
        ...left.map((text, line) => show(text, 50, 700 - 12 * line)),
        ...right.map((text, line) => show(text, 300, 700 - 12 * line)),
        ...['x', '= 1 +', '(1)'].map((text, piece) => show(text, 300 + 60 * piece, 664)),
        'q 20 0 0 -1 420 660 cm BI /IM true /W 1 /H 1 /BPC 1 ID \x00 EI Q\n',
      ].join(''),
    ),
  );
  // How the pieces of the formula are divided into paragraphs is left open: those that begin with
  // `x`, `=` or `(` are dropped. Only paragraphs are dropped, so a piece that became a table cell
  // or a figure would still make the test fail.
  expect(
    page.outline.map((line) => line.split(' ').slice(0, 2).join(' ')).filter((line) => !/^P [x=(]/.test(line)),
  ).toEqual(['P Links', 'P Rechts']);
});

// The rows stand at 607, 593 and 579 between the lines at 620 and 560, with no line between them,
// so only their heights part them. The border at 250 ends at 620 while the one at 150 goes up to
// 640, which makes the second name cover two columns of numbers.
test('numbers below each other between two lines are rows, below a heading that covers their columns', async () => {
  const lines = [560, 620, 640].map((y) => `50 ${y} m 350 ${y} l S `).join('');
  const borders = '50 560 m 50 640 l S 350 560 m 350 640 l S 150 560 m 150 640 l S 250 560 m 250 620 l S ';
  const rows = ['Hauptweg;120;85', 'Am Markt;64;40', 'Am Berg;12;3'].map((row, line) =>
    row.split(';').map((text, column) => show(text, 55 + 100 * column, 607 - 14 * line)),
  );
  const { page } = await repair(
    await documentOf([lines, borders, show('Weg', 55, 627), show('Betroffene', 225, 627), ...rows.flat()].join('')),
  );
  expect(page.outline).toEqual([
    'Table/TR/TH Weg',
    'Table/TR/TH Betroffene',
    ...['Hauptweg', '120', '85', 'Am Markt', '64', '40', 'Am Berg', '12', '3'].map((text) => `Table/TR/TD ${text}`),
  ]);
});

// Both groups begin with a number and a dot. The first is a single line at size 16 with text of
// another size below it, so it is a heading. The other three share size 13 and count from 1 to 3
// without text between them, so they are items.
test('a number before a large line makes no list of it, but lines of one size that follow each other are one', async () => {
  const { page } = await repair(
    await documentOf(
      [
        show('1. Zweck', 50, 700, 'F 16'),
        ...['Die Satzung regelt', 'die Abgaben, die', 'jeder zahlen muss.'].map((text, row) =>
          show(text, 50, 680 - 12 * row),
        ),
        ...['1. Strom', '2. Wasser', '3. Gas'].map((text, row) => show(text, 50, 600 - 20 * row, 'F 13')),
        ...['Das gilt', 'ab sofort', 'im Ort.'].map((text, row) => show(text, 50, 500 - 12 * row)),
      ].join(''),
    ),
  );
  expect(page.outline).toEqual([
    'H1 1. Zweck',
    expect.stringMatching(/^P /),
    ...['1. Strom', '2. Wasser', '3. Gas'].map((text) => `L/LI/LBody ${text}`),
    expect.stringMatching(/^P /),
  ]);
});

// Numbers at 50 and titles at 82 form two clean columns in two rows, which is the shape of a small
// table. The sizes 16 and 13 differ from row to row and text follows, so they must become headings
// of two levels. The replacement cuts the paragraph down to its tag.
test('the heading of a chapter and that of its first section are no table', async () => {
  const { page } = await repair(
    await documentOf(
      [
        show('2', 50, 700, 'B 16') + show('Befund', 82, 700, 'B 16'),
        show('2.1', 50, 676, 'B 13') + show('Risse', 82, 676, 'B 13'),
        ...[
          'Es fanden sich drei Risse in',
          'der Mauer an der Nordseite und',
          'einer, der vom Sockel bis zur',
          'Krone der Mauer reicht.',
        ].map((text, row) => show(text, 50, 656 - 12 * row)),
      ].join(''),
    ),
  );
  expect(page.outline.map((line) => line.replace(/ Es.*/, ''))).toEqual(['H1 2 Befund', 'H2 2.1 Risse', 'P']);
});

// The heading repeats the number and title of the first entry and begins at the same left edge,
// 50. Its size is 14 instead of 10, it stands 32 below the last row where the rows are 18 apart,
// and it has no page number at 400. The filter removes the rows themselves, so whatever remains
// must be the heading and its paragraph.
test('a numbered heading right below a table of contents is none of its rows', async () => {
  const entry = (number: string, title: string, y: number) =>
    show(number, 50, y, 'B 10') + show(title, 65, y, 'B 10') + show('1', 400, y, 'B 10');
  const { page } = await repair(
    await documentOf(
      [
        entry('1', 'Befund', 700) + entry('2', 'Ergebnis', 682),
        show('1', 50, 650, 'B 14') + show('Befund', 74, 650, 'B 14'),
        ...['Es fanden sich drei Risse in der Mauer', 'und einer, der bis zur Krone reicht.'].map((text, row) =>
          show(text, 50, 630 - 12 * row),
        ),
      ].join(''),
    ),
  );
  expect(page.outline.filter((line) => !line.startsWith('Table'))).toEqual([
    'H1 1 Befund',
    expect.stringMatching(/^P Es fanden/),
  ]);
});

// Three forms hold text but only `Pale` belongs to the reading. Its lines at 620 and 580 must come
// between those of the page at 700 and 500. `Head` is drawn on both pages and `Chart` holds two
// labels, so their words must not appear in the outline.
test('half transparent text is read where it stands, a letterhead and the labels of a drawing are not', async () => {
  const text = (...lines: [string, number][]) => lines.map(([line, y]) => show(line, 50, y)).join('');
  const doc = await documentOf(
    `${text(['Der Anfang des Textes steht hier.', 700])} /Pale Do /Head Do /Chart Do ${text(['Und das ist sein Ende.', 500])}`,
    `/Head Do ${text(['Die zweite Seite.', 700])}`,
  );
  // The form goes into the resources of both pages, as the second page draws `Head` too. It takes
  // the resources of the first page for itself, which is where its text finds its fonts.
  const add = (name: string, content: string) => {
    const resources = pageResources(doc.getPage(0))!;
    const form = doc.context.stream(content, { Subtype: 'Form', BBox: [0, 0, 600, 800], Resources: resources });
    for (const page of doc.getPages())
      dictAt(pageResources(page), 'XObject')!.set(PDFName.of(name), doc.context.register(form));
  };
  add('Pale', text(['Das hier ist in der Mitte blass gedruckt,', 620], ['und es hat noch einen Absatz.', 580]));
  add('Chart', text(['Umsatz', 460], ['Jahr', 420]));
  add('Head', text(['Verein der Freunde', 800]));
  const { page, failed } = await repair(doc);
  expect(page.outline).toEqual([
    'P Der Anfang des Textes steht hier.',
    'P Das hier ist in der Mitte blass gedruckt,',
    'P und es hat noch einen Absatz.',
    'P Und das ist sein Ende.',
  ]);
  expect(failed).toEqual([]);
});

// Every word is raised 0.6 more than the one before. The eleventh word of the first line thus
// stands at 706, while the tenth of the second line has climbed from 688 to 693.4. Lines are 12
// apart, so a word may be off by half of that and still belong to its line.
test('the words of a slanted scan stay in their lines', async () => {
  const words = (text: string, y: number) => {
    const runs = text.split(' ').map((word, index) => `${0.6 * index} Ts (${word} ) Tj `);
    return `BT /F 10 Tf 1 0 0 1 50 ${y} Tm ${runs.join('')}ET `;
  };
  const first = 'Der Rat hat am Abend die neue Satzung samt Plan genau';
  const second = 'so wie sie war mit allen Stimmen der Ratsleute beschlossen';
  const { page } = await repair(await documentOf(words(first, 700) + words(second, 688)));
  expect(page.outline.map((line) => line.replace(/\s+/g, ' '))).toEqual([`P ${first} ${second}`]);
});

// The inner borders end at 660, so the top row is one cell over three columns. In the row between
// 660 and 620 the third cell holds two lines, at 646 and 632, which must be joined into one text
// instead of making a row each.
test('the lines of a table show its rows, also where a cell holds several lines or reaches across two columns', async () => {
  const lines = [600, 620, 660, 680].map((y) => `50 ${y} m 350 ${y} l S `).join('');
  const borders = '50 600 m 50 680 l S 350 600 m 350 680 l S 150 600 m 150 660 l S 250 600 m 250 660 l S ';
  const texts = [
    show('Kosten der Wohnung', 55, 667, 'B 10'),
    show('Miete', 55, 638),
    show('740,00', 155, 638),
    show('ist im Voraus', 255, 646),
    show('zu bezahlen', 255, 632),
    show('Heizung', 55, 607),
    show('95,00', 155, 607),
  ];
  const table = lines + borders + texts.join('');
  // The matrix turns the same content by a quarter, so its text runs upwards. Such a page must not
  // be given a table, even though the lines and texts are those of the upright one.
  const turned = await repair(await documentOf(`0 1 -1 0 700 0 cm ${table}`));
  expect(turned.page.outline.join()).not.toContain('Table');
  const { page, doc, failed } = await repair(await documentOf(table));
  expect(page.outline).toEqual([
    'Table/TR/TH Kosten der Wohnung',
    'Table/TR/TD Miete',
    'Table/TR/TD 740,00',
    'Table/TR/TD ist im Voraus zu bezahlen',
    'Table/TR/TD Heizung',
    'Table/TR/TD 95,00',
  ]);
  // The outline shows five data cells because it lists only those with text. The tree must have
  // six: the last row has no text in its third column, and that empty cell is needed to keep the
  // row as wide as the others. The walk meets the head first, so it can be split off from the
  // rest.
  const [head, ...cells] = walkStructTree(doc).elems.filter(({ type }) => /^T[HD]$/.test(type));
  expect([String(head.dict.get(PDFName.of('A'))), cells.length]).toEqual([expect.stringMatching(/ColSpan 3/), 6]);
  expect(failed).toEqual([]);
});

test('a numbered heading is one too above the heading of its first section and above a table', async () => {
  const cells = ['Satz', 'Jahr'].flatMap((text, column) => [
    show(text, 200 + 100 * column, 600, 'B 10'),
    show('2027', 200 + 100 * column, 585),
    show('2028', 200 + 100 * column, 570),
  ]);
  const { page } = await repair(
    await documentOf(
      [
        show('1. Allgemeines', 50, 700, 'B 10'),
        show('1.1 Zweck', 50, 680, 'B 10'),
        show('Diese Satzung regelt die Steuern der Gemeinde.', 50, 660),
        show('2. Steuern', 50, 630, 'B 10'),
        ...cells,
        show('3. Fette Listen', 50, 530, 'B 10'),
        show('4. bleiben welche', 50, 515, 'B 10'),
        show('Hier steht der Text, der nach der fetten Liste kommt.', 50, 480),
      ].join(''),
    ),
  );
  expect(page.outline.filter((line) => /[123]\./.test(line))).toEqual([
    'H1 1. Allgemeines',
    'H2 1.1 Zweck',
    'H1 2. Steuern',
    'L/LI/LBody 3. Fette Listen',
  ]);
});

// The date also begins with `1.`, but stands alone at the right and is followed by another `1.`.
// The two headings have different gaps below them, 20 and 12, so the gap cannot be what decides.
// `Ort:` is bold too, but its value stands at the same height beside it.
test('a bold line above text is a heading, a bold label beside it is none, and a date begins no list', async () => {
  const { page } = await repair(
    await documentOf(
      [
        show('1. Mai 2026', 400, 760),
        show('1. Gegenstand', 50, 700, 'B 10'),
        show('Dieser Vertrag regelt die Miete einer Wohnung.', 50, 680),
        show('2. Dauer', 50, 660, 'B 10'),
        show('Er gilt ein ganzes Jahr.', 50, 648),
        show('Ort:', 50, 600, 'B 10'),
        show('Musterstadt', 80, 600),
      ].join(''),
    ),
  );
  expect(page.outline).toEqual([
    'P 1. Mai 2026',
    'H1 1. Gegenstand',
    'P Dieser Vertrag regelt die Miete einer Wohnung.',
    'H1 2. Dauer',
    'P Er gilt ein ganzes Jahr.',
    'P Ort:',
    'P Musterstadt',
  ]);
});

// The content shows the lines in the order 700, 600, 650, so the expected outline follows the
// heights and not the operators. The blanks at the start and the 50 in the middle belong to one
// string; they must neither move the row nor tear it apart.
test('a row that is written in one go, with blanks between its texts, keeps its place', async () => {
  const row = `   4711 Stuhl${' '.repeat(50)}5,00`;
  const { page } = await repair(
    await documentOf(show(row, 50, 700) + show('Vielen Dank.', 50, 600) + show('Summe', 50, 650)),
  );
  expect(page.outline.map((line) => line.replace(/\s+/g, ' '))).toEqual([
    'P 4711 Stuhl 5,00',
    'P Summe',
    'P Vielen Dank.',
  ]);
});

// Numbers in a `TJ` array are thousandths of the font size and move to the right when negative:
// -9000 at size 10 is a gap of 90. The gaps differ from row to row because the texts have
// different widths. `<34>` is the character 4 written in hexadecimal, so strings of both kinds
// must be read.
test('the cells of a row that is written in one go, with gaps between them, are told apart', async () => {
  const rows = [
    '(Posten) -9000 (Menge) -6000 (Preis)',
    '(Stuhl) -10011.25 <34> -9002.5 (89,00)',
    '(Tisch) -10200 (1) -9002 (640,00)',
  ];
  const { page } = await repair(
    await documentOf(rows.map((row, line) => `BT /F 10 Tf 50 ${700 - 14 * line} Td [${row}] TJ ET `).join('')),
  );
  expect(page.outline).toEqual([
    ...['Posten', 'Menge', 'Preis'].map((text) => `Table/TR/TH ${text}`),
    ...['Stuhl', '4', '89,00', 'Tisch', '1', '640,00'].map((text) => `Table/TR/TD ${text}`),
  ]);
});

// The gap of -410 at size 10 is only 4.1, no more than a blank between words might take. The
// border at 150 has to tell the two cells apart, although one operator shows them both.
test('the cells of a bordered row that is written in one go are told apart, however close their texts stand', async () => {
  const lines = [600, 620, 640].map((y) => `50 ${y} m 250 ${y} l S `).join('');
  const borders = [50, 150, 250].map((x) => `${x} 600 m ${x} 640 l S `).join('');
  const row = `BT /F 10 Tf 1 0 0 1 87 606 Tm [(Druckerpapier) -410 (40)] TJ ET `;
  const { page } = await repair(
    await documentOf(lines + borders + show('Posten', 53, 626) + show('Menge', 153, 626) + row),
  );
  // Compares only the texts, so the test holds the division into cells and their order but not
  // which of them are head cells.
  expect(page.outline.map((line) => line.split(' ')[1])).toEqual(['Posten', 'Menge', 'Druckerpapier', '40']);
});

// The chart has a tree of its own while the cells above it have no tags. The new table has to be
// added before the figure, and the figure must keep its nested paragraph and its description.
test('a sheet of which only the chart has tags is read as a table before it', async () => {
  const cells = ['Jahr;Umsatz', '2027;310', '2028;290'].flatMap((row, line) =>
    row.split(';').map((text, column) => show(text, 50 + 100 * column, 700 - 14 * line)),
  );
  const chart = `/Figure <</MCID 0>> BDC 50 500 99 99 re f EMC /P <</MCID 1>> BDC ${show('Kurve', 50, 480)} EMC`;
  const doc = await documentOf(`${cells.join('')} ${chart}`);
  const { context, catalog } = doc;
  const Pg = doc.getPage(0).ref;
  // Figure and label point at each other, and the figure also points at the root. Their references
  // are therefore reserved first and filled in afterwards.
  const [root, figure] = [context.nextRef(), context.nextRef()];
  const label = context.register(literal(context, { S: 'P', P: figure, Pg, K: 1 }));
  context.assign(figure, literal(context, { S: 'Figure', P: root, Pg, K: [0, label], Alt: PDFString.of('Chart') }));
  // Key 0 of the parent tree is the number that the page gives as `StructParents`. The position
  // within its array is the id in the content: id 0 leads to the figure and id 1 to the label.
  // Without this entry the marks on the page would lead to no element.
  context.assign(
    root,
    literal(context, { Type: 'StructTreeRoot', K: figure, ParentTree: { Nums: [0, [figure, label]] } }),
  );
  setEntries(catalog, { StructTreeRoot: root, MarkInfo: { Marked: true } });
  setEntries(doc.getPage(0).node, { StructParents: 0 });
  const { page, failed } = await repair(doc);
  expect(page.outline).toEqual([
    'Table/TR/TH Jahr',
    'Table/TR/TH Umsatz',
    ...['2027', '310', '2028', '290'].map((text) => `Table/TR/TD ${text}`),
    'Figure',
    'Figure/P Kurve',
  ]);
  expect(failed).toEqual([]);
});

// Headings stand 150 apart, each with two lines of text 40 and 52 below it. The smaller heading
// comes before the title on purpose, since levels taken from size alone would begin the document
// at a deep level.
test('heading levels have no gaps, also from page to page', async () => {
  const page = (...headings: [text: string, size: number][]) =>
    headings
      .map(([text, size], index) => {
        const y = 780 - 150 * index;
        return show(text, 50, y, `B ${size}`) + [40, 52].map((drop) => show(`Zu ${text}`, 50, y - drop)).join('');
      })
      .join('');
  const { proxy, failed } = await repair(
    await documentOf(page(['Absender', 13], ['Titel', 24]), page(['Klein', 13], ['Mittel', 16], ['Darunter', 13])),
  );
  const outline = (await Promise.all([1, 2].map((number) => readTaggedPage(proxy, number)))).flatMap(
    (read) => read.outline,
  );
  // Size 13 gets three levels here. `Absender` is the first heading, so it must be H1, and the
  // larger `Titel` cannot lie below it. `Klein` lies below `Titel` from the page before. `Mittel`
  // at 16 is larger than `Klein` but smaller than `Titel`, so it is H2 as well, and `Darunter`
  // goes one deeper to H3.
  expect(outline.filter((line) => line.startsWith('H'))).toEqual([
    'H1 Absender',
    'H1 Titel',
    'H2 Klein',
    'H2 Mittel',
    'H3 Darunter',
  ]);
  expect(failed).toEqual([]);
});

// The first comment has `Contents`, so its tag gets no description; the square and the popup have
// none and are described. All four get elements, but the count is 1, because only links and fields
// are counted.
test('comments get tags, and no tag keeps a text that its comment or link has lost', async () => {
  const source = await documentOf(show('Brief', 50, 700));
  const Annots = [
    { Subtype: 'Text', Contents: PDFString.of('Nachfragen') },
    { Subtype: 'Square' },
    { Subtype: 'Popup' },
    { Subtype: 'Link', A: { S: 'URI', URI: PDFString.of('https://example.org/geheim') } },
  ];
  setEntries(source.getPage(0).node, { Annots: Annots.map((entries) => ({ Rect: [0, 0, 9, 9], ...entries })) });
  const { doc, failed, counts, items } = await repair(source);
  expect([failed, counts?.annotations]).toEqual([[], 1]);
  expect(items.find(({ id }) => id === 'ua-annotations')?.detail).toMatch(/^Alle 4 /);
  // A function and not a value, since the tree has to be walked again after the link is removed.
  const described = () => walkStructTree(doc).elems.flatMap(({ dict }) => textAt(dict, 'Alt') ?? []);
  expect(described()).toEqual(['Rechteck', 'Anmerkung', 'Link zu https://example.org/geheim']);
  // The second 0 counts links and not annotations: the link is the fourth entry of `Annots`, and
  // it is its description that disappears.
  removeLink(doc, 0, 0);
  expect(described()).toEqual(['Rechteck', 'Anmerkung']);
  // The address must be gone from the file and not merely from the tree. A removed element that
  // was still stored as an object without a parent would keep it, so every object of the saved
  // document is searched.
  expect([...indirectObjects(await loadPdf(await savePdf(doc))).values()].join()).not.toContain('geheim');
});

// Four pages are drawn at half size, the first two at height 420 and the others at 0, so they are
// read from left to right and then downwards. The titles of neighbours stand at the same height,
// as do their lines, and must not be joined across the sheet or taken for a table.
test('the pages on a sheet are read one after another, each with its headings and paragraphs', async () => {
  const places = [0, 1, 2, 3].map((place) => [300 * (place % 2), place < 2 ? 420 : 0]);
  const source = await documentOf(
    places.map(([x, y], page) => `q .5 0 0 .5 ${x} ${y} cm /Page${page} Do Q`).join('\n'),
  );
  const { context } = source;
  const resources = pageResources(source.getPage(0))!;
  const XObject = places.map((_, page) => {
    const lines = ['Hier steht der Anfang von einem Satz,', 'der in der nächsten Zeile dann endet.'];
    const text =
      show(`Titel ${page + 1}`, 50, 740, 'B 24') + lines.map((line, at) => show(line, 50, 700 - 12 * at)).join('');
    const form = { Subtype: 'Form', BBox: [0, 0, 595, 842], Resources: { Font: dictAt(resources, 'Font') } };
    return [`Page${page}`, context.register(context.stream(text, form as never))];
  });
  setEntries(resources, { XObject: Object.fromEntries(XObject) });
  const { page, failed } = await repair(source);
  expect(failed).toEqual([]);
  // Ten characters are just enough for `H1 Titel 1`, so the number that proves the order is still
  // compared, while paragraphs are shortened to their beginning.
  expect(page.outline.map((line) => line.slice(0, 10))).toEqual(
    [1, 2, 3, 4].flatMap((number) => [`H1 Titel ${number}`, 'P Hier ste']),
  );
});

// Every letter, blanks included, has a `Tj` of its own, so words and lines must be put together
// from single characters. The heading lines are 12 apart and the text begins 13 below them, so the
// gap hardly helps: the bold font has to part them.
test('a bold heading of two lines whose letters are placed one by one stands apart from its text', async () => {
  const letters = (text: string, y: number) =>
    `BT /B 10 Tf 50 ${y} Td ${Array.from(text, (letter) => `(${letter}) Tj`).join(' ')} ET `;
  const heading = letters('Was die Gemeinde im', 700) + letters('Sommer plant', 688);
  const text = ['Der Spielplatz am Markt wird', 'im Juni erneuert, danach das', 'Freibad.'];
  const { page } = await repair(
    await documentOf(heading + text.map((line, row) => show(line, 50, 675 - 12 * row)).join('')),
  );
  expect(page.outline).toEqual([
    'H1 Was die Gemeinde im Sommer plant',
    'P Der Spielplatz am Markt wird im Juni erneuert, danach das Freibad.',
  ]);
});

/**
 * Five lines for four bullets. The bullets stand beside the lines at 712 to 676, and the fifth
 * line at 664 has none, so it continues the fourth item. The expected outline therefore joins the
 * entries from index 3 on.
 */
const BROUGHT = [
  'Kaffee und Tee aus der Kanne',
  'Kuchen vom Blech',
  'Obst aus dem Garten',
  'Saft von den Apfelbaumen,',
  'auch vom letzten Jahr',
];
const FETCHED = ['Tische mit Decken', 'Ein rotes Zelt'];

// Each case gives a name, the drawn operators, the shown texts and the expected outline. Many
// differ from a neighbour in one trait, so they hold each other in balance: a rule loosened for
// numbers without dots in a list can swallow footnotes, contents or tables with a column of
// numbers. After a change to such a rule all cases have to be run, not just the one it was made
// for.
test.each([
  [
    'lists beside each other whose bullets are drawn',
    [...[712, 700, 688, 676].map((y) => `40 ${y + 1} 3 3 re f `), ...[712, 700].map((y) => `290 ${y + 1} 3 3 re f `)],
    [
      show('Das bringen die Eltern', 40, 726, 'B 10'),
      ...BROUGHT.map((text, row) => show(text, 50, 712 - 12 * row)),
      show('Das holt der Verein', 290, 726, 'B 10'),
      ...FETCHED.map((text, row) => show(text, 300, 712 - 12 * row)),
    ],
    [
      'H1 Das bringen die Eltern',
      ...[...BROUGHT.slice(0, 3), BROUGHT.slice(3).join(' ')].map((text) => `L/LI/LBody ${text}`),
      'H1 Das holt der Verein',
      ...FETCHED.map((text) => `L/LI/LBody ${text}`),
    ],
  ],
  [
    'a list with drawn bullets in an item with a number',
    [700, 688].map((y) => `60 ${y + 1} 3 3 re f `),
    [show('1. Kuchen backen', 50, 712), show('Kaffee', 70, 700), show('Tee', 70, 688), show('2. Saal heizen', 50, 676)],
    [
      'L/LI/LBody 1. Kuchen backen',
      'L/LI/LBody/L/LI/LBody Kaffee',
      'L/LI/LBody/L/LI/LBody Tee',
      'L/LI/LBody 2. Saal heizen',
    ],
  ],
  [
    'a list whose bullets are drawn',
    [712, 700].map((y) => `40 ${y + 1} 3 3 re f `),
    ['Kaffee kochen', 'Tee holen'].map((text, row) => show(text, 50, 712 - 12 * row)),
    ['L/LI/LBody Kaffee kochen', 'L/LI/LBody Tee holen'],
  ],
  [
    'a list that is numbered without dots',
    [],
    ['Kaffee kochen', 'Tee holen', 'Saal heizen'].flatMap((text, row) => [
      show(String(row + 1), 50, 712 - 12 * row),
      show(text, 68, 712 - 12 * row),
    ]),
    ['L/LI/LBody 1 Kaffee kochen', 'L/LI/LBody 2 Tee holen', 'L/LI/LBody 3 Saal heizen'],
  ],
  [
    'a list whose numbers are larger than its texts',
    [],
    ['Der Verein hilft Kindern', 'Sein Sitz ist Jena'].flatMap((text, row) => [
      show(String(row + 1), 50, 711 - 30 * row, 'F 12'),
      show(text, 68, 712 - 30 * row),
    ]),
    ['L/LI/LBody 1 Der Verein hilft Kindern', 'L/LI/LBody 2 Sein Sitz ist Jena'],
  ],
  [
    'a table with a line below the names of its columns',
    [754, 738, 710].map((y) => `48 ${y} m 300 ${y} l S `),
    [
      ['Tag', 'Gericht'],
      ['Montag', 'Suppe'],
      ['Dienstag', 'Fisch'],
    ].flatMap((cells, row) => cells.map((text, col) => show(text, 50 + 150 * col, 742 - 14 * row))),
    [
      'Table/TR/TH Tag',
      'Table/TR/TH Gericht',
      ...['Montag', 'Suppe', 'Dienstag', 'Fisch'].map((text) => `Table/TR/TD ${text}`),
    ],
  ],
  [
    'names that are centred above short texts',
    [],
    [
      ...['Name', 'Ort'].map((text, col) => show(text, 95 + 150 * col, 742, 'B 10')),
      ...['Ada;Ulm', 'Jan;Kiel', 'Mia;Jena'].flatMap((cells, row) =>
        cells.split(';').map((text, col) => show(text, 50 + 150 * col, 728 - 14 * row)),
      ),
    ],
    [
      'Table/TR/TH Name',
      'Table/TR/TH Ort',
      ...['Ada', 'Ulm', 'Jan', 'Kiel', 'Mia', 'Jena'].map((text) => `Table/TR/TD ${text}`),
    ],
  ],
  [
    'cells as close together as words',
    [],
    [
      ...['Name', 'Aufgabe', 'Preis'].map((text, col) => show(text, [50, 84, 150][col], 742, 'B 10')),
      ...['Frau Ott;Heizung lesen;9', 'Herr Alt;Briefe holen;8', 'Frau Ost;Fenster putzen;7'].flatMap((cells, row) =>
        cells.split(';').map((text, col) => show(text, [50, 94, 164][col], 728 - 14 * row)),
      ),
    ],
    [
      ...['Name', 'Aufgabe', 'Preis'].map((text) => `Table/TR/TH ${text}`),
      ...['Frau Ott', 'Heizung lesen', '9', 'Herr Alt', 'Briefe holen', '8', 'Frau Ost', 'Fenster putzen', '7'].map(
        (text) => `Table/TR/TD ${text}`,
      ),
    ],
  ],
  [
    'rows of several lines whose numbers stand close to their texts',
    [],
    [
      ...['Nr.', 'Leistung', 'Preis'].map((text, col) => show(text, [40, 62, 200][col], 742, 'B 10')),
      ...['Wand;817,00', 'Decke;450,00'].flatMap((cells, row) =>
        [String(row + 1), ...cells.split(';')].map((text, col) => show(text, [52, 62, 200][col], 728 - 28 * row)),
      ),
      ...[0, 1].map((row) => show('streichen', 62, 716 - 28 * row)),
      ...['3', 'Abfall', '95,00'].map((text, col) => show(text, [52, 62, 200][col], 672)),
    ],
    [
      ...['Nr.', 'Leistung', 'Preis'].map((text) => `Table/TR/TH ${text}`),
      ...['1', 'Wand streichen', '817,00', '2', 'Decke streichen', '450,00', '3', 'Abfall', '95,00'].map(
        (text) => `Table/TR/TD ${text}`,
      ),
    ],
  ],
  [
    'the name of two columns close behind that of another, and signs behind their numbers',
    [],
    [
      show('Ort', 50, 756, 'B 10') + show('Raum', 102.2, 756, 'B 10') + show('Firma Ott und Kinder', 134, 756, 'B 10'),
      show('Turnus', 134, 742, 'B 10') + show('Satz', 200, 742, 'B 10'),
      ...['Bad;42;oft;9,5', 'Flur;57;nie;8,2', 'Saal;31;oft;7,1'].flatMap((cells, row) => [
        ...cells.split(';').map((text, col) => show(text, [50, 118.9, 134, 200][col], 728 - 14 * row)),
        show('%', 216, 728 - 14 * row),
      ]),
    ],
    [
      ...['Ort', 'Raum', 'Firma Ott und Kinder', 'Turnus', 'Satz'].map((text) => `Table/TR/TH ${text}`),
      ...['Bad', '42', 'oft', '9,5 %', 'Flur', '57', 'nie', '8,2 %', 'Saal', '31', 'oft', '7,1 %'].map(
        (text) => `Table/TR/TD ${text}`,
      ),
    ],
  ],
  [
    'rows below a bold name that begins with a number',
    [],
    [
      ...['OZ', 'Leistung', 'Preis'].map((text, col) => show(text, 50 + 90 * col, 742, 'B 10')),
      show('1 Erdarbeiten', 50, 728, 'B 10'),
      ...['1.1;Boden;9,50', '1.2;Kies;8,20'].flatMap((cells, row) =>
        cells.split(';').map((text, col) => show(text, 50 + 90 * col, 714 - 14 * row)),
      ),
    ],
    [
      ...['OZ', 'Leistung', 'Preis'].map((text) => `Table/TR/TH ${text}`),
      ...['1 Erdarbeiten', '1.1', 'Boden', '9,50', '1.2', 'Kies', '8,20'].map((text) => `Table/TR/TD ${text}`),
    ],
  ],
  [
    'labels with their values, none of which names the others',
    [],
    ['Rechnung:;2025-0317', 'Datum:;17.03.2025', 'Kunde:;10442'].flatMap((cells, row) =>
      cells.split(';').map((text, col) => show(text, 50 + 100 * col, 742 - 14 * row)),
    ),
    ['Rechnung:', '2025-0317', 'Datum:', '17.03.2025', 'Kunde:', '10442'].map((text) => `Table/TR/TD ${text}`),
  ],
  [
    'paragraphs whose last lines alone part them',
    [],
    ['Danach ging jeder heim.', 'Am Tag darauf trafen sich alle noch einmal', 'im Saal und machten Ordnung.'].map(
      (text, row) => show(text, 50, 712 - 12 * row),
    ),
    ['P Danach ging jeder heim.', 'P Am Tag darauf trafen sich alle noch einmal im Saal und machten Ordnung.'],
  ],
  [
    'a note whose raised number is hardly smaller than the line that it ends, below a bold heading',
    [],
    [
      show('Fliesen', 50, 744, 'B 10'),
      show('Es wurden 460 ersetzt.', 50, 724) + show('2', 152, 728, 'F 8.5'),
      ...['Der Rat hat dem im Mai', 'zugestimmt, und die Arbeit', 'hat im Juni begonnen.'].map((text, row) =>
        show(text, 50, 712 - 12 * row),
      ),
    ],
    [
      'H1 Fliesen',
      'P Es wurden 460 ersetzt. 2 Der Rat hat dem im Mai zugestimmt, und die Arbeit hat im Juni begonnen.',
    ],
  ],
  [
    'a table of contents',
    [],
    [
      show('Inhalt', 50, 750, 'B 16'),
      ...['1;Befund;2', '2;Ergebnis;4', '3;Anhang;9'].flatMap((cells, row) =>
        cells.split(';').map((text, col) => show(text, [50, 65, 400][col], 720 - 18 * row, 'B 10')),
      ),
      show('Der Rat', 50, 640),
    ],
    ['H1 Inhalt', 'P 1 Befund 2', 'P 2 Ergebnis 4', 'P 3 Anhang 9', 'P Der Rat'],
  ],
  [
    'a numbered heading below that of the page, beside another column of text',
    [],
    [
      show('3', 400, 760) + show('BEFUND', 420, 760),
      ...[
        'Der Rat kam am Abend zusammen,',
        'beriet lange über den Haushalt',
        'und stimmte ihm zu, wie er es',
        'immer im Mai getan hat, wenn',
        'die Zahlen vorliegen.',
      ].map((text, row) => show(text, 50, 730 - 14 * row)),
      show('3', 320, 730, 'B 14') + show('Befund', 345, 730, 'B 14'),
      ...['Es fanden sich drei Risse in', 'der Mauer an der Nordseite und', 'einer, der bis zur Krone reicht.'].map(
        (text, row) => show(text, 320, 702 - 14 * row),
      ),
    ],
    [
      'P Der Rat',
      'P 3 BEFUND',
      'H1 3 Befund',
      'P Es fanden sich drei Risse in der Mauer an der Nordseite und einer, der bis zur Krone reicht.',
    ],
  ],
  [
    'the parts of a formula',
    [],
    [
      show('Der Rat', 50, 742),
      ...['a = b;(1)', 'x = y;(2)'].flatMap((cells, row) =>
        cells.split(';').map((text, col) => show(text, 150 + 200 * col, 712 - 20 * row)),
      ),
    ],
    ['P Der Rat', 'P a = b (1) x = y (2)'],
  ],
  [
    'paragraphs that only their indents part',
    [],
    [
      ['Der Rat kam am Abend zusammen und', 50],
      ['beriet lange.', 50],
      ['Danach ging jeder wieder in sein', 65],
      ['eigenes Haus.', 50],
    ].map(([text, x], row) => show(String(text), Number(x), 712 - 12 * row)),
    ['P Der Rat kam am Abend zusammen und beriet lange.', 'P Danach ging jeder wieder in sein eigenes Haus.'],
  ],
  [
    'footnotes behind their numbers',
    [],
    [
      ...[
        'Der Rat kam am Abend zusammen,',
        'beriet lange über den Haushalt',
        'und stimmte ihm zu, wie',
        'immer im Mai.',
        'So ist es.',
      ].map((text, row) => show(text, 50, 712 - 12 * row)),
      ...['Protokoll vom Mai.', 'Siehe dort.'].flatMap((text, row) => [
        show(String(row + 1), 50, 100 - 10 * row, 'F 8'),
        show(text, 66, 100 - 10 * row, 'F 8'),
      ]),
    ],
    ['P Der Rat', 'P 1 Protokoll vom Mai.', 'P 2 Siehe dort.'],
  ],
  [
    'footnotes close below a list',
    [],
    [
      ...['Der Rat', 'Es kamen:', '1. Frau Ott', '2. Herr Alt'].map((text, row) => show(text, 50, 712 - 12 * row)),
      ...['* Von Ada Ott.', '1 Siehe dort.'].map((text, row) => show(text, 50, 662 - 10 * row, 'F 8.1')),
    ],
    ['P Der Rat Es kamen:', 'L/LI/LBody 1. Frau Ott', 'L/LI/LBody 2. Herr Alt', 'P * Von Ada Ott.', 'P 1 Siehe dort.'],
  ],
])('%s', async (_, drawn, texts, outline) => {
  // The drawn operators all come before the texts. A bullet or line is thus far from its text in
  // the content and can be matched with it by its place alone.
  const { page } = await repair(await documentOf([...drawn, ...texts].join('')));
  // Long paragraphs that begin with `Der Rat kam am Abend zusammen,` are cut to `Der Rat`. The
  // comma matters: the case about indents continues with `und` instead, so its paragraphs are
  // compared in full.
  const lines = page.outline.map((line) =>
    line.replace(/\s+/g, ' ').replace(/(Der Rat) kam am Abend zusammen,.*/, '$1'),
  );
  expect(lines).toEqual(outline);
});

// A book and a set of slides both repeat a line near the top of the page. In the book it names the
// chapter and changes after two pages, so it is not the same line throughout. On the slides the
// repeated line is the title itself and has to stay a heading.
test('headers that name the chapter are artifacts, but no title that several slides share', async () => {
  const chapters = ['Grundlagen', 'Messwerte'];
  // The header holds the title of the chapter in capitals. On the pages where a chapter begins,
  // the real title stands below it in bold at 16, so one must be dropped and the other kept
  // although their words agree.
  const page = (chapter: number, begins: boolean) =>
    [
      show(`KAPITEL ${chapter + 1}. ${chapters[chapter].toUpperCase()}`, 300, 800, 'F 9'),
      ...(begins ? [show(chapters[chapter], 50, 740, 'B 16')] : []),
      ...['Hier steht ein langer Text, der in der', 'zweiten Zeile noch immer weitergeht.'].map((text, row) =>
        show(text, 50, 700 - 12 * row),
      ),
    ].join('');
  const book = await repair(await documentOf(page(0, true), page(0, false), page(1, true), page(1, false)));
  const read = async (number: number) =>
    (await readTaggedPage(book.proxy, number)).outline.map((line) => line.split(' ').slice(0, 2).join(' '));
  expect([await read(1), await read(2), await read(3), await read(4)]).toEqual([
    ['H1 Grundlagen', 'P Hier'],
    ['P Hier'],
    ['H1 Messwerte', 'P Hier'],
    ['P Hier'],
  ]);
  const slide = (title: string, text: string) => show(title, 50, 780, 'B 24') + show(text, 50, 700);
  // Two of five slides share the title `Wege` at the same place, and the last three share their
  // text. The second slide is the one checked, because there the title is a repetition of the page
  // before.
  const slides = await repair(
    await documentOf(
      slide('Wege', 'Wir bauen.'),
      slide('Wege', 'Sie kosten Geld.'),
      ...['Geld', 'Zeit', 'Ende'].map((title) => slide(title, 'Noch Fragen?')),
    ),
  );
  expect((await readTaggedPage(slides.proxy, 2)).outline).toEqual(['H1 Wege', 'P Sie kosten Geld.']);
});

// The sublist is known by its indent, 78 against 60, and lies in the body of item 1. The items are
// 13 apart and the paragraph follows 14 below the last one, so the distance says little; the
// paragraph begins at 50, left of the marks, and is far wider.
test('an indented list lies within its item, and the text below a list is none of it', async () => {
  const items: [string, string, number][] = [
    ['1.', 'Wege bauen', 60],
    ['a.', 'am Hafen', 78],
    ['b.', 'im Park', 78],
    ['2.', 'Geld sammeln', 60],
  ];
  const { page, failed } = await repair(
    await documentOf(
      [
        ...items.map(
          ([mark, text, left], row) => show(mark, left, 700 - 13 * row) + show(text, left + 14, 700 - 13 * row),
        ),
        ...['Danach kommt ein Absatz, der so breit ist, dass er', 'in der zweiten Zeile noch weitergeht.'].map(
          (text, row) => show(text, 50, 647 - 12 * row),
        ),
      ].join(''),
    ),
  );
  expect(failed).toEqual([]);
  expect(page.outline.map((line) => line.split(' ').slice(0, 3).join(' '))).toEqual([
    'L/LI/LBody 1. Wege',
    'L/LI/LBody/L/LI/LBody a. am',
    'L/LI/LBody/L/LI/LBody b. im',
    'L/LI/LBody 2. Geld',
    'P Danach kommt',
  ]);
});

// The first column has no line between the two head rows, so `Amt` covers both. The border at 160
// begins only below the first row, so `Kosten 2026` covers two columns. The head is therefore two
// rows deep, and the second row must not be taken for data.
test('all rows of names above the columns of a table are its head', async () => {
  const [left, top] = [50, 700];
  const columns = [0, 100, 160, 220];
  // Takes distances from the upper left corner of the table, with y growing downwards, and turns
  // them into page coordinates. `line(100, 20, 220, 20)` becomes a stroke from 150 680 to 270 680.
  const line = (x1: number, y1: number, x2: number, y2: number) =>
    `${left + x1} ${top - y1} m ${left + x2} ${top - y2} l S\n`;
  // Puts the text 4 right of the border and its baseline 14 below the top of a row that is 20
  // high. `Plan` in column 1 and row 1 lands on 154, 666. The data rows are passed as `row + 2` to
  // leave room for both rows of the head.
  const cell = (text: string, column: number, row: number, font: string) =>
    show(text, left + columns[column] + 4, top - 20 * row - 14, font);
  const rows = ['Kita;310;290', 'Bad;420;433', 'Park;120;99'].map((row) => row.split(';'));
  const { page } = await repair(
    await documentOf(
      [
        ...[0, 2, 3, 4, 5].map((row) => line(0, 20 * row, 220, 20 * row)),
        line(100, 20, 220, 20),
        ...[0, 100, 220].map((x) => line(x, 0, x, 100)),
        line(160, 20, 160, 100),
        cell('Amt', 0, 0, 'B 10') +
          cell('Kosten 2026', 1, 0, 'B 10') +
          cell('Plan', 1, 1, 'B 10') +
          cell('Ist', 2, 1, 'B 10'),
        ...rows.flatMap((texts, row) => texts.map((text, column) => cell(text, column, row + 2, 'F 10'))),
      ].join(''),
    ),
  );
  expect(page.outline.map((text) => text.replace('Table/TR/', ''))).toEqual([
    ...['Amt', 'Kosten 2026', 'Plan', 'Ist'].map((text) => `TH ${text}`),
    ...rows.flat().map((text) => `TD ${text}`),
  ]);
});

// In the first group `= m` stands at 644 with `a + b` 7 above and `2` 7 below it, all in the same
// size, which makes a formula. In the other lines the `2` stands 4 above the baseline at size 6: a
// raised number, which stays in its paragraph.
test('the levels of a formula are one that asks for a description, but raised numbers make none', async () => {
  const text = ['Das Mittel der beiden Werte ist nie kleiner', 'als dieses andere, das man so berechnet:'];
  const levels: [string, number, number, number?][] = [
    ['a + b', 200, 651],
    ['= m', 232, 644],
    ['2', 211, 637],
    ['(1)', 400, 644],
    ['A = 3 m', 50, 600],
    ['2', 85, 604, 6],
    ['B = 4 m', 50, 588],
    ['2', 85, 592, 6],
  ];
  // Brackets delimit strings in the content, so those of `(1)` get a backslash before they are
  // written; in the replacement `$&` stands for the bracket that was found.
  const { page, failed } = await repair(
    await documentOf(
      [
        ...text.map((line, row) => show(line, 50, 700 - 12 * row)),
        ...levels.map(([piece, x, y, size = 10]) => show(piece.replace(/[()]/g, '\\$&'), x, y, `F ${size}`)),
      ].join(''),
    ),
  );
  expect(page.outline).toEqual([
    expect.stringMatching(/^P Das Mittel/),
    'Formula a + b = m 2 (1)',
    expect.stringMatching(/^P A = 3 m ?2 B = 4 m ?2$/),
  ]);
  // The tagging can find the formula but writes no description for it, so this one check must fail
  // instead of passing unnoticed. The raised numbers add no formula of their own, as the outline
  // shows.
  expect(failed).toEqual(['ua-formula']);
});
