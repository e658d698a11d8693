/*
 * Builds small PDF documents in memory and holds the structure checks, and the repairs that belong
 * to them, to expected verdicts. A long table sets one check against one sound or broken document
 * at a time. The later tests run a repair and then ask the check again, so both sides have to
 * agree on what counts as in order. Documents come from plain objects that `tagged` writes into
 * the catalog, the tag root and the first page; tests that need real parent links or several pages
 * register their elements by hand. Reading order is judged on the saved file, through
 * `popplerStructure`.
 */
import { PDFArray, type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { popplerStructure } from '../../../scripts/judges/tagged-text.ts';
import { readXmpText, replaceXmp } from '../../pdf/catalog-metadata.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { savePdf } from '../../pdf/document.ts';
import { claimPdfUa } from '../../pdf/metadata/xmp-claims.ts';
import { XMP_NAMESPACES } from '../../pdf/metadata/xmp-tree.ts';
import { dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { pageResources, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { runningLineKey } from '../../pdf/text/running-lines.ts';
import { groupTextLines } from '../../pdf/text/text-lines.ts';
import { readDisplayDocTitle, readDocumentLanguage, readDocumentTitle, textAt } from '../catalog-readers.ts';
import { unmarkRepeatedForms } from '../tagging/repeated-forms.ts';
import { tagLooseContent } from '../tagging/tag-loose-content.ts';
import { listFigures, setFigureAlts } from './figures.ts';
import { fixAccessibility } from './fix-accessibility.ts';
import { listLinks, listTerminalFields } from './links-and-fields.ts';
import { documentOf, type Entries, literal, setEntries, show } from './page-fixture.ts';
import { walkStructTree } from './struct-tree.ts';
import { checkStructure } from './structure-checks.ts';

/**
 * In object literals handed to pdf-lib a bare string becomes a name, such as /P. Values that must
 * be text, like Alt, ID, Contents or a layer's Name, go through this instead.
 */
const text = PDFString.of;
/**
 * K is an array even without kids, so `tag('H1')` gives an element with an empty K. Kids may also
 * be plain objects where an element needs more than a type, as `wide` does.
 */
const tag = (S: string, ...K: unknown[]) => ({ S, K });
/**
 * One row with a header cell and a data cell. The entries are spread after S and can replace the
 * type: `table({ S: 'TD' })` is a table without any header cell, which the scope check answers
 * with a warning.
 */
const table = (head: Entries, cell: Entries = {}) =>
  tag('Table', tag('TR', { S: 'TH', ...head }, { S: 'TD', ...cell }));
/**
 * Counts as two columns, so a row with this cell alone is as long as a row of two plain cells, and
 * longer than a row of one.
 */
const wide = { S: 'TD', A: { O: 'Table', ColSpan: 2 } };
/**
 * A span of zero must not be taken for one column: next to a plain cell it leaves the row shorter
 * than a row of two, and the nesting check is expected to fail.
 */
const none = { S: 'TD', A: { O: 'Table', ColSpan: 0 } };
/**
 * Reaches into a second row. In a table of one row, this cell beside a plain one gives rows of 2
 * and 1 columns, which is uneven; two of them side by side give 2 and 2, which passes.
 */
const high = { S: 'TD', A: { O: 'Table', RowSpan: 2 } };
/**
 * The name carries a subset prefix of six letters and a plus sign. The unicode case expects the
 * message to say just Zier, so the prefix has to be cut off before a font is reported.
 */
const font = (entries: Entries) => ({ Resources: { Font: { F: { BaseFont: 'ABCDEF+Zier', ...entries } } } });

/**
 * What a case changes about an otherwise empty document. The entries for catalog, root and page
 * are plain objects, while `change` gets the finished document for what they can't express, such
 * as an element that refers to itself.
 */
interface Setup {
  K?: unknown[];
  root?: Entries;
  catalog?: Entries;
  page?: Entries;
  content?: string;
  change?: (doc: PDFDocument) => unknown;
}

/**
 * The tag root is written even when a case names no tags, because `checkStructure` answers with an
 * empty list for a document without one, and each case would then read as absent.
 */
async function tagged({ K = [], root, catalog, page = {}, content = '', change }: Setup) {
  const doc = await documentOf(content);
  // The spreads come last on purpose: a case may replace K through `root`, or the whole
  // StructTreeRoot through `catalog`.
  setEntries(doc.catalog, { StructTreeRoot: { K, ...root }, ...catalog });
  setEntries(doc.getPage(0).node, page);
  // Runs after all entries are set, so it can overwrite them. Its result isn't awaited, so the
  // change has to be done when the function returns.
  change?.(doc);
  return doc;
}

function loop(doc: PDFDocument) {
  // The reference is taken before the object exists, since the element has to name itself as its
  // own kid. A walk that didn't remember where it had been would not end here.
  const ref = doc.context.nextRef();
  doc.context.assign(ref, doc.context.obj({ S: 'P', K: ref }));
  setEntries(doc.catalog, { StructTreeRoot: { K: ref } });
}

/**
 * Ties a data cell to header cells by their ID. A header with ID k and a cell naming k satisfies
 * the scope check without any Scope; a cell naming x leads to no header and fails.
 */
const headers = (...names: string[]) => ({ A: { O: 'Table', Headers: names.map((name) => text(name)) } });

/**
 * Links an annotation to an element of type S through key 3 of the parent tree. The annotation's
 * entries are spread last, so a case can pass `StructParent: 4`, which has no entry in the tree
 * and makes the annotation count as untagged.
 */
const inTree = (annotation: Entries, S: string): Setup => ({
  page: { Annots: [{ StructParent: 3, ...annotation }] },
  root: { ParentTree: { Nums: [3, { S }] } },
});

/** The page's content 0 belongs to a tag. */
const inTags = (content: string, page: Entries = {}): Setup => ({
  content,
  page: { StructParents: 0, ...page },
  root: { ParentTree: { Nums: [0, [{ S: 'P', P: {} }]] } },
});

/**
 * Metadata with a title and a PDF/UA part number under a prefix of choice. The title is there so
 * that the identification check gets past its question for dc:title and reaches the unmet demands,
 * which is where a wrong prefix or part shows up.
 */
const packet = (prefix: string, part: number) => {
  const title = '<dc:title><rdf:Alt><rdf:li xml:lang="de">Antrag</rdf:li></rdf:Alt></dc:title>';
  // The prefix is always bound to the PDF/UA namespace. With `ua` that namespace is declared twice
  // under two prefixes; with `pdfuaid` the key merely overwrites itself, so no xmlns attribute
  // appears twice, which XML forbids.
  const namespaces = Object.entries({ ...XMP_NAMESPACES, [prefix]: XMP_NAMESPACES.pdfuaid });
  const declared = namespaces.map(([name, address]) => `xmlns:${name}="${address}"`).join(' ');
  const entries = `${title}<${prefix}:part>${part}</${prefix}:part>`;
  return `<rdf:RDF ${declared}><rdf:Description rdf:about="">${entries}</rdf:Description></rdf:RDF>`;
};

// Each row holds the check's id without its ua- prefix, the document, and a pattern for the
// verdict followed by the detail. The patterns start with ^ so that the verdict itself is pinned.
// For H1, H2, H4 the text has to begin with fail and end in "H2 → H4.", which also proves that the
// right gap was named.
test.each<[string, Setup, RegExp]>([
  ['content', inTags(`/Artifact BMC 0 0 1 1 re f EMC /P <</MCID 0>> BDC /X BMC ${show('a', 1, 1)} EMC EMC`), /^pass/],
  ['content', inTags('/P /N BDC /Im Do EMC', { Resources: { Properties: { N: { MCID: 0 } } } }), /^pass/],
  ['content', inTags('/P <</MCID 1>> BDC 0 0 1 1 re f EMC'), /^fail .* weder getaggt/],
  ['content', inTags('/P <</MCID 0>> BDC /Artifact BMC EMC EMC'), /^fail .* ineinander/],
  ['content', inTags('/Artifact BMC /P <</MCID 0>> BDC EMC EMC'), /^fail .* ineinander/],
  ['content', inTags('/Artifact <</MCID 0>> BDC EMC'), /^fail .* ineinander/],
  ['content', inTags('/P <</MCID 0/Lang (de_DE)>> BDC EMC'), /^fail .* Sprache/],
  ['content', { content: '/Artifact BMC EMC /X BMC 0 0 1 1 re f EMC' }, /^fail Auf Seite 1 /],
  ['types', { K: [tag('Absatz')], root: { RoleMap: { Absatz: 'Para', Para: 'P' } } }, /^pass/],
  ['types', { K: [tag('Selbst')], root: { RoleMap: { Selbst: 'Selbst' } } }, /^fail .*: Selbst\.$/],
  ['suspects', { catalog: { MarkInfo: { Suspects: true } } }, /^fail/],
  ['cycles', { change: loop }, /^fail/],
  ['headings', { K: [tag('H1'), tag('H2'), tag('H1')] }, /^pass 3 /],
  ['headings', { K: [tag('H1'), tag('H2'), tag('H4')] }, /^fail .* H2 → H4\.$/],
  ['headings', { K: [tag('H2'), tag('H4')] }, /^fail Die erste Überschrift ist H2/],
  ['heading-kinds', { K: [tag('H1'), tag('H')] }, /^fail/],
  ['heading-kinds', { K: [tag('H')] }, /^absent/],
  ['nesting', { K: [tag('L', tag('TD'), tag('TD'))] }, /^fail Liste \(L\) mit .*, TD außerhalb einer Zeile \(TR\)\.$/],
  ['nesting', { K: [tag('Table', tag('TR', wide), tag('TR', tag('TD')))] }, /^fail Tabelle mit ungleich langen Zeilen/],
  [
    'nesting',
    { K: [tag('Table', tag('TR', none, tag('TD')), tag('TR', tag('TD'), tag('TD')))] },
    /^fail Tabelle mit unglei/,
  ],
  ['nesting', { K: [tag('Table', tag('TR'), tag('TR', tag('TD')))] }, /^fail Tabelle mit ungleich langen Zeilen/],
  ['nesting', { K: [tag('Table', tag('TR', tag('TD')), tag('TR'))] }, /^pass/],
  ['nesting', { K: [tag('Table', tag('TR', high, tag('TD')))] }, /^fail Tabelle mit ungleich langen Zeilen/],
  ['nesting', { K: [tag('Table', tag('TR', high, high)), tag('H1', tag('Lbl')), tag('Div', tag('Lbl'))] }, /^pass/],
  ['nesting', { K: [tag('Table', tag('NonStruct', tag('TR', tag('TD')))), tag('L', tag('Div', tag('LI')))] }, /^pass/],
  ['nesting', { K: [tag('L', tag('LI'), tag('Caption'))] }, /^fail Liste oder Verzeichnis/],
  ['nesting', { K: [tag('Table', tag('TR', wide), tag('TR', tag('TD'), tag('TD')))] }, /^pass/],
  ['nesting', { K: [tag('Table', tag('TR', tag('TD'), tag('TD', tag('Table', tag('TR', tag('TD'))))))] }, /^pass/],
  ['nesting', { K: [tag('TBody')] }, /^fail TBody außerhalb einer Tabelle/],
  ['scope', { K: [table({})] }, /^fail 1 von 1 /],
  ['scope', { K: [table({ ID: text('k') }, headers('k')), table({ A: { O: 'Table', Scope: 'Row' } })] }, /^pass/],
  ['scope', { K: [table({ ID: text('k') }, headers('x'))] }, /^fail 1 von 1 /],
  ['scope', { K: [table({ C: 'Kopf' })], root: { ClassMap: { Kopf: { O: 'Table', Scope: 'Row' } } } }, /^pass/],
  ['scope', { K: [table({ S: 'TD' })] }, /^warn/],
  ['formula', { K: [tag('Formula'), { S: 'Formula', Alt: text('x') }] }, /^fail 1 von 2 /],
  ['annotations', inTree({ Subtype: 'Link' }, 'Form'), /^fail Link auf Seite 1 steht in Form, nicht in Link\.$/],
  ['annotations', inTree({ Subtype: 'Link', F: 2 }, 'Form'), /^absent/],
  ['annotations', inTree({ Subtype: 'Text' }, 'Annot'), /^fail .* hat keine Beschreibung/],
  ['annotations', { page: { Annots: [{ Subtype: 'PrinterMark' }] } }, /^fail .* hat keine Beschreibung/],
  ['annotations', inTree({ Subtype: 'Widget', StructParent: 4 }, 'Form'), /^fail .* nicht im Tag-Baum/],
  ['unicode', { page: font({ Subtype: 'Type0', Encoding: 'Identity-H' }) }, /^fail Bei Zier /],
  [
    'unicode',
    { page: font({ Subtype: 'TrueType', Encoding: 'WinAnsiEncoding', FontDescriptor: { Flags: 4 } }) },
    /^pass/,
  ],
  ['xfa', { catalog: { NeedsRendering: true } }, /^fail/],
  ['files', { change: ({ context }) => context.register(context.obj({ EF: {}, F: text('a') })) }, /^fail/],
  ['layers', { catalog: { OCProperties: { D: { Name: text('a') }, Configs: [{}] } } }, /^fail/],
  ['layers', { catalog: { OCProperties: { D: { Name: text('a'), AS: [] } } } }, /^fail .*\(AS\)/],
  ['layers', { catalog: { OCProperties: { OCGs: [] } } }, /^pass/],
  ['heading-kinds', { K: [tag('Sect', tag('H'), tag('H'))] }, /^fail/],
  ['annotations', inTree({ Subtype: 'Link', Rect: [900, 900, 990, 990] }, 'P'), /^absent/],
  [
    'annotations',
    {
      ...inTree({ Subtype: 'Link', Rect: [0, 0, 9, 9] }, 'Form'),
      // A CropBox that is a number and no rectangle must not push the link off the page: at 0 0 9
      // 9 it is still reported, while the link at 900 in the case before counts as outside and
      // yields nothing. It is set in `change` because a second `page` key would replace the one
      // from `inTree`, and the annotation with it.
      change: (doc) => setEntries(doc.getPage(0).node, { CropBox: 3 }),
    },
    /^fail Link/,
  ],
  ['identification', { change: (doc) => replaceXmp(doc, '<pdfuaid:part>1</pdfuaid:part>') }, /^fail/],
  ['identification', { change: (doc) => replaceXmp(doc, packet('ua', 1)) }, /^fail .* Kennzeichen in den Metadaten/],
  ['identification', { change: (doc) => replaceXmp(doc, packet('pdfuaid', 2)) }, /^fail .* Kennzeichen in den Meta/],
])('ua-%s, case %#', async (name, setup, expected) => {
  const item = (await checkStructure(await tagged(setup))).find(({ id }) => id === `ua-${name}`);
  // A check that doesn't apply returns nothing and so leaves no item. The word absent makes that a
  // result a case can ask for, distinct from a pass.
  expect(item ? `${item.verdict} ${item.detail}` : 'absent').toMatch(expected);
});

test('the fixes fill what is missing, and keep what stands and the XFA data', async () => {
  const before = await documentOf('');
  // One link for each way to a description: from its address, from the general wording when it
  // leads to no address, and left alone because it already has one.
  const links = [{ A: { URI: text('https://example.org/a') } }, {}, { Contents: text('Bleibt') }];
  setEntries(before.getPage(0).node, {
    Annots: links.map((link) => ({ Subtype: 'Link', Rect: [0, 0, 9, 9], ...link })),
  });
  // Registers each field, so that Kids and Fields hold references as they do in real forms. The
  // partial names of the nested field, kunde and vor_name, are expected to come out as the
  // description "kunde vor name".
  const field = (entries: Entries) => before.context.register(literal(before.context, { FT: 'Tx', ...entries }));
  const Fields = [
    field({ T: text('kunde'), Kids: [field({ T: text('vor_name') })] }),
    field({ T: text('b'), TU: text('Ort') }),
  ];
  // Suspects and XFA are there to be kept: the test asks later whether Marked was added beside
  // Suspects rather than in a new dictionary, and whether XFA survived the changes to the fields.
  setEntries(before.catalog, { Lang: text(''), MarkInfo: { Suspects: true }, AcroForm: { Fields, XFA: [] } });
  // A title of nothing but blanks has to count as missing, or the new title would not be written.
  before.setTitle('  ');
  const ids = ['title', 'lang', 'tagged', 'tabs', 'links', 'fields'];
  // The language is no valid tag, and its closing bracket would end a PDF string early if it were
  // written as it stands. The expected outcome is de-DE in its place.
  const fix = (doc: PDFDocument) => fixAccessibility(doc, ids, { title: 'Müller & Co', lang: 'x) /Evil (' });
  // The document is saved first and the fix works on what is opened from those bytes, so the
  // assertions below look at `doc` and not at `before`.
  const { doc } = await changeSoundly(await savePdf(before), fix, { pages: [0] });

  expect([readDocumentTitle(doc), readDisplayDocTitle(doc), readDocumentLanguage(doc)]).toEqual([
    'Müller & Co',
    true,
    'de-DE',
  ]);
  // The order matters here: Suspects stands first because it was there before, and Marked was
  // appended to the same dictionary.
  expect(dictAt(doc.catalog, 'MarkInfo')?.keys().map(String)).toEqual(['/Suspects', '/Marked']);
  expect(textAt(doc.getPage(0).node, 'Tabs')).toBe('S');
  expect(listLinks(doc).map((link) => textAt(link, 'Contents'))).toEqual([
    'Link zu https://example.org/a',
    'Verweis innerhalb des Dokuments',
    'Bleibt',
  ]);
  expect(listTerminalFields(doc).map(({ dict }) => textAt(dict, 'TU'))).toEqual(['kunde vor name', 'Ort']);
  expect(entryAt(dictAt(doc.catalog, 'AcroForm'), 'XFA')).toBeDefined();
  // The ampersand in the title has to arrive in the metadata as an entity, since a bare one would
  // make the XML unreadable.
  claimPdfUa(doc);
  expect(readXmpText(doc)).toContain('Müller &amp; Co');
});

test('figures and formulas are listed by their mapped type, and found again after saving', async () => {
  const before = await documentOf('', '');
  const shape = before.context.register(before.context.obj({ S: 'InlineShape', Alt: text('Alt') }));
  // Only the section names its page. Both kids are expected on page index 1, so the page has to be
  // inherited from the element above. The formula is a direct object while the shape is a
  // registered one, and both must be given a usable `ref`.
  const section = { S: 'Sect', Pg: before.getPage(1).ref, K: [shape, tag('Formula')] };
  setEntries(before.catalog, { StructTreeRoot: { K: section, RoleMap: { InlineShape: 'Figure' } } });
  const [first, second] = listFigures(before);
  expect([first, second]).toMatchObject([
    { pageIndex: 1, alt: 'Alt', isFormula: false },
    { pageIndex: 1, alt: '', isFormula: true },
  ]);
  // The keys are taken from the document before saving and used on the one opened afterwards, so a
  // `ref` has to mean the same element in both. The texts are expected to be trimmed, a blank one
  // ending up empty, and the lone bracket and the umlaut have to survive being written as a PDF
  // string.
  const texts = new Map([
    [first.ref, ' '],
    [second.ref, ' Größe (1 '],
  ]);
  const { doc } = await changeSoundly(await savePdf(before), (opened) => setFigureAlts(opened, texts));
  expect(listFigures(doc).map(({ alt }) => alt)).toEqual(['', 'Größe (1']);
  // A key that matches no listed figure throws instead of being passed over, so a text can't get
  // lost unnoticed.
  expect(() => setFigureAlts(doc, new Map([['1 0 R', 'x']]))).toThrow('Die Abbildung wurde nicht gefunden.');
});

test('headings with gaps and unnamed layers are repaired', async () => {
  const doc = await tagged({
    K: [tag('H2'), tag('H4'), tag('H2')],
    catalog: { OCProperties: { OCGs: [], D: {} } },
  });
  // Checks anew on each call. `checkStructure` walks the tags itself when no tree is given, which
  // is needed here because a tree taken before the repair would still hold the old types.
  const failed = async () => (await checkStructure(doc)).filter(({ verdict }) => verdict === 'fail');
  const repairable = (await failed()).filter(({ fixable }) => fixable).map(({ id }) => id);
  expect(repairable).toEqual(['ua-headings', 'ua-layers']);
  fixAccessibility(doc, repairable, { title: '', lang: '' });
  // Asks for all failures, not just the repairable ones, so a repair that broke something else
  // would show up here too.
  expect(await failed()).toEqual([]);
  // The first heading H2 becomes H1, H4 closes up to H2 right below it, and the last one returns
  // to H1 because it stood on the same level as the first.
  expect(walkStructTree(doc).elems.map(({ type }) => type)).toEqual(['H1', 'H2', 'H1']);
});

test('what the tags themselves tell is repaired', async () => {
  const doc = await tagged({
    K: [
      tag('Artikel', tag('Absatz')),
      tag('Table', tag('TR', { S: 'TH' }, { S: 'TH' }), tag('TR', { S: 'TD' }), tag('TR', { S: 'TD' }, none)),
    ],
    page: { Annots: [{ Type: 'Annot', Subtype: 'Link', Rect: [0, 0, 9, 9] }] },
    catalog: { AF: [{ Type: 'Filespec', F: text('a.csv') }] },
    // Rows that stand inside their table can't be named as anyone's parent.
    change: (one) => {
      // The list of elements is complete before the first kid is replaced. Each array is changed
      // in place and the dictionaries stay the same objects, so the remaining elements of the list
      // are still the ones in the document.
      for (const { dict } of walkStructTree(one).elems) {
        const kids = dict.lookup(PDFName.of('K'));
        // Cells written as bare objects have no K at all, so the lookup finds nothing to register
        // for them.
        if (kids instanceof PDFArray)
          for (const [index, kid] of kids.asArray().entries()) kids.set(index, one.context.register(kid));
      }
    },
  });
  const failing = async () =>
    (await checkStructure(doc)).flatMap(({ id, verdict }) => (verdict === 'fail' ? [id] : []));
  const found = await failing();
  // The ids come in the order of the list of checks. The file in AF lacks a UF name, yet ua-files
  // isn't among them, because without an EF entry it doesn't count as an embedded file.
  expect(found).toEqual(['ua-types', 'ua-nesting', 'ua-scope', 'ua-annotations']);
  fixAccessibility(doc, found, { title: '', lang: '' });
  expect(await failing()).toEqual([]);
  // Artikel holds another tag and becomes Div, the empty Absatz becomes P. The second row had one
  // cell and gains a TD to match the header's two; the third keeps its two cells, though one had a
  // span of zero. The link gets an element of its own at the end.
  expect(
    walkStructTree(doc)
      .elems.map(({ type }) => type)
      .join(' '),
  ).toBe('Div P Table TR TH TH TR TD TD TR TD TD Link');
});

test('an element that names no type is found, and becomes what it holds', async () => {
  // Neither the outer nor the inner element has an S. What they hold decides the repair: the outer
  // one contains tags and is expected as Div, the inner one contains content 0 of the page and is
  // expected as P.
  const doc = await tagged({ K: [{ Type: 'StructElem', K: [tag('H1'), { Type: 'StructElem', K: 0 }] }] });
  const detail = async () => (await checkStructure(doc)).find(({ id }) => id === 'ua-types')?.verdict;
  expect(await detail()).toBe('fail');
  fixAccessibility(doc, ['ua-types'], { title: '', lang: '' });
  expect(await detail()).toBe('pass');
  expect(walkStructTree(doc).elems.map(({ raw }) => raw)).toEqual(['Div', 'H1', 'P']);
});

test('what a tagged page paints without a tag gets one, and lines become artifacts', async () => {
  // The first page has one tagged text, then a drawn line and two texts outside any tag. The
  // second page is fully tagged and serves to show where the new tag is placed between the
  // existing ones.
  const doc = await documentOf(
    `/P <</MCID 0>> BDC ${show('Anfang', 50, 700)} EMC 50 690 m 90 690 l S ${show('Nachtrag', 50, 600)}${show('Fuss', 50, 30)}`,
    `/P <</MCID 0>> BDC ${show('Ende', 50, 700)} EMC`,
  );
  const { context, catalog } = doc;
  // Reserved up front because the elements name it as their parent before the root itself can be
  // written, which needs the finished elements in turn.
  const root = context.nextRef();
  const tags = doc.getPages().map(({ node, ref }, page) => {
    setEntries(node, { StructParents: page });
    return context.register(literal(context, { Type: 'StructElem', S: 'P', P: root, Pg: ref, K: 0 }));
  });
  // Keys and values alternate, giving 0, [first], 1, [second]. Each key equals the StructParents
  // of its page, and the place in the inner array is the MCID, so content 0 leads to that page's
  // one element. The next free key is therefore 2.
  const ParentTree = { Nums: tags.flatMap((element, page) => [page, [element]]) };
  const document = context.register(literal(context, { Type: 'StructElem', S: 'Document', P: root, K: tags }));
  context.assign(root, literal(context, { Type: 'StructTreeRoot', K: [document], ParentTree, ParentTreeNextKey: 2 }));
  setEntries(catalog, { StructTreeRoot: root, MarkInfo: { Marked: true } });
  const verdict = async () => (await checkStructure(doc)).find(({ id }) => id === 'ua-content')?.verdict;
  expect(await verdict()).toBe('fail');
  // The text as a text reader would report it, at the same 50 30 where the page paints Fuss. The
  // place has to agree, since that is what connects the painted text with the running line.
  const footer = { str: 'Fuss', transform: [10, 0, 0, 10, 50, 30], width: 20, height: 10, fontName: 'F' };
  // The callback gives the texts of a page, and the set names the lines that repeat across pages.
  // With its key in there, Fuss becomes an artifact while Nachtrag gets a tag.
  await tagLooseContent(doc, async () => [footer], new Set([runningLineKey(groupTextLines([footer])[0])]));
  expect(await verdict()).toBe('pass');
  // Between the words the pattern allows no letters, so it proves two things: Nachtrag is read
  // before the second page's text, and Fuss isn't read anywhere in between.
  expect((await popplerStructure(await savePdf(doc))).replace(/\s+/g, ' ')).toMatch(/Anfang\W*Nachtrag\W*Ende/);
  expect(new TextDecoder().decode(readPageContent(doc, doc.getPage(0)))).toContain('/Artifact BMC 50 690 m');
});

test('a form with tags of its own stays content, its lines become artifacts, and drawn again it is one as a whole', async () => {
  const doc = await tagged({
    K: [tag('P')],
    content: '/Half Do /Half Do',
    root: { ParentTree: { Nums: [7, [{ S: 'P', P: {} }]] } },
  });
  // The form's text is tagged, and its line isn't, which is enough to make the page's content
  // check fail.
  const half = `/P <</MCID 0>> BDC ${show('Blass', 5, 50)} EMC 5 40 m 90 40 l S`;
  const resources = pageResources(doc.getPage(0))!;
  // The key 7 belongs to the form and not to the page: MCID 0 inside it is looked up in entry 7 of
  // the parent tree. Drawing the form twice shows the same id twice, though the tag can stand for
  // one of them.
  const form = { Subtype: 'Form', BBox: [0, 0, 100, 100], StructParents: 7 };
  const Half = doc.context.register(doc.context.stream(half, form));
  setEntries(resources, { XObject: { Half } });
  const verdict = async () => (await checkStructure(doc)).find(({ id }) => id === 'ua-content')?.verdict;
  expect(await verdict()).toBe('fail');
  await tagLooseContent(doc);
  await unmarkRepeatedForms(doc);
  expect(await verdict()).toBe('pass');
  // Reads the resources at the time of the call, so it sees the streams as they are after both
  // repairs, including the copy that didn't exist before.
  const contentOf = (name: string) =>
    new TextDecoder().decode(tryDecodeStream(doc, entryAt(dictAt(resources, 'XObject'), name)));
  expect(new TextDecoder().decode(readPageContent(doc, doc.getPage(0))).trim()).toBe(
    '/Half Do /Artifact BMC /Again1 Do EMC',
  );
  // Anchored at both ends, with the line wrapped and the tagged text still under its id. The s
  // flag lets the dot run across line breaks inside the stream.
  expect(contentOf('Half')).toMatch(/^\/P <<\/MCID 0>> BDC.*EMC \/Artifact BMC 5 40 m 90 40 l S EMC$/s);
  expect(contentOf('Again1')).not.toContain('MCID');
});

test('where artifacts and tagged content stand inside each other, what is read stays read', async () => {
  // Together with `inner` this puts three troubles on one page: a tag inside an artifact, an
  // artifact inside a tag, and a language written with an underscore. Drei adds a fourth with an
  // MCID that no element answers to.
  const outer = `/Artifact BMC 0 0 1 1 re f /P <</MCID 1>> BDC ${show('Zwei', 50, 700)} EMC EMC`;
  const inner = `/P <</MCID 0/Lang (de_DE)>> BDC ${show('Eins', 50, 740)}/Artifact BMC 50 738 m 90 738 l S EMC EMC`;
  const doc = await documentOf(`${inner} ${outer} /P <</MCID 9>> BDC ${show('Drei', 50, 600)} EMC`);
  const { context } = doc;
  const root = context.nextRef();
  const Pg = doc.getPage(0).ref;
  const tags = [0, 1].map((K) => context.register(literal(context, { Type: 'StructElem', S: 'P', P: root, Pg, K })));
  // Content 0 is Eins and content 1 is Zwei, by their place in this array. MCID 9 lies beyond its
  // end, so Drei counts as untagged until it gets an element.
  const ParentTree = { Nums: [0, tags] };
  context.assign(root, literal(context, { Type: 'StructTreeRoot', K: tags, ParentTree, ParentTreeNextKey: 1 }));
  setEntries(doc.getPage(0).node, { StructParents: 0 });
  setEntries(doc.catalog, { StructTreeRoot: root, MarkInfo: { Marked: true } });
  await tagLooseContent(doc);
  expect((await checkStructure(doc)).find(({ id }) => id === 'ua-content')?.verdict).toBe('pass');
  // Zwei stood inside an artifact and could have been dropped with it. All three texts have to be
  // read, and in the order in which the page paints them.
  expect((await popplerStructure(await savePdf(doc))).replace(/\s+/g, ' ')).toMatch(/Eins\W*Zwei\W*Drei/);
});

test('a picture without a tag in a half transparent part of a page gets one, and can be described', async () => {
  const doc = await tagged({ content: '/Half Do' });
  const { context, catalog } = doc;
  const page = doc.getPage(0);
  // The XObjects are cloned before Half is added to the page's own dictionary. Sharing that
  // dictionary would make the form list itself among its resources. Fonts can be shared, as
  // nothing is added to them.
  const Resources = {
    XObject: dictAt(pageResources(page), 'XObject')!.clone(),
    Font: dictAt(pageResources(page), 'Font'),
  };
  const entries = { Subtype: 'Form', BBox: [0, 0, 100, 100], StructParents: 0, Resources };
  // The text is tagged and the picture after it isn't, and both are painted inside the form, so
  // the page's own content has nothing but the call of Half.
  const content = `/P <</MCID 0>> BDC ${show('Blass', 5, 50)} EMC /Im Do`;
  const Half = context.register(context.stream(content, entries as never));
  dictAt(pageResources(page), 'XObject')!.set(PDFName.of('Half'), Half);
  const [root, document] = [context.nextRef(), context.nextRef()];
  // An MCID counts within one stream. Stm says that this 0 is meant in the form, since a bare
  // number would point into the content of the page.
  const K = { Type: 'MCR', Stm: Half, MCID: 0 };
  const element = context.register(literal(context, { S: 'P', P: document, Pg: page.ref, K }));
  context.assign(document, literal(context, { S: 'Document', P: root, K: [element] }));
  const ParentTree = { Nums: [0, [element]] };
  context.assign(root, literal(context, { K: [document], ParentTree, ParentTreeNextKey: 1 }));
  setEntries(catalog, { StructTreeRoot: root, MarkInfo: { Marked: true } });
  const verdict = async () => (await checkStructure(doc)).find(({ id }) => id === 'ua-content')?.verdict;
  expect(await verdict()).toBe('fail');
  await tagLooseContent(doc);
  expect(await verdict()).toBe('pass');
  // The new element has to be found as a figure on the page that draws the form, with an empty
  // description that can then be filled in.
  expect(listFigures(doc)).toMatchObject([{ pageIndex: 0, alt: '' }]);
});

test('a page that was placed on another as a picture of itself becomes content as a whole', async () => {
  const doc = await tagged({ K: [tag('P')], content: '/Placed Do' });
  const resources = pageResources(doc.getPage(0))!;
  // Its ids lead nowhere, since the page's number didn't come along.
  const placed = `/Artifact BMC ${show('Kopf', 5, 90)} EMC /P <</MCID 0>> BDC ${show('Text', 5, 50)} EMC`;
  // Unlike the form in the test above, this one has no StructParents, so MCID 0 inside it can't be
  // looked up in the parent tree.
  const form = doc.context.stream(placed, { Subtype: 'Form', BBox: [0, 0, 100, 100] });
  setEntries(resources, { XObject: { Placed: doc.context.register(form) } });
  await tagLooseContent(doc);
  // The tag goes around the call on the page, which makes everything the form paints one piece of
  // content under a new id.
  expect(new TextDecoder().decode(readPageContent(doc, doc.getPage(0)))).toMatch(
    /\/P <<\/MCID 0>> BDC \/Placed Do EMC/,
  );
  const content = tryDecodeStream(doc, entryAt(dictAt(resources, 'XObject'), 'Placed'));
  // An artifact inside tagged content would count as crossed, so the artifact the form began with
  // has to turn into a neutral Span, which carries no id.
  expect(new TextDecoder().decode(content)).toMatch(/^\/Span BMC/);
});
