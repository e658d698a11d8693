import { expect, test } from 'vitest';
import { findMisreadNumbers, findMisreadTerms } from './misread-words.ts';

test.each([
  ['Müller', 'Herr Mül1er, Möller', ['Mül1er']],
  ['Schmidt', 'Frau Schrnidt und Schmitt', ['Schrnidt']],
  ['Cornelia Werner', 'an Comelia Werner.', ['Comelia Werner']],
  ['Hofmann', 'Hotmann Hoffmann Hofmanns', ['Hotmann']],
  ['Illerweg 113', 'Ilerweg 113, Illerweg 118', ['Ilerweg 113']],
  ['2502 2642', 'Nr. 2592 2642', ['2592 2642']],
  ['Ilse Fuchs', 'Ise Fuchs, Fuchs, Iise; Else-Fuchs', ['Ise Fuchs', 'Fuchs, Iise']],
  ['Tillmann Werner', 'Herr Telmann Werner, Frau Werner, Till Werner', ['Telmann Werner']],
  [
    'Gisela Müller-Lüdenscheidt',
    'Frau Gisela Müller Ludenscheigt, Miller-Lüden-\nscheidt, Gisela',
    ['Gisela Müller Ludenscheigt', 'Miller-Lüden-\nscheidt, Gisela'],
  ],
  ['Wolfgang Becker', 'Wollgang Becker, Wolfgang Decker, Wolfram Becker', ['Wollgang Becker']],
  ['Schneider', 'Schreiner, Schneiders, Schreider', ['Schreider']],
  ['19.07.1988', 'am 19.07,.,1988, 19 und 07.1988', ['19.07,.,1988']],
  [
    'Wolfgang Böttcher',
    'Wolfg ang Böttche ir, WolfgangBöttcher, Wolfgang Böttger',
    ['Wolfg ang Böttche ir', 'WolfgangBöttcher'],
  ],
  ['Paul Berg', 'Paula Berg und Peter Berg', []],
  ['Schön', 'Das ist schon alles.', []],
  ['Voß', 'Vor dem Haus', []],
])('"%s" is found where recognition took signs for others that look alike', (term, text, expected) => {
  expect(findMisreadTerms(text, [term]).map(({ match }) => match)).toEqual(expected);
});

test.each([
  ['iban', 'DE89 3704 0044\n0532 O130 07 | DE 12 Betten', ['DE89 3704 0044\n0532 O130 07']],
  ['iban', 'lban DE8g 3704 0044 0532 0130 00 bei', ['DE8g 3704 0044 0532 0130 00']],
  ['iban', 'DEY4 6295 8255 8141 2404 24', ['DEY4 6295 8255 8141 2404 24']],
  ['iban', 'DE21 1487 2,403 7085 3829 85, E 12345,67 12345,67 12345,67', ['DE21 1487 2,403 7085 3829 85']],
  ['iban', 'F 12 13 14 15 16 17 18 19 20 21', []],
  ['iban', 'DE89 3704 0044 0532 0130 00 4.318,27 EUR', ['DE89 3704 0044 0532 0130 00']],
  ['iban', 'AT61 1904 3002 3457 3201\n8,00 EUR', ['AT61 1904 3002 3457 3201']],
  ['iban', 'DE89 3704 0044 0532 0130 000 4 Konten', ['DE89 3704 0044 0532 0130 000']],
  ['date', 'am O1.02,2026 und 12.. Marz 1955', ['O1.02,2026', '12.. Marz 1955']],
  ['date', '83.03.1991; 12,50 € 2026', ['83.03.1991']],
  ['iban', 'DE41 4898 1084 §795 8230 61', ['DE41 4898 1084 §795 8230 61']],
  ['phone', 'Telefon 0707 l 1701013', ['0707 l 1701013']],
  ['email', 'anna.berg web.de, otto©kanzlei-wolf.de', ['anna.berg web.de', 'otto©kanzlei-wolf.de']],
  ['email', 'an uwe. schaefer@web. de oder gern.\ninfo@web.de', ['uwe. schaefer@web. de', 'info@web.de']],
  ['email', 'bei web.de oder www.gmx.de mehr. siehe firma.de', []],
  ['phone', 'Postfach 0398, 80331 München', []],
  ['phone', 'Tel 0173. 9827233, 06549 ! 76083', ['0173. 9827233', '06549 ! 76083']],
])('misread numbers (%s) in "%s"', (id, text, expected) => {
  const found = findMisreadNumbers(text, [id]);
  expect(found.map(({ match }) => match)).toEqual(expected);
  expect(found.every(({ label }) => label.endsWith('(unsicher gelesen)'))).toBe(true);
});
