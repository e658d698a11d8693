import { readFileSync } from 'node:fs';
import { degrees, PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { expectQpdfAccepts, pdfsigVerdicts } from '../../../scripts/judges/pdf-judges.ts';
import { readConformanceClaims } from '../../checks/conformance-claims.ts';
import { dropSignatures } from '../../checks/pdfa/conversion.ts';
import { readPkcs12 } from '../../crypto/pkcs12.ts';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { extractPages } from '../../pages/operations/insert-pages.ts';
import { loadPdf } from '../../pdf/document.ts';
import { encryptWithPassword } from '../../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../../pdf/encryption/protection-record.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { claimPdfUa } from '../../pdf/metadata/xmp-claims.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { appendRevision, catalog, page } from '../../validation/fixtures/written-files.ts';
import { readSignatures } from '../../validation/read-signatures.ts';
import { PLACEHOLDERS, prepareByteRange } from './byte-range.ts';
import { signPdf } from './sign-pdf.ts';
import { listUnsignedSignatureFields } from './signature-field.ts';
import { buildSignedData } from './signed-data.ts';
import { stampBox } from './stamp-box.ts';

const identityOf = (name: string) =>
  readPkcs12(new Uint8Array(readFileSync(new URL(`../../crypto/fixtures/${name}.pkcs12`, import.meta.url))), 'geheim');
const identity = await identityOf('rsa');

async function makeFile(prepare: (doc: PDFDocument) => void = () => {}, useObjectStreams = true): Promise<Uint8Array> {
  const doc = await PDFDocument.create();
  for (const text of ['Eins', 'Zwei']) doc.addPage([595, 842]).drawText(text, { x: 60, y: 760 });
  prepare(doc);
  return doc.save({ useObjectStreams, updateFieldAppearances: false });
}

test.each([
  ['rsa', true],
  ['rsa', false],
  ['p256', true],
  ['p384', false],
  ['p521', true],
])('two signatures with %s (object streams: %s) hold here and for pdfsig', async (name, useObjectStreams) => {
  const options = { identity: await identityOf(name), reason: ' Geprüft (ganz ', location: ' ' };
  const original = await makeFile(undefined, useObjectStreams);
  const once = await signPdf(original, { ...options, place: { page: 1, rect: [50, 50, 250, 114] } });
  const twice = await signPdf(once, options);
  expect(twice.subarray(0, once.length)).toEqual(once);
  expect(once.subarray(0, original.length)).toEqual(original);
  const common = { integrity: { ok: true }, reason: 'Geprüft (ganz', location: undefined, pades: true };
  expect(await readSignatures(twice)).toMatchObject([
    { ...common, field: 'Signatur1', page: 2, visible: true, coversWholeFile: false, archivalOnlyAfter: false },
    { ...common, field: 'Signatur2', page: 1, visible: false, coversWholeFile: true },
  ]);
  await expectQpdfAccepts(twice);
  expect(await pdfsigVerdicts(twice)).toEqual(['Signature is Valid.', 'Signature is Valid.']);
  const forged = twice.with(11, twice[11] ^ 1);
  expect(await pdfsigVerdicts(forged)).toEqual(['Digest Mismatch.', 'Digest Mismatch.']);
});

test.each([0, 90, 180, 270])(
  'a click on a page turned by %d degrees gives an upright stamp below and right of it',
  async (rotate) => {
    const original = await makeFile((doc) => {
      doc.getPage(0).setSize(600, 600);
      doc.getPage(0).setRotation(degrees(rotate));
    });
    const rect = stampBox(
      { click: true, start: [300, 300], rect: [300, 300, 300, 300] },
      { view: [0, 0, 600, 600], rotate },
    );
    const signed = await signPdf(original, { identity, place: { page: 0, rect } });
    const { stdout } = await runJudge('pdftotext', ['-bbox', '-l', '1', 'a.pdf', '-'], { 'a.pdf': signed });
    const [first, second] = ['Digital', 'Müßig'].map((word) => {
      return new RegExp(`xMin="(.*)" yMin="(.*)" xMax="(.*)" yMax="(.*)">${word}<`).exec(stdout)!.slice(1).map(Number);
    });
    expect(first[0]).toBeCloseTo(310.4, 0);
    expect(first[1]).toBeGreaterThan(300);
    expect(first[2] - first[0]).toBeGreaterThan(25);
    expect(second[3]).toBeGreaterThan(first[3]);
    expect(second[3]).toBeLessThan(364);
  },
);

test.each([
  ['is used as it is', [10, 700, 70, 724], [10, 700, 70, 724]],
  ['gives way to the usual one when too narrow', [10, 700, 69, 780], [10, 636, 210, 700]],
  ['stays on the page', [590, 5, 591, 6], [395, 0, 595, 64]],
] as const)('a dragged box %s', (_, [x1, y1, x2, y2], expected) => {
  const pick = { click: false, start: [x1, y1] as [number, number] };
  expect(stampBox({ ...pick, rect: [x1, y1, x2, y2] }, { view: [0, 0, 595, 842], rotate: 0 })).toEqual(expected);
});

test('an empty field takes a signature once, even with its type and its widget apart from it', async () => {
  const original = await makeFile(({ context, catalog }) => {
    const widget = context.register(context.obj({ Type: 'Annot', Subtype: 'Widget', Rect: [250, 114, 50, 50] }));
    const field = context.register(context.obj({ T: 'Kunde', Kids: [widget] }));
    const group = context.register(context.obj({ T: 'Vertrag', FT: 'Sig', Kids: [field] }));
    catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [group] }));
    context.lookup(catalog.Pages().Kids().get(1), PDFDict).set(PDFName.Annots, context.obj([widget]));
  });
  const field = 'Vertrag.Kunde';
  expect(listUnsignedSignatureFields(await loadPdf(original))).toEqual([{ name: field, page: 2 }]);
  const signed = await signPdf(original, { identity, field });
  expect(await readSignatures(signed)).toMatchObject([{ field, page: 2, visible: true, integrity: { ok: true } }]);
  expect(decodeLatin1(signed.subarray(original.length))).toContain('/BBox [ 0 0 200 64 ]');
  expect(listUnsignedSignatureFields(await loadPdf(signed))).toEqual([]);
  await expect(signPdf(signed, { identity, field })).rejects.toThrow('Das Feld „Vertrag.Kunde“ ist bereits signiert.');
  await expect(signPdf(signed, { identity, field: 'X' })).rejects.toThrow('Das Signaturfeld „X“ fehlt.');

  // A copy shows who signed the original, and asks nobody to sign over that.
  const rewritten = await loadPdf(signed);
  dropSignatures(rewritten);
  for (const copy of [rewritten, await loadPdf(await extractPages(signed, [1]))])
    expect(listUnsignedSignatureFields(copy)).toEqual([]);
  expect(listUnsignedSignatureFields(await loadPdf(await extractPages(original, [1])))).toHaveLength(1);
});

test('the signature itself names the fields that its field locks', async () => {
  const original = await makeFile(({ context, catalog }) => {
    const Lock = context.register(context.obj({ Action: 'Include', Fields: [pdfText('Kaufpreis')] }));
    const field = context.register(context.obj({ T: pdfText('Bank'), FT: 'Sig', Lock }));
    catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [field] }));
  });
  const referencesOf = async (options: { field?: string }) => {
    const signed = await signPdf(original, { identity, ...options });
    expect(await pdfsigVerdicts(signed)).toEqual(['Signature is Valid.']);
    return /\/Reference .*?endobj/s.exec(decodeLatin1(signed.subarray(original.length)))?.[0];
  };
  expect(await referencesOf({ field: 'Bank' })).toMatch(
    /\/FieldMDP\s.*\/Action \/Include\s+\/Fields \[ <[\dA-F]+> \].*\/Data \d+ 0 R/s,
  );
  expect(await referencesOf({})).toBeUndefined();
});

const locked = async (userPassword: string) =>
  encryptWithPassword(await makeFile(), { userPassword, ownerPassword: 'Chef', permissions: DEFAULT_PERMISSIONS });

function withHiddenPage(): Uint8Array {
  const objects = { 1: catalog(), 2: '<</Type/Pages/Kids[3 0 R]/Count 1>>', 3: page() };
  const unlisted = `3 0 obj\n${page().replace('4 0 R', '9 0 R')}\nendobj\n`;
  return encodeLatin1(appendRevision('%PDF-1.7\n', objects, { unlisted }));
}

const dynamicForm = () =>
  makeFile(({ catalog, context }) => {
    catalog.set(PDFName.of('NeedsRendering'), context.obj(true));
    catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [], XFA: context.register(context.stream('<xdp/>')) }));
  });

test.each<[string, () => Uint8Array | Promise<Uint8Array>, string]>([
  ['a password', () => locked('geheim'), 'Geschützte Dokumente'],
  ['restrictions', () => locked(''), 'Geschützte Dokumente'],
  ['a password and a signature', async () => signedWhileEncrypted(await locked('geheim')), 'keine weitere hinzufügen'],
  ['a dynamic form', dynamicForm, 'dynamisches XFA-Formular'],
  ['a hidden twin of the page', withHiddenPage, 'mehrere Fassungen'],
])('a document with %s is refused', async (_, make, message) => {
  await expect(signPdf(await make(), { identity })).rejects.toThrow(message);
});

test('a chain too long for its place is refused', async () => {
  const chain = Array(20).fill(identity.certificate);
  await expect(signPdf(await makeFile(), { identity: { ...identity, chain } })).rejects.toThrow(
    'zu lang für den Platz',
  );
});

test('a second signature takes the mark of PDF/UA away and says so', async () => {
  const notes: string[] = [];
  const options = { identity, note: (text: string) => notes.push(text) };
  const once = await signPdf(await makeFile(claimPdfUa), options);
  expect([readConformanceClaims(await loadPdf(once)), notes]).toEqual([['PDF/UA-1'], []]);
  const twice = await signPdf(once, options);
  expect([readConformanceClaims(await loadPdf(twice)), notes.length]).toEqual([[], 1]);
});

test('a damaged file is mended before its first signature, never after it', async () => {
  const damage = (bytes: Uint8Array) => encodeLatin1(decodeLatin1(bytes).replace(/\d+(\s+%%EOF\s*)$/, '3$1'));
  const signed = await signPdf(damage(await makeFile()), { identity });
  expect(await readSignatures(signed)).toMatchObject([{ integrity: { ok: true }, coversWholeFile: true }]);
  await expect(signPdf(damage(signed), { identity })).rejects.toThrow('keine Änderungen anhängen');
});

test('validation data behind a signature are recognised in a file with object streams', async () => {
  const signed = await signPdf(await makeFile(), { identity });
  const extended = await appendToPdf(signed, ({ catalog, context }) => catalog.set(PDFName.of('DSS'), context.obj({})));
  expect(await readSignatures(extended)).toMatchObject([{ archivalOnlyAfter: true }]);
});

test('the signatures of an encrypted file are read with their texts', async () => {
  const signed = await signedWhileEncrypted(await locked('geheim'));
  const extended = await appendToPdf(
    signed,
    ({ catalog, context }) => catalog.set(PDFName.of('DSS'), context.obj({})),
    'geheim',
  );
  const expected = { field: 'Feld', reason: 'Geprüft', integrity: { ok: true } };
  expect(await readSignatures(signed, 'geheim')).toMatchObject([{ ...expected, coversWholeFile: true }]);
  expect(await readSignatures(extended, 'geheim')).toMatchObject([{ ...expected, archivalOnlyAfter: true }]);
});

/** As other programs do it. */
async function signedWhileEncrypted(bytes: Uint8Array): Promise<Uint8Array> {
  const addField = ({ catalog, context }: PDFDocument) => {
    const value = context.register(context.obj({ ...PLACEHOLDERS, Reason: pdfText('Geprüft') }));
    const field = context.register(context.obj({ FT: 'Sig', T: pdfText('Feld'), V: value }));
    catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [field] }));
  };
  const { digest, fill } = prepareByteRange(await appendToPdf(bytes, addField, 'geheim'), bytes.length);
  return fill(await buildSignedData(identity, await digest('SHA-256')));
}
