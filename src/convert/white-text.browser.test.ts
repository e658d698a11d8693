/*
 * Builds small Word, Excel and OpenDocument files in memory, reads them, and checks which white
 * text gets the `unseen` flag. The flag is expected where nothing but paper lies behind the
 * letters, and not where a ground, an effect, a rule or a number format makes them visible. Most
 * cases differ from a plain one in a single place, so a failure points to the place that was
 * overlooked. Two spreadsheets also go through the whole conversion, whose callback has to pass on
 * a sentence about white text.
 */
import { expect, test } from 'vitest';
import { convertToPdf } from './convert-to-pdf.ts';
import { docx, odf, wordParagraph as p, wordText as t, WORD, xlsx } from './fixture.ts';
import { readOds } from './sheets/read-ods.ts';
import { readXlsx } from './sheets/read-xlsx.ts';
import { readDocx } from './texts/docx-reader.ts';
import { readOdt } from './texts/odt-reader.ts';

const WHITE = '<w:color w:val="FFFFFF"/>';
const BLUE = '<w:shd w:val="clear" w:fill="1F3864"/>';
/**
 * Stands on the very element that uses the prefix, so the fragment is well-formed wherever it is
 * put.
 */
const W14 = 'xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml"';
/**
 * The doubled backslashes leave `\s1\`, the kind of mark by which signing services find their
 * places.
 */
const MARK = t('\\s1\\', WHITE);
/**
 * With empty properties the cell has no ground and serves as the counterpart to the coloured one.
 */
const cell = (properties: string) =>
  `<w:tbl><w:tr><w:tc><w:tcPr>${properties}</w:tcPr>${p(MARK)}</w:tc></w:tr></w:tbl>`;

// The last value tells whether the text must be flagged. The colours sit on the run, paragraph,
// cell and row in turn, the levels that `plainPaper` climbs through from a run. The outline that
// is switched off has to count as none, and a shape in another paragraph is enough to make all
// white text count as visible.
test.each([
  ['plain', p(MARK), true],
  ['in a cell', cell(''), true],
  ['on a coloured run', p(t('x', WHITE + BLUE)), false],
  ['on a marked run', p(t('x', `${WHITE}<w:highlight w:val="blue"/>`)), false],
  ['on a coloured paragraph', p(MARK, BLUE), false],
  ['in a coloured cell', cell(BLUE), false],
  ['in a paragraph whose style is coloured', p(MARK, '<w:pStyle w:val="Box"/>'), false],
  ['in a row whose own look is coloured', cell('').replace('<w:tr>', `<w:tr><w:tblPrEx>${BLUE}</w:tblPrEx>`), false],
  ['with an outline', p(t('x', `${WHITE}<w:outline/>`)), false],
  ['with an effect', p(t('x', `${WHITE}<w14:textOutline ${W14}><w14:solidFill/></w14:textOutline>`)), false],
  ['with an outline that is off', p(t('x', `${WHITE}<w:outline w:val="0"/>`)), true],
  ['near a shape', p(MARK) + p('<w:r><w:pict/></w:r>'), false],
])('Word: white text %s', (_, body, unseen) => {
  // `Box` has no colour of its own and only inherits that of `Base`, so its case fails if
  // `w:basedOn` is not followed. Neither is a default style, so the other cases stay untouched by
  // them.
  const styles = `<w:style w:styleId="Base"><w:pPr>${BLUE}</w:pPr></w:style><w:style w:styleId="Box"><w:basedOn w:val="Base"/></w:style>`;
  const [block] = readDocx(docx({ body, styles })).blocks;
  // Only the first block is looked at, so the shape's paragraph is left out. Other kinds of block
  // give an empty list, which cannot equal the single expected flag.
  const runs = block.kind === 'table' ? block.rows[0][0].runs : block.kind === 'paragraph' ? block.runs : [];
  expect(runs.map((run) => !!run.unseen)).toEqual([unseen]);
});

test('Word: white text shows where texts without a style stand on a colour', () => {
  // The paragraph names no style and gets this one through `w:default`. A coloured default rules
  // out plain paper for the whole document.
  const styles = `<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:pPr>${BLUE}</w:pPr></w:style>`;
  const [block] = readDocx(docx({ body: p(MARK), styles })).blocks;
  expect(block.kind === 'paragraph' && block.runs.some((run) => run.unseen)).toBe(false);
});

// Widths in EMU, of which 360,000 make a centimetre: 21 cm for the band and 5 cm for the logo, on
// either side of the limit of 10 cm. The height of 2.5 cm stays below it in both, so the width
// alone decides.
test.each([
  ['a band', 7_560_000, false],
  ['a logo', 1_800_000, true],
])('Word: white text below a header with %s', (_, width, unseen) => {
  const drawing = 'xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing"';
  const header = `<w:hdr ${WORD} ${drawing}><wp:anchor><wp:extent cx="${width}" cy="900000"/></wp:anchor></w:hdr>`;
  // The target has to look like `header1.xml`, since headers are found by the names in the
  // document's relationships.
  const file = docx({ body: p(MARK), targets: { h: 'header1.xml' }, others: { 'word/header1.xml': header } });
  const [block] = readDocx(file).blocks;
  expect(block.kind === 'paragraph' && block.runs.some((run) => run.unseen)).toBe(unseen);
});

const FILLS =
  '<fill><patternFill patternType="none"/></fill><fill><patternFill patternType="solid"><fgColor rgb="FF1F3864"/></patternFill></fill>';
/**
 * `fontId` and `fillId` are positions in the lists above, counted from 0. Style 0 is ordinary
 * text, style 1 white without a fill, and style 2 white on dark blue.
 */
const STYLES =
  '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><fonts><font/><font><color rgb="FFFFFFFF"/></font></fonts>' +
  `<fills>${FILLS}</fills><cellXfs><xf fontId="0"/><xf fontId="1" fillId="0"/><xf fontId="1" fillId="1"/></cellXfs></styleSheet>`;
/**
 * One cell for each style, with its number raised by one as the value: style 1 gives B1 the value
 * 2. B1 is therefore the only white cell without a ground.
 */
const ROW = `<row>${[0, 1, 2].map((style) => `<c r="${'ABC'[style]}1" s="${style}"><v>${style + 1}</v></c>`).join('')}</row>`;
const workbook = xlsx([{ name: 'Angebot', rows: ROW }], [], '', { 'xl/styles.xml': STYLES });

test('Excel: white text that a rule colours shows', async () => {
  const rule = '<cfRule type="expression" dxfId="0"><formula>TRUE</formula></cfRule>';
  // Covers just B1, which would be flagged otherwise. `dxfId="0"` points to the black font that is
  // added to the styles below.
  const rules = `<conditionalFormatting sqref="B1">${rule}</conditionalFormatting>`;
  const look = '<dxfs><dxf><font><color rgb="FF000000"/></font></dxf></dxfs></styleSheet>';
  const styles = STYLES.replace('</styleSheet>', look);
  const file = xlsx([{ name: 'Prüfliste', rows: ROW, columns: rules }], [], '', { 'xl/styles.xml': styles });
  const [{ rows }] = await readXlsx(file);
  expect(rows[0].some(({ unseen }) => unseen)).toBe(false);
});

test('Excel: white numbers that their format colours show', async () => {
  // The second replacement meets only the `xf` of B1, the one with the white font and fill 0. Its
  // format begins with `[Red]`, a colour that Excel puts in place of the font's.
  const styles = STYLES.replace('<cellXfs>', '<numFmt numFmtId="200" formatCode="[Red]0"/><cellXfs>').replace(
    'fontId="1" fillId="0"',
    'numFmtId="200" fontId="1" fillId="0"',
  );
  const [{ rows }] = await readXlsx(xlsx([{ name: 'Saldo', rows: ROW }], [], '', { 'xl/styles.xml': styles }));
  expect(rows[0].some(({ unseen }) => unseen)).toBe(false);
});

test('Excel: white numbers show only on a coloured ground, and people are told of the others', async () => {
  const [{ rows }] = await readXlsx(workbook);
  // A1 is not white and C1 stands on blue, which leaves B1.
  expect(rows[0].map(({ unseen }) => !!unseen)).toEqual([false, true, false]);
  // Starts empty, so the check also fails if the callback is never called. The conversion has to
  // be awaited before it.
  let told = '';
  await convertToPdf('xlsx', workbook, 'angebot.xlsx', (sentence) => {
    told = sentence;
  });
  expect(told).toContain('weißer Schrift');
});

const odfStyle = (name: string, looks: string) => `<style:style style:name="${name}">${looks}</style:style>`;
/**
 * `white` sets only the letters, `blue` and `box` only the ground of a paragraph or a cell, and
 * `marked` both at once, so the cases can combine them freely.
 */
const ODF_STYLES = `<office:automatic-styles>
  ${odfStyle('white', '<style:text-properties fo:color="#ffffff"/>')}
  ${odfStyle('blue', '<style:paragraph-properties fo:background-color="#1f3864"/>')}
  ${odfStyle('box', '<style:table-cell-properties fo:background-color="#1f3864"/>')}
  ${odfStyle('marked', '<style:text-properties fo:color="#ffffff" fo:background-color="#1f3864"/>')}
  </office:automatic-styles>`;
const odfSpan = (style: string) => `<text:span text:style-name="${style}">intern</text:span>`;
/**
 * `cell` takes attributes, not content. Empty, it leaves the cell without a style.
 */
const odfTable = (cell: string) =>
  `<table:table><table:table-row><table:table-cell ${cell}><text:p>${odfSpan('white')}</text:p></table:table-cell></table:table-row></table:table>`;

// White may come from the span or from its paragraph, and the ground from the cell, the paragraph
// or the span itself. Each has to be found at its own level.
test.each([
  ['plain', `<text:p>${odfSpan('white')}</text:p>`, true],
  ['in a white paragraph', '<text:p text:style-name="white">intern</text:p>', true],
  ['in a cell', odfTable(''), true],
  ['in a coloured cell', odfTable('table:style-name="box"'), false],
  ['in a coloured paragraph', `<text:p text:style-name="blue">${odfSpan('white')}</text:p>`, false],
  ['on a mark', `<text:p>${odfSpan('marked')}</text:p>`, false],
])('OpenDocument: white text %s', (_, body, unseen) => {
  const file = odf(`${ODF_STYLES}<office:body><office:text>${body}</office:text></office:body>`);
  const [block] = readOdt(file).blocks;
  const runs = block.kind === 'table' ? block.rows[0][0].runs : block.kind === 'paragraph' ? block.runs : [];
  expect(runs.map((run) => !!run.unseen)).toEqual([unseen]);
});

test('OpenDocument: white cells of a spreadsheet show only on a coloured ground, and people are told of the others', async () => {
  const cells = ['white', 'marked', 'box'].map(
    (style) => `<table:table-cell table:style-name="${style}"><text:p>Einkauf</text:p></table:table-cell>`,
  );
  const table = `<table:table table:name="Angebot"><table:table-row>${cells.join('')}</table:table-row></table:table>`;
  const file = odf(`${ODF_STYLES}<office:body><office:spreadsheet>${table}</office:spreadsheet></office:body>`);
  const [{ rows }] = await readOds(file);
  // The first cell is white on nothing. The second brings its own ground, and the third has a
  // ground but no white letters.
  expect(rows[0].map(({ unseen }) => !!unseen)).toEqual([true, false, false]);
  let told = '';
  await convertToPdf('ods', file, 'angebot.ods', (sentence) => {
    told = sentence;
  });
  expect(told).toContain('weißer Schrift');
});
