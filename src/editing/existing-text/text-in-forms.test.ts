/*
 * Checks that changing text drawn inside nested forms brings that text into the page's own
 * content, or is refused with the form still in place. `pageWithForms` builds on the fixture's
 * page, and a test may then alter the form or the catalog before it calls `replaceLineText` with
 * the shared `anchor`. Whatever a test does to the form, its word therefore has to stay at the
 * place the anchor names. The results are read back from the page's content, resources and
 * structure tree.
 */
import { PDFDict, type PDFDocument, PDFName, type PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { replaceLineText } from './edit-engine.ts';
import { contentOf, drawnWords, line, pageWith } from './text-page-fixture.ts';
import { markedElements } from './writing/marked-text.ts';

/** The page's own text is in its F1; the form calls another font so, and draws its text through a second form. */
async function pageWithForms(entries: Record<string, unknown> = {}, state = ''): Promise<PDFDocument> {
  // `state` stands right before the form is drawn, so a graphics state set there holds for the
  // form but not for "Seite".
  const document = await pageWith(`BT /F1 12 Tf 100 700 Td (Seite) Tj ET ${state} /Outer Do`);
  const { context } = document;
  const resources = document.getPage(0).node.Resources()!;
  // F1 means the bold font in here, so operators taken over with their font name unchanged would
  // draw in the page's regular one.
  const own = { Font: { F1: resources.lookup(PDFName.of('Font'), PDFDict).get(PDFName.of('F2')) } };
  const form = (content: string, dict: Record<string, unknown>) =>
    context.register(
      context.stream(content, { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 300, 400], ...dict } as never),
    );
  const inner = form('BT /F1 24 Tf 20 100 Td (Alt) Tj ET', { Resources: own });
  // `entries` is spread last: a key given by a test replaces the default of that name as a whole.
  const outer = form('1 0 0 1 10 0 cm /Inner Do', {
    Matrix: [0.5, 0, 0, 0.5, 100, 0],
    Resources: { XObject: { Inner: inner } },
    ...entries,
  });
  resources.set(PDFName.XObject, context.obj({ Outer: outer }));
  return document;
}

/**
 * The outer form moves x from 20 to 30, then its matrix halves that and adds 100: 115. y goes from
 * 100 to 50 and the size from 24 to 12, so three letters of 6 make the default width of 18.
 */
const anchor = line('Alt', 115, 50);

test('text in forms becomes the page’s own, in its font and place, and leaves no copy behind', async () => {
  const document = await pageWithForms();
  await replaceLineText(document, 0, anchor, 'Neu');
  expect(await drawnWords(document)).toMatchObject([
    { text: 'Seite', x: 100, y: 700, font: 'Some' },
    { text: 'Neu', x: 115, y: 50, font: 'Some-Bold' },
  ]);
  expect(document.getPage(0).node.Resources()!.lookup(PDFName.XObject, PDFDict).keys()).toEqual([]);
  expect(contentOf(document)).not.toContain('Do');
});

test('text of a layer stays in it', async () => {
  const document = await pageWithForms({ OC: { Type: 'OCG', Name: 'Plan' } });
  await replaceLineText(document, 0, anchor, 'Neu');
  expect(contentOf(document)).toMatch(/\/OC \/Layer BDC[\s\S]*TJ[\s\S]*EMC/);
  // The name in the content needs its entry in the page's Properties, so the layer's dictionary
  // has to come along.
  const layers = document.getPage(0).node.Resources()!.lookup(PDFName.of('Properties'), PDFDict);
  expect(layers.lookup(PDFName.of('Layer'), PDFDict).has(PDFName.of('Name'))).toBe(true);
});

test.each([
  ['without tags of its own', undefined, 0],
  ['with tags of its own', 5, 2],
])('tags of a form’s content go over to a page %s', async (_, pageKey, id) => {
  const document = await pageWithForms({ StructParents: 3 });
  const { context, catalog } = document;
  const page = document.getPage(0);
  const [[name, outer]] = page.node.Resources()!.lookup(PDFName.XObject, PDFDict).entries();
  const content = '/P <</MCID 0>> BDC 1 0 0 1 10 0 cm /Inner Do EMC';
  // The reference and dictionary stay, so the page still finds the form and its matrix and
  // StructParents still hold; only the content changes, now with the inner form inside a mark with
  // id 0.
  context.assign(outer as PDFRef, context.stream(content, (context.lookup(outer) as PDFRawStream).dict as never));
  expect(name).toBe(PDFName.of('Outer'));
  // Kept as an object because the edit changes it in place, which the checks on `kid` below rely
  // on.
  const kid = context.obj({ Type: 'MCR', Pg: page.ref, Stm: outer, MCID: 0 });
  const element = context.register(context.obj({ Type: 'StructElem', S: 'P', K: kid }));
  // Key 3 belongs to the form, key 5 to the page. The two nulls take up ids 0 and 1, so the next
  // is 2; a page without a key starts at 0.
  const ParentTree = { Nums: [3, [element], 5, [null, null]] };
  catalog.set(PDFName.of('StructTreeRoot'), context.obj({ K: element, ParentTree } as never));
  if (pageKey) page.node.set(PDFName.of('StructParents'), context.obj(pageKey));
  await replaceLineText(document, 0, anchor, 'Neu');
  expect(contentOf(document)).toMatch(new RegExp(`<<\\s*/MCID ${id}\\s*>>\\s*BDC[\\s\\S]*TJ[\\s\\S]*EMC`));
  expect(String(kid)).not.toContain('Stm');
  expect(String(kid)).toContain(`/MCID ${id}`);
  // This goes the other way, from the id in the content through the parent tree to the element.
  // Operations without an id yield nothing.
  const [own] = markedElements(page, parseContentOps(readPageContent(document, page)));
  expect(own).toBe(context.lookup(element));
});

test('text in a group that is pale as a whole can be changed, and stays as pale', async () => {
  const document = await pageWithForms({}, '/Pale gs');
  const { context } = document;
  const resources = document.getPage(0).node.Resources()!;
  resources.set(PDFName.of('ExtGState'), context.obj({ Pale: { ca: 0.5 } }));
  const [[, outer]] = resources.lookup(PDFName.XObject, PDFDict).entries();
  const form = (context.lookup(outer) as PDFRawStream).dict;
  form.set(PDFName.of('Group'), context.obj({ S: 'Transparency' }));
  const fonts = resources.lookup(PDFName.of('Font'), PDFDict);
  form.set(PDFName.of('Resources'), context.obj({ Font: fonts, ExtGState: { Own: { ca: 0.8 } } }));
  // With no inner form, its shift of 10 is part of the 30, so the anchor still fits.
  context.assign(outer as PDFRef, context.stream('/Own gs BT /F1 24 Tf 30 100 Td (Alt) Tj ET', form as never));
  await replaceLineText(document, 0, anchor, 'Neu');
  expect(await drawnWords(document)).toMatchObject([{ text: 'Seite' }, { text: 'Neu', x: 115, y: 50 }]);
  // The group's opacity has to go into the text's own: 0.5 × 0.8 = 0.4.
  expect(String(resources.lookup(PDFName.of('ExtGState'), PDFDict).lookup(PDFName.of('Own')))).toContain('/ca 0.4');
});

test.each([
  ['a group that shows what lies beneath it', { Group: { S: 'Transparency' } }, '/Clear gs'],
  ['what has colours of its own', { Resources: { ColorSpace: { DefaultRGB: ['CalRGB', {}] } } }, ''],
  ['what has tags that lead nowhere', { StructParents: 3 }, ''],
])('%s stays a form', async (_, entries, state) => {
  // `Clear` comes from the fixture and has a fill opacity of 0. In the tagged case the catalog has
  // no structure tree, so key 3 finds no owner.
  const document = await pageWithForms(entries, state);
  await expect(replaceLineText(document, 0, anchor, 'Neu')).rejects.toThrow(/eingebetteten Objekt/);
  expect(contentOf(document)).toContain('/Outer Do');
});
