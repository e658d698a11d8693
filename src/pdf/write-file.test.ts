/*
 * Saves documents built in the test and reads them back in different ways. qpdf follows the file's
 * own list to each value, a search through the raw bytes shows which objects are packed, and a
 * hand-written file with an object stream goes through `loadPdf`. The objects hang in the catalog
 * under `LIST`, so they belong to the document like any others.
 */
import { PDFName, PDFRef, PDFString } from '@cantoo/pdf-lib';
import { zlibSync } from 'fflate';
import { expect, test } from 'vitest';
import { runJudge } from '../../scripts/judges/judge.ts';
import { expectQpdfAccepts } from '../../scripts/judges/pdf-judges.ts';
import { concatBytes, decodeLatin1, encodeLatin1 } from '../formats/bytes.ts';
import { createPdf, loadPdf, savePdf } from './document.ts';

const LIST = PDFName.of('Liste');

// The library reads a file from its start and would overlook a wrong list of objects; qpdf goes by that list.
test.each([
  ['a few objects', 3, 0],
  ['several object streams', 1000, 0],
  ['offsets of three bytes', 3, 70_000],
])('a file with %s leads to each of them', async (_, count, ballast) => {
  const doc = await createPdf();
  const { context } = doc;
  // This stream has no filter, so 70,000 zero bytes take 70,000 bytes in the file. Offsets behind
  // it exceed 65,535, the most that two bytes can hold.
  doc.addPage().node.newXObject('Ballast', context.register(context.stream(new Uint8Array(ballast))));
  // With gaps between the numbers, and an object of a later generation.
  const refs = Array.from({ length: count }, (_, index) =>
    PDFRef.of(100 + index + (index >> 3), index === 1 ? 300 : 0),
  );
  for (const [index, ref] of refs.entries()) context.assign(ref, context.obj([PDFString.of(`Wert ${index}`)]));
  doc.catalog.set(LIST, context.obj(refs));
  const bytes = await savePdf(doc);

  await expectQpdfAccepts(bytes);
  const { stdout } = await runJudge('qpdf', ['--json', '--json-key=qpdf', 'a.pdf'], { 'a.pdf': bytes });
  // The second element maps names such as `obj:100 0 R` to objects, which is why a reference can
  // be used as the key. Text values carry the prefix `u:`.
  const objects = JSON.parse(stdout).qpdf[1];
  expect(refs.map((ref) => objects[`obj:${ref}`].value[0])).toEqual(refs.map((_, index) => `u:Wert ${index}`));
});

test('a signature stands among the bytes, other objects are packed, and a second save gives the same file', async () => {
  const doc = await createPdf();
  const { context } = doc;
  doc.addPage();
  // The text is 99 times 8, or 792 characters long, enough to be worth compressing, so the word
  // cannot be read in the file.
  const objects = [{ Type: 'Sig', ByteRange: [0, 1, 2, 3] }, { Text: PDFString.of('Gepackt '.repeat(99)) }];
  doc.catalog.set(LIST, context.obj(objects.map((object) => context.register(context.obj(object)))));
  const bytes = await savePdf(doc);
  expect(decodeLatin1(bytes).match(/ByteRange|Gepackt/g)).toEqual(['ByteRange']);
  expect(await savePdf(doc)).toEqual(bytes);
});

test.each([
  ['as it should be', (packed: Uint8Array) => packed],
  ['without its checksum', (packed: Uint8Array) => packed.subarray(0, -4)],
  ['with bytes behind its end', (packed: Uint8Array) => concatBytes(packed, encodeLatin1('\r\n'))],
])('an object stream is read %s', async (_, spoil) => {
  // `5 0 ` says that object 5 starts at offset 0 behind these four characters, hence `First 4`
  // below. The checksum is the last four bytes of the zlib data.
  const packed = spoil(zlibSync(encodeLatin1('5 0 <</Title(Mietvertrag)>>')));
  const file = `%PDF-1.5
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R>> endobj
4 0 obj <</Type/ObjStm/N 1/First 4/Filter/FlateDecode/Length ${packed.length}>> stream
${decodeLatin1(packed)}
endstream endobj
trailer <</Root 1 0 R/Info 5 0 R>>`;
  expect((await loadPdf(encodeLatin1(file))).getTitle()).toBe('Mietvertrag');
});
