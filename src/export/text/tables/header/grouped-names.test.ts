/*
 * Checks how the lines above a table become levels of column names: which are joined, which stay
 * apart, and how many columns a name covers. Most tests build a page from baselines and left
 * edges, send it through flowPageOf without drawn lines and compare rows written with "|" between
 * the cells; one calls partHeadings directly. A few look at the rows below instead, where wrapped
 * names and rows of words could be mistaken for something else.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import type { TableLine } from '../rows/table-rows.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';
import { partHeadings } from './headings.ts';

type Row = [y: number, ...LineText[]];

/**
 * Takes the first table of the page and gives undefined if there is none, so a comparison with
 * expected rows then fails instead of throwing.
 */
const tableOf = (...rows: Row[]) => {
  const [table] = flowPageOf({
    items: rows.flatMap(([y, ...texts]) => lineOf(y, ...texts)),
    boldFonts: new Set(),
    rulings: { horizontal: [], vertical: [], width: 595, height: 842 },
  })
    .flat()
    .flatMap((part) => ('kind' in part ? [part] : []));
  // A name over several columns is written once, in its first cell, and the others stay empty:
  // "Cases|||" covers three.
  return table?.rows.map((row) => row.join('|'));
};

/** Numbers end at the right edge of their columns. */
const numbers = (y: number, name: string, ends: readonly number[], ...texts: string[]): Row => [
  y,
  [name, 50],
  ...texts.map((text, index): LineText => [text, ends[index] - 5 * text.length]),
];

// The baselines of both sides interleave: "Employment" at 707 and "rate" at 695 lie between the
// levels at 712, 701 and 690. The two must join into one name without pulling those levels
// together.
test('names of two levels stay apart beside a name of two lines', () => {
  const ends = [170, 220, 270, 320, 420];
  const rows = tableOf(
    [712, ['Early school leavers', 185]],
    [707, ['Employment', 370]],
    [701, ['Country', 50], ['Men', 175], ['Women', 273]],
    [695, ['rate', 385]],
    [690, ['2005', 150], ['2010', 200], ['2005', 250], ['2010', 300]],
    numbers(678, 'Poland', ends, '16.4', '42.0', '41.4', '10.4', '23.7'),
    numbers(666, 'Cyprus', ends, '31.2', '19.6', '39.2', '47.0', '16.4'),
    numbers(654, 'Malta', ends, '25.0', '23.7', '18.6', '20.1', '24.4'),
  );
  expect(rows?.slice(0, 4)).toEqual([
    'Country|Early school leavers||||Employment rate',
    '|Men||Women||',
    '|2005|2010|2005|2010|',
    'Poland|16.4|42.0|41.4|10.4|23.7',
  ]);
});

// With letters 5 points wide, "2012" starts at 306, just 6 points behind the end of the first
// numbers, while the longest number of its own column starts at 355. The nearest number would
// therefore be the wrong one; the order of the years has to count.
test('years at the left of wide cells belong to the numbers at their right, below a name of both', () => {
  const ends = [300, 400, 500];
  const rows = tableOf(
    [700, ['Titel', 50], ['Ansatz', 285]],
    [694, ['Ist', 420]],
    [688, ['2013', 210], ['2012', 306]],
    numbers(674, 'Mieten', ends, '6.601.774', '5.100.300', '2.118.983'),
    numbers(662, 'Geräte', ends, '3.401.112', '1.528.970', '1.728.970'),
    numbers(650, 'Reisen', ends, '5.377.793', '6.682.103', '6.382.104'),
  );
  expect(rows).toEqual([
    'Titel|Ansatz||Ist',
    '|2013|2012|',
    'Mieten|6.601.774|5.100.300|2.118.983',
    'Geräte|3.401.112|1.528.970|1.728.970',
    'Reisen|5.377.793|6.682.103|6.382.104',
  ]);
});

// The unit shares its baseline with "Port" and "Share" but continues "Cargo", 14 points higher.
// All three names have to end up in one row.
test('a unit in brackets goes on with the only name that stands above the others', () => {
  const ends = [250, 350];
  const rows = tableOf(
    [712, ['Cargo', 200]],
    [698, ['Port', 50], ['(million tonnes)', 170], ['Share', 325]],
    numbers(684, 'Antwerp', ends, '408.4', '6.7'),
    numbers(670, 'Amsterdam', ends, '372.1', '7.7'),
    numbers(656, 'Gdansk', ends, '312.9', '5.1'),
  );
  expect(rows?.[0]).toBe('Port|Cargo (million tonnes)|Share');
});

// "Wohnung" at 662 is equally far from "mit 1" at 674 and "mit 2" at 650, so distance can't
// decide. It belongs to the line above, as "Wohnungen" does at the end, where nothing follows.
test('names whose numbers stand beside their first line take the lines below them', () => {
  const ends = [180, 240];
  const rows = tableOf(
    [700, ['Merkmal', 50], ['2010', 160], ['2011', 220]],
    numbers(686, 'Wohngebäude', ends, '83', '69'),
    numbers(674, 'mit 1', ends, '59', '39'),
    [662, ['Wohnung', 50]],
    numbers(650, 'mit 2', ends, '70', '33'),
    [638, ['Wohnungen', 50]],
  );
  expect(rows?.slice(1)).toEqual(['Wohngebäude|83|69', 'mit 1 Wohnung|59|39', 'mit 2 Wohnungen|70|33']);
});

// "Fachabteilungen" reaches from 200 to 275 in the sentence above and so lies over both "Deadline"
// at 200 and "Progress" at 256. Taken for a name of the table, it would tie the two columns
// together.
test('names of neighbouring columns stay apart where a word of the text above lies over both', () => {
  const row = (y: number, ...texts: [string, string, string, string]): Row => [
    y,
    ...texts.map((text, index): LineText => [text, [50, 80, 200, 256][index]]),
  ];
  const rows = tableOf(
    [730, ['Unten stehen die Aufgaben der Fachabteilungen und ihre Fristen.', 50]],
    row(700, 'Nr.', 'Aufgabe', 'Deadline', 'Progress'),
    row(688, '1', 'Leitfaden', '11/2009', 'Under way'),
    row(676, '2', 'Umfrage', '11/2011', 'Completed'),
    row(664, '3', 'Bericht', '01/2013', 'Postponed'),
  );
  expect(rows?.[0]).toBe('Nr.|Aufgabe|Deadline|Progress');
});

// "bis 500 €" below "10 Mio. €" could pass for the rest of a wrapped cell. The line has a name of
// its own, "Schlüsselverlust", and must stay a row.
test('a row below amounts is one of its own, though some of its texts begin with a small letter', () => {
  const row = (y: number, ...texts: string[]): Row => [
    y,
    ...texts.map((text, index): LineText => [text, 50 + 100 * index]),
  ];
  const rows = tableOf(
    row(700, 'Leistung', 'Basis', 'Komfort', 'Premium'),
    row(685, 'Selbstbeteiligung', '150 €', '100 €', 'keine'),
    row(670, 'Deckungssumme', '5 Mio. €', '10 Mio. €', '50 Mio. €'),
    row(655, 'Schlüsselverlust', '–', 'bis 500 €', 'bis 5.000 €'),
    row(640, 'Auslandsschutz', 'Europa', 'Europa', 'weltweit'),
  );
  expect(rows?.[3]).toBe('Schlüsselverlust|–|bis 500 €|bis 5.000 €');
});

// "Anhang" ends at 226 and the date begins at 230, close enough to read as one text. The notes
// below, such as "(30)" from 202 to 222, show that it heads a column of its own.
test('a column of notes is no title, though a date stands beside its name', () => {
  const rows = tableOf(
    [712, ['Anhang', 196], ['31.12.2010', 230], ['31.12.2009', 290]],
    [701, ['TEUR', 260], ['TEUR', 320]],
    [690, ['Sachanlagen', 50], ['(30)', 202], ['52.007', 250], ['80.140', 310]],
    [679, ['Vorräte', 50], ['(35)', 202], ['91.254', 250], ['29.660', 310]],
    [668, ['Forderungen', 50], ['(22)', 202], ['39.728', 250], ['39.428', 310]],
  );
  expect(rows?.[0]).toBe('|Anhang|31.12.2010|31.12.2009');
});

// This one bypasses the page and passes lines with exact left and right edges, since the outcome
// depends on where the middle of the unit lies.
test('a unit in the middle below the names of all columns is one text, not two names of single columns', () => {
  const line = (baseline: number, ...texts: [text: string, left: number, right: number][]): TableLine => {
    const atoms = texts.map(([text, left, right]) => {
      const letter = (right - left) / text.length;
      // Letters share the width of the text evenly, and the offset of a match gives its place:
      // "Gross product" from 146 to 198 has letters of 4 points, so "product" runs from 146 + 6 *
      // 4 = 170 to 198.
      const words = Array.from(text.matchAll(/\S+/g), ({ 0: word, index }) => {
        const start = left + index * letter;
        return { text: word, left: start, right: start + word.length * letter };
      });
      return { text, words, left, right, size: 8, bold: false, gap: 0 };
    });
    return { atoms, baseline, size: 8 };
  };
  const columns: [number, number][] = [
    [61, 83],
    [171, 198],
    [221, 265],
    [320, 333],
    [341, 400],
    [440, 467],
  ];
  const names = line(
    676,
    ['Gross product', 146, 198],
    ['Private', 240, 265],
    ['Government', 289, 333],
    ['Gross fixed', 361, 400],
    ['Exports', 440, 467],
  );
  // The names reach from 146 to 467, with their middle at 306.5. A unit of 122 points that starts
  // at 246 has its middle at 307 and belongs to all of them; one that starts at 274 has it at 335,
  // too far to the right.
  const unitOf = (left: number) => line(654, ['Percentage change on previous year', left, left + 122]);
  const textsOf = (unit: TableLine) => partHeadings([names, unit], columns, 0.45)[1].atoms.map(({ text }) => text);
  expect(textsOf(unitOf(246))).toEqual(['Percentage change on previous year']);
  // Only the number of pieces is fixed here, not where the text is cut.
  expect(textsOf(unitOf(274))).toHaveLength(2);
});

// The name runs from 262 to 362, right above "Male" and the numbers that end at 300 and 350.
// Overlap alone would give it to that group, yet it has to cover all six columns.
test('a name above three groups is not that of the one in the middle', () => {
  const ends = [200, 250, 300, 350, 400, 450];
  const rows = tableOf(
    [712, ['Age', 50], ['Persons with a visit', 262]],
    [700, ['Total', 200], ['Male', 302], ['Female', 397]],
    numbers(688, '', ends, '2007', '2008', '2007', '2008', '2007', '2008'),
    numbers(676, 'Under 18', ends, '2.9', '16.9', '26.9', '76.6', '5.3', '73.5'),
    numbers(664, '18 to 44', ends, '38.8', '34.2', '81.5', '65.5', '78.0', '20.1'),
    numbers(652, 'Over 44', ends, '20.0', '52.1', '97.6', '86.9', '57.7', '42.0'),
  );
  expect(rows?.slice(0, 4)).toEqual([
    'Age|Persons with a visit|||||',
    '|Total||Male||Female|',
    '|2007|2008|2007|2008|2007|2008',
    'Under 18|2.9|16.9|26.9|76.6|5.3|73.5',
  ]);
});

// "Cases" from 232 to 257 and "Controls" from 396 to 436 lie over the middle column of their
// groups, but have to reach across the "n" and "95% CI" beside it. "Characteristic" on the same
// baseline must not be drawn in.
test('names of groups stay above three columns each, also beside the name of the rows', () => {
  const ends = [200, 250, 320, 370, 420, 490];
  const rows = tableOf(
    [700, ['Characteristic', 50], ['Cases', 232], ['Controls', 396]],
    numbers(688, '', ends, 'n', 'OR', '95% CI', 'n', 'OR', '95% CI'),
    numbers(676, 'Never smoker', ends, '581', '1.00', 'Ref.', '472', '1.00', 'Ref.'),
    numbers(664, 'Former smoker', ends, '87', '1.83', '0.89–3.58', '600', '1.44', '0.84–2.58'),
    numbers(652, 'Family history', ends, '411', '1.49', '0.73–2.45', '347', '1.41', '0.54–1.86'),
  );
  expect(rows?.slice(0, 3)).toEqual([
    'Characteristic|Cases|||Controls||',
    '|n|OR|95% CI|n|OR|95% CI',
    'Never smoker|581|1.00|Ref.|472|1.00|Ref.',
  ]);
});

// The first line has no text above the names of the rows, and the next holds words instead of
// numbers. Joining them would give "Greece No"; "Strategy adopted" at the left marks a row.
test('rows of words are none of the names above them, though the rows have no name themselves', () => {
  const rows = tableOf(
    [700, ['Greece', 200], ['Hungary', 270], ['Austria', 340]],
    [688, ['Strategy adopted', 50], ['No', 210], ['Yes', 280], ['Planned', 340]],
    [676, ['Own budget', 50], ['Yes', 208], ['No', 283], ['No', 353]],
    [664, ['Last evaluation', 50], ['2010', 205], ['2008', 277], ['2006', 347]],
    [652, ['Number of projects', 50], ['108', 208], ['172', 280], ['220', 350]],
  );
  expect(rows).toEqual([
    '|Greece|Hungary|Austria',
    'Strategy adopted|No|Yes|Planned',
    'Own budget|Yes|No|No',
    'Last evaluation|2010|2008|2006',
    'Number of projects|108|172|220',
  ]);
});

// "2024" ends at 235, exactly where the first "%" begins, and could be read with it as one name.
// Its middle at 225 is close to that of the three names below, which reach from 175 to 280.
test('a year in the middle above three names is that of all, and no beginning of "%"', () => {
  const ends = [200, 240, 280, 320, 360];
  const rows = tableOf(
    [700, ['2024', 215], ['2019', 320]],
    numbers(688, 'Partei', ends, 'Votes', '%', 'Seats', '%', 'Seats'),
    numbers(676, 'Greens', ends, '13,800', '20.6', '6', '34.0', '5'),
    numbers(664, 'Labour', ends, '11,605', '38.4', '2', '18.3', '4'),
    numbers(652, 'Centre', ends, '26,754', '25.6', '15', '28.0', '19'),
  );
  expect(rows?.slice(0, 2)).toEqual(['Partei|2024|||2019|', '|Votes|%|Seats|%|Seats']);
});

test('doses above the sizes of groups are names, below the one of all', () => {
  const columns = [200, 300, 400];
  // Puts the middle of a text 30 points right of its column's start, at 5 points a letter: "10 mg"
  // in the second column starts at 300 + 30 - 12.5 = 317.5. An empty name places no item.
  const centred = (y: number, name: string, ...texts: string[]): Row => [
    y,
    ...(name ? [[name, 50] satisfies LineText] : []),
    ...texts.map((text, index): LineText => [text, columns[index] + 30 - 2.5 * text.length]),
  ];
  // "10 mg" holds a number like a value, yet it is a name that goes on in "(N=119)". The title
  // above is centred on the middle column alone and still covers all three.
  const rows = tableOf(
    [712, ['Adverse event', 50], ['Number of patients (%)', 275]],
    centred(700, '', 'Placebo', '10 mg', '20 mg'),
    centred(688, '', '(N=115)', '(N=119)', '(N=112)'),
    centred(676, 'Diarrhoea', '29.2', '3.6', '11.6'),
    centred(664, 'Vomiting', '23.0', '21.3', '2.7'),
    centred(652, 'Headache', '3.6', '6.2', '26.6'),
  );
  expect(rows?.slice(0, 2)).toEqual([
    'Adverse event|Number of patients (%)||',
    '|Placebo (N=115)|10 mg (N=119)|20 mg (N=112)',
  ]);
});

// "1 000" has its middle at 232.5, that of the three names from 145 to 320, so it counts for all
// of them and is written in the first. By position alone it would fall to "Männer", and by its
// digits it could be a value.
test('"1 000" and "%" below the names of columns are a row of units', () => {
  const ends = [200, 260, 320, 400];
  const rows = tableOf(
    numbers(700, 'Land', ends, 'Bevölkerung', 'Männer', 'Frauen', 'Ausländer'),
    [684, ['1 000', 220], ['%', 395]],
    numbers(668, 'Kärnten', ends, '1.209,4', '531,4', '678,1', '20,6'),
    numbers(652, 'Salzburg', ends, '2.313,2', '1.517,3', '795,9', '3,2'),
    numbers(636, 'Tirol', ends, '1.570,5', '636,3', '934,2', '16,1'),
  );
  expect(rows?.slice(0, 2)).toEqual(['Land|Bevölkerung|Männer|Frauen|Ausländer', '|1 000|||%']);
});
