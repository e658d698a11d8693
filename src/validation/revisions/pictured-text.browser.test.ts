/*
 * Each case takes a contract signed by Anna, appends Bert's signature with a picture as its look,
 * and reads the file back for its state and the notes on the first signature. The lines are
 * painted on a browser canvas and stored as gray pixels, so their words can be had only from the
 * picture. One table varies what the picture says, the other what it covers on a scanned page.
 */
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { loadFontFile } from '../../pdf/fonts/substitute-files.ts';
import { makeHolder } from '../fixtures/authorities.ts';
import { countersigned, form, type Objects, page, sealBy, signedContract, stream } from '../fixtures/written-files.ts';
import { readSignatures } from '../read-signatures.ts';
import { classifyDocument } from '../signature-state.ts';
import { describeLaterNotes } from '../signature-texts.ts';

const office = await makeHolder('Amt', { extensions: ['authority'] });
const [anna, bert] = [
  sealBy(await makeHolder('Anna', { issuer: office, serial: 5 })),
  sealBy(await makeHolder('Bert', { issuer: office, serial: 6 })),
];
// One of the program's own, so that every machine draws the same letters.
const face = new FontFace('Print', await loadFontFile('liberation/LiberationSans-Regular.ttf'));
// Must come before the first picture: a canvas silently draws in another font while this one isn't
// loaded.
document.fonts.add(await face.load());

/** A picture of these lines at four pixels per point, each so many points below the last. */
function printed(lines: readonly string[], [width, height]: [number, number], step: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 4 * width, height: 4 * height });
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  // Untouched canvas pixels are transparent black, which would come out as black once only the red
  // byte is kept.
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.fillStyle = 'black';
  context.font = `${2.6 * step}px Print`;
  // With a step of 16 the first baseline lies at 51.2 pixels, 12.8 points below the top.
  for (const [index, line] of lines.entries()) context.fillText(line, 20, 4 * step * (index + 0.8));
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height);
  // One byte of the four per pixel is enough, as red, green and blue are equal in gray.
  const gray = decodeLatin1(Uint8Array.from({ length: data.length / 4 }, (_, at) => data[4 * at]));
  const size = `/Width ${canvas.width}/Height ${canvas.height}`;
  return stream(gray).replace('<<', `<</Subtype/Image${size}/ColorSpace/DeviceGray/BitsPerComponent 8`);
}

/** Bert's signature, 200 by 50 points, with these lines in its opaque picture. */
const signedAs = (lines: readonly string[], [x, y]: [number, number]): Objects => ({
  30: `<</FT/Sig/T(Gegenzeichnung)/Subtype/Widget/F 4/Rect[${x} ${y} ${x + 200} ${y + 50}]/P 3 0 R/V 31 0 R/AP<</N 11 0 R>>>>`,
  11: stream('200 0 0 50 0 0 cm /I Do').replace(
    '<<',
    '<</Subtype/Form/BBox[0 0 200 50]/Resources<</XObject<</I 12 0 R>>>>',
  ),
  12: printed(lines, [200, 50], 16),
});

async function judge(signed: Objects, later: Objects) {
  const first = await signedContract(anna, { 3: page(), ...signed });
  // The spread comes last, so that a case can bring its own page 3.
  const file = await countersigned(first, bert, { 3: page('30 0 R'), 5: form('30 0 R'), ...later });
  const signatures = await readSignatures(encodeLatin1(file));
  return { state: classifyDocument(signatures, new Map()), notes: describeLaterNotes(signatures[0]) };
}

test.each([
  ['a price', ['900 Euro'], 'changed', '„900 Euro“ im Bild einer Signatur'],
  ['a clause below the name', ['Bert', 'Das gilt nicht.'], 'intact', '„Bert Das gilt nicht.“ im Bild einer Signatur'],
  ['the stamp of a company', ['Holzhandel Ulm e. K.', 'Hauptstr. 5, 89073 Ulm', 'Tel. 0731 98765'], 'intact', ''],
])('a later signature whose picture shows %s', async (_, lines, state, note) => {
  const found = await judge({}, signedAs(lines, [300, 400]));
  expect(found.state).toBe(state);
  // Every string contains the empty one, so a case without a note needs the exact comparison.
  if (note) expect(found.notes).toContain(note);
  else expect(found.notes).toBe('');
});

test.each([
  ['the price', 600, 'changed'],
  ['the label of its line', 150, 'intact'],
] as const)('a later signature on a scan that hides %s', async (_, y, state) => {
  const onScan = (annots?: string) => page(annots).replace('/Resources<<', '/Resources<</XObject<</S 40 0 R>>');
  // Row 10 has its baseline 216 points below the top, at 626 of 842, within the signature from 600
  // to 650. Row 32 comes to 186, within 150 to 200.
  const lines = Array.from(
    { length: 40 },
    (_, row) => ({ 10: 'Der Preis ist 1.250 Euro', 32: 'Unterschrift Mieter' })[row] ?? '',
  );
  const scan = {
    3: onScan(),
    4: stream('595 0 0 842 0 0 cm /S Do'),
    40: printed(lines, [595, 842], 20),
  };
  // The later page must name the scan again, since it replaces the whole object.
  const found = await judge(scan, { ...signedAs(['Bert'], [5, y]), 3: onScan('30 0 R') });
  expect(found.state).toBe(state);
});
