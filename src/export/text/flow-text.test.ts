/*
 * Sends one small document through the HTML, RTF, ODT and DOCX writers and compares fragments of
 * the raw output, unpacking ODT and DOCX parts with `partOf` first. Variants of that document swap
 * only the blocks, so title and language stay the same. The wide-table test also calls
 * `tableMeasures` directly, and the last two tests check the letter helpers alone.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { partOf } from '../export-fixture.ts';
import { isReadable, plainLetters } from '../plain-letters.ts';
import { type FlowTextDocument, tableMeasures } from './flow-text.ts';
import { writeDocxFlow } from './write-docx-flow.ts';
import { writeHtml } from './write-html.ts';
import { ODT_TYPE, writeOdt } from './write-odt.ts';
import { writeRtf } from './write-rtf.ts';

/**
 * The texts carry signs that a format reserves: angle brackets and ampersand for markup, backslash
 * and braces for RTF, a tab and a line feed inside a cell, and an emoji that takes two UTF-16
 * units.
 */
const DOCUMENT: FlowTextDocument = {
  title: 'Bericht <1>',
  lang: 'de',
  blocks: [
    { kind: 'heading', text: 'Grüße 😀' },
    { kind: 'item', text: '• {a\\b}' },
    { kind: 'paragraph', text: '<script>&' },
    {
      kind: 'table',
      rows: [
        ['Menge', 'Preis'],
        ['2', '3\t€\nnetto'],
      ],
      headerRows: 1,
    },
  ],
};

test('a web page shows its texts as texts', async () => {
  const html = await writeHtml(DOCUMENT);
  expect(html).toContain('<title>Bericht &lt;1&gt;</title>');
  expect(html).toContain(
    '<h1>Grüße 😀</h1>\n<p class="item">• {a\\b}</p>\n<p>&lt;script&gt;&amp;</p>\n<table>\n<tr><th>Menge</th><th>Preis</th></tr>\n',
  );
});

test('a heading over several columns is one cell in every format', async () => {
  const rows = [
    ['Land', 'Zahl', ''],
    ['', '2023', '2024'],
    ['Polen', '1', '2'],
  ];
  const merged = [
    { row: 0, column: 0, rows: 2, columns: 1 },
    { row: 0, column: 1, rows: 1, columns: 2 },
  ];
  const document = { ...DOCUMENT, blocks: [{ kind: 'table', rows, headerRows: 2, merged } as const] };
  expect(await writeHtml(document)).toContain(
    '<tr><th rowspan="2">Land</th><th colspan="2">Zahl</th></tr>\n<tr><th>2023</th><th>2024</th></tr>\n<tr><td>Polen',
  );
  // In reading order: "Land" starts a vertical merge, "Zahl" a horizontal one that the third cell
  // continues, and the first cell of the second row continues "Land".
  expect((await writeRtf(document)).match(/\\clv?m(?:gf|rg)/g)).toEqual(['\\clvmgf', '\\clmgf', '\\clmrg', '\\clvmrg']);
  const odt = partOf(await writeOdt(document), 'content.xml');
  // One covered cell lies right of "Zahl", the other below "Land".
  expect(odt.match(/<table:covered-table-cell\/>/g)).toHaveLength(2);
  const word = partOf(await writeDocxFlow(document), 'word/document.xml');
  // `gridSpan` takes in the cell to its right, so only the vertical merge needs a second,
  // continuing cell.
  expect(word.match(/<w:(?:gridSpan|vMerge) [^>]*>/g)).toEqual([
    '<w:vMerge w:val="restart"/>',
    '<w:gridSpan w:val="2"/>',
    '<w:vMerge w:val="continue"/>',
  ]);
});

test('an item inside others is indented further in every format', async () => {
  const document = { ...DOCUMENT, blocks: [{ kind: 'item', text: '–\tNord', depth: 2 } as const] };
  expect(await writeHtml(document)).toContain('<p class="item" style="margin-left: 2.4em">–');
  expect(await writeRtf(document)).toContain('\\li1080\\fi-360');
  expect(partOf(await writeDocxFlow(document), 'word/document.xml')).toContain(
    '<w:ind w:left="1080" w:hanging="360"/>',
  );
  // The style must be defined before the paragraph that uses it; the `s` flag lets the dots run
  // across line breaks.
  expect(partOf(await writeOdt(document), 'content.xml')).toMatch(
    /"Punkt2".*margin-left="1.8cm".*<text:p [^>]*"Punkt2"/s,
  );
});

const LANDSCAPE_MARKS = {
  rtf: '\\paperw16838\\paperh11906\\landscape',
  odt: 'style:print-orientation="landscape"',
  docx: 'w:orient="landscape"',
};

test('no amount is cut in a wide table: long names yield, then the type, and then the page lies on its side', async () => {
  const tableOf = (amounts: number) => {
    const rows = [['Guthaben bei allen Banken im Inland', ...Array(amounts).fill('-1.234.567,89')]];
    return { kind: 'table', rows, headerRows: 0 } as const;
  };
  const { shares, size } = tableMeasures(tableOf(4));
  // At size 11 the name needs 10.2 letters (8.2 for "Guthaben" and a margin of 2) and each amount
  // 15, together 70.2 of 74. The 3.8 left are shared out by what the columns still wish for, so an
  // amount gets about 15.2 letters, a share of 206.
  expect([size, (shares[1] / 1000) * 74 >= 14.5]).toEqual([11, true]);
  // Seven amounts need about 124 letters at size 7, where only 116 fit, but about 129 of 136 at
  // size 6.
  expect(tableMeasures(tableOf(7)).size).toBe(6);

  const turned = async (amounts: number) => {
    const document = { ...DOCUMENT, blocks: [tableOf(amounts)] };
    return [
      (await writeRtf(document)).includes(LANDSCAPE_MARKS.rtf),
      partOf(await writeOdt(document), 'styles.xml').includes(LANDSCAPE_MARKS.odt),
      partOf(await writeDocxFlow(document), 'word/document.xml').includes(LANDSCAPE_MARKS.docx),
    ];
  };
  // Ten amounts need about 179 letters even at size 6, more than the 136 of an upright line, so
  // the page must turn.
  expect([await turned(7), await turned(10)]).toEqual([Array(3).fill(false), Array(3).fill(true)]);
  // Below 23 LibreOffice makes all columns alike.
  const columns = partOf(await writeOdt({ ...DOCUMENT, blocks: [tableOf(10)] }), 'content.xml');
  const widths = Array.from(columns.matchAll(/rel-column-width="(\d+)\*"/g), ([, width]) => Number(width));
  expect(Math.min(...widths)).toBeGreaterThan(23);
});

test('Rich Text keeps its title and every sign', async () => {
  const rtf = await writeRtf(DOCUMENT);
  expect(rtf).toContain('{\\info{\\title Bericht <1>}}');
  expect(rtf).toContain('\\b\\fs36 Gr\\u252?\\u223?e \\u-10179?\\u-8704?\\par}');
  expect(rtf).toContain('\\u8226? \\{a\\\\b\\}\\par}');
});

test('an OpenDocument text begins with its type in the clear', async () => {
  // A ZIP entry's fixed header takes 30 bytes and its name follows. The type can stand right
  // behind "mimetype" only if the entry is first, stored uncompressed and without an extra field.
  expect(decodeLatin1((await writeOdt(DOCUMENT)).subarray(30, 100))).toContain(`mimetype${ODT_TYPE}`);
});

test('an OpenDocument text follows the schemas, which refuse an empty country', async ({ skip }) => {
  const folder = process.env.PARVELA_ODF_SCHEMAS ?? skip('needs PARVELA_ODF_SCHEMAS');
  const findings = async (schema: string, files: Record<string, string>) => {
    const rng = readFileSync(join(folder, `OpenDocument-v1.3-${schema}.rng`));
    const { status, stdout } = await runJudge('jing', ['-i', 'a.rng', ...Object.keys(files)], {
      ...files,
      'a.rng': rng,
    });
    return status === 0 ? [] : stdout.trim().split('\n');
  };
  const odt = await writeOdt(DOCUMENT);
  const parts = Object.fromEntries(['content.xml', 'styles.xml', 'meta.xml'].map((name) => [name, partOf(odt, name)]));
  // `$&` puts the matched text back, so the empty country is added before the first language
  // attribute.
  const wrong = parts['styles.xml'].replace('fo:language=', 'fo:country="" $&');
  // The spoiled copy shows that the schema does refuse an empty country; the single finding also
  // means that the three real parts pass.
  expect(await findings('schema', { ...parts, 'wrong.xml': wrong })).toEqual([expect.stringContaining('wrong.xml')]);
  expect(await findings('manifest-schema', { 'manifest.xml': partOf(odt, 'META-INF/manifest.xml') })).toEqual([]);
});

test('ligatures and the bullets of symbol fonts become plain letters', () => {
  // The superscript two must survive, so a general compatibility normalization would not do here.
  expect(plainLetters('\uf0b7\uf095 P\ufb02icht, signi\x1cer\x02 m²')).toBe('•• Pflicht, signifier m²');
});

test('a telephone whose font gives only half of its code stays in the picture, and a smiley is text', () => {
  // Both codes share their first half; the second half of the refused one, DC00, adds only zero
  // bits.
  expect(['\ud83d\udc00', '\ud83d\ude00'].map(isReadable)).toEqual([false, true]);
});
