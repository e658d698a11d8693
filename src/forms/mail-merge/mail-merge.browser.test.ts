/*
 * Runs the mail merge from the bytes of a table to the finished file, on small forms built for
 * each test. `readMergeTable` turns a CSV or Excel file into rows, the first being the header, and
 * `runMailMerge` fills one form per row and returns the file along with lists of what didn't work
 * out. Files are judged by unpacking and reading them again. In those lists forms count from 1,
 * without the header, as in "Antwort (Formulare 4, 5)". `merge` is the shared path with matched
 * columns; other tests give the columns by hand.
 */
import { PDFDict, PDFRawStream, PDFString } from '@cantoo/pdf-lib';
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { csvText } from '../../formats/csv.ts';
import { writeZip } from '../../formats/zip.ts';
import { loadPdf } from '../../pdf/document.ts';
import { hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { listFields } from '../fields/field-info.ts';
import { setActionScript } from '../fields/field-scripts.ts';
import { fieldNamed, formula, makeForm } from '../fields/fields-fixture.ts';
import { setFlag } from '../fields/form-fields.ts';
import { matchColumns } from './merge-columns.ts';
import { countDataRows, readMergeTable } from './merge-table.ts';
import { type MailMergeOptions, runMailMerge } from './run-mail-merge.ts';

// Each case is a text and the rows it must give. "a,b;c,d" is split at its two commas, not its one
// semicolon, while a comma within quotes doesn't count. Short rows are filled up to the width of
// the header, and blank lines vanish, also ahead of the header. A cell such as `="0815"`, a way to
// keep leading zeros in a spreadsheet, gives the bare digits. The line `sep=;` sets the separator
// and is no row, so "Ort, Land" stays whole.
test.each([
  [
    'a,b;c,d\r\n1\r\n\r\n',
    [
      ['a', 'b;c', 'd'],
      ['1', '', ''],
    ],
  ],
  [
    '"a,b";c\n"x\n""y""" ; z',
    [
      ['a,b', 'c'],
      ['x\n"y"', 'z'],
    ],
  ],
  ['PKW\nGröße', [['PKW'], ['Größe']]],
  [
    'Kunde;Police\n="0815";"=""007"""',
    [
      ['Kunde', 'Police'],
      ['0815', '007'],
    ],
  ],
  [
    'sep=;\r\nOrt, Land;PLZ\r\nUlm;89073',
    [
      ['Ort, Land', 'PLZ'],
      ['Ulm', '89073'],
    ],
  ],
  [
    '\r\nOrt,PLZ\r\nUlm,89073',
    [
      ['Ort', 'PLZ'],
      ['Ulm', '89073'],
    ],
  ],
])('reads the CSV %j', (text, rows) => {
  // Encoded as Latin-1, in which "Größe" is not valid UTF-8, so the reader has to cope with both
  // encodings: the next test uses UTF-8.
  expect(readMergeTable(encodeLatin1(text))).toEqual(rows);
});

test('collected answers fill new forms as they were given', () => {
  // Cells that begin with a plus sign or an apostrophe. Whatever `csvText` does to such cells,
  // reading must undo, and the apostrophe that belongs to the name must stay.
  const rows = [
    ['Telefon', 'Kürzel'],
    ['+49 30 / 4711', "'t Hooft"],
  ];
  expect(readMergeTable(new TextEncoder().encode(csvText(rows)))).toEqual(rows);
});

test('reads dates of the 1904 calendar, times, numbers, amounts, percentages, postcodes, numbers of invoices and ticks from Excel', () => {
  const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
  const ns = `xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="${relations}"`;
  // The `s` of a cell is an index from 0 into `cellXfs`, not the id of a format: `s="2"` leads to
  // format 164, "00000", which makes 1067 into "01067". Days count from 1904 here, so 43829 is
  // 31.12.2023; counted from 1900 it would be about four years earlier. A time is a fraction of
  // the day: 0.6041… times 24 is 14.5, thus "14:30".
  const parts: Record<string, string> = {
    'xl/workbook.xml': `<workbook ${ns}><workbookPr date1904="1"/><sheets><sheet r:id="a"/>${['Jugend', 'Leer'].map((name, index) => `<sheet name="${name}" r:id="b${index}"/>`).join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="a" Type="${relations}/worksheet" Target="s.xml"/>${[0, 1].map((index) => `<Relationship Id="b${index}" Type="${relations}/worksheet" Target="s${index}.xml"/>`).join('')}</Relationships>`,
    'xl/styles.xml': `<styleSheet ${ns}><numFmts><numFmt numFmtId="164" formatCode="00000"/><numFmt numFmtId="165" formatCode="&quot;RE-&quot;0000"/><numFmt numFmtId="166" formatCode="000\\/\\2\\6"/><numFmt numFmtId="167" formatCode="0&quot; kg&quot;"/><numFmt numFmtId="168" formatCode="&quot;K &quot;General"/></numFmts><cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="164"/><xf numFmtId="20"/><xf numFmtId="4"/><xf numFmtId="10"/>${[165, 166, 167, 168].map((id) => `<xf numFmtId="${id}"/>`).join('')}</cellXfs></styleSheet>`,
    'xl/s.xml': `<worksheet ${ns}><sheetData><row hidden="1"><c r="B1" t="b"><v>1</v></c></row><row r="5"><c s="1"><v>43829</v></c><c><v>1234.5</v></c><c s="2"><v>1067</v></c><c s="3"><v>0.6041666666666666</v></c><c t="d"><v>2024-01-31</v></c><c s="4"><v>1312.5</v></c><c s="5"><v>0.19</v></c><c r="H5"><f>1+1</f><v/></c><c t="str"><f>A9</f><v></v></c>${[6, 7, 8, 9].map((style) => `<c s="${style}"><v>91</v></c>`).join('')}</row></sheetData></worksheet>`,
  };
  // The two further sheets: "Jugend" holds text, "Leer" only empty cells. Just the first is to be
  // reported as unread, as nothing is lost with the other.
  const lists = ['<c t="inlineStr"><is><t>Jan</t></is></c>', '<c/>'];
  for (const [index, cell] of lists.entries()) {
    parts[`xl/s${index}.xml`] =
      `<worksheet ${ns}><sheetData><row>${cell}</row><row>${cell}</row></sheetData></worksheet>`;
  }
  const file = writeZip(Object.entries(parts).map(([name, bytes]) => ({ name, bytes })));
  const uncalculated: string[] = [];
  const unread: string[] = [];
  let hidden = 0;
  const notes = {
    onEmpty: (cell: string) => uncalculated.push(cell),
    onHidden: () => hidden++,
    onOtherSheet: (name: string) => unread.push(name),
  };
  // The hidden row is read like the others, filled up to 13 cells, and the gap between rows 1 and
  // 5 gives no rows. Of the four cells with 91, the formats add "RE-", "/26" and "K " to the
  // value, but the unit "kg" is left off.
  expect(readMergeTable(file, notes)).toEqual([
    ['', 'ja', '', '', '', '', '', '', '', '', '', '', ''],
    [
      '31.12.2023',
      '1234,5',
      '01067',
      '14:30',
      '31.01.2024',
      '1.312,50',
      '19,00 %',
      '',
      '',
      'RE-0091',
      '091/26',
      '91',
      'K 91',
    ],
  ]);
  // H5 has a formula without a stored result. The cell after it also has a formula, but is marked
  // as text, so its empty value is a result and isn't reported.
  expect(uncalculated).toEqual(['H5']);
  expect(hidden).toBe(1);
  expect(unread).toEqual(['Jugend']);
});

// Totals count as such only at the end of the table: in the first case the blank line and the two
// below it fall away, which leaves 2 of 5. A "Summe" above other data stays, and so does a lone
// row, as otherwise nothing would be left to fill in.
test.each([
  [['Jan;Ulm;12,50', 'Ina;Bonn;8', ';;', 'Summe:;;20,50 EUR', 'Anzahl;2;'], 2],
  [['Summe;Ulm;3', 'Jan;Ulm;3'], 2],
  [['Total;Ulm;3'], 1],
  [['Summe;;3'], 1],
])('of the rows %j, %i are data', (lines, count) => {
  const [, ...rows] = readMergeTable(encodeLatin1(['Name;Ort;Beitrag', ...lines].join('\n')));
  expect(countDataRows(rows)).toBe(count);
});

/**
 * Fills one form from three rows that differ on purpose: names that differ only in case, an answer
 * in lower case, one that is no option, and empty cells. The header says "Straße" where the field
 * is `strasse`, so the columns are matched as well.
 */
async function merge(options: Partial<MailMergeOptions>) {
  const form = await makeForm(
    [
      { name: 'person.name' },
      { name: 'strasse', value: 'Vorgabe' },
      { name: 'anrede', kind: 'dropdown', options: ['Herr', 'Frau'], value: 'Herr' },
      { name: 'gast', kind: 'checkbox' },
    ],
    (doc) => {
      // The picture keeps its width, decode parameters and mask in objects of their own, so the
      // test of the one PDF covers pictures made of several linked objects. The mask is itself an
      // image, which matters when they are counted there.
      const entries = { Subtype: 'Image', Width: 1, Height: 1, BitsPerComponent: 8, ColorSpace: 'DeviceGray' };
      const SMask = doc.context.register(doc.context.stream('m', entries));
      const { node } = doc.getPage(0);
      const DecodeParms = doc.context.register(doc.context.obj({ Columns: 1 }));
      const Width = doc.context.register(doc.context.obj(1));
      const logo = doc.context.stream('p', { ...entries, Width, SMask, DecodeParms });
      node.setXObject(pdfName('Logo'), doc.context.register(logo));
      node.addContentStream(doc.context.register(doc.context.stream('/Logo Do')));
    },
  );
  const [header, ...rows] = readMergeTable(
    encodeLatin1('Name;Straße;Anrede;Gast\nMüller;Weg 1;frau;X\nmüller;;Divers;nein\n;Allee;;'),
  );
  const mapping = matchColumns(listFields(await loadPdf(form)), header);
  const all = { flatten: false, output: 'zip', nameColumn: 0, base: 'Brief', ...options } as const;
  return new Uint8Array(await (await runMailMerge(form, mapping, rows, all)).file.arrayBuffer());
}

// Without the radio flag the two are checkboxes that share one field, each with a state of its
// own, so a cell has to name the box and can't just say yes.
test('of boxes that exclude each other, the one that the cell names is ticked', async () => {
  const form = await makeForm(
    [
      { name: 'Antwort', kind: 'radio', options: ['Ja'] },
      { name: 'Antwort', kind: 'radio', options: ['Nein'] },
    ],
    (doc) => setFlag(fieldNamed(doc, 'Antwort'), 'radio', false),
  );
  const mapping = new Map([['Antwort', 0]]);
  const { file, skipped } = await runMailMerge(form, mapping, [['nein'], ['Ja'], [''], ['vielleicht'], ['?']], {
    flatten: false,
    output: 'zip',
    nameColumn: -1,
    base: 'Brief',
  });
  const files = Object.values(unzipSync(new Uint8Array(await file.arrayBuffer())));
  const answers = files.map(async (bytes) => collectFieldValues(await loadPdf(bytes)).get('Antwort'));
  // "nein" finds "Nein" in spite of its case. An empty cell ticks nothing and is no fault, whereas
  // "vielleicht" and "?" match no box and are reported for forms 4 and 5.
  expect([await Promise.all(answers), skipped]).toEqual([['Nein', 'Ja', '', '', ''], ['Antwort (Formulare 4, 5)']]);
});

test('the archive holds one filled form per row', async () => {
  const files = Object.entries(unzipSync(await merge({})));
  const read = files.map(async ([name, bytes]) => [name, ...collectFieldValues(await loadPdf(bytes)).values()]);
  // The second name gets "(2)" although its case differs, since some file systems would take both
  // for one file. A row without a name gets its number. An empty cell clears the preset street,
  // but the dropdown keeps "Herr", also for "Divers", which isn't among its options.
  expect(await Promise.all(read)).toEqual([
    ['Brief Müller.pdf', 'Müller', 'Weg 1', ['Frau'], true],
    ['Brief müller (2).pdf', 'müller', '', ['Herr'], false],
    ['Brief 03.pdf', '', 'Allee', ['Herr'], false],
  ]);
});

test('the file to print has each row as page content, and its pictures and fonts once', async () => {
  const bytes = await merge({ output: 'pdf' });
  const doc = await loadPdf(bytes);
  // `merge` passes `flatten: false`, yet no field is left: the one PDF is flattened in any case.
  expect(listFields(doc)).toEqual([]);
  const objects = doc.context.enumerateIndirectObjects();
  // Two for all three pages together: the logo and its mask. Copied once per row, they would be
  // six.
  expect(
    objects.filter(([, one]) => one instanceof PDFRawStream && hasName(one.dict, 'Subtype', 'Image')),
  ).toHaveLength(2);
  // The form's own, for the entry that no row changes, and the one for all rows.
  expect(objects.filter(([, one]) => one instanceof PDFDict && one.has(pdfName('FontFile2')))).toHaveLength(2);
  const proxy = await openRenderDocument(bytes);
  for (const [index, word] of ['Müller', 'müller', 'Allee'].entries()) {
    const { items } = await (await proxy.getPage(index + 1)).getTextContent();
    expect(items).toContainEqual(expect.objectContaining({ str: word }));
  }
  await proxy.loadingTask.destroy();
});

test('cells are numbers as people write them, and letters that the typeface lacks are drawn all the same', async () => {
  const form = await makeForm([
    { name: 'ort' },
    { name: 'preis', kind: 'number' },
    { name: 'summe', kind: 'number', rules: formula('preis * 2') },
  ]);
  // In German notation "1.000" is a thousand, not one, so the total is 2.000,00. The typeface of
  // the form has no "東京", which must still reach the page and not be listed in `undrawn`.
  const rows = [
    ['東京', '1.000'],
    ['Ulm', '2,5'],
  ];
  const options = { flatten: true, output: 'pdf', nameColumn: -1, base: 'Brief' } as const;
  const { file, undrawn } = await runMailMerge(form, new Map(Object.entries({ ort: 0, preis: 1 })), rows, options);
  expect(undrawn).toEqual([]);
  const text = await popplerText(new Uint8Array(await file.arrayBuffer()));
  expect(text.trim().split(/\s+/)).toEqual(['東京', '1.000,00', '2.000,00', 'Ulm', '2,50', '5,00']);
});

test('a long value shrinks to fit, and one that still doesn’t is named', async () => {
  // A size of 12 is set, where 0 would leave the size to the program. Values thus have to shrink
  // below a size that the form prescribes.
  const form = await makeForm([{ name: 'firma' }], (doc) =>
    fieldNamed(doc, 'firma').dict.set(pdfName('DA'), PDFString.of('/Helv 12 Tf 0 g')),
  );
  // The first value fits once it has shrunk. The second is 17 characters twelve times over, 204 in
  // all, and is still cut, so only form 2 is named.
  const rows = [['Müller und Söhne Großhandelsgesellschaft'], ['Müller und Söhne '.repeat(12)]];
  const options = { flatten: true, output: 'pdf', nameColumn: -1, base: 'Brief' } as const;
  const { cut } = await runMailMerge(form, new Map([['firma', 0]]), rows, options);
  expect(cut).toEqual(['firma (Formular 2)']);
});

test('values that are no number, no date, neither yes nor no, or nothing that the field’s check lets pass are named', async () => {
  const form = await makeForm([
    { name: 'preis', kind: 'number' },
    { name: 'am', kind: 'date' },
    { name: 'mail', rules: { check: { kind: 'email' } } },
    { name: 'menge' },
    { name: 'summe', kind: 'number', rules: formula('menge * 2') },
    { name: 'gast', kind: 'checkbox' },
  ]);
  // Only the second row is wrong, and in every column: 31.02.2026 doesn't exist, and "drei" counts
  // as unfit because the formula of `summe` needs a number from the plain text field `menge`. The
  // other rows hold what must pass: an amount with its currency sign, a leap day, a year of two
  // digits and empty cells.
  const rows = [
    ['1.250,50 €', '29.02.2024', 'a@b.de', '3', 'X'],
    ['abc', '31.02.2026', 'b.de', 'drei', 'kommt'],
    ['', '1.3.26', '', '', 'Nein'],
  ];
  const options = { flatten: false, output: 'zip', nameColumn: -1, base: 'Brief' } as const;
  const { unfit } = await runMailMerge(
    form,
    new Map(Object.entries({ preis: 0, am: 1, mail: 2, menge: 3, gast: 4 })),
    rows,
    options,
  );
  expect(unfit).toEqual(['preis', 'am', 'mail', 'menge', 'gast'].map((name) => `${name} (Formular 2)`));
});

test('a total that lacks what a script would give is named for its rows, and never that of an earlier letter', async () => {
  const rules = { calculation: { kind: 'aggregate' as const, op: 'SUM' as const, fields: ['netto', 'steuer'] } };
  const fields = [
    { name: 'netto', value: '50' },
    { name: 'steuer', value: '9,5' },
    { name: 'summe', rules },
  ];
  // `steuer` is calculated by a script that isn't run, so its 9,5 from the form goes with the old
  // `netto` of 50 and must not enter a new total.
  const form = await makeForm(fields, (doc) =>
    setActionScript(fieldNamed(doc, 'steuer').dict, 'C', 'event.value = this.getField("netto").value * 0.19;'),
  );
  const rows = [
    ['100', '19'],
    ['200', ''],
  ];
  const options = { flatten: false, output: 'zip', nameColumn: -1, base: 'Brief' } as const;
  const withTax = await runMailMerge(form, new Map(Object.entries({ netto: 0, steuer: 1 })), rows, options);
  const without = await runMailMerge(form, new Map([['netto', 0]]), rows, options);
  // With a column for the tax, only the row with the empty cell lacks its total. Without one,
  // `steuer` and the `summe` built on it are outdated in all rows, so they are named once without
  // form numbers and not again in `open`.
  expect([withTax.outdated, withTax.open]).toEqual([[], ['summe (Formular 2)']]);
  expect([without.outdated, without.open]).toEqual([['steuer', 'summe'], []]);
  const totals = [withTax, without].map(async ({ file }) => {
    const files = Object.values(unzipSync(new Uint8Array(await file.arrayBuffer())));
    return Promise.all(files.map(async (bytes) => collectFieldValues(await loadPdf(bytes)).get('summe')));
  });
  // 100 and 19 give 119. The other totals stay empty: neither the 119 of the row before nor a sum
  // with the old 9,5 may appear.
  expect(await Promise.all(totals)).toEqual([
    ['119', ''],
    ['', ''],
  ]);
});

test('a cancelled run gives nothing', async () => {
  const stop = new AbortController();
  // The run is stopped by its own first progress report, so it is already under way. The promise
  // must reject then, not resolve with an archive of the forms done so far.
  await expect(merge({ signal: stop.signal, onProgress: () => stop.abort() })).rejects.toThrow();
});
