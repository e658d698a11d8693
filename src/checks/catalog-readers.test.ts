/*
 * These tests build small PDFs in memory and check what the readers return for missing, indirect
 * and wrongly typed entries. Expectations within one test run in sequence on one document, so
 * entries set earlier are still there for later lines. The language guesser and the list texts
 * need no PDF and are checked on plain strings, with undefined as the expected answer wherever the
 * text gives no clear result.
 */
import { PDFBool, type PDFDict, PDFName, PDFNumber, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { encodeLatin1 } from '../formats/bytes.ts';
import { listPagesWithMore, listWithMore } from '../formats/list-text.ts';
import { createPdf, loadPdf, savePdf } from '../pdf/document.ts';
import {
  readDisplayDocTitle,
  readDocumentLanguage,
  readHeaderVersion,
  readStructAttribute,
  readXmpText,
} from './catalog-readers.ts';
import { guessLanguage, plainlyOtherLanguage } from './guess-language.ts';

// The absent values have to be read first, since the steps after that fill the same catalog.
test('catalog entries, present and absent', async () => {
  const doc = await createPdf();
  const { catalog, context } = doc;
  expect([readDocumentLanguage(doc), readDisplayDocTitle(doc), readXmpText(doc)]).toEqual([undefined, false, '']);
  // Registering the value puts a reference into the catalog, so a reader passes only if it
  // resolves it.
  const set = (key: string, value: PDFDict | PDFString) => catalog.set(PDFName.of(key), context.register(value));
  set('Lang', PDFString.of('de-DE'));
  expect(readDocumentLanguage(doc)).toBe('de-DE');
  // Only the boolean counts: the name "true" and the number 1 both have to read as false.
  for (const value of [PDFBool.True, PDFName.of('true'), PDFNumber.of(1)]) {
    set('ViewerPreferences', context.obj({ DisplayDocTitle: context.register(value) }));
    expect(readDisplayDocTitle(doc)).toBe(value === PDFBool.True);
  }
  // The stream is compressed UTF-8, so the umlaut and the ß would come out garbled if its bytes
  // were decoded as Latin-1.
  catalog.set(PDFName.of('Metadata'), context.register(context.flateStream(new TextEncoder().encode('<x>Grüße</x>'))));
  expect(readXmpText(doc)).toBe('<x>Grüße</x>');
  expect(readXmpText(await loadPdf(await savePdf(doc)))).toBe('<x>Grüße</x>');
});

test('the first attribute object with the key counts', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const second = context.register(context.obj({ Scope: 'Row' }));
  // The first object lacks the key and is passed over, the referenced second one supplies "Row",
  // and "Column" is never reached.
  const element = context.obj({ A: [{ O: 'Layout' }, second, { Scope: 'Column' }] });
  expect(readStructAttribute(doc, element, 'Scope')).toBe(PDFName.of('Row'));
  // `A` may also hold a single object instead of an array.
  expect(readStructAttribute(doc, context.obj({ A: second }), 'Scope')).toBe(PDFName.of('Row'));
  expect(readStructAttribute(doc, context.obj({}), 'Scope')).toBeUndefined();
});

test('the header may follow other bytes, but not far behind', () => {
  // After 900 blanks the eight characters of the header end at byte 908, inside the 1024 that are
  // searched. After 1024 blanks the header starts just past them.
  expect(readHeaderVersion(encodeLatin1(`${' '.repeat(900)}%PDF-1.7`))).toBe('1.7');
  expect(readHeaderVersion(encodeLatin1(`${' '.repeat(1024)}%PDF-1.7`))).toBe('');
});

// The last three rows expect no guess: a sentence that is too short, a string of nouns, and one
// word repeated.
test.each([
  ['Der Vertrag ist mit dem Tag der Unterschrift für beide Seiten gültig.', 'de-DE'],
  ['The contract is valid for both parties from the date of signature.', 'en-GB'],
  ['Der Vertrag ist mit der Unterschrift gültig', undefined],
  ['Rechnung Nummer Datum Betrag Summe Netto Brutto Steuer Konto', undefined],
  ['die die die die die die die die', undefined],
])('the language of %j', (text, language) => {
  expect(guessLanguage(text)).toBe(language);
});

// One German text against three stated languages: it contradicts en-US, agrees with de-AT, and
// gives no verdict for da-DK. The last row mixes German with English quotations, which isn't plain
// enough either.
test.each([
  [
    'en-US',
    'Hiermit kündige ich den Vertrag für die Wohnung und bitte um eine Bestätigung, dass das Schreiben bei Ihnen ist.',
    'de-DE',
  ],
  [
    'de-AT',
    'Hiermit kündige ich den Vertrag für die Wohnung und bitte um eine Bestätigung, dass das Schreiben bei Ihnen ist.',
    undefined,
  ],
  [
    'da-DK',
    'Hiermit kündige ich den Vertrag für die Wohnung und bitte um eine Bestätigung, dass das Schreiben bei Ihnen ist.',
    undefined,
  ],
  [
    'en-US',
    'Der Titel ist „The State of the Art in 2026“, und die Reihe heißt „Notes for the User“. This is not the end of it.',
    undefined,
  ],
])('a document in %s with the text %j', (stated, text, other) => {
  expect(plainlyOtherLanguage(text, stated)).toBe(other);
});

test('long lists end with the number left out', () => {
  // With a limit of 2 the third entry is only counted, while the eight pages below still fit in
  // full.
  expect(listWithMore(['a', 'b', 'c'], 2)).toBe('a, b und 1 weitere');
  expect(listPagesWithMore([1, 2, 3, 4, 5, 6, 7, 8])).toBe('1, 2, 3, 4, 5, 6, 7, 8');
});
