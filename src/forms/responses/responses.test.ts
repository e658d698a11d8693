/*
 * Follows returned forms on their way into a sheet. Forms built in memory, or the bytes of a data
 * file, go through `readResponseFile`; `responsesTable` lines up the responses as rows of text,
 * and `responsesSheet` decides column by column which texts become numbers. Tests of a later step
 * alone hand it made-up responses or rows. `toMatchObject` compares the number cells, so only
 * their `n` has to fit.
 */
import { PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { widgetRect } from '../fields/field-style.ts';
import { fieldNamed, fill, formula, makeForm } from '../fields/fields-fixture.ts';
import { readResponseFile, responsesSheet, responsesTable } from './responses.ts';

test('what a form stores as a number arrives in the sheet as that number', async () => {
  const form = await makeForm([
    { name: 'Version', value: '4.5' },
    { name: 'Menge', kind: 'number', value: '2.25' },
    { name: 'Getippt', kind: 'number', value: '1.125' },
    { name: 'Hälfte', rules: formula('Menge / 2') },
  ]);
  const [, row] = responsesSheet(responsesTable([await readResponseFile('a.pdf', form)])).rows;
  // The point is read by field: typed into a number field, 1.125 means grouped thousands and gives
  // 1125, while the calculated 2.25 / 2 keeps its decimal point. Version is no number field, so
  // 4.5 stays text.
  expect(row).toMatchObject(['a.pdf', '4.5', { n: 2.25 }, { n: 1125 }, { n: 1.125 }]);
});

test('numbers of a data file are known from a PDF of the same form', async () => {
  const form = await makeForm([
    { name: 'Version' },
    { name: 'Satz', kind: 'number' },
    { name: 'Hälfte', rules: formula('Satz / 2') },
  ]);
  const data = '{"Version":"4.5","Satz":"2.25","Hälfte":"1.125"}';
  const returned = await readResponseFile('b.json', new TextEncoder().encode(data));
  const { numbers } = await readResponseFile('a.pdf', form);
  // The field kinds can come from a form passed beside the responses or from a PDF among them. The
  // empty `values` of that PDF add no columns, but its `numbers` still count.
  for (const table of [
    responsesTable([returned], [numbers!]),
    responsesTable([returned, { file: 'a.pdf', values: new Map(), numbers }]),
  ]) {
    // A response without `numbers` of its own uses the merged ones. They tell that Hälfte is
    // calculated, so 1.125 doesn't become 1125.
    expect(responsesSheet(table).rows[1]).toMatchObject(['b.json', '4.5', { n: 2.25 }, { n: 1.125 }]);
  }
});

test('totals that a phone has left as they were are named, those that fit are not', async () => {
  const filledElsewhere = (values: Record<string, string>) =>
    makeForm(
      [
        { name: 'Anzahl', kind: 'number' },
        { name: 'Summe', kind: 'number', rules: formula('Anzahl * 30,7') },
        { name: 'Gesamt', rules: formula('Summe + 5') },
      ],
      async (doc) => {
        for (const [name, value] of Object.entries(values)) await fill(doc, name, value);
      },
    );
  const named = async (values: Record<string, string>) =>
    (await readResponseFile('a.pdf', await filledElsewhere(values))).uncalculated;
  // 2 * 30,7 is 61.4, and 5 more make 66.4. Both totals are still empty, so both are named.
  expect(await named({ Anzahl: '2' })).toEqual(['Summe', 'Gesamt']);
  // The comparison is by amount: 61,40 fits 61.4 despite the comma and the extra zero.
  expect(await named({ Anzahl: '2', Summe: '61,40', Gesamt: '66,4' })).toEqual([]);
  // An empty Summe counts as 0, so Gesamt would have to be 5 and the stored 0 doesn't fit.
  expect(await named({ Gesamt: '0' })).toEqual(['Gesamt']);
  // A form without a single entry isn't reported, even though Summe + 5 would give 5.
  expect(await named({})).toEqual([]);
});

test('answers that were written over empty fields are named, as the table lacks them', async () => {
  const writtenOver = async (value: string) => {
    const form = await makeForm([{ name: 'Name', value }], (doc) => {
      const [page] = doc.getPages();
      const [, , right, top] = widgetRect(fieldNamed(doc, 'Name').widgets[0]);
      // With `up` at 0 the middle of the box lies 16 left of and 7 below the field's upper right
      // corner, so inside it. With 90 it lies 83 above the field, and the text is passed over.
      const textBox = (Contents: string, up: number) =>
        page.node.addAnnot(
          doc.context.register(
            doc.context.obj({
              Subtype: 'FreeText',
              Rect: [right - 30, top - 12 + up, right - 2, top - 2 + up],
              Contents: PDFString.of(Contents),
            }),
          ),
        );
      textBox('Petra', 0);
      textBox('Daneben', 90);
    });
    return (await readResponseFile('a.pdf', form)).writtenOver;
  };
  // The same box over a field that already has a value isn't reported, since only empty text
  // fields are looked at.
  expect([await writtenOver(''), await writtenOver('Petra')]).toEqual([['Petra'], []]);
});

test('a tick reads the same from a PDF and from data files of its form', () => {
  const response = (file: string, tick: string | boolean) => ({ file, values: new Map([['Ja', tick]]) });
  const files = ['Yes', 'Off', '', 'teils'].map((tick) => response('b.xfdf', tick));
  const ticks = (...others: ReturnType<typeof response>[]) =>
    responsesTable([...files, ...others]).map(([, tick]) => tick);
  // One boolean in the column makes it a tick column, which turns Yes and Off into ja and nein.
  // Empty texts and words that are neither stay as they are.
  expect(ticks(response('a.pdf', true))).toEqual(['Ja', 'ja', 'nein', '', 'teils', 'ja']);
  // Without a PDF among the responses nothing shows that the field is a box, so the texts stay
  // unchanged.
  expect(ticks()).toEqual(['Ja', 'Yes', 'Off', '', 'teils']);
});

test('a question with a box for "ja" and one for "nein" has no answer while neither is ticked', () => {
  const names = ['raucher_ja', 'raucher_nein', 'HundJa', 'HundNein', 'ja', 'nein_2', 'agb'];
  const response = (...ticked: string[]) => ({
    file: 'a.pdf',
    values: new Map(names.map((name) => [name, ticked.includes(name)])),
  });
  // The first four names form two pairs, whose unticked boxes stay blank. The last three have no
  // partner, so unticked means nein. A ticked box reads ja even if it is the one for "nein", as
  // with raucher_nein.
  expect(responsesTable([response(), response('raucher_nein', 'HundJa')]).slice(1)).toEqual([
    ['a.pdf', '', '', '', '', 'nein', 'nein', 'nein'],
    ['a.pdf', '', 'ja', 'ja', '', 'nein', 'nein', 'nein'],
  ]);
});

test('amounts stay numbers in columns whose names only end like those of codes', () => {
  const header = ['Datei', 'Hotel', 'Skonto', 'Anteil_2', 'telefon_privat', 'Steuermerkmal'];
  const { rows } = responsesSheet([header, ['a.pdf', '1.089,99', '2,50', '3', '4711', '12345678901']]);
  // The phone column is text because of its name, the last one because eleven digits in a row
  // count as a code.
  expect(rows[1]).toMatchObject(['a.pdf', { n: 1089.99 }, { n: 2.5 }, { n: 3 }, '4711', '12345678901']);
});

test('a column of codes holds texts only, whether or not one begins with a zero', () => {
  // Feld 7 says nothing by its name. Its 0815 makes the whole column text, 4711 included.
  const rows = [
    ['Datei', 'PLZ', 'Telefon privat', 'Kontonummer', 'Feld 7', 'Betrag'],
    ['a.pdf', '10623', '4711', '532 013 000', '4711', '1.234'],
    ['b.pdf', '50667', '0351 4711', '532013000', '0815', '12,50 €'],
  ];
  const sheet = responsesSheet(rows);
  expect(sheet.rows.map((row) => row.slice(0, -1))).toEqual(rows.map((row) => row.slice(0, -1)));
  expect(sheet.rows.map((row) => row.at(-1))).toMatchObject(['Betrag', { n: 1234 }, { n: 12.5 }]);
});
