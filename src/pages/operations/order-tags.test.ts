/*
 * Builds tagged PDFs with one word on each page, changes their pages and checks that the words are
 * read aloud in the new page order. That order comes from the tree of tags and not from the pages,
 * so moving a page is not enough. The sections span several pages, so many of the changes cut
 * through one.
 */
import type { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { expectQpdfAccepts, unpackedObjects } from '../../../scripts/judges/pdf-judges.ts';
import { popplerStructure } from '../../../scripts/judges/tagged-text.ts';
import { walkStructTree } from '../../checks/accessibility/struct-tree.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { replacePage } from './delete-pages.ts';
import { duplicatePages, extractPages, insertPdfFile } from './insert-pages.ts';
import { movePages } from './page-order.ts';

/** A section for each list, a page for each word. */
async function sections(...words: string[][]): Promise<Uint8Array> {
  const doc = await createPdf();
  const { context, catalog } = doc;
  // The numbers are reserved first, because each tag names its parent and the parents are written
  // only after their children.
  const [root, whole] = [context.nextRef(), context.nextRef()];
  const Font = { F: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } };
  // Keys and values take turns here, so half the length is the next free key.
  const Nums: unknown[] = [];
  const section = (texts: string[]) => {
    const ref = context.nextRef();
    const K = texts.map((text) => {
      const page = doc.addPage();
      const { node, ref: Pg } = page;
      node.set(pdfName('Resources'), context.obj({ Font }));
      // Must be read before the push below, so that the page and its entry in the parent tree get
      // the same key.
      node.set(pdfName('StructParents'), context.obj(Nums.length / 2));
      const content = `/P <</MCID 0>> BDC BT /F 12 Tf 50 500 Td (${text}) Tj ET EMC`;
      writePageContent(doc, page, new TextEncoder().encode(content));
      // K is the number that marks the text in the page's content. Together with the page it ties
      // the tag to its word.
      const tag = context.register(context.obj({ Type: 'StructElem', S: 'P', P: ref, Pg, K: 0 }));
      Nums.push(Nums.length / 2, [tag]);
      return tag;
    });
    context.assign(ref, context.obj({ Type: 'StructElem', S: 'Sect', P: whole, K }));
    return ref;
  };
  context.assign(whole, context.obj({ Type: 'StructElem', S: 'Document', P: root, K: words.map(section) }));
  // Has to come after the sections have been built, since they fill the list.
  const ParentTree = context.obj({ Nums: Nums as [] });
  // Some programs name each type they use.
  const RoleMap = { P: 'P' };
  context.assign(root, context.obj({ Type: 'StructTreeRoot', K: whole, ParentTree, RoleMap }));
  catalog.set(pdfName('StructTreeRoot'), root);
  catalog.set(pdfName('MarkInfo'), context.obj({ Marked: true }));
  return savePdf(doc);
}

const wordsOf = async (bytes: Uint8Array) => (await popplerStructure(bytes)).split(/\s+/).filter(Boolean).join(' ');

test('pages that were taken out in another order are read aloud in that', async () => {
  // Page 3 is "d" from the second section, so that section now comes before what is left of the
  // first.
  const bytes = await extractPages(await sections(['a', 'b', 'c'], ['d', 'e']), [3, 1, 2]);
  expect(await wordsOf(bytes)).toBe('d b c');
  // PDF/UA forbids to say of a standard type what it stands for.
  expect(await unpackedObjects(bytes)).not.toContain('RoleMap');
});

// Positions count in the list before the change: 5 is behind the last page, and 4 lies between "d"
// and "e", in the middle of a section.
test.each<[string, (doc: PDFDocument) => unknown, string]>([
  ['moved to the end', (doc) => movePages(doc, [1], 5), 'a c d e b'],
  ['moved to the start', (doc) => movePages(doc, [2, 4], 0), 'c e a b d'],
  ['duplicated', (doc) => duplicatePages(doc, [0, 1]), 'a b a b c d e'],
  ['inserted', async (doc) => insertPdfFile(doc, await sections(['x'], ['y']), 4), 'a b c d x y e'],
  ['replaced', async (doc) => replacePage(doc, 1, await sections(['x'])), 'a x c d e'],
])('pages that were %s are read aloud in their place', async (_, change, order) => {
  const doc = await loadPdf(await sections(['a', 'b', 'c'], ['d', 'e']));
  await change(doc);
  const bytes = await savePdf(doc);
  await expectQpdfAccepts(bytes);
  expect(await wordsOf(bytes)).toBe(order);
  const { elems } = walkStructTree(await loadPdf(bytes));
  // One paragraph for each word: a copied page needs a tag of its own, and a replaced one must not
  // leave its old tag behind.
  expect(elems.filter(({ type }) => type === 'P')).toHaveLength(order.split(' ').length);
});
