/*
 * Each row of the table describes two pages. Letters in brackets on the first go to `notePage` as
 * covered, the others as kept, and the second page is served through `readText`. `stillReadable`
 * then has to give the pages on which a marked name or number can still be read, and its masked
 * form. The last two tests leave the table to set what fields show and the fate of single letters.
 */
import { expect, test } from 'vitest';
import type { SortedItem } from './invisible-text.ts';
import { MarkedNames } from './marked-names.ts';

/**
 * The s flag lets one mark run over line breaks, as the address in the second row does.
 */
const MARKED = /\[(.*?)\]/s;

/** The part in brackets lies under a mark. */
function lettersOf(text: string): SortedItem[] {
  // The capturing group makes `split` keep the bracketed parts between the others. A text that
  // begins with a bracket yields an empty first part, which adds no letters.
  return text.split(/(\[.*?\])/s).map((part) => {
    const str = part.replace(MARKED, '$1');
    // `notePage` reads one fate for each UTF-16 unit, so both arrays have to be of equal length.
    // Only a part that had brackets to lose differs from `str`.
    return { item: { str }, fates: Array(str.length).fill(str === part ? 'kept' : 'covered') } as unknown as SortedItem;
  });
}

// Columns: first page, second page, page numbers, masked names. Rows with empty lists guard
// against false finds: "Braunschweig" is no "Braun", as at most two letters may follow a name, and
// "einer Schulleiterin" makes that word a common noun. "Der Richter" would do the same, but "A.
// Richter" on the same page shows it to be a surname too.
test.each([
  ['Frau [Anna Schönfeld] klagt.', 'Frau Schönfelds Anwalt', [2], ['Sc•••••ld']],
  ['[Frau\nAnna Schönfeld\nHauptstraße 5\n04109 Leipzig] Sehr geehrte Frau Schönfeld,', '', [1], ['Sc•••••ld']],
  ['[Schönfeld]', 'a.schoenfeld@example.de, Hauptstraße', [2], ['Sc•••••ld']],
  ['[Çiğdem Yıldırım]', 'cigdem_yildirim@example.de, YILDIRIM', [2], ['Çi••em', 'Yı••••ım']],
  ['Konto [DE89 3704 0044 0532 0130 00]', 'IBAN: DE89370400440532013000', [2], ['DE••••••••00']],
  ['Konto [DE89 3704 0044 0532 0130 00]', 'Kontonummer 532013000, BLZ 37040044', [2], ['53•••••00']],
  ['geboren am [14.03.1967]', 'geb. 14. März 1967', [2], ['14••••••67']],
  ['geboren am [14. 3. 1967] in Ulm', '*14.03.67 (59 Jahre), 12.03.67', [2], ['14•••••••67']],
  ['geboren am [14.03.1967]', 'Bescheid vom 15.03.1967, Nr. 14.03.1967.2', [], []],
  ['[Miete an IBAN DE89 3704 0044 0532 0130 00, Fax 0731 9876543]', 'IBAN und Fax: siehe oben', [], []],
  ['Preis: [48.750,00 €]', 'Rate 1 von EUR 48.750,–, PLZ 48750', [2], ['48•••••00']],
  ['Miete [850,00 EUR]', 'Kaution 1.700 EUR', [], []],
  ['Tel. [0731 9876543]', '+49 (0)731 98 76-543', [2], ['07••••••••43']],
  ['Tel. [+49 731 9876543]', 'Telefon (0731) 9876543', [2], ['49••••••••43']],
  ['[Jörg Hartung]', 'Herr Hartung', [2], ['Ha•••ng']],
  ['[Braun]', 'Die Jacke ist braun. Frau Braunschweig', [], []],
  ['[leidet seit Mai an Husten und ruft zurück unter 0176 55512340]', 'Husten, 0176/55512340', [2], ['01••••••••40']],
  ['[leidet seit Mai an Diabetes und nimmt Tabletten]', 'Diabetes, Tabletten', [], []],
  ['[Kundennummer 2026, Lieferung]', 'Kundennummer 2026, Lieferung', [], []],
  ['[Die Klägerin Anna Schönfeld]', 'Klägerin und Beklagter, die Schönfeld kannte', [2], ['Sc•••••ld']],
  ['Pächter: [von der Heide]', 'Herr v. d. Heide zahlt.', [2], ['He•de']],
  ['Zahlung [von der Gemeinde bezahlt]', 'Wald bei Gemeinde Holdorf', [], []],
  ['[Anna Schönfeld, Schulleiterin]', 'Das ist Aufgabe einer Schulleiterin. Schulleiterin', [], []],
  ['[Eva Bacher]', 'Termin mit bacher. Bacher sagt ab.', [2], ['Ba••er']],
  ['Mail: [praxis@dr-wolf.de, kanzlei@abel.de]', 'Praxis am See, Kanzlei am Markt', [], []],
  ['[Große Gasse 5]', 'Große Teile, eine große Menge', [], []],
  [
    '[01.04.2025, 02.04.2025, Schönfeld]',
    '01.04.2025 02.04.2025 Schönfeld',
    [2],
    ['Sc•••••ld', '01••••••25', '02••••••25'],
  ],
  ['[Anna Richter]', 'Der Richter gab A. Richter recht.', [2], ['Ri•••er']],
])('"%s" with "%s" on the next page', async (first, second, pageNumbers, masked) => {
  const names = new MarkedNames();
  names.notePage(0, lettersOf(first));
  // Page 0 is answered from what `notePage` kept, so `second` is only read for index 1, which is
  // page number 2. The second row expects 1 because the surname also stands beside its own mark.
  expect(
    await names.stillReadable(
      2,
      async () => second,
      () => '',
    ),
  ).toEqual({ pageNumbers, masked });
});

test('a name under a mark that a field beside it still shows is readable', async () => {
  const names = new MarkedNames();
  names.notePage(0, lettersOf('Frau [Schönfeld] klagt.'));
  // The text of page 1 has lost the covered name and page 2 is empty, so only the field can lead
  // to a find.
  const typedOn = (pageIndex: number) => (pageIndex === 0 ? 'Schönfeld, Anna' : '');
  expect((await names.stillReadable(2, async () => '', typedOn)).pageNumbers).toEqual([1]);
});

test('a mark that only touches the first letter of a name is meant for the whole name', async () => {
  const names = new MarkedNames();
  // Of the 8 letters of "Großmann" 7 are covered, more than half, so the touched "G" is taken
  // along. Of "Ulm" only the "l" is touched and nothing covered, so the word isn't noted and its
  // return on the next page goes unreported.
  const fates = [
    ...Array(5).fill('kept'),
    'touched',
    ...Array(7).fill('covered'),
    'touched',
    'kept',
    'touched',
    'kept',
  ];
  names.notePage(0, [{ item: { str: 'Frau Großmann Ulm' }, fates } as unknown as SortedItem]);
  const answer = await names.stillReadable(
    2,
    async () => 'Großmanns Anwalt aus Ulm',
    () => '',
  );
  expect(answer).toEqual({ pageNumbers: [2], masked: ['Gr••••nn'] });
});
