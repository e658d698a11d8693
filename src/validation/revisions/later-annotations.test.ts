/*
 * Builds small contracts as PDF text, has one person sign them and a second sign after changes,
 * and checks what is then said of the document. A case is two maps from object number to object
 * source: what differs in the signed file, and what the later revision writes. `judge` lays both
 * over defaults, reads the signatures back and returns state and notes. The first table expects
 * the state "changed"; the second expects "intact" with a given note or none. Many cases of one
 * table have a near twin in the other, so the pair marks where the limit lies.
 */
import { expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { makeHolder } from '../fixtures/authorities.ts';
import {
  countersigned,
  form,
  type Objects,
  page,
  sealBy,
  signatureValue,
  signedContract,
  stream,
} from '../fixtures/written-files.ts';
import { readSignatures } from '../read-signatures.ts';
import { classifyDocument } from '../signature-state.ts';
import { describeLaterNotes } from '../signature-texts.ts';

/**
 * Made once and shared by the whole run. It must exist before the two signers, whose certificates
 * it issues.
 */
const office = await makeHolder('Amt', { extensions: ['authority'] });
/**
 * Both certificates come from one issuer, so their serials must differ: issuer and serial together
 * identify a certificate.
 */
const [anna, bert] = [
  sealBy(await makeHolder('Anna', { issuer: office, serial: 5 })),
  sealBy(await makeHolder('Bert', { issuer: office, serial: 6 })),
];

/**
 * The name F must match the `/F` that `text` selects. One case passes its own resources to bind F
 * to another font.
 */
const FONT = '/Resources<</Font<</F 8 0 R>>>>';
/**
 * The string pattern replaces just the first `<<`, the start of the stream's dictionary, so later
 * ones in the content stay as they are. Passing `more` drops the font as well, which suits looks
 * without text. The box is 200 by 20, the size of PRICE and FREE, so there a look is drawn at its
 * own scale; in CLAUSE, 70 wide, it is squeezed to 0.35 of its width.
 */
const drawing = (content: string, more = FONT) =>
  stream(content).replace('<<', `<</Subtype/Form/BBox[0 0 200 20]${more}`);
/**
 * The words go into a PDF string as they are, so a caller must escape brackets and write letters
 * such as "ä" as octal, `\\344`.
 */
const text = (words: string) => `BT /F 12 Tf 2 5 Td (${words}) Tj ET`;
/**
 * Fills the whole box with white and then sets the colour back to black. Without the last `0 g`,
 * text added behind it would be white on white.
 */
const ON_WHITE = '1 g 0 0 200 20 re f 0 g ';
/** Price, clause and date stand at 700, 650 and 600. */
const CONTRACT = stream(
  'BT /F 20 Tf 50 700 Td (125.000,00 Euro) Tj 0 -50 Td (Er haftet nicht.) Tj 0 -50 Td (Ulm, 31.12.20) Tj ET',
);
/**
 * Begins 10 points before the text and 5 below its baseline, so the digits lie fully inside.
 */
const PRICE = '40 695 240 715';
/**
 * Starts 80 points into its line, so it covers the end of the sentence and leaves the beginning
 * readable.
 */
const CLAUSE = '130 645 200 665';
/**
 * Lies below the lowest line, at 600, so an entry here meets no signed text unless a case puts
 * some there.
 */
const FREE = '50 500 250 520';
/**
 * Field and widget are one object, which is why a case can replace both by number 9. The text size
 * equals that of CONTRACT, so an entry can pass for part of a printed number. `more` comes last
 * and takes the value, the look and the scripts.
 */
const field = (rect: string, more = '') =>
  `<</FT/Tx/T(Feld)/Subtype/Widget/F 4/DA(/F 20 Tf 0 g)/Rect[${rect}]${more}>>`;
/**
 * Points to object 11, so a case that uses it must supply that object in one of its two maps.
 */
const LOOK = '/AP<</N 11 0 R>>';
/**
 * An annotation belongs to a page through the page's list, so the page is written anew along with
 * it. The list must go on naming 9 and 30, or the field and the second signature would vanish from
 * the page too.
 */
const comment = (subtype: string, rect: string, more: string): Objects => ({
  3: page('9 0 R 30 0 R 10 0 R'),
  10: `<</Subtype/${subtype}/F 4/Rect[${rect}]${more}>>`,
});

/**
 * The chosen value stays 125 in both revisions. Its case moves just the grey bar, from the upper
 * half of the box to the lower one.
 */
const LIST = field(FREE, `/V(125)/Opt[(125)(925)]${LOOK}`).replace('/Tx', '/Ch');

/** A stamp of one picture that is only painted where this says so, 200 by 20 pixels. */
const picture = (isPainted: (x: number, y: number) => boolean): Objects => {
  // Picture and mask share this dictionary: one byte for a pixel, so 200 by 20 needs exactly 4000
  // bytes. The picture itself is white throughout, and the mask decides where it is seen.
  const gray = '/Subtype/Image/Width 200/Height 20/ColorSpace/DeviceGray/BitsPerComponent 8';
  // Pixels run row by row from the top: index 430 is x 30, y 2. `\xff` is opaque and `\0` clear. A
  // pixel is one point wide on the page, so painting x from 71 to 129 covers 121 to 180 there,
  // which is the end of the clause.
  const pixels = Array.from({ length: 4000 }, (_, at) => (isPainted(at % 200, Math.floor(at / 200)) ? '\xff' : '\0'));
  return {
    ...comment('Stamp', '50 645 250 665', LOOK),
    11: drawing('200 0 0 20 0 0 cm /I Do', '/Resources<</XObject<</I 12 0 R>>>>'),
    12: stream('\xff'.repeat(4000)).replace('<<', `<<${gray}/SMask 13 0 R`),
    13: stream(pixels.join('')).replace('<<', `<<${gray}`),
  };
};

/** Bert's signature with these lines in its picture, and this reason. */
const signedAs = (lines: readonly string[], reason = ''): Objects => ({
  30: `<</FT/Sig/T(Gegenzeichnung)/Subtype/Widget/F 4/Rect[300 50 500 114]/P 3 0 R/V 31 0 R${LOOK}>>`,
  31: signatureValue(`/SubFilter/ETSI.CAdES.detached/Reason(${reason})`),
  11: drawing(`BT /F 9 Tf 12 TL 2 60 Td ${lines.map((line) => `T* (${line}) Tj`).join(' ')} ET`).replace(
    '200 20',
    '200 64',
  ),
});
/** Bert's signature on a white ground over what stands at 700. */
const ON_LINE: Objects = {
  30: `<</FT/Sig/T(Gegenzeichnung)/Subtype/Widget/F 4/Rect[${PRICE}]/P 3 0 R/V 31 0 R${LOOK}>>`,
  11: drawing(ON_WHITE + text('Bert')),
};
/** A field with this entry, its format, and what it shows. */
const formatted = (script: string, value: string, shown: string): Objects => ({
  9: field(FREE, `/V(${value})/AA<</F<</S/JavaScript/JS(${script})>>>>/AP<</N 12 0 R>>`),
  12: drawing(text(shown)),
});
/**
 * The backslashes keep the script's brackets from being read as those of the PDF string around it.
 * It asks for two decimals after a comma: 1250 becomes "1.250,00 EUR". "5.210,00 EUR" fails by its
 * digits; "125.000 EUR" has the same digits, 125000, but no comma before the last two.
 */
const IN_EURO = 'AFNumber_Format\\(2, 2, 0, 0, " EUR", false\\);';
/**
 * Entry and display are both laid out as three numbers with dots, so they are compared in order: 1
 * and 01, 2 and 02, then 26 and 2026, which agree because 2026 % 100 is 26.
 */
const IN_DIGITS = 'AFDate_FormatEx\\("dd.mm.yyyy"\\);';
/**
 * Here the layouts differ, so it is enough that the numbers shown, 30 and 2026, are found among
 * those held. The month 12 is left over, as it appears as a word.
 */
const IN_WORDS = 'AFDate_FormatEx\\("d. mmmm yyyy"\\);';
/**
 * `Tm` sets direction and place at once, in place of the `Td` in `text`. With `-1 0 0 -1 20 15`
 * the line runs to the left from x 20, upside down, and "99" reads as "66".
 */
const turned = (matrix: string, digits: string) => drawing(`BT /F 12 Tf ${matrix} Tm (${digits}) Tj ET`);

/** What Anna's card says, once Bert has signed as well: in which state the document is, and what was noted. */
async function judge(signed: Objects, later: Objects) {
  // The case's objects are spread last, so they replace a default as a whole; nothing within an
  // object is merged.
  const first = await signedContract(anna, {
    3: page('9 0 R'),
    4: CONTRACT,
    5: form('9 0 R'),
    9: field(FREE),
    ...signed,
  });
  // The defaults add signature 30 to page and form. A case that writes object 3 or 5 itself must
  // name 30 again. They also list no other annotation, so one that the signed page listed as 14 is
  // gone even when `later` is empty.
  const file = await countersigned(first, bert, { 3: page('9 0 R 30 0 R'), 5: form('9 0 R 30 0 R'), ...later });
  // The file is a string with one character for a byte. UTF-8 would make two bytes of `\xff` and
  // shift lengths and offsets.
  const signatures = await readSignatures(encodeLatin1(file));
  // The state is that of the whole document, while the notes are taken from the first signature,
  // which the later revision follows.
  return { state: classifyDocument(signatures, new Map()), notes: describeLaterNotes(signatures[0]) };
}

// Title, signed objects, later objects. "000" between "125" and "Euro" counts because it reads as
// the rest of one amount, 125000 Euro. In the scan case, `3 Tr` makes the text invisible and adds
// five characters; with the two of `ET`, that gives the 7 in the new length.
test.each<[string, Objects, Objects]>([
  [
    'an entry on white over a word',
    { 9: field(CLAUSE) },
    { 9: field(CLAUSE, `/V(x)${LOOK}`), 11: drawing(ON_WHITE + text('x')) },
  ],
  [
    'a ground over a word that lay on a hidden layer when it was signed',
    { 9: field(CLAUSE, '/AP<</N 12 0 R>>'), 12: drawing(ON_WHITE, '/OC 13 0 R'), 13: '<</Type/OCG/Name(x)>>' },
    { 9: field(CLAUSE, `/V(x)${LOOK}`), 11: drawing(ON_WHITE + text('x')) },
  ],
  [
    'a price that only shows under the mouse',
    {},
    { ...comment('Stamp', PRICE, '/AP<</N 12 0 R/R 11 0 R>>'), 11: drawing(ON_WHITE + text('900')), 12: drawing('') },
  ],
  [
    'a price that an entry shows while it is pressed',
    { 9: field(FREE, '/V(100)/AP<</N 12 0 R>>'), 12: drawing(text('100')) },
    { 9: field(FREE, '/V(100)/AP<</N 12 0 R/D 11 0 R>>'), 11: drawing(text('900')) },
  ],
  [
    'another drawing within that of an entry',
    {
      9: field(FREE, '/V(100)/AP<</N 12 0 R>>'),
      12: drawing('/X Do', '/Resources<</XObject<</X 13 0 R>>>>'),
      13: drawing(text('100')),
    },
    { 13: drawing(text('900')) },
  ],
  [
    'an entry drawn anew in a font whose digits may be others',
    { 9: field(FREE, '/V(100)/AP<</N 12 0 R>>'), 12: drawing(text('100')) },
    {
      12: drawing(text('100'), '/Resources<</Font<</F 13 0 R>>>>'),
      13: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[49/nine]>>/ToUnicode 14 0 R>>',
      14: stream('1 begincodespacerange <00><ff> endcodespacerange 1 beginbfchar <31><0031> endbfchar'),
    },
  ],
  [
    'an underline gone that was drawn as a price',
    {
      3: page('9 0 R 14 0 R'),
      12: drawing(ON_WHITE + text('900')),
      14: `<</Subtype/Underline/F 4/Rect[${PRICE}]/AP<</N 12 0 R>>>>`,
    },
    {},
  ],
  [
    'a stamp over the price in a signed field',
    { 9: field(FREE, '/V(125)') },
    { ...comment('Stamp', FREE, LOOK), 11: drawing(ON_WHITE + text('900')) },
  ],
  [
    'a stamp over the recognised words of a scan',
    {
      4: CONTRACT.replace('BT', 'BT 3 Tr').replace(
        /Length \d+/,
        (_) => `Length ${CONTRACT.indexOf('ET') - CONTRACT.indexOf('BT') + 7}`,
      ),
    },
    { ...comment('Stamp', PRICE, LOOK), 11: drawing(ON_WHITE + text('900')) },
  ],
  ['a black marker over the clause', {}, comment('Highlight', CLAUSE, '/C[0 0 0]')],
  [
    'a stamp over the price that lay unlisted in the signed file',
    { 10: `<</Subtype/Stamp/F 4/Rect[${PRICE}]${LOOK}>>`, 11: drawing(ON_WHITE + text('900')) },
    { 3: page('9 0 R 30 0 R 10 0 R') },
  ],
  [
    'an "8" typed over the first digit of the price',
    { 9: field('48 695 70 717') },
    { 9: field('48 695 70 717', '/V(8)') },
  ],
  ['a bar that makes a "7" of the first "1"', {}, comment('Ink', PRICE, '/InkList[[51 713 57 713]]')],
  [
    'a small white box over the comma of the price',
    { 4: stream('BT /F 12 Tf 50 700 Td (1250,00 Euro) Tj ET') },
    { ...comment('Square', '76.5 697 80 702', LOOK), 11: drawing('1 g 0 0 200 20 re f') },
  ],
  ['a picture that is clear but for a part over a word', {}, picture((x) => x > 70 && x < 130)],
  [
    'many thin white lines over the price',
    {},
    {
      ...comment('Stamp', PRICE, LOOK),
      11: drawing(`1 G 2 w ${[0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20].map((y) => `0 ${y} m 200 ${y} l S`).join(' ')}`),
    },
  ],
  [
    'a white box with a frame over the price',
    {},
    { ...comment('Square', PRICE, LOOK), 11: drawing('1 w 1 G 1 g 0.5 0.5 199 19 re b') },
  ],
  [
    'a small note gone that was drawn as a price',
    { 3: page('9 0 R 14 0 R'), 12: drawing(text('900')), 14: '<</Subtype/Text/Rect[50 500 80 520]/AP<</N 12 0 R>>>>' },
    {},
  ],
  [
    'a broad white line over the price that readers draw',
    {},
    comment('Line', PRICE, '/C[1 1 1]/BS<</W 20>>/L[45 707 245 707]'),
  ],
  [
    'an empty signature field with a ground over the price',
    {},
    {
      ...comment('Widget', PRICE, '/FT/Sig/T(Neu)/MK<</BG[1 1 1]>>'),
      5: form('9 0 R 30 0 R 10 0 R'),
    },
  ],
  [
    'a list that marks another line than the chosen one',
    { 9: LIST, 11: drawing(`0.6 g 0 10 200 10 re f 0 g ${text('125 925')}`) },
    { 11: drawing(`0.6 g 0 0 200 10 re f 0 g ${text('125 925')}`) },
  ],
  [
    'another figure in the data of an XFA form',
    { 5: form('9 0 R', '/XFA[(datasets) 12 0 R]'), 12: stream('<a><Preis>100</Preis></a>') },
    { 5: form('9 0 R 30 0 R', '/XFA[(datasets) 12 0 R]'), 12: stream('<a><Preis>900</Preis></a>') },
  ],
  [
    'a signature whose picture only says what the price is',
    {},
    signedAs(['Der Preis betr\\344gt 900 Euro.'], 'Der Preis beträgt 900 Euro.'),
  ],
  ['a signature on a word of a sentence', { 4: stream('BT /F 20 Tf 50 700 Td (Er haftet) Tj ET') }, ON_LINE],
  ['a digit before a price', { 9: field('30 695 49 717') }, { 9: field('30 695 49 717', '/V(9)') }],
  [
    'zeros between a price and its currency',
    { 4: stream('BT /F 20 Tf 50 700 Td (125) Tj 70 0 Td (Euro) Tj ET'), 9: field('84 695 119 717') },
    { 9: field('84 695 119 717', '/V(000)') },
  ],
  [
    'an entry turned upside down',
    { 9: field(FREE, '/V(99)/AP<</N 12 0 R>>'), 12: drawing(text('99')) },
    { 12: turned('-1 0 0 -1 20 15', '99') },
  ],
  [
    'an entry whose digits are drawn from the right',
    { 9: field(FREE, '/V(19)/AP<</N 12 0 R>>'), 12: drawing(text('19')) },
    { 12: drawing('BT /F 12 Tf 12 5 Td (1) Tj -7 0 Td (9) Tj ET') },
  ],
  [
    'a formatted amount with its digits in another order',
    formatted(IN_EURO, '1250', '1.250,00 EUR'),
    formatted(IN_EURO, '1250', '5.210,00 EUR'),
  ],
  [
    'a formatted amount with its cents as thousands',
    formatted(IN_EURO, '1250', '1.250,00 EUR'),
    formatted(IN_EURO, '1250', '125.000 EUR'),
  ],
])('%s counts as a change', async (_, signed, later) => {
  // Compares the state alone, so notes may come along without failing the case.
  expect(await judge(signed, later)).toMatchObject({ state: 'changed' });
});

/**
 * The flag makes this a drop-down, unlike LIST. `/DV` holds the proposal the form came with;
 * replacing `/V(1` leaves it at 125, because there a D stands between the slash and the V.
 */
const CHOICE = field(FREE, '/V(125)/DV(125)/Opt[(125)(925)]').replace('/Tx', '/Ch/Ff 131072');
/**
 * The action under `/C` marks the field as calculated. What its script does is of no account here,
 * as the cases write the sums themselves.
 */
const SUM = (sum: string) => field(FREE, `/V(${sum})/AA<</C<</S/JavaScript/JS(1)>>>>`);

// The second entry is the expected note. The "9" before the price stands 2 points farther left
// than in the first table, a tenth of the text size, and so is no longer one number with it. "500"
// behind "81" is just noted, as it begins like an amount of its own. "26" behind "31.12.20" gives
// no note, since "20" and "26" make a year.
test.each<[string, string, Objects, Objects]>([
  [
    'a number before a price, in a column of its own',
    '„9“ vor „125.000,00“ (Seite 1)',
    { 9: field('28 695 49 717') },
    { 9: field('28 695 49 717', '/V(9)') },
  ],
  [
    'a signature with name, date and reason',
    '',
    {},
    signedAs(['Digital signiert von', 'Bert', '30.12.2026, 14:30', 'Zahlt 5 EUR'], 'Zahlt 5 EUR'),
  ],
  [
    'a signature on the label of its line',
    '',
    { 4: stream('BT /F 20 Tf 50 700 Td (Unterschrift Mieter) Tj ET') },
    ON_LINE,
  ],
  [
    'a signature with an address',
    '',
    {},
    signedAs(['Bert Muster', 'Leiter der Abteilung Einkauf', 'Hauptstr. 1, 89073 Ulm', 'Tel. 0731 12345']),
  ],
  [
    'a signature whose picture states something below the name',
    '„Bert Der Preis beträgt 900 Euro.“ im Bild einer Signatur (Seite 1)',
    {},
    signedAs(['Bert', 'Der Preis betr\\344gt 900 Euro.']),
  ],
  ['a formatted amount', '', formatted(IN_EURO, '', ''), formatted(IN_EURO, '-1250.333333', '-1.250,33 EUR')],
  ['a formatted date', '', formatted(IN_WORDS, '', ''), formatted(IN_WORDS, '30.12.2026', '30. Dezember 2026')],
  ['a date with zeros before its day', '', formatted(IN_DIGITS, '', ''), formatted(IN_DIGITS, '1.2.26', '01.02.2026')],
  [
    'cents that a script adds',
    '',
    formatted('util.printf\\(\\)', '', ''),
    formatted('util.printf\\(\\)', '1250', '1.250,00'),
  ],
  [
    'an amount behind the number of its line',
    '„500“ hinter „81“',
    { 4: stream('BT /F 20 Tf 50 700 Td (81) Tj 57 0 Td (EUR) Tj ET'), 9: field('73 695 106 717') },
    { 9: field('73 695 106 717', '/V(500)') },
  ],
  [
    'digits behind a number',
    '„000“ hinter „125“',
    { 4: stream('BT /F 20 Tf 50 700 Td (125) Tj ET'), 9: field('84 695 140 717') },
    { 9: field('84 695 140 717', '/V(000)') },
  ],
  [
    'a unit behind a number',
    '„Mio.“ hinter „125“',
    { 4: stream('BT /F 20 Tf 50 700 Td (125) Tj ET'), 9: field('86 695 140 717') },
    { 9: field('86 695 140 717', '/V(Mio.)') },
  ],
  [
    'a "nicht" in a gap of a sentence',
    '„nicht“ vor „alles.“',
    { 4: stream('BT /F 20 Tf 50 700 Td (Er zahlt) Tj 150 0 Td (alles.) Tj ET'), 9: field('130 695 195 717') },
    { 9: field('130 695 195 717', '/V(nicht)') },
  ],
  ['another proposal chosen', '„925“ statt „125“', { 9: CHOICE }, { 9: CHOICE.replace('/V(1', '/V(9') }],
  ['another sum', '„925“ statt „125“', { 9: SUM('125') }, { 9: SUM('925') }],
  [
    'a text of its own',
    '„zuzüglich 900 Euro“ (Seite 1)',
    {},
    { ...comment('FreeText', FREE, LOOK), 11: drawing(text('zuz\\374glich 900 Euro')) },
  ],
  [
    'a signature by hand on text',
    'Bild oder Zeichnung',
    {},
    picture((x, y) => Math.abs(10 + 8 * Math.sin(x / 4) - y) < 2),
  ],
  [
    'a struck clause',
    '„Er haftet nicht.“ durchgestrichen',
    {},
    comment('StrikeOut', '50 645 200 665', '/QuadPoints[50 665 200 665 50 645 200 645]'),
  ],
  ['a first sum', '', { 9: SUM('0,00') }, { 9: SUM('925') }],
  ['the year of a date', '', { 9: field('174 595 220 617') }, { 9: field('174 595 220 617', '/V(26)') }],
  [
    'the year in a field over its digits',
    '',
    { 9: field('166 595 220 617') },
    { 9: field('166 595 220 617', '/V(26)') },
  ],
  [
    'an amount before its cents',
    '',
    { 4: stream('BT /F 20 Tf 92 700 Td (,00 Euro) Tj ET'), 9: field('40 695 92 717') },
    { 9: field('40 695 92 717', '/V(1250)') },
  ],
  ['an entry where nothing stands', '', {}, { 9: field(FREE, '/V(14)') }],
  [
    'an entry on white over a hint',
    '',
    { 4: stream('BT /F 12 Tf 55 505 Td (Vor- und Nachname) Tj ET') },
    { 9: field(FREE, `/V(Jan)${LOOK}`), 11: drawing(ON_WHITE + text('Jan')) },
  ],
])('%s leaves a document unchanged, with the note "%s"', async (_, note, signed, later) => {
  const { state, notes } = await judge(signed, later);
  // Holds for cases with a note too: a note tells of an addition without making the document count
  // as changed.
  expect(state).toBe('intact');
  // Two checks are needed, because `toContain('')` passes for any string and would let unexpected
  // notes through.
  if (note) expect(notes).toContain(note);
  else expect(notes).toBe('');
});
