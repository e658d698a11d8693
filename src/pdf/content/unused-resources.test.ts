/*
 * Checks which shared resources survive once nothing draws them any more. Each test builds a
 * document whose two pages inherit one dictionary, changes what is drawn, drops the unused entries
 * and looks at which objects can still be reached. Some entries draw others by name, so keeping
 * one can mean keeping a second.
 */
import { type PDFDict, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf } from '../document.ts';
import { reachableRefs } from '../prune.ts';
import { writePageContent } from './page-content.ts';
import { dropUnusedResources, listedResources } from './unused-resources.ts';

/** Two pages that inherit one dictionary of resources; `Wrap` shares it too and `Bare` has none. */
async function sharing(first: string, second: string) {
  const doc = await createPdf();
  const { context } = doc;
  const stream = (content: string, dict: object) => context.register(context.stream(content, { ...dict }));
  // The reference is reserved first because Wrap and Tile point to the dictionary that in turn
  // lists them.
  const shared = context.nextRef();
  const refs = {
    A: stream('a', { Subtype: 'Image' }),
    B: stream('b', { Subtype: 'Image' }),
    Wrap: stream('/A Do /Wrap Do', { Subtype: 'Form', Resources: shared }),
    Bare: stream('/B Do', { Subtype: 'Form' }),
    Tile: stream('/A Do', { PatternType: 1, Resources: shared }),
    Mask: context.register(context.obj({ SMask: { G: stream('/B Do', { Subtype: 'Form' }) } })),
    Glyphs: context.register(context.obj({ Subtype: 'Type3', CharProcs: { a: stream('/A Do', {}) } })),
    Layer: context.register(context.obj({ Type: 'OCG' })),
  };
  const { A, B, Wrap, Bare, Tile, Mask, Glyphs, Layer } = refs;
  const lists = { Pattern: { Tile }, ExtGState: { Mask }, Font: { Glyphs }, Properties: { Layer } };
  context.assign(shared, context.obj({ XObject: { A, B, Wrap, Bare }, ...lists }));
  doc.catalog.Pages().set(PDFName.Resources, shared);
  const write = (pageIndex: number, text: string) =>
    writePageContent(doc, doc.getPage(pageIndex), new TextEncoder().encode(text));
  for (const [pageIndex, text] of [first, second].entries()) {
    // An entry of the page's own would hide the one inherited from the page tree.
    doc.addPage().node.delete(PDFName.Resources);
    write(pageIndex, text);
  }
  const left = () => {
    const reached = reachableRefs(doc);
    return Object.entries(refs).flatMap(([name, ref]) => (reached.has(ref) ? name : []));
  };
  return { doc, refs, write, left, stream };
}

// Wrap also draws itself, so following it has to come to an end. Bare has no resources and finds B
// in those of the page. Within a string, /A Do is mere text, so the last case keeps the layer
// alone.
test.each([
  ['', []],
  ['/B Do', ['B']],
  ['/Wrap Do', ['A', 'Wrap']],
  ['/Bare Do', ['B', 'Bare']],
  ['/Pattern cs /Tile scn', ['A', 'Tile']],
  ['/Mask gs', ['B', 'Mask']],
  ['BT /Glyphs 12 Tf ET', ['A', 'Glyphs']],
  ['/OC /Layer BDC EMC (/A Do) Tj', ['Layer']],
])('what a rewritten page used goes, unless the other page draws "%s"', async (second, kept) => {
  const { doc, write, left } = await sharing('/Wrap Do /B Do', second);
  // Collected while the page still inherits the shared dictionary, since the empty one set below
  // lists nothing.
  const before = listedResources(doc, doc.getPage(0));
  write(0, '');
  doc.getPage(0).node.set(PDFName.Resources, doc.context.obj({}));
  dropUnusedResources(doc, before);
  expect(left()).toEqual(kept);
});

test('only the named resources go', async () => {
  const { doc, refs, left } = await sharing('/B Do', '');
  // B stays because the first page draws it, and Bare, though undrawn, because the set doesn't
  // name it. Tile alone goes, hence 1.
  expect(dropUnusedResources(doc, new Set([refs.Tile, refs.B]))).toBe(1);
  expect(left()).toEqual(['A', 'B', 'Wrap', 'Bare', 'Mask', 'Glyphs', 'Layer']);
});

test("appearances and the form's fonts count as users", async () => {
  const { doc, left, stream } = await sharing('', '');
  const { context } = doc;
  const shared = doc.catalog.Pages().get(PDFName.Resources) as PDFDict;
  const on = stream('/B Do', { Resources: shared });
  doc.getPage(1).node.set(PDFName.of('Annots'), context.obj([{ Subtype: 'Widget', AP: { N: { On: on } } }]));
  doc.catalog.set(PDFName.of('AcroForm'), context.obj({ DR: shared }));
  dropUnusedResources(doc);
  // B is kept by the appearance's On state, Glyphs by the form's DR, and A by the glyph that draws
  // it.
  expect(left()).toEqual(['A', 'B', 'Glyphs']);
});

test("a page that can't be read keeps all it lists", async () => {
  const { doc, refs, left, stream } = await sharing('', '');
  doc.getPage(1).node.set(PDFName.Contents, stream('?', { Filter: 'Unknown' }));
  // Unreadable content can't show which names it draws, so even entries that the readable page
  // leaves undrawn must stay.
  expect(dropUnusedResources(doc)).toBe(0);
  expect(left()).toEqual(Object.keys(refs));
});
