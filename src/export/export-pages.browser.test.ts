/*
 * Builds small PDFs, for the most part from raw page operators, sends them through `exportPages`
 * and checks what arrives in Word, slide, sheet, text, web and picture files. Office files are
 * unzipped and their XML is searched with the short helpers at the top; pictures are decoded to
 * pixels by the browser, which these tests therefore need. Where a format has a strict outside
 * reader, `runJudge` lets that program decide, and a deliberately damaged file proves that it
 * would notice a fault. Coordinates are PDF points from the lower left corner, so expected
 * positions follow from the operators by arithmetic.
 */
import { PDFName, PDFString } from '@cantoo/pdf-lib';
import { strToU8, unzipSync, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { runJudge } from '../../scripts/judges/judge.ts';
import { convertToPdf } from '../convert/convert-to-pdf.ts';
import { stampWatermark } from '../editing/marks/page-marks.ts';
import { addOwnText } from '../editing/own-text/own-text.ts';
import type { TextStyle } from '../editing/rich-text/rich-runs.ts';
import { parseXml } from '../formats/xml.ts';
import { filledElsewhere } from '../forms/fields/fields-fixture.ts';
import { encryptWithPassword } from '../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../pdf/encryption/protection-record.ts';
import { embedAppFont } from '../pdf/fonts/app-font.ts';
import { dictAt } from '../pdf/objects/dict-entries.ts';
import { bytesOf, partOf, pdfOf, textAt } from './export-fixture.ts';
import { ExportRefusal } from './export-job.ts';
import { exportPages, type PageExportOptions, type PageFormat } from './export-pages.ts';

/**
 * The file's name, notice and changes stay beside its bytes, so a test can check what the person
 * is told as well as the content. Passwords, signals and progress have no place here; tests that
 * need them call `exportPages` themselves.
 */
async function exported(
  bytes: Uint8Array,
  format: PageFormat,
  pageNumbers = [1],
  options?: Partial<PageExportOptions>,
) {
  const file = await exportPages({ bytes, baseName: 'Akte', pageNumbers }, format, options);
  return { ...file, bytes: await bytesOf(file.blob) };
}

const xmlOf = (zip: Uint8Array, path: string) => parseXml(partOf(zip, path))!;
/**
 * A selector matches the local name, so "t" finds the text elements of Word and of slides alike.
 * Attributes are read by their full name and need the prefix, as in "w:val".
 */
const all = (root: Element, selector: string) => Array.from(root.querySelectorAll(selector));
const textsOf = (root: Element) => all(root, 't').map(({ textContent }) => textContent);
/**
 * Document order puts an outer element before those inside it, so the last match is the innermost
 * one when paragraphs are nested. The whole text is joined first, because a phrase may be spread
 * over several runs.
 */
const holding = (root: Element, selector: string, text: string) =>
  all(root, selector).findLast((element) => textsOf(element).join('').includes(text))!;
/**
 * A missing attribute counts as 0, since `Number(null)` is 0; a missing element throws. An
 * indentation that was not written therefore adds nothing to a sum.
 */
const numberAt = (root: Element, selector: string, name: string) =>
  Number(root.querySelector(selector)!.getAttribute(name));

/**
 * These pages count from 0, while the page numbers of an export count from 1: `[2]` marks the
 * third page.
 */
const watermark = (doc: Parameters<typeof stampWatermark>[0], pages: number[]) =>
  stampWatermark(doc, { text: 'VERTRAULICH', size: 64, angle: 45, opacity: 0.18, color: [0.72, 0.14, 0.24], pages });
/**
 * Fifty numbered lines run from y 780 down to 94, as 780 - 14 * 49 = 94. The number in front lets
 * a test ask for the last line, as with "49 erkannt".
 */
const fullPage = (words: string) =>
  Array.from({ length: 50 }, (_, line) => textAt(`${line} ${words.repeat(6)}`, 60, 780 - 14 * line)).join('');

/** As seen, the first two have their text 100 points from the left and 60 from the top. */
const threePages = () =>
  pdfOf(
    [
      { content: 'BT /F 12 Tf 0 1 -1 0 60 100 Tm (Quer gelesen) Tj ET', rotate: 90 },
      { content: `0 0 1 rg ${textAt('Beschnitten', 150, 440, 12, 'B')}`, crop: [50, 100, 400, 400] },
      { content: fullPage('dichter Text ') },
    ],
    (doc) => watermark(doc, [2]),
  );

// On the turned page x and y change places, so a text starting at (60, 100) is seen 100 from the
// left and 60 from the top. On the cropped one the same follows from 150 - 50 and from 100 + 400 -
// 440.
test('Word pages are as they are seen: turned, cropped, and with a pale watermark behind the text', async () => {
  const { bytes } = await exported(await threePages(), 'docx', [1, 2, 3]);
  const body = xmlOf(bytes, 'word/document.xml');
  const sections = all(body, 'sectPr');
  // Word measures in twentieths of a point. The turned page is as wide as it was high, 842, and
  // the cropped one has the width of its crop box.
  expect(sections.map((section) => numberAt(section, 'pgSz', 'w:w') / 20)).toEqual([842, 400, 595]);
  for (const [index, text] of ['Quer gelesen', 'Beschnitten'].entries()) {
    const [paragraph, section] = [holding(body, 'p', text), sections[index]];
    // Margin and indentation are added because only their sum is what is seen; how the export
    // divides the distance between them is left open. With 0 digits `toBeCloseTo` allows less than
    // half a point of difference.
    expect((numberAt(section, 'pgMar', 'w:left') + numberAt(paragraph, 'ind', 'w:left')) / 20).toBeCloseTo(100, 0);
    const bottom =
      numberAt(section, 'pgMar', 'w:top') +
      numberAt(paragraph, 'spacing', 'w:before') +
      numberAt(paragraph, 'spacing', 'w:line');
    expect(bottom / 20 + 1 - 0.212 * 12).toBeCloseTo(60, 0);
  }
  const blue = holding(body, 'r', 'Beschnitten');
  expect(blue.querySelector('color')!.getAttribute('w:val')).toMatch(/^[01].[01].FF$/);
  expect(blue.querySelector('b')).not.toBeNull();

  // The empty `others` matters as much as the box: a picture of a page behind its text would be a
  // further anchor.
  const [box, ...others] = all(body, 'anchor');
  expect([textsOf(box).join(''), others, box.getAttribute('behindDoc')]).toEqual(['VERTRAULICH', [], '1']);
  // Opacity 0.18 on white leaves 0.72 * 0.18 + 0.82 = 0.95 of red, which is F2. Green comes to
  // about D7 and blue to DC, and the pattern leaves a little room around each.
  expect(box.querySelector('color')!.getAttribute('w:val')).toMatch(/^F[1-3]D[6-9]D[B-E]$/);
  // Slides and drawings count angles clockwise in 60000ths of a degree, and PDF counts them the
  // other way round, hence the minus.
  expect(numberAt(box, 'xfrm', 'rot')).toBe(-45 * 60000);
});

test('recognised text stays off the slide, also under a watermark, and reaches Word as flowing text', async () => {
  // A grey area covers the page like a scan, and rendering mode 3 makes the text over it
  // invisible, as text recognition leaves it.
  const scan = { content: `q 0.9 g 0 0 595 842 re f 3 Tr ${fullPage('erkannt ')} Q` };
  const slides = await exported(await pdfOf([scan], (doc) => watermark(doc, [0])), 'pptx');
  expect(textsOf(xmlOf(slides.bytes, 'ppt/slides/slide1.xml'))).toEqual(['VERTRAULICH']);
  // The same scan goes to Word with and without the watermark. With it, the notice says that
  // scanned pages stand as pictures; without it, the recognised text itself must be in the
  // document.
  const marked = await exported(await pdfOf([scan], (doc) => watermark(doc, [0])), 'docx');
  expect(marked.notice?.text).toContain('Gescannte Seiten stehen als Bild');
  const word = await exported(await pdfOf([scan]), 'docx');
  expect(partOf(word.bytes, 'word/document.xml')).toContain('49 erkannt');
  for (const format of ['docx', 'txt'] as const)
    expect((await exported(await pdfOf([{ content: '' }]), format)).notice?.text).toContain('erst die Texterkennung');
});

const filledForm = () =>
  pdfOf([{ content: textAt('Name', 60, 700) }], (doc) => {
    const [page, { context }] = [doc.getPage(0), doc];
    // The annotations are hung on the page directly and get no appearance stream, so a reader has
    // to work out from their entries what they show.
    const add = (subtype: string, y: number, entries: Record<string, string | number | number[] | PDFString>) =>
      page.node.addAnnot(context.register(context.obj({ Subtype: subtype, Rect: [150, y, 350, y + 24], ...entries })));
    const field = doc.getForm().createTextField('Name');
    field.setText('Erika');
    field.addToPage(page, { x: 150, y: 692, width: 200, height: 24 });
    const DA = PDFString.of('/Helv 12 Tf 0 g');
    // Name and value are the same word, so a hit in the export tells at once which field it came
    // from.
    const value = (text: string) => ({ FT: 'Tx', T: PDFString.of(text), V: PDFString.of(text), DA });
    add('Widget', 600, value('Ungezeichnet'));
    // Flag 2 of an annotation hides it, and bit 14 of the field flags, `1 << 13`, marks a password
    // field. Neither value may reach the export.
    add('Widget', 550, { ...value('Verborgen'), F: 2 });
    add('Widget', 500, { ...value('Kennwort'), Ff: 1 << 13 });
    // The white square has the same rectangle as the text box and is added before it, so it lies
    // beneath and must not swallow the correction.
    add('Square', 400, { IC: [1, 1, 1] });
    add('FreeText', 400, { Contents: PDFString.of('Korrektur'), DA });
  });

test.each([
  ['docx', 'word/document.xml'],
  ['pptx', 'ppt/slides/slide1.xml'],
  ['odt', 'content.xml'],
  ['xlsx', 'xl/worksheets/sheet1.xml'],
] as const)(
  'what fields and text boxes show arrives in %s as text, and nothing that they hide',
  async (format, path) => {
    // `sheets: 'pages'` is needed for Excel, as this form has no table and would otherwise be
    // refused like the second page in the test of the price table. The option is handed to the
    // other formats as well.
    const xml = partOf((await exported(await filledForm(), format, [1], { sheets: 'pages' })).bytes, path);
    // The match collects repeated words too, so a value that arrived twice would fail the
    // comparison just like a hidden one that got through.
    const words = xml.match(/Erika|Ungezeichnet|Verborgen|Kennwort|Korrektur/g);
    expect(words?.sort()).toEqual(['Erika', 'Korrektur', 'Ungezeichnet']);
  },
);

test('answers are told by their ticks, however these are drawn', async () => {
  const box = (x: number, y: number, tick = '') => `${x} ${y} 9 9 re S ${tick} `;
  const cross = (x: number, y: number) => `${x} ${y} m ${x + 9} ${y + 9} l S ${x} ${y + 9} m ${x + 9} ${y} l S`;
  // The entries of this list are not the rows of the page. A row is made by equal heights, and its
  // pieces may run on into the next entry. The tick for "Später" is drawn last of all, at (152,
  // 602), inside the box whose corner is at (150, 599).
  const lines = [
    textAt('Gezeichnet', 60, 700) + box(150, 699, cross(150, 699)) + textAt('eins', 164, 700) + box(210, 699),
    textAt('zwei', 224, 700) + textAt('Getippt', 60, 680) + box(150, 679) + textAt('eins', 164, 680) + box(210, 679),
    textAt('X', 211, 680, 10) + textAt('zwei', 224, 680) + textAt('Feld', 60, 660) + textAt('eins', 164, 660),
    textAt('zwei', 224, 660) + textAt('Zeichen', 60, 640) + textAt('x', 150, 640, 12, 'W') + textAt('eins', 164, 640),
    textAt('o', 210, 640, 12, 'W') + textAt('zwei', 224, 640) + textAt('Kein Kasten', 60, 620) + box(150, 619),
    `${textAt('7', 152, 620)} 210 619 9 9 re f ${textAt('zwei', 224, 620)}`,
    textAt('Später', 60, 600) + box(150, 599) + textAt('eins', 164, 600) + textAt('Ende', 60, 580),
    textAt('Legende', 60, 560) + box(150, 559) + textAt('eins', 164, 560),
    `0 0.6 0.6 rg 210 559 9 9 re f 0 g ${textAt('zwei', 224, 560)}`,
    textAt('x', 152, 602, 9),
  ];
  const pdf = await pdfOf([{ content: lines.join('') }], (doc) => {
    const [page, form] = [doc.getPage(0), doc.getForm()];
    // The fixture provides only F and B, so the sign font W has to be added to the page. In it the
    // letter x is a ticked box and o an empty one.
    const font = doc.context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Wingdings' });
    page.node.setFontDictionary(PDFName.of('W'), doc.context.register(font));
    form.createCheckBox('eins').addToPage(page, { x: 150, y: 659, width: 9, height: 9 });
    const field = form.createCheckBox('zwei');
    field.addToPage(page, { x: 210, y: 659, width: 9, height: 9 });
    field.check();
  });
  // Not everything in or like a box is a tick: the 7 in its box stays a digit, and the filled
  // squares give no sign. In the last row the coloured square also turns the empty box beside it
  // into part of a legend.
  const answers = [
    'Gezeichnet ☒ eins ☐ zwei',
    'Getippt ☐ eins ☒ zwei',
    'Feld ☐ eins ☒ zwei',
    'Zeichen ☒ eins ☐ zwei',
    'Kein Kasten 7 zwei',
    'Später ☒ eins',
    'Ende',
    'Legende eins zwei',
  ];
  for (const format of ['txt', 'html'] as const) {
    const text = new TextDecoder().decode((await exported(pdf, format)).bytes);
    // Tags become spaces rather than nothing, so that words from neighbouring cells do not run
    // together. The joined answers then check the reading order of the rows as well as each tick.
    const plain = text.replace(/<[^>]+>/g, ' ');
    expect(plain.replace(/\s+/g, ' ')).toContain(answers.join(' '));
  }
});

test('entries of a form stay beside their labels in HTML, whether the page or the field draws the boxes around them', async () => {
  const entries = [
    'Anna Maria Groß',
    'Lange Straße 12 b',
    '04109 Leipzig Mitte',
    '24. Dezember 1999',
    'Fußball für Kinder',
  ];
  const labels = ['Name und Vorname', 'Straße', 'Postleitzahl und Ort', 'Tag der Geburt', 'Abteilung im Verein'];
  for (const isDrawnByPage of [true, false]) {
    const rowAt = (row: number) => 700 - 24 * row;
    // The drawn box leaves two points around the field on each side: 248 to 452 around 250 to 450.
    // When the page draws none, the field gets a border of its own instead.
    const box = (row: number) => (isDrawnByPage ? `248 ${rowAt(row) - 7} 204 21 re S ` : '');
    const content = labels.map((label, row) => textAt(label, 60, rowAt(row)) + box(row)).join('');
    const pdf = await pdfOf([{ content }], (doc) => {
      for (const [row, entry] of entries.entries()) {
        const field = doc.getForm().createTextField(`Feld${row}`);
        field.setText(entry);
        const place = { x: 250, y: rowAt(row) - 5, width: 200, height: 17 };
        field.addToPage(doc.getPage(0), { ...place, borderWidth: isDrawnByPage ? 0 : 1 });
      }
    });
    const html = new TextDecoder().decode((await exported(pdf, 'html')).bytes);
    // An `&emsp;` beside a space leaves two spaces behind, which is why runs of spaces are
    // collapsed once more before the comparison.
    const text = html.replace(/<[^>]+>/g, ' ').replace(/&emsp;|\s+/g, ' ');
    for (const [row, label] of labels.entries()) expect(text.replace(/ +/g, ' ')).toContain(`${label} ${entries[row]}`);
  }
});

test.each(['fields', 'own texts'])(
  'each line to write on has its own entry in plain text and HTML: %s',
  async (kind) => {
    const line = textAt('Kontakt: ____________ Telefon: ____________', 60, 700);
    // Label, blank, label and blank are a single string, so the export has to divide it. In
    // Helvetica at 12 points the blanks begin near x 107 and 237, and the entries at 112 and 242
    // lie on them.
    const pdf = await pdfOf([{ content: line + textAt('Danke', 60, 660) }], async (doc) => {
      const style: TextStyle = { font: { family: 'sans', bold: false, italic: false }, size: 11, color: [0, 0, 0] };
      for (const [name, x] of [['Anna', 112] as const, ['0551', 242] as const]) {
        if (kind === 'own texts') await addOwnText(doc, 0, [x, 701], name, style);
        else {
          const field = doc.getForm().createTextField(name);
          field.setText(name);
          field.addToPage(doc.getPage(0), { x, y: 697, width: 70, height: 14, borderWidth: 0 });
        }
      }
    });
    for (const format of ['txt', 'html'] as const) {
      const text = new TextDecoder().decode((await exported(pdf, format)).bytes).replace(/<[^>]+>/g, ' ');
      // The expected text has no underscores left: an entry takes the place of its blank. "Danke"
      // proves that the text after the line follows both entries.
      expect(text.replace(/\s+/g, ' ')).toContain('Kontakt: Anna Telefon: 0551 Danke');
    }
  },
);

test('letters that an outline makes bold are bold', async () => {
  // Mode 2 fills the letters and also strokes their outline, here 0.4 points wide. The font is the
  // same Helvetica as in the next line, so its name gives no hint of bold.
  const heavy = `q 2 Tr 0.4 w ${textAt('Wichtiger Hinweis', 60, 700)} Q`;
  const pdf = await pdfOf([{ content: heavy + textAt('Der Zähler wird getauscht.', 60, 680) }]);
  const body = xmlOf((await exported(pdf, 'docx')).bytes, 'word/document.xml');
  const isBold = (text: string) => holding(body, 'r', text).querySelector('b') !== null;
  expect([isBold('Hinweis'), isBold('getauscht')]).toEqual([true, false]);
  const { bytes } = await exported(pdf, 'html');
  expect(new TextDecoder().decode(bytes)).toContain('<h3>Wichtiger Hinweis</h3>');
});

test('a tick in a sign font stays in the picture', async () => {
  // The sign is the digit 4 by its code, which would be wrong as text beside "Ja". It has to be
  // missing from the words and kept in the picture instead.
  const pdf = await pdfOf([{ content: textAt('Ja', 60, 700) + textAt('4', 40, 700, 12, 'Z') }], (doc) => {
    const font = doc.context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Wingdings' });
    doc.getPage(0).node.setFontDictionary(PDFName.of('Z'), doc.context.register(font));
  });
  const { bytes } = await exported(pdf, 'docx');
  expect(textsOf(xmlOf(bytes, 'word/document.xml'))).toEqual(['Ja']);
  expect(unzipSync(bytes)['word/media/seite1.png']).toBeDefined();
});

test('an integral that hangs below its line is text like all other signs', async () => {
  // The glyph reaches 2222 units below the baseline and not above it. At 10 points that is 22
  // points down, far outside the line that it belongs to. Its code 90, the letter Z, is mapped to
  // the integral sign by ToUnicode.
  const pdf = await pdfOf([{ content: textAt('Fläche', 60, 700) + textAt('Z', 200, 700, 10, 'Z') }], (doc) => {
    const stream = (content: string) => doc.context.register(doc.context.stream(content));
    const font = doc.context.obj({
      Type: 'Font',
      Subtype: 'Type3',
      FontBBox: [0, -2222, 1000, 0],
      FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
      FirstChar: 90,
      LastChar: 90,
      Widths: [556],
      CharProcs: { integral: stream('556 0 0 -2222 556 0 d1 200 -2222 150 1800 re f') },
      Encoding: { Differences: [90, 'integral'] },
      ToUnicode: stream('begincmap 1 beginbfchar <5A> <222B> endbfchar endcmap'),
    });
    doc.getPage(0).node.setFontDictionary(PDFName.of('Z'), doc.context.register(font));
  });
  const { bytes } = await exported(pdf, 'docx');
  expect(textsOf(xmlOf(bytes, 'word/document.xml')).join('')).toContain('∫');
});

test('a sign without any width, as joined Arabic letters leave it, keeps no page from being exported', async () => {
  // The glyph has a width of 0, draws nothing and maps to a code from the private use area.
  // Anything that measures letters by dividing by their width has to cope with it.
  const pdf = await pdfOf([{ content: textAt('Angebot', 60, 700) + textAt('Z', 200, 700, 10, 'Z') }], (doc) => {
    const stream = (content: string) => doc.context.register(doc.context.stream(content));
    const font = doc.context.obj({
      Type: 'Font',
      Subtype: 'Type3',
      FontBBox: [0, 0, 1000, 1000],
      FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
      FirstChar: 90,
      LastChar: 90,
      Widths: [0],
      CharProcs: { joined: stream('0 0 d0') },
      Encoding: { Differences: [90, 'joined'] },
      ToUnicode: stream('begincmap 1 beginbfchar <5A> <E012> endbfchar endcmap'),
    });
    doc.getPage(0).node.setFontDictionary(PDFName.of('Z'), doc.context.register(font));
  });
  // Only the fact that a file comes out is checked, since a failure would reject the export and
  // end the test here.
  for (const format of ['txt', 'html', 'docx'] as const)
    expect((await exported(pdf, format)).bytes.length).toBeGreaterThan(0);
});

test('a line keeps each of its colours, also in a file with a password', async () => {
  // The three pieces follow each other without a move in between, so they form one line and only
  // the colour separates them.
  const content = 'BT /F 12 Tf 60 700 Td (Mehr unter ) Tj 1 0 0 rg (example.org) Tj 0 g ( im Netz) Tj ET';
  const bytes = await pdfOf([{ content }], (doc) => doc.encrypt({ userPassword: 'geheim', ownerPassword: 'Chef' }));
  // The password has to go into the job, so this test calls `exportPages` without the helper.
  const { blob } = await exportPages({ bytes, password: 'geheim', baseName: 'Akte', pageNumbers: [1] }, 'docx');
  const runs = all(xmlOf(await bytesOf(blob), 'word/document.xml'), 'r');
  // Runs are trimmed because the spaces at the seams belong to the neighbouring pieces. The
  // pattern for red allows slight deviations in green and blue.
  expect(
    runs.map((run) => `${textsOf(run).join('').trim()} ${run.querySelector('color')!.getAttribute('w:val')}`),
  ).toEqual(['Mehr unter 000000', expect.stringMatching(/^example.org FF[0-2].[0-2].$/), 'im Netz 000000']);
});

test('hyphens that a font calls soft still divide and join words', async () => {
  const content = textAt('die E-Mail zu den Ver-', 60, 700) + textAt('tragsdaten', 60, 686);
  const pdf = await pdfOf([{ content }], async (doc) => {
    // pdf-lib writes the dictionary of an embedded font only on flushing or saving. Without this
    // call there would be no F to look up in the resources.
    await doc.flush();
    // The range maps codes 20 to 7A to themselves, and the second entry then turns the hyphen 2D
    // into the soft hyphen AD. "E-Mail" must keep its hyphen all the same, while "Ver-" and
    // "tragsdaten" become one word.
    const map = 'begincmap 1 beginbfrange <20> <7A> <0020> endbfrange 1 beginbfchar <2D> <00AD> endbfchar endcmap';
    const font = dictAt(dictAt(doc.getPage(0).node.Resources(), 'Font'), 'F')!;
    font.set(PDFName.of('ToUnicode'), doc.context.register(doc.context.stream(map)));
  });
  expect(await (await exported(pdf, 'html')).blob.text()).toContain('<p>die E-Mail zu den Vertragsdaten</p>');
  const slide = xmlOf((await exported(pdf, 'pptx')).bytes, 'ppt/slides/slide1.xml');
  expect(textsOf(slide).join('')).toBe('die E-Mail zu den Vertragsdaten');
});

test('digits that a font names as variants are read', async () => {
  // The octal codes 201 and 200 are 129 and 128. The differences below start at 128 with the zero,
  // so the text reads "1.0" although the glyph names carry a suffix.
  const bytes = await pdfOf([{ content: textAt('Version \\201.\\200', 50, 700) }], async (doc) => {
    await doc.flush();
    const font = dictAt(dictAt(doc.getPage(0).node.Resources(), 'Font'), 'F')!;
    font.set(PDFName.of('Encoding'), doc.context.obj({ Differences: [128, 'zero.os', 'one.os'] }));
  });
  expect(new TextDecoder().decode((await exported(bytes, 'txt')).bytes)).toMatch(/Version 1 ?\.0/);
});

test('a headline that clips a colour stays in the picture, and colours nothing else', async () => {
  const pdf = await pdfOf([{ content: textAt('Darunter', 60, 600) }], async (doc) => {
    // The engine clips only with fonts that the document holds.
    const font = await embedAppFont(doc, 'bold');
    const page = doc.getPage(0);
    const headline = `BT ${page.node.newFontDictionary('H', font.ref)} 60 Tf 60 700 Td ${font.encodeText('Verlauf')} Tj ET`;
    // Mode 7 adds the letters to the clipping path, so the red area over the whole page shows only
    // inside the headline. Q ends the clip again.
    page.node.addContentStream(
      doc.context.register(doc.context.stream(`q 7 Tr ${headline} 1 0 0 rg 0 0 595 842 re f Q`)),
    );
  });
  const { bytes } = await exported(pdf, 'docx');
  expect(textsOf(xmlOf(bytes, 'word/document.xml'))).toEqual(['Darunter']);
  const picture = await pixelsOf(unzipSync(bytes)['word/media/seite1.png']);
  // The first pixel is the upper left corner. It would be red if the area had been painted without
  // its clip.
  expect([...picture.data.subarray(0, 3)]).toEqual([255, 255, 255]);
});

// Sizes are in twentieths of a point for Word and in 12700ths for slides. 5000 points would be
// 63500000, so the slide shrinks to 51206400 and its height by the same factor. The small page
// grows: 36 points are 457200, which is doubled to 914400, and the width is doubled with it.
test.each([
  ['docx', [2384, 3370], 'word/document.xml', 'w:h="31680"'],
  ['pptx', [5000, 2500], 'ppt/presentation.xml', 'cx="51206400" cy="25603200"'],
  ['pptx', [100, 36], 'ppt/presentation.xml', 'cx="2540000" cy="914400"'],
] as const)('as %s, a page of %j points is scaled into the limits', async (format, size, path, expected) => {
  const { bytes } = await exported(await pdfOf([{ content: textAt('Plan', 10, 10), size: [...size] }]), format);
  expect(partOf(bytes, path)).toContain(expected);
});

const PRICES = [
  ['Ware', 'Preis', 'Steuer', 'Tag'],
  ['Stuhl', '1.234,50 EUR', '19 %', '01.02.2020'],
  ['Gutschrift', '-12,00 EUR', '7,5 %', '12.05.1849'],
];
/**
 * The matrix maps (x, y) to (595 - y, x), which a page rotated by 90 degrees turns upright again.
 * It stands at the very front because it has to apply to all cells.
 */
const priceTable = (turned: boolean) =>
  PRICES.flatMap((row, y) => row.map((text, x) => textAt(text, 60 + 120 * x, 500 - 16 * y)))
    .join('')
    .replace(/^/, turned ? '0 1 -1 0 595 0 cm ' : '');

test('a table on a turned page arrives in Excel as values, and opens again with them', async () => {
  const pdf = await pdfOf([{ content: priceTable(true), rotate: 90 }, { content: textAt('Nur Text', 60, 700) }]);
  const { bytes, notice } = await exported(pdf, 'xlsx', [1, 2]);
  expect(notice?.text).toBe('Eine Tabelle auf einem Blatt exportiert.');
  const values = all(xmlOf(bytes, 'xl/worksheets/sheet1.xml'), 'v').map(({ textContent }) => Number(textContent));
  // 43862 is the serial number of 1 February 2020, and percentages arrive as fractions. The date
  // from 1849 is missing here, as Excel's count of days starts in 1900; the check after reopening
  // shows that it is kept as text.
  expect(values).toEqual([1234.5, 0.19, 43862, -12, 0.075]);
  // The sheet is converted to a PDF and exported again as text, which shows that the number
  // formats display the values as they were written, with the amounts now in euros.
  const again = await (await exported(await convertToPdf('xlsx', bytes, 'Akte.xlsx'), 'txt')).blob.text();
  for (const text of ['1.234,50 €', '19 %', '7,5 %', '01.02.2020', '-12,00 €', '12.05.1849'])
    expect(again).toContain(text);
  // Asked for alone, the page without a table gives a refusal. Together with the first page it was
  // passed over, and the notice spoke of one table.
  await expect(exported(pdf, 'xlsx', [2])).rejects.toThrow(ExportRefusal);
});

/** What a scan shows in place of letters. Recognised text is hidden. */
const scannedAt = (text: string, x: number, y: number) =>
  `${Array.from(text, (_, letter) => `${x + 6 * letter} ${y} 2 8 re f`).join(' ')} 3 Tr ${textAt(text, x, y)}`;

test('what only its red colour shows as minus arrives in Excel as minus and red; where nothing tells, the person reads of it', async () => {
  // The two middle amounts are red and have no sign. `0 g` before the other cells is needed
  // because a colour would otherwise stay in force for those that follow.
  const table = (total: string, drawnAt: typeof scannedAt) =>
    [
      ['Posten', 'Betrag'],
      ['Verkauf', '500,00'],
      ['Miete', '120,50'],
      ['Porto', '9,50'],
      ['Rest', total],
    ]
      .flatMap((row, y) =>
        row.map(
          (text, x) =>
            `${/^(?:120|9),50/.test(text) ? '1 0 0 rg' : '0 g'} ${drawnAt(text, 60 + 120 * x, 500 - 16 * y)}`,
        ),
      )
      .join('');
  const read = async (total: string, drawnAt: typeof scannedAt = textAt) => {
    const { bytes, changes } = await exported(await pdfOf([{ content: table(total, drawnAt) }]), 'xlsx');
    const [sheet, styles] = ['worksheets/sheet1', 'styles'].map((part) => xmlOf(bytes, `xl/${part}.xml`));
    const [formats, fonts] = [all(styles, 'cellXfs xf'), all(styles, 'fonts font')];
    // The way to a cell's colour leads from its style index to the cell format, and from there to
    // the font. Any colour entry counts as red here; its value is not compared.
    const isRed = (cell: Element) =>
      fonts[Number(formats[Number(cell.getAttribute('s'))].getAttribute('fontId'))].querySelector('color');
    const cells = all(sheet, 'c').filter((cell) => cell.querySelector('v'));
    return { values: cells.map((cell) => [Number(cell.textContent), Boolean(isRed(cell))]), notes: changes?.notes };
  };
  const whole = await read('370,00');
  // The scan draws small bars for letters and hides the text, so its colour can be seen only in
  // the bars. It must lead to the same sheet as real letters.
  expect(await read('370,00', scannedAt)).toEqual(whole);
  // The total decides the sign: 500 - 120.5 - 9.5 is 370, so the red amounts have to be negative.
  expect(whole).toEqual({
    values: [
      [500, false],
      [-120.5, true],
      [-9.5, true],
      [370, false],
    ],
    notes: undefined,
  });
  // A total of 1 fits neither 370 nor 630, the sums with and without minus. The amounts then stay
  // positive and red, and the note names them for the person to check.
  expect(await read('1,00')).toEqual({
    values: [
      [500, false],
      [120.5, true],
      [9.5, true],
      [1, false],
    ],
    notes: ['Rote Zahlen ohne Minuszeichen zählen als Plus: „120,50“, „9,50“'],
  });
});

test.each(['xlsx', 'txt'] as const)('as %s, a page without text among others is named', async (format) => {
  // The second page has a filled square but no text. The note has to name it when it is exported
  // along with the other, and must be absent when only the first page is asked for.
  const pdf = await pdfOf([{ content: priceTable(false) }, { content: '0 0 50 50 re f' }]);
  const scan = 'Ohne Text: Seite 2. Bei Scans erst die Texterkennung nutzen.';
  expect((await exported(pdf, format, [1, 2])).changes?.notes).toEqual([scan]);
  expect((await exported(pdf, format, [1])).changes).toBeUndefined();
});

test('bullets that are drawn as shapes arrive in Word, but not the square before a text in a row or in another colour', async () => {
  const square = (x: number, y: number) => `${x} ${y} 4 4 re f\n`;
  const list = [700, 680].map((y) => square(60, y + 3) + textAt(`Punkt ${y}`, 74, y)).join('');
  // The square before "rot" stands in a row behind another text, and the one before "Umsatz" is
  // red beside black letters. Both look like a legend and not like a list.
  const pdf = await pdfOf([
    {
      content: `${list}${textAt('Farbe', 60, 600)}${square(96, 603)}${textAt('rot', 104, 600)}1 0 0 rg ${square(60, 503)}0 g ${textAt('Umsatz', 74, 500)}`,
    },
  ]);
  const body = xmlOf((await exported(pdf, 'docx')).bytes, 'word/document.xml');
  const paragraphs = all(body, 'p').map((paragraph) => textsOf(paragraph).join(''));
  // `textsOf` also gathers text from nested paragraphs. One that holds others therefore appears
  // with their joined text before them, as "Farberot" does.
  expect(paragraphs.filter(Boolean)).toEqual(['▪Punkt 700', '▪Punkt 680', 'Farberot', 'Farbe', 'rot', 'Umsatz']);
  const html = await (await exported(pdf, 'html')).blob.text();
  expect(html.match(/•&emsp;Punkt \d+/g)).toEqual(['•&emsp;Punkt 700', '•&emsp;Punkt 680']);
  expect(html).not.toContain('•&emsp;rot');
});

test('the shaded balls before the items of a slide are bullets', async () => {
  const items = [700, 680].map((y) => `q 1 0 0 1 60 ${y + 2} cm /Ball Do Q ${textAt(`Ei ${y}`, 74, y)}`).join('');
  // The ball is a radial shading in a form of its own, running from white to black. The page
  // contains no path or letter that could be recognised as a bullet.
  const pdf = await pdfOf([{ content: items }], (doc) => {
    const { context } = doc;
    const color = { FunctionType: 2, Domain: [0, 1], C0: [1], C1: [0], N: 1 };
    const Sh = { ShadingType: 3, ColorSpace: 'DeviceGray', Coords: [2, 3, 0, 2.5, 2.5, 2.5], Function: color };
    const entries = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 5, 5], Resources: { Shading: { Sh } } };
    const ball = context.register(context.stream('/Sh sh', entries));
    dictAt(doc.getPage(0).node, 'Resources')!.set(PDFName.of('XObject'), context.obj({ Ball: ball }));
  });
  const html = await (await exported(pdf, 'html')).blob.text();
  expect(html.match(/•&emsp;Ei \d+/g)).toEqual(['•&emsp;Ei 700', '•&emsp;Ei 680']);
});

test('in Word a label and its value stay together when one above them grows', async () => {
  const address = ['Herrn', 'Balthasar Immenroth', 'Am See 48', '78479 Reichenau'];
  const labels = ['Zeichen', 'Name', 'Telefon', 'Datum'];
  const values = ['BI/26', 'Petra Hug', '07732 8841-20', '4. Dezember 2026'];
  const column = (texts: string[], x: number, pitch: number) =>
    texts.map((text, line) => textAt(text, x, 700 - line * pitch, 9)).join('');
  // The address has a line pitch of 13.5 and the other columns one of 11, so the rows share a
  // height only at the top: the second lines are already at 686.5 and 689. Labels must be paired
  // with their values, not with the address.
  const pdf = await pdfOf([{ content: column(address, 60, 13.5) + column(labels, 355, 11) + column(values, 425, 11) }]);
  const body = xmlOf((await exported(pdf, 'docx')).bytes, 'word/document.xml');
  // The first ones have a row of their own, together with "Herrn".
  const joined = values.slice(1).map((value) => textsOf(holding(body, 'p', value)).join(' '));
  expect(joined).toEqual(['Name Petra Hug', 'Telefon 07732 8841-20', 'Datum 4. Dezember 2026']);
});

/** Two rows with a line around each cell, the upper one grey. */
const RULED_TABLE = `0.8 g 50 680 200 20 re f 0.2 0.4 0.6 RG 0.5 w 50 660 200 40 re 50 680 m 250 680 l 150 660 m 150 700 l S 0 g
${textAt('Ware', 55, 686, 10)}${textAt('Preis', 155, 686, 10)}${textAt('Regal', 55, 666, 10)}${textAt('89,00', 155, 666, 10)}`;

test('Word draws the lines of a table itself, but a picture on the page stays one', async () => {
  const plain = xmlOf((await exported(await pdfOf([{ content: RULED_TABLE }]), 'docx')).bytes, 'word/document.xml');
  expect(all(plain, 'tc').map((cell) => textsOf(cell).join(''))).toEqual(['Ware', 'Preis', 'Regal', '89,00']);
  const colors = (selector: string, name: string) =>
    new Set(all(plain, selector).map((element) => element.getAttribute(name)));
  // The expected colours follow from the operators: 0.2, 0.4 and 0.6 of 255 are 33, 66 and 99 in
  // hexadecimal, and a grey of 0.8 is CC. Sets make a single deviating border or fill show up.
  expect([colors('tcBorders > *', 'w:color'), colors('shd', 'w:fill')]).toEqual([
    new Set(['336699']),
    new Set(['CCCCCC']),
  ]);
  // With its lines and shading drawn by Word, the table must leave no picture of the page behind
  // it.
  expect(all(plain, 'anchor')).toEqual([]);

  // An inline picture of one red dot.
  const picture = 'q 60 0 0 60 400 500 cm BI /W 1 /H 1 /CS /RGB /BPC 8 ID \xff\x00\x00 EI Q';
  // The picture lies at (400, 500), well clear of the table. The table must still be recognised,
  // and exactly one picture must remain.
  const pictured = await exported(await pdfOf([{ content: `${RULED_TABLE} ${picture}` }]), 'docx');
  const body = xmlOf(pictured.bytes, 'word/document.xml');
  expect([all(body, 'tbl').length, all(body, 'pic').length]).toEqual([1, 1]);
});

test('what lies on a layer that is switched off stays out of the text', async () => {
  // The text between BDC and EMC belongs to the layer that the page's resources call L. The
  // catalog lists the same layer as switched off in its default state.
  const content = `${textAt('Grundriss', 50, 700)}/OC /L BDC ${textAt('Kalkulation', 50, 600)}EMC`;
  const bytes = await pdfOf([{ content }], (doc) => {
    const { context, catalog } = doc;
    const layer = context.register(context.obj({ Type: 'OCG', Name: PDFString.of('Intern') }));
    catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer] } }));
    dictAt(doc.getPage(0).node, 'Resources')!.set(PDFName.of('Properties'), context.obj({ L: layer }));
  });
  for (const format of ['txt', 'html'] as const) {
    const text = await (await exported(bytes, format)).blob.text();
    expect([text.includes('Grundriss'), text.includes('Kalkulation')]).toEqual([true, false]);
  }
});

test('flowing text drops a footer, but not a letter that every page repeats', async () => {
  const withFooter = (content: string) => ({ content: content + textAt('Vertrag, Seite 1', 60, 30) });
  const html = async (...contents: string[]) =>
    (await exported(await pdfOf(contents.map(withFooter)), 'html', [1, 2])).blob.text();
  // The body is compared as a whole, so a remnant of the footer or an empty paragraph would fail
  // the test.
  expect(await html(textAt('Eins', 60, 700), textAt('Zwei', 60, 700))).toContain(
    '<body>\n<p>Eins</p>\n<p>Zwei</p>\n</body>',
  );
  expect(await html(fullPage('Brief '), fullPage('Brief '))).toContain('49 Brief');
  // The two payments stand at the same height and differ only in their digits, just as page
  // numbers in a footer do. They still have to stay in the text.
  const payslip = (month: string, amount: string) => textAt(month, 60, 700) + textAt(`Auszahlung ${amount}`, 60, 300);
  expect(await html(payslip('Januar', '2.001,17'), payslip('Februar', '1.998,40'))).toContain('Auszahlung 2.001,17');
});

/**
 * The data holds four bytes for each pixel, red, green, blue and alpha, row by row from the top.
 */
async function pixelsOf(png: Uint8Array): Promise<ImageData> {
  const image = await createImageBitmap(new Blob([png as BlobPart]));
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
  context.drawImage(image, 0, 0);
  return context.getImageData(0, 0, image.width, image.height);
}

test('pictures come in the order asked for, and the TIFF holds the same pixels', async () => {
  const pdf = await pdfOf(
    Array.from({ length: 10 }, (_, index) => ({
      content: `1 0 0 rg ${textAt(`${index}`, 9, 9)}`,
      size: [40 + index, 30],
    })),
  );
  // At 72 dpi a point is a pixel, which keeps the pictures small. Their names must come in the
  // order asked for, page 3 before page 1, as the zip keeps the order in which its entries were
  // added.
  const zip = await exported(pdf, 'png', [3, 1], { dpi: 72 });
  const pictures = unzipSync(zip.bytes);
  expect([zip.name, ...Object.keys(pictures)]).toEqual(['Akte (Bilder).zip', 'Akte Seite 03.png', 'Akte Seite 01.png']);

  const tiff = await exported(pdf, 'tiff', [3, 1], { dpi: 72 });
  const { stdout, stderr, status } = await runJudge('tiffinfo', ['-D', '-d', 'a.tif'], { 'a.tif': tiff.bytes });
  expect([status, stderr]).toEqual([0, '']);
  // Bytes 10 to 19 of a copy are overwritten to prove that the judge does report a broken strip.
  // Without this, the empty error output above would say little.
  const damaged = await runJudge('tiffinfo', ['-D', 'a.tif'], { 'a.tif': tiff.bytes.slice().fill(255, 10, 20) });
  expect(damaged.stderr).toContain('Decoding error');
  expect(stdout.match(/Resolution: 72, 72 pixels\/inch/g)).toHaveLength(2);
  const strips = stdout.split('Strip 0:').slice(1);
  for (const [index, png] of Object.values(pictures).entries()) {
    // The listing of a strip is cut off at the next equals sign or TIFF heading, so that no number
    // from the text after it is taken for a pixel.
    const read = strips[index].split(/=|TIFF/)[0].match(/\b[0-9a-f]{2}\b/g)!;
    // Each fourth byte is the alpha value, which the strip does not hold, so it is dropped before
    // comparing.
    const rgb = (await pixelsOf(png)).data.filter((_, at) => at % 4 < 3);
    expect(read.map((digits) => Number.parseInt(digits, 16))).toEqual([...rgb]);
  }
});

test('pictures and slides show the letters that another program could not draw in a field', async () => {
  const form = await filledElsewhere('Ş', '');
  // With `editableText: false` the slide carries its page as a picture, which makes the two
  // formats comparable. The PNG is made from an encrypted copy, so the way through a password is
  // tested as well.
  const slides = unzipSync((await exported(form, 'pptx', [1], { editableText: false })).bytes);
  const slide = Object.entries(slides).find(([name]) => name.endsWith('.png'))![1];
  const password = 'geheim';
  const protection = { userPassword: password, ownerPassword: password, permissions: DEFAULT_PERMISSIONS };
  const job = { bytes: await encryptWithPassword(form, protection), password, baseName: 'Akte', pageNumbers: [1] };
  const { blob } = await exportPages(job, 'png');
  for (const png of [await bytesOf(blob), slide]) {
    // Blank white paper has 255 in every channel, so a value below 100 shows that the letter was
    // really drawn.
    expect((await pixelsOf(png)).data.some((value) => value < 100)).toBe(true);
  }
});

test('the Office files pass the validator, which finds a wrong order of elements', async () => {
  // One page gathers cases that need special markup: a table, blanks made of underscores and dots,
  // text running upwards, letters squeezed to 60 percent and a raised digit.
  const sideBySide = `${priceTable(false)} 0 0 9 9 re f ${textAt('Name __________ Ort ......', 60, 400)}
    BT /F 9 Tf 0 1 -1 0 20 300 Tm (Am Rand) Tj ET BT /F 20 Tf 60 Tz 60 300 Td (Schmal) Tj /F 12 Tf 8 Ts (1) Tj ET`;
  const pages = [{ content: sideBySide }, { content: fullPage('Text '), rotate: 270 }, { content: RULED_TABLE }];
  const pdf = await pdfOf(pages, (doc) => watermark(doc, [1]));
  const validate = async (name: string, bytes: Uint8Array) =>
    JSON.parse((await runJudge('ooxml-validator', [name], { [name]: bytes })).stdout).errors;
  const cases = [
    ['docx', {}],
    ['docx', { wordLayout: 'flow' }],
    ['xlsx', {}],
    ['pptx', {}],
  ] as const;
  const files = await Promise.all(cases.map(([format, options]) => exported(pdf, format, [1, 2, 3], options)));
  expect(await Promise.all(files.map(({ name, bytes }) => validate(name, bytes)))).toEqual([[], [], [], []]);

  // An alignment is put in as the first child of the first paragraph's properties, out of the
  // order that the schema asks for. This control shows that the four empty lists of errors mean
  // something.
  const disordered = partOf(files[0].bytes, 'word/document.xml').replace('<w:pPr>', '<w:pPr><w:jc w:val="left"/>');
  const parts = { ...unzipSync(files[0].bytes), 'word/document.xml': strToU8(disordered) };
  expect(await validate('a.docx', zipSync(parts))).not.toEqual([]);
});

test('a cancelled export stops after the page it is on', async () => {
  const cancel = new AbortController();
  const done: number[] = [];
  // `push` returns the new length, which is never 0, so the abort follows each report. After the
  // first of two pages the fraction is 0.5, and a second report would show that the export had
  // gone on.
  const onProgress = (fraction: number) => done.push(fraction) && cancel.abort();
  const job = { bytes: await threePages(), baseName: 'Akte', pageNumbers: [1, 2], signal: cancel.signal, onProgress };
  await expect(exportPages(job, 'pptx')).rejects.toThrow('abort');
  expect(done).toEqual([0.5]);
});

test('the line above a sum makes no fraction of the amounts in a sheet', async () => {
  // The thin bar at y 675 has an amount above and one below it, just as in a fraction. Both must
  // arrive in the sheet in this order and not be merged into one text with a slash.
  const sum = `${textAt('=', 88, 671)}${textAt('800,00', 100, 684)}${textAt('920,00', 100, 664)}100 675 37 0.5 re f\n`;
  const { bytes } = await exported(await pdfOf([{ content: sum }]), 'xlsx', [1], { sheets: 'pages' });
  const sheet = partOf(bytes, 'xl/worksheets/sheet1.xml');
  expect(sheet).toMatch(/800.*920/);
  expect(sheet).not.toContain('800,00/920,00');
});
