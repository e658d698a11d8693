/*
 * Feeds damaged or unusual PDF files to the patched library and checks what loading, changing,
 * appending and saving make of them. Most inputs start from one minimal file text, into which a
 * test writes its damage by replacing strings before the text becomes bytes; others are built
 * through the document functions and then cut or extended. Many tests load their result a second
 * time, so that writing is covered as well as reading. Some results also go to qpdf or poppler,
 * which judge them without the library's own code.
 */
import {
  degrees,
  PDFArray,
  PDFCrossRefStream,
  PDFHexString,
  PDFName,
  type PDFRawStream,
  PDFRef,
  PDFString,
} from '@cantoo/pdf-lib';
import { zlibSync } from 'fflate';
import { expect, test, vi } from 'vitest';
import { expectQpdfAccepts, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { readPageContent } from '../content/page-content.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../document.ts';
import { encryptWithPassword } from '../encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../encryption/protection-record.ts';
import { embedAppFont } from '../fonts/app-font.ts';
import { appendToPdf } from '../incremental-save.ts';
import { patch, privateMember } from './patch.ts';

/**
 * The replacements in the tests match this text to the letter, blanks and line breaks included, so
 * a change here can disarm them. Objects 1 to 4 are taken; tests that need more objects number
 * them from 5 on. There is no table of objects, and `startxref` names byte 0.
 */
const SOUND = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources<<>>/Contents 4 0 R>> endobj
4 0 obj <</Length 14>> stream
0 0 10 10 re f
endstream endobj
trailer <</Root 1 0 R/Size 5>>
startxref
0
%%EOF`;

/**
 * Only the first match is replaced, and a text that isn't found leaves the file sound without any
 * error. A `$` in `now` can have a special meaning to `replace`, so tests that insert packed bytes
 * pass a function instead.
 */
const damaged = (old: string, now: string) => encodeLatin1(SOUND.replace(old, now));

test('a patch or a private read fails when the member is gone', () => {
  // The type promises a member that the object lacks, so the compiler stays silent and only the
  // check at run time can notice.
  expect(() => patch({} as { gone(): void }, 'gone', (old) => old)).toThrow('no longer has gone');
  expect(() => privateMember({}, 'gone')).toThrow('no longer has gone');
});

// Each row holds the name of the damage, the text it replaces and what stands there afterwards.
test.each([
  ['no header', '%PDF-1.4\n', ''],
  ['a header without a version', '1.4', 'x.y'],
  ['startxref without a number', '\n0\n%%EOF', ''],
  ['junk in the trailer', '/Size 5>>', '/Size 5/ID [<90 \x01'],
  ['Pages pointing at a page', '/Pages 2 0 R', '/Pages 3 0 R'],
  ['missing pages in the list', 'Kids[', 'Kids[null 9 0 R '],
  ['a signature that was cut off', '%%EOF', `5 0 obj <</Contents<${'0'.repeat(200_000)}`],
])('a file with %s can be changed', async (_, old, now) => {
  const saved = await modifyPdf(damaged(old, now), (doc) => doc.addPage());
  // One page of the damaged file and the added one. In the row with `Kids[null 9 0 R 3 0 R]`
  // neither of the first two entries may count as a page.
  expect((await loadPdf(saved)).getPageCount()).toBe(2);
  await expectQpdfAccepts(saved);
});

// The wrong length of 90 reaches past all of object 5 and into the trailer, so a parser that
// believed it would swallow that object. The last pattern cuts from the first `endstream` to the
// end of the file, and object 5 goes with it.
test.each([
  ['that nothing closes', 'endstream endobj', 'endobj'],
  [
    'with a wrong length that nothing closes',
    '/Length 14>> stream\n0 0 10 10 re f\nendstream',
    '/Length 90>> stream\n0 0 10 10 re f\n',
  ],
  ['that breaks off with the file', /\nendstream.*/s, ''],
])('a stream %s keeps its text, and the object behind it', async (_, old, now) => {
  const next = '5 0 obj <</Length 1>> stream\nn\nendstream endobj\n';
  // The new object has to be inserted first: it stands behind object 4, so the second replacement
  // still hits the stream of object 4.
  const broken = SOUND.replace('trailer', `${next}trailer`).replace(old, now);
  const { context } = await loadPdf(encodeLatin1(broken));
  const textOf = (number: number) => {
    const stream = context.lookup(PDFRef.of(number)) as PDFRawStream | undefined;
    return stream && decodeLatin1(stream.contents).trim();
  };
  expect([textOf(4), textOf(5)]).toEqual(['0 0 10 10 re f', broken.includes(next) ? 'n' : undefined]);
});

test('an object behind a list of objects that broke off is read', async () => {
  const page = '3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]>> endobj\n';
  // The table announces five rows and breaks off after two. Page 3 follows at once in a newer
  // form, 300 wide instead of 200, so the width tells whether it was read or lost as part of the
  // table.
  const cutOff = `${SOUND.slice(0, SOUND.indexOf('trailer'))}xref\n0 5\n0000000000 65535 f \n0000000009 00000 n \n${page}`;
  expect((await loadPdf(encodeLatin1(cutOff))).getPage(0).getWidth()).toBe(300);
});

test('a page that is listed twice becomes two, which change by themselves', async () => {
  const doc = await createPdf();
  // `addPage` has already listed the page, so this second entry leads to the same object.
  doc.catalog.Pages().Kids().push(doc.addPage().ref);
  const twice = await savePdf(doc);
  const saved = await modifyPdf(twice, (changed) => changed.getPage(0).setRotation(degrees(90)));
  const turns = (await loadPdf(saved)).getPages().map((page) => page.getRotation().angle);
  expect(turns).toEqual([90, 0]);
  // What is appended for the second page would belong to no page of the file.
  await expect(appendToPdf(twice, (changed) => changed.setTitle('Neu'))).rejects.toMatchObject({ kind: 'append' });
});

test('a change that broke off while it was appended leaves the page as readers show it', async () => {
  const doc = await createPdf();
  doc.addPage().drawText('Betrag 42', { font: await embedAppFont(doc) });
  const bytes = await savePdf(doc);
  const { node } = (await loadPdf(bytes)).getPage(0);
  const [number] = `${node.lookup(PDFName.of('Contents'), PDFArray).get(0)}`.split(' ');
  // The unfinished object takes the number of the page's first content stream and promises 900
  // bytes, of which 11 are there. If it won as the later version, the page would lose its text.
  const cutOff = encodeLatin1(`${decodeLatin1(bytes)}${number} 0 obj\n<</Length 900>>\nstream\nq 1 0 0 1 0`);
  for (const saved of [await modifyPdf(cutOff, () => {}), await appendToPdf(cutOff, (old) => old.setTitle('Neu'))]) {
    // Changing the result once more loads it again, so a stump that still lay in the saved bytes
    // and won there would show.
    expect((await popplerText(await modifyPdf(saved, () => {}))).trim()).toBe('Betrag 42');
  }
});

/** Rows as differences to the row above: object 4 is free and may come back as its generation 1. */
const FREE_IN_LIST =
  '5 0 obj <</Type/XRef/Root 1 0 R/Prev 0/Size 6/W[1 1 1]/Index[4 1]/DecodeParms<</Predictor 12/Columns 3>>' +
  '/Filter/ASCIIHexDecode/Length 9>> stream\n02000001>\nendstream endobj';

// The last value is the text that object 4 has afterwards. A free row with generation 1 means it
// was deleted; in the list, the row 00 00 01 behind its filter byte 02 says the same. Generation
// 65535 can't be used again, and such a row only hides an object, which therefore stays. In the
// last row the object is written anew behind the table, so the later text counts.
test.each([
  ['table', 'xref\n0 1\n0000000004 65535 f \n4 1\n0000000000 00001 f ', undefined],
  ['list', FREE_IN_LIST, undefined],
  ['table that hides it from old readers', 'xref\n4 1\n0000000000 65535 f ', 'Gelöscht'],
  ['table before it was written again', 'xref\n4 1\n0000000000 00001 f \ntrailer <<>>\n4 0 obj (Neu) endobj', 'Neu'],
])('an object that is free in a %s', async (_, change, text) => {
  const { context } = await loadPdf(
    encodeLatin1(
      SOUND.replace(/4 0 obj.*?endobj/s, '4 0 obj (Gelöscht) endobj').replace('trailer', () => `${change}\ntrailer`),
    ),
  );
  expect((context.lookup(PDFRef.of(4)) as PDFString | undefined)?.asString()).toBe(text);
});

test('a page that names a wrong parent looks as before and keeps no page of an older tree in the file', async () => {
  // Goes behind "5 0 obj ", so it makes two objects: an older page tree, and a page 6 that only
  // this tree lists.
  const older = '<</Type/Pages/Kids[3 0 R 6 0 R]/Count 2/Rotate 90>> endobj 6 0 obj <</Type/Page/Secret true>> endobj';
  const bytes = damaged('/Parent 2 0 R', '/Parent 5 0 R');
  const saved = await modifyPdf(
    encodeLatin1(decodeLatin1(bytes).replace('trailer', `5 0 obj ${older}\ntrailer`)),
    (doc) => doc.getPage(0).setFontSize(8),
  );
  const doc = await loadPdf(saved);
  // The turn is inherited through the parent the page names, although the catalog's tree doesn't
  // contain that parent.
  expect(doc.getPage(0).getRotation().angle).toBe(90);
  expect(doc.context.enumerateIndirectObjects().filter(([, object]) => String(object).includes('Secret'))).toEqual([]);
  // Here the parent is the catalog, which is no page tree. Looking there for an inherited turn
  // must not fail.
  await expect(
    modifyPdf(damaged('/Parent 2 0 R', '/Parent 1 0 R'), (doc) => doc.getPage(0).node.Rotate()),
  ).resolves.toBeTruthy();
});

test('objects that break off leave the next one in the file', async () => {
  // The titles of 5 and 6 have no closing bracket, so a text read from either would run on over
  // the objects behind it. Only 7 is complete.
  const bookmarks = '5 0 obj <</Title(þÿ6 0 obj <</Title(þÿ7 0 obj <</Title(A)/Next 5 0 R>> endobj';
  const { context } = await loadPdf(damaged('trailer', `${bookmarks}\ntrailer`));
  const read = [5, 6, 7].map((number) => context.lookup(PDFRef.of(number))?.toString().replace(/\s+/g, ' '));
  expect(read).toEqual([undefined, undefined, '<< /Title (A) /Next 5 0 R >>']);
});

test('objects of joined files keep their place, whatever old lists of objects lie beside them', async () => {
  // An object stream that holds another object 4: the pair "4 0" gives its number and its place,
  // counted from byte 4, where the text begins.
  const list = '5 0 obj <</Type/ObjStm/N 1/First 4/Length 9>> stream\n4 0 (Alt)\nendstream endobj\n';
  const table = 'xref\n0 1\n0000000000 65535 f \n';
  const read = async (trailer: string) => {
    const joined = SOUND.replace('trailer <<', `${list}${table}trailer <<${trailer}`);
    // Positions in the text serve as positions in the file because Latin-1 writes one byte for
    // each character.
    const bytes = encodeLatin1(joined.replace('startxref\n0', `startxref\n${joined.indexOf(table)}`));
    return String((await loadPdf(bytes)).context.lookup(PDFRef.of(4))).includes('Alt');
  };
  // With a plain table, the object 4 that stands by itself counts and the stream is left aside.
  // `/XRefStm` marks a file whose table leaves objects to a list, so there the stream's object
  // counts. Byte 9 is where the catalog starts, not a list, so the entry's presence is enough.
  expect([await read(''), await read('/XRefStm 9')]).toEqual([false, true]);
});

test('a page whose turn is no number is upright, as readers show it', async () => {
  const doc = await loadPdf(damaged('/Parent 2 0 R', '/Parent 2 0 R/Rotate/N90'));
  expect(doc.getPage(0).getRotation().angle).toBe(0);
});

test('a font whose name holds blanks can be read', async () => {
  const font = '<</Type/Font /BaseFont /Times New Roman /Encoding<</Type/Encoding x>>/Flags 4>>';
  const { context } = await loadPdf(damaged('trailer', `5 0 obj ${font} endobj\ntrailer`));
  const read = String(context.lookup(PDFRef.of(5))).replace(/\s+/g, ' ');
  // "New", "Roman" and "x" stand where a key should begin and are dropped one by one, so the keys
  // behind them keep their own values.
  expect(read).toBe('<< /Type /Font /BaseFont /Times /Encoding << /Type /Encoding >> /Flags 4 >>');
});

test('words and numbers that no program should write leave the rest of their object readable', async () => {
  const comment =
    '<</C [NaN NaN 0]/CA undefined/Rect[5e-1 --5 2.5E2 30]/F 4/Contents(Bitte prüfen)/M nan/T(Anna)/IC /RC(x)/NM(1)>>';
  const { context } = await loadPdf(damaged('trailer', `5 0 obj ${comment} endobj 6 0 obj 4 endobj\ntrailer`));
  const read = String(context.lookup(PDFRef.of(5))).replace(/\s+/g, ' ');
  // Unknown words become null and keep their place, or the colour would have one part instead of
  // three. "--5" is read as -5 and "2.5E2" as 250. `/IC` has no value and takes the name `/RC` for
  // it; the text (x) is then left without a key and dropped, so that `/NM` gets its 1 again.
  expect(read).toBe(
    '<< /C [ null null 0 ] /CA null /Rect [ 0.5 -5 250 30 ] /F 4 /Contents (Bitte prüfen) /M null /T (Anna) /IC /RC /NM (1) >>',
  );
  expect(String(context.lookup(PDFRef.of(6)))).toBe('4');
});

test('texts of any length can be read', () => {
  const long = 'Bericht '.repeat(25_000);
  for (const text of [PDFString.of(long), PDFHexString.fromText(`${long}€ 😀`)]) {
    expect(text.decodeText().startsWith(long)).toBe(true);
  }
  // Four code units: the euro sign, the blank and two for the emoji, which must not be torn apart.
  expect(PDFHexString.fromText(`${long}€ 😀`).decodeText().slice(-4)).toBe('€ 😀');
});

test('texts in UTF-8 are read as such', () => {
  // EFBBBF is the byte order mark of UTF-8. The next text writes the same three bytes as octal
  // escapes, whose doubled backslashes leave the decoding to the library.
  expect(PDFHexString.of('EFBBBFC5BD656EC3AD').decodeText()).toBe('Žení');
  expect(PDFString.of('\\357\\273\\277Gr\\303\\274n').decodeText()).toBe('Grün');
});

test('a broken trailer that names an encryption is not passed over', async () => {
  // The same junk without `/Encrypt` is tolerated above. Here, skipping the trailer would mean
  // treating encrypted contents as plain ones.
  await expect(loadPdf(damaged('/Size 5>>', '/Encrypt 9 0 R/ID [<90 \x01'))).rejects.toThrow('beschädigt');
});

// The first pattern removes the table and the trailer, but leaves the object that describes the
// encryption. The second starts at that object, so the description is gone too.
test.each([
  ['that says how', /(?<=\n)xref.*/s],
  ['with its last objects', /(?<=\n)\d+ \d+ obj\s*<<[^>]*\/Filter\s*\/Standard.*/s],
])('an encrypted file without the end %s is refused, not read as blank pages', async (_, end) => {
  const doc = await createPdf();
  doc.addPage().drawText('Befund', { font: await embedAppFont(doc) });
  const protection = { userPassword: 'offen', ownerPassword: 'offen', permissions: DEFAULT_PERMISSIONS };
  const locked = decodeLatin1(await encryptWithPassword(await savePdf(doc), protection));
  const cut = locked.replace(end, '');
  // Makes sure the pattern matched; otherwise the test would run on the whole file.
  expect(cut.length).toBeLessThan(locked.length);
  await expect(loadPdf(encodeLatin1(cut), 'offen')).rejects.toThrow('fehlt das Ende');
});

test('a file without its end that was never encrypted is read', async () => {
  const packed = decodeLatin1(zlibSync(encodeLatin1('0 0 10 10 re f')));
  // The three characters become the bytes EF BB BF in Latin-1, as they stand in real metadata.
  const description = '<?xpacket begin="\xef\xbb\xbf"?>';
  const file = SOUND.replace('/Length 14', `/Filter[/FlateDecode]/Length ${packed.length}`)
    .replace('0 0 10 10 re f', () => packed)
    .replace(/trailer.*/s, `5 0 obj <</Length ${description.length}>> stream\n${description}\nendstream endobj`);
  expect((await loadPdf(encodeLatin1(file))).getPageCount()).toBe(1);
});

test('of a page whose packed text lacks its last bytes, all that is there is read', async () => {
  const text = `${'0 0 10 10 re f\n'.repeat(40)}1 1 1 rg`;
  // A zlib stream ends in a checksum of four bytes, so cutting six also takes two bytes of the
  // packed data itself.
  const packed = decodeLatin1(zlibSync(encodeLatin1(text)).subarray(0, -6));
  const file = SOUND.replace('/Length 14', `/Filter/FlateDecode/Length ${packed.length}`);
  const doc = await loadPdf(encodeLatin1(file.replace('0 0 10 10 re f', () => packed)));
  // The forty whole lines are required; the unfinished "1 1 1 rg" at the end may be lost.
  expect(decodeLatin1(readPageContent(doc, doc.getPage(0)))).toContain('0 0 10 10 re f\n'.repeat(40));
});

test('a reference to a missing object leads to no new one', async () => {
  // Objects 5 and 6 don't exist, and setting a title may add an object. If that took number 5,
  // `/Thumb` would suddenly lead to it.
  const saved = await modifyPdf(damaged('/Resources', '/Thumb 5 0 R/B 6 0 R/Resources'), (doc) => doc.setTitle('Neu'));
  const { node } = (await loadPdf(saved)).getPage(0);
  expect([node.lookup(PDFName.of('Thumb')), node.lookup(PDFName.of('B'))]).toEqual([undefined, undefined]);
});

test.each([
  [2, 14, []],
  [12, 14, [1]],
  [12, 4, [1]],
])('a page whose text is packed with predictor %s in rows of %s keeps it', async (Predictor, Columns, rowFilter) => {
  const text = '0 0 10 10 re f';
  const packed: number[] = [];
  for (let start = 0; start < text.length; start += Columns) {
    const row = [...encodeLatin1(text.slice(start, start + Columns))];
    // Predictor 12 wants a filter byte before each row, and 1 stands for differences to the left;
    // predictor 2 has none. "0 0" (48 32 48) becomes 48 -16 16, and -16 is stored as 240, which
    // gives 32 again when added modulo 256. With 4 columns the last row has just 2 bytes.
    packed.push(...rowFilter, ...row.map((sign, at) => sign - (row[at - 1] ?? 0)));
  }
  const doc = await createPdf();
  const content = doc.context.flateStream(Uint8Array.from(packed), { DecodeParms: { Predictor, Columns } });
  doc.addPage().node.set(PDFName.Contents, doc.context.register(content));
  const loaded = await loadPdf(await doc.save());
  expect(decodeLatin1(readPageContent(loaded, loaded.getPage(0)))).toContain(text);
});

test('usage rights go with the bytes they signed; a certification stays', async () => {
  const permissions = async (entries: string) => {
    const saved = await modifyPdf(damaged('/Pages 2', `/Perms<<${entries}>>/Pages 2`), () => {});
    return (await loadPdf(saved)).catalog.lookup(PDFName.of('Perms'))?.toString().replace(/\s/g, '');
  };
  // With its only entry gone, the whole `/Perms` dictionary goes as well.
  expect(await permissions('/UR3<<>>')).toBeUndefined();
  expect(await permissions('/UR3<<>>/DocMDP<<>>')).toBe('<</DocMDP<<>>>>');
});

test('streams are views into the file, and are written in one piece', async () => {
  const bytes = encodeLatin1(SOUND);
  const stream = (await loadPdf(bytes)).context.lookup(PDFRef.of(4)) as PDFRawStream;
  // Both share one memory, so whoever changes the file's bytes after loading changes the
  // document's streams too.
  expect(stream.contents.buffer).toBe(bytes.buffer);
  const target = new Uint8Array(stream.sizeInBytes());
  const copy = vi.spyOn(target, 'set');
  stream.copyBytesInto(target, 0);
  expect(copy).toHaveBeenCalledWith(stream.contents, expect.any(Number));
});

test('the list of objects finds the place of an entry without reading all others', async () => {
  const list = PDFCrossRefStream.create((await createPdf()).context.obj({}));
  let reads = 0;
  for (let number = 1; number <= 1000; number++) {
    // Counts each property read from a reference, which measures the work without depending on the
    // machine's speed.
    const counted = new Proxy(PDFRef.of(number), {
      get(ref, name) {
        reads++;
        return Reflect.get(ref, name);
      },
    });
    list.addUncompressedEntry(counted, number);
  }
  // That allows 20 reads per entry. Comparing every entry with all those before it would take
  // about 500,000 comparisons.
  expect(reads).toBeLessThan(20_000);
});

test('letters drawn after a save are in the next one', async () => {
  const doc = await createPdf();
  const page = doc.addPage();
  page.drawText('abc', { font: await embedAppFont(doc), y: 100 });
  await savePdf(doc);
  const [first] = doc.context.enumerateIndirectObjects().filter(([, object]) => String(object).includes('/Type0'));
  const font = await embedAppFont(doc);
  // The font written by the first save holds the letters used until then, so embedding again has
  // to give a new one for "xyz".
  expect(font.ref).not.toBe(first[0]);
  page.drawText('xyz', { font, y: 50 });
  expect((await popplerText(await savePdf(doc))).split(/\s+/, 2)).toEqual(['abc', 'xyz']);
});

test('what is drawn on one page leaves pages that share its fonts and pictures alone', async () => {
  const doc = await createPdf();
  const font = await embedAppFont(doc);
  const { context } = doc;
  // Both the resources and the font list inside them are objects of their own, so copying just the
  // outer one would still leave the fonts shared.
  const shared = context.register(context.obj({ Font: context.register(context.obj({ F1: font.ref })) }));
  const pages = ['eins', 'zwei', 'drei'].map((text) => {
    const page = doc.addPage([200, 200]);
    page.node.set(PDFName.of('Resources'), shared);
    page.drawText(text, { font });
    return page;
  });
  // F1 and the font the page itself added. With a shared list, each page would also show what the
  // others added.
  expect(pages.map(({ node }) => node.normalizedEntries().Font.keys().length)).toEqual([2, 2, 2]);
  expect((await popplerText(await savePdf(doc))).split(/\s+/)).toEqual(['eins', 'zwei', 'drei', '']);
});
