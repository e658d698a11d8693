/*
 * Converts small files, mostly put together in code, to PDF and reads the result back with pdf.js.
 * The tests look at what a reader would get: the text of the pages, the tree of tags, links, and
 * the drawing operations where a picture or a ground leaves no text. Most go through `open`, which
 * converts and loads all pages, and then through `textOf` or `tagsOf`, which turn a page into a
 * string that is easy to compare. The inputs are reduced to the few elements that a test needs.
 */
import { unzipSync } from 'fflate';
import { OPS, type PDFPageProxy } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { loadPageSlots } from '../forms/slots/page-slots.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { pageTextItems } from '../pdf/text/page-text-items.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { convertToPdf } from './convert-to-pdf.ts';
import { docx, odf, PIXEL, wordParagraph as p, pptx, wordText as t, xlsx, zip } from './fixture.ts';

/**
 * The part of a pdf.js structure node that the tests use. Nodes that only point to content have no
 * `role`.
 */
type Tag = { role?: string; alt?: string; children?: Tag[] };

async function open(kind: string, bytes: Uint8Array, name = `Datei.${kind}`) {
  const doc = await openRenderDocument(await convertToPdf(kind, bytes, name));
  const pages = await Promise.all(Array.from({ length: doc.numPages }, (_, index) => doc.getPage(index + 1)));
  return { doc, pages };
}

/**
 * Only encodes text as UTF-8, so the HTML inputs below use it too.
 */
const markdown = (text: string) => new TextEncoder().encode(text);

async function textOf(page: PDFPageProxy): Promise<string> {
  // A line end becomes a newline, so patterns that reach across lines need `[\s\S]` or the `s`
  // flag.
  return (await pageTextItems(page)).map(({ str, hasEOL }) => str + (hasEOL ? '\n' : '')).join('');
}

/** "Document(H1 P(Link))" */
async function tagsOf(page: PDFPageProxy): Promise<string> {
  const show = ({ role, children = [] }: Tag): string => {
    // Nodes without a role are left out before the recursion, else each paragraph would show its
    // content as "undefined". A row with two cells gives `TR(TD TD)`.
    const inner = children.filter((child) => child.role).map(show);
    return `${role}${inner.length > 0 ? `(${inner.join(' ')})` : ''}`;
  };
  return show((await page.getStructTree()) as unknown as Tag);
}

test('a Word file with everything in it becomes a tagged document', async () => {
  const cell = (text: string) => `<w:tc>${p(t(text))}</w:tc>`;
  const row = (text: string, header = '') => `<w:tr><w:trPr>${header}</w:trPr>${cell(text)}${cell('x')}</w:tr>`;
  // Enough rows to fill more than two pages, so that the repeated header rows can be seen on pages
  // in the middle too.
  const rows = Array.from({ length: 120 }, (_, at) => row(`Zeile ${at}`));
  const drawing =
    '<w:r><w:drawing><wp:inline xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing">' +
    '<wp:extent cx="1270000"/><wp:docPr descr="Punkt"/><a:blip r:embed="img"/></wp:inline></w:drawing></w:r>';
  const list = (depth: number) => `<w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="1"/></w:numPr>`;
  const body = [
    p(t('Titel'), '<w:pStyle w:val="H"/>'),
    p(t('außen'), list(0)),
    p(t('innen'), list(1)),
    p(`<w:hyperlink r:id="web">${t('Verweis')}</w:hyperlink>`),
    p(drawing),
    `<w:tbl>${row('Kopfzeile', '<w:tblHeader/>')}${row('Einheit', '<w:tblHeader/>')}${rows.join('')}</w:tbl>`,
  ];
  const bytes = docx({
    body: body.join(''),
    styles: '<w:style w:styleId="H"><w:name w:val="heading 1"/></w:style><w:lang w:val="de) /OpenAction (x"/>',
    targets: { web: 'https://a.de/x(1', img: 'media/a.png' },
    others: { 'word/media/a.png': PIXEL },
  });
  const { doc, pages } = await open('docx', bytes, 'Bericht.2024.docx');
  const { info } = await doc.getMetadata();
  // Only the last ending is cut from the file name, so the title keeps its ".2024".
  expect(info).toMatchObject({ Title: 'Bericht.2024', Language: 'de-DE' });
  // The language in the styles holds a closing bracket and the name of a catalog entry. Written as
  // it stands, it would end its PDF string early and add that entry, so the document must come out
  // without an open action.
  expect(await doc.getOpenAction()).toBeNull();
  // The inner list lies in the `LBody` of the outer item, not beside it, and both header rows
  // consist of `TH` cells.
  expect(await tagsOf(pages[0])).toMatch(
    /^Root\(Document\(H1 L\(LI\(Lbl LBody\(L\(LI\(Lbl LBody\)\)\)\)\) P\(Link\) Figure Table\(TR\(TH TH\) TR\(TH TH\) TR\(TD TD\)/,
  );
  const [link] = await pages[0].getAnnotations();
  expect(link).toMatchObject({ subtype: 'Link', url: 'https://a.de/x(1' });
  expect(pages.length).toBeGreaterThan(2);
  for (const page of pages) expect(await textOf(page)).toMatch(/Kopfzeile.*Einheit/s);
  const text = (await Promise.all(pages.map(textOf))).join('');
  // The `\b` keeps "Zeile 1" from being found in "Zeile 10", which would hide a lost row.
  for (const at of rows.keys()) expect(text).toMatch(new RegExp(`Zeile ${at}\\b`));
});

test('a row taller than a page runs on side by side', async () => {
  const lines = (name: string) => Array.from({ length: 80 }, (_, at) => p(t(`${name}${at}`))).join('');
  const body = `<w:tbl><w:tr><w:tc>${lines('links')}</w:tc><w:tc>${lines('rechts')}</w:tc></w:tr></w:tbl>`;
  const { pages } = await open('docx', docx({ body }));
  expect(pages).toHaveLength(2);
  // Both cells begin on the first page and end on the second. Were they laid out one after the
  // other, "rechts0" would come only after "links79".
  expect(await textOf(pages[0])).toMatch(/links0\b[\s\S]*rechts0\b/);
  expect(await textOf(pages[1])).toMatch(/links79\b[\s\S]*rechts79\b/);
  expect(await tagsOf(pages[1])).toContain('TR(TD TD)');
});

test('columns made with tabs stay apart, and amounts end below each other', async () => {
  const tab = '<w:r><w:tab/></w:r>';
  // Word counts tab stops in twentieths of a point, so 4000 and 8000 are 200 and 400 points from
  // the left edge of the text.
  const stops = '<w:tabs><w:tab w:val="left" w:pos="4000"/><w:tab w:val="right" w:pos="8000"/></w:tabs>';
  const row = (...cells: string[]) => p(cells.map((cell) => t(cell)).join(tab), stops);
  const body = row('Ausweis', '12', '345,00') + row('', '1', '1.060,00');
  const { pages } = await open('docx', docx({ body }));
  const items = (await pageTextItems(pages[0])).filter(({ str }) => str.trim());
  // Blank items are filtered out, so the empty first cell of the second row has no item: "1" comes
  // right after "345,00".
  const [, count, amount, otherCount, otherAmount] = items;
  const start = ({ transform }: (typeof items)[number]) => transform[4];
  const left = start(items[0]);
  expect([start(count), start(otherCount)].map((x) => Math.round(x - left))).toEqual([200, 200]);
  // At a right tab the end of the text stands at the stop, so the width is added to the start.
  // Both amounts must end at 400, though they differ in length.
  expect([amount, otherAmount].map((item) => Math.round(start(item) + item.width - left))).toEqual([400, 400]);
});

test('a table of contents names these pages, not those of the file', async () => {
  const styles =
    '<w:style w:styleId="H"><w:name w:val="heading 1"/></w:style><w:style w:styleId="V"><w:name w:val="toc 1"/></w:style>';
  const heading = (text: string) => p(t(text), '<w:pStyle w:val="H"/><w:pageBreakBefore/>');
  const entry = (text: string) => p(`${t(text)}<w:r><w:tab/></w:r>${t('99')}`, '<w:pStyle w:val="V"/>');
  const body = [entry('Jahr 2024'), entry('Ausblick'), entry('Fehlt'), heading('Jahr 2024'), heading('Ausblick')];
  const { pages } = await open('docx', docx({ body: body.join(''), styles }));
  const items = (await pageTextItems(pages[0])).map(({ str }) => str.trim()).filter(Boolean);
  // Each heading begins a page, so the two stand on pages 2 and 3, and these numbers replace the
  // 99 of the file. "Fehlt" has no heading to point to and keeps its 99.
  expect(items).toEqual(['Jahr 2024', 'Ausblick', 'Fehlt', '99', '2', '3', '1 / 3']);
});

/** One white pixel. */
const GIF = 'R0lGODlhAQABAIAAAP///wAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw==';

test('pictures stand in their cells, and GIF pictures are drawn like others', async () => {
  const picture = `<img alt="Punkt" src="data:image/gif;base64,${GIF}">`;
  const { pages } = await open('html', markdown(`<table><tr><td>${picture}<td>Anna</table>`));
  expect(await tagsOf(pages[0])).toBe('Root(Document(Table(TR(TD(Figure) TD))))');
  // The tags alone would also be there for a picture that failed to be drawn; the operation shows
  // that it is on the page.
  expect((await pages[0].getOperatorList()).fnArray).toContain(OPS.paintImageXObject);
});

test('pictures stand below the step of a list that they belong to', async () => {
  const blip = '<w:r><w:drawing><a:blip r:embed="img"/></w:drawing></w:r>';
  const step = (content: string) => p(content, '<w:numPr><w:numId w:val="1"/></w:numPr>');
  const word = docx({
    body: step(t('Klicken') + blip) + step(t('Warten')),
    targets: { img: 'media/a.png' },
    others: { 'word/media/a.png': PIXEL },
  });
  const frame = '<draw:frame><draw:image xlink:href="a.png"/></draw:frame>';
  const item = (content: string) => `<text:list-item><text:p>${content}</text:p></text:list-item>`;
  const text = odf(`<office:text><text:list>${item(`Klicken${frame}`)}${item('Warten')}</text:list></office:text>`, {
    'a.png': PIXEL,
  });
  const page = markdown(`<ol><li>Klicken<img src="data:image/gif;base64,${GIF}"><li>Warten</ol>`);
  // The same two steps in three formats must give the same tree, with the picture inside the first
  // `LBody` and the list unbroken.
  for (const [kind, bytes] of [['docx', word] as const, ['odt', text] as const, ['html', page] as const]) {
    const { pages } = await open(kind, bytes);
    expect(await tagsOf(pages[0])).toBe('Root(Document(L(LI(Lbl LBody(Figure)) LI(Lbl LBody))))');
  }
});

test('an item that only holds a list has no sign of its own', async () => {
  const { pages } = await open('html', markdown('<ul><ul><li>innen</ul><li>außen</ul>'));
  const items = (await pageTextItems(pages[0])).map(({ str }) => str.trim()).filter(Boolean);
  // The dash is the sign of the second level and the dot that of the first. A sign for the item
  // that only wraps the inner list would appear as one more dot at the start.
  expect(items).toEqual(['–', 'innen', '•', 'außen', '1 / 1']);
});

test('columns without room still hold their text', async () => {
  const row = `|${' Wort |'.repeat(120)}`;
  const { pages } = await open('md', markdown(`${row}\n|${'-|'.repeat(120)}\n${row}`));
  // Narrow columns may break a word over several lines, so all white space goes first. Then one W
  // is counted for each cell: two rows of 120 columns make 240.
  const text = (await Promise.all(pages.map(textOf))).join('').replace(/\s/g, '');
  expect(text.match(/W/g)).toHaveLength(240);
});

test('signs and scripts that the program’s type lacks can be seen, found and copied', async () => {
  const { pages } = await open('md', markdown('Gru\u0308ße 😀 日本語\n\nשלום עולם'));
  const text = await textOf(pages[0]);
  for (const word of ['Grüße', '😀', '日本語', 'שלום עולם']) expect(text).toContain(word);
  const { fnArray } = await pages[0].getOperatorList();
  const count = (wanted: number) => fnArray.filter((operator) => operator === wanted).length;
  // An image brings its own colours, as a coloured sign needs. A mask holds only a shape, which is
  // painted in the current fill colour.
  expect([count(OPS.paintImageXObject), count(OPS.paintImageMaskXObject)]).toEqual([1, 5]);
});

test('a word in another script is stored once, however often it comes', async () => {
  const words = 'العقد ينظم توريد السلع والخدمات بين الطرفين'.split(' ');
  // The power makes the order irregular: the indices run 0, 1, 2, 5, 1 and so on. Lines thus
  // hardly repeat, and the limit below, under 40 bytes for each of the 1000 words, can't be met by
  // storing each occurrence as a drawing of its own.
  const text = Array.from({ length: 1000 }, (_, at) => words[Math.floor(at ** 1.5) % words.length]).join(' ');
  expect((await convertToPdf('md', markdown(text), 'Vertrag.md')).length).toBeLessThan(40_000);
});

test('a wide table gets smaller before it breaks an amount', async () => {
  const cells = Array.from({ length: 18 }, (_, at) => `<w:tc>${p(at % 3 ? t('5 396,54 €') : '')}</w:tc>`);
  const { pages } = await open('docx', docx({ body: `<w:tbl><w:tr>${cells.join('')}</w:tr></w:tbl>` }));
  // Every third of the 18 cells is empty, which leaves 12 amounts. An amount broken over two lines
  // wouldn't match.
  expect((await textOf(pages[0])).match(/5 396,54 €/g)).toHaveLength(12);
});

test.each([
  [78, 1],
  [3 * 70, 3],
])('%i underscores in a worksheet are %i lines to write on, without a stub behind them', async (count, lines) => {
  const { pages } = await open('docx', docx({ body: p(t('_'.repeat(count))) }));
  // Counts unbroken runs. If the 78 signs were too wide for the line, the rest would wrap and be
  // found as a second run.
  expect((await textOf(pages[0])).match(/_+/g)).toHaveLength(lines);
});

test('a long table shrinks onto its slide', async () => {
  const row = (_: unknown, at: number) =>
    `<a:tr><a:tc><a:txBody><a:p><a:r><a:t>Zeile${at}</a:t></a:r></a:p></a:txBody></a:tc></a:tr>`;
  // Office measures in units of 12700 to the point, so the frame is about 315 points high. That
  // leaves some 10 points for each of the 30 rows.
  const place = '<p:xfrm><a:off x="900000" y="900000"/><a:ext cx="6000000" cy="4000000"/></p:xfrm>';
  const shapes = `<p:graphicFrame>${place}<a:tbl>${Array.from({ length: 30 }, row).join('')}</a:tbl></p:graphicFrame>`;
  const { pages } = await open('pptx', pptx([{ shapes }]));
  expect((await textOf(pages[0])).match(/Zeile\d+/g)).toHaveLength(30);
});

test('a text far too long for its box stays on its slide', async () => {
  const lines = Array.from({ length: 60 }, (_, at) => `<a:p><a:r><a:t>Zeile${at}</a:t></a:r></a:p>`).join('');
  const place = '<a:xfrm><a:off x="900000" y="900000"/><a:ext cx="6000000" cy="4000000"/></a:xfrm>';
  const shapes = `<p:sp><p:spPr>${place}</p:spPr><p:txBody>${lines}</p:txBody></p:sp>`;
  const { pages } = await open('pptx', pptx([{ shapes }]));
  const places = (await pageTextItems(pages[0])).filter(({ str }) => str.startsWith('Zeile'));
  expect(places).toHaveLength(60);
  // The sixth number of the transform is the height of the baseline above the lower edge of the
  // page, so the lowest line must still be above 0.
  expect(Math.min(...places.map(({ transform }) => transform[5]))).toBeGreaterThan(0);
});

test('a Word file names its parts itself', async () => {
  const styles = '<w:style w:styleId="T"><w:name w:val="heading 1"/></w:style>';
  const text = p(t('Guten Tag'), '<w:pStyle w:val="T"/>');
  const { 'word/document.xml': main, 'word/styles.xml': look, ...others } = unzipSync(docx({ body: text, styles }));
  const reference = (type: string, target: string) =>
    `<Relationships><Relationship Type="x/${type}" Target="${target}"/></Relationships>`;
  // The spread comes first, so that the new `_rels/.rels` replaces the one of the fixture. One
  // target starts at the root of the package, the other is relative to the folder of the main
  // part.
  const { pages } = await open(
    'docx',
    zip({
      ...others,
      '_rels/.rels': reference('officeDocument', '/word/document2.xml'),
      'word/document2.xml': main,
      'word/_rels/document2.xml.rels': reference('styles', 'styles2.xml'),
      'word/styles2.xml': look,
    }),
  );
  expect(await textOf(pages[0])).toContain('Guten Tag');
  // The paragraph is a heading only by way of its style, so `H1` proves that the renamed styles
  // were found as well.
  expect(await tagsOf(pages[0])).toBe('Root(Document(H1))');
});

test('slides read their title first and say which page they are', async () => {
  const shape = (text: string, placeholder: string) =>
    `<p:sp><p:nvSpPr><p:nvPr>${placeholder}</p:nvPr></p:nvSpPr><p:spPr><a:xfrm><a:off x="0" y="0"/>` +
    `<a:ext cx="5000000" cy="900000"/></a:xfrm></p:spPr><p:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`;
  // The title comes second in the file, and both shapes have the same place, so neither the order
  // in the file nor the position can put it first.
  const shapes = shape('Punkt', '<p:ph idx="1"/>') + shape('Titel', '<p:ph type="title"/>');
  const { pages } = await open('pptx', pptx([{ shapes }, { shapes }]));
  expect(pages).toHaveLength(2);
  expect(await tagsOf(pages[1])).toBe('Root(Document(Sect(H1 L(LI(Lbl LBody)))))');
  expect(await textOf(pages[1])).toContain('2 / 2');
});

test('text on a picture gets a light ground, text beside it none', async () => {
  const frame = (size: string, content: string) => `<draw:frame svg:x="0" svg:y="0" ${size}>${content}</draw:frame>`;
  const text = frame(
    'svg:width="300pt" svg:height="40pt"',
    '<draw:text-box><text:p>Sommer am See</text:p></draw:text-box>',
  );
  const picture = (width: number) =>
    frame(`svg:width="${width}pt" svg:height="300pt"`, '<draw:image xlink:href="a.png"/>');
  // Picture and text both start at the upper left corner. The picture of 400 points lies under the
  // whole text box of 300, that of 20 only under its edge.
  const slides = [400, 20].map((width) => `<draw:page>${picture(width)}${text}</draw:page>`);
  const { pages } = await open('odp', odf(slides.join(''), { 'a.png': PIXEL }));
  // The pictures themselves set one each.
  const states = await Promise.all(
    pages.map(async (page) => (await page.getOperatorList()).fnArray.filter((operator) => operator === OPS.setGState)),
  );
  expect(states[0].length).toBe(states[1].length + 1);
});

test('empty cells are places to write on in a Word form, but not in a spreadsheet', async () => {
  const texts = [
    ['Name:', ''],
    ['', 'Ort'],
    ['Kiel', 'Bonn'],
  ];
  const table = (row: string, cell: (text: string) => string) =>
    texts.map((cells) => `<${row}>${cells.map(cell).join('')}</${row}>`).join('');
  const word = table('w:tr', (text) => `<w:tc>${p(t(text))}</w:tc>`);
  const sheet = table('row', (text) => `<c t="inlineStr"><is><t>${text}</t></is></c>`);
  const emptySlots = async (kind: string, file: Uint8Array) => {
    const bytes = await convertToPdf(kind, file, `Antrag.${kind}`);
    // Only the bytes and the proxy are filled in, so the cast holds as long as `loadPageSlots`
    // reads nothing else from the document.
    const { slots } = await loadPageSlots({ bytes, proxy: await openRenderDocument(bytes) } as OpenDocument, 1);
    return slots.filter(({ filled }) => !filled).map((slot) => slot.kind);
  };
  // The two empty cells are the one after "Name:" and the one before "Ort". The filled cells below
  // them must give no slot.
  expect(await emptySlots('docx', docx({ body: `<w:tbl>${word}</w:tbl>` }))).toEqual(['cell', 'cell']);
  expect(await emptySlots('xlsx', xlsx([{ name: 'Antrag', rows: sheet }]))).toEqual([]);
});

test('an empty text is an empty page; kinds that nobody knows are HTML', async () => {
  // Without any block to lay out there must still be a page, since a viewer has nothing to show
  // for a PDF that has none.
  expect((await open('docx', docx({ body: '' }))).pages).toHaveLength(1);
  expect(await textOf((await open('shtml', markdown('<p>Hallo'))).pages[0])).toContain('Hallo');
});
