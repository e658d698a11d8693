/*
 * Writes small PDFs in which one reference or object header carries a generation that the table
 * doesn't give, saves each through modifyPdf and checks that the page's text survives.
 */
import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { modifyPdf } from '../document.ts';

const CONTENT = 'BT /F 20 Tf 20 50 Td (Vertrag) Tj ET';
const OBJECTS = [
  '<</Type/Catalog/Pages 2 0 R>>',
  '<</Type/Pages/Kids[3 0 R]/Count 1>>',
  '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
  `<</Length ${CONTENT.length}>>\nstream\n${CONTENT}\nendstream`,
  '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
];

/** The list gives the content the generation 0. */
function fileWith(old: string, now: string): Uint8Array {
  let file = '%PDF-1.7\n';
  const rows = ['0000000000 65535 f \n'];
  for (const [index, body] of OBJECTS.entries()) {
    // Noted before the object is appended, so the offset points at its header; the text is plain
    // ASCII, so characters count as bytes.
    rows.push(`${`${file.length}`.padStart(10, '0')} 00000 n \n`);
    file += `${index + 1} 0 obj\n${body}\nendobj\n`.replace(old, now);
  }
  const trailer = `trailer\n<</Size 6/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF\n`;
  return encodeLatin1(`${file}xref\n0 6\n${rows.join('')}${trailer}`);
}

// For 4 2 R the search goes down from generation 1 to 0, where the object stands; 4 3 obj is moved
// to the 0 of its row.
test.each([
  ['a page list', 'Kids[3 0 R]', 'Kids[3 1 R]'],
  ['a page', 'Contents 4 0 R', 'Contents 4 2 R'],
  ['an object itself', '4 0 obj', '4 3 obj'],
])('a wrong generation in %s loses nothing', async (_, old, now) => {
  const saved = await modifyPdf(fileWith(old, now), (doc) => doc.setTitle('Neu'));
  expect((await popplerText(saved)).trim()).toBe('Vertrag');
});
