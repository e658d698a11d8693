/*
 * Checks that placeholders are filled in a single pass and that aligned texts start at the right
 * x.
 */
import { expect, test } from 'vitest';
import { alignedX, fillStampPlaceholders, fillWatermarkPlaceholders } from './stamp-text.ts';

test('placeholders are filled once, in any case', () => {
  const fill = (text: string) => fillStampPlaceholders(text, 5, 14, '5.1.2026', '{seite} $& {unbekannt}.pdf');
  expect(fill('Seite {SEITE} von {seiten}, {Datum}')).toBe('Seite 5 von 14, 5.1.2026');
  expect(fill('{datei} {constructor}')).toBe('{seite} $& {unbekannt}.pdf {constructor}');
  expect(fillWatermarkPlaceholders('{Empfänger}, {EMPFAENGER}, {datum}', 'Müller', 'heute')).toBe(
    'Müller, Müller, heute',
  );
});

test('texts stand left, right or in the middle', () => {
  // A text 100 wide centres at (595 - 100) / 2 = 247.5 and ends right at 595 - 36 - 100 = 459.
  expect(['left', 'center', 'right'].map((slot) => alignedX(slot, 100, 595, 36))).toEqual([36, 247.5, 459]);
});
