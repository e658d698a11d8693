import { expect, test } from 'vitest';
import { convertToPdf } from './convert-to-pdf.ts';
import { docx, wordParagraph as p, wordText as t, xlsx } from './fixture.ts';
import { readXlsx } from './sheets/read-xlsx.ts';
import { readDocx } from './texts/docx-reader.ts';

const WHITE = '<w:color w:val="FFFFFF"/>';
const BLUE = '<w:shd w:val="clear" w:fill="1F3864"/>';
const MARK = t('\\s1\\', WHITE);
const cell = (properties: string) =>
  `<w:tbl><w:tr><w:tc><w:tcPr>${properties}</w:tcPr>${p(MARK)}</w:tc></w:tr></w:tbl>`;

test.each([
  ['plain', p(MARK), true],
  ['in a cell', cell(''), true],
  ['on a coloured run', p(t('x', WHITE + BLUE)), false],
  ['on a marked run', p(t('x', `${WHITE}<w:highlight w:val="blue"/>`)), false],
  ['on a coloured paragraph', p(MARK, BLUE), false],
  ['in a coloured cell', cell(BLUE), false],
  ['in a paragraph whose style is coloured', p(MARK, '<w:pStyle w:val="Box"/>'), false],
  ['near a shape', p(MARK) + p('<w:r><w:pict/></w:r>'), false],
])('Word: white text %s', (_, body, unseen) => {
  const styles = `<w:style w:styleId="Base"><w:pPr>${BLUE}</w:pPr></w:style><w:style w:styleId="Box"><w:basedOn w:val="Base"/></w:style>`;
  const [block] = readDocx(docx({ body, styles })).blocks;
  const runs = block.kind === 'table' ? block.rows[0][0].runs : block.kind === 'paragraph' ? block.runs : [];
  expect(runs.map((run) => !!run.unseen)).toEqual([unseen]);
});

const FILLS =
  '<fill><patternFill patternType="none"/></fill><fill><patternFill patternType="solid"><fgColor rgb="FF1F3864"/></patternFill></fill>';
const STYLES =
  '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><fonts><font/><font><color rgb="FFFFFFFF"/></font></fonts>' +
  `<fills>${FILLS}</fills><cellXfs><xf fontId="0"/><xf fontId="1" fillId="0"/><xf fontId="1" fillId="1"/></cellXfs></styleSheet>`;
const ROW = `<row>${[0, 1, 2].map((style) => `<c r="${'ABC'[style]}1" s="${style}"><v>${style + 1}</v></c>`).join('')}</row>`;
const workbook = xlsx([{ name: 'Angebot', rows: ROW }], [], '', { 'xl/styles.xml': STYLES });

test('Excel: white numbers show only on a coloured ground, and people are told of the others', async () => {
  const [{ rows }] = await readXlsx(workbook);
  expect(rows[0].map(({ unseen }) => !!unseen)).toEqual([false, true, false]);
  let told = '';
  await convertToPdf('xlsx', workbook, 'angebot.xlsx', (sentence) => {
    told = sentence;
  });
  expect(told).toContain('weißer Schrift');
});
