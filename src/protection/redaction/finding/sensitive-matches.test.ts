/*
 * Checks which parts of a page's text become hits, by running short sample texts through the
 * searches and comparing what comes back. The two big tables take opposite ways through
 * `findSensitiveMatches`: the first gives ids of patterns and no terms, the second one term and no
 * ids. Hits come back sorted by start and merged where they overlap, so the expected lists are in
 * the order of the text. Some checks cut the hit out of the original text by its offsets, which
 * proves the offsets; others read `match`, which holds the text as the search had rewritten it.
 * The later tests cover merging, masking, recognised text and missing terms, and no test depends
 * on another.
 */
import { expect, test } from 'vitest';
import { findRecognisedTerms, findSensitiveMatches, maskMatch, missingTerms } from './sensitive-matches.ts';

/**
 * Its check digits are right, which the rows rely on: with "0131" in place of "0130" the same
 * number must give no hit. It is 27 signs long with its blanks and 22 without.
 */
const IBAN = 'DE89 3704 0044 0532 0130 00';

// Rows hold the ids, the text and the hits. Many show a number cut back or found after a failed
// try. In "0171 2345678\n12 Paar" the pattern takes in the "12", but eleven digits before the
// break are a complete number, so `checkedPart` drops the last group. In "Nr. 12345 4111 1111 1111
// 1111" the try from "12345" fails the Luhn sum at 17 and at 13 digits; the search then goes on
// one sign later, not behind the rejected text, and so still reaches the card, whose sum is 30.
test.each<[string[], string, string[]]>([
  [['phone'], '+49 158 8196 0449, 0177 0378649', ['+49 158 8196 0449', '0177 0378649']],
  [['phone'], 'mobil +49 154 2543\n9722.', ['+49 154 2543\n9722']],
  [['phone'], '089 641234 0151 23456789', ['089 641234', '0151 23456789']],
  // A later group may begin with a zero, and any of them may stand in the next line.
  [
    ['phone'],
    '0731 405 009, 089 6412345-064, 089 641234 04109 Leipzig',
    ['0731 405 009', '089 6412345-064', '089 641234'],
  ],
  [['phone'], '(0 73 91) 81 68\n07 3', ['(0 73 91) 81 68\n07 3']],
  [['date'], '14. Septem-\nber 1961, 10.\nNovembe\fr 1983', ['14. Septem-\nber 1961', '10.\nNovembe\fr 1983']],
  [['phone'], '+49 176 11 17 08\n61', ['+49 176 11 17 08\n61']],
  [['phone'], '+49 151 43 50\n01 06', ['+49 151 43 50\n01 06']],
  [['phone'], '0731 98765-\n43, 0171 2345678\n12 Paar', ['0731 98765-\n43', '0171 2345678']],
  [['phone'], 'Festnetz: 55 31 28, Tel. dienstl. 4711', ['55 31 28', '4711']],
  [['phone'], 'Justizplatz 2, 04109\n34 C 1207/26', []],
  [['iban'], `Konto ${IBAN}.`, [IBAN]],
  [['iban'], IBAN.replace('0130', '0131'), []],
  [['iban'], 'AT61 1904 3002 3457 3201 BIC', ['AT61 1904 3002 3457 3201']],
  [['iban'], IBAN.replaceAll(' ', '\u00a0'), [IBAN.replaceAll(' ', '\u00a0')]],
  [['iban', 'phone'], IBAN, [IBAN]],
  [['iban', 'phone'], 'DE02 1203 0000 0000 2020 51 1.234,50 €', ['DE02 1203 0000 0000 2020 51']],
  [['iban'], `Nr. KD12 3456 7890 ${IBAN}`, [IBAN]],
  [
    ['iban'],
    'DE89-3704-0044-0532-0130-00, de89370400440532013000',
    ['DE89-3704-0044-0532-0130-00', 'de89370400440532013000'],
  ],
  [['iban'], 'IBANDE89 3704 0044\n0532 0130 00', ['DE89 3704 0044\n0532 0130 00']],
  [
    ['iban'],
    'DE89 37O4 0044 O532 0l30 00, DEO2 1203 0000 0000 2020 51',
    ['DE89 37O4 0044 O532 0l30 00', 'DEO2 1203 0000 0000 2020 51'],
  ],
  [['iban'], 'NO93 8601 1117 947', ['NO93 8601 1117 947']],
  [
    ['iban', 'phone'],
    '89 3704 0044 0532 0130 00; 89370400440532013000; 61 1904 3002 3457 3201; 89 3704 0044 0532 0131 00',
    ['89 3704 0044 0532 0130 00', '89370400440532013000', '61 1904 3002 3457 3201'],
  ],
  [['card'], 'Nr. 12345 4111 1111 1111 1111', ['4111 1111 1111 1111']],
  [['card'], '4111 1111 1111 1111 12/27, 4111 1111 1111 1112', ['4111 1111 1111 1111']],
  [['email'], 'an max.m+x@post.example.de, nicht a@b', ['max.m+x@post.example.de']],
  [['phone'], '+49 30 1234567, 030 1234567, 0171-1234567, A0171234', ['+49 30 1234567', '030 1234567', '0171-1234567']],
  [
    ['phone'],
    '+49 (0)30 123 45 67; (030) 1234567; (0 30) 12 34 56',
    ['+49 (0)30 123 45 67', '(030) 1234567', '(0 30) 12 34 56'],
  ],
  [['phone'], '030 / 1234567; 07071/29-0; 0171\u20111234567', ['030 / 1234567', '07071/29-0', '0171\u20111234567']],
  [
    ['phone'],
    '+4915112345678; +4930/1234567; 0049(0)30 1234567; +01-819-564-4857',
    ['+4915112345678', '+4930/1234567', '0049(0)30 1234567', '+01-819-564-4857'],
  ],
  [['phone'], '02 11 / 4 56-78 90; Tel.: 0 30 12 34-56 0; 07 31 96 42', ['02 11 / 4 56-78 90', '0 30 12 34-56 0']],
  [['phone'], '030 1234567 0171 7654321\n10115 Berlin', ['030 1234567', '0171 7654321']],
  [
    ['phone', 'date'],
    '(0 40) 99 88 77 01.02.70B98, Tel. 040 12.11.10',
    ['(0 40) 99 88 77', '01.02.70', '040 12.11.10'],
  ],
  [['date'], 'Anna Berg14.03.1985, v14.03.1985, Anlage14.03', ['14.03.1985']],
  [['phone'], 'Tel. 55 31 28, Fax: 4711\n72070 Tübingen', ['55 31 28', '4711']],
  [['phone'], '0077 1 219,00 €; 0077 12 1.219,00; 0077 10 450 €; 0077 1 219 EUR', []],
  [['phone'], '030 1234567 1.219,00; 030 1234567, 0171 7654321', ['030 1234567', '030 1234567', '0171 7654321']],
  [['phone'], '07531 4421-0\t10\t12,50 €; 07531\t991823; Tel. 4421\t10', ['07531 4421-0', '07531\t991823', '4421']],
  [['phone'], 'seit Telefon 2024, Telefon 2024-17; Tel. 2024', ['2024-17', '2024']],
  [['phone'], '07531 991823 03.12.2026, 07531 991823 10:30', ['07531 991823', '07531 991823']],
  [['phone'], '01067 Dresden, 2024-00123456, 21/815/08150, 03/2024, +5.000.000', []],
  [
    ['email'],
    'jörg@müller-bau.de, max@\nfirma.de, max(at)web.de',
    ['jörg@müller-bau.de', 'max@\nfirma.de', 'max(at)web.de'],
  ],
  [
    ['email'],
    'praxis@dr-\nwolf.de, hans-\npeter@web.de, anna@we\nb.de, info@wolf.de.\nMit Gruß',
    ['praxis@dr-\nwolf.de', 'hans-\npeter@web.de', 'anna@we\nb.de', 'info@wolf.de'],
  ],
  [
    ['phone'],
    'Tel. privat 991823, Telefonnummer (mobil): 99 18 24, 07531  991823, 01 71 - 5 55 88 12, 08 30 - 12 00 Uhr',
    ['991823', '99 18 24', '07531  991823', '01 71 - 5 55 88 12'],
  ],
  [
    ['email'],
    'peter.wolf\fmann@web.exa\fmple\nkaethe@praxis-\fsee.de\nj@wolf-\nund-\npartner.de',
    ['peter.wolf\fmann@web.exa\fmple', 'kaethe@praxis-\fsee.de', 'j@wolf-\nund-\npartner.de'],
  ],
  [['email'], 'm.heide@\fweb-\nl.nowak@post .example, a@b .', ['m.heide@\fweb-', 'l.nowak@post .example']],
  [['email'], 'heide@web.de\fk.wolf@po\fsteo.de', ['heide@web.de', 'k.wolf@po\fsteo.de']],
  [['email'], 'uwe@praxis.com\fserk\f@web.de, anna@web.de\n@anna', ['uwe@praxis.com', 'serk\f@web.de', 'anna@web.de']],
  [['iban'], 'DE89370400\n4405320130\n00', ['DE89370400\n4405320130\n00']],
  [['phone'], '07531 99 18\n233\n07531 991823\n10 Betten', ['07531 99 18\n233', '07531 991823']],
  [['taxid'], '50\n100\n150\n200', []],
  [['phone'], '015\n030\n210\n300\n900\n046\n–24 780, 0351\n4711 22', ['0351\n4711 22']],
  [['card', 'taxid'], '4111 1111\n1111 1111, 12 345\n678 901', ['4111 1111\n1111 1111', '12 345\n678 901']],
  [['phone', 'taxid'], '0151 23456789\n103 Wolf, 12345678\f901', ['0151 23456789', '12345678\f901']],
  [['taxid'], '12 345 678 901 und 123456789012', ['12 345 678 901']],
  [['date'], '2019-\n06-30, 2019-06-\n30', ['2019-\n06-30', '2019-06-\n30']],
  [['date'], '01.\n01.01\n12.\n03.2026', ['12.\n03.2026']],
  [['date'], '01.10.2026, 1. 10. 26, 2026-10-01, 1.10.202', ['01.10.2026', '1. 10. 26', '2026-10-01']],
  [
    ['date'],
    'geb.14.03.1961, 14 März 1961, 14/03/1961, 1.10.2026-2.10.2026, Az. 12/03/1999-4',
    ['14.03.1961', '14 März 1961', '14/03/1961', '1.10.2026', '2.10.2026'],
  ],
  [['date'], 'Datum: __.__.____\n14 03 1967 Köln, 0171 14 03 1967, 10 20 2000', ['14 03 1967']],
  [
    ['date'],
    '14.03.1\f985\n14.03.19\f85\n01.10.26\f02.10.26',
    ['14.03.1\f985', '14.03.19\f85', '01.10.26', '02.10.26'],
  ],
  [['date'], '2026-10-01T12:30, 03.05.61A123456789', ['2026-10-01', '03.05.61']],
  [['date'], 'ULM, 14. MÄRZ 1985, 1. Febr. 1985, 14 . 03 . 1985', ['14. MÄRZ 1985', '1. Febr. 1985', '14 . 03 . 1985']],
  [
    ['iban'],
    'IBAN DE89 370 400 44 0532013000/BIC, DE89.3704.0044.0532.0130.00.',
    ['DE89 370 400 44 0532013000', 'DE89.3704.0044.0532.0130.00'],
  ],
  [['date'], '12. März 1985, 192.168.10.12, 45.13.2026', ['12. März 1985']],
  // A part of a longer number never stands for it.
  [
    ['phone'],
    'DE21 6405 0000 0123 4567 89, 21 6405 0000 0123 4567 89; NL91 ABNA 0417 1640 01.',
    ['DE21 6405 0000 0123 4567 89', '21 6405 0000 0123 4567 89', 'NL91 ABNA 0417 1640 01'],
  ],
  [['phone'], '4111 0111 1111 1112, 48 036 159 271', ['4111 0111 1111 1112', '48 036 159 271']],
  [['phone'], 'Kundennummer: 100 0815 4711, Zimmer 5 0731 98765', ['100 0815 4711', '0731 98765']],
  [['phone'], `${IBAN}\n0171 2345678`, ['0171 2345678']],
  [['phone'], 'Privat: 55 31 28, Praxis: 991823', ['55 31 28', '991823']],
  [['phone'], 'Privat: 12345 km, Praxis: 12 34,50 €, Privat: 1234', []],
  [
    ['date'],
    '14. März 61, 14. März ’61 14 March 1961, March 14, 1961; 1961/03/14, 14. Maerz 1961.',
    ['14. März 61', '14. März ’61', '14 March 1961', 'March 14, 1961', '1961/03/14', '14. Maerz 1961'],
  ],
  [['date'], 'am 3. Mai 40 Stühle, 3. Mai 12; 2024/03/14-7', []],
  [[], `${IBAN} 01.10.2026`, []],
])('%s in "%s"', (patternIds, text, expected) => {
  expect(findSensitiveMatches(text, patternIds, []).map(({ start, end }) => text.slice(start, end))).toEqual(expected);
});

// Guards the limit of 128 signs on the name before the @. Without it, a search from each place in
// the long word would run on to the word's end, and the steps would grow with the square of its
// length.
test('long lines without blanks are searched as quickly as others', () => {
  // 160,000 letters and digits with no blank and no @, so that every try for an address in it
  // fails.
  const text = 'A1b2'.repeat(40_000);
  expect(findSensitiveMatches(`${text} anna@web.de`, ['email'], []).map(({ match }) => match)).toEqual(['anna@web.de']);
});

// Rows hold the typed term, the text and the hits. What may stand beside a term depends on its
// outer signs: "Mustermann" is found in "Mustermann1" but not in "Mustermanns", and "Weg 4" not in
// "Weg 47". The lists with "Anna Berg" test `isBetweenRows`. Under "Teilnehmer unserer Sitzung",
// 26 signs, there was room for "Wolf, Anna Berg,", as 1.3 times its 16 signs is 20.8, so these are
// rows of a list and give no hit. "Es kamen Otto" has only 13, so the text may be a sentence and
// "Anna\nBerg" stays a hit.
test.each([
  ['Akte', 'akte AKTE Akten Hauptakte Akteä', ['akte', 'AKTE']],
  [' Akte Nord ', 'Akte  Nord, Akte\nNord', ['Akte  Nord', 'Akte\nNord']],
  ['Müller (Az. 1+1)', 'Mu\u0308ller (Az. 1+1)', ['Mu\u0308ller (Az. 1+1)']],
  ['Pfiffmann', 'Pﬁﬀ-\nmann', ['Pﬁﬀ-\nmann']],
  ['Mustermann', 'Mustermann1, 2Mustermann, Mustermanns', ['Mustermann', 'Mustermann']],
  ['Schönfelder', 'Schönfel\nder', ['Schönfel\nder']],
  ['K123456789', 'Krankengeld K1234\n56789 Juli', ['K1234\n56789']],
  ['1234', '12\n34', []],
  [
    IBAN,
    'DE89370400440532013000, DE89 3704 0044 0532\n013000',
    ['DE89370400440532013000', 'DE89 3704 0044 0532\n013000'],
  ],
  ['65170839J003', 'VSNR 65 170839 J 003, 65 170839 J 0031', ['65 170839 J 003']],
  ['14.03.1961', '14. März 1961, 14.3.61, 1961-03-14; 14.03.1962', ['14. März 1961', '14.3.61', '1961-03-14']],
  ['14 March 1961', '14.03.1961, 14/03/1961', ['14.03.1961', '14/03/1961']],
  [
    '0171 2345678',
    '+49 (0)171 234 56 78, 0049 171 2345678; 0171 2345679',
    ['+49 (0)171 234 56 78', '0049 171 2345678'],
  ],
  ['Björn Şahin', 'Björn \u0002ahin; \u0001ahin, Björn; Björn Dahin', ['Björn \u0001ahin', '\u0001ahin, Björn']],
  ['Yıldırım', 'Yßldßrßm', ['Yßldßrßm']],
  ['Світлана', '\u0001\u0002\u0003\u0004\u0005\u0006\u0007\u0006', []],
  ['UL-AB 123', 'UL AB 123, UL–AB\n123, UL-AB 1234', ['UL AB 123', 'UL-AB\n123']],
  ['Strauß', 'Strauß, STRAUSS', ['Strauß', 'STRAUSS']],
  ['Strauss', 'Strauß', ['Strauß']],
  ['Jürgen Müller', 'juergen.mueller@a.de, Juergen Mueller', ['Juergen Mueller']],
  ['Mueller', 'Müller, MUELLER, Muller', ['Müller', 'MUELLER']],
  ['Weg 4', 'Weg 4, Weg 47', ['Weg 4']],
  ['Meier-Wolf', 'Meier\u2013Wolf, Meier\u2212Wolf, Meier \u2013 Wolf', ['Meier-Wolf', 'Meier-Wolf']],
  ['Meier\u2013Wolf', 'Meier-Wolf', ['Meier-Wolf']],
  [
    'Schönfeld-Voß',
    'Schönfeld - Voß, SCHÖNFELD -\nVOSS, Schoenfeld- Voss',
    ['Schönfeld - Voß', 'SCHÖNFELD -\nVOSS', 'Schoenfeld- Voss'],
  ],
  ['Schönfeld - Voß', 'Schönfeld-Voß, Schönfeld \u2212 Voß, Schönfeld Voß', ['Schönfeld-Voß', 'Schönfeld - Voß']],
  ['Meier', 'Meier - Wolf', ['Meier']],
  ['Çiğdem Yıldırım', 'ÇİĞDEM YILDIRIM, Cigdem Yildirim', ['ÇIĞDEM YILDIRIM', 'Cigdem Yildirim']],
  ['Østergaard', 'b.ostergaard@a.example', ['ostergaard']],
  ['Steffen', 'Frau S t ef f e n , ste ffen', ['S t ef f e n']],
  ['Schönfeld, Anna', 'Anna Schoenfeld; Schönfeld  Anna; Anna Schönfelder', ['Anna Schoenfeld', 'Schönfeld  Anna']],
  ['Anna von Berg', 'Berg, Anna von; von Berg, Anna; Berg', ['Berg, Anna von', 'von Berg, Anna']],
  ['Anna Berg', 'Anna Berg, Anna Wolf', ['Anna Berg']],
  ['Anna Berg', 'Berg, Anna\nBerg, Otto\nWolf Eva\nBerg Anna\nBerg Otto', ['Berg, Anna', 'Berg Anna']],
  ['Anna Berg', 'Es kamen:\nWolf, Anna\nBerg, Otto\nUlm', []],
  ['Anna Berg', 'Teilnehmer unserer Sitzung\nWolf, Anna\nBerg, Otto\nUlm', []],
  ['Anna Berg', 'Es kamen alle.\nAuch Otto Wolf, Anna\nBerg, Eva Kern', ['Anna\nBerg']],
  ['Anna Berg', 'Es kamen Otto\nWolf, Anna\nBerg, Eva\nKern', ['Anna\nBerg']],
  ['Anna Berg', 'Name\tVorname\nWolf\tAnna\nBerg\tOtto\nUlm', []],
  ['Maria Magdalena von der Heide', 'von der Heide  Maria Magdalena', ['von der Heide  Maria Magdalena']],
  ['Jörg Berg-Wolf', 'Berg-Wolf, Jörg; Berg - Wolf Joerg', ['Berg-Wolf, Jörg', 'Berg - Wolf Joerg']],
  ['Anna Berg', 'Frau | Anna |Berg [Ulm| 5, |Berg| Anna |', ['Anna  Berg', 'Berg  Anna']],
  ['Anna Berg', 'Anna I Berg, Anna l Berg, An I Berg', ['Anna   Berg', 'Anna   Berg']],
  ['Miller', 'M i l l e r', ['M i l l e r']],
  ['|', 'a | b', []],
  ['Ulm, Hauptstr. 5, Hof', 'Hof Ulm', []],
  [' ', 'a b', []],
])('the term "%s" in "%s"', (term, text, expected) => {
  expect(findSensitiveMatches(text, [], [term]).map(({ match }) => match)).toEqual(expected);
});

// The surname alone gives hits at 0 to 4 and 15 to 19, before the turned order "Berg, Anna" is
// tried at 0 to 10. A hit that lies wholly inside the new one doesn't count as cut; only one that
// sticks out on a side would make the turned name be dropped.
test('a first name behind its surname belongs to the hit, though the surname is searched by itself too', () => {
  const found = findSensitiveMatches('Berg, Anna und Berg, Otto', [], ['Anna Berg', 'Berg']);
  // Merging takes the longer of two hits with the same start first, so the one from 0 to 4
  // disappears in the one from 0 to 10.
  expect(found.map(({ start, end }) => [start, end])).toEqual([
    [0, 10],
    [15, 19],
  ]);
});

// Neither term matches "Anna Bergs" as a whole: a letter follows "Anna Berg", and "Bergs" leaves
// the first name out. `withGenitives` therefore adds "Anna Bergs" to the terms, as "Bergs" is the
// typed surname with a genitive ending.
test('a first name belongs to the hit where the genitive of the surname is searched, too', () => {
  const text = 'Anna\nBergs Werte, Otto Bergs Werte, Anna Bergson';
  const found = findSensitiveMatches(text, [], ['Anna Berg', 'Bergs']);
  // "Bergs" behind "Otto" is a hit by itself, and "Bergson" is none, since a letter follows there.
  expect(found.map(({ start, end }) => text.slice(start, end))).toEqual(['Anna\nBergs', 'Bergs']);
});

// The term covers 0 to 14 and the person's own expression 4 to 17. Merging copies the first hit
// and moves only its `end`.
test('hits that overlap become one under the name of the first', () => {
  const hits = findSensitiveMatches(
    'Max Mustermann KG',
    [],
    ['Max Mustermann'],
    [{ index: 4, match: 'Mustermann KG' }],
  );
  // `match` stays "Max Mustermann" although the hit now ends at 17, so whoever needs the full text
  // of a merged hit has to cut it out by `start` and `end`.
  expect(hits).toEqual([{ pattern: 'term', label: 'Begriff', start: 0, end: 17, match: 'Max Mustermann' }]);
});

// Up to four signs are hidden completely. Blanks are joined before counting, so "ab\n cd" has five
// signs and one dot between its ends. The dots stop at eight, which keeps the length of the
// account number from showing.
test('hits are shown masked', () => {
  expect(['abcd', 'ab\n cd', IBAN].map(maskMatch)).toEqual(['••••', 'ab•cd', 'DE••••••••00']);
});

// Terms of at least six signs are also searched as they may be misread, once with "ü" as another
// letter and once as "ii", which is how "Jiirgen Miiller" is found. "Schön" has five and gets only
// the usual search, so the word "schon" is no hit.
test.each([
  ['Kessler-Wöhrle', 'Frau Kessler-Wohrle, Kessler-\nWöhrle', ['Kessler-Wohrle', 'Kessler-\nWöhrle']],
  [
    'Jürgen Müller',
    'Jurgen Müller, Jiirgen Miiller, JURGEN MULLER',
    ['Jurgen Müller', 'Jiirgen Miiller', 'JURGEN MULLER'],
  ],
  ['Großmann', 'GroBmann, Grossmann, Großmanns', ['GroBmann', 'Grossmann']],
  ['Schön', 'Das ist schon alles.', []],
])('"%s" in recognised text', (term, text, expected) => {
  // Some offsets come from a search in `asMisread(text)` but are applied to the text itself. The
  // slices are right only while that rewriting leaves every sign in its place.
  expect(findRecognisedTerms(text, [term]).map(({ start, end }) => text.slice(start, end))).toEqual(expected);
});

// Terms count as found in more than one way: "Anna Wolf" through the turned order, "Müller-Maier"
// through its misread form, and "Eva Lang" because blanks and case are ignored when a whole hit is
// compared with a term.
test('tells which terms stand in none of the hits', () => {
  const hits = ['Wolf, Anna', 'Muller-\nMaier', 'Paul\nBerg', 'KAI', 'Az. 1+1', 'EvaLang'];
  const found = ['Anna Wolf', 'Müller-Maier', 'Paul Berg', ' kai ', 'Az. 1+1', 'Eva Lang', ''];
  // The empty term is dropped and gives no result. "Wolf, Anna, Berg" has two commas, so no other
  // orders are made of it, and "Ann" isn't found in "Anna" because a letter follows. The missing
  // terms keep the order in which they were typed.
  expect(missingTerms([...found, 'Wolf, Anna, Berg', 'Ann'], hits)).toEqual(['Wolf, Anna, Berg', 'Ann']);
});
