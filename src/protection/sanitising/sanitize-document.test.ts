/*
 * Builds small documents with telling words planted in them, removes chosen kinds of content and
 * looks for the words in the saved bytes. Most cases pass through `sanitise`, which first makes
 * sure that the words to be lost can be found at all, then applies the change and compares what
 * survives. The counts and the German report are checked beside the bytes, since a word may be
 * gone and still be counted wrongly. For layers the first page is also rendered before and after,
 * because cutting content must not move or recolour what remains.
 */
import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { encodeLatin1, toHex } from '../../formats/bytes.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { attachFile } from '../../pdf/attachments/embedded-files.ts';
import { replaceXmp } from '../../pdf/catalog-metadata.ts';
import { savePdf } from '../../pdf/document.ts';
import { rawDocument, survivors } from '../secrets-fixture.ts';
import { writeProtectionLevel } from '../sharing/protection-level.ts';
import {
  DEFAULT_SANITIZE_OPTIONS,
  describeSanitized,
  type SanitizeOptions,
  type SanitizeResult,
  sanitizeDocument,
} from './sanitize-document.ts';

/** Checks that the words in `gone` were in the file and no longer are, and that those in `kept` still are. */
async function sanitise(source: PDFDocument, options: Partial<SanitizeOptions>, gone: string[], kept: string[] = []) {
  // Without this check a misspelt word, or one that never reached the file, would pass as removed.
  const before = await savePdf(source);
  expect(await survivors(before, gone)).toEqual(gone);
  // Assigned inside the callback, which the compiler cannot follow, hence the `!`.
  let result!: SanitizeResult;
  const change = (doc: PDFDocument) => {
    result = sanitizeDocument(doc, options);
  };
  const { bytes, doc } = await changeSoundly(before, change, { pages: 'all' });
  // One comparison covers both lists: a surviving word from `gone` makes the result too long, a
  // lost one from `kept` too short.
  expect(await survivors(bytes, [...gone, ...kept])).toEqual(kept);
  return { before, bytes, doc, result };
}

/**
 * Renders only the first page, at 50 dpi, and joins the bytes into a string, so that two pictures
 * can be compared with `===`.
 */
async function picture(bytes: Uint8Array) {
  const { files } = await runJudge('pdftoppm', ['-r', '50', '-singlefile', 'a.pdf', 'a'], { 'a.pdf': bytes });
  return files['a.ppm'].join();
}

/**
 * One line of text, 20 units high and 20 from the left edge. Callers choose different heights so
 * that the words do not overlap.
 */
const show = (word: string, y: number) => `BT /Helv 20 Tf 20 ${y} Td (${word}) Tj ET`;
const RECT = { Rect: [0, 0, 20, 20] };

// Calls `sanitizeDocument` directly on the built document, with the default options, and plants a
// word in each place that metadata can hide in.
test('metadata goes from the document, its pages, forms, photos and its XFA form', async () => {
  const { doc, page, stream, form, set, text } = await rawDocument();
  doc.setAuthor('Autorin');
  const packet = (word: string) => stream(word, { Type: 'Metadata', Subtype: 'XML' });
  // Each segment's length counts its own two bytes: 8 is 2 plus the six letters of `Kamera`, and
  // likewise for `Profil`. The first segment must go, while the second and the image data stay.
  const jpeg = '\xff\xd8\xff\xe1\x00\x08Kamera\xff\xe2\x00\x08Profil\xff\xdaBildpunkte';
  const photo = stream(encodeLatin1(jpeg), {
    Subtype: 'Image',
    Width: 1,
    Filter: ['DCTDecode', 'Crypt'],
    Metadata: packet('Fotograf'),
  });
  // The same photo wrapped in hexadecimal, so the outer filter has to be undone to find the
  // segment. `Studio` has six letters as well, which keeps the length of 8 right.
  const packed = stream(`${toHex(encodeLatin1(jpeg.replace('Kamera', 'Studio')))}>`, {
    Subtype: 'Image',
    Width: 1,
    Filter: ['ASCIIHexDecode', 'DCTDecode'],
  });
  // Boxes start with their length: 0x0f is 15, made of four bytes for the length, four for the
  // type and the seven characters of `Urlaub!`. The last box has length 0, which means that it
  // runs to the end.
  const boxes = '\0\0\0\x0cjP  \r\n\x87\n\0\0\0\x0fxml Urlaub!\0\0\0\0jp2cWellen';
  const scan = stream(encodeLatin1(boxes), { Subtype: 'Image', Width: 1, Filter: 'JPXDecode' });
  const drawing = form('%Zeichnung', { PieceInfo: { App: { Private: text('Entwurf') } } });
  // `drawing` is listed under the resource name `Metadata`. It must survive as a picture, though
  // the same key on the page holds a packet that must go.
  page('', {
    Metadata: packet('Seitenautor'),
    Thumb: stream('Miniatur'),
    LastModified: text('Mittwoch'),
    Resources: {
      XObject: { photo, packed, scan, Metadata: drawing },
      Properties: { L: { Type: 'OCG', Usage: { CreatorInfo: { Creator: text('Zeichenprogramm') } } } },
    },
  });
  // The line breaks before `>` are valid XML, so the search for the packet has to allow for them.
  const XFA = stream('<xdp><x:xmpmeta xmlns:x="a"\n>Formularautor</x:xmpmeta\n>Vorlage</xdp>');
  const round = { Von: text('Initiatorin') };
  set(doc.catalog, {
    SpiderInfo: { C: [{ URL: text('Fundort') }] },
    Threads: [{ I: { Author: text('Artikelautor') } }],
    DPartRoot: { DPartRootNode: { DPM: { Name: text('Empfaengerin') } } },
    OCProperties: { OCGs: [], D: { Creator: text('Ebenenautor') } },
  });
  set(doc.catalog, { Metadata: packet('Katalogautor'), AcroForm: { Fields: [], XFA }, PARVELA_Pruefung: round });
  const before = await savePdf(doc);
  const gone = [
    ...[
      'Autorin',
      'Kamera',
      'Studio',
      'Urlaub',
      'Fotograf',
      'Entwurf',
      'Seitenautor',
      'Miniatur',
      'Mittwoch',
      'Zeichenprogramm',
    ],
    ...['Formularautor', 'Katalogautor', 'Initiatorin', 'Fundort', 'Artikelautor', 'Empfaengerin', 'Ebenenautor'],
  ];
  const kept = ['Profil', 'Bildpunkte', 'Wellen', 'Zeichnung', 'Vorlage'];
  expect(await survivors(before, gone)).toEqual(gone);
  // The page's thumbnail is gone too, yet the report speaks of metadata alone.
  expect(describeSanitized(sanitizeDocument(doc, DEFAULT_SANITIZE_OPTIONS))).toBe('Entfernt: Metadaten.');
  expect(await survivors(await savePdf(doc), [...gone, ...kept])).toEqual(kept);
});

/**
 * Holds a person's name next to two marks of the file's kind: the PDF/A part and the name of the
 * invoice file. Only the name counts as metadata to be removed.
 */
const PACKET = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
  <rdf:Description xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/"
    xmlns:fx="urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#">
    <dc:creator><rdf:Seq><rdf:li>Buchhalterin</rdf:li></rdf:Seq></dc:creator>
    <pdfaid:part>3</pdfaid:part><fx:DocumentFileName>factur-x.xml</fx:DocumentFileName>
  </rdf:Description></rdf:RDF></x:xmpmeta>`;

// The two rows mirror each other. Without metadata the author goes and the invoice keeps its mark;
// without attachments the invoice data and its mark go together, while the author stays. The
// protection level outlives both.
test.each([
  [{ metadata: true }, ['Buchhalterin'], ['Rechnungsdaten', 'fx:DocumentFileName', 'pdfaid:part', 'Vertraulich']],
  [{ attachments: true }, ['Rechnungsdaten', 'DocumentFileName'], ['Buchhalterin', 'pdfaid:part', 'Vertraulich']],
])(
  'with %j an e-invoice stays one as long as it has its data, and a document its level',
  async (options, gone, kept) => {
    const { doc } = await rawDocument();
    doc.addPage();
    attachFile(doc, 'factur-x.xml', encodeLatin1('Rechnungsdaten'));
    replaceXmp(doc, PACKET);
    writeProtectionLevel(doc, 'vertraulich');
    await sanitise(doc, options, gone, kept);
  },
);

test('a signature that no page shows goes with the metadata; one in sight stays', async () => {
  const { doc, page, add, set, text } = await rawDocument();
  // The rectangle decides whether the signature is in sight: four zeros enclose no area, while 20,
  // 20, 90, 40 is 70 wide and 20 high.
  const field = (Name: string, Rect: number[]) =>
    add({ Subtype: 'Widget', FT: 'Sig', T: text('Feld'), Rect, V: { ByteRange: [0, 0, 0, 0], Name: text(Name) } });
  const fields = [field('Quelle', [0, 0, 0, 0]), field('Notarin', [20, 20, 90, 40])];
  page('', { Annots: fields });
  set(doc.catalog, { AcroForm: { Fields: fields } });
  // Removing scripts alone leaves both signatures, so the loss in the next run is due to the
  // metadata option. Both runs can share `doc`, because `sanitise` works on its saved bytes.
  await sanitise(doc, { javascript: true }, [], ['Quelle', 'Notarin']);
  const { result } = await sanitise(doc, { metadata: true }, ['Quelle'], ['Notarin']);
  expect(describeSanitized(result)).toBe('Entfernt: Metadaten, 1 unsichtbare Signaturen.');
});

// Entries count, not scripts: one for the name list with its two scripts, one for `OpenAction`,
// one for the catalog's `AA` and one for the `AA` of each of the fields a and c, which makes 5.
// The scripts inside deleted entries are not counted again.
test('scripts are counted by the entries that held them', async () => {
  const { doc, page, add, set, text } = await rawDocument();
  const script = () => add({ S: 'JavaScript', JS: text('alert') });
  const field = (name: string) => add({ T: text(name), FT: 'Tx', AA: { K: script() } });
  page('');
  set(doc.catalog, {
    Names: { JavaScript: { Names: [text('a'), script(), text('b'), script()] } },
    OpenAction: script(),
    AA: { WC: { S: 'Named', N: 'Print' } },
    AcroForm: { Fields: [field('a'), add({ T: text('b'), Kids: [field('c')] })] },
  });
  const { result } = await sanitise(doc, { javascript: true }, ['alert', 'Print']);
  expect(describeSanitized(result)).toBe('Entfernt: 5 Skripte.');
});

test('scripts are cut out of chains, bookmarks, links and XFA; the other actions stay', async () => {
  const { doc, page, add, set, stream, text } = await rawDocument();
  const script = (word: string, more = {}) => add({ S: 'JavaScript', JS: text(word), ...more });
  const uri = (word: string) => add({ S: 'URI', URI: text(word) });
  const link = (A: unknown) => add({ Subtype: 'Link', ...RECT, A });
  const circle = script('Kreis');
  // Set afterwards, because the script has to exist before it can name itself as its successor.
  // Cutting the chain must end despite the circle and still reach `Danach`.
  set(circle, { Next: [circle, uri('Danach')] });
  const first = page('', { Annots: [link(script('Klick')), link(uri('Adresse')), link(uri('javascript:Trick'))] });
  // Root and bookmark point to each other, so the root is created empty and filled once the
  // bookmark exists.
  const root = add({});
  const bookmark = add({ Title: text('Kapitel'), Parent: root, A: script('Lesezeichen') });
  set(root, { First: bookmark, Last: bookmark, Count: 1 });
  // `Feld` stands between an empty script element and a full one. A match running from the first
  // to the closing tag of the second would swallow it.
  const template = '<template xmlns="x/xfa-template/3/"><script/>Feld<script a="b"\n>Rechne</script\n></template>';
  // The jump leads to `Kette`, that to `Kreis`, and that to itself and `Danach`. After the cut
  // `Danach` follows the jump directly. The script element in `config` lies outside the template
  // and stays.
  set(doc.catalog, {
    Outlines: root,
    OpenAction: { S: 'GoTo', D: [first.ref, 'Fit'], Next: script('Kette', { Next: circle }) },
    AcroForm: { Fields: [], XFA: stream(`<xdp><config><script>Einstellung</script></config>${template}</xdp>`) },
  });
  const gone = ['Kreis', 'Klick', 'Trick', 'Lesezeichen', 'Kette', 'Rechne'];
  const done = await sanitise(doc, { javascript: true }, gone, ['Danach', 'Adresse', 'Kapitel', 'Feld', 'Einstellung']);
  // Links whose action was a script lose the action, not the annotation, so all three are still
  // there.
  expect(pageAnnots(done.doc.getPage(0))).toHaveLength(3);
});

/** A note and an attached file, each with popup and reply, known to the structure tree; beside them a link. */
async function commented() {
  const { doc, page, add, set, stream, text } = await rawDocument();
  const file = (word: string) => add({ Type: 'Filespec', F: text('a'), EF: { F: stream(word) } });
  const tags: unknown[] = [];
  // Gives the annotation, its popup and a reply. The annotation comes first since the other two
  // refer to it, and its own `Popup` entry is added once the popup exists.
  const comment = (word: string, entries: object) => {
    const annot = add({ ...RECT, Contents: text(word), ...entries });
    const popup = add({ Subtype: 'Popup', ...RECT, Parent: annot });
    set(annot, { Popup: popup });
    tags.push(add({ S: 'Annot', Alt: text(`Tag${word}`), K: { Type: 'OBJR', Obj: annot } }));
    return [annot, popup, add({ Subtype: 'Text', ...RECT, IRT: annot, Contents: text(`Antwort${word}`) })];
  };
  const listed = attachFile(doc, 'a.txt', encodeLatin1('Gelistet'));
  attachFile(doc, 'b.txt', encodeLatin1('Zweite'));
  const Annots = [
    ...comment('Notiz', { Subtype: 'Text' }),
    ...comment('Klammer', { Subtype: 'FileAttachment', FS: file('Angeheftet') }),
    add({ Subtype: 'Link', ...RECT, Contents: text('Verweis'), A: { S: 'Launch', F: listed } }),
  ];
  page('', { Annots, AF: [file('Zugeordnet')] });
  // The parent tree lists keys and values in turn: 0, first tag, 1, second tag.
  set(doc.catalog, { StructTreeRoot: add({ K: tags, ParentTree: { Nums: tags.flatMap((tag, key) => [key, tag]) } }) });
  return doc;
}

test('attached files go with everything that points to them', async () => {
  const gone = ['Gelistet', 'Zweite', 'Zugeordnet', 'Angeheftet', 'Klammer'];
  const { result } = await sanitise(await commented(), DEFAULT_SANITIZE_OPTIONS, gone, ['AntwortNotiz', 'TagNotiz']);
  // The document's list counts once for its two files, and the pinned file once: 2. The file
  // associated with the page goes along uncounted, and the launch link's file is already in the
  // list.
  expect(result).toMatchObject({ attachments: 2, comments: 0 });
});

test('files embedded in what links, buttons and media hold go, but not the video that a page plays', async () => {
  const { doc, page, add, stream, text } = await rawDocument();
  const file = (word: string, name = 'a.pdf') => ({ Type: 'Filespec', F: text(name), EF: { F: stream(word) } });
  const annot = (Subtype: string, more: object) => add({ Subtype, ...RECT, ...more });
  // Among the assets the file name decides: `a.u3d` is a model that the page shows, whereas
  // `a.pdf` is merely carried along.
  const assets = { Names: [text('a'), add(file('Modell', 'a.u3d')), text('b'), add(file('Beilage'))] };
  page('', {
    Annots: [
      annot('Widget', { A: { S: 'Launch', F: file('Knopf') } }),
      annot('Link', { A: { S: 'URI', URI: text('Adresse'), Next: { S: 'GoToE', F: add(file('Sprung')) } } }),
      annot('Link', { A: { S: 'GoToE', T: { R: 'C', N: text('Aktenname') } } }),
      annot('Screen', { A: { S: 'Rendition', R: { S: 'MR', C: { S: 'MCD', D: file('Film', 'a.mp4') } } } }),
      annot('RichMedia', { RichMediaContent: { Assets: assets } }),
    ],
  });
  const gone = ['Knopf', 'Sprung', 'Aktenname', 'Beilage'];
  const { result } = await sanitise(doc, { attachments: true }, gone, ['Adresse', 'Film', 'Modell']);
  // `Knopf`, `Sprung` and `Beilage` are the 3. The jump to `Aktenname` goes as well but holds no
  // file of its own, so it adds nothing.
  expect(result.attachments).toBe(3);
});

test('comments go with their popups, replies and tags; links stay', async () => {
  const { result } = await sanitise(
    await commented(),
    { comments: true },
    ['Notiz', 'Klammer'],
    ['Verweis', 'Gelistet'],
  );
  // Two comments with a popup and a reply each make 6. The pinned file counts as a comment here,
  // and the listed files stay because attachments were not asked for.
  expect(result).toMatchObject({ comments: 6, attachments: 0, metadata: false });
});

/**
 * Builds two pages that share their resources, with one layer on and one off. `config` gets both
 * groups and returns the layer settings; by default the second group is listed as off.
 */
async function layered(content: string, config: (on: unknown, off: unknown) => object = (_, off) => ({ OFF: [off] })) {
  const { doc, page, add, set, form, picture, fonts, text } = await rawDocument();
  const [On, Off] = ['Sichtbar', 'Ebenenname'].map((name) => add({ Type: 'OCG', Name: text(name) }));
  // `Both` needs both groups on and is therefore hidden, while `Unless` shows precisely because
  // `Off` is off.
  const Properties = {
    On,
    Off,
    Both: add({ Type: 'OCMD', OCGs: [On, Off], P: 'AllOn' }),
    Unless: add({ Type: 'OCMD', VE: ['Not', Off] }),
  };
  // Three ways to be hidden: `Scan` has no layer but may be drawn inside a hidden section,
  // `Solution` is hidden as a whole, and `Mixed` hides only a part, through resources of its own.
  const XObject = {
    Scan: picture('Pixelreihe'),
    Solution: form(show('Loesung', 100), { OC: Off }),
    Mixed: form(`${show('Aufgabe', 60)} /OC /Off BDC ${show('Hinweis', 30)} EMC`, {
      Resources: { Font: fonts, Properties },
    }),
  };
  const Resources = add({ Font: fonts, Properties, XObject });
  const stamp = add({ Subtype: 'Stamp', Rect: [0, 0, 400, 400], OC: Off, AP: { N: form(show('Stempel', 200)) } });
  const first = page(content, { Resources, Annots: [stamp], StructParents: 0 });
  // Draws nothing but lists the same resources, which alone must not keep the hidden picture or
  // form in the file.
  page('', { Resources });
  // `K: 0` matches the mark with id 0 in the page content, and the page's `StructParents: 0` leads
  // to this tag. The figure next to it points to the picture directly, so the structure tree could
  // keep the picture alive.
  const tag = add({ S: 'P', Pg: first.ref, K: 0, ActualText: text('Ersatztext') });
  const figure = add({ S: 'Figure', Alt: text('Beschreibung'), K: { Type: 'OBJR', Obj: XObject.Scan } });
  set(doc.catalog, {
    OCProperties: { OCGs: [On, Off], D: config(On, Off) },
    StructTreeRoot: add({ K: [tag, figure], ParentTree: { Nums: [0, [tag]] } }),
  });
  return doc;
}

/**
 * The hidden section sets a red fill and a clipping path, and neither ends with `EMC`; they still
 * apply to the text after it. The hidden `(Mitglied)` also moves the text position, so the words
 * after it would slip to the left if it were cut without a replacement.
 */
const HIDDEN_PAGE = `/OC /On BDC ${show('Offen', 350)} EMC
/OC /Off BDC 1 0 0 rg 0 0 300 400 re W f /P <</MCID 0>> BDC ${show('Versteckt', 320)} EMC
  /OC /Off BDC q 50 0 0 50 0 0 cm /Scan Do Q EMC EMC
BT /Helv 20 Tf 20 290 Td /OC /Both BDC (Mitglied) Tj EMC (Dahinter und noch viel weiter) Tj ET /Solution Do /Mixed Do`;

// The second row never names the hidden group: it is off because the base state is off and only
// the other group is listed as on.
test.each([
  ['listed as off', undefined],
  ['off by the base state', (on: unknown) => ({ BaseState: 'OFF', ON: [on] })],
])('layers %s leave the file, and the page looks as before', async (_, config) => {
  const gone = 'Versteckt Pixelreihe Mitglied Loesung Hinweis Stempel Ersatztext Beschreibung Ebenenname'.split(' ');
  const source = await layered(HIDDEN_PAGE, config);
  const { before, bytes, doc, result } = await sanitise(source, { hiddenLayers: true }, gone, ['Offen', 'Aufgabe']);
  // The stamp, the outer section on the page, `Mitglied`, `Solution` and the hint inside `Mixed`
  // make 5. The section nested in the outer one goes with it and is not counted by itself.
  expect(result.hiddenSections).toBe(5);
  expect(doc.catalog.has(PDFName.of('OCProperties'))).toBe(false);
  // Compared outside `expect`, so a failure reports a plain false and not two very long strings.
  expect((await picture(bytes)) === (await picture(before))).toBe(true);
});

test('the layers stay while something shows because one of them is off', async () => {
  // The second section has no `EMC` and so runs to the end of the content.
  const source = await layered(`/OC /Unless BDC ${show('Ersatz', 350)} EMC /OC /Off BDC ${show('Ohne Ende', 300)}`);
  // The brackets tie the match to the drawn string, as `Ersatz` alone would also be found in the
  // tag's `Ersatztext`.
  const { doc } = await sanitise(source, { hiddenLayers: true }, ['Ohne Ende'], ['(Ersatz)']);
  // The visible `Unless` still refers to the hidden group, so the settings must stay for it to
  // keep showing.
  expect(doc.catalog.has(PDFName.of('OCProperties'))).toBe(true);
});

test('malformed entries are passed over', async () => {
  const { doc, page, set } = await rawDocument();
  page('', { Annots: 5 });
  // Numbers and a string stand where dictionaries, arrays or streams belong. Each has to be read
  // as absent: nothing may throw, and nothing may be counted.
  set(doc.catalog, { Names: 1, OpenAction: 'x', AcroForm: { Fields: 2, XFA: 3 }, OCProperties: { D: 4 } });
  const result = sanitizeDocument(doc, { ...DEFAULT_SANITIZE_OPTIONS, metadata: false, comments: true });
  expect(describeSanitized(result)).toBe('Nichts gefunden, das zu entfernen war.');
});
