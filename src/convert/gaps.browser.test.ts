/** Files with damaged parts: the rest opens, and the notice names what is missing. */

import { expect, test } from 'vitest';
import { convertToPdf } from './convert-to-pdf.ts';
import { docx, odf, PIXEL, wordParagraph as p, pptx, relationships, wordText as t, WORD, xlsx } from './fixture.ts';

const row = '<row><c><v>1</v></c></row>';
/**
 * The position in this list names the sheet's part: "Januar" becomes s0.xml and "März" s1.xml. The
 * tests below damage a sheet by that path and expect its name in the notice.
 */
const sheets = ['Januar', 'März'].map((name) => ({ name, rows: row }));
/**
 * Neither element is closed, so this isn't well-formed XML and the sheet can't be parsed.
 */
const broken = '<worksheet><sheetData>';

/** Damages the packed bytes of one part, as a bad disk does. */
function scratched(bytes: Uint8Array, part: string): Uint8Array {
  // The copy keeps the bytes handed in as they were.
  const copy = bytes.slice();
  const name = new TextEncoder().encode(part);
  // A ZIP file writes a part's name in front of its packed data and again in the directory at its
  // end. The first match is wanted, as the data follows there. The part has to exist: with no
  // match `at` is -1, and the damage would land near the start of the file.
  const at = copy.findIndex((_, start) => name.every((byte, index) => copy[start + index] === byte));
  return copy.fill(0xff, at + name.length, at + name.length + 40);
}

/**
 * `r:link` points to a picture outside the file, unlike `r:embed` in the next line. It is expected
 * as "nicht in der Datei enthalten", not as damaged.
 */
const linked = p('<w:r><w:drawing><a:blip r:link="a"/></w:drawing></w:r>');
/**
 * The ids lead to the targets of `word` below: a PNG cut off after 40 bytes, nine zero bytes
 * called PNG, and nine called EMF. The first two are expected together as "2 Bilder (beschädigt)",
 * the third by its format.
 */
const blips = ['a', 'b', 'c'].map((id) => p(`<w:r><w:drawing><a:blip r:embed="${id}"/></w:drawing></w:r>`));
const chart =
  '<w:r><w:drawing><c:chart xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" r:id="d"/></w:drawing></w:r>';
/**
 * One document with many kinds of gaps, so that the test sees them counted apart and in a fixed
 * order. Styles and chart hold an element that is never closed, and `altChunk` stands for a
 * chapter inserted as a file of its own. The word "Text" is sound, so there is something left to
 * convert.
 */
const word = docx({
  body: `${p(t('Text'))}${blips.join('')}${linked}${p(chart)}<w:altChunk/>`,
  targets: { a: 'media/a.png', b: 'media/b.png', c: 'media/c.emf', d: 'charts/d.xml' },
  others: {
    'word/media/a.png': PIXEL.slice(0, 40),
    'word/media/b.png': new Uint8Array(9),
    'word/media/c.emf': new Uint8Array(9),
    'word/charts/d.xml': '<a>',
    'word/styles.xml': '<a>',
  },
});

/** With a letterhead, and a line of its own on the pages behind the first. */
function letter(others: Record<string, string> = {}, text = 'Text'): Uint8Array {
  const part = (text: string) => `<w:hdr ${WORD}>${p(t(text))}</w:hdr>`;
  // The type serves as relationship id as well, so it has to match the keys of `targets` below.
  const refer = (type: string) => `<w:headerReference w:type="${type}" r:id="${type}"/>`;
  // `titlePg` gives the first page its own header. "Landratsamt" therefore stands on page one, and
  // "Az. 12/34" would first appear on page two. `others` is spread last, so a caller can add parts
  // or replace these.
  return docx({
    body: `${p(t(text))}<w:sectPr>${refer('first')}${refer('default')}<w:titlePg/></w:sectPr>`,
    targets: { first: 'h1.xml', default: 'h2.xml' },
    others: { 'word/h1.xml': part('Landratsamt'), 'word/h2.xml': part('Az. 12/34'), ...others },
  });
}

/** Its annex begins on a kind of page with a header of its own. */
function report(): Uint8Array {
  // The styles part is written as a whole document here, so it must declare the prefixes that it
  // uses.
  const names = ['office', 'text', 'style'].map(
    (name) => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name}:1.0"`,
  );
  const page = (name: string, text: string) =>
    `<style:master-page style:name="${name}"><style:header><text:p>${text}</text:p></style:header></style:master-page>`;
  // A paragraph of this style starts a new page of the kind "Anlage". That is how the header
  // "Anlage 1" comes into use, while no paragraph asks for "Umschlag", whose "Entwurf" must not be
  // reported.
  const annex = '<style:style style:name="P1" style:master-page-name="Anlage"/>';
  return odf(
    `<office:automatic-styles>${annex}</office:automatic-styles>` +
      '<office:text><text:p>Text</text:p><text:p text:style-name="P1">Anlage</text:p></office:text>',
    {
      'styles.xml': `<office:document-styles ${names.join(' ')}>${page('Standard', 'Jahresbericht')}${page('Anlage', 'Anlage 1')}${page('Umschlag', 'Entwurf')}</office:document-styles>`,
    },
  );
}

/**
 * Runs a whole conversion and compares everything it told. The list must match exactly: one
 * sentence with the gaps in the given order, or no sentence at all when `missing` is left out. The
 * tables below pass their rows straight to it.
 */
async function namesWhatIsMissing(kind: string, bytes: Uint8Array, missing?: string): Promise<void> {
  const told: string[] = [];
  await convertToPdf(kind, bytes, `Akte.${kind}`, (sentence) => told.push(sentence));
  expect(told).toEqual(missing ? [`Nicht alles aus Akte.${kind} steht im PDF. Es fehlt: ${missing}.`] : []);
}

const comment = '<office:annotation><text:p>Stimmt das?</text:p></office:annotation>';
/**
 * The frame with the page number holds text on every notes page, even where nobody wrote a note.
 * It must not count, so only the second frame decides.
 */
const notes = (text: string) =>
  `<presentation:notes><draw:frame presentation:class="page-number"><text:p>1</text:p></draw:frame><draw:frame><text:p>${text}</text:p></draw:frame></presentation:notes>`;
/**
 * The first page has a comment and a note, the second just the page number in its notes. Expected
 * are one comment and one note, not two.
 */
const slides = [comment + notes('Langsam sprechen'), notes('')].map((aside) => `<draw:page>${aside}</draw:page>`);
const NOTES_PAGE = 'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"';
/**
 * The same trap for PowerPoint: the placeholder `sldNum` holds a "1" that is no note. With an
 * empty `text` nothing may be reported for this part.
 */
const notesPage = (text: string) =>
  `<p:notes ${NOTES_PAGE}><p:sp><p:nvPr><p:ph type="sldNum"/></p:nvPr><p:txBody>1</p:txBody></p:sp><p:sp><p:txBody>${text}</p:txBody></p:sp></p:notes>`;
/**
 * The second slide is hidden, so "Folie 2 (ausgeblendet)" is expected whether or not there is a
 * note.
 */
const pptxWithNotes = (text: string) =>
  pptx(
    [{ shapes: '' }, { shapes: '', hidden: true }],
    '',
    '',
    { n: '../notesSlides/n.xml' },
    { 'ppt/notesSlides/n.xml': notesPage(text) },
  );
const sheetNotes =
  '<comments xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><commentList><comment/><comment/></commentList></comments>';

// Neighbouring insertions by one author count as one change: "neu" and "er" together, plus the
// deletion of "alt", make two marks. The field AUTONUM has no stored result between its begin and
// its end, so its number is reported as missing.
test.each([
  [
    'docx',
    docx({ body: p(`${t('Text')}<w:r><w:commentReference w:id="0"/></w:r>`) }),
    '1 Kommentar (nicht umgewandelt)',
  ],
  [
    'docx',
    docx({
      body: p(
        `<w:ins w:author="A">${t('neu')}</w:ins><w:ins w:author="A">${t('er')}</w:ins><w:del w:author="A"><w:r><w:delText>alt</w:delText></w:r></w:del>`,
      ),
    }),
    '2 Änderungsmarken (der Text zeigt alle Änderungen als angenommen)',
  ],
  [
    'odt',
    odf(
      '<office:text><text:tracked-changes><text:changed-region><text:deletion><text:p>alt</text:p></text:deletion></text:changed-region></text:tracked-changes><text:p>Text</text:p></office:text>',
    ),
    '1 Änderungsmarke (der Text zeigt alle Änderungen als angenommen)',
  ],
  [
    'odt',
    odf(`<office:text><text:p>Text${comment}${comment}</text:p></office:text>`),
    '2 Kommentare (nicht umgewandelt)',
  ],
  ['docx', docx({ body: p(`${t('Name: ')}<w:object><w:control/></w:object>`) }), '1 Formularfeld (nicht umgewandelt)'],
  [
    'odt',
    odf('<office:text><text:p>Name: <draw:control/></text:p></office:text>'),
    '1 Formularfeld (nicht umgewandelt)',
  ],
  [
    'ods',
    odf(
      `<office:spreadsheet><table:table><table:table-row><table:table-cell>${comment}<text:p>1</text:p></table:table-cell></table:table-row></table:table></office:spreadsheet>`,
    ),
    '1 Kommentar (nicht umgewandelt)',
  ],
  [
    'xlsx',
    xlsx(sheets, [], '', {
      'xl/worksheets/_rels/s0.xml.rels': relationships({ c: '../comments1.xml' }),
      'xl/comments1.xml': sheetNotes,
    }),
    '2 Kommentare (nicht umgewandelt)',
  ],
  [
    'odp',
    odf(`<office:presentation>${slides.join('')}</office:presentation>`),
    '1 Kommentar (nicht umgewandelt), 1 Foliennotiz (nicht umgewandelt)',
  ],
  ['pptx', pptxWithNotes('Langsam sprechen'), '1 Foliennotiz (nicht umgewandelt), Folie 2 (ausgeblendet)'],
  ['pptx', pptxWithNotes(''), 'Folie 2 (ausgeblendet)'],
  [
    'docx',
    docx({
      body: p(
        '<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> AUTONUM </w:instrText></w:r>' +
          `<w:r><w:fldChar w:fldCharType="end"/></w:r>${t(' Miete')}`,
      ),
    }),
    '1 Nummer (zählt nur Word)',
  ],
])('%s: what was written beside the text is named', namesWhatIsMissing);

// What is hidden counts where it holds something. In the first file columns 2 to 9 are hidden but
// just B has a cell, and of the hidden rows 2 and 3 the latter is empty, which leaves one of each.
// The second file says the same in its own terms: the filtered row has text, the collapsed one an
// empty cell.
test.each([
  [
    'xlsx',
    xlsx([
      {
        name: 'Posten',
        columns: '<cols><col min="2" max="9" hidden="1"/></cols>',
        rows:
          '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c></row>' +
          '<row r="2" hidden="1"><c r="A2"><v>3</v></c></row><row r="3" hidden="1"/>',
      },
    ]),
  ],
  [
    'ods',
    odf(
      '<office:spreadsheet><table:table><table:table-column/><table:table-column table:visibility="collapse"/>' +
        '<table:table-row><table:table-cell><text:p>1</text:p></table:table-cell><table:table-cell><text:p>2</text:p></table:table-cell></table:table-row>' +
        '<table:table-row table:visibility="filter"><table:table-cell><text:p>3</text:p></table:table-cell></table:table-row>' +
        '<table:table-row table:visibility="collapse"><table:table-cell/></table:table-row></table:table></office:spreadsheet>',
    ),
  ],
])('%s: rows and columns that a filter or the writer hid are counted', (kind, bytes) =>
  namesWhatIsMissing(kind, bytes, '1 Zeile (ausgeblendet), 1 Spalte (ausgeblendet)'),
);

/**
 * The tests refer to these looks by position, counted from zero. Cell format 1 takes fill 2, the
 * green one. Of the looks for rules, 0 is a red font, 1 a strikethrough and 2 a number format.
 * Changing the order changes what the rules below mean.
 */
const LOOKS =
  '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><fills><fill/><fill/><fill><patternFill patternType="solid"><fgColor rgb="FF92D050"/></patternFill></fill></fills>' +
  '<cellXfs><xf/><xf fillId="2"/></cellXfs><dxfs><dxf><font><color rgb="FFFF0000"/></font></dxf><dxf><font><strike/></font></dxf><dxf><numFmt formatCode=";;;"/></dxf></dxfs></styleSheet>';
/**
 * The rules travel in `columns`, the field that carries `<cols>` in the test above. Their range
 * A1:A9 covers the sheet's one filled cell.
 */
const excelRules = (...rules: string[]) =>
  xlsx(
    [
      {
        name: 'A',
        columns: `<conditionalFormatting sqref="A1:A9">${rules.join('')}</conditionalFormatting>`,
        rows: row,
      },
    ],
    [],
    '',
    { 'xl/styles.xml': LOOKS },
  );
/**
 * Builds the expected text: `byRule('Farben', 'Symbole')` gives "Farben (bedingte Formatierung),
 * Symbole (bedingte Formatierung)". The order of the arguments must be that of the notice, which
 * need not be that of the rules in the file.
 */
const byRule = (...looks: string[]) => looks.map((look) => `${look} (bedingte Formatierung)`).join(', ');
/**
 * OpenDocument writes an underscore in a style's name as `_5f_`, so the rule's "Weg_1" means the
 * style "Weg_5f_1" defined here. Without undoing this, the strikethrough would go unnoticed. "Rot"
 * has no definition and is expected as a colour.
 */
const openRules = (rules: string) =>
  odf(
    '<office:automatic-styles><style:style style:name="Weg_5f_1"><style:text-properties style:text-line-through-style="solid"/></style:style></office:automatic-styles>' +
      '<office:spreadsheet><table:table><table:table-row><table:table-cell><text:p>1</text:p></table:table-cell></table:table-row>' +
      `<c:conditional-format xmlns:c="urn:org:documentfoundation:names:experimental:calc:xmlns:calcext:1.0">${rules}</c:conditional-format></table:table></office:spreadsheet>`,
  );

/** A plan of leave: five people, each away on other days. */
const PLAN = [0, 1, 2, 3, 4];
/**
 * `from` tells on which day a person's leave begins. Handing over `(person) => person` moves the
 * coloured cells from row to row, so that colour alone carries the plan. With `() => 1` each row
 * is coloured alike, which is mere decoration and must not be reported.
 */
const excelPlan = (from: (person: number) => number) =>
  PLAN.map((person) => {
    // Three days in a row: person 0 gets B, C and D, person 4 gets F, G and H.
    const days = ['B', 'C', 'D', 'E', 'F', 'G', 'H'].slice(from(person), from(person) + 3);
    // The cells have a green format but no value, so their colour is all they say.
    const cells = days.map((day) => `<c r="${day}${person + 1}" s="1"/>`);
    return `<row r="${person + 1}"><c r="A${person + 1}"><v>1</v></c>${cells.join('')}</row>`;
  }).join('');
const wordPlan = (from: (person: number) => number) => {
  // The fill "auto" means no colour of its own, so such a cell must not count as coloured.
  const cell = (color: string, text: string) =>
    `<w:tc><w:tcPr><w:shd w:val="clear" w:fill="${color}"/></w:tcPr>${p(text)}</w:tc>`;
  // One cell of five is coloured. In the first row of the shifting plan it is the one with "Name"
  // in it, which leaves four coloured cells that are empty.
  const row = (person: number) =>
    PLAN.map((day) => cell(day === from(person) ? '92D050' : 'auto', day === 0 ? t('Name') : '')).join('');
  return docx({ body: `<w:tbl>${PLAN.map((person) => `<w:tr>${row(person)}</w:tr>`).join('')}</w:tbl>` });
};
/**
 * The repeated empty cells push the coloured one along: it is the third cell for person 0 and the
 * seventh for person 4. Its style "U" must be defined by the document that uses these rows.
 */
const openPlan = PLAN.map(
  (person) =>
    `<table:table-row><table:table-cell><text:p>1</text:p></table:table-cell><table:table-cell table:number-columns-repeated="${person + 1}"/><table:table-cell table:style-name="U"/></table:table-row>`,
).join('');

// The first case has a rule for each kind of look, and the expected order differs from the order
// of the rules. The stripes of `MOD(ROW(),2)=0` follow from the row number and tell nothing, so
// they aren't named. Sparklines are counted one by one, as charts in cells.
test.each([
  [
    'xlsx',
    excelRules(
      '<cfRule type="cellIs" dxfId="0" operator="lessThan"><formula>0</formula></cfRule>',
      '<cfRule type="iconSet"/><cfRule type="dataBar"/><cfRule type="containsErrors" dxfId="2"/>',
      '<cfRule type="expression" dxfId="1"><formula>LEFT($B1,6)="storni"</formula></cfRule>',
    ),
    byRule('Durchstreichungen', 'Farben', 'Symbole', 'Datenbalken', 'Zahlenformate'),
  ],
  // Every other row, and one that the PDF strikes out as well.
  [
    'xlsx',
    excelRules(
      '<cfRule type="expression" dxfId="0"><formula>MOD(ROW(),2)=0</formula></cfRule>',
      '<cfRule type="expression" dxfId="1"><formula>$B1="ja"</formula></cfRule>',
    ),
    undefined,
  ],
  [
    'xlsx',
    excelRules('<x:sparklines xmlns:x="x"><x:sparkline/><x:sparkline/></x:sparklines>'),
    '2 Diagramme (in Zellen)',
  ],
  [
    'ods',
    odf(
      '<office:spreadsheet><table:table><table:table-row><table:table-cell><text:p>1</text:p></table:table-cell></table:table-row><c:sparkline xmlns:c="c"/></table:table></office:spreadsheet>',
    ),
    '1 Diagramm (in Zellen)',
  ],
  [
    'ods',
    openRules(
      '<c:condition c:apply-style-name="Weg_1"/><c:condition c:apply-style-name="Rot"/><c:icon-set/><c:data-bar/>',
    ),
    byRule('Durchstreichungen', 'Farben', 'Symbole', 'Datenbalken'),
  ],
  [
    'xlsx',
    xlsx([{ name: 'A', rows: excelPlan((person) => person) }], [], '', { 'xl/styles.xml': LOOKS }),
    'Farben leerer Zellen (nicht umgewandelt)',
  ],
  ['xlsx', xlsx([{ name: 'A', rows: excelPlan(() => 1) }], [], '', { 'xl/styles.xml': LOOKS }), undefined],
  [
    'ods',
    odf(
      '<office:automatic-styles><style:style style:name="U"><style:table-cell-properties fo:background-color="#92d050"/></style:style></office:automatic-styles>' +
        `<office:spreadsheet><table:table>${openPlan}</table:table></office:spreadsheet>`,
    ),
    'Farben leerer Zellen (nicht umgewandelt)',
  ],
  ['docx', wordPlan((person) => person), 'Farben leerer Zellen (nicht umgewandelt)'],
  ['docx', wordPlan(() => 1), undefined],
  [
    'odt',
    odf(
      '<office:automatic-styles><style:style style:name="U"><style:table-cell-properties fo:background-color="#92d050"/></style:style></office:automatic-styles>' +
        `<office:text><table:table>${PLAN.map((person) => `<table:table-row>${'<table:table-cell/>'.repeat(person)}<table:table-cell table:style-name="U"/></table:table-row>`).join('')}</table:table></office:text>`,
    ),
    'Farben leerer Zellen (nicht umgewandelt)',
  ],
])('%s: what only colours, icons or bars say is named', namesWhatIsMissing);

// Of the three formulas, one has no `<v>` and one an empty `<v>`. The third is of the type `str`,
// where an empty result is a real one, so two are reported. The header for later pages goes
// unmentioned when the file claims a single page, unless long text or a page break shows
// otherwise. Of the web page's pictures, the one a pixel wide isn't counted.
test.each([
  ['xlsx', xlsx(sheets, [], '', { 'xl/worksheets/s1.xml': broken }), 'Tabelle „März“ (beschädigt)'],
  ['xlsx', scratched(xlsx(sheets), 'xl/worksheets/s0.xml'), 'Tabelle „Januar“ (beschädigt)'],
  ['xlsx', xlsx(sheets), undefined],
  [
    'xlsx',
    xlsx([
      {
        name: 'A',
        rows: `${row}<row><c><f>A1*2</f></c><c><f>A1*3</f><v></v></c><c t="str"><f>""</f><v></v></c></row>`,
      },
    ]),
    '2 Formeln (ohne gespeichertes Ergebnis)',
  ],
  ['pptx', pptx([{ shapes: '' }, { shapes: '<a>' }]), 'Folie 2 (beschädigt)'],
  [
    'docx',
    word,
    'Formatvorlagen (beschädigt), 2 Bilder (beschädigt), 1 Bild (EMF), ' +
      '1 Bild (nicht in der Datei enthalten), 1 Diagramm (beschädigt), 1 Kapitel (als eigene Datei eingefügt)',
  ],
  ['docx', letter(), 'Kopf- oder Fußzeile der Folgeseiten („Az. 12/34“)'],
  ['docx', letter({ 'docProps/app.xml': '<Properties><Pages>1</Pages></Properties>' }), undefined],
  // Made from a template of one page.
  [
    'docx',
    letter({ 'docProps/app.xml': '<Properties><Pages>1</Pages></Properties>' }, 'Bescheid '.repeat(900)),
    'Kopf- oder Fußzeile der Folgeseiten („Az. 12/34“)',
  ],
  [
    'docx',
    letter(
      { 'docProps/app.xml': '<Properties><Pages>1</Pages></Properties>' },
      'Text</w:t><w:br w:type="page"/><w:t>Anlage',
    ),
    'Kopf- oder Fußzeile der Folgeseiten („Az. 12/34“)',
  ],
  ['odt', report(), 'Kopf- oder Fußzeile der Folgeseiten („Anlage 1“)'],
  [
    'odt',
    odf('<office:text><text:p><draw:frame><draw:image xlink:href="a.svg"/></draw:frame></text:p></office:text>'),
    '1 Bild (SVG)',
  ],
  [
    'html',
    new TextEncoder().encode('<img src="a.png"><img src="https://a.de/b.png"><img src="c.gif" width="1">'),
    '2 Bilder (nicht in der Datei enthalten)',
  ],
  ['html', new TextEncoder().encode('<p>Antrag<form>Name <input></form>'), '1 Formular (nicht umgewandelt)'],
  [
    'html',
    new TextEncoder().encode('<p>Antrag <input value="Anna"><textarea></textarea>'),
    '1 Formularfeld (nicht umgewandelt)',
  ],
])('%s: a damaged part is named', namesWhatIsMissing);

test('a workbook whose only sheet is damaged isn’t called empty', async () => {
  // The slice leaves "Januar" alone, so no readable sheet remains. Without a callback for notices,
  // the error itself must name the damaged sheet.
  const bytes = xlsx(sheets.slice(0, 1), [], '', { 'xl/worksheets/s0.xml': broken });
  const reason = 'Die Tabelle lässt sich nicht lesen: Tabelle „Januar“ (beschädigt).';
  await expect(convertToPdf('xlsx', bytes, 'Akte.xlsx')).rejects.toThrow(reason);
});

/**
 * The row's number is taken from the first place, so all places must lie in one row: `cells('A1',
 * 'B1')` gives row 1 with two cells.
 */
const cells = (...places: string[]) =>
  `<row r="${/\d+/.exec(places[0])}">${places.map((place) => `<c r="${place}"><v>1</v></c>`).join('')}</row>`;
/**
 * `localSheetId` counts from zero, so the area belongs to the second sheet. That is why each
 * workbook below puts `sheets[0]` in front.
 */
const printed = (areas: string) =>
  `<definedNames><definedName name="_xlnm.Print_Area" localSheetId="1">${areas}</definedName></definedNames>`;
/**
 * B3 lies apart from the other two cells, so an area can hold row 1 and still miss something.
 */
const offer = { name: 'Angebot 1', rows: cells('A1', 'B1') + cells('B3') };
/**
 * Two empty rows come first, so the only text stands in A3.
 */
const odsOffer = (ranges: string) =>
  odf(
    `<office:spreadsheet><table:table table:name="Angebot 1" table:print-ranges="${ranges}"><table:table-row table:number-rows-repeated="2"><table:table-cell/></table:table-row><table:table-row><table:table-cell><text:p>Text</text:p></table:table-cell></table:table-row></table:table></office:spreadsheet>`,
  );

// Printing A1:B2 misses B3, so the PDF shows more. A1 together with the whole column B covers A1,
// B1 and B3, so there is nothing to tell. An area that has become `#REF!` names no cells and
// counts as none. In the OpenDocument files A1:D2 misses the text in A3, while the second list of
// ranges includes it.
test.each([
  ['xlsx', xlsx([sheets[0], offer], [], printed("'Angebot 1'!$A$1:$B$2")), true],
  ['xlsx', xlsx([sheets[0], offer], [], printed("'Angebot 1'!$A$1,'Angebot 1'!$B:$B")), false],
  ['xlsx', xlsx([sheets[0], offer], [], printed("'Angebot 1'!#REF!")), false],
  ['ods', odsOffer("'Angebot 1'.A1:'Angebot 1'.D2"), true],
  ['ods', odsOffer("'Angebot 1'.A1:'Angebot 1'.A2 'Angebot 1'.A3:'Angebot 1'.A3"), false],
])('%s: who shows more than the sheet’s writer prints is told', async (kind, bytes, isMore) => {
  const told: string[] = [];
  await convertToPdf(kind, bytes, `Akte.${kind}`, (sentence) => told.push(sentence));
  expect(told).toEqual(
    isMore
      ? [`Das PDF aus Akte.${kind} zeigt auch, was außerhalb der Druckbereiche steht. Das betrifft „Angebot 1“.`]
      : [],
  );
});

test('what is missing and what is shown beyond the print area is told together, as callers keep one text', async () => {
  // A1 lacks a stored result, which is one gap, and B1 lies outside the print area A1, which is
  // the other message.
  const formula = { name: 'Angebot 1', rows: '<row r="1"><c r="A1"><f>B1*2</f></c><c r="B1"><v>1</v></c></row>' };
  const told: string[] = [];
  await convertToPdf('xlsx', xlsx([sheets[0], formula], [], printed("'Angebot 1'!$A$1")), 'Akte.xlsx', (sentence) =>
    told.push(sentence),
  );
  // The list has exactly one entry, so two separate sentences would fail even if both were right.
  expect(told).toEqual([expect.stringMatching(/1 Formel .* Das betrifft „Angebot 1“\.$/)]);
});
