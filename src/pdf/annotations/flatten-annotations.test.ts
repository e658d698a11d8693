/*
 * Flattens annotations on a small page made in memory and compares the drawing lines that end up
 * in its content. `pageWith` supplies the page and the helpers that add to it; the tests then look
 * at the count, the lines and the annotations left over.
 */
import { degrees } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { readPageContent, writePageContent } from '../content/page-content.ts';
import { createPdf } from '../document.ts';
import { hasName, nameAt, pdfName } from '../objects/dict-entries.ts';
import { pageAnnots } from './annotation-look.ts';
import { flattenPageAnnots } from './flatten-annotations.ts';

async function pageWith(content: string) {
  const doc = await createPdf();
  const { context } = doc;
  const page = doc.addPage([200, 200]);
  writePageContent(doc, page, new TextEncoder().encode(content));
  const form = (entries = {}) =>
    context.register(context.stream('0 0 40 20 re f', { BBox: [0, 0, 40, 20], ...entries }));
  // By default the annotation prints (F 4) and its rectangle is 40 by 20, the size of the form's
  // box, so it is drawn unscaled at 10, 30.
  const add = (entries: object) => {
    const ref = context.register(context.obj({ Subtype: 'Square', F: 4, Rect: [10, 30, 50, 50], ...entries }));
    page.node.set(pdfName('Annots'), context.obj([...(page.node.Annots()?.asArray() ?? []), ref]));
    return ref;
  };
  const lines = () => new TextDecoder().decode(readPageContent(doc, page)).trim().split(/\n+/);
  return { doc, page, form, add, lines };
}

// Backwards, the rectangle is 80 by 40 and doubles the drawing. The turned form spans x from -20
// to 0, hence the shift to 30. F 20 is print plus no-rotate, which turns the drawing about the
// upper left corner at 10, 50.
test.each([
  ['in place', {}, {}, 0, 'q 1 0 0 1 10 30 cm /Annot1 Do Q'],
  ['from a rectangle given backwards', { Rect: [90, 70, 10, 30] }, {}, 0, 'q 2 0 0 2 10 30 cm /Annot1 Do Q'],
  ['turned', { Rect: [10, 30, 30, 70] }, { Matrix: [0, 1, -1, 0, 0, 0] }, 0, 'q 1 0 0 1 30 30 cm /Annot1 Do Q'],
  ['upright on a turned page', { F: 20 }, {}, 90, 'q 0 1 -1 0 30 50 cm /Annot1 Do Q'],
  ['on its layer', { OC: { Type: 'OCG' } }, {}, 0, '/OC /AnnotLayer1 BDC q 1 0 0 1 10 30 cm /Annot1 Do Q EMC'],
])('draws an annotation %s', async (_, annot, entries, angle, line) => {
  const { doc, page, form, add, lines } = await pageWith('');
  page.setRotation(degrees(angle));
  add({ AP: { N: form(entries) }, ...annot });
  expect(flattenPageAnnots(doc, page)).toBe(1);
  expect(lines().at(-1)).toBe(line);
  expect(page.node.Annots()).toBeUndefined();
});

// F 6 is print plus hidden, so that one stays. "WithoutLook" and "Flat", whose box has no height,
// can't be drawn but are removed all the same, which is why the count is 1.
test('takes what prints with its popup, leaves the rest, and starts from the initial state', async () => {
  const { doc, page, form, add, lines } = await pageWith('2 0 0 2 0 0 cm q');
  page.node.set(pdfName('Resources'), doc.context.obj({ XObject: { Annot1: form() } }));
  const AP = { N: form() };
  add({ Subtype: 'Hidden', F: 6, AP });
  add({ Subtype: 'Screen', F: 0, AP });
  add({ Subtype: 'TrapNet', AP });
  add({ Subtype: 'WithoutLook' });
  add({ Subtype: 'Flat', AP: { N: form({ BBox: [0, 0, 40, 0] }) } });
  add({
    Popup: add({ Subtype: 'Popup', F: 0 }),
    AS: 'On',
    AP: { N: { Off: form(), On: form({ BBox: [0, 0, 20, 10] }) } },
  });

  expect(flattenPageAnnots(doc, page, (annot) => hasName(annot, 'Subtype', 'TrapNet'))).toBe(1);
  expect(pageAnnots(page).map((annot) => nameAt(annot, 'Subtype'))).toEqual(['Hidden', 'Screen', 'TrapNet']);
  // The old content leaves a `q` open and the scale doubled. It is enclosed and closed, so the
  // drawing starts unscaled; its name is Annot2 because Annot1 is taken.
  expect(lines()).toEqual(['q', '2 0 0 2 0 0 cm q', 'Q', 'Q', 'q 2 0 0 2 10 30 cm /Annot2 Do Q']);
});
