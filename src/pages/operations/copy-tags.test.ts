/*
 * Runs tagged PDFs through `extractPages` and `mergePdfs` and checks that the reading order
 * outlives the copying. The documents are built by hand so that the order of drawing and the order
 * of the tags differ. `popplerText` then shows the words as they stand on the page and
 * `popplerStructure` as the tags list them, so a lost or misplaced tag changes the second result
 * and not the first.
 */
import { type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { expectQpdfAccepts, popplerText, unpackedObjects } from '../../../scripts/judges/pdf-judges.ts';
import { popplerStructure } from '../../../scripts/judges/tagged-text.ts';
import { walkStructTree } from '../../checks/accessibility/struct-tree.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { dictAt, entryAt, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { mergePdfs } from '../merge/merge-pdfs.ts';
import { extractPages } from './insert-pages.ts';

/**
 * Each page shows its word last, though it is to be read first, and has a picture that is tagged by its description alone.
 * A paragraph goes from the first page to the second.
 */
async function taggedPdf(...words: string[]): Promise<Uint8Array> {
  const doc = await createPdf();
  const { context, catalog } = doc;
  // The root and its tags refer to each other, so the reference is reserved here and gets its
  // object only once all tags exist.
  const root = context.nextRef();
  const Font = { F: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } };
  const pages = words.map((word) => {
    const page = doc.addPage();
    page.node.set(pdfName('Resources'), context.obj({ Font }));
    // Each text ends the marked content that `content` opens before it. For `eins` the page draws
    // `eins-Rest` as piece 0 and, 20 units lower, `eins` as piece 1.
    const [rest, first] = [`${word}-Rest`, word].map((text) => `(${text}) Tj 0 -20 Td EMC`);
    const content = `BT /F 12 Tf 50 500 Td /P <</MCID 0>> BDC ${rest} /X <</MCID 1>> BDC ${first} ET`;
    writePageContent(doc, page, new TextEncoder().encode(content));
    return page.ref;
  });
  // A bare number as `K` means a piece on the tag's own `Pg`, here the word drawn last. The role
  // reaches H1 in two steps, through `Kopf`.
  const heading = (Pg: PDFRef) => context.register(context.obj({ Type: 'StructElem', S: 'Titel', P: root, Pg, K: 1 }));
  // The paragraph has no `Pg` of its own, so each piece must name its page.
  const pieces = pages.map((Pg) => ({ Type: 'MCR', Pg, MCID: 0 }));
  const long = context.obj({ Type: 'StructElem', S: 'P', P: root, K: pieces });
  // The text covers all pages at once, as in `eins und zwei und drei`, so it must not come along
  // when only one of them is copied.
  long.set(pdfName('ActualText'), PDFString.of(words.join(' und ')));
  const figures = pages.map((Pg, index) => {
    const figure = context.obj({ Type: 'StructElem', S: 'Figure', P: root, Pg });
    figure.set(pdfName('Alt'), PDFString.of(`Bild ${words[index]}`));
    return context.register(figure);
  });
  // This is the reading order: the words of all pages, then the rest of each page, then the
  // pictures.
  const K = [...pages.map(heading), context.register(long), ...figures];
  context.assign(root, context.obj({ Type: 'StructTreeRoot', RoleMap: { Titel: 'Kopf', Kopf: 'H1' }, K }));
  catalog.set(pdfName('StructTreeRoot'), root);
  catalog.set(pdfName('MarkInfo'), context.obj({ Marked: true }));
  return savePdf(doc);
}

const wordsIn = (text: string) => text.split(/\s+/).filter(Boolean);

test('an extracted page is still read in its order, and says nothing of the others', async () => {
  const bytes = await extractPages(await taggedPdf('eins', 'zwei', 'drei'), [1]);
  await expectQpdfAccepts(bytes);
  expect(wordsIn(await popplerText(bytes))).toEqual(['zwei-Rest', 'zwei']);
  expect(wordsIn(await popplerStructure(bytes))).toEqual(['zwei', 'zwei-Rest']);
  // Text in compressed objects can't be found in the raw bytes, so they are unpacked before the
  // search.
  const objects = await unpackedObjects(bytes);
  expect(objects).toContain('Bild zwei');
  expect(objects).not.toMatch(/eins|drei/);
});

/** As browsers print translucent text: in a form, which numbers its pieces by itself. */
async function translucentPdf(word: string): Promise<Uint8Array> {
  const doc = await createPdf();
  const { context, catalog } = doc;
  const page = doc.addPage();
  const Font = { F: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } };
  // The page itself holds no marked content. Piece 0 is counted within the form, which is why
  // `StructParents` stands on the form and `Stm` in the tag's entry.
  const drawn = `/P <</MCID 0>> BDC BT /F 12 Tf 50 500 Td (${word}) Tj ET EMC`;
  const form = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 600, 800], Resources: { Font }, StructParents: 0 };
  const Stm = context.register(context.stream(drawn, form));
  page.node.set(pdfName('Resources'), context.obj({ XObject: { X: Stm } }));
  writePageContent(doc, page, new TextEncoder().encode('/X Do'));
  const root = context.nextRef();
  const K = { Type: 'MCR', Stm, MCID: 0 };
  const tag = context.register(context.obj({ Type: 'StructElem', S: 'P', P: root, Pg: page.ref, K }));
  // Key 0 answers to the form's `StructParents`, and the place in the list to the MCID.
  context.assign(root, context.obj({ Type: 'StructTreeRoot', K: [tag], ParentTree: { Nums: [0, [tag]] } }));
  catalog.set(pdfName('StructTreeRoot'), root);
  catalog.set(pdfName('MarkInfo'), context.obj({ Marked: true }));
  return savePdf(doc);
}

test('translucent text is still read aloud on copied pages', async () => {
  // Both files use number 0 for form and piece, so the merged file must number the forms anew to
  // keep their tags apart.
  const files = [{ bytes: await translucentPdf('blass') }, { bytes: await translucentPdf('zart') }];
  const merged = await mergePdfs(files);
  await expectQpdfAccepts(merged);
  expect(wordsIn(await popplerStructure(merged))).toEqual(['blass', 'zart']);
});

test('merged files keep their tags when all have some', async () => {
  const files = [{ bytes: await taggedPdf('eins', 'zwei') }, { bytes: await taggedPdf('drei') }];
  // Files follow one another whole: the first is read to its end, across both pages, before `drei`
  // begins. The pictures add no words.
  const order = ['eins', 'zwei', 'eins-Rest', 'zwei-Rest', 'drei', 'drei-Rest'];
  expect(wordsIn(await popplerStructure(await mergePdfs(files)))).toEqual(order);

  const plain = await createPdf();
  plain.addPage();
  const notes: string[] = [];
  const note = (text: string) => notes.push(text);
  // One file without tags is enough for the merged document to get no tag tree at all, and the
  // note tells the user so.
  const mixed = await loadPdf(await mergePdfs([...files, { bytes: await savePdf(plain) }], { note }));
  expect(dictAt(mixed.catalog, 'StructTreeRoot')).toBeUndefined();
  expect(notes).toEqual([expect.stringContaining('Die Tags für Screenreader fehlen')]);
});

test('named tags keep names of their own in a merged file, and cells find their headings by them', async () => {
  const doc = await loadPdf(await taggedPdf('eins'));
  // With a single word the tree begins with its heading and its paragraph. The paragraph plays the
  // cell, since only its `Headers` entry matters here.
  const [heading, cell] = walkStructTree(doc).elems.map(({ dict }) => dict);
  heading.set(pdfName('ID'), PDFString.of('n1'));
  cell.set(pdfName('A'), doc.context.obj({ O: 'Table', Headers: [PDFString.of('n1')] }));
  const bytes = await savePdf(doc);
  // Merging a file with itself makes `n1` clash for certain.
  const merged = await loadPdf(await mergePdfs([{ bytes }, { bytes }]));
  const { elems } = walkStructTree(merged);
  const names = elems.flatMap(({ dict }) => entryAt(dict, 'ID') ?? []).map(String);
  const headings = elems.flatMap(({ dict }) => itemsOf(entryAt(dictAt(dict, 'A'), 'Headers'))).map(String);
  expect(new Set(names).size).toBe(2);
  // Both lists follow the tree, so equality means that each cell names the heading of its own copy
  // and not that of the other.
  expect(headings).toEqual(names);
});
