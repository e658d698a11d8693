/*
 * Sends documents through loading, changing and saving, then loads the result again or searches
 * its bytes as Latin-1 text. Damaged or unusual input is made by saving without object streams,
 * which leaves the objects readable, and replacing parts of that text before it is loaded.
 * Encrypted input comes from the library's own `save`, because `savePdf` writes without
 * encryption.
 */
import { type PDFDocument, PDFHexString, PDFName, PDFRawStream, PDFString, StandardFonts } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../formats/bytes.ts';
import { createPdf, isEncryptedPdf, loadPdf, modifyPdf, savePdf, wasEncrypted } from './document.ts';
import { pdfDocumentCache } from './document-cache.ts';
import { PasswordError, PdfError } from './pdf-error.ts';
import { decodePdfText, pdfText } from './pdf-strings.ts';

async function samplePdf(): Promise<PDFDocument> {
  const doc = await createPdf();
  doc.addPage([200, 200]).drawText('Hallo');
  doc.setTitle('Befund (vertraulich) \\ Müller');
  doc.catalog.set(PDFName.of('Lang'), PDFString.of('de-DE'));
  return doc;
}

/** Written by the library itself, with object streams: what most encrypted files look like. */
async function encryptedByOthers(userPassword: string): Promise<Uint8Array> {
  const doc = await samplePdf();
  // A hex string beside the literal string in Lang, so both notations have to come out decrypted.
  doc.catalog.set(PDFName.of('Level'), PDFHexString.fromText('geheim'));
  // With an empty `userPassword` the file is still encrypted but opens without a question.
  doc.encrypt({ userPassword, ownerPassword: 'chef', permissions: { copying: false } });
  return doc.save({ useObjectStreams: true });
}

test('a new document names the program, and saving it again leaves its description alone', async () => {
  const first = await savePdf(await samplePdf());
  const info = (doc: PDFDocument) => [doc.getProducer(), doc.getCreator(), doc.getTitle(), doc.getCreationDate()];
  const doc = await loadPdf(first);
  expect(doc.getProducer()).toBe('Parvela');
  // `createPdf` sets both dates from one `now`, and loading with `updateMetadata: false` must not
  // renew either of them.
  expect(doc.getModificationDate()).toEqual(doc.getCreationDate());
  expect(info(await loadPdf(await modifyPdf(first, () => {})))).toEqual(info(doc));
});

test('a failed change gives its own error and no document', async () => {
  const bytes = await savePdf(await samplePdf());
  // `modifyPdf` awaits the change outside the error handling of `loadPdf`, so this message arrives
  // untranslated and `savePdf` is never reached.
  const change = () => Promise.reject(new Error('Zeile nicht gefunden'));
  await expect(modifyPdf(bytes, change)).rejects.toThrow('Zeile nicht gefunden');
});

describe('encrypted documents', () => {
  test('are known to have been encrypted after they were opened', async () => {
    const doc = await createPdf();
    doc.addPage();
    expect(wasEncrypted(await loadPdf(await savePdf(doc)))).toBe(false);
    doc.encrypt({ userPassword: 'auf' });
    // The library's own flag is false once the document is decrypted; `wasEncrypted` then relies
    // on what `encryptionOf` finds for the context.
    expect(wasEncrypted(await loadPdf(await doc.save(), 'auf'))).toBe(true);
  });

  test('open with their password and keep title, language and every text', async () => {
    const bytes = await encryptedByOthers('offen');
    // The outer load gets no password, so it succeeds only if the saved file no longer needs one.
    const doc = await loadPdf(await modifyPdf(bytes, () => {}, 'offen'));
    expect(doc.getTitle()).toBe('Befund (vertraulich) \\ Müller');
    expect(doc.getLanguage()).toBe('de-DE');
    expect(decodePdfText(doc.catalog.get(PDFName.of('Level')))).toBe('geheim');
    expect(doc.isEncrypted).toBe(false);
  });

  test('with only an owner password open without a question', async () => {
    const bytes = await encryptedByOthers('');
    expect(await isEncryptedPdf(bytes)).toBe(true);
    expect((await loadPdf(bytes)).getLanguage()).toBe('de-DE');
    expect(await isEncryptedPdf(await modifyPdf(bytes, () => {}))).toBe(false);
  });

  test('say whether a password is missing or wrong', async () => {
    const bytes = await encryptedByOthers('offen');
    const error = (password?: string) => loadPdf(bytes, password).catch((reason: PasswordError) => reason);
    // Without a password `loadPdf` falls back to an empty one, which `readableError` counts as
    // missing; any other text that fails counts as wrong.
    expect(await error()).toMatchObject({ wrong: false, message: 'Dieses Dokument ist mit einem Kennwort geschützt.' });
    expect(await error('falsch')).toMatchObject({ wrong: true, message: 'Das Kennwort stimmt nicht.' });
    expect(await error()).toBeInstanceOf(PasswordError);
  });
});

test('everyone who only looks shares one parsed document, and a wrong password is not remembered', async () => {
  const bytes = await encryptedByOthers('offen');
  // The cache attaches its clean-up before it awaits the load, so the failed entry is gone by the
  // time this rejection arrives and the next call parses anew.
  await expect(pdfDocumentCache(bytes, 'falsch')).rejects.toThrow('Das Kennwort stimmt nicht.');
  const doc = await pdfDocumentCache(bytes, 'offen');
  expect(await pdfDocumentCache(bytes, 'offen')).toBe(doc);
  // A slice holds equal bytes but is another object, and so another key in the cache.
  expect(await pdfDocumentCache(bytes.slice(), 'offen')).not.toBe(doc);
});

test('what is no PDF fails with a German sentence', async () => {
  await expect(loadPdf(encodeLatin1('Das ist ein Brief.'))).rejects.toThrow(PdfError);
  await expect(loadPdf(encodeLatin1('Das ist ein Brief.'))).rejects.toThrow('kein gültiges PDF');
});

test('deleted content leaves the file; what only an unreadable object names stays', async () => {
  const doc = await samplePdf();
  const { context } = doc;
  // Streams can't be packed into object streams, and these are uncompressed, so their words can be
  // searched for in the saved bytes.
  const inner = context.register(context.stream('verwaist'));
  // Only `outer` names `inner`. Deleting the entry Old therefore has to remove a chain of two
  // objects, not just the one it points to.
  const outer = context.register(context.obj({ inner }));
  const kept = context.register(context.stream('gebraucht'));
  doc.catalog.set(PDFName.of('Old'), outer);
  const broken = context.register(context.obj({ Kept: kept, Ascent: 12345 }));
  doc.catalog.set(PDFName.of('Broken'), broken);
  // The replacement is as long as the number, five characters, so no byte offset in the file
  // shifts. It makes the object unreadable, and its reference to `kept` then stands only in raw
  // bytes.
  const text = decodeLatin1(await doc.save({ useObjectStreams: false })).replace('12345', '--345');

  const saved = decodeLatin1(await modifyPdf(encodeLatin1(text), (loaded) => loaded.catalog.delete(PDFName.of('Old'))));
  expect(saved).not.toContain('verwaist');
  expect(saved).toContain('gebraucht');
});

test('a stream whose length stands elsewhere may contain the word "stream"', async () => {
  const doc = await samplePdf();
  const { context } = doc;
  // The text of the stream below is 29 bytes long; this object takes over as its length once the
  // text is patched.
  const length = context.register(context.obj(29));
  const note = context.register(PDFRawStream.of(context.obj({}), encodeLatin1('stream: Datenstream (Entwurf)')));
  doc.catalog.set(PDFName.of('Note'), note);
  doc.catalog.set(PDFName.of('After'), context.register(context.obj({ Text: pdfText('danach') })));
  const text = decodeLatin1(await doc.save({ useObjectStreams: false }));
  const indirect = text.replace('/Length 29', `/Length ${length}`);
  // Had the replacement found nothing, the checks below would pass without testing an indirect
  // length.
  expect(indirect).not.toBe(text);

  const loaded = await loadPdf(encodeLatin1(indirect));
  expect(loaded.getPageCount()).toBe(1);
  const stream = loaded.context.lookup(loaded.catalog.get(PDFName.of('Note'))) as PDFRawStream;
  expect(decodeLatin1(stream.contents)).toBe('stream: Datenstream (Entwurf)');
  // This object was registered after the stream, so it shows that parsing went on behind the
  // stream's true end.
  expect(loaded.context.lookup(loaded.catalog.get(PDFName.of('After')))).toBeDefined();
});

test('pages are found, and the right one removed, where the page tree is written wrongly', async () => {
  const doc = await createPdf();
  // The widths tell the pages apart after one is removed.
  for (const size of [100, 200, 300]) doc.addPage([size, size]);
  const text = decodeLatin1(await doc.save({ useObjectStreams: false }));
  // The line break in the search text keeps "/Type /Pages" from being hit. Pages and catalog lose
  // their type, and the tree claims one page where there are three.
  const broken = text.replaceAll('/Type /Page\n', '').replace('/Type /Catalog\n', '').replace('/Count 3', '/Count 1');
  // The index counts from zero, so this removes the page 200 wide.
  const saved = await modifyPdf(encodeLatin1(broken), (loaded) => loaded.removePage(1));
  expect((await loadPdf(saved)).getPages().map((page) => page.getWidth())).toEqual([100, 300]);
});

test.each(['A', 'B'])('PDF/A-1%s forbids object streams, and a document that claims it gets none', async (level) => {
  const doc = await samplePdf();
  const claim = '<rdf:Description xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/"><pdfaid:part>1</pdfaid:part>';
  // `savePdf` decides by the part alone, so both levels must give the same result.
  const packet = `${claim}<pdfaid:conformance>${level}</pdfaid:conformance></rdf:Description>`;
  const metadata = doc.context.stream(packet, { Type: 'Metadata', Subtype: 'XML' });
  doc.catalog.set(PDFName.of('Metadata'), doc.context.register(metadata));
  // Registered last, so it has the highest object number.
  const dropped = doc.context.register(PDFString.of('nobody refers to this'));
  const saved = decodeLatin1(await savePdf(doc));
  expect(saved).not.toContain('/ObjStm');
  // Size is the highest object number plus one. If the dropped object had number 9, the highest
  // left is 8 and Size is 9; had it been kept, Size would be 10.
  expect(saved).toContain(`/Size ${dropped.objectNumber}\n`);
});

describe('forms', () => {
  async function formPdf(): Promise<Uint8Array> {
    const doc = await createPdf();
    const page = doc.addPage();
    const form = doc.getForm();
    for (const name of ['Ort', 'Name']) {
      const field = form.createTextField(name);
      field.addToPage(page, { width: 200, height: 20, font: doc.embedStandardFont(StandardFonts.Helvetica) });
      field.setText(name);
    }
    return savePdf(doc);
  }

  test('keep XFA data when their fields are only looked at', async () => {
    const withXfa = await modifyPdf(await formPdf(), ({ catalog, context }) =>
      catalog.getOrCreateAcroForm().dict.set(PDFName.of('XFA'), context.register(context.stream('<xdp/>'))),
    );
    // `getForm` is where the library would remove XFA data if the document weren't loaded with
    // `preserveXFA`.
    const saved = await modifyPdf(withXfa, (doc) => doc.getForm().getFields());
    expect((await loadPdf(saved)).getForm().hasXFA()).toBe(true);
  });

  test('show letters that Helvetica lacks, and redraw only the changed field', async () => {
    const bytes = await formPdf();
    const before = await loadPdf(bytes);
    const after = await loadPdf(await modifyPdf(bytes, (doc) => doc.getForm().getTextField('Ort').setText('Łódź')));
    const appearance = (doc: PDFDocument, name: string) => {
      const stream = doc.getForm().getTextField(name).acroField.getWidgets()[0].getNormalAppearance();
      return doc.context.lookup(stream) as PDFRawStream;
    };
    // The field was made with Helvetica, so another font in the resources of its appearance proves
    // that it was redrawn.
    expect(String(appearance(after, 'Ort').dict.lookup(PDFName.of('Resources')))).toContain('Manrope');
    const chinese = await loadPdf(await modifyPdf(bytes, (doc) => doc.getForm().getTextField('Ort').setText('北京')));
    // For these characters the field is left without an appearance, and NeedAppearances asks the
    // reader to draw it.
    expect(chinese.getForm().getTextField('Ort').acroField.getWidgets()[0].getAppearances()).toBeUndefined();
    expect(String(chinese.getForm().acroForm.dict)).toContain('/NeedAppearances true');
    // Equal bytes show that the untouched field kept its old drawing.
    expect(appearance(after, 'Name').contents).toEqual(appearance(before, 'Name').contents);
  });
});
