/*
 * Checks where the entries of a form end up once they are merged into the page's own text. Each
 * case lists the page's own items first and the entries behind them, since `withEntriesInPlace`
 * tells the two apart by a count alone. Some cases join `str` and `hasEOL` into one text, so that
 * blanks and line ends are checked along with the order.
 */
import { expect, test } from 'vitest';
import { withEntriesInPlace } from './entries-in-place.ts';

/**
 * A letter is 5 points wide, so `PLZ` at 50 ends at 65, and an entry at 80 stands behind it.
 */
const item = (str: string, x: number, y: number, hasEOL = false) => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f', hasEOL },
  transform: [10, 0, 0, 10, x, y],
});

test('entries follow their labels, and stand above the captions of lines to write on', () => {
  const own = [
    ...[item('PLZ', 50, 700), item('Ort', 150, 700, true), item('Bemerkung', 50, 670, true)],
    ...[item('Ich bin einverstanden.', 50, 600, true), item('Ort, Datum', 50, 548, true)],
  ];
  // `Bad Muskau` is listed before `02826`, so the order of the list can't be what places them.
  const entries = [
    ...[
      item('Bad', 180, 698),
      item(' ', 195, 698),
      item('Muskau', 200, 698),
      item('02826', 80, 698),
      item('Nussallergie,', 50, 656),
      item('keine Eier', 50, 644),
    ],
    item('Görlitz, 5. Mai', 50, 560),
  ];
  const text = withEntriesInPlace([...own, ...entries], own.length)
    .map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str))
    .join('');
  expect(text).toBe(
    'PLZ 02826 Ort Bad Muskau\nBemerkung Nussallergie,\nkeine Eier\nIch bin einverstanden.\nGörlitz, 5. Mai\nOrt, Datum\n',
  );
});

test('an entry stands neither within a word of its label nor before the caption of the next one', () => {
  const own = [
    ...[item('G', 50, 700), item('EBOREN AM', 55, 700), item('ORT', 200, 700, true)],
    ...[item('Im Notfall anrufen', 50, 623, true)],
    ...[item('Telefon', 50, 600), item(' ', 85, 600), item('Mobil', 150, 600, true)],
  ];
  // `3. Mai 1984` begins below the `G` but has to wait for the rest of the word, an item of its
  // own. Both numbers go before `Telefon`, where the row of captions begins.
  const entries = [item('3. Mai 1984', 50, 685), item('0341 1234', 50, 612), item('0171 5678', 150, 612)];
  const text = withEntriesInPlace([...own, ...entries], own.length)
    .map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str))
    .join('');
  expect(text).toBe('GEBOREN AM 3. Mai 1984 ORT\nIm Notfall anrufen\n0341 1234 0171 5678\nTelefon Mobil\n');
});

test('rows of a table to fill in stay rows, and each further entry of a list stands below the first', () => {
  const own = [
    ...[item('Datum ', 50, 700), item('Strecke ', 150, 700), item('km', 300, 700, true)],
    ...[item('Mitreisende', 50, 620, true), item('Bitte Belege beilegen.', 50, 540, true)],
  ];
  // These rows have to come out between `km` and `Mitreisende`, and the second has no cell for
  // `Strecke`.
  const entries = [
    ...[item('3. März', 50, 680), item('Köln–Fulda', 150, 680), item('232', 300, 680)],
    ...[item('4. März', 50, 660), item('41', 300, 660)],
    ...[item('Max Groß', 50, 600), item('Ida Weiß', 50, 578)],
  ];
  const text = withEntriesInPlace([...own, ...entries], own.length)
    .map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str))
    .join('');
  expect(text).toBe(
    'Datum Strecke km\n3. März Köln–Fulda 232\n4. März 41\nMitreisende Max Groß\nIda Weiß\nBitte Belege beilegen.\n',
  );
});

test('an entry belongs to the small label above it, not to text far to its left', () => {
  // `Frau Groß` is level with the entry but ends at 95, 205 points before it.
  const label = { ...item('Datum', 300, 712, true), transform: [7, 0, 0, 7, 300, 712], height: 7 };
  const own = [item('Frau Groß', 50, 700, true), label];
  const text = withEntriesInPlace([...own, item('3. Mai', 300, 700)], own.length);
  expect(text.map(({ str }) => str)).toEqual(['Frau Groß', 'Datum', ' 3. Mai']);
});

test('a long answer goes to the label far above it, but not where that has its own entry', () => {
  const far = (entries: ReturnType<typeof item>[]) =>
    withEntriesInPlace([item('Land:', 50, 700, true), ...entries], 1).map(({ str }) => str);
  const remark = item('Bitte anrufen', 53, 668);
  expect(far([remark])).toEqual(['Land:', ' Bitte anrufen']);
  const state = { ...item('Bayern', 80, 706), transform: [8, 0, 0, 8, 80, 706] };
  // Neither entry has the leading blank that a place behind a label brings.
  expect(far([state, remark])).toEqual(['Land:', 'Bayern', 'Bitte anrufen']);
});

test('an entry takes the place of the line that was drawn for it', () => {
  // The drawn lines reach from 80 to 130 and from 170 to 210, so the entries at 90 and 170 each
  // begin on one.
  const own = [item('Name: __________ Datum: ________', 50, 700, true)];
  const entries = [item('Groß', 90, 702), item('3. Mai', 170, 702)];
  const [{ str }] = withEntriesInPlace([...own, ...entries], own.length);
  expect(str).toBe('Name: Groß Datum: 3. Mai ');
});
