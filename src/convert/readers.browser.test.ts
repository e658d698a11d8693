/*
 * Builds small office packages, web pages and Markdown texts in memory, runs them through the
 * readers and compares the result with what a person would see in the document. A typical test
 * glues a body together from string helpers, lets a fixture builder wrap it, passes the bytes to a
 * reader and flattens the blocks with outline(), so that a whole document compares as a short list
 * of strings. Slides and pictures are matched as objects instead, and sheets by the texts of their
 * cells or after a further step through sheetsToFlow(). The helpers on module level are constants
 * without changing state, so the tests need no order among themselves. Several tests define a
 * local helper of the same name that hides the shared one.
 */
import { strToU8, unzipSync, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import {
  docx,
  odf,
  PIXEL,
  wordParagraph as p,
  pptx,
  RELATED,
  relationships,
  wordText as t,
  WORD,
  xlsx,
  zip,
} from './fixture.ts';
import type { FlowBlock, FlowRun, FlowTable } from './flow-document.ts';
import { joinRunText } from './flow-runs.ts';
import { Gaps } from './gaps.ts';
import { decodeHtml, readHtml } from './html-reader.ts';
import { readMarkdown } from './markdown/markdown-reader.ts';
import { readOds } from './sheets/read-ods.ts';
import { readXlsx } from './sheets/read-xlsx.ts';
import { sheetsToFlow } from './sheets/sheets-to-flow.ts';
import { readOdp } from './slides/read-odp.ts';
import { readPptx } from './slides/read-pptx.ts';
import { readDocx } from './texts/docx-reader.ts';
import { readOdt } from './texts/odt-reader.ts';

/** "h2 Titel", "p Text", "ol 3 a|b" and so on. */
function outline(blocks: readonly FlowBlock[]): string[] {
  const text = (runs: readonly FlowRun[]) => joinRunText(runs);
  return blocks.map((block) => {
    switch (block.kind) {
      case 'heading':
        return `h${block.level} ${text(block.runs)}`;
      case 'paragraph':
        return `p ${text(block.runs)}`;
      case 'list': {
        // A label is written directly before its text: the label "2.1" and the text "tief" give
        // "2.1tief". Items without a label, or lists without labels, show the bare text. A nested
        // list follows in brackets as its own outline, such as "b(ol 1 2.1tief)".
        const items = block.items.map((runs, at) => {
          const nested = block.nested?.[at];
          return `${block.labels?.[at] ?? ''}${text(runs)}${nested ? `(${outline([nested])})` : ''}`;
        });
        // A list without a start shows as 1, bullets included, so that "ul 1" says nothing about a
        // number. Expectations such as "ol 3 c" check that the count went on.
        return `${block.ordered ? 'ol' : 'ul'} ${block.start ?? 1} ${items.join('|')}`;
      }
      case 'table':
        // Spans, header cells and joined cells don't show here; tests that care about them match
        // the table itself. A cell covered from above shows as an empty text, as in "Gruppe|a /
        // |b".
        return `table ${block.rows.map((row) => row.map(({ runs }) => text(runs)).join('|')).join(' / ')}`;
      default:
        // Blocks such as "rule", "pagebreak" and "image" print as their bare kind, so an
        // expectation with "image" says nothing about which picture it is.
        return block.kind;
    }
  });
}

/**
 * Four lists for Word, whose abstract ids run from 0 to 3 while the ids that paragraphs use are
 * one higher. So 1 is "1.", 2 a bullet, 3 "§ 1" and 4 "a)". Tests refer to them by these numbers,
 * so a new list belongs at the end.
 */
const NUMBERING = ['decimal:%1.', 'bullet:•', 'decimal:§ %1', 'lowerLetter:%1)']
  .map((level, id) => {
    // The part before the colon is the number format, the part behind it the label. A label with a
    // colon of its own would lose its rest here.
    const [format, label] = level.split(':');
    // The second level is the same in the four lists and takes in the number of the first one:
    // below the second item of list 1, the first inner item is "2.1".
    const inner = '<w:lvl w:ilvl="1"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1.%2"/></w:lvl>';
    return (
      `<w:abstractNum w:abstractNumId="${id}"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="${format}"/>` +
      `<w:lvlText w:val="${label}"/></w:lvl>${inner}</w:abstractNum>`
    );
  })
  .concat([0, 1, 2, 3].map((id) => `<w:num w:numId="${id + 1}"><w:abstractNumId w:val="${id}"/></w:num>`))
  .join('');
/**
 * `id` is the number of the list, counted from 1 as in NUMBERING, and `depth` the level, counted
 * from 0. The numbering goes into the properties of the paragraph, which are the second argument
 * of p().
 */
const numbered = (text: string, id: number, depth = 0) =>
  p(t(text), `<w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${id}"/></w:numPr>`);

test('Word: the second paragraph of an item, whose bullet is a blank, has no bullet', () => {
  // The same id serves for the description of the list and for the list itself, so that use() can
  // tie the two together with one number.
  const level = (id: number, format: string, text: string) =>
    `<w:abstractNum w:abstractNumId="${id}"><w:lvl w:ilvl="0"><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl></w:abstractNum>`;
  const use = (id: number) => `<w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`;
  const numbering = level(1, 'decimal', '%1.') + level(2, 'bullet', ' ') + use(1) + use(2);
  // The middle paragraph belongs to list 2, whose bullet is a single blank, and comes out as a
  // plain paragraph. It splits list 1 into two blocks, yet the count of that list goes on: "Wahl"
  // is number 2.
  const body = numbered('Antrag', 1) + numbered('Er liegt bei.', 2) + numbered('Wahl', 1);
  expect(outline(readDocx(docx({ body, numbering })).blocks)).toEqual(['ol 1 Antrag', 'p Er liegt bei.', 'ol 2 Wahl']);
});

test('Word: headings win over their numbering, lists go on after text, levels nest', () => {
  // U1 gets its number from list 3, so its heading reads "§ 1 Miete". U2 names itself as the style
  // it is based on, and a reader that follows such a chain without a stop would never return. Its
  // outline level counts from 0, so that 1 means a heading of level 2.
  const styles =
    '<w:style w:styleId="U1"><w:name w:val="heading 1"/><w:pPr><w:numPr><w:numId w:val="3"/></w:numPr></w:pPr></w:style>' +
    '<w:style w:styleId="U2"><w:basedOn w:val="U2"/><w:pPr><w:outlineLvl w:val="1"/></w:pPr></w:style>';
  const body = [
    p(t('Miete'), '<w:pStyle w:val="U1"/>'),
    p(t('Dauer'), '<w:pStyle w:val="U2"/>'),
    numbered('a', 1),
    numbered('b', 1),
    numbered('tief', 1, 1),
    p(t('Text')),
    numbered('c', 1),
    numbered('Punkt', 2),
    numbered('Buchstabe', 4),
  ];
  // List 1 is interrupted by "Text" and goes on with 3. Its plain "1." labels are left out, as the
  // number of the item says the same, whereas "2.1" and "a)" can't be told from the count alone
  // and stay as labels.
  expect(outline(readDocx(docx({ body: body.join(''), styles, numbering: NUMBERING })).blocks)).toEqual([
    'h1 § 1 Miete',
    'h2 Dauer',
    'ol 1 a|b(ol 1 2.1tief)',
    'p Text',
    'ol 3 c',
    'ul 1 Punkt',
    'ol 1 a)Buchstabe',
  ]);
});

test('Word: clauses below "Artikel I" are numbered 1.1', () => {
  const level = (depth: number, format: string, label: string) =>
    `<w:lvl w:ilvl="${depth}"><w:numFmt w:val="${format}"/><w:isLgl/><w:lvlText w:val="${label}"/></w:lvl>`;
  // The replacement takes the mark away from the first level only, since it is applied before the
  // second level is added. The level that keeps it writes the numbers of the levels above in plain
  // digits: "Artikel I" above, but "1.1" and not "I.1" below.
  const levels = level(0, 'upperRoman', 'Artikel %1').replace('<w:isLgl/>', '') + level(1, 'decimal', '%1.%2');
  const numbering =
    `<w:abstractNum w:abstractNumId="0">${levels}</w:abstractNum>` +
    '<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>';
  const { blocks } = readDocx(docx({ body: numbered('a', 1) + numbered('b', 1, 1), numbering }));
  expect(outline(blocks)).toEqual(['ol 1 Artikel Ia(ol 1 1.1b)']);
});

test('Word: inserted, moved and controlled text shows, deleted and hidden text doesn’t', () => {
  const field = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
  // Every x stands in something that was deleted or moved away, once even in a text box inside a
  // deleted run, so an x in the result means that one of these ways is open. The second run
  // switches its bold off with "false", and a reader that only looks whether the element is there
  // would make it bold.
  const body = p(
    [
      t('a', '<w:b/>'),
      `<w:ins>${t('b', '<w:b w:val="false"/>')}</w:ins>`,
      `<w:del><w:r><w:delText>x</w:delText></w:r></w:del><w:moveFrom>${t('x')}</w:moveFrom>`,
      `<w:moveTo>${t('c')}</w:moveTo><w:sdt><w:sdtContent>${t('d')}</w:sdtContent></w:sdt>`,
      `<w:del><w:r><w:pict><w:txbxContent>${p(t('x'))}</w:txbxContent></w:pict></w:r></w:del>`,
      t('geheim', '<w:vanish/>'),
      `<w:hyperlink r:id="web">${t('e')}</w:hyperlink><w:hyperlink r:id="bad">${t('f')}</w:hyperlink>`,
      `${field('begin')}<w:r><w:instrText>HYPERLINK "mailto:a@b.de"</w:instrText></w:r>${field('separate')}${t('g')}${field('end')}`,
    ].join(''),
  );
  // One target is a web address with brackets, which has to survive as it is, the other one a
  // script. The text of the second link stays, but it becomes an ordinary run without a link. The
  // link of "g" comes from the code of a field and not from a relationship.
  const { blocks } = readDocx(docx({ body, targets: { web: 'https://a.de/(1)', bad: 'javascript:alert(1)' } }));
  // "b", "c" and "d" come from an insertion, a move and a content control, and still form one run,
  // because they look alike. The exact comparison would also show a stray property, such as a
  // false "bold".
  expect(blocks).toEqual([
    {
      kind: 'paragraph',
      runs: [
        { text: 'a', bold: true },
        { text: 'bcd' },
        { text: 'e', link: 'https://a.de/(1)' },
        { text: 'f' },
        { text: 'g', link: 'mailto:a@b.de' },
      ],
    },
  ]);
});

test('Word: only the result of a field shows, also when its code holds another field', () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
  // A field is its code, a separator and its result, between two end marks. As `code` may hold a
  // whole field again, the marks nest, and the reader has to count how deep it is.
  const field = (code: string, result: string) => mark('begin') + code + mark('separate') + t(result) + mark('end');
  // This field has a result of its own, "Frau", but stands in the code of the outer one. If the
  // inner separator alone switched the text on, the outcome would be "FrauSehr geehrte".
  const inner = field('<w:r><w:instrText>MERGEFIELD Anrede</w:instrText></w:r>', 'Frau');
  const { blocks } = readDocx(
    docx({ body: p(field(`<w:r><w:instrText>IF</w:instrText></w:r>${inner}`, 'Sehr geehrte')) }),
  );
  expect(outline(blocks)).toEqual(['p Sehr geehrte']);
  // A SET field stores a value for others and shows nothing, although its result is written in the
  // file. The REF field behind it shows the same word, so that "Groß" must come out once and not
  // twice.
  const kept = field('<w:r><w:instrText xml:space="preserve"> SET Name "Groß" </w:instrText></w:r>', 'Groß');
  const shown = field('<w:r><w:instrText>REF Name</w:instrText></w:r>', 'Groß');
  expect(outline(readDocx(docx({ body: p(kept + shown) })).blocks)).toEqual(['p Groß']);
});

test('signs of symbol fonts stay: 5 µg must not become 5 g', () => {
  const sign = (font: string, code: string) => `<w:r><w:sym w:font="${font}" w:char="${code}"/></w:r>`;
  // The codes lie in the private area of Unicode, and symbolSign() takes their last byte. F06D in
  // Symbol is place 0x6d, which is 77 behind the start 0x20 and gives "µ"; F0A3 is 3 behind 0xa0
  // and gives "≤"; F0FC in Wingdings is 1 behind 0xfb and gives "✓". The last sign is no symbol
  // element but a letter of ordinary text, 0xb3, which is 19 behind 0xa0: "≥".
  const body = p(
    `${t('5 ')}${sign('Symbol', 'F06D')}${t('g ')}${sign('Symbol', 'F0A3')}${sign('Wingdings', 'F0FC')}` +
      t('\uf0b3', '<w:rFonts w:ascii="Symbol"/>'),
  );
  expect(outline(readDocx(docx({ body })).blocks)).toEqual(['p 5 µg ≤✓≥']);
  // Here the private letter stands amid ordinary ones, which stay as they are, and its font is
  // named by the element for symbols.
  const run = '<a:r><a:rPr><a:sym typeface="Symbol"/></a:rPr><a:t>a \uf0de b</a:t></a:r>';
  // frame() is defined further down in the module. That works because the tests run after the
  // whole module has been evaluated; a call at module level up here would fail.
  const shapes = `<p:sp><p:spPr>${frame(0, 9)}</p:spPr><p:txBody><a:p>${run}</a:p></p:txBody></p:sp>`;
  expect(readPptx(pptx([{ shapes }])).slides[0].items).toMatchObject([{ paragraphs: [{ runs: [{ text: 'a ⇒ b' }] }] }]);
});

test('letters are signs also where a style names their font', () => {
  const styles =
    '<w:style w:styleId="H"><w:name w:val="Haken"/><w:rPr><w:rFonts w:ascii="Wingdings"/></w:rPr></w:style>';
  // The same style is used once for a run and once for a whole paragraph. "ü" has the code 0xfc
  // and becomes "✓", "û" has 0xfb and becomes "✗", just as if they were written in the private
  // area. The run " bezahlt" has no such style and keeps its letters.
  const body = p(t('ü', '<w:rStyle w:val="H"/>') + t(' bezahlt')) + p(t('û'), '<w:pStyle w:val="H"/>');
  expect(outline(readDocx(docx({ body, styles })).blocks)).toEqual(['p ✓ bezahlt', 'p ✗']);
});

test('Word: a contract that a program filled in shows its data, not the text that stood there before', () => {
  // A content control bound to a place in a data part, with `text` as the old words inside it. The
  // id is written here in small letters and in the data part in capitals, so the two have to be
  // compared without regard to case. The prefix v is declared in the mapping alone; the data use a
  // default namespace.
  const bound = (path: string, kind: string, text: string) =>
    `<w:sdt><w:sdtPr><w:dataBinding w:prefixMappings="xmlns:v='urn:v'" w:xpath="/v:vertrag[1]/v:${path}[1]" ` +
    `w:storeItemID="{ab}"/>${kind}</w:sdtPr><w:sdtContent>${t(text)}</w:sdtContent></w:sdt>`;
  // The pattern writes the month as a word, so the language matters. "x-none" names no language,
  // and the date still comes out in German.
  const date = (language: string) =>
    `<w:date><w:dateFormat w:val="d. MMMM yyyy"/><w:lid w:val="${language}"/></w:date>`;
  // The data hold the value "m", while the reader of the contract sees the text that belongs to it
  // in the list, "monatlich".
  const choice = '<w:dropDownList><w:listItem w:displayText="monatlich" w:value="m"/></w:dropDownList>';
  const body = [
    p(t('Mieter ') + bound('name', '<w:text/>', '[Name]')),
    p(t('ab ') + bound('beginn', date('de-DE'), '[Datum]')),
    p(t('bis ') + bound('ende', date('x-none'), '[Datum]')),
    p(t('zahlt ') + bound('zahlung', choice, '[Wahl]')),
    p(t('Bürge ') + bound('buerge', '<w:text/>', 'keiner')),
  ];
  // The last element is empty. Then the text in the control stays, which is why the guarantor line
  // still reads "keiner" and doesn't end after "Bürge".
  const data =
    '<vertrag xmlns="urn:v"><name>Petra Holm</name><beginn>2025-03-01</beginn><ende>2026-02-28</ende><zahlung>m</zahlung><buerge/></vertrag>';
  const props = 'http://schemas.openxmlformats.org/officeDocument/2006/customXml';
  // The way to the data takes two steps: the document refers to the item, and the item refers to
  // its properties, where the id stands that the controls name. The types are shortened to "x/…",
  // so that the reader can't depend on the full names.
  const refer = (type: string, target: string) =>
    `<Relationships><Relationship Id="d" Type="x/${type}" Target="${target}"/></Relationships>`;
  const bytes = docx({
    body: body.join(''),
    others: {
      'word/_rels/document.xml.rels': refer('customXml', '../customXml/item1.xml'),
      'customXml/item1.xml': data,
      'customXml/_rels/item1.xml.rels': refer('customXmlProps', 'itemProps1.xml'),
      'customXml/itemProps1.xml': `<d:datastoreItem xmlns:d="${props}" d:itemID="{AB}"/>`,
    },
  });
  expect(outline(readDocx(bytes).blocks)).toEqual([
    'p Mieter Petra Holm',
    'p ab 1. März 2025',
    'p bis 28. Februar 2026',
    'p zahlt monatlich',
    'p Bürge keiner',
  ]);
});

test('Word: text whose end of paragraph was deleted goes on with the next, and counts as one item', () => {
  // A deletion mark inside the run properties of a paragraph speaks of the paragraph's end, not of
  // its text. The text stays and runs on into the next paragraph.
  const deleted = '<w:rPr><w:del w:id="1"/></w:rPr>';
  const second = '<w:numPr><w:numId w:val="1"/></w:numPr>';
  const gone = p('<w:del><w:r><w:delText>weg</w:delText></w:r></w:del>', `${second}${deleted}`);
  // "eins ", the emptied paragraph and "und zwei" become a single item, although a bookmark stands
  // between them, and "drei" is the second item instead of the fourth. "Ende" is followed by a
  // table, which can't take up its text, so it stays a paragraph. In the cell, "a" and "b" join to
  // "ab".
  const body = [
    p(t('eins '), `${second}${deleted}`),
    '<w:bookmarkEnd w:id="2"/>',
    gone,
    p(t('und zwei'), second),
    p(t('drei'), second),
    p(t('Ende'), deleted),
    `<w:tbl><w:tr><w:tc>${p(t('a'), deleted)}${p(t('b'))}</w:tc></w:tr></w:tbl>`,
  ];
  expect(outline(readDocx(docx({ body: body.join(''), numbering: NUMBERING })).blocks)).toEqual([
    'ol 1 eins und zwei|drei',
    'p Ende',
    'table ab',
  ]);
});

test('HTML: rows and cells that are hidden stay so, in tables and around them', () => {
  // Three ways of hiding in one table: a class for the cell "Gehalt", an inline style for the row
  // below, and the attribute on a whole table body. End tags are left out on purpose of the
  // markup's own rules, so the parser has to close cells and rows. Only "Name" is left.
  const rows =
    '<tr><td>Name<td class="off">Gehalt<tr style="display:none"><td>Eva<td>4.200 €<tbody hidden><tr><td>Jörg</tbody>';
  // A table that just arranges the page comes out as the paragraphs in it. Its hidden cell has to
  // be dropped there too, on a way different from that of a table with a border.
  const layout = '<table><tr><td class="off">mobil</td></tr><tr><td><p>überall</p></td></tr></table>';
  const style = '<style>.off { display: none }</style>';
  expect(outline(readHtml(`${style}<table border="1">${rows}</table>${layout}`).blocks)).toEqual([
    'table Name',
    'p überall',
  ]);
  // The font is named once by a style and once by the old font element. "ü" is 0xfc and gives "✓";
  // "J" is 0x4a, the first sign of its stretch in the table, and gives "☺". The "ü" of "für"
  // stands outside both and stays.
  const signs = `<p><span style='font-family:Wingdings'>ü</span> für <font face="Wingdings">J</font></p>`;
  expect(outline(readHtml(signs).blocks)).toEqual(['p ✓ für ☺']);
});

test('letters typed in a font of signs are the signs that people see: "ü" is a tick in lists', async () => {
  // "þ" is 0xfe, three places behind 0xfb, and gives "☒"; "o" is 0x6f, one place behind 0x6e, and
  // gives "☐". The run behind it has no such font, so the "ü" of "über" has to stay a letter.
  const body = p(t('þo ', '<w:rFonts w:ascii="Wingdings"/>') + t('über'));
  expect(outline(readDocx(docx({ body })).blocks)).toEqual(['p ☒☐ über']);

  const sheet = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"';
  const styles =
    `<styleSheet ${sheet}><fonts><font><name val="Calibri"/></font><font><name val="Wingdings"/></font></fonts>` +
    '<cellXfs><xf fontId="0"/><xf fontId="1"/></cellXfs></styleSheet>';
  // `style` is the place of the look in the list of cell formats: 0 is in Calibri, 1 in Wingdings.
  // `content` may be a plain text or several pieces with looks of their own.
  const text = (style: number, content: string) => `<c t="inlineStr" s="${style}"><is>${content}</is></c>`;
  // The cell itself is in Wingdings, but its pieces name their own fonts, and these win: "û" turns
  // into "✗", while the "ü" of "für" in Arial stays.
  const pieces = '<r><rPr><rFont val="Wingdings"/></rPr><t>û</t></r><r><rPr><rFont val="Arial"/></rPr><t> für</t></r>';
  const rows = `<row>${text(0, '<t>ü</t>')}${text(1, '<t>ü</t>')}<c t="str" s="1"><v>J</v></c>${text(1, pieces)}</row>`;
  const [excel] = await readXlsx(xlsx([{ name: 'A', rows }], [], '', { 'xl/styles.xml': styles }));
  expect(excel.rows[0].map((cell) => cell.text)).toEqual(['ü', '✓', '☺', '✗ für']);

  const look = '<style:style style:name="S"><style:text-properties style:font-name="Wingdings"/></style:style>';
  // Both cells have the font of signs. It counts for the bare text of the first one, whereas the
  // text of the second stands in a span with another style, and its "ü" stays a letter.
  const cells = ['ü', '<text:span text:style-name="O">ü</text:span>'].map(
    (one) => `<table:table-cell table:style-name="S"><text:p>${one}</text:p></table:table-cell>`,
  );
  const table = `${look}<table:table><table:table-row>${cells.join('')}</table:table-row></table:table>`;
  expect((await readOds(odf(table)))[0].rows[0].map((cell) => cell.text)).toEqual(['✓', 'ü']);

  // The font for signs that PowerPoint names beside the letters' own one is none of theirs.
  const runs = ['sym', 'latin'].map(
    (kind) => `<a:r><a:rPr><a:${kind} typeface="Wingdings"/></a:rPr><a:t>ü</a:t></a:r>`,
  );
  const shapes = `<p:sp><p:spPr>${frame(0, 9)}</p:spPr><p:txBody><a:p>${runs.join('')}</a:p></p:txBody></p:sp>`;
  // The letter "ü" itself changes only in the run whose Latin font is Wingdings. The private
  // letters of an earlier test are another matter: there the font for symbols does count.
  expect(readPptx(pptx([{ shapes }])).slides[0].items).toMatchObject([{ paragraphs: [{ runs: [{ text: 'ü✓' }] }] }]);
});

test('what was struck out stays struck out, so that an old price doesn’t count again', async () => {
  const struck = [{ text: 'alt', strike: true }, { text: ' neu' }];
  // The double line is switched off explicitly. That must not undo the single line, which is a
  // property of its own, and for " neu" both are off.
  const off = '<w:dstrike w:val="0"/>';
  const word = docx({ body: p(t('alt', `<w:strike/>${off}`) + t(' neu', `<w:strike w:val="0"/>${off}`)) });
  expect(readDocx(word).blocks).toMatchObject([{ runs: struck }]);
  const style =
    '<office:automatic-styles><style:style style:name="S" style:family="text">' +
    '<style:text-properties style:text-line-through-style="solid"/></style:style></office:automatic-styles>';
  const text = '<office:text><text:p><text:span text:style-name="S">alt</text:span> neu</text:p></office:text>';
  expect(readOdt(odf(`${style}${text}`)).blocks).toMatchObject([{ runs: struck }]);
  expect(readHtml('<p><del>alt</del> neu</p>').blocks).toMatchObject([{ runs: struck }]);
  // The line comes from a class in the style sheet, and the element also makes the text bold, so
  // both properties have to meet in one run. The markup ends without closing the table.
  const styled = '<style>.old { text-decoration: line-through }</style><table><tr><td><b class="old">alt</b> neu';
  expect(readHtml(styled).blocks).toMatchObject([{ rows: [[{ runs: [{ ...struck[0], bold: true }, struck[1]] }]] }]);
  // The line is set on the list and has to reach the text of its item. The paragraph's underline
  // is set through the same property but is no strike, so "neu" stays plain.
  const inline = '<ul style="text-decoration:line-through"><li>alt</ul><p style="text-decoration:underline">neu';
  expect(readHtml(inline).blocks).toMatchObject([{ items: [[struck[0]]] }, { runs: [{ text: 'neu' }] }]);
  // The row is left open here and closed where the table is put together below, so this string
  // can't be used alone.
  const row = '<table:table-row><table:table-cell table:style-name="S"><text:p>alt</text:p></table:table-cell>';
  const cell = '<row><c s="1" t="inlineStr"><is><t>alt</t></is></c></row>';
  const looks =
    '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">' +
    '<fonts><font/><font><strike/></font></fonts><cellXfs><xf/><xf fontId="1"/></cellXfs></styleSheet>';
  for (const sheets of [
    await readOds(odf(`${style}<table:table>${row}</table:table-row></table:table>`)),
    await readXlsx(xlsx([{ name: 'A', rows: cell }], [], '', { 'xl/styles.xml': looks })),
  ]) {
    // A look of the whole cell has to arrive at the run inside it, as the flow knows strikes for
    // runs. The table is taken from the end because other blocks can stand before it.
    expect(sheetsToFlow(sheets, '').blocks.at(-1)).toMatchObject({ rows: [[{ runs: [struck[0]] }]] });
  }
});

test('Word: the letterhead of the first page shows, headers of later pages and sections don’t', () => {
  // The headers use a style that is a heading. In a letterhead it must not count as one, or
  // "Firma" would come out as "h1" above the text.
  const header = (text: string, more = '') => `<w:hdr ${WORD}>${p(t(text) + more, '<w:pStyle w:val="H"/>')}</w:hdr>`;
  // The header also holds the chapter and the page number, which hold true for one page only.
  // These fields are left out together with the words that join them, " – Seite " and " von ", so
  // that just "Firma" remains.
  const chapter = `<w:fldSimple w:instr="STYLEREF 1">${t('Kapitel 7')}</w:fldSimple>`;
  const references = ['default', 'first', 'even'].map((type) => `<w:headerReference w:type="${type}" r:id="${type}"/>`);
  // `section` goes into the properties of the first section, which names a default and a first
  // header. The second section names the third header, which shows in neither call. The page break
  // asked for before the very first paragraph brings no empty page in front.
  const read = (section: string) =>
    readDocx(
      docx({
        body:
          p(t('Text'), `<w:pageBreakBefore/><w:sectPr>${references.slice(0, 2).join('')}${section}</w:sectPr>`) +
          `${p(t('Anhang'))}<w:sectPr><w:headerReference w:type="default" r:id="even"/><w:titlePg/></w:sectPr>`,
        styles: '<w:style w:styleId="H"><w:name w:val="heading 1"/></w:style>',
        targets: { default: 'h1.xml', first: 'h2.xml', even: 'h3.xml' },
        others: {
          'word/h1.xml': header(
            'Firma',
            `${chapter}${t(' – Seite ')}<w:fldSimple w:instr="PAGE">${t('1')}</w:fldSimple>${t(' von ')}`,
          ),
          'word/h2.xml': header('Brief'),
          'word/h3.xml': header('Alt'),
        },
      }),
    );
  // Without the title page setting the default header counts, with it the first one. The title
  // page setting of the second section must not be taken for that of the first.
  expect(outline(read('').blocks)).toEqual(['p Firma', 'p Text', 'pagebreak', 'p Anhang']);
  expect(outline(read('<w:titlePg/>').blocks)).toEqual(['p Brief', 'p Text', 'pagebreak', 'p Anhang']);
});

test('Word: a section says itself whether it begins on a new page', () => {
  const continuous = '<w:sectPr><w:type w:val="continuous"/></w:sectPr>';
  // The properties of a section stand at its end, while their type says how it begins. So
  // "continuous" at the end of "Spalten" removes the break before "Spalten", and the last section,
  // which gives no type, begins on a new page with "Anhang".
  const body = `${p(t('Titel'), '<w:sectPr/>')}${p(t('Spalten'), continuous)}${p(t('Anhang'))}<w:sectPr/>`;
  expect(outline(readDocx(docx({ body })).blocks)).toEqual(['p Titel', 'p Spalten', 'pagebreak', 'p Anhang']);
});

test('Word: numbers with leading zeros, which it writes for newer and older programs, keep them', () => {
  const mc = 'xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"';
  // The same number is described twice: a pattern with leading zeros for programs that know it,
  // and plain digits for others. With the start at 7, the first gives "007", the second would give
  // "7".
  const formats =
    `<mc:AlternateContent ${mc}><mc:Choice Requires="w14"><w:numFmt w:val="custom" w:format="001, 002, 003, ..."/>` +
    '</mc:Choice><mc:Fallback><w:numFmt w:val="decimal"/></mc:Fallback></mc:AlternateContent>';
  const numbering =
    `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="7"/>${formats}<w:lvlText w:val="%1"/></w:lvl>` +
    '</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>';
  expect(outline(readDocx(docx({ body: numbered('Akte', 1), numbering })).blocks)).toEqual(['ol 7 007Akte']);
});

test('Word: cells keep their lines, spans and inner tables; the strict form reads alike', () => {
  const cell = (content: string, properties = '') => `<w:tc><w:tcPr>${properties}</w:tcPr>${content}</w:tc>`;
  const inner = `<w:tbl><w:tr>${cell(p(t('i')))}${cell(p(t('j')))}</w:tr></w:tbl>`;
  // The first row is one header cell over two columns. In the second row, one cell begins with an
  // empty paragraph, whose line has to stay as a line separator before "b". The other one claims
  // to continue a merged cell, though no cell above begins one with "restart".
  const rows = [
    `<w:tr><w:trPr><w:tblHeader/></w:trPr>${cell(p(t('Kopf')), '<w:gridSpan w:val="2"/>')}</w:tr>`,
    `<w:tr>${cell(p('') + p(t('b')))}${cell(p(t('c')) + inner, '<w:vMerge/>')}</w:tr>`,
  ];
  const bytes = docx({ body: `<w:tbl>${rows.join('')}</w:tbl>` });
  const [table] = readDocx(bytes).blocks;
  // That cell is marked as joined and still keeps its text, which the outline below shows: "c",
  // then the inner table as a line of its own with a blank between its cells.
  expect(table).toMatchObject({
    rows: [
      [{ runs: [{ text: 'Kopf' }], header: true, span: 2 }],
      [{ runs: [{ text: '\u2028' }, { text: 'b' }] }, { joined: true }],
    ],
  });
  expect(outline([table])).toEqual(['table Kopf / \u2028b|c\u2028i j']);
  // The strict form of the format has other namespaces. A reader that compares the usual ones
  // would find no body here.
  const strict = 'http://purl.oclc.org/ooxml/wordprocessingml/main';
  const body = `<w:document xmlns:w="${strict}"><w:body>${p(t('streng'))}</w:body></w:document>`;
  expect(outline(readDocx(zip({ 'word/document.xml': body })).blocks)).toEqual(['p streng']);
});

test('Word: text below merged cells stays hidden', () => {
  const cell = (text: string, merge: string) => `<w:tc><w:tcPr>${merge}</w:tcPr>${p(t(text))}</w:tc>`;
  // Here the upper cell does begin the merge with "restart", so the text "Rest" in the covered
  // cell isn't seen in Word either. It stays away, but its column remains, as the empty place
  // before "b" shows.
  const first = `<w:tr>${cell('Gruppe', '<w:vMerge w:val="restart"/>')}${cell('a', '')}</w:tr>`;
  const second = `<w:tr>${cell('Rest', '<w:vMerge/>')}${cell('b', '')}</w:tr>`;
  expect(outline(readDocx(docx({ body: `<w:tbl>${first}${second}</w:tbl>` })).blocks)).toEqual(['table Gruppe|a / |b']);
});

test('Word: items stay when their list skips a level or mixes numbers and bullets', () => {
  // No start is given, so the levels begin with 1. `more` takes further settings of the level,
  // such as when it begins anew.
  const level = (depth: number, format: string, label: string, more = '') =>
    `<w:lvl w:ilvl="${depth}"><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${label}"/></w:lvl>`;
  // The first list is opened in this string and closed in the next one, where its third level
  // follows. That level begins anew only after an item of the first level, and not, as usual,
  // after one of the second.
  const numbering = [
    `<w:abstractNum w:abstractNumId="0">${level(0, 'decimal', '%1.')}${level(1, 'decimal', '%1.%2')}`,
    `${level(2, 'decimal', 'Abb. %3', '<w:lvlRestart w:val="1"/>')}</w:abstractNum>`,
    `<w:abstractNum w:abstractNumId="1">${level(1, 'bullet', '–')}</w:abstractNum>`,
    '<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num><w:num w:numId="2"><w:abstractNumId w:val="1"/></w:num>',
  ].join('');
  // Takes the arguments of numbered() as tuples, so that a test case is just a row of text, list
  // and depth.
  const read = (...items: Parameters<typeof numbered>[]) =>
    outline(readDocx(docx({ numbering, body: items.map((item) => numbered(...item)).join('') })).blocks);
  // The picture's number goes on below the next item of the second level.
  expect(read(['A', 1], ['Bild', 1, 2], ['B', 1, 1], ['Bild', 1, 2], ['C', 1])).toEqual([
    'ol 1 A(ol 1 Abb. 1Bild|1.2B(ol 2 Abb. 2Bild))|C',
  ]);
  // The bullet of list 2 falls between two numbers of list 1 at the same depth. It becomes an item
  // of the same list with a label of its own, and "b" goes on with "1.2" as if nothing stood
  // between.
  expect(read(['A', 1], ['a', 1, 1], ['Punkt', 2, 1], ['b', 1, 1])).toEqual(['ol 1 A(ol 1 1.1a|•Punkt|1.2b)']);
});

test('Word: endnotes count by themselves, and notes begin where the writer said', () => {
  // Builds a part with two notes. The same function serves for footnotes and endnotes, as their
  // elements differ just in the name, and each note has its kind and id as text.
  const notes = (kind: string) =>
    `<w:${kind}s ${WORD}>${[1, 2].map((id) => `<w:${kind} w:id="${id}">${p(t(kind + id))}</w:${kind}>`).join('')}</w:${kind}s>`;
  const mark = (kind: string, id: number) => `<w:r><w:${kind}Reference w:id="${id}"/></w:r>`;
  const body = p(
    [mark('footnote', 1), mark('endnote', 1), mark('footnote', 2), mark('endnote', 2)]
      .map((one) => t('x') + one)
      .join(''),
  );
  // The start at 7 is set for footnotes only. Endnotes keep their own count from 1, in Roman
  // numerals and brackets, so that the two can't be confused in the text.
  const others = {
    'word/footnotes.xml': notes('footnote'),
    'word/endnotes.xml': notes('endnote'),
    'word/settings.xml': `<w:settings ${WORD}><w:footnotePr><w:numStart w:val="7"/></w:footnotePr></w:settings>`,
  };
  // The notes are listed in the order of their marks in the text and not kind by kind, with the
  // mark as the label. So "⁷" and "[i]" take turns below the rule.
  expect(outline(readDocx(docx({ body, others })).blocks)).toEqual([
    'p x⁷x[i]x⁸x[ii]',
    'rule',
    'ol 1 ⁷footnote1|[i]endnote1|⁸footnote2|[ii]endnote2',
  ]);
});

test('Word: notes that each section counts by itself stand below their own section', () => {
  const note = (id: number) => `<w:footnote w:id="${id}">${p(t(`Note ${id}`))}</w:footnote>`;
  const line = (text: string, id: number, properties = '') =>
    p(`${t(text)}<w:r><w:footnoteReference w:id="${id}"/></w:r>`, properties);
  // The section ends with the paragraph "b", which carries its properties. The sentence "siehe Fn.
  // 1" shows why the numbers must not simply run on: it means the first note of its own section.
  const body = line('a', 1) + line('b', 2, '<w:sectPr/>') + p(t('siehe Fn. 1')) + line('c', 3);
  const settings = `<w:settings ${WORD}><w:footnotePr><w:numRestart w:val="eachSect"/></w:footnotePr></w:settings>`;
  const others = {
    'word/footnotes.xml': `<w:footnotes ${WORD}>${note(1)}${note(2)}${note(3)}</w:footnotes>`,
    'word/settings.xml': settings,
  };
  // The rule and the notes come before the page break, as they belong to the section above it.
  // Below, the third note of the file is number 1 again.
  const first = ['p a¹', 'p b²', 'rule', 'ol 1 ¹Note 1|²Note 2', 'pagebreak'];
  const second = ['p siehe Fn. 1', 'p c¹', 'rule', 'ol 1 ¹Note 3'];
  expect(outline(readDocx(docx({ body, others })).blocks)).toEqual([...first, ...second]);
});

test('Word: the numbers of a list in a note stay, and hidden headings stay hidden', () => {
  // A note is a single item below the text and can't hold a list. Its two paragraphs become lines,
  // and their numbers become part of the words: "1. a" and "2. b".
  const others = {
    'word/footnotes.xml': `<w:footnotes ${WORD}><w:footnote w:id="1">${numbered('a', 1)}${numbered('b', 1)}</w:footnote></w:footnotes>`,
  };
  // The style is both a heading and hidden. The outline level must not bring it back.
  const styles = '<w:style w:styleId="H"><w:pPr><w:outlineLvl w:val="0"/></w:pPr><w:rPr><w:vanish/></w:rPr></w:style>';
  const body = p(t('Geheim'), '<w:pStyle w:val="H"/>') + p(`${t('x')}<w:r><w:footnoteReference w:id="1"/></w:r>`);
  const { blocks } = readDocx(docx({ body, styles, numbering: NUMBERING, others }));
  expect(outline(blocks)).toEqual(['p x¹', 'rule', 'ol 1 ¹1. a\u20282. b']);
});

test('Word: fields without a result show what they stand for', () => {
  // These fields have neither a separator nor a result, so that the text has to be won from the
  // code itself.
  const field = (code: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>${code}</w:instrText></w:r>` +
    '<w:r><w:fldChar w:fldCharType="end"/></w:r>';
  // A macro button shows what stands behind the name of its macro. The first symbol is given by
  // its decimal place in Wingdings, 252 or 0xfc, hence "✓"; the second by its Unicode number,
  // 8364, hence "€".
  const body = p(
    `${field(' MACROBUTTON NoMacro [Name eingeben] ')}${t(' ')}${field(' SYMBOL 252 \\f "Wingdings" ')}${t(' 5 ')}${field(' SYMBOL 8364 \\u ')}`,
  );
  expect(outline(readDocx(docx({ body })).blocks)).toEqual(['p [Name eingeben] ✓ 5 €']);
});

/** A package that announces two gigabytes of text. */
function bomb(): Uint8Array {
  // Level 0 stores the four bytes as they are, so the file is tiny and only its directory will lie
  // about the size.
  const bytes = zipSync({ 'word/document.xml': strToU8('<a/>') }, { level: 0 });
  // Looks for the bytes that begin an entry in the central directory at the end of a zip file. The
  // entry in front of the data begins with other bytes and is not found.
  const entry = bytes.findIndex((_, at) => [0x50, 0x4b, 1, 2].every((byte, offset) => bytes[at + offset] === byte));
  // Bytes 24 to 27 of such an entry hold the size after unpacking, lowest byte first. The offset
  // of the array is needed because it may be a view into a larger buffer.
  new DataView(bytes.buffer, bytes.byteOffset).setUint32(entry + 24, 2 ** 31, true);
  return bytes;
}

test.each<[what: string, read: () => unknown, message: string]>([
  ['no package', () => readDocx(new Uint8Array(50)), 'Die Datei ist kein Word-Dokument (.docx).'],
  ['another package', () => readXlsx(zip({ 'a.xml': '<a/>' })), 'Die Datei ist keine Excel-Tabelle (.xlsx).'],
  ['broken XML', () => readOdt(zip({ 'content.xml': '<a><b></a>' })), 'Die Datei ist beschädigt.'],
  [
    'entities that stand for endless text',
    () => readPptx(zip({ 'ppt/presentation.xml': '<!DOCTYPE a [<!ENTITY b "cc">]><a>&b;</a>' })),
    'Die Datei ist beschädigt.',
  ],
  ['a bomb', () => readDocx(bomb()), 'zu groß'],
  [
    'an encrypted text',
    () =>
      readOdt(zip({ 'content.xml': 'x', 'META-INF/manifest.xml': '<m:a xmlns:m="urn:m"><m:encryption-data/></m:a>' })),
    'Kennwort',
  ],
])('says why not: %s', async (_, read, message) => {
  // Some readers throw at once, others return a promise that fails. Inside the async function both
  // become a rejected promise, so one expectation covers them. The message needs to occur in the
  // error's text and doesn't have to be all of it, which is why "Kennwort" suffices.
  await expect(async () => read()).rejects.toThrow(message);
});

test('Excel: what the sheet shows, without hidden sheets, rows and columns', async () => {
  // `style` is the place of the format in the list given to xlsx(). The value is written as the
  // raw number, so what the test sees is the work of the format.
  const cell = (place: string, value: string, style = 0) => `<c r="${place}" s="${style}"><v>${value}</v></c>`;
  const inline = (place: string, value: string) => `<c r="${place}" t="inlineStr"><is><t>${value}</t></is></c>`;
  const formats = ['dd.mm.yyyy', 'hh:mm', '#,##0.00 €', '0.##'];
  // With the dates and times as fractions of days, 45292 is 1 January 2024 and 0.3541666667 × 24
  // is 8.5 hours, so 08:30. B1 lies in the hidden column and is skipped, D1 is missing and leaves
  // an empty cell. Row 3 doesn't occur in the file. The row 99999999 and the column ZZZZ lie
  // outside a sheet, and their texts don't show.
  const rows =
    `<row r="1">${cell('A1', '45292')}${cell('B1', '99')}${cell('C1', '0.3541666667', 1)}${cell('E1', '1234.5', 2)}</row>` +
    `<row r="2" hidden="1">${inline('A2', 'geheim')}</row>` +
    `<row r="4">${inline('A4', 'a')}${cell('C4', '2.5', 3)}<c r="D4" t="b"><v>1</v></c><c r="E4" t="d"><v>2024-01-31</v></c></row>` +
    `<row r="99999999">${inline('A9', 'x')}</row><row r="5">${inline('ZZZZ5', 'x')}</row>`;
  const columns = '<cols><col min="2" max="2" hidden="1"/></cols>';
  const bytes = xlsx(
    [
      { name: 'Eins', columns, rows },
      { name: 'Zwei', state: 'hidden', rows },
    ],
    formats,
  );
  const [sheet, ...others] = await readXlsx(bytes);
  expect(others).toEqual([]);
  // Array.from() also calls the function for rows that are missing from the list, which map()
  // would pass over. They print as an empty text, like the rows 3 and 5 here.
  const texts = Array.from(sheet.rows, (row) => row?.map(({ text }) => text).join('|') ?? '');
  expect(texts).toEqual(['01.01.2024|08:30||1.234,50 €', '', 'a|2,5|WAHR|31.01.2024', '']);
  // Workbooks can count their days from 1904. Their numbers are smaller by 1462: 43830 + 1462 is
  // 45292, so the same day as above comes out.
  const from1904 = xlsx(
    [{ name: 'A', rows: `<row>${cell('A1', '43830')}</row>` }],
    formats,
    '<workbookPr date1904="1"/>',
  );
  expect((await readXlsx(from1904))[0].rows[0][0].text).toBe('01.01.2024');
});

test('spreadsheets: letterhead and bank details stand around the cells, once for all sheets', async () => {
  const code = (text: string) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  // The codes in these texts set the side, the font and the size, and "&12Muster" means size 12
  // and then "Muster". "&&" is the sign itself. The date on the right is dropped, and so is the
  // line with the page numbers, while the bank details in the line above it stay.
  const margins = `<headerFooter><oddHeader>${code('&L&"Arial,Fett"&12Muster && Co&R&D')}</oddHeader><oddFooter>${code('&CIBAN DE89\nSeite &P von &N')}</oddFooter></headerFooter>`;
  const sheets = ['A', 'B'].map((name) => ({ name, columns: margins, rows: '<row><c><v>1</v></c></row>' }));
  const excel = outline(sheetsToFlow(await readXlsx(xlsx(sheets)), 'T').blocks);
  // Both sheets have the same header and footer. They show with the first one, above and below its
  // table, and aren't repeated with the second.
  expect(excel).toEqual(['h1 A', 'p Muster & Co', 'table 1', 'p IBAN DE89', 'pagebreak', 'h1 B', 'table 1']);

  const region = (text: string) => `<style:region-left><text:p>${text}</text:p></style:region-left>`;
  // The name of the sheet is a field and would be wrong once the text stands for more than one
  // sheet. It is dropped together with the blank before it, but the comma is ordinary text and
  // stays.
  const header = region('Muster AG, <text:sheet-name>A</text:sheet-name>');
  const master = `<style:master-page style:name="M"><style:header>${header}</style:header><style:footer>${region('Seite <text:page-number>1</text:page-number>')}</style:footer></style:master-page>`;
  const cell = '<table:table-row><table:table-cell><text:p>x</text:p></table:table-cell></table:table-row>';
  const style = '<style:style style:name="t" style:master-page-name="M"/>';
  // odf() wraps its argument as a content.xml. That part is taken out of the package again and put
  // into the real one as styles.xml, where master pages belong.
  const file = odf(`${style}<table:table table:style-name="t">${cell}</table:table>`, {
    'styles.xml': unzipSync(odf(master))['content.xml'],
  });
  expect(outline(sheetsToFlow(await readOds(file), 'T').blocks).slice(1)).toEqual(['p Muster AG,', 'table x']);
});

test('Excel: a picture in a cell stands there, not the error that older programs are to show', async () => {
  // The cell leads to its picture over several lists. Its value metadata 1 is the first entry
  // there, which points to the rich value 0; the structure 0 says that this value's first field is
  // a place in the list of relations, and the last one the description "Lampe". The second cell
  // has an error but no metadata, so its error stays.
  const bytes = xlsx(
    [
      {
        name: 'A',
        rows: '<row r="1"><c r="A1" t="e" vm="1"><v>#VALUE!</v></c><c r="B1" t="e"><v>#DIV/0!</v></c></row>',
      },
    ],
    [],
    '',
    {
      'xl/metadata.xml':
        '<metadata xmlns:x="urn:x"><futureMetadata><bk><x:rvb i="0"/></bk></futureMetadata>' +
        '<valueMetadata><bk><rc t="1" v="0"/></bk></valueMetadata></metadata>',
      'xl/richData/rdrichvalue.xml': '<rvData><rv s="0"><v>0</v><v>5</v><v>Lampe</v></rv></rvData>',
      'xl/richData/rdrichvaluestructure.xml':
        '<rvStructures><s><k n="_rvRel:LocalImageIdentifier"/><k n="CalcOrigin"/><k n="Text"/></s></rvStructures>',
      'xl/richData/richValueRel.xml': `<richValueRels ${RELATED}><rel r:id="img"/></richValueRels>`,
      'xl/richData/_rels/richValueRel.xml.rels': relationships({ img: '../media/a.png' }),
      'xl/media/a.png': PIXEL,
    },
  );
  const [{ rows }] = await readXlsx(bytes);
  // The text is empty, so that "#VALUE!" doesn't stand beside the picture.
  expect(rows[0]).toMatchObject([{ text: '', picture: { type: 'png', alt: 'Lampe' } }, { text: '#DIV/0!' }]);
  const table = sheetsToFlow(await readXlsx(bytes), 'A').blocks.find(({ kind }) => kind === 'table') as FlowTable;
  expect(table.rows[0][0].pictures).toHaveLength(1);
});

test('spreadsheets keep their pictures, also without any text', async () => {
  // The width is in units of which 12700 make a point: 1270000 gives 100 points, the same as in
  // the OpenDocument frame below, so that one expectation fits both.
  const drawing =
    '<d:wsDr xmlns:d="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" ' +
    'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" ' +
    'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships">' +
    '<d:pic><d:cNvPr descr="Logo"/><d:blipFill><a:blip r:embed="img"/></d:blipFill><d:spPr><a:xfrm><a:ext cx="1270000"/></a:xfrm></d:spPr></d:pic></d:wsDr>';
  // The sheet has no rows at all. A reader that dropped empty sheets before looking for drawings
  // would lose the logo.
  const excel = xlsx([{ name: 'A', rows: '', columns: '<drawing r:id="d"/>' }], [], '', {
    'xl/worksheets/_rels/s0.xml.rels': relationships({ d: '../drawings/d.xml' }),
    'xl/drawings/d.xml': drawing,
    'xl/drawings/_rels/d.xml.rels': relationships({ img: '../media/a.png' }),
    'xl/media/a.png': PIXEL,
  });
  const frame = '<draw:frame svg:width="100pt"><draw:image xlink:href="a.png"/><svg:desc>Logo</svg:desc></draw:frame>';
  const open = odf(`<table:table table:name="A"><table:shapes>${frame}</table:shapes></table:table>`, {
    'a.png': PIXEL,
  });
  for (const sheets of [await readXlsx(excel), await readOds(open)]) {
    const [, picture] = sheetsToFlow(sheets, '').blocks;
    expect(picture).toMatchObject({ kind: 'image', type: 'png', alt: 'Logo', width: 100 });
  }
});

test('Excel: tick boxes stand in the rows that they lie on', async () => {
  // Rows count from 0 here, and the offset goes down from the top of that row, in the same units
  // of which 12700 make a point.
  const place = (name: string, row: number, offset: number) =>
    `<d:${name}><d:col>0</d:col><d:row>${row}</d:row><d:rowOff>${offset}</d:rowOff></d:${name}>`;
  // A box reaches from the lower edge of one row, 13.5 points down, to 2.25 points into the row
  // after the next. It touches three rows but lies mostly on the middle one, and that is the row
  // it belongs to.
  const shape = (id: number, row: number, words: string) =>
    `<d:twoCellAnchor>${place('from', row, 171_450)}${place('to', row + 2, 28_575)}<d:sp><d:nvSpPr><d:cNvPr id="${id}"/></d:nvSpPr>` +
    `<d:txBody><a:p><a:r><a:t>${words}</a:t></a:r></a:p></d:txBody></d:sp></d:twoCellAnchor>`;
  const drawing =
    '<d:wsDr xmlns:d="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" ' +
    `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">${shape(7, 0, '')}${shape(8, 1, 'Zelt')}</d:wsDr>`;
  // A control and its shape are tied together by the number of the shape. Whether it is ticked
  // stands in a part of its own, to which the control refers.
  const controls = [7, 8].map((id) => `<control shapeId="${id}" r:id="c${id}"/>`).join('');
  const row = (at: number, text: string) =>
    `<row r="${at}"><c r="B${at}" t="inlineStr"><is><t>${text}</t></is></c></row>`;
  const excel = xlsx(
    [{ name: 'A', rows: row(1, 'Aufgabe') + row(2, 'Aufbau'), columns: `<drawing r:id="d"/>${controls}` }],
    [],
    '',
    {
      'xl/worksheets/_rels/s0.xml.rels': relationships({ d: '../drawings/d.xml', c7: '../c7.xml', c8: '../c8.xml' }),
      'xl/drawings/d.xml': drawing,
      'xl/c7.xml': '<formControlPr objectType="CheckBox" checked="Checked"/>',
      'xl/c8.xml': '<formControlPr objectType="CheckBox"/>',
    },
  );
  const [{ rows, boxes }] = await readXlsx(excel);
  // The first box covers the rows 0 to 2, so its "☒" stands in the second row, in the empty cell
  // before "Aufbau". The second one lies a row lower, where the sheet has no cells, and makes a
  // new row with its own words. Both have found their place, so the list of loose boxes is empty.
  expect([rows.map((cells) => cells.map(({ text }) => text)), boxes]).toEqual([
    [['', 'Aufgabe'], ['☒', 'Aufbau'], ['☐ Zelt']],
    [],
  ]);
});

test('Excel: the logo of a letterhead stands above the cells', async () => {
  const vml = (id: string) =>
    `<v:shape id="${id}" style="position:absolute;width:90.5pt;height:40pt"><v:imagedata o:relid="i"/></v:shape>`;
  const excel = xlsx(
    [{ name: 'A', rows: '<row><c><v>1</v></c></row>', columns: '<legacyDrawingHF r:id="h"/>' }],
    [],
    '',
    {
      'xl/worksheets/_rels/s0.xml.rels': relationships({ h: '../drawings/h.vml' }),
      'xl/drawings/h.vml': `<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office">${vml('LH')}${vml('LHFIRST')}</xml>`,
      'xl/drawings/_rels/h.vml.rels': relationships({ i: '../media/a.png' }),
      'xl/media/a.png': PIXEL,
    },
  );
  const [, picture, ...others] = sheetsToFlow(await readXlsx(excel), '').blocks;
  expect(picture).toMatchObject({ kind: 'image', width: 90.5 });
  expect(others.map(({ kind }) => kind)).toEqual(['table']);
});

// none
test('merged cells and long texts take up the columns that they do in the sheet; text boxes are read', async () => {
  const text = (place: string, value: string) => `<c r="${place}" t="inlineStr"><is><t>${value}</t></is></c>`;
  // A1 stands in a hidden row, but its merged area reaches into the visible row 2, so "Preise" has
  // to show there, over two columns. The long text in A3 has empty cells beside it up to D3 and
  // takes up three columns.
  const rows =
    `<row r="1" hidden="1">${text('A1', 'Preise')}</row><row r="2">${text('C2', 'x')}</row>` +
    `<row r="3">${text('A3', 'Ein Text, der länger ist als seine Spalte')}${text('D3', 'y')}</row>`;
  const drawing =
    '<d:wsDr xmlns:d="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" ' +
    'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">' +
    '<d:sp><d:txBody><a:p><a:r><a:t>Hinweis</a:t></a:r></a:p></d:txBody></d:sp></d:wsDr>';
  const after = '<mergeCells><mergeCell ref="A1:B2"/></mergeCells><drawing r:id="d"/>';
  const excel = await readXlsx(
    xlsx([{ name: 'A', rows, columns: after }], [], '', {
      'xl/worksheets/_rels/s0.xml.rels': relationships({ d: '../drawings/d.xml' }),
      'xl/drawings/d.xml': drawing,
    }),
  );
  const cell = (content: string, more = '') => `<table:table-cell ${more}>${content}</table:table-cell>`;
  const paragraph = (value: string) => `<text:p>${value}</text:p>`;
  const covered = '<table:covered-table-cell/>';
  const open = await readOds(
    odf(
      `<table:table table:name="A"><table:shapes><draw:custom-shape>${paragraph('Hinweis')}</draw:custom-shape></table:shapes>` +
        `<table:table-row>${cell(paragraph('Preise'), 'table:number-columns-spanned="2"')}${covered}${cell(paragraph('x'))}</table:table-row>` +
        `<table:table-row>${cell(paragraph('Ein Text, der länger ist als seine Spalte'))}${cell('')}${cell('')}${cell(paragraph('y'))}</table:table-row></table:table>`,
    ),
  );
  // Both formats have to give the same spans, and these add up to four columns in each row. The
  // empty cell at the end of the first row fills it up to the width of the second.
  for (const sheets of [excel, open]) {
    const [, table, note] = sheetsToFlow(sheets, '').blocks;
    const spans = (table as FlowTable).rows.map((row) =>
      row.map(({ runs, span = 1 }) => `${joinRunText(runs)}:${span}`),
    );
    expect(spans).toEqual([
      ['Preise:2', 'x:1', ':1'],
      ['Ein Text, der länger ist als seine Spalte:3', 'y:1'],
    ]);
    expect(note).toMatchObject({ kind: 'paragraph', runs: [{ text: 'Hinweis' }] });
  }
});

test('Excel: text merged over a hidden column shows in the next one, also where nothing else stands', async () => {
  // The text stands in A1, which isn't shown, and B1 has no cell in the file. The merged area
  // still claims column B, so the text moves there instead of being lost with its column.
  const columns = '<cols><col min="1" max="1" hidden="1"/></cols>';
  const rows = `<row r="1"><c r="A1" t="inlineStr"><is><t>Summe</t></is></c></row>`;
  const after = '<mergeCells><mergeCell ref="A1:B1"/></mergeCells>';
  const [{ rows: read }] = await readXlsx(xlsx([{ name: 'A', columns: columns + after, rows }]));
  expect(read.map((row) => row.map(({ text }) => text))).toEqual([['Summe']]);
});

test('OpenDocument spreadsheet: repeated cells keep every value in its column', async () => {
  const cell = (text: string, count = 1) =>
    `<table:table-cell table:number-columns-repeated="${count}">${text && `<text:p>${text}</text:p>`}</table:table-cell>`;
  // "a" takes column 0 and the 79 blanks the columns 1 to 79, so "cc" has to be at 80. The blanks
  // behind it and the million empty rows fill the sheet to its edge; written out they would be
  // more than 16 billion cells.
  const rows =
    `<table:table-row>${cell('a')}${cell('', 79)}${cell('cc')}${cell('', 16000)}</table:table-row>` +
    `<table:table-row table:number-rows-repeated="1000000">${cell('', 16384)}</table:table-row>`;
  const [{ rows: read }] = await readOds(odf(`<table:table table:name="T">${rows}</table:table>`));
  // The repeated empty rows shrink to a single one.
  expect(read).toHaveLength(2);
  expect(read[0].findIndex(({ text }) => text === 'cc')).toBe(80);
  // This time the repeated cells have a text, so they can't be left out. 9000 rows of 1000 cells
  // are nine million, and the reader gives up instead of filling the memory.
  const endless = `<table:table-row table:number-rows-repeated="9000">${cell('a', 1000)}</table:table-row>`;
  await expect(readOds(odf(`<table:table>${endless}</table:table>`))).rejects.toThrow('zu groß');
});

test('OpenDocument: amounts in tables that only their colour shows to be less than zero get a minus', async () => {
  const text = (words: string) => `<number:text>${words}</number:text>`;
  // A format consists of two: the one called P0 for values from zero on, and the main one for
  // those below, which refers to the other by its condition. `below` and `above` are the words
  // that they write beside the number.
  const format = (name: string, below: string, above: string) =>
    `<number:number-style style:name="${name}P0">${text(above)}</number:number-style>` +
    `<number:number-style style:name="${name}">${text(below)}<style:map style:condition="value()&gt;=0" style:apply-style-name="${name}P0"/></number:number-style>` +
    `<style:style style:name="${name}C" style:data-style-name="${name}"/>`;
  const cell = (value: string, shown: string, name = 'N') =>
    `<table:table-cell table:style-name="${name}C" office:value-type="float" office:value="${value}"><text:p>${shown}</text:p></table:table-cell>`;
  // Both dashes of "5,-- kg" stand for missing cents: no digit follows them and they don't end the
  // text, so the minus is still added. The next three have a sign already, in front, as brackets
  // or behind. "Haben" differs from the "Soll" of positive values, so the words say it. "0,00" has
  // no digit but zeros, and a minus before it would only confuse.
  const cells = [
    cell('-1234.5', '1.234,50 €'),
    cell('-5', '5,-- kg'),
    cell('-5', '-5,00'),
    cell('-5', '(5,00)'),
    cell('-5', '5,00-'),
    cell('-5', '5,00 Haben', 'H'),
    cell('-0.001', '0,00'),
    cell('5', '5,00'),
  ];
  const formats = format('N', ' kg', ' kg') + format('H', ' Haben', ' Soll');
  const file = odf(
    `<office:automatic-styles xmlns:number="urn:oasis:names:tc:opendocument:xmlns:datastyle:1.0">${formats}</office:automatic-styles>` +
      `<office:text><table:table><table:table-row>${cells.join('')}</table:table-row></table:table></office:text>`,
  );
  const shown = ['-1.234,50 €', '-5,-- kg', '-5,00', '(5,00)', '5,00-', '5,00 Haben', '0,00', '5,00'];
  // The same file is read once as sheets and once as a text, as tables of both kinds can hold such
  // amounts.
  const [sheet] = await readOds(file);
  expect(sheet.rows[0].map(({ text }) => text)).toEqual(shown);
  expect(readOdt(file).blocks).toMatchObject([{ rows: [shown.map((text) => ({ runs: [{ text }] }))] }]);
});

test('OpenDocument spreadsheet: cells merged over hidden or empty rows leave the rows below them alone', async () => {
  const cell = (text: string, rows = 1) =>
    `<table:table-cell table:number-rows-spanned="${rows}"><text:p>${text}</text:p></table:table-cell>`;
  const covered = '<table:covered-table-cell><text:p>verdeckt</text:p></table:covered-table-cell>';
  const row = (cells: string, look = '') => `<table:table-row ${look}>${cells}</table:table-row>`;
  const hidden = 'table:visibility="filter"';
  const empty = '<table:covered-table-cell/>';
  // "Nord" reaches over three rows, one of them filtered out, and must not swallow the row after
  // its own. "Süd" begins in a hidden row, so its text moves down to the visible one beside "5".
  // "West" reaches over three empty rows, which shrink to one, and "Ost" directly below must keep
  // its own text. The words in covered cells don't show.
  const table = [
    row(cell('Nord', 3) + cell('1')),
    row(covered + cell('2'), hidden),
    row(covered + cell('3')),
    row(cell('Süd', 2) + cell('4'), hidden),
    row(covered + cell('5')),
    row(cell('West', 4) + cell('6')),
    row(empty, 'table:number-rows-repeated="3"'),
    row(cell('Ost') + cell('7')),
    row(cell('Mitte') + cell('8')),
  ];
  const [sheet] = await readOds(odf(`<table:table>${table.join('')}</table:table>`));
  expect(
    sheet.rows.map((cells) =>
      cells
        .map(({ text }) => text)
        .join(' ')
        .trim(),
    ),
  ).toEqual(['Nord 1', '3', 'Süd 5', 'West 6', '', 'Ost 7', 'Mitte 8']);
});

test('OpenDocument spreadsheet: values without a text of their own show', async () => {
  // `value` begins with the rest of the attribute's name and may bring further attributes along,
  // as the currency does.
  const cell = (type: string, value: string) => `<table:table-cell office:value-type="${type}" office:${value}/>`;
  // These cells have values but no text, so the reader has to write them itself, in the German
  // manner. The time has 30 hours and must not wrap to 06:05 of the next day. The cell with the
  // empty paragraph does have a text, an empty one, and so its 7 stays hidden, unlike the bare 1
  // behind it.
  const cells = [
    cell('float', 'value="-1234.5"'),
    cell('percentage', 'value="0.25"'),
    cell('currency', 'value="9.5" office:currency="EUR"'),
    cell('date', 'date-value="2024-02-29"'),
    cell('time', 'time-value="PT30H05M00S"'),
    cell('boolean', 'boolean-value="true"'),
    cell('string', 'string-value="Text"'),
    // A format hides this one.
    '<table:table-cell office:value-type="float" office:value="7"><text:p/></table:table-cell>',
    cell('float', 'value="1"'),
  ];
  const [sheet] = await readOds(odf(`<table:table><table:table-row>${cells.join('')}</table:table-row></table:table>`));
  expect(sheet.rows[0].map(({ text }) => text)).toEqual([
    '-1234,5',
    '25 %',
    '9,50 €',
    '29.02.2024',
    '30:05',
    'WAHR',
    'Text',
    '',
    '1',
  ]);
});

test('OpenDocument text: a style may stand before the one it builds on', () => {
  const style = (name: string, rest: string, look = '') =>
    `<style:style style:name="${name}" ${rest}><style:text-properties ${look}/></style:style>`;
  // A is read before B exists. Its looks have to be worked out after all styles are known, or the
  // hidden text would show.
  const styles = style('A', 'style:parent-style-name="B"') + style('B', '', 'text:display="none"');
  const text = '<office:text><text:p text:style-name="A">geheim</text:p><text:p>offen</text:p></office:text>';
  expect(outline(readOdt(odf(`<office:automatic-styles>${styles}</office:automatic-styles>${text}`)).blocks)).toEqual([
    'p offen',
  ]);
});

test('OpenDocument text: labels follow their pattern, and tables in shapes are read', () => {
  const loext = 'xmlns:loext="urn:org:documentfoundation:names:experimental:office:xmlns:loext:1.0"';
  // In the pattern, "%1%" stands for the number of the first level and "%2%" for that of the
  // second. The second level thus gives "§ 1 Abs. 1", which a prefix and a suffix alone couldn't
  // express.
  const level = (depth: number, pattern: string) =>
    `<text:list-level-style-number ${loext} text:level="${depth}" style:num-format="1" loext:num-list-format="${pattern}"/>`;
  const styles = `<office:automatic-styles><text:list-style style:name="L">${level(1, '§ %1%')}${level(2, '§ %1% Abs. %2%')}</text:list-style></office:automatic-styles>`;
  const inner = '<text:list><text:list-item><text:p>b</text:p></text:list-item></text:list>';
  const list = `<text:list text:style-name="L"><text:list-item><text:p>a</text:p>${inner}</text:list-item></text:list>`;
  // Tables in shapes carry another namespace than ordinary ones, with the same local names. The
  // table can't stay inside the paragraph and follows it as a block.
  const table = `<loext:table ${loext}><loext:table-row><loext:table-cell><text:p>Zelle</text:p></loext:table-cell></loext:table-row></loext:table>`;
  const shape = `<text:p>x<draw:custom-shape>${table}</draw:custom-shape></text:p>`;
  const { blocks } = readOdt(odf(`${styles}<office:text>${list}${shape}</office:text>`));
  expect(outline(blocks)).toEqual(['ol 1 § 1a(ol 1 § 1 Abs. 1b)', 'p x', 'table Zelle']);
});

test('OpenDocument text: a numbered list directly in a bullet keeps the number it begins with', () => {
  const style = (name: string, start: number) =>
    `<text:list-style style:name="${name}"><text:list-level-style-number text:level="1" style:num-format="1" ` +
    `style:num-suffix="." text:start-value="${start}"/></text:list-style>`;
  const bullet = '<text:list-style style:name="B"><text:list-level-style-bullet text:level="1"/></text:list-style>';
  const inner = (name: string, text: string) =>
    `<text:list-item><text:list text:style-name="${name}"><text:list-item><text:p>${text}</text:p></text:list-item>` +
    '</text:list></text:list-item>';
  // The items of the bullet list have no text of their own, just a numbered list each. The bullets
  // must not vanish together with their numbers, as 3 and 7 are part of what is said: the third of
  // May, the seventh of June.
  const list = `<text:list text:style-name="B">${inner('C', 'Mai')}${inner('D', 'Juni')}</text:list>`;
  const { blocks } = readOdt(odf(`${bullet}${style('C', 3)}${style('D', 7)}<office:text>${list}</office:text>`));
  expect(outline(blocks)).toEqual(['ul 1 (ol 3 Mai)|(ol 7 Juni)']);
});

test('OpenDocument text: spans, lists, notes and tables', () => {
  const styles = '<style:style style:name="F"><style:text-properties fo:font-weight="700"/></style:style>';
  const list =
    '<text:list><text:list-item><text:p>a</text:p><text:list><text:list-item><text:p>b</text:p></text:list-item></text:list>' +
    '</text:list-item></text:list>';
  // The body of the note holds a paragraph and a nested list. In the list of notes these become
  // lines of one item.
  const note = `<text:note><text:note-citation>1</text:note-citation><text:note-body><text:p>Fuß</text:p>${list}</text:note-body></text:note>`;
  // The outline level 8 goes beyond the headings of the flow and ends at 6. The weight 700 is
  // written as a number and counts as bold.
  const body = `<text:h text:outline-level="8">T</text:h><text:p>x<text:span text:style-name="F">y</text:span>${note}</text:p>${list}`;
  const { blocks } = readOdt(odf(`${styles}<office:text>${body}</office:text>`));
  expect(outline(blocks)).toEqual(['h6 T', 'p xy¹', 'ul 1 a(ul 1 b)', 'rule', 'ol 1 1Fuß\u2028a\u2028b']);
  expect(blocks[1]).toMatchObject({ runs: [{ text: 'x' }, { text: 'y', bold: true }, { text: '¹' }] });
  // A citation in letters is set in brackets, one in digits is raised. Only the first match is
  // replaced, which is the citation.
  const endnote = note.replace('>1<', '>i<');
  expect(outline(readOdt(odf(`<office:text><text:p>x${endnote}</text:p></office:text>`)).blocks)[0]).toBe('p x[i]');
  // Some files leave 0 as the citation of their notes. Then the reader counts for itself, so that
  // the two marks are 1 and 2 and don't both read 0.
  const uncounted = note.replace('>1<', '>0<');
  const twice = `<office:text><text:p>x${uncounted}y${uncounted}</text:p></office:text>`;
  expect(outline(readOdt(odf(twice)).blocks)[0]).toBe('p x¹y²');
});

test('OpenDocument text: hidden text stays hidden, the header of the first page shows', () => {
  // S switches the display on again within a hidden span, so "b" shows although the text around it
  // doesn't. A reader that drops a hidden span with its whole content would lose it.
  const hidden =
    '<style:style style:name="V"><style:text-properties text:display="none"/></style:style>' +
    '<style:style style:name="S"><style:text-properties text:display="true"/></style:style>';
  const master = (name: string, content: string) =>
    `<style:master-page style:name="${name}">${content}</style:master-page>`;
  // The second master has a header for the first page that is switched off, so its ordinary header
  // counts. The one for left pages doesn't show. A heading inside the header comes out as a plain
  // paragraph.
  const masters = [
    master('Standard', '<style:header><text:p>Kapitel 1</text:p></style:header>'),
    master(
      'Brief',
      '<style:header-first style:display="false"><text:p>x</text:p></style:header-first>' +
        '<style:header><text:h>Muster AG</text:h></style:header><style:header-left><text:p>x</text:p></style:header-left>',
    ),
  ];
  const begin = '<style:style style:name="B" style:master-page-name="Brief"/>';
  const body =
    '<text:p text:style-name="V">x</text:p><text:p>a<text:span text:style-name="V">x<text:span text:style-name="S">b</text:span></text:span></text:p>' +
    '<text:section text:display="none"><text:p>x</text:p></text:section>';
  const others = { 'styles.xml': unzipSync(odf(masters.join('')))['content.xml'] };
  const read = (first: string) =>
    outline(readOdt(odf(`${hidden}${begin}<office:text>${first}${body}</office:text>`, others)).blocks);
  // The first paragraph chooses the master page through its style. Here it is empty and hidden
  // away in a list item, and gives no block itself, yet it still decides on the header.
  expect(read('<text:list><text:list-item><text:p text:style-name="B"/></text:list-item></text:list>')).toEqual([
    'p Muster AG',
    'p ab',
  ]);
  // Without such a paragraph, the master called Standard is used.
  expect(read('')).toEqual(['p Kapitel 1', 'p ab']);
});

test('OpenDocument text: headings and lists keep the labels that other texts refer to', () => {
  // With as many display levels as its depth, a level shows the numbers of the ones above it as
  // well: "1.1." on the second level.
  const level = (kind: string, depth: number, look: string) =>
    `<text:${kind} text:level="${depth}" text:display-levels="${depth}" ${look}/>`;
  const styles =
    `<office:document-styles xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0" ` +
    `xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0" xmlns:style="urn:oasis:names:tc:opendocument:xmlns:style:1.0">` +
    `<text:outline-style>${level('outline-level-style', 1, 'style:num-format="1"')}` +
    `${level('outline-level-style', 2, 'style:num-format="1" style:num-suffix="."')}</text:outline-style>` +
    '<text:list-style style:name="L"><text:list-level-style-number text:level="1" style:num-format="a" style:num-suffix=")"/>' +
    '</text:list-style></office:document-styles>';
  const item = (content: string) => `<text:list-item>${content}</text:list-item>`;
  const heading = (text: string, depth: number) => `<text:h text:outline-level="${depth}">${text}</text:h>`;
  // One of the headings stands in a list item. It is still a heading and takes part in the same
  // count, so it is "1.2." and no item.
  const body =
    '<text:p text:style-name="Title">Vertrag</text:p>' +
    `${heading('Miete', 1)}${heading('Höhe', 2)}<text:list>${item(heading('Frist', 2))}</text:list>` +
    `<text:list text:style-name="L">${item('<text:p>kalt</text:p>')}${item('<text:p>warm</text:p>')}</text:list>`;
  // The style H makes a paragraph a heading by its default level, and P takes that over from it.
  // So the last paragraph is "2" on the first level, though its element is that of ordinary text.
  // The title is a heading too, but gets no number.
  const title =
    '<style:style style:name="Title"/><style:style style:name="H" style:default-outline-level="1"/>' +
    '<style:style style:name="P" style:parent-style-name="H"/>';
  const plain = '<text:p text:style-name="P">Kündigung</text:p>';
  const bytes = odf(`${title}<office:text>${body}${plain}</office:text>`, { 'styles.xml': styles });
  expect(outline(readOdt(bytes).blocks)).toEqual([
    'h1 Vertrag',
    'h1 1 Miete',
    'h2 1.1. Höhe',
    'h2 1.2. Frist',
    'ol 1 a)kalt|b)warm',
    'h1 2 Kündigung',
  ]);
});

/**
 * Its text is a link to the target "web". `placeholder` goes into the slide's own properties and
 * `box` is a frame(); if both are empty, the shape has no place of its own.
 */
const shape = (text: string, placeholder = '', box = '') =>
  `<p:sp><p:nvSpPr><p:nvPr>${placeholder}</p:nvPr></p:nvSpPr><p:spPr>${box}</p:spPr>` +
  `<p:txBody><a:p><a:r><a:rPr><a:hlinkClick r:id="web"/></a:rPr><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`;
/**
 * Takes points, of which each has 12700 units. The top edge is 0 and the height equals the width;
 * `inner` takes the inner coordinates of a group.
 */
const frame = (x: number, size: number, inner = '') =>
  `<a:xfrm><a:off x="${x * 12700}" y="0"/><a:ext cx="${size * 12700}" cy="${size * 12700}"/>${inner}</a:xfrm>`;

test('PowerPoint: places from layout and groups, bullets, links; hidden slides are left out', () => {
  // The group is 50 points wide but counts 100 inside, so what it holds shrinks to half. The box
  // at 20 with the width 40 lands at 100 + 20 ÷ 2 = 110 and is 20 wide.
  const group =
    `<p:grpSp><p:grpSpPr>${frame(100, 50, '<a:chOff x="0" y="0"/><a:chExt cx="1270000" cy="1270000"/>')}</p:grpSpPr>` +
    `${shape('Gruppe', '', frame(20, 40))}</p:grpSp>`;
  const layout = shape('', '<p:ph type="title"/>', frame(7, 300)) + shape('', '<p:ph idx="1"/>', frame(9, 200));
  // The first two shapes have no place of their own and take it from the layout, one by its index,
  // the other by its type. They stay in the order of the slide, though the title comes second.
  const shapes = shape('Punkt', '<p:ph idx="1"/>') + shape('Titel', '<p:ph type="title"/>') + group;
  const deck = readPptx(pptx([{ shapes }, { shapes, hidden: true }], layout));
  expect([deck.width, deck.height, deck.slides.length]).toEqual([960, 540, 1]);
  expect(deck.slides[0].items).toMatchObject([
    { box: { x: 9, w: 200 }, paragraphs: [{ bullet: '•', size: 28, runs: [{ link: 'https://example.org/' }] }] },
    { title: true, box: { x: 7 }, paragraphs: [{ size: 36 }] },
    { box: { x: 110, w: 20 }, paragraphs: [{ runs: [{ text: 'Gruppe' }] }] },
  ]);
});

test('PowerPoint: text without a place anywhere still shows, the title above the rest', () => {
  // Unlike the shared helper, this one leaves the properties with the place out altogether, and no
  // layout helps either. The reader then falls back on places of its own, at 27 for the title and
  // 135 for the text.
  const shape = (text: string, type: string) =>
    `<p:sp><p:nvSpPr><p:nvPr><p:ph type="${type}"/></p:nvPr></p:nvSpPr><p:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`;
  const [{ items }] = readPptx(pptx([{ shapes: shape('Titel', 'title') + shape('Text', 'body') }])).slides;
  expect(items.map(({ box }) => box.y)).toEqual([27, 135]);
});

test('slides number each level for itself, in its own signs', () => {
  const paragraph = (text: string, level: number, type?: string) =>
    `<a:p><a:pPr lvl="${level}">${type ? `<a:buAutoNum type="${type}"/>` : ''}</a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`;
  // The inner items don't disturb the outer count, so "Wahl" is 2. The plain text ends it, and
  // "Neu" begins again with 1.
  const texts = [
    paragraph('Plan', 0, 'arabicPeriod'),
    paragraph('Heizung', 1, 'alphaLcParenR'),
    paragraph('Aufzug', 1, 'alphaLcParenR'),
    paragraph('Wahl', 0, 'arabicPeriod'),
    paragraph('Text', 0),
    paragraph('Neu', 0, 'arabicPeriod'),
  ];
  const shapes = `<p:sp><p:spPr>${frame(0, 9)}</p:spPr><p:txBody>${texts.join('')}</p:txBody></p:sp>`;
  const list = (style: string, ...items: string[]) =>
    `<text:list text:style-name="${style}">${items.map((item) => `<text:list-item>${item}</text:list-item>`).join('')}</text:list>`;
  const [plan, heating, lift, choice] = ['Plan', 'Heizung', 'Aufzug', 'Wahl'].map((text) => `<text:p>${text}</text:p>`);
  const styles =
    '<text:list-style style:name="N"><text:list-level-style-number text:level="1" style:num-suffix="."/>' +
    '<text:list-level-style-number text:level="2" style:num-suffix=")" style:num-format="a"/></text:list-style>';
  const place = 'svg:x="0" svg:y="0" svg:width="9pt" svg:height="9pt"';
  // Here the same paragraphs are spread over separate lists. The second one begins with an item
  // that only holds the inner list, and still goes on from the first: "a)", "b)", then "2.". After
  // the plain text a list of the same style begins anew.
  const content = `${list('N', plan)}${list('N', list('N', heating, lift), choice)}<text:p>Text</text:p>${list('N', plan)}`;
  const open = odf(
    `${styles}<draw:page><draw:frame ${place}><draw:text-box>${content}</draw:text-box></draw:frame></draw:page>`,
  );
  for (const { slides } of [readPptx(pptx([{ shapes }])), readOdp(open)]) {
    const [item] = slides[0].items;
    const bullets = item.kind === 'text' && item.paragraphs.map(({ bullet }) => bullet);
    expect(bullets).toEqual(['1.', 'a)', 'b)', '2.', undefined, '1.']);
  }
});

test('shapes that are switched off and rows that are deleted don’t show', () => {
  // The mark is put in by replacing text, as shape() has no argument for it.
  const off = shape('geheim', '', frame(0, 9)).replace('<p:nvPr>', '<p:cNvPr hidden="1"/><p:nvPr>');
  expect(readPptx(pptx([{ shapes: off }])).slides[0].items).toEqual([]);
  const drawing =
    '<w:r><w:drawing><wp:anchor xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing">' +
    `<wp:docPr hidden="1"/><w:txbxContent>${p(t('geheim'))}</w:txbxContent></wp:anchor></w:drawing></w:r>`;
  const row = (text: string, properties = '') =>
    `<w:tr><w:trPr>${properties}</w:trPr><w:tc>${p(t(text))}</w:tc></w:tr>`;
  // The drawing hangs on the paragraph "a", which has to stay when its hidden box goes. The last
  // row was deleted while changes were tracked, and would otherwise leave an empty row.
  const body = `${p(t('a') + drawing)}<w:tbl>${row('b')}${row('', '<w:del/>')}</w:tbl>`;
  expect(outline(readDocx(docx({ body })).blocks)).toEqual(['p a', 'table b']);
});

test('text boxes in rows and columns of a Word page are a table, others stay texts', () => {
  // `from` says what the place is measured from across the page and, unless `topFrom` differs,
  // also down it. The places are in points.
  const box = (text: string, left: number, top: number, from = 'page', topFrom = from) =>
    '<w:r><w:drawing><wp:anchor xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing">' +
    `<wp:positionH relativeFrom="${from}"><wp:posOffset>${left * 12700}</wp:posOffset></wp:positionH>` +
    `<wp:positionV relativeFrom="${topFrom}"><wp:posOffset>${top * 12700}</wp:posOffset></wp:positionV>` +
    `<wp:extent cx="${80 * 12700}"/><w:txbxContent>${p(t(text))}</w:txbxContent></wp:anchor></w:drawing></w:r>`;
  // People place such boxes by hand: 100 and 101 have to count as one row, 200 and 210 as one
  // column.
  const cells = [box('Miete', 50, 100), box('700 €', 200, 101), box('Strom', 50, 120), box('85 €', 210, 120)];
  // Bullets in boxes of their own, 14 points before their texts, make a list and not a table of
  // two columns.
  const items = [box('•', 50, 300), box('eins', 64, 300), box('•', 50, 320), box('zwei', 64, 320)];
  // These two stand side by side but are measured from the column and not from the page, and
  // remain separate texts.
  const loose = [box('a', 50, 400, 'column'), box('b', 200, 400, 'column')];
  const read = (body: string[]) => outline(readDocx(docx({ body: p(body.join('')) })).blocks);
  expect(read([...cells, box('Hinweis', 50, 200), ...items])).toEqual([
    'table Miete|700 € / Strom|85 €',
    'p Hinweis',
    'ul 1 eins|zwei',
  ]);
  expect(read(loose)).toEqual(['p a', 'p b']);
  // The four boxes form a grid of two by two, 150 points apart across and 20 down. Down the page
  // they are measured from their paragraph, which they share, so that their rows are still known.
  const moving = ['a', 'b', 'c', 'd'].map((text, at) =>
    box(text, 50 + 150 * (at % 2), at < 2 ? 0 : 20, 'page', 'paragraph'),
  );
  expect(read(moving)).toEqual(['table a|b / c|d']);
});

test('text boxes of a Word page that stand above their paragraph are read before it', () => {
  const box = (text: string, from: string, top: number, wrap = 'wrapNone') =>
    '<w:r><w:drawing><wp:anchor xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing">' +
    `<wp:positionV relativeFrom="${from}"><wp:posOffset>${top * 12700}</wp:posOffset></wp:positionV>` +
    `<wp:extent cx="${80 * 12700}" cy="${20 * 12700}"/><wp:${wrap}/>` +
    `<w:txbxContent>${p(t(text))}</w:txbxContent></wp:anchor></w:drawing></w:r>`;
  // The paragraph has 4000 twentieths of a point before it, which is 200 points, and the page has
  // a margin of about 71. The address at 130 thus lies above the words, while the box at 780 lies
  // far below them.
  const address = [box('Frau Muster', 'page', 130), box('Fuß', 'page', 780), t('Kündigung')].join('');
  // In the later paragraph, the box at the same 130 points of the page isn't moved to the front.
  // The one 30 points above its paragraph is, and so is the last one, which has the text below it
  // instead of beside it. A box at the height of its paragraph comes after the text.
  const body = [
    p(''),
    p(address, '<w:spacing w:before="4000"/>'),
    p(
      box('auf der Seite', 'page', 130) + box('darüber', 'paragraph', -30) + box('daneben', 'paragraph', 0) + t('Text'),
    ),
    p(box('Hinweis', 'paragraph', 0, 'wrapTopAndBottom') + t('Ende')),
    '<w:sectPr><w:pgSz w:w="11906"/><w:pgMar w:top="1417" w:left="1417" w:right="1417"/></w:sectPr>',
  ];
  // The lines are cut behind "p ", which is the same for all of these paragraphs.
  expect(outline(readDocx(docx({ body: body.join('') })).blocks).map((line) => line.slice(2))).toEqual([
    'Frau Muster',
    'Kündigung',
    'Fuß',
    'darüber',
    'Text',
    'auf der Seite',
    'daneben',
    'Hinweis',
    'Ende',
  ]);
});

test('frames of an OpenDocument text that stand above their paragraph are read before it', () => {
  // "none" as the wrap means that no text runs beside the frame, which corresponds to the wrap
  // above and below in the Word test.
  const look = (name: string, from: string, wrap = 'parallel') =>
    `<style:style style:name="${name}"><style:graphic-properties style:vertical-pos="from-top" ` +
    `style:vertical-rel="${from}" style:wrap="${wrap}"/></style:style>`;
  const frame = (text: string, style: string, top: number) =>
    `<draw:frame draw:style-name="${style}" svg:y="${top}pt" svg:height="20pt">` +
    `<draw:text-box><text:p>${text}</text:p></draw:text-box></draw:frame>`;
  const body = [
    `<text:p/><text:p text:style-name="P">${frame('Frau Muster', 'page', 130)}Kündigung</text:p>`,
    `<text:p>${frame('auf der Seite', 'page', 130)}${frame('darüber', 'text', -30)}${frame('daneben', 'text', 0)}Text</text:p>`,
    `<text:p>${frame('Hinweis', 'across', 0)}Ende</text:p>`,
  ].join('');
  // The space above this paragraph pushes it below the address frame, as the 200 points do in
  // Word. The order expected is the same, so both readers have to judge alike.
  const low = '<style:style style:name="P"><style:paragraph-properties fo:margin-top="200pt"/></style:style>';
  const styles = low + look('page', 'page') + look('text', 'paragraph') + look('across', 'paragraph', 'none');
  const { blocks } = readOdt(odf(`${styles}<office:body><office:text>${body}</office:text></office:body>`));
  const expected = ['Frau Muster', 'Kündigung', 'darüber', 'Text', 'auf der Seite', 'daneben', 'Hinweis', 'Ende'];
  expect(outline(blocks)).toEqual(expected.map((text) => `p ${text}`));
});

test('PowerPoint: text that fills the columns of its box stands in them', () => {
  const lines = ['a', 'b', 'c', 'd'].map((text) => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`);
  // Takes the first `count` lines into a box with two columns and returns the place, the width and
  // the text of what comes out.
  const box = (count: number) => {
    const shapes = shape('', '', frame(0, 90)).replace(
      /<p:txBody>.*<\/p:txBody>/,
      () => `<p:txBody><a:bodyPr numCol="2"/>${lines.slice(0, count).join('')}</p:txBody>`,
    );
    return readPptx(pptx([{ shapes }])).slides[0].items.map((item) =>
      item.kind === 'text'
        ? [item.box.x, item.box.w, item.paragraphs.map(({ runs }) => joinRunText(runs)).join('')]
        : [],
    );
  };
  const [x, width] = box(2)[0] as number[];
  // Two lines fit into the first column, so the box stays whole, in its full width. Four lines
  // fill it, and the box is split into two halves of two lines each. The place and the width are
  // read from the first result, since they don't have to be those of the frame.
  expect(box(2)).toEqual([[x, width, 'ab']]);
  expect(box(4)).toEqual([
    [x, width / 2, 'ab'],
    [x + width / 2, width / 2, 'cd'],
  ]);
});

test('PowerPoint: the footer has no bullet, and the slide’s own number doesn’t stand beside that of the page', () => {
  const master = '<p:txStyles><p:bodyStyle><a:lvl1pPr><a:buChar/></a:lvl1pPr></p:bodyStyle></p:txStyles>';
  const shapes = ['body', 'ftr', 'sldNum'].map((type) => shape(type, `<p:ph type="${type}"/>`, frame(0, 9))).join('');
  // The fixture has no argument for the text styles of the master, so the finished package is
  // opened, the styles are put in behind the common slide data, and it is packed again.
  const parts = unzipSync(pptx([{ shapes }]));
  const path = 'ppt/slideMasters/m.xml';
  const styled = new TextDecoder().decode(parts[path]).replace('</p:cSld>', `</p:cSld>${master}`);
  const { slides } = readPptx(zip({ ...parts, [path]: styled }));
  expect(slides[0].items).toMatchObject([
    { paragraphs: [{ bullet: '•', runs: [{ text: 'body' }] }] },
    { paragraphs: [{ runs: [{ text: 'ftr' }] }] },
  ]);
  // toMatchObject() passes over properties that it isn't told of, so a bullet at the footer would
  // go unnoticed above.
  expect(slides[0].items[1]).not.toHaveProperty('paragraphs.0.bullet');
});

test('PowerPoint: what the master prints on every slide shows, its sample texts don’t', () => {
  const number = '</a:r><a:fld type="slidenum"><a:t>&lt;number&gt;</a:t></a:fld>';
  const master =
    shape('Muster AG, Folie ', '', frame(0, 10)).replace('</a:r>', number) +
    shape('Titel hinzufügen', '<p:ph type="title"/>', frame(0, 10));
  const { slides } = readPptx(
    pptx([{ shapes: shape('Eins', '', frame(0, 10)) }, { shapes: shape('Zwei', '', frame(0, 10)) }], '', master),
  );
  // A slide may have no backdrop, hence the default. What the master prints comes first, as it
  // lies behind the slide's own shapes.
  const texts = slides.map(({ backdrop = [], items }) =>
    [...backdrop, ...items].map((item) => item.kind === 'text' && joinRunText(item.paragraphs[0].runs)),
  );
  expect(texts).toEqual([
    ['Muster AG, Folie 1', 'Eins'],
    ['Muster AG, Folie 2', 'Zwei'],
  ]);
  // The second backdrop counts as a repetition although its number differs from the first.
  expect(slides.map(({ repeatsBackdrop }) => repeatsBackdrop)).toEqual([false, true]);
});

test('pictures keep what was cut off and how they were turned', () => {
  // The frame is 100 by 200 points around the middle (50, 100), and turned by 5400000 ÷ 60000 = 90
  // degrees. The box is given as it lies before the picture is turned into place: 200 by 100
  // around the same middle, so from -50 and 50. The cuts are in the order left, top, right,
  // bottom, as parts of one.
  const shapes =
    '<p:pic><p:blipFill><a:blip r:embed="img"/><a:srcRect l="50000" b="25000"/></p:blipFill>' +
    '<p:spPr><a:xfrm rot="5400000"><a:off x="0" y="0"/><a:ext cx="1270000" cy="2540000"/></a:xfrm></p:spPr></p:pic>';
  const bytes = pptx([{ shapes }], '', '', { img: '../media/a.png' }, { 'ppt/media/a.png': PIXEL });
  expect(readPptx(bytes).slides[0].items).toMatchObject([
    { box: { x: -50, y: 50, w: 200, h: 100 }, view: { cut: [0.5, 0, 0, 0.25], turns: 1 } },
  ]);
});

test('PowerPoint: pictures show also in placeholders, as the fill of a shape and in place of an embedded file', () => {
  const fill = '<a:blip r:embed="img"/>';
  // Three ways to a picture, told apart by their places: the first takes its frame from the
  // layout, the second is a shape that the picture fills, the third stands in for an embedded
  // file. The frame of the last one has no size, so the place of the picture inside it counts.
  const shapes =
    `<p:pic><p:nvPicPr><p:nvPr><p:ph type="pic" idx="13"/></p:nvPr></p:nvPicPr><p:blipFill>${fill}</p:blipFill><p:spPr/></p:pic>` +
    `<p:sp><p:spPr>${frame(2, 20)}<a:blipFill>${fill}<a:stretch/></a:blipFill></p:spPr></p:sp>` +
    `<p:graphicFrame><p:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></p:xfrm><p:oleObj>` +
    `<p:pic><p:blipFill>${fill}</p:blipFill><p:spPr>${frame(3, 30)}</p:spPr></p:pic></p:oleObj></p:graphicFrame>`;
  const layout = shape('', '<p:ph type="pic" idx="13"/>', frame(1, 10));
  const bytes = pptx([{ shapes }], layout, '', { img: '../media/a.png' }, { 'ppt/media/a.png': PIXEL });
  expect(readPptx(bytes).slides[0].items).toMatchObject([
    { kind: 'image', box: { x: 1, w: 10 } },
    { kind: 'image', box: { x: 2, w: 20 } },
    { kind: 'image', box: { x: 3, w: 30 } },
  ]);
});

test('lines to write on are drawn as long as their tabs; other tabs keep columns apart', () => {
  const tab = (look = '') => `<w:r><w:rPr>${look}</w:rPr><w:tab/></w:r>`;
  // Places are given in points and written in twentieths of a point, as Word does.
  const stops = (...all: [at: number, kind: string, leader: string][]) =>
    `<w:tabs>${all.map(([at, kind, leader]) => `<w:tab w:val="${kind}" w:pos="${at * 20}" w:leader="${leader}"/>`).join('')}</w:tabs>`;
  const toEdge = stops([450, 'right', 'underscore']);
  const underlined = '<w:u w:val="single"/>';
  // A tab with a leader and nothing behind it is a line to write on, also if the leader is of
  // dots. Between two words, as before the price, it only leads the eye and becomes a blank.
  // Without any stop, an underlined tab ends at 35.4 points. Underlined blanks become a few
  // underscores. In the last one the words are underlined as well, so the tab is part of a
  // heading.
  const body = [
    p(`${t('Name:')}${tab()}`, toEdge),
    p(`${tab()}${t(' ')}${tab()}`, stops([200, 'left', 'underscore'], [450, 'left', 'dot'])),
    p(`${t('Wasser')}${tab()}${t('2,50')}`, stops([450, 'right', 'dot'])),
    p(`${t('Ort')}${tab()}${t('Datum')}`, stops([200, 'left', 'none'])),
    p(`${t('BIC')}${tab(underlined)}`),
    p(`${t('Amt:')}${t('          ', underlined)}`),
    p(`${t('1.', underlined)}${tab(underlined)}${t('Beginn', underlined)}`),
  ];
  // Prints the place where a line ends instead of its text, so that lines show as numbers and
  // words as words.
  const fills = ({ blocks }: { blocks: FlowBlock[] }) =>
    blocks.map((block) => (block.kind === 'paragraph' ? block.runs.map(({ text, fillTo }) => fillTo ?? text) : []));
  expect(fills(readDocx(docx({ body: body.join('') })))).toEqual([
    ['Name:', 450],
    [200, ' ', 450],
    ['Wasser', ' ', '2,50'],
    ['Ort', ' ', 'Datum'],
    ['BIC', 35.4],
    ['Amt:______'],
    ['1.', ' ', 'Beginn'],
  ]);
  const style =
    '<style:style style:name="L"><style:paragraph-properties><style:tab-stops><style:tab-stop style:position="450pt" ' +
    'style:type="right" style:leader-style="solid" style:leader-text="_"/></style:tab-stops></style:paragraph-properties></style:style>';
  const line = '<office:text><text:p text:style-name="L">Name:<text:tab/></text:p></office:text>';
  expect(fills(readOdt(odf(`${style}${line}`)))).toEqual([['Name:', 450]]);
});

test('captions stay below their lines where people have put them there with blanks, but not in narrow cells', () => {
  // Two lines of 20 underscores with ten blanks between them. The blanks of the caption are there
  // just to bring "Mieter" below the second line.
  const lines = ['_'.repeat(20), '_'.repeat(20)].join(' '.repeat(10));
  const caption = `Vermieter${' '.repeat(32)}Mieter`;
  const cell = `<w:tbl><w:tr><w:tc>${p(t(caption))}</w:tc></w:tr></w:tbl>`;
  const { blocks } = readDocx(docx({ body: p(t(lines)) + p(t(caption)) + cell }));
  const [drawn, named] = blocks.map((block) => (block.kind === 'paragraph' ? block.runs : []));
  const [first, gap, second] = drawn;
  const place = named[1].tabStops![0].at;
  expect(named.map(({ text }) => text)).toEqual(['Vermieter', ' ', 'Mieter']);
  // The widths depend on the font, so the test compares places rather than numbers: the first line
  // ends before the second begins, and "Mieter" begins behind the first line and before the second
  // one's end.
  expect(first.fillTo).toBeLessThan(gap.tabStops![0].at);
  expect(place).toBeGreaterThan(first.fillTo!);
  expect(place).toBeLessThan(second.fillTo!);
  // In a cell the blanks would tear the text apart, so they shrink to one.
  expect(JSON.stringify(blocks[2])).toContain('Vermieter Mieter');

  const written = '<office:text><text:p>____ <text:s text:c="9"/>____</text:p></office:text>';
  // The ten blanks are written as one real blank and an element that counts nine. They have to
  // work as one gap between two drawn lines.
  expect(readOdt(odf(written)).blocks).toMatchObject([{ runs: [{ text: '_' }, { text: ' ' }, { text: '_' }] }]);
});

test('the boxes of a checklist stay boxes', () => {
  // The bullet is 0x71 in Wingdings, three places behind 0x6e, and gives "☐". This makes the item
  // an open task, and `done` says so instead of a label.
  const numbering =
    '<w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/><w:lvlText w:val="\uf071"/>' +
    '<w:rPr><w:rFonts w:ascii="Wingdings"/></w:rPr></w:lvl></w:abstractNum>' +
    '<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>';
  const word = docx({ body: numbered('Ausweis', 1) + p(t('frei')), numbering });
  const style =
    '<text:list-style style:name="L"><text:list-level-style-bullet text:level="1" text:bullet-char="☐"/></text:list-style>';
  const list = '<text:list text:style-name="L"><text:list-item><text:p>Ausweis</text:p></text:list-item></text:list>';
  for (const { blocks } of [readDocx(word), readOdt(odf(`${style}<office:text>${list}</office:text>`))]) {
    expect(blocks[0]).toMatchObject({ kind: 'list', items: [[{ text: 'Ausweis' }]], done: [false] });
  }
});

test('bullets stay where they say what is part of an offer and what isn’t', () => {
  const level = (id: number, sign: string) =>
    `<w:abstractNum w:abstractNumId="${id}"><w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/><w:lvlText w:val="${sign}"/>` +
    `<w:rPr><w:rFonts w:ascii="Wingdings"/></w:rPr></w:lvl></w:abstractNum>` +
    `<w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`;
  // 0xfc gives "✓" and 0xfb "✗". Both lists are bullets, but they have to stay two blocks whose
  // labels tell them apart, or "Strom" would seem to be part of the offer.
  const numbering = level(1, '\uf0fc') + level(2, '\uf0fb');
  const word = docx({ body: numbered('Reinigung', 1) + numbered('Strom', 2), numbering });
  // The heavier "✔" comes out as the plain "✓", since bulletSign() maps the forms of a tick to
  // one. The sign also serves as the name of its style.
  const styles = Array.from(
    '✔✗',
    (sign) =>
      `<text:list-style style:name="${sign}"><text:list-level-style-bullet text:level="1" text:bullet-char="${sign}"/></text:list-style>`,
  );
  const list = (sign: string, text: string) =>
    `<text:list text:style-name="${sign}"><text:list-item><text:p>${text}</text:p></text:list-item></text:list>`;
  const odt = odf(`${styles.join('')}<office:text>${list('✔', 'Reinigung')}${list('✗', 'Strom')}</office:text>`);
  for (const { blocks } of [readDocx(word), readOdt(odt)]) {
    expect(blocks).toMatchObject([{ labels: ['✓'] }, { labels: ['✗'] }]);
  }
  const item = (sign: string, text: string) =>
    `<a:p><a:pPr><a:buFont typeface="Wingdings"/><a:buChar char="${sign}"/></a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`;
  // Here the bullets are typed as letters in the font of signs. "§" is 0xa7 and gives a simple dot
  // in Wingdings, which says nothing and becomes the ordinary bullet.
  const body = `<p:txBody>${item('ü', 'Reinigung')}${item('û', 'Strom')}${item('§', 'Text')}</p:txBody>`;
  const shapes = `<p:sp><p:spPr>${frame(0, 9)}</p:spPr>${body}</p:sp>`;
  expect(readPptx(pptx([{ shapes }])).slides[0].items).toMatchObject([
    { paragraphs: [{ bullet: '✓' }, { bullet: '✗' }, { bullet: '•' }] },
  ]);
});

test('text that is set in capitals reads so', () => {
  const styles = '<w:style w:styleId="C"><w:name w:val="heading 1"/><w:rPr><w:caps/></w:rPr></w:style>';
  const body = p(t('Satzung'), '<w:pStyle w:val="C"/>') + p(t('Straße ', '<w:caps/>') + t('5 m'));
  // The first name closes its quotation mark and brings the family of the style along, so that one
  // template makes a style for paragraphs and one without a family.
  const odfStyles = ['h" style:family="paragraph', 't'].map(
    (name) => `<style:style style:name="${name}"><style:text-properties fo:text-transform="uppercase"/></style:style>`,
  );
  const text =
    '<text:h text:style-name="h" text:outline-level="1">Satzung</text:h>' +
    '<text:p><text:span text:style-name="t">Straße </text:span>5 m</text:p>';
  for (const { blocks } of [
    readDocx(docx({ body, styles })),
    readOdt(odf(`${odfStyles.join('')}<office:text>${text}</office:text>`)),
  ]) {
    // The "ß" stays a small letter. Plain upper-casing in JavaScript would make "STRASSE" of it,
    // and change the spelling of names and addresses.
    expect(outline(blocks)).toEqual(['h1 SATZUNG', 'p STRAßE 5 m']);
  }
  const shapes = shape('Satzung', '', frame(0, 9)).replace('<a:r>', '<a:r><a:rPr cap="all"/>');
  expect(readPptx(pptx([{ shapes }])).slides[0].items).toMatchObject([
    { paragraphs: [{ runs: [{ text: 'SATZUNG' }] }] },
  ]);
});

test('OpenDocument text: the tick boxes of a form stay', () => {
  // Both prefixes stand for a made-up namespace, so the reader has to go by the local names and
  // the end of the type.
  const box = (inner: string) =>
    `<f:fieldmark xmlns:f="urn:f" xmlns:field="urn:f" field:type="vnd.oasis.opendocument.field.FORMCHECKBOX">${inner}</f:fieldmark>`;
  const ticked = box('<field:param field:name="Checkbox_Checked" field:value="true"/>');
  const { blocks } = readOdt(odf(`<office:text><text:p>ja ${ticked} nein ${box('')}</text:p></office:text>`));
  expect(outline(blocks)).toEqual(['p ja ☒ nein ☐']);
});

test('OpenDocument text: what was cut off a picture stays out of sight', () => {
  // The sides of the clip go from the top to the right, the bottom and the left, while a view
  // begins at the left. So the second value here has to come out as the third one there.
  const style =
    '<style:style style:name="f"><style:graphic-properties fo:clip="rect(0pt, 0.375pt, 0pt, 0pt)"/></style:style>';
  const frame = '<text:p><draw:frame draw:style-name="f"><draw:image xlink:href="a.png"/></draw:frame></text:p>';
  const { blocks } = readOdt(odf(`${style}<office:text>${frame}</office:text>`, { 'a.png': PIXEL }));
  // One pixel is 0.75 points wide.
  expect(blocks).toMatchObject([{ kind: 'image', view: { cut: [0, 0, 0.5, 0] } }]);
});

test('Word: the numbers of a chart stay as a table', () => {
  const values = (name: string, kind: string, ...texts: string[]) =>
    `<c:${name}><c:${kind}>${texts.map((text, at) => `<c:pt idx="${at}"><c:v>${text}</c:v></c:pt>`).join('')}</c:${kind}></c:${name}>`;
  const chart =
    '<c:chartSpace xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">' +
    '<c:chart><c:title><a:p><a:r><a:t>Umsatz</a:t></a:r></a:p></c:title><c:ser>' +
    `${values('tx', 'strCache', '2024')}${values('cat', 'strCache', 'Nord', 'Süd')}${values('val', 'numCache', '1.5', '2')}` +
    '</c:ser></c:chart></c:chartSpace>';
  const body =
    '<w:p><w:r><w:drawing><c:chart xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" r:id="c"/></w:drawing></w:r></w:p>';
  const parts = { targets: { c: 'charts/c.xml' }, others: { 'word/charts/c.xml': chart } };
  // Inside a cell there is no room for a table, so the title and the numbers become part of its
  // text. On a page of its own paragraph, the same chart gives a title and a table.
  const inCell = readDocx(docx({ body: `<w:tbl><w:tr><w:tc>${body}</w:tc></w:tr></w:tbl>`, ...parts }));
  expect(joinRunText((inCell.blocks[0] as FlowTable).rows[0][0].runs)).toContain('Umsatz');
  const { blocks } = readDocx(docx({ body, ...parts }));
  const [title, table] = blocks;
  expect(title).toMatchObject({ runs: [{ text: 'Umsatz' }] });
  // The series make the columns and the categories the rows, so the corner is empty. The numbers
  // are stored with a point and shown with a comma.
  expect((table as FlowTable).rows.map((row) => row.map(({ runs }) => joinRunText(runs)))).toEqual([
    ['', '2024'],
    ['Nord', '1,5'],
    ['Süd', '2'],
  ]);
});

// In one line, brackets have to say what the layout said before: without them "a+b/2" would divide
// only b, and "1/2gh" could be read as one over all the rest. Digits are raised or lowered as
// signs of their own, whereas a letter below stays behind an underscore. A bracket that isn't
// named is the round one, hence "[a, b)".
test.each([
  ['<m:f><m:num>1</m:num><m:den>2</m:den></m:f>', '1/2'],
  ['<m:f><m:num>a+b</m:num><m:den>2</m:den></m:f>', '(a+b)/2'],
  ['<m:sSup><m:e>10</m:e><m:sup>-3</m:sup></m:sSup>', '10⁻³'],
  ['<m:sSubSup><m:e>x</m:e><m:sub>i</m:sub><m:sup>2</m:sup></m:sSubSup>', 'x_i²'],
  ['<m:m><m:mr><m:e>1</m:e><m:e>2</m:e></m:mr><m:mr><m:e>3</m:e><m:e>4</m:e></m:mr></m:m>', '1 2; 3 4'],
  ['<m:eqArr><m:e>a=1</m:e><m:e>b=2</m:e></m:eqArr>', 'a=1; b=2'],
  ['<m:func><m:fName>sin</m:fName><m:e>x</m:e></m:func>', 'sin x'],
  ['<m:limLow><m:e>lim</m:e><m:lim>n</m:lim></m:limLow>', 'lim_n'],
  ['<m:f><m:num>1</m:num><m:den>2</m:den></m:f><m:r>gh</m:r>', '(1/2)gh'],
  ['<m:rad><m:deg/><m:e>a+b</m:e></m:rad>', '√(a+b)'],
  ['<m:d><m:dPr><m:begChr m:val="["/></m:dPr><m:e>a</m:e><m:e>b</m:e></m:d>', '[a, b)'],
  ['<m:nary><m:naryPr><m:chr m:val="∑"/></m:naryPr><m:sub>1</m:sub><m:sup>n</m:sup><m:e>k</m:e></m:nary>', '∑₁ⁿ k'],
])('Word: a formula keeps its sense in one line: %s', (formula, text) => {
  // The formulas are written short, and each text between two tags gets the run and text elements
  // here that Word puts around it: "10" becomes a run that holds the text "10".
  const inner = formula.replace(/>([^<>]+)</g, '><m:r><m:t>$1</m:t></m:r><');
  const math = 'xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"';
  const { blocks } = readDocx(docx({ body: `<w:p><m:oMath ${math}>${inner}</m:oMath></w:p>` }));
  expect(outline(blocks)).toEqual([`p ${text}`]);
});

test('OpenDocument text: formulas and the numbers of charts stay', () => {
  const object = (name: string) => `<text:p><draw:frame><draw:object xlink:href="./${name}"/></draw:frame></text:p>`;
  // The annotation repeats the formula in another notation. It isn't shown by a browser, and would
  // double the formula if it were read as text.
  const math =
    '<math xmlns="http://www.w3.org/1998/Math/MathML"><semantics><mrow><mi>E</mi><mo>=</mo><mi>m</mi>' +
    '<msup><mi>c</mi><mn>2</mn></msup></mrow><annotation>E = m c^2</annotation></semantics></math>';
  // "$1" keeps everything up to the last cell of the row, as the pattern below takes as much as it
  // can. That cell gets a value besides its text, and comes out as "1,5".
  const number = '$1<table:table-cell office:value-type="float" office:value="1.5"';
  const cells = (...texts: string[]) =>
    `<table:table-row>${texts.map((one) => `<table:table-cell><text:p>${one}</text:p></table:table-cell>`).join('')}</table:table-row>`;
  const chart =
    '<a xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0" xmlns:table="urn:oasis:names:tc:opendocument:xmlns:table:1.0" ' +
    'xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0"><office:chart>' +
    `<table:table>${cells('', '2024')}${cells('Nord', '1.5').replace(/(.*)<table:table-cell/, number)}</table:table></office:chart></a>`;
  const text = `<office:text>${object('F')}${object('C')}</office:text>`;
  const { blocks } = readOdt(odf(text, { 'F/content.xml': math, 'C/content.xml': chart }));
  expect(outline(blocks)).toEqual(['p E=mc²', 'table |2024 / Nord|1,5']);
});

test('OpenDocument slides: cells beside merged ones stay in their columns', () => {
  const cell = (text: string, rest = '') => `<table:table-cell ${rest}><text:p>${text}</text:p></table:table-cell>`;
  // "Basis" covers the first cell of the second row, which has to stay as an empty one, so that
  // "brutto" remains below "netto". The cell covered from the left in the last row is part of
  // "gratis" and gives none.
  const rows = [
    cell('Basis', 'table:number-rows-spanned="2"') + cell('netto') + cell('9,99 €'),
    `<table:covered-table-cell/>${cell('brutto')}${cell('11,89 €')}`,
    `${cell('gratis', 'table:number-columns-spanned="2"')}<table:covered-table-cell/>${cell('0,00 €')}`,
  ].map((cells) => `<table:table-row>${cells}</table:table-row>`);
  const place = 'svg:x="1in" svg:y="1in" svg:width="4in" svg:height="1in"';
  const frame = `<draw:frame ${place}><table:table>${rows.join('')}</table:table></draw:frame>`;
  const [item] = readOdp(odf(`<draw:page>${frame}</draw:page>`)).slides[0].items;
  expect(outline([item as FlowTable])).toEqual(['table Basis|netto|9,99 € / |brutto|11,89 € / gratis|0,00 €']);
});

test('OpenDocument: turned pictures stay turned', () => {
  // The angle counts against the clock, so the negative quarter is one turn clockwise. The frame
  // of 144 by 72 points turns around its corner at (216, 72) and then reaches 72 points to the
  // left and 144 down, which gives the box from 144 and 72.
  const place = 'svg:width="2in" svg:height="1in" draw:transform="rotate (-1.5707963) translate (3in 1in)"';
  const frame = `<draw:frame ${place}><draw:image xlink:href="Pictures/a.png"/></draw:frame>`;
  const others = { 'Pictures/a.png': PIXEL };
  const [image] = readOdp(odf(`<draw:page>${frame}</draw:page>`, others)).slides[0].items;
  expect(image).toMatchObject({ kind: 'image', view: { turns: 1 } });
  const { x, y, w, h } = (image as { box: Record<'x' | 'y' | 'w' | 'h', number> }).box;
  // The angle in the file is cut off after some digits, so the places are not quite whole numbers.
  expect([x, y, w, h].map(Math.round)).toEqual([144, 72, 72, 144]);
  const { blocks } = readOdt(odf(`<office:text><text:p>${frame}</text:p></office:text>`, others));
  expect(blocks).toMatchObject([{ kind: 'image', width: 72, view: { turns: 1 } }]);
});

test('OpenDocument slides: frames, groups and pictures', () => {
  // The four measures come in three units on purpose: 1in, 72pt and 2.54cm are the same length.
  const at = 'svg:x="1in" svg:y="72pt" svg:width="2.54cm" svg:height="1in"';
  const items =
    `<draw:frame presentation:class="title" ${at}><draw:text-box><text:p>Titel</text:p></draw:text-box></draw:frame>` +
    `<draw:g><draw:rect ${at}><text:p>Kasten</text:p></draw:rect></draw:g>` +
    `<draw:frame ${at}><draw:image xlink:href="Pictures/a.png"/></draw:frame>`;
  const { slides } = readOdp(odf(`<draw:page>${items}</draw:page>`, { 'Pictures/a.png': PIXEL }));
  expect(slides[0].items).toMatchObject([
    { kind: 'text', title: true, box: { x: 72, y: 72 }, paragraphs: [{ size: 36 }] },
    { kind: 'text', paragraphs: [{ runs: [{ text: 'Kasten' }], size: 18 }] },
    { kind: 'image', type: 'png' },
  ]);
  // The centimetres are converted with a fraction, so the width may miss 72 by a hair.
  expect(slides[0].items[0].box.w).toBeCloseTo(72);
});

test('HTML: blocks, nested lists and cells; nothing runs together', () => {
  // End tags are missing in many places, as in real pages. The numbered list and the bullets below
  // "a" become one nested list, the navigation and the script are dropped, a line break splits the
  // paragraph, and the two paragraphs of a cell are kept apart by a line separator.
  const page = readHtml(`<title>T</title><body><h2>A <b>b</b></h2>vorn<p align=right>rechts<br>unten</p><nav>weg</nav>
    <ul><li>a<ol start=4><li>b</ol><ul><li>d<ul><li>e</ul></ul><li>c</ul><table><tr><th>K<td><p>Anna</p><p>Meier</p></table><script>weg</script>
    <a href="datei.html">x</a><a href="mailto:a@b.de">y</a>`);
  expect(page.title).toBe('T');
  expect(outline(page.blocks)).toEqual([
    'h2 A b',
    'p vorn',
    'p rechts',
    'p unten',
    'ul 1 a(ol 4 b|d(ul 1 e))|c',
    'table K|Anna\u2028Meier',
    'p xy',
  ]);
});

test('HTML: text in a font element, a form around the whole page and hidden text', () => {
  const read = (body: string) => outline(readHtml(body).blocks);
  // The short form beside other text is left out with its field texts, while in the next case the
  // form holds the whole page and has to be read.
  expect(
    read(
      '<p>a</p><form>weg</form><p hidden>weg</p>b<span style="display: none">weg</span><i style="visibility:hidden">weg</i>',
    ),
  ).toEqual(['p a', 'p b']);
  expect(read('<form><font><h1>A</h1><b><p>b</p></b><table><tr><td>c</table></font></form>')).toEqual([
    'h1 A',
    'p b',
    'table c',
  ]);
});

test('HTML: a page whose text stands in a form beside its head is read with it', () => {
  // About 1700 characters, against one word outside the form. That much text makes the form part
  // of the page.
  const text = 'Der Vertrag gilt ab sofort. '.repeat(60).trim();
  expect(outline(readHtml(`<p>Kopf</p><form><p>${text}</p></form>`).blocks)).toEqual(['p Kopf', `p ${text}`]);
});

test('Markdown: the cells of a table written as on a web page stay apart', () => {
  expect(outline(readMarkdown('10<sup>3</sup> g').blocks)).toEqual(['p 10³ g']);
  // The empty line within the table ends a block of HTML by the rules of Markdown, so the table
  // arrives in two parts. They have to be joined before the cells can be read, and the emphasis
  // behind the table is Markdown again.
  const { blocks } = readMarkdown('Preise:\n<table>\n<tr><td>Nagel</td>\n\n<td>1 €</td></tr>\n</table>\n*Ende*');
  expect(outline(blocks)).toEqual(['p Preise:', 'table Nagel|1 €', 'p Ende']);
});

test.each([
  ['<p>offen<dialog>weg</dialog><video>weg</video><datalist><option>weg</datalist>', 'p offen'],
  ['<p>Anteil <math><mfrac><mn>1</mn><mn>2</mn></mfrac></math>', 'p Anteil 1/2'],
  ['<p><input type=checkbox checked>Protokoll', 'p ☒ Protokoll'],
  ['<p>Der Preis ist <q>netto</q>.', 'p Der Preis ist „netto“.'],
  ['<p><span style="max-height:0px;overflow:hidden">Vorschau</span>Hallo', 'p Hallo'],
  ['<p><span style="height:0; padding-bottom:50%; overflow:hidden">Film</span>', 'p Film'],
  ['<div style="font-size:1px;line-height:1px">Vorschau</div><p>Hallo', 'p Hallo'],
  ['<div style="font-size:0"><a style="font-size:14px">Zur Rechnung</a></div>', 'p Zur Rechnung'],
  ['<ol reversed><li>b<li>a</ol>', 'ol 2 b|1.a'],
])('HTML: what a browser shows of %s', (page, expected) => {
  // Each page has to give exactly one block. Telling cases are the pairs: a height of 0 hides its
  // text, but not if a padding gives it room; a font size of 0 hides the text itself, but not a
  // link within that has its own size. The reversed list begins with 2 and labels the next item
  // "1.".
  expect(outline(readHtml(page).blocks)).toEqual([expected]);
});

test('HTML: a mail made of tables keeps its headings, the table in it and the numbers of its lists', () => {
  const items = '<table><tr><th>Artikel<th>Preis<tr><td>Schraube<td>9,99 €</table>';
  // The list begins with 2, so its first label is "b."; the value 5 of the second item gives "e.".
  const copy = '<p class="phone">doppelt</p><ol type="a" start="2"><li>x<li value="5">y</ol>';
  // The rule for narrow screens would show the doubled paragraph again. pageRules() keeps only the
  // plain style rules on the top level of the sheet, so it doesn't count. The heading hides a word
  // by clipping it to nothing.
  const style =
    '<style>b { clip: rect(0, 0, 0, 0) } .phone { display: none } @media (max-width: 600px) { .phone { display: block } }</style>';
  const page = `${style}<table><tr><td><table><tr><td><h1>Danke<b>weg</b></h1>${items}${copy}</table><td>Hilfe</table>`;
  const { blocks } = readHtml(page);
  // The tables that arrange the mail are dissolved into their contents, cell after cell, while the
  // one with the articles inside them stays a table.
  expect(outline(blocks)).toEqual(['h1 Danke', 'table Artikel|Preis / Schraube|9,99 €', 'ol 2 b.x|e.y', 'p Hilfe']);
});

test('words that a page’s style sheet writes are text, its icons and what only pointing at them shows are not', () => {
  // The first paragraph gets an icon instead of the euro sign, as the longer selector wins, and
  // signs from the private area are no text. "Tipp: " is text, but "Klick" needs a pointer over it
  // and "Kopiert" is transparent.
  const styles = `<style>.p::after { content: "\\20AC" } .p:first-child::after, b::before { content: "\\f007" }
    i::before { content: "Tipp: " } i:hover::before { content: "Klick" } u::after { content: "Kopiert"; opacity: 0 }</style>`;
  const page = `${styles}<div><p class="p">Gratis</p><p class="p">12,50 </p></div><p><b>Anna</b> <i>neu</i> <u>Nr. 5</u></p>`;
  expect(outline(readHtml(page).blocks)).toEqual(['p Gratis', 'p 12,50 €', 'p Anna Tipp: neu Nr. 5']);
});

test('HTML: amounts keep the sign that only a style sheet gives them', () => {
  // The rule also puts the dash before the paragraph itself, where it stands before a word and is
  // mere decoration. Before the amount it changes what is said, so only that one stays.
  const page = '<style>.out::before, p::before { content: "-" }</style><p>Miete <b class="out">850,00 €</b></p>';
  expect(outline(readHtml(page).blocks)).toEqual(['p Miete -850,00 €']);
});

test('HTML: lists are numbered as their styles say', () => {
  // The last style writes its numbers itself, as content before the items, after switching the
  // usual ones off. The label then has to come from the counters, in the form that the content
  // names.
  const styles =
    '<style>.k { list-style: upper-roman } .d { list-style-type: none } ' +
    '.d > li::before { content: counter(lst-1) "." counter(lst-2, lower-latin) ". " }</style>';
  const page =
    '<ol style="list-style-type: lower-alpha"><li>a<li style="list-style-type: decimal">b</ol><ol class="k"><li>c</ol>' +
    '<ol class="d"><li>d</ol><ol style="list-style: none"><li>e</ol>';
  expect(outline(readHtml(styles + page).blocks)).toEqual(['ol 1 a.a|b', 'ol 1 I.c', 'ol 1 a.d', 'ol 1 e']);
  // The outline prints an empty label like a missing one. A list with its numbers switched off
  // needs the empty label, or it would be numbered in the PDF.
  expect(readHtml(page).blocks.at(-1)).toMatchObject({ labels: [''] });
});

test('HTML: cells that reach into further rows keep the columns in line', () => {
  const { blocks } = readHtml('<table><tr><td rowspan=2>a<td>b<tr><td>c<tr><td>d<td>e</table>');
  expect(outline(blocks)).toEqual(['table a|b / |c / d|e']);
});

test('HTML: the declared character set counts', () => {
  // Each letter has a code below 256, so its code is its byte, and "ü" is the single byte 0xfc.
  // Read as UTF-8, that would be no valid text.
  const latin = Uint8Array.from('<meta charset=windows-1252>Gr\u00fc\u00dfe', (letter) => letter.charCodeAt(0));
  expect(decodeHtml(latin)).toContain('Grüße');
  expect(decodeHtml(new TextEncoder().encode('<meta charset="utf-8">Grüße'))).toContain('Grüße');
});

test('slides: labels keep their direction, and fields say the number of their slide', () => {
  // The box is 10 points wide and 100 high. `place` takes a rotation of the whole shape, `body`
  // the direction of the text within it.
  const shape = (place: string, body: string, text: string) =>
    `<p:sp><p:spPr><a:xfrm ${place}><a:off x="0" y="0"/><a:ext cx="127000" cy="1270000"/></a:xfrm></p:spPr>` +
    `<p:txBody><a:bodyPr ${body}/><a:p>${text}</a:p></p:txBody></p:sp>`;
  const field = '<a:fld type="slidenum"><a:t>&lt;number&gt;</a:t></a:fld>';
  const shapes = shape('', 'vert="vert270"', '<a:r><a:t>Umsatz</a:t></a:r>') + shape('rot="5400000"', '', field);
  // A label whose text runs upwards gets a box as if it were not turned: 100 by 10 around the same
  // middle, (5, 50), so from -45 and 45. If the whole shape is turned, its box stays as the file
  // gives it.
  const upright = { x: -45, y: 45, w: 100, h: 10 };
  const narrow = { x: 0, y: 0, w: 10, h: 100 };
  // The first slide is empty, so that the field has to read 2. Its own text in the file,
  // "<number>", must not show.
  expect(readPptx(pptx([{ shapes: '' }, { shapes }])).slides[1].items).toMatchObject([
    { box: upright, turned: 270 },
    { box: narrow, turned: 90, paragraphs: [{ runs: [{ text: '2' }] }] },
  ]);

  const frame = (look: string, text: string) =>
    `<draw:frame svg:width="10pt" svg:height="100pt" ${look}><draw:text-box><text:p>${text}</text:p></draw:text-box></draw:frame>`;
  const place = 'svg:x="0pt" svg:y="0pt"';
  const styles = '<style:style style:name="V"><style:paragraph-properties style:writing-mode="tb-rl"/></style:style>';
  const number = '<text:page-number>&lt;number&gt;</text:page-number>';
  const footer = '<presentation:footer-decl presentation:name="f">Muster AG</presentation:footer-decl>';
  // Four ways in one page: a direction of writing in the style, a turned frame, an angle of the
  // text within a shape, and the footer, whose words stand in a declaration that the page names.
  const page = `<draw:page draw:master-page-name="M" presentation:use-footer-name="f">${
    frame(`draw:style-name="V" ${place}`, number) +
    frame('draw:transform="rotate (1.5707963267949) translate (0pt 10pt)"', 'schräg') +
    `<draw:custom-shape svg:width="10pt" svg:height="100pt" ${place}><text:p>Umsatz</text:p><draw:enhanced-geometry draw:text-rotate-angle="-270"/></draw:custom-shape>`
  }</draw:page>`;
  // The master gives the place of the footer and an empty text; the words are filled in from the
  // declaration.
  const master = `<style:master-page style:name="M">${frame(`presentation:class="footer" ${place}`, '')}</style:master-page>`;
  const others = { 'styles.xml': unzipSync(odf(master))['content.xml'] };
  const [, { items }] = readOdp(odf(`${styles}${footer}<draw:page/>${page}`, others)).slides;
  expect(items).toMatchObject([
    { box: upright, turned: 90, paragraphs: [{ runs: [{ text: '2' }] }] },
    { turned: 270, paragraphs: [{ runs: [{ text: 'schräg' }] }] },
    { box: upright, turned: 270, paragraphs: [{ runs: [{ text: 'Umsatz' }] }] },
    { box: narrow, paragraphs: [{ runs: [{ text: 'Muster AG' }] }] },
  ]);
});

test('OpenDocument spreadsheet: hidden sheets stay out of the PDF', async () => {
  const style = (name: string, shown: boolean) =>
    `<style:style style:name="${name}"><style:table-properties table:display="${shown}"/></style:style>`;
  const sheet = (name: string, look: string) =>
    `<table:table table:name="${name}" table:style-name="${look}"><table:table-row/></table:table>`;
  const content = `${style('a', true)}${style('b', false)}${sheet('Kasse', 'a')}${sheet('Geheim', 'b')}`;
  expect((await readOds(odf(content))).map(({ name }) => name)).toEqual(['Kasse']);
});

test('OpenDocument text: what was filled into fields and chosen from lists stays', () => {
  // none
  const date = '<x:content-control xmlns:x="urn:x">31.01.2027</x:content-control>';
  const setting = (name: string, value: string) =>
    `<field:param field:name="Dropdown_${name}" field:value="${value}"/>`;
  // The choice is stored as a place in the list, counted from 0, so that 1 means "Karte". Read
  // from 1 on, it would be "bar".
  const settings = setting('ListEntry', 'bar') + setting('ListEntry', 'Karte') + setting('Selected', '1');
  const choice = `<f:fieldmark xmlns:f="urn:f" xmlns:field="urn:f" field:type="FORMDROPDOWN">${settings}</f:fieldmark>`;
  const { blocks } = readOdt(odf(`<office:text><text:p>Bis ${date} per ${choice}</text:p></office:text>`));
  expect(outline(blocks)).toEqual(['p Bis 31.01.2027 per Karte']);
});

test('OpenDocument text: paragraphs that a field hides stay hidden', () => {
  // Both paragraphs carry the same condition. The reader can't work it out and goes by the state
  // that was saved along with it.
  const paragraph = (text: string, hidden: string) =>
    `<text:p><text:hidden-paragraph text:condition="ooow:x==1"${hidden}/>${text}</text:p>`;
  const texts = paragraph('Mahngebühr 5,00 €', ' text:is-hidden="true"') + paragraph('Betrag 100,00 €', '');
  expect(outline(readOdt(odf(`<office:text>${texts}</office:text>`)).blocks)).toEqual(['p Betrag 100,00 €']);
});

test('OpenDocument text: lists restart and go on where the writer said so', () => {
  const level = '<text:list-level-style-number text:level="1" style:num-format="1" style:num-suffix="."/>';
  const styles = `<text:list-style style:name="L">${level}</text:list-style>`;
  const item = (text: string, rest = '') => `<text:list-item${rest}><text:p>${text}</text:p></text:list-item>`;
  const list = (items: string, rest: string) => `<text:list text:style-name="L" ${rest}>${items}</text:list>`;
  // "c" begins anew with 7, so "d" is 8. The list "x" has the same style, but asks for no
  // continuation and begins with 1. The third one names the first by its id and goes on with 9,
  // past the list between them.
  const first = list(item('a') + item('b') + item('c', ' text:start-value="7"') + item('d'), 'xml:id="one"');
  const body = `${first}${list(item('x'), '')}${list(item('e'), 'text:continue-list="one"')}`;
  const { blocks } = readOdt(odf(`${styles}<office:text>${body}</office:text>`));
  expect(outline(blocks)).toEqual(['ol 1 a|b|7.c|8.d', 'ol 1 x', 'ol 9 e']);
});

test('OpenDocument text: paragraphs below numbered headings keep their numbers, also after other text', () => {
  const level = (depth: number, look: string) => `<text:list-level-style-number text:level="${depth}" ${look}/>`;
  const styles =
    `<text:list-style style:name="L">${level(1, 'style:num-prefix="§ "')}` +
    `${level(2, 'style:num-prefix="(" style:num-suffix=")"')}${level(3, 'style:num-suffix="." text:display-levels="3"')}` +
    '</text:list-style>';
  const item = (content: string, rest = '') => `<text:list-item ${rest}>${content}</text:list-item>`;
  const list = (rest: string, ...items: string[]) => `<text:list ${rest}>${items.join('')}</text:list>`;
  const [heading, other] = ['Miete', 'Dauer'].map((text) => `<text:h text:outline-level="1">${text}</text:h>`);
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((text) => `<text:p>${text}</text:p>`);
  const own = 'text:style-name="L"';
  const goesOn = `${own} text:continue-numbering="true"`;
  // The first item of the second list only holds an inner list, and so belongs to the paragraph
  // before: "b" is "(2)", and below it "1.2.1." shows three levels. The new heading is "§ 2", and
  // its inner count begins with "(1)" again. In the last list, the item's own start outweighs the
  // continuation, and "c" follows it with 6.
  const body = [
    list(own, item(heading + list('', item(a)))),
    '<text:p>Text</text:p>',
    list(goesOn, item(list('', item(b + list('', item(c))))), item(other + list('', item(d)))),
    list(`${own} xml:id="one"`, item(a)),
    list(`${own} text:continue-list="one"`, item(b, 'text:start-value="5"'), item(c)),
  ];
  const { blocks } = readOdt(odf(`${styles}<office:text>${body.join('')}</office:text>`));
  expect(outline(blocks)).toEqual([
    'h1 § 1 Miete',
    'ol 1 (1)a',
    'p Text',
    'ol 1 (ol 2 (2)b(ol 1 1.2.1.c))',
    'h1 § 2 Dauer',
    'ol 1 (1)d',
    'ol 1 § 1a',
    'ol 5 § 5b|§ 6c',
  ]);
});

test('OpenDocument text: levels that a numbered list doesn’t describe are numbered too', () => {
  const level = '<text:list-level-style-number text:level="1" style:num-format="1" style:num-suffix="."/>';
  const bullet = '<text:list-level-style-bullet text:level="3"/>';
  // The second level is missing from the style, between a numbered and a bulleted one. It is
  // numbered as the list around it, and not taken for bullets.
  const styles = `<text:list-style style:name="L">${level}${bullet}</text:list-style>`;
  const list = (text: string, inner = '') =>
    `<text:list text:style-name="L"><text:list-item><text:p>${text}</text:p>${inner}</text:list-item></text:list>`;
  const { blocks } = readOdt(odf(`${styles}<office:text>${list('a', list('b', list('c')))}</office:text>`));
  expect(outline(blocks)).toEqual(['ol 1 a(ol 1 b(ul 1 c))']);
});

test('OpenDocument text: an empty item counts for those below it, and labels keep their zero', () => {
  const level =
    '<text:list-level-style-number text:level="1" style:num-format="01, 02, 03, ..." style:num-suffix="."/>';
  const styles = `<text:list-style style:name="L">${level}</text:list-style>`;
  const item = (text: string) => `<text:list-item><text:p>${text}</text:p></text:list-item>`;
  const list = `<text:list text:style-name="L">${item('a')}${item('')}${item('b')}</text:list>`;
  // The empty item gives no line but uses up its number, so that "b" is "03." as in the document.
  // The pattern with leading zeros has to show in both labels.
  expect(outline(readOdt(odf(`${styles}<office:text>${list}</office:text>`)).blocks)).toEqual(['ol 1 01.a|03.b']);
});

test('OpenDocument text: the rows of a table in a list item stay rows', () => {
  const row = (...cells: string[]) =>
    `<table:table-row>${cells.map((text) => `<table:table-cell><text:p>${text}</text:p></table:table-cell>`).join('')}</table:table-row>`;
  const item = `<text:list-item><text:p>Kosten</text:p><table:table>${row('Porto', '3 €')}${row('Druck', '9 €')}</table:table></text:list-item>`;
  // An item holds only lines of text. So a row becomes a line, with a blank between its cells, and
  // prices stay beside their names.
  expect(outline(readOdt(odf(`<office:text><text:list>${item}</text:list></office:text>`)).blocks)).toEqual([
    'ul 1 Kosten\u2028Porto 3 €\u2028Druck 9 €',
  ]);
});

test('OpenDocument slides: hidden shapes stay hidden, hidden slides are converted and named', () => {
  const hidden = '<style:drawing-page-properties presentation:visibility="hidden"/>';
  const style = `<style:style style:name="H">${hidden}</style:style>`;
  const frame = (text: string, rest = '') =>
    `<draw:frame svg:x="0" svg:y="0" svg:width="9cm" svg:height="9cm" ${rest}><draw:text-box><text:p>${text}</text:p></draw:text-box></draw:frame>`;
  const off = 'xmlns:drawooo="http://openoffice.org/2010/draw" drawooo:display="none"';
  const pages = `<draw:page draw:style-name="H">${frame('intern')}</draw:page><draw:page>${frame('a')}${frame('b', off)}</draw:page>`;
  const slide = (text: string) => ({ items: [{ paragraphs: [{ runs: [{ text }] }] }] });
  const gaps = new Gaps();
  expect(readOdp(odf(style + pages), gaps).slides).toMatchObject([slide('intern'), slide('a')]);
  // The hidden slide is converted and remembered by its number, counted from 1, so that the user
  // can be told. PowerPoint's hidden slides, by contrast, are left out in the test further up.
  expect(gaps.hiddenSlides).toEqual([1]);
});

test('Word: a column of nothing but numbers keeps them', () => {
  // A numbered paragraph without any text. In running text such an item is dropped, but in a cell
  // its number is all that the cell shows, so it becomes the text.
  const number = '<w:p><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr></w:p>';
  const row = (text: string) => `<w:tr><w:tc>${number}</w:tc><w:tc>${p(t(text))}</w:tc></w:tr>`;
  const bytes = docx({ body: `<w:tbl>${row('Bad')}${row('Flur')}</w:tbl>`, numbering: NUMBERING });
  expect(outline(readDocx(bytes).blocks)).toEqual(['table 1.|Bad / 2.|Flur']);
});

test('HTML: the foot of a table stands below its rows, and what unfolds apart from its heading', () => {
  // The first cell asks for two rows, but the head of the table has only one, and a cell can't
  // reach into the body. So "Mo" stands in the first column. The foot is written before the body
  // and has to move behind it.
  const table =
    '<table><thead><tr><td rowspan=2>Tag<td>h</thead><tfoot><tr><td>Summe<td>15</tfoot><tbody><tr><td>Mo<td>15</table>';
  const { blocks } = readHtml(`${table}<details><summary>Mehr</summary>Text</details>`);
  expect(outline(blocks)).toEqual(['table Tag|h / Mo|15 / Summe|15', 'p Mehr', 'p Text']);
});

test('OpenDocument text: lists in cells keep their numbers, even where nothing else stands', () => {
  const level = '<text:list-level-style-number text:level="1" style:num-format="1" style:num-suffix="."/>';
  const styles = `<text:list-style style:name="L">${level}</text:list-style>`;
  const cell = (inner: string) => `<table:table-cell>${inner}</table:table-cell>`;
  const item = (text: string) => `<text:list-item><text:p>${text}</text:p></text:list-item>`;
  const list = (items: string, rest = '') => cell(`<text:list text:style-name="L" ${rest}>${items}</text:list>`);
  const row = (cells: string) => `<table:table-row>${cells}</table:table-row>`;
  const on = 'text:continue-numbering="true"';
  // The first list has just an empty item, whose number is the cell's text. The one below goes on
  // from it with 2, and the third begins anew in its cell, where two items become two lines.
  const table =
    row(list(item('')) + cell('<text:p>Bad</text:p>')) + row(list(item(''), on) + list(item('a') + item('b')));
  const { blocks } = readOdt(odf(`${styles}<office:text><table:table>${table}</table:table></office:text>`));
  expect(outline(blocks)).toEqual(['table 1.|Bad / 2.|1. a\u20282. b']);
});

test('Word: a large first letter belongs to its word, own marks to their notes, drawn letters to the text', () => {
  const cap = p(t('E'), '<w:framePr w:dropCap="drop" w:lines="3"/>');
  // The mark "*" was set by the writer and follows the reference as text. No number may be added
  // beside it, and the note below has to carry the same mark.
  const own = '<w:r><w:footnoteReference w:customMarkFollows="1" w:id="1"/><w:t>*</w:t></w:r>';
  // Here the words are no text of the document but an attribute of a drawing.
  const drawn =
    '<w:r><w:pict><v:shape xmlns:v="urn:schemas-microsoft-com:vml"><v:textpath string="ENTWURF"/></v:shape></w:pict></w:r>';
  const notes = `<w:footnotes ${WORD}><w:footnote w:id="1">${p(t('geschätzt'))}</w:footnote></w:footnotes>`;
  const body = cap + p(t('s sind 5 m') + own) + p(drawn);
  const { blocks } = readDocx(docx({ body, others: { 'word/footnotes.xml': notes } }));
  // The large letter is a paragraph of its own in the file. It has to join the next one without a
  // blank, or the sentence would begin with "E s sind".
  expect(outline(blocks)).toEqual(['p Es sind 5 m*', 'p ENTWURF', 'rule', 'ol 1 *geschätzt']);
});

test('Excel: what a rule strikes out is struck out', async () => {
  const cells = (...texts: string[]) =>
    `<row>${texts.map((text) => `<c t="inlineStr"><is><t>${text}</t></is></c>`).join('')}</row>`;
  const rule = (area: string, rest: string, formula: string) =>
    `<conditionalFormatting sqref="${area}"><cfRule dxfId="1" ${rest}><formula>${formula}</formula></cfRule></conditionalFormatting>`;
  // The formula is written for the first cell of its area and moves down with the rows, so the
  // second row is judged by B2. Row 1 strikes "Angebot", as "ja" stands beside it. The other rule
  // compares the cells themselves and strikes "nein". `dxfId` counts from 0, so 1 is the second
  // look, the one with the line.
  const rules =
    rule('A1:A3', 'type="expression"', '$B1="ja"') + rule('B1:B3', 'type="cellIs" operator="equal"', '"nein"');
  const styles = `<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><dxfs><dxf/><dxf><font><strike/></font></dxf></dxfs></styleSheet>`;
  const rows = cells('Angebot', 'ja') + cells('Vertrag', 'nein') + cells('Brief', '');
  const file = xlsx([{ name: 'A', columns: rules, rows }], [], '', { 'xl/styles.xml': styles });
  const [sheet] = await readXlsx(file);
  expect(sheet.rows.flat().flatMap(({ text, strike }) => (strike ? [text] : []))).toEqual(['Angebot', 'nein']);
});

test('the mark of a note behind a number in a sheet doesn’t become one of its digits', async () => {
  // Read as plain text, this would be "12.3451)" and the amount ten times as large. The raised
  // signs keep the mark apart.
  const rich = '<is><r><t>12.345</t></r><r><rPr><vertAlign val="superscript"/></rPr><t>1)</t></r></is>';
  const excel = await readXlsx(xlsx([{ name: 'A', rows: `<row><c t="inlineStr">${rich}</c></row>` }]));
  const style = '<style:style style:name="S"><style:text-properties style:text-position="super 58%"/></style:style>';
  const cell =
    '<table:table-cell><text:p>12.345<text:span text:style-name="S">1)</text:span></text:p></table:table-cell>';
  const open = await readOds(odf(`${style}<table:table><table:table-row>${cell}</table:table-row></table:table>`));
  for (const [sheet] of [excel, open]) expect(sheet.rows).toMatchObject([[{ text: '12.345¹⁾' }]]);
});

test('Excel: an old price struck out before the new one stays struck out', async () => {
  const text = '<is><r><rPr><strike/></rPr><t>100 €</t></r><r><t> 80 €</t></r></is>';
  const sheets = await readXlsx(xlsx([{ name: 'A', rows: `<row><c t="inlineStr">${text}</c></row>` }]));
  expect(sheetsToFlow(sheets, '').blocks.at(-1)).toMatchObject({
    rows: [[{ runs: [{ text: '100 €', strike: true }, { text: ' 80 €' }] }]],
  });
});

test('Excel: the number format of a rule is none of the cells’, though both have the same number', async () => {
  // The look of the rule uses the number 164 again, with a format that shows nothing. If the
  // reader gathered formats from the whole part, the later one would win and the cell would be
  // empty.
  const styles =
    '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><numFmts><numFmt numFmtId="164" formatCode="0.00"/></numFmts>' +
    '<cellXfs><xf numFmtId="164"/></cellXfs><dxfs><dxf><numFmt numFmtId="164" formatCode=";;;"/></dxf></dxfs></styleSheet>';
  const file = xlsx([{ name: 'A', rows: '<row><c s="0"><v>-12.5</v></c></row>' }], [], '', { 'xl/styles.xml': styles });
  const [{ rows }] = await readXlsx(file);
  expect(rows[0][0].text).toBe('-12,50');
});

test('Excel: sums of minutes are no dates', async () => {
  const [{ rows }] = await readXlsx(
    xlsx([{ name: 'A', rows: '<row><c s="0"><v>0.5</v></c></row>' }], ['[mm]&quot; min&quot;']),
  );
  expect(rows[0][0].text).toBe('720 min');
});

test('Excel: times keep the decimals of their seconds, and what is as good as hidden stays hidden', async () => {
  // 0.000723958 of a day is 62.55 seconds, so "01:02,55". The second time ends at 46.6 seconds and
  // is rounded to 47. The text cell without a value must not fall back on the first shared string,
  // "Erster". The last cell lies in a column without width and the last row has no height.
  const cells = [0.000723958, 45292.123456, 0, 31].map((value, at) => `<c s="${at}"><v>${value}</v></c>`).join('');
  const rows = `<row>${cells}<c t="s"/><c t="inlineStr"><is><t>schmal</t></is></c></row><row ht="0"><c><v>7</v></c></row>`;
  const columns = '<cols><col min="6" max="6" width="0" customWidth="1"/></cols>';
  const formats = ['mm:ss.00', 'dd.mm.yyyy hh:mm:ss', 'dd.mm.yyyy', 'dd.mm.yyyy'];
  const strings = {
    'xl/sharedStrings.xml':
      '<sst xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><si><t>Erster</t></si></sst>',
  };
  const [sheet] = await readXlsx(xlsx([{ name: 'A', columns, rows }], formats, '', strings));
  expect(sheet.rows.map((row) => row.map(({ text }) => text))).toEqual([
    ['01:02,55', '01.01.2024 02:57:47', '00.01.1900', '31.01.1900', ''],
  ]);
});

test('Excel: a sheet that hides its zeros has none; months typed in and tick boxes show as such', async () => {
  const styles =
    '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><cellXfs><xf numFmtId="0"/><xf numFmtId="17"/><xf><extLst><ext><x:xfComplement xmlns:x="x" i="0"/></ext></extLst></xf></cellXfs></styleSheet>';
  const columns = '<sheetViews><sheetView showZeros="0"/></sheetViews>';
  // The empty first text comes from the sheet's setting for zeros; it must not touch the 10 or the
  // truth value, whose raw value is 0 too. 46082 is 1 March 2026, shown by the built-in format 17
  // as month and year. The last cell's format refers to an extension that makes it a tick box.
  const rows =
    '<row><c><v>0</v></c><c><v>10</v></c><c t="b"><v>0</v></c><c s="1"><v>46082</v></c><c s="2" t="b"><v>1</v></c></row>';
  const [sheet] = await readXlsx(xlsx([{ name: 'A', columns, rows }], [], '', { 'xl/styles.xml': styles }));
  expect(sheet.rows[0].map(({ text }) => text)).toEqual(['', '10', 'FALSCH', 'Mär 26', '☒']);
});

test('Excel: a sheet too large to be parsed at once is read whole', async () => {
  // Some 75 characters a row make about 900,000 in all, several times the 250,000 of a piece in
  // parse-in-pieces.ts. Each row holds its own place as a value, so a row lost, doubled or swapped
  // at a seam would show.
  const rows = Array.from(
    { length: 12_000 },
    (_, at) => `<row r="${at + 1}"><c><v>${at}</v></c><c t="inlineStr"><is><t>x</t></is></c></row>`,
  );
  const [sheet] = await readXlsx(xlsx([{ name: 'A', rows: rows.join('') }]));
  expect(sheet.rows.map(([first]) => Number(first.text))).toEqual(rows.map((_, at) => at));

  const cell = (text: number) =>
    `<table:table-row><table:table-cell><text:p>${text}</text:p></table:table-cell></table:table-row>`;
  const table = (name: string) =>
    `<table:table table:name="${name}"><table:table-column/>${rows.map((_, at) => cell(at)).join('')}</table:table>`;
  // Two long tables with a short one between them: the short one stays below the size of a piece
  // and is parsed with the rest, and the rows have to come back to their own tables.
  const open = await readOds(odf(`${table('A')}<table:table table:name="B">${cell(7)}</table:table>${table('C')}`));
  expect(open.map(({ name, rows: read }) => [name, read.length, read.at(-1)![0].text])).toEqual([
    ['A', 12_000, '11999'],
    ['B', 1, '7'],
    ['C', 12_000, '11999'],
  ]);
});

test('Word: what follows a page break in its paragraph stands on the next page', () => {
  const pageEnd = '<w:r><w:br w:type="page"/></w:r>';
  const picture = `<w:r><w:drawing><a:blip ${RELATED} r:embed="i"/></w:drawing></w:r>`;
  const numbered = '<w:numPr><w:numId w:val="1"/></w:numPr>';
  const read = (body: string) =>
    outline(
      readDocx(
        docx({ body, numbering: NUMBERING, targets: { i: 'media/a.png' }, others: { 'word/media/a.png': PIXEL } }),
      ).blocks,
    );
  // A break between two texts splits the paragraph. One at its end leaves nothing behind it, so no
  // empty paragraph may follow, and the next one begins the new page.
  expect(read(p(t('Ende') + pageEnd + t('Anlage')))).toEqual(['p Ende', 'pagebreak', 'p Anlage']);
  expect(read(p(t('Ende') + pageEnd) + p(t('Anlage')))).toEqual(['p Ende', 'pagebreak', 'p Anlage']);
  expect(read(p(t('Plan') + pageEnd + picture))).toEqual(['p Plan', 'pagebreak', 'image']);
  // The rest of a split item is no new item: "b" gets no number, and the list goes on with 2 and
  // not 3.
  expect(read(p(t('a') + pageEnd + t('b'), numbered) + p(t('c'), numbered))).toEqual([
    'ol 1 a',
    'pagebreak',
    'p b',
    'ol 2 c',
  ]);
  const cell = `<w:tbl><w:tr><w:tc>${p(t('x') + pageEnd + t('y'))}</w:tc></w:tr></w:tbl>`;
  // A table can't be broken inside a cell, so the page break becomes a line there.
  expect(read(cell)).toEqual(['table x\u2028y']);
});

test('Word: an empty item counts for those below it', () => {
  const item = (text: string) =>
    `<w:p><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr>${text && t(text)}</w:p>`;
  const { blocks } = readDocx(docx({ body: item('a') + item('') + item('b'), numbering: NUMBERING }));
  // The second item isn't shown but has been counted. Since "b" no longer follows from its place
  // in the list, it needs the label "3.".
  expect(outline(blocks)).toEqual(['ol 1 a|3.b']);
});

test('the words on an arrow of an OpenDocument slide are read', () => {
  // A connector has no box but two ends: from 1in to 3in is 72 points from the left and 144 wide.
  // Both ends are equally high, so the box is flat, and the words still have to be found.
  const arrow =
    '<draw:connector svg:x1="1in" svg:y1="2in" svg:x2="3in" svg:y2="2in"><text:p>genehmigt</text:p></draw:connector>';
  expect(readOdp(odf(`<draw:page>${arrow}</draw:page>`)).slides[0].items).toMatchObject([
    { box: { x: 72, w: 144 }, paragraphs: [{ runs: [{ text: 'genehmigt' }] }] },
  ]);
});
