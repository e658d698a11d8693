/*
 * Signs a page that is nothing but a picture, lays an opaque stamp on it in an incremental update
 * and checks how the signature is then classified. Only the stamp over the bars that stand for a
 * price may count as a change; over lines or bare paper it is a mere addition.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { signPdf } from '../../signing/digital/sign-pdf.ts';
import { makeHolder } from '../fixtures/authorities.ts';
import { readSignatures } from '../read-signatures.ts';
import { classifyDocument } from '../signature-state.ts';

/** A4 at two pixels per point, on gray paper with dust: a price at 700, a dotted line and a rule at 200. */
async function signedScan(): Promise<Uint8Array> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1190, height: 1684 });
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#e8e6e0';
  context.fillRect(0, 0, 1190, 1684);
  context.fillStyle = '#333';
  // The factors scatter the specks in the same way on each run.
  for (let at = 0; at < 300; at++) context.fillRect((at * 397) % 1190, (at * 911) % 1684, 1, 1);
  // Bars of the height and the weight of digits, as a font may be missing.
  for (let x = 120; x < 260; x += 12) context.fillRect(x, 266, 4, 18);
  // Three pixels are 1.5 points, lower than any digit.
  for (let x = 120; x < 520; x += 8) context.fillRect(x, 1282, 3, 3);
  context.fillRect(600, 1282, 400, 3);
  const doc = await createPdf();
  const scan = await doc.embedPng(canvas.toDataURL());
  doc.addPage([595, 842]).drawImage(scan, { x: 0, y: 0, width: 595, height: 842 });
  return signPdf(await savePdf(doc), { identity: await makeHolder('Anna', { issuer: await makeHolder('Amt') }) });
}

// Each rectangle is left, bottom, right, top in points from the lower left. The bars at pixel rows
// 266 to 284 lie 700 to 709 points up, within 695 to 715.
test.each([
  ['the price', [55, 695, 140, 715], 'changed'],
  ['a dotted line', [55, 190, 270, 215], 'appended'],
  ['a rule', [310, 190, 490, 215], 'appended'],
  ['the empty paper', [300, 400, 500, 440], 'appended'],
])('a stamp on a signed scan that hides %s', async (_, rect, state) => {
  const stamped = await appendToPdf(await signedScan(), (doc) => {
    const [x1, y1, x2, y2] = rect;
    // A white box as large as `Rect`, so it is placed without scaling and hides all beneath it.
    const look = doc.context.stream(`1 g 0 0 ${x2 - x1} ${y2 - y1} re f`, {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: [0, 0, x2 - x1, y2 - y1],
    });
    const AP = { N: doc.context.register(look) };
    const stamp = doc.context.obj({ Type: 'Annot', Subtype: 'Stamp', F: 4, Rect: rect, AP });
    const { node } = doc.getPage(0);
    // Keeps the annotations already there, so that the stamp is the only difference in the list.
    node.set(PDFName.of('Annots'), doc.context.obj([...(node.Annots()?.asArray() ?? []), doc.context.register(stamp)]));
  });
  expect(classifyDocument(await readSignatures(stamped), new Map())).toBe(state);
});
