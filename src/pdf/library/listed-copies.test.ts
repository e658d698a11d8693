import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { modifyPdf } from '../document.ts';

const stream = (data: string, entries = '') => `<<${entries}/Length ${data.length}>>\nstream\n${data}\nendstream`;
const text = (words: string) => stream(`BT /F 20 Tf 20 50 Td (${words}) Tj ET`);

const OBJECTS: [number: number, body: string][] = [
  [1, '<</Type/Catalog/Pages 2 0 R>>'],
  [2, '<</Type/Pages/Kids[3 0 R]/Count 1>>'],
  [3, '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>'],
  [4, text('Endfassung')],
  [5, '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>'],
];

const entry = (number: number, offset: number) => `${number} 1\n${`${offset}`.padStart(10, '0')} 00000 n \n`;

/** Appends the objects and a list of them; `listed` adds rows of its own. */
function append(before: string, objects: typeof OBJECTS, listed = '', trailer = ''): string {
  let [file, rows] = [before, listed];
  for (const [number, body] of objects) {
    rows += entry(number, file.length);
    file += `${number} 0 obj\n${body}\nendobj\n`;
  }
  const list = `xref\n${rows}trailer\n<</Size 20/Root 1 0 R${trailer}>>\n`;
  return `${file}${list}startxref\n${file.length}\n%%EOF\n`;
}

const START = '%PDF-1.7\n';
const FINAL = append(START, OBJECTS);
const listOf = (file: string) => file.lastIndexOf('xref\n', file.lastIndexOf('startxref') - 1);

function withdrawnDraft(): string {
  const draft = append(FINAL, [[4, text('Entwurf')]], '', `/Prev ${listOf(FINAL)}`);
  return append(draft, [], entry(4, FINAL.indexOf('4 0 obj')), `/Prev ${listOf(draft)}`);
}

/** Its length is missing, and so the library takes its first stream for its end and the rest for objects. */
function attachedFile(): string {
  const attached = stream(
    append(START, [
      [3, stream('q Q')],
      [4, text('Anlage')],
    ]),
    '/Type/EmbeddedFile',
  ).replace(/\/Length \d+/, '');
  return append(START, [...OBJECTS, [6, attached]]);
}

/** The page stands in an object stream that only the list beside the table names. */
function hiddenPage(): string {
  const page = OBJECTS[2][1];
  const others = OBJECTS.filter(([number]) => number !== 3);
  const packed: [number, string] = [6, stream(`3 0 ${page}`, '/Type/ObjStm/N 1/First 4')];
  const list: [number, string] = [
    7,
    stream('020006000>', '/Type/XRef/W[1 2 1]/Index[3 1]/Size 8/Filter/ASCIIHexDecode'),
  ];
  const at = append(START, [...others, packed, list]).indexOf('7 0 obj');
  return append(START, [...others, packed, list], '3 1\n0000000000 00001 f \n', `/XRefStm ${at}`);
}

test.each([
  ['a draft that was taken back', withdrawnDraft()],
  ['an attached file with the same numbers', attachedFile()],
  ['a page that is hidden from old readers', hiddenPage()],
])('a file with %s is saved as readers show it', async (_, file) => {
  const saved = await modifyPdf(encodeLatin1(file), () => {});
  expect((await popplerText(saved)).trim()).toBe('Endfassung');
});
