import { expect, test } from 'vitest';
import { withEntriesInPlace } from './entries-in-place.ts';

const item = (str: string, x: number, y: number, hasEOL = false) => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f', hasEOL },
  transform: [10, 0, 0, 10, x, y],
});

test('entries follow their labels, and stand above the captions of lines to write on', () => {
  const own = [
    ...[item('PLZ', 50, 700), item('Ort', 150, 700, true), item('Bemerkung', 50, 670, true)],
    ...[item('Ich bin einverstanden.', 50, 600, true), item('Ort, Datum', 50, 548, true)],
  ];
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
    ...[item('Telefon', 50, 600), item(' ', 85, 600), item('Mobil', 150, 600, true)],
  ];
  const entries = [item('3. Mai 1984', 50, 685), item('0341 1234', 50, 612), item('0171 5678', 150, 612)];
  const text = withEntriesInPlace([...own, ...entries], own.length)
    .map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str))
    .join('');
  expect(text).toBe('GEBOREN AM 3. Mai 1984 ORT\n0341 1234 0171 5678\nTelefon Mobil\n');
});
