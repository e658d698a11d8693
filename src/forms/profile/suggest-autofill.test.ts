import { expect, test } from 'vitest';
import type { FieldInfo } from '../fields/field-info.ts';
import { rowValues } from '../mail-merge/merge-columns.ts';
import { suggestAutofill } from './suggest-autofill.ts';

const profile = {
  vorname: 'Eva ',
  nachname: 'Lang',
  strasse: 'Weg 1',
  plz: '50667',
  ort: 'Köln',
  telefon: '0221',
  email: 'e@l.de',
  ustid: 'DE1',
  iban: 'DE02',
  steuernummer: '12/345/67890',
  firma: 'Lang GmbH',
  geburtsdatum: '1.2.1980',
};

test.each<[Partial<FieldInfo>, string, string | undefined]>([
  [{ name: 'telNr' }, '', '0221'],
  [{ label: 'Name, Vorname' }, '', 'Lang, Eva'],
  [{ name: 'name.vorname' }, '', 'Eva'],
  [{ label: 'PLZ / Ort' }, '', '50667 Köln'],
  [{ label: 'USt.-IdNr.' }, '', 'DE1'],
  [{ label: 'Ihr Name' }, '  ', 'Eva Lang'],
  [{ label: 'Vor- und Nachname' }, '', 'Eva Lang'],
  [{ label: 'E-Mail-Adresse' }, '', 'e@l.de'],
  [{ label: 'Anschrift' }, '', 'Weg 1, 50667 Köln'],
  [{ label: 'Anschrift', multiline: true }, '', 'Weg 1\n50667 Köln'],
  [{ label: 'Name des Antragstellers' }, '', 'Eva Lang'],
  [{ label: 'Name der Bank' }, '', undefined],
  [{ label: 'Vorname, Name' }, '', 'Eva Lang'],
  [{ label: 'Vor-/Zuname' }, '', 'Eva Lang'],
  [{ label: 'Plz + Ort' }, '', '50667 Köln'],
  [{ label: 'Str., Nr.' }, '', 'Weg 1'],
  [{ label: 'Name (2. Person)' }, '', undefined],
  [{ label: 'Mieter 2 Name' }, '', undefined],
  [{ label: 'Früherer Name' }, '', undefined],
  [{ label: 'Bisherige Anschrift' }, '', undefined],
  [{ label: 'Straße des Mietobjekts' }, '', undefined],
  [{ label: 'IBAN des Vermieters' }, '', undefined],
  [{ label: 'IBAN des Kontoinhabers' }, '', 'DE02'],
  [{ label: 'IBAN (Bank)' }, '', 'DE02'],
  [{ label: 'Steuernummer' }, '', '12/345/67890'],
  [{ label: 'Steuer-ID' }, '', undefined],
  [{ label: 'Vorname des Kindes' }, '', undefined],
  [{ label: 'Telefon des Vermieters' }, '', undefined],
  [{ label: 'Telefon Hausarzt' }, '', undefined],
  [{ label: 'Anschrift des Arbeitgebers' }, '', undefined],
  [{ label: 'Arbeitgeber' }, '', 'Lang GmbH'],
  [{ label: 'Ort der Veranstaltung' }, '', undefined],
  [{ label: 'Anschrift (falls abweichend)' }, '', undefined],
  [{ label: 'Immobilien-Nr.' }, '', undefined],
  [{ label: 'Ort des Wohnsitzes' }, '', 'Köln'],
  [{ label: 'Straße und Hausnummer' }, '', 'Weg 1'],
  [{ label: 'Geb.-Name' }, '', undefined],
  [{ label: 'geb. am' }, '', '1.2.1980'],
  [{ name: 'kind1_vorname' }, '', undefined],
  [{ label: 'Vorname der Tochter' }, '', undefined],
  [{ label: 'Betriebsnummer' }, '', undefined],
  [{ label: 'Rechtsform des Unternehmens' }, '', undefined],
  [{ label: 'Name des Unternehmens' }, '', 'Lang GmbH'],
  [{ label: 'Stadtteil' }, '', undefined],
  [{ label: 'Straße' }, '', 'Weg 1'],
  [{ label: 'Land', name: 'ort' }, '', undefined],
  [{ name: 'ort' }, 'Bonn', undefined],
  [{ name: 'ort', type: 'checkbox' }, '', undefined],
])('%j holding %j is offered %j', (given, held, value) => {
  const field: FieldInfo = { name: 'feld', type: 'text', kind: 'Text', required: false, pages: [], ...given };
  expect(suggestAutofill([field], new Map([[field.name, held]]), profile)[0]?.value).toBe(value);
});

test('what a neighbour asks for is left out', () => {
  const fields = ['Name', 'Vorname', 'Straße', 'Hausnummer', 'PLZ', 'Ort', 'Datum', 'Name'].map(
    (label, index): FieldInfo => ({ name: `f${index}`, label, type: 'text', kind: 'Text', required: false, pages: [] }),
  );
  const offered = suggestAutofill(fields, new Map(), { ...profile, strasse: 'Straße des 17. Juni 5a' });
  expect(offered.map(({ value }) => value)).toEqual([
    'Lang',
    'Eva',
    'Straße des 17. Juni',
    '5a',
    '50667',
    'Köln',
    'Eva Lang',
  ]);
});

test('a date is shared out among the places for its day, month and year', () => {
  const fields = [50, 75, 100].map(
    (x, index): FieldInfo => ({
      name: `geburtsdatum_${index}`,
      label: 'Geburtsdatum',
      type: 'text',
      kind: 'Text',
      required: false,
      pages: [1],
      at: { page: 1, rect: [x, 500, x + 20, 516] },
    }),
  );
  const offered = suggestAutofill(fields, new Map(), profile);
  expect(offered.map(({ value }) => value)).toEqual(['1', '2', '1980']);
  const rows = [['01.02.1980'], ['1980'], ['']].map((row) => rowValues(fields, new Map([['geburtsdatum_0', 0]]), row));
  expect(rows.map((values) => [...values.values()])).toEqual([
    ['01', '02', '1980'],
    ['1980', '', ''],
    ['', '', ''],
  ]);
  const own = new Map(fields.map(({ name }, column) => [name, column]));
  expect([...rowValues(fields, own, ['01', '02', '1980']).values()]).toEqual(['01', '02', '1980']);
});

test.each<[string[], string[]]>([
  [['Name des Kindes', 'Geburtsdatum'], []],
  [['Familienname des Kindes', 'Vorname', 'geb. am', 'Klasse'], []],
  [
    ['Name des Kindes', 'Vorname', 'Nachname', 'Geburtsdatum'],
    ['Eva', 'Lang', '1.2.1980'],
  ],
  [
    ['Vorname des Kindes', 'Nachname des Kindes', 'Geburtsdatum', 'Name', 'Geburtsdatum'],
    ['Eva Lang', '1.2.1980'],
  ],
  [
    ['Name', 'Geb.-Name', 'Geburtsdatum'],
    ['Eva Lang', '1.2.1980'],
  ],
])('a birth date and the rest of a name belong to whom the fields before them name: %j', (labels, expected) => {
  const fields = labels.map(
    (label, index): FieldInfo => ({ name: `f${index}`, label, type: 'text', kind: 'Text', required: false, pages: [] }),
  );
  expect(suggestAutofill(fields, new Map(), profile).map(({ value }) => value)).toEqual(expected);
});
