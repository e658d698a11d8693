/*
 * Puts documents through encryption and back, and checks that their texts can't be read in between
 * and that content survives. `secretPdf` builds a sample with known texts, and `picturesPdf` adds
 * streams of chosen lengths to it. Some tests lock a document with `encryptWithPassword`, some set
 * the encryption entries by hand, and others let qpdf do the locking, so that writing and reading
 * are both held against a second program.
 */
import { PDFArray, PDFBool, PDFDict, type PDFDocument, PDFName, PDFRawStream, PDFSecurity } from '@cantoo/pdf-lib';
import { afterEach, expect, test, vi } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { expectQpdfAccepts, unpackedObjects } from '../../../scripts/judges/pdf-judges.ts';
import { decodeLatin1, encodeLatin1, toHex } from '../../formats/bytes.ts';
import { readXmpText } from '../catalog-metadata.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../document.ts';
import { decodePdfText, pdfText } from '../pdf-strings.ts';
import { aes256Pieces, encryptObjects } from './encrypt-objects.ts';
import { encryptWithPassword } from './password-encryption.ts';
import { DEFAULT_PERMISSIONS } from './protection-record.ts';

afterEach(() => vi.restoreAllMocks());

const TEXTS = ['Diagnose (geheim)', 'Anmerkung', 'Lesezeichen', 'Seiteninhalt'] as const;

/** One secret each in the description, in a note written directly into its page, in a bookmark and on the page. */
async function secretPdf(): Promise<Uint8Array> {
  const doc = await createPdf();
  const { context, catalog } = doc;
  const page = doc.addPage([300, 300]);
  page.node.set(PDFName.Contents, context.register(context.stream(`BT (${TEXTS[3]}) Tj ET`)));
  // The note is a direct dictionary in a direct array and has no reference of its own, so only a
  // walk down from the page finds its text.
  page.node.set(PDFName.Annots, context.obj([{ Subtype: 'Text', Contents: pdfText(TEXTS[1]), Rect: [0, 0, 9, 9] }]));
  // The item names the outline as its parent and the outline names the item, so this reference is
  // taken before either object exists.
  const outline = context.nextRef();
  const item = context.register(context.obj({ Title: pdfText(TEXTS[2]), Parent: outline, Dest: [page.ref, 'Fit'] }));
  context.assign(outline, context.obj({ First: item, Last: item, Count: 1 }));
  catalog.set(PDFName.of('Outlines'), outline);
  doc.setTitle(TEXTS[0]);
  doc.setLanguage('de-DE');
  // The two pdfaid entries claim PDF/A, which doesn't allow encryption. `encryptWithPassword` has
  // to drop them and keep the title.
  const claim = '<rdf:Description pdfaid:part="2" pdfaid:conformance="B" dc:title="Diagnose (geheim)"/>';
  catalog.set(PDFName.of('Metadata'), context.register(context.stream(claim, { Type: 'Metadata', Subtype: 'XML' })));
  return savePdf(doc);
}

function expectNothingReadable(bytes: Uint8Array): void {
  const raw = decodeLatin1(bytes);
  for (const text of [...TEXTS, 'de-DE', 'dc:title']) {
    expect(raw).not.toContain(text);
    // UTF-16 with the high byte first, so "de" becomes 00640065 in hexadecimal. A zero byte before
    // each letter is enough because no letter here lies above U+00FF.
    const utf16 = encodeLatin1(Array.from(text, (letter) => `\0${letter}`).join(''));
    expect(raw.toLowerCase()).not.toContain(toHex(utf16));
    expect(raw.toLowerCase()).not.toContain(toHex(encodeLatin1(text)));
  }
}

test('a protected document shows nothing of itself and comes back whole', async () => {
  const protection = { userPassword: 'Schlüssel', ownerPassword: 'Chef', permissions: DEFAULT_PERMISSIONS };
  const locked = await encryptWithPassword(await secretPdf(), protection);
  expectNothingReadable(locked);

  for (const password of ['Schlüssel', 'Chef']) {
    // The change does nothing; what counts is that `modifyPdf` writes the file unlocked, as
    // `loadPdf` then gets no password.
    const doc = await loadPdf(await modifyPdf(locked, () => {}, password));
    expect(doc.getTitle()).toBe(TEXTS[0]);
    expect(doc.getLanguage()).toBe('de-DE');
    expect(readXmpText(doc)).toBe('<rdf:Description dc:title="Diagnose (geheim)"/>');
    // Without object streams the note and the bookmark stand uncompressed in the bytes, where a
    // plain search finds them.
    const text = decodeLatin1(await doc.save({ useObjectStreams: false }));
    expect(text).toContain(TEXTS[3]);
    expect(text).toContain(pdfText(TEXTS[1]).toString().toLowerCase());
    expect(text).toContain(pdfText(TEXTS[2]).toString().toLowerCase());
  }
  await expect(loadPdf(locked, 'falsch')).rejects.toThrow('Das Kennwort stimmt nicht.');
});

test('a stream that names no encryption is read after the document was protected', async () => {
  const doc = await createPdf();
  const { context } = doc;
  // Identity says that the stream isn't encrypted. `encryptObjects` encrypts it all the same and
  // must take this entry out first, or a reader would take the cipher's output for page content.
  const parameters = context.obj({ Name: 'Identity' });
  const dict = context.obj({ Filter: ['Crypt'], DecodeParms: [parameters] });
  doc.addPage().node.set(PDFName.Contents, context.register(PDFRawStream.of(dict, encodeLatin1('0 0 9 9 re f'))));
  const protection = { userPassword: 'offen', ownerPassword: 'offen', permissions: DEFAULT_PERMISSIONS };
  const locked = await encryptWithPassword(await savePdf(doc), protection);
  expect(await unpackedObjects(locked, 'offen')).toContain('0 0 9 9 re f');
});

test('a description that stands in the clear and says so is read', async () => {
  const doc = await createPdf();
  const { context, catalog } = doc;
  doc.addPage();
  // A Crypt filter without parameters stands for Identity.
  const description = context.stream('<dc:title/>', { Type: 'Metadata', Filter: 'Crypt' });
  catalog.set(PDFName.of('Metadata'), context.register(description));
  PDFSecurity.create(context, { userPassword: 'offen' }).encrypt();
  const encrypt = context.lookup(context.trailerInfo.Encrypt, PDFDict);
  for (const key of ['StmF', 'StrF']) encrypt.set(PDFName.of(key), PDFName.of('Identity'));
  encrypt.set(PDFName.of('EncryptMetadata'), PDFBool.False);
  expect(readXmpText(await loadPdf(await doc.save({ useObjectStreams: false }), 'offen'))).toBe('<dc:title/>');
});

test('attachments may be encrypted alone, or have a cipher of their own', async () => {
  const doc = await createPdf();
  const { context, catalog } = doc;
  doc.addPage();
  const attached = context.register(context.stream('Anlage', { Type: 'EmbeddedFile' }));
  const named = context.register(
    context.stream('Beilage', { Filter: ['Crypt'], DecodeParms: [{ Type: 'CryptFilterDecodeParms', Name: 'StdCF' }] }),
  );
  catalog.set(PDFName.of('Files'), context.obj([attached, named]));
  const security = PDFSecurity.create(context, { userPassword: 'offen', ownerPassword: 'Chef' }).encrypt();
  const { encryptionKey } = security as unknown as { encryptionKey: Uint8Array };
  // The list limits encryption to the two attachments. Without it `encryptObjects` would take
  // every indirect object, while the entries set below declare ordinary streams and strings plain.
  await encryptObjects(context, aes256Pieces(encryptionKey), [attached, named]);
  const encrypt = context.lookup(context.trailerInfo.Encrypt, PDFDict);
  for (const key of ['StmF', 'StrF']) encrypt.set(PDFName.of(key), PDFName.of('Identity'));
  // EFF names the cipher for embedded files and so covers the first attachment; the second names
  // StdCF in its own Crypt filter.
  encrypt.set(PDFName.of('EFF'), PDFName.of('StdCF'));
  const bytes = await doc.save({ useObjectStreams: false });
  expect(decodeLatin1(bytes)).not.toMatch(/Anlage|Beilage/);

  const saved = decodeLatin1(await modifyPdf(bytes, () => {}, 'offen'));
  expect(saved).toContain('Anlage');
  expect(saved).toContain('Beilage');
  // The unlocked copy has no ciphers left that a Crypt filter could name.
  expect(saved).not.toContain('/Crypt');
});

test('another reader opens it, with the rights that were chosen', async () => {
  const rights = { ...DEFAULT_PERMISSIONS, printing: 'lowResolution', copying: false, modifying: false } as const;
  // The user password is left out and becomes an empty one, so qpdf opens the file below without
  // being given any.
  const locked = await encryptWithPassword(await secretPdf(), { ownerPassword: 'Chef', permissions: rights });
  const { stdout: shown } = await runJudge('qpdf', ['--show-encryption', 'locked'], { locked });
  expect(shown).toMatch(/extract for any purpose: not allowed/);
  expect(shown).toMatch(/print low resolution: allowed/);
  expect(shown).toMatch(/print high resolution: not allowed/);
  // Notes stay allowed although `modifying` is false: `annotating` is a right of its own.
  expect(shown).toMatch(/modify annotations: allowed/);
  expect(shown).toMatch(/file encryption method: AESv3/);
  await expectQpdfAccepts(locked);

  const text = await unpackedObjects(locked);
  expect(text).toContain(TEXTS[3]);
  // The unpacked text is a whole PDF again, so title and language can be read from it as from a
  // file.
  const doc = await loadPdf(encodeLatin1(text));
  expect(doc.getTitle()).toBe(TEXTS[0]);
  expect(decodePdfText(doc.catalog.get(PDFName.of('Lang')))).toBe('de-DE');
});

// Each row needs another spelling of the password. In the first the library makes one byte of each
// letter, so the UTF-8 bytes must be passed as letters. In the second, normalising turns the
// no-break space into a space, U+00B5 into U+03BC and "²" into "2", which gives the stored "5
// μm2".
test.each([
  { kind: 'the first AES-256', typed: 'Grüße €', stored: 'Grüße €', options: ['--force-R5'] },
  { kind: 'a program that normalises', typed: '5\u00a0\u00b5m²', stored: '5 \u03bcm2', options: [] },
])('a password beyond ASCII opens what $kind protected', async ({ typed, stored, options }) => {
  const args = ['--encrypt', stored, 'Chef', '256', ...options, '--', 'plain', 'locked'];
  const { locked } = (await runJudge('qpdf', args, { plain: await secretPdf() })).files;
  expect((await loadPdf(locked, typed)).getTitle()).toBe(TEXTS[0]);
  // Trying several spellings must not let a wrong password through.
  await expect(loadPdf(locked, `${typed}ä`)).rejects.toThrow('Das Kennwort stimmt nicht.');
});

test('a key whose length is given in bytes opens its document', async () => {
  const args = ['--encrypt', '', 'Chef', '128', '--use-aes=y', '--', 'plain', 'locked'];
  const { locked } = (await runJudge('qpdf', args, { plain: await secretPdf() })).files;
  // Both texts have 12 characters, a second space standing in for the lost digit. Otherwise the
  // file's byte offsets would no longer match.
  const inBytes = decodeLatin1(locked).replace('/Length 128 ', '/Length 16  ');
  // `replace` changes nothing when it finds no match, and the test would then pass on the
  // untouched file.
  expect(inBytes).toContain('/Length 16  ');
  expect((await loadPdf(encodeLatin1(inBytes))).getTitle()).toBe(TEXTS[0]);
});

/** Ciphers work on blocks of 16 bytes. */
const PICTURES = [0, 1, 15, 16, 17, 5000].map((length) => Uint8Array.from({ length }, (_, index) => index * 7));

/**
 * The lengths lie around the block, where padding changes: 15 bytes get 1 byte more, 16 get a
 * whole block, and an empty stream still gets 16.
 */
async function picturesPdf(): Promise<Uint8Array> {
  const doc = await loadPdf(await secretPdf());
  const { context, catalog } = doc;
  catalog.set(PDFName.of('Pictures'), context.obj(PICTURES.map((bytes) => context.register(context.stream(bytes)))));
  return savePdf(doc);
}

/**
 * Goes by position in the list, because object numbers may differ once qpdf has rewritten the
 * file.
 */
function picturesOf({ catalog }: PDFDocument): Uint8Array[] {
  const list = catalog.lookup(PDFName.of('Pictures'), PDFArray);
  return list.asArray().map((_, index) => list.lookup(index, PDFRawStream).contents);
}

/**
 * qpdf refuses to write the older ciphers without the first flag.
 */
const WEAK = ['--allow-weak-crypto', '--encrypt'];

// `fast` tells whether the platform's cipher is expected to do the work. It knows AES but not RC4,
// so the RC4 rows must get by without it.
test.each([
  { kind: 'RC4 with 40 bits', args: [...WEAK, 'offen', 'Chef', '40'], fast: false },
  { kind: 'RC4 with 128 bits', args: [...WEAK, 'offen', 'Chef', '128', '--use-aes=n'], fast: false },
  { kind: 'RC4 as a crypt filter', args: [...WEAK, 'offen', 'Chef', '128', '--use-aes=n', '--force-V4'], fast: false },
  { kind: 'AES-128', args: [...WEAK, 'offen', 'Chef', '128', '--use-aes=y'], fast: true },
  { kind: 'the first AES-256', args: [...WEAK, 'offen', 'Chef', '256', '--force-R5'], fast: true },
  { kind: 'AES-256', args: ['--encrypt', 'offen', 'Chef', '256'], fast: true },
  { kind: 'AES-256 without a password', args: ['--encrypt', '', 'Chef', '256'], fast: true },
  { kind: 'a description in the clear', args: ['--encrypt', '', 'Chef', '256', '--cleartext-metadata'], fast: true },
])('streams come back byte for byte from $kind', async ({ args, fast }) => {
  const plain = await picturesPdf();
  // The pictures' bytes go in as they are, while other objects are packed into object streams,
  // which have to be decrypted before anything in them can be found.
  const options = ['--stream-data=preserve', '--object-streams=generate'];
  const { locked } = (await runJudge('qpdf', [...args, '--', ...options, 'plain', 'locked'], { plain })).files;
  // Only watches: with no replacement given, the real cipher still runs.
  const platform = vi.spyOn(crypto.subtle, 'decrypt');
  // Rows without "offen" have an empty user password; the owner's must open the file in each row.
  for (const password of [args.includes('offen') ? 'offen' : '', 'Chef']) {
    const doc = await loadPdf(locked, password);
    expect(picturesOf(doc)).toEqual(PICTURES);
    expect(doc.getTitle()).toBe(TEXTS[0]);
    expect(readXmpText(doc)).toContain('<rdf:Description');
  }
  // The library's own AES takes a minute for a file of scans.
  expect(platform.mock.calls.length > 0).toBe(fast);
});

test('a stream whose end is damaged keeps all before it', async () => {
  const args = ['--stream-data=preserve', '--encrypt', '', 'Chef', '256', '--', 'plain', 'locked'];
  const { locked } = (await runJudge('qpdf', args, { plain: await picturesPdf() })).files;
  // The match is empty and sits right after the line break, so its index is the first byte of the
  // data; Latin-1 keeps one letter for each byte. 5024 is the largest picture: 16 bytes of start
  // value, 5000 of content and 8 of padding.
  const start = decodeLatin1(locked).search(/(?<=\/Length 5024 >>\s+stream\n)/);
  expect(start).toBeGreaterThan(0);
  // Byte 5004 of the stream is byte 4988 of the cipher text behind the start value, in the block
  // from 4976 to 4991. In CBC a changed bit garbles its own block and flips the same bit one block
  // later, here at 5004, inside the padding from 5000 to 5007. An 8 there becomes a 9, so the
  // padding no longer holds.
  locked[start + 5020 - 16] ^= 1;
  const last = picturesOf(await loadPdf(locked))[5];
  // Blocks before the damaged one don't depend on it, so the first 4976 bytes must be exact.
  // Nothing is asked of the rest.
  expect(last.subarray(0, 4976)).toEqual(PICTURES[5].subarray(0, 4976));
});
