/*
 * Builds small PDF documents in memory, gives them a metadata packet that claims a part and level
 * of PDF/A, and compares the findings of the pre-check with the expected German details. Two large
 * tables cover the rules on objects, content and metadata; documents pass through replaceXmp
 * before precheckObjects reads the claim. Tests on the file itself save a document, change its
 * bytes as text and hand them to precheckPdfABytes or fileFaults. The rest check single helpers,
 * such as the reading of claims and the soundness of a packet.
 */
import { readFileSync } from 'node:fs';
import { PDFHexString, PDFInvalidObject, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1, toHex } from '../../../formats/bytes.ts';
import { decodeXmp, replaceXmp } from '../../../pdf/catalog-metadata.ts';
import { loadPdf } from '../../../pdf/document.ts';
import { XMP_NAMESPACES } from '../../../pdf/metadata/xmp-tree.ts';
import { readConformanceClaims } from '../../conformance-claims.ts';
import { type Builders, documentWith, drawnFont, helvetica, type Parts, spotSpace } from '../../print/print-fixture.ts';
import { fileFaults } from './file-rules.ts';
import { parsePdfaClaim, precheckObjects, precheckPdfA, precheckPdfABytes } from './precheck.ts';
import { isSoundPacket } from './xmp-form.ts';

/**
 * The rectangle has an area, since annotations without one are exempt from the rules on printing
 * and looks. Entries given later replace it, as the flat Ink does with a height of 0.
 */
const annot = (Subtype: string, entries = {}) => ({ Subtype, Rect: [0, 0, 9, 9], ...entries });
/**
 * A pair as name trees hold it, the key followed by the file's description. It is spread into
 * Names, where keys and values alternate.
 */
const file = (name: string) => [PDFString.of(name), { F: PDFString.of(name) }];
/**
 * Both files lie one level down, under Kids, so the count of 2 is reached only by going into the
 * children.
 */
const files = { EmbeddedFiles: { Kids: [{ Names: [...file('a'), ...file('b')] }] } };

/** The rule, the part claimed, what the document holds, and the detail: true where it is met, undefined where left out. */
const CASES: [string, number, (build: Builders) => Parts, string | true | undefined][] = [
  ['javascript', 2, () => ({ catalog: { OpenAction: { S: 'JavaScript' } } }), '1 Skript im Dokument.'],
  [
    'javascript',
    2,
    () => ({ catalog: { Names: { JavaScript: {} }, AA: { WC: { S: 'JavaScript' } } } }),
    '2 Skripte im Dokument.',
  ],
  [
    'actions',
    2,
    () => ({ page: { AA: { O: { S: 'Launch', Next: [{ S: 'Hide' }, { S: 'Launch' }] } } } }),
    'Launch, Hide',
  ],
  ['actions', 2, () => ({ catalog: { StructTreeRoot: { K: { Type: 'StructElem', S: 'Sound' } } } }), true],
  [
    'annotations',
    2,
    () => ({ page: { Annots: [annot('Link'), annot('Popup'), annot('Ink', { Rect: [0, 0, 9, 0] })] } }),
    true,
  ],
  [
    'annotations',
    2,
    ({ form }) => ({
      page: {
        Annots: [
          annot('Text', { AP: { N: form('') } }),
          annot('Ink', { F: 4 }),
          annot('Ink', { F: 4, AP: { N: form('') } }),
        ],
      },
    }),
    '2 Anmerkungen ohne Druck-Kennzeichen oder Erscheinungsbild (Text, Ink).',
  ],
  ['annotation-types', 2, () => ({ page: { Annots: [annot('Screen'), annot('FileAttachment')] } }), 'Screen'],
  ['annotation-types', 1, () => ({ page: { Annots: [annot('FileAttachment')] } }), 'FileAttachment'],
  // What a comment draws counts as what a page does.
  [
    'device-colours',
    2,
    ({ form, stream }) => {
      // The shading is in the form's own resources and not in the page's. The rule has to follow
      // the annotation to its look and from there to the colours, or it would miss the CMYK.
      const look = form('/S sh', { Resources: { Shading: { S: { ColorSpace: 'DeviceCMYK' } } } });
      return {
        catalog: { OutputIntents: [{ S: 'GTS_PDFA1', DestOutputProfile: stream('', { N: 3 }) }] },
        page: { Annots: [annot('Stamp', { F: 4, AP: { N: look } })] },
      };
    },
    'CMYK ohne Profil.',
  ],
  // The profile that a page has for its device colours isn't that of the forms on it.
  [
    'device-colours',
    2,
    ({ form, stream }) => ({
      catalog: { OutputIntents: [{ S: 'GTS_PDFA1', DestOutputProfile: stream('', { N: 3 }) }] },
      resources: { ColorSpace: { DefaultCMYK: ['ICCBased', stream('', { N: 4 })] }, XObject: { X: form('0 0 0 1 k') } },
    }),
    'CMYK ohne Profil.',
  ],
  // A picture in JPEG 2000 names its colours itself.
  [
    'device-colours',
    2,
    ({ image, stream }) => ({
      catalog: { OutputIntents: [{ S: 'GTS_PDFA1', DestOutputProfile: stream('', { N: 3 }) }] },
      resources: { XObject: { X: image('\0\0\0\x0fcolr\x01\0\0\0\0\0\x0c', { Filter: 'JPXDecode' }) } },
    }),
    'CMYK ohne Profil.',
  ],
  // Programs leave old pictures in their lists.
  ['interpolate', 2, ({ image }) => ({ resources: { XObject: { I: image('', { Interpolate: true }) } } }), true],
  [
    'fonts',
    2,
    ({ form }) => ({
      page: {
        Annots: [
          annot('FreeText', {
            AP: { N: form('BT /F 9 Tf (a) Tj ET', { Resources: { Font: { F: helvetica('Verdana') } } }) },
          }),
        ],
      },
    }),
    'Verdana',
  ],
  // The text over a scan, and a font that is only listed.
  [
    'fonts',
    2,
    ({ form }) => ({
      resources: {
        Font: { G: helvetica('Arial') },
        XObject: { X: form('BT 3 Tr /F 9 Tf (a) Tj ET', { Resources: { Font: { F: helvetica('Verdana') } } }) },
      },
    }),
    true,
  ],
  [
    'lzw',
    2,
    ({ image }) => ({ page: { Thumb: image('', { Filter: ['ASCII85Decode', 'LZWDecode'] }) } }),
    '1 Ströme mit LZW.',
  ],
  [
    'external',
    2,
    ({ image }) => ({ page: { Thumb: image('', { F: PDFString.of('a') }) } }),
    '1 Ströme verweisen auf externe Dateien.',
  ],
  [
    'interpolate',
    2,
    ({ image }) => ({ page: { Thumb: image('', { Interpolate: true }) } }),
    '1 Bilder mit Interpolate.',
  ],
  [
    'transparency',
    1,
    () => ({ resources: { ExtGState: { A: { ca: 0.5 }, B: { BM: 'Normal', SMask: 'None', CA: 0.9999999 } } } }),
    '1 Stellen mit Transparenz.',
  ],
  ['transparency', 2, () => ({ resources: { ExtGState: { A: { ca: 0.5 } } } }), undefined],
  ['attachments', 1, () => ({ catalog: { Names: files } }), '2 eingebettete Dateien.'],
  [
    'attachments',
    3,
    () => ({ catalog: { Names: files } }),
    'Eingebettete Dateien brauchen in PDF/A-3 einen Eintrag in /AF.',
  ],
  ['attachments', 3, () => ({ catalog: { Names: files }, page: { AF: [{}] } }), true],
  ['need-appearances', 2, () => ({ catalog: { AcroForm: { NeedAppearances: true } } }), 'NeedAppearances ist gesetzt.'],
  ['xfa', 2, () => ({}), undefined],
  ['layers', 1, () => ({ catalog: { OCProperties: {} } }), 'Das Dokument hat Ebenen (optionale Inhalte).'],
  ['limits', 2, () => ({ page: { MediaBox: [0, 0, 2, 99] } }), 'Seitengröße.'],
  ['limits', 2, () => ({ catalog: { X: [2147483648] } }), 'Zahl 2147483648.'],
  ['drawing', 2, () => ({ resources: { ExtGState: { A: { BM: 'Glow' } } } }), 'Mischmodus Glow.'],
  ['drawing', 2, () => ({ resources: { ExtGState: { A: { HT: 'Grob' } } } }), 'Rasterart.'],
  ['drawing', 2, ({ form }) => ({ resources: { XObject: { X: form('1 0 malen') } } }), 'Befehl „malen“.'],
  [
    'drawing',
    2,
    ({ form }) => ({ resources: { XObject: { X: form('q Q', { Filter: 'Unbekannt' }) } } }),
    'Inhalt, der sich nicht lesen lässt.',
  ],
  // A step of decoding that changes nothing.
  ['drawing', 2, ({ form }) => ({ resources: { XObject: { X: form('q Q', { Filter: ['Crypt'] }) } } }), undefined],
  [
    'pictures',
    1,
    ({ image }) => ({ page: { Thumb: image('', { BitsPerComponent: 16 }) } }),
    'Bild mit 16 Bit je Farbe.',
  ],
  [
    'annotation-looks',
    2,
    () => ({ page: { Annots: [annot('Widget', { FT: 'Btn', F: 4, AP: { N: 7 } })] } }),
    'Widget mit falschem Erscheinungsbild.',
  ],
  ['known-actions', 2, () => ({ page: { AA: { O: { S: 'URI' } } } }), 'selbsttätige Aktion.'],
  [
    'known-actions',
    2,
    () => ({ catalog: { Outlines: { First: { Title: PDFString.of('A'), Next: { Title: PDFString.of('B') } } } } }),
    undefined,
  ],
  ['known-actions', 2, () => ({ catalog: { Outlines: { First: { Title: PDFString.of('A'), A: {} } } } }), 'ohne Art.'],
  [
    'colours',
    2,
    () => ({ resources: { ColorSpace: { A: spotSpace('Gold'), B: ['Separation', 'Gold', 'DeviceGray', {}] } } }),
    'Gold.',
  ],
  ['colours', 2, () => ({ resources: { ColorSpace: { A: ['DeviceN', [7], 'DeviceGray', {}] } } }), 'Farbe ohne Namen.'],
  [
    'layer-lists',
    2,
    ({ object }) => ({
      catalog: {
        OCProperties: { OCGs: [object({ Name: PDFString.of('E') })], D: { Name: PDFString.of('A'), Order: [] } },
      },
    }),
    'Ebene fehlt in der Liste.',
  ],
  ['output-intent', 2, () => ({}), 'Es fehlt eine OutputIntent GTS_PDFA1 mit ICC-Profil.'],
  ['output-intent', 2, () => ({ resources: { ColorSpace: { DefaultRGB: ['CalRGB', {}] } } }), undefined],
];

// A row passes if the check gives the stated detail, is met, or is absent from the result, which
// are three different outcomes here.
test.each(CASES)('%s in part %i (%#)', async (id, part, make, expected) => {
  // The content draws in RGB and then uses the names A, X and B. A row thus brings its state,
  // form, picture or colour space into use just by listing it under one of them.
  const doc = await documentWith('1 0 0 rg 0 0 9 9 re f /A gs /X Do /A cs /B cs', make);
  // States a part but no level, which is read as level B. The rules for levels A and U therefore
  // need the second table.
  replaceXmp(doc, `<a pdfaid:part='${part}'/>`);
  const found = (await precheckObjects(doc)).checks.find((check) => check.id === id);
  // True stands for a check that is met, a text for the detail of one that fails, undefined for a
  // check left out, as with transparency from the second part on.
  expect(found && (found.ok || found.detail)).toBe(expected);
});

/** A font whose "a" only its own program understands. */
const bullets = ({ stream }: Builders) => ({
  resources: { Font: { F: { ...helvetica(), ToUnicode: stream('1 beginbfchar <61> <E001> endbfchar', {}) } } },
});

/** Overprinting that keeps what lies below inks of 0, with a profile for device inks. */
const skippingInks = ({ stream }: Builders) => ({
  resources: {
    ExtGState: { G: { op: true, OPM: 1 } },
    ColorSpace: { DefaultCMYK: ['ICCBased', stream('', { N: 4 })] },
  },
});

/**
 * Ends inside the opening tag, so that a test can add its attributes. Whoever uses it has to close
 * the tag and the RDF element, or the packet isn't sound.
 */
const CLAIMS = `<rdf:RDF xmlns:rdf="${XMP_NAMESPACES.rdf}"><rdf:Description xmlns:pdfaid="${XMP_NAMESPACES.pdfaid}"`;

// Here a row states the level and the content as well. Without an expected text the rule must not
// fail, be it met or left out.
test.each<[level: string, make: Parameters<typeof documentWith>[1], content: string, id: string, expected?: string]>([
  ['2a', () => ({}), '', 'tags', 'nicht als getaggt gekennzeichnet, keine Tags.'],
  [
    '2a',
    () => ({ catalog: { MarkInfo: { Marked: true }, StructTreeRoot: { K: [{ S: 'Zeile' }] } } }),
    '/P <</Lang (de_AT)>> BDC EMC',
    'tags',
    'Sprache „de_AT“, unbekannter Tag Zeile.',
  ],
  [
    '2u',
    () => ({ resources: { Font: { F: { ...helvetica('Zeichen'), Encoding: { Differences: [97, 'g1'] } } } } }),
    'BT /F 9 Tf (a) Tj ET',
    'letters',
    'Zeichen.',
  ],
  ['2b', () => ({ resources: { Font: { F: helvetica() } } }), 'BT 3 Tr /F 9 Tf (a) Tj ET', 'fonts'],
  ['2b', () => ({ resources: { ExtGState: { Alt: { BM: 'Glow' } } } }), '', 'drawing'],
  [
    '2b',
    () => ({ resources: { Font: { F: { ...helvetica('Gr#C3#BCn') } } } }),
    '',
    'further-entries',
    'Name „Grün“ in unzulässigen Zeichen.',
  ],
  ['2b', () => ({}), 'BT <616> Tj ET', 'further-entries', 'unvollständiger Text.'],
  [
    '2b',
    ({ context }) => {
      // The ID belongs to the trailer, so it is set on the context and the document itself stays
      // empty. Three hex digits leave the last byte half written, which is what the rule reports.
      context.trailerInfo.ID = context.obj([PDFHexString.of('001'), PDFHexString.of('002')]);
      return {};
    },
    '',
    'further-entries',
    'unvollständiger Text.',
  ],
  // The profile for device inks counts as much as one that is chosen by its name.
  ['2b', skippingInks, '/G gs 1 0 0 0 k 0 0 9 9 re f', 'drawing', 'Überdrucken in Farben eines Profils.'],
  ['2b', skippingInks, '/G gs /DefaultCMYK cs 1 g 0 0 9 9 re f', 'drawing'],
  [
    '2a',
    () => ({ catalog: { StructTreeRoot: { RoleMap: { P: 'Zeile', Zeile: 'P' }, K: [{ S: 'P' }] } } }),
    '',
    'tags',
    'nicht als getaggt gekennzeichnet, Standard-Tag P in anderer Bedeutung.',
  ],
  [
    '2b',
    ({ context }) => ({ catalog: { X: context.register(PDFInvalidObject.of(encodeLatin1('<< /A [1'))) } }),
    '',
    'further-entries',
    'unlesbares Objekt.',
  ],
  [
    '2b',
    ({ stream }) => ({ resources: { Font: { D: drawnFont({ '.notdef': stream('9 0 d0', {}) }, [9]) } } }),
    'BT /D 9 Tf (a) Tj ET',
    'font-files',
    'Type-3-Schrift.',
  ],
  ['2c', () => ({}), '', 'xmp-rules', 'pdfaid:conformance'],
  ['2b', () => ({}), `/Span <</ActualText (${'a'.repeat(40_000)})>> BDC EMC`, 'limits', 'überlanger Text.'],
  [
    '3b',
    ({ object, form }) => ({
      catalog: { AF: [object({ F: PDFString.of('a'), UF: PDFString.of('a'), EF: { F: form('') } })] },
    }),
    '',
    'further-entries',
    'Anlage ohne Angabe ihrer Art, Anlage ohne Beziehung.',
  ],
  // The fourth part allows scripts and sets no limits; what else it adds depends on the level.
  ['4e', () => ({ catalog: { OpenAction: { S: 'JavaScript' } } }), '', 'known-actions'],
  ['4e', () => ({ catalog: { X: [2147483648] } }), '', 'limits'],
  ['4e', () => ({ page: { Annots: [annot('3D')] } }), '', 'annotation-types'],
  ['4f', () => ({ page: { Annots: [annot('3D')] } }), '', 'annotation-types', '3D'],
  ['4f', () => ({}), '', 'further-entries', 'keine Anlagen, obwohl die Stufe F sie ankündigt.'],
  ['4e', () => ({}), '/DeviceRGB cs /Nix gs', 'further-entries', 'Ressource „Nix“ fehlt.'],
  ['4e', () => ({ page: { AA: { E: {} } } }), '', 'known-actions'],
  ['4e', () => ({ page: { AA: { O: {} } } }), '', 'known-actions', 'selbsttätige Aktion.'],
  ['4e', () => ({}), '/Span <</ActualText <FEFFE001>>> BDC EMC', 'letters', 'Ersatztext aus eigenen Zeichen.'],
  ['2a', bullets, 'BT /F 9 Tf /Span <</ActualText (*)>> BDC (a) Tj EMC ET', 'letters'],
  [
    '2a',
    bullets,
    'BT /F 9 Tf /Span <</ActualText (*)>> BDC (a) Tj EMC (a) Tj ET',
    'letters',
    'eigene Zeichen ohne Ersatztext.',
  ],
  ['2b', () => ({}), 'BI /W 1 /H 1 /BPC 8 /CS /G /F /Crypt ID a EI', 'pictures', 'Bild mit der Packart Crypt.'],
  [
    '3b',
    () => ({ page: { Annots: [annot('Link', { A: { S: 'GoToR', F: { Type: 'Filespec', F: PDFString.of('a') } } })] } }),
    '',
    'further-entries',
    'Verweis auf eine andere Datei.',
  ],
])('a file of level %s (%#)', async (level, make, content, id, expected) => {
  const doc = await documentWith(content, make);
  // The level is split into its digit and its letter: 2a becomes part 2 and conformance A.
  const attributes = `pdfaid:part="${level[0]}" pdfaid:conformance="${level[1].toUpperCase()}"`;
  replaceXmp(doc, `${CLAIMS} ${attributes}/></rdf:RDF>`);
  // Looks for failed checks alone, so both a met rule and an absent one give undefined in the
  // comparison below.
  const found = (await precheckObjects(doc)).checks.find((check) => check.id === id && !check.ok);
  expect(found?.detail).toBe(expected);
});

test('a packet that is no sound XML, or mixes texts and elements, is found', () => {
  // Puts much that is allowed into one line: a declared prefix, an escaped sign in an attribute,
  // an entity in the text, a comment, an empty element and a space before the end.
  const sound = '<?xpacket begin=""?><a xmlns:b="urn:b"><b:c d="&lt;">Müller &amp; Co</b:c><!-- x --><e/> </a>';
  // States the part twice, as an attribute and as an element of the same description. The XML is
  // well formed, but the property occurs double.
  const twice = `${CLAIMS} pdfaid:part="2"><pdfaid:part>2</pdfaid:part></rdf:Description></rdf:RDF>`;
  // Among the faults are an entity that XML doesn't know, text after the root, tags that cross, a
  // bare ampersand, a prefix without a declaration, text beside an element, and an attribute in a
  // closing tag.
  const broken = [
    twice,
    '<a xmlns:rdf="" rdf:parseType="Resource"><b/><b/></a>',
    '<a>&nbsp;</a>',
    '<a/>x',
    '<a><b></a></b>',
    '<a>A & B</a>',
    '<a:b/>',
    '<a>x<b/></a>',
    '<a></a b="c">',
  ];
  // Compares the whole list at once, so a failure shows by its place which packet was judged
  // wrongly.
  expect([sound, ...broken].map(isSoundPacket)).toEqual([true, ...broken.map(() => false)]);
});

test('the lines around the objects count', async () => {
  const doc = await documentWith('');
  // Without object streams the objects stand in the file as plain text, where their boundaries can
  // be changed with a replacement.
  const bytes = await doc.save({ useObjectStreams: false });
  const fileChecks = async (change: (text: string) => string) => {
    // In Latin-1 one letter is one byte, so changes to the text leave all other bytes as they
    // were, including binary ones.
    const changed = encodeLatin1(change(decodeLatin1(bytes)));
    return (await precheckPdfABytes(changed)).checks.find(({ id }) => id === 'file')?.detail;
  };
  // The unchanged file has to pass first; otherwise the next expectation could be met by a fault
  // that was there before.
  expect(await fileChecks((text) => text)).toBeUndefined();
  // Replaces the first line break after endobj alone, as the pattern isn't global. A space takes
  // its place, so the length and all offsets stay the same, and one blurred boundary is enough for
  // the fault.
  expect(await fileChecks((text) => text.replace(/endobj\n/, 'endobj '))).toBe('Objekte ohne klare Grenzen.');
  doc.context.trailerInfo.ID = doc.context.obj([PDFString.of(''), PDFString.of('')]);
  // Saved anew after the ID has changed, because fileFaults gets both the bytes and the document,
  // and the two have to agree. The list is compared whole, so no other fault may turn up.
  expect(fileFaults(await doc.save({ useObjectStreams: false }), doc, 2)).toEqual(['leere Dateikennung']);
});

// Covers a container with a certificate, one without, and contents that are no container at all;
// the last two count as the same fault.
test.each([
  ['rsa.signature', false],
  ['rsa-no-certificate.signature', true],
  [undefined, true],
])('a signature comes with its certificate: %s', async (name, isPoor) => {
  // The fixtures are found relative to this module and not to the working directory, so the test
  // runs from anywhere.
  const container = name
    ? readFileSync(new URL(`../../../crypto/fixtures/${name}`, import.meta.url))
    : new Uint8Array(100);
  // The container goes in as hex text. ByteRange has no bearing on the bytes saved here; the
  // expectation is about the certificate alone.
  const value = { Type: 'Sig', ByteRange: [0, 1, 2, 3], Contents: PDFHexString.of(toHex(container)) };
  const doc = await documentWith('', () => ({ catalog: { AcroForm: { Fields: [{ FT: 'Sig', V: value }] } } }));
  const bytes = await doc.save({ useObjectStreams: false });
  // Asks for this one fault among those found, as the file may have others, for instance through
  // its ByteRange.
  expect(fileFaults(bytes, doc, 2).includes('Signatur ohne lesbares Zertifikat')).toBe(isPoor);
});

test('the fourth part only wants the length of a stream to be clear', async () => {
  const bytes = await (await documentWith('q Q')).save({ useObjectStreams: false });
  const faults = async (change: (text: string) => string, part: number) => {
    const changed = encodeLatin1(change(decodeLatin1(bytes)));
    // Loads the document from the changed bytes, so that both arguments of fileFaults describe the
    // same file. Other faults may occur and are ignored.
    const found = fileFaults(changed, await loadPdf(changed), part);
    return found.includes('Datenströme ohne klare Grenzen');
  };
  // Joins endstream to the data in all streams. The stated length still ends exactly at the
  // keyword, which satisfies the fourth part, but the second wants a line break between them.
  const closeAtOnce = (text: string) => text.replaceAll('\nendstream', 'endstream');
  expect([await faults(closeAtOnce, 2), await faults(closeAtOnce, 4)]).toEqual([true, false]);
  // Takes the last byte off the data of the first stream and keeps the line break; the s flag lets
  // that byte be a line break itself. The stated length now reaches over the break, so it is
  // unclear where the data ends, and both parts object.
  const endWithLine = (text: string) => text.replace(/.\nendstream/s, '\nendstream');
  expect([await faults(endWithLine, 2), await faults(endWithLine, 4)]).toEqual([true, true]);
});

test('a file that is ordered for the web names itself alike at both places', async () => {
  const doc = await documentWith('');
  // Writes a linearized file by hand: head, first table with the second ID, then a newer table
  // with the first ID that points back by Prev. The ID of either trailer can thus be chosen
  // freely.
  const withIds = (first: string, second: string) => {
    const table = `xref\n0 1\n0000000000 65535 f \ntrailer\n<</ID [<${second}><00>]>>\n`;
    const rest = (start: number) => `xref\n0 0\ntrailer\n<</Prev ${start} /ID [<${first}><00>]>>\n`;
    const file = (length: string) => {
      const head = `%PDF-1.4\n1 0 obj\n<</Linearized 1 /L ${length}>>\nendobj\n`;
      // startxref leads to the newer table, which follows head and first table. The head is 49
      // bytes long and the table 56, so it starts at 105, and its Prev is 49.
      const newest = head.length + table.length;
      return `${head}${table}${rest(head.length)}startxref\n${newest}\n%%EOF\n`;
    };
    // Built twice, as L has to state the length of the very file it stands in: first with 000 to
    // measure it, then with the result. That is 170, which has three digits too and so shifts
    // nothing.
    return encodeLatin1(file(`${file('000').length}`));
  };
  // The document serves as the second argument only; the IDs come from the bytes. The second half
  // of both IDs is 00, so the difference lies in the first half.
  expect(fileFaults(withIds('aa', 'aa'), doc, 1)).toEqual([]);
  expect(fileFaults(withIds('aa', 'bb'), doc, 1)).toEqual(['zwei verschiedene Dateikennungen']);
});

test('reads the claim in both forms', async () => {
  // The form with elements, with a space before the number, a small letter for the level and the
  // last tag cut short. All of this has to be tolerated.
  const claim = '<pdfaid:part> 3</pdfaid:part><pdfaid:conformance>u<';
  expect(parsePdfaClaim(claim)).toEqual({ part: 3, conformance: 'U' });
  const doc = await documentWith('');
  replaceXmp(doc, claim);
  expect(readConformanceClaims(doc)).toEqual(['PDF/A-3u']);
  // The form with an attribute, here in single quotes. A missing level is read as B, while a level
  // without a part is no claim at all, as the next line shows.
  expect(parsePdfaClaim("pdfaid:part='1'")).toEqual({ part: 1, conformance: 'B' });
  expect(parsePdfaClaim('pdfaid:conformance="A"')).toBeUndefined();
});

test('judges the header by its bytes and the title by its letters', async () => {
  const doc = await documentWith('');
  // Holds an umlaut and three signs that XML escapes, so that comparing the title with the packet
  // letter by letter works only after decoding.
  doc.setTitle(`Müller's "Angebot" & Co`);
  // Finds one check by its id. The result is undefined if the check is left out, which the title
  // relies on below.
  const passes = async (id: string, header = '') =>
    (await precheckPdfA(encodeLatin1(header), doc)).checks.find((check) => check.id === id)?.ok;
  // The comment in the second line needs four bytes above 127. The first header has them, the
  // second has three before the line break, the third has none.
  expect(
    await Promise.all(
      ['%PDF-1.7\n%âãÏÓ', '%PDF-1.7\n%âãÏ\n', '%PDF-1.7\n%text'].map((header) => passes('header', header)),
    ),
  ).toEqual([true, false, false]);
  // There is no packet yet: its own check fails, and the one for the title is left out, having
  // nothing to compare with.
  expect([await passes('xmp'), await passes('title-sync')]).toEqual([false, undefined]);
  // Mixes named and numbered entities, &quot; and &#34; for the same sign, and both have to be
  // read alike.
  replaceXmp(doc, '<t>Müller&apos;s &quot;Angebot&#34; &amp; Co</t>');
  expect(await passes('title-sync')).toBe(true);
  replaceXmp(doc, '<t>Müller</t>');
  expect(await passes('title-sync')).toBe(false);
});

test.each([
  // As LibreOffice writes them.
  ["D:20240102030405Z'", '2024-01-02T03:04:05Z', undefined],
  ["D:20240102040405+01'00'", '2024-01-02T03:04:05Z', undefined],
  ["D:20240102030405Z'", '2024-01-02T03:04:05.5Z', 'CreationDate'],
  ['D:20240102040405+0100', '2024-01-02T03:04:05Z', 'CreationDate'],
])('in PDF/A-1 the time %s is the same as %s', async (stored, repeated, expected) => {
  const doc = await documentWith('');
  // The producer ends in a zero byte that the packet lacks. No row expects Producer in the detail,
  // so this difference has to be overlooked.
  doc.context.trailerInfo.Info = doc.context.obj({ CreationDate: PDFString.of(stored), Producer: PDFString.of('P\0') });
  // The time is the one value that varies between the rows. 04:04:05 at +01'00' is the same moment
  // as 03:04:05Z and passes; half a second more doesn't, nor does an offset without its
  // apostrophe.
  const attributes = `xmlns:xmp="${XMP_NAMESPACES.xmp}" xmlns:pdf="${XMP_NAMESPACES.pdf}" pdfaid:part="1" pdf:Producer="P"`;
  replaceXmp(doc, `${CLAIMS} ${attributes} xmp:CreateDate="${repeated}"/></rdf:RDF>`);
  const found = (await precheckObjects(doc)).checks.find(({ id }) => id === 'info-sync');
  expect(found?.detail).toBe(expected);
});

test('an encrypted file is read, not only found encrypted', async () => {
  // The font is an object of its own, so that saving with object streams can pack it into one of
  // them.
  const doc = await documentWith('BT /F 9 Tf (a) Tj ET', ({ object }) => ({
    resources: { Font: { F: object(helvetica()) } },
  }));
  doc.encrypt({ userPassword: 'auf' });
  // With object streams the font's dictionary lies within encrypted data. The password is handed
  // over as the second argument; without decryption the font couldn't be named.
  const { checks } = await precheckPdfABytes(await doc.save({ useObjectStreams: true }), 'auf');
  // Both checks have to be there, in this order: encryption is found and fails, and the font in
  // use is still reported by its name.
  expect(checks.filter(({ id }) => id === 'encryption' || id === 'fonts')).toMatchObject([
    { ok: false },
    { detail: 'Helvetica' },
  ]);
});

// Rows that fail mostly differ in one point from one that passes: a title without its
// alternatives, a list entry that isn't marked as a resource, a field under a foreign prefix. The
// detail then names the property.
test.each([
  ['<dc:title><rdf:Alt><rdf:li xml:lang="x-default">Brief</rdf:li></rdf:Alt></dc:title>', true],
  ['<dc:title>Brief</dc:title>', 'dc:title'],
  ['<xmp:CreateDate>gestern</xmp:CreateDate>', 'xmp:CreateDate'],
  ['<tiff:Orientation>1</tiff:Orientation><tiff:XResolution>300</tiff:XResolution>', true],
  ['<tiff:Orientation>quer</tiff:Orientation>', 'tiff:Orientation'],
  ['<my:Akte>17</my:Akte>', 'my:Akte'],
  ['<xmpMM:History><rdf:Seq><rdf:li rdf:parseType="Resource"/></rdf:Seq></xmpMM:History>', true],
  ['<xmpMM:History><rdf:Seq><rdf:li/></rdf:Seq></xmpMM:History>', 'xmpMM:History'],
  ['<xmpMM:DerivedFrom ref:documentID="1"/>', true],
  ['<xmpMM:DerivedFrom my:documentID="1"/>', 'xmpMM:DerivedFrom'],
  ['<xmpMM:DerivedFrom><rdf:Bag><rdf:li>1</rdf:li></rdf:Bag></xmpMM:DerivedFrom>', 'xmpMM:DerivedFrom'],
  ['<xmp:BaseURL rdf:resource="http://example.org"/>', true],
])('the packet is read by its rules: %s', async (properties, expected) => {
  const doc = await documentWith('');
  // Declares the prefixes for pictures, for references to other resources and for a private
  // property. Being declared isn't enough for the last one: my:Akte is still refused.
  const namespaces =
    'xmlns:tiff="http://ns.adobe.com/tiff/1.0/" xmlns:my="urn:my" xmlns:ref="http://ns.adobe.com/xap/1.0/sType/ResourceRef#"';
  replaceXmp(doc, `<rdf:RDF ${namespaces}><rdf:Description>${properties}</rdf:Description></rdf:RDF>`);
  const found = (await precheckObjects(doc)).checks.find(({ id }) => id === 'xmp-rules');
  // Gives true for a met rule and the detail for a failed one. A check that is missing gives
  // undefined and so fits no row.
  expect(found && (found.ok || found.detail)).toBe(expected);
});

test('a packet in UTF-16 is read, though nothing marks it', () => {
  const text = '<?xpacket?>ä';
  // All letters here lie below 256, so the second byte of each is 0 and both byte orders can be
  // put together by hand.
  const codes = Array.from(text, (letter) => letter.charCodeAt(0));
  // The low byte comes first: ä, which is 228, becomes 228 and 0, and in the other order 0 and
  // 228. Neither begins with a byte order mark, so the order has to be told from the bytes
  // themselves.
  const little = Uint8Array.from(codes.flatMap((code) => [code, 0]));
  const big = Uint8Array.from(codes.flatMap((code) => [0, code]));
  expect([little, big].map(decodeXmp)).toEqual([text, text]);
});
