/*
 * Sends PDFs built in memory through `runAction` and checks the bytes, notes and errors that come
 * back. `letter` supplies the usual input, which a test varies through a callback before it is
 * saved, and `run` puts a single file through a list of steps. The results are loaded again to
 * check their structure, or their text is read through the renderer. The notes are German
 * sentences compared word for word in many places, so a change of wording in a step shows up here.
 */
import { type PDFDocument, PDFString, StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { listLinks } from '../annotations/links/links.ts';
import { readConformanceClaims } from '../checks/conformance-claims.ts';
import { formula, makeForm } from '../forms/fields/fields-fixture.ts';
import { scannedPdf } from '../ocr/scan-fixture.ts';
import { withRenderDocument } from '../pages/with-render-document.ts';
import { pageAnnots } from '../pdf/annotations/annotation-look.ts';
import { attachFile, listEmbeddedFiles } from '../pdf/attachments/embedded-files.ts';
import { createPdf, loadPdf, savePdf } from '../pdf/document.ts';
import { encryptWithPassword } from '../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../pdf/encryption/protection-record.ts';
import { entryAt } from '../pdf/objects/dict-entries.ts';
import { readOutline } from '../pdf/outline/outline.ts';
import { decodePdfText } from '../pdf/pdf-strings.ts';
import { ONLY_FIELDS } from '../pdf/xfa/hidden-pages.ts';
import { makeXfaForm } from '../pdf/xfa/xfa-fixture.ts';
import { addRedactionMark } from '../protection/redaction/redaction-marks.ts';
import { CROPPED_TEXT_WARNING } from '../protection/sanitising/cropped-text.ts';
import { createBatchContext } from './batch-context.ts';
import { type BatchSuccess, runAction } from './run-action.ts';
import type { StepConfig } from './step-config.ts';
import { BUILT_IN_ACTIONS } from './stored-actions.ts';

/**
 * Shared by all tests. The one with the scan calls `finish` on it, and later tests go on using the
 * same context.
 */
const context = createBatchContext();

/**
 * Page one has a heading at size 26 above body text at 11 and a web address; page two is blank.
 * Bookmarks, links and blank pages each find something in it, so changing sizes, text or page
 * count affects many expectations below.
 */
async function letter(change?: (doc: PDFDocument) => unknown): Promise<Uint8Array> {
  const doc = await createPdf();
  const font = await doc.embedFont(StandardFonts.Helvetica);
  const page = doc.addPage([595, 842]);
  page.drawText('Einleitung', { x: 60, y: 760, size: 26, font });
  const lines = ['Mehr dazu steht auf www.example.org und', 'in den Unterlagen, die wir geschickt haben.'];
  page.drawText(lines.join('\n'), { x: 60, y: 700, size: 11, lineHeight: 14, font });
  doc.addPage([595, 842]);
  // Awaited because some callbacks return the promise of an attachment or a mark, which must be
  // done before the document is saved.
  await change?.(doc);
  return savePdf(doc);
}

const locked = async (userPassword: string) =>
  encryptWithPassword(await letter(), { userPassword, ownerPassword: 'Chef', permissions: DEFAULT_PERMISSIONS });

/**
 * The cast holds for successes only. A failed file comes back as an object with `error`, which the
 * test of dynamic forms relies on. The folder in the name is there to show that `{datei}` prints
 * `a.pdf` alone.
 */
const run = async (bytes: Uint8Array, ...steps: StepConfig[]) =>
  (await runAction([{ name: 'Ordner/a.pdf', bytes }], steps, context))[0] as BatchSuccess;

/**
 * The renderer counts pages from 1, while `getPage` of the PDF library used elsewhere in these
 * tests counts from 0.
 */
const firstPageText = (bytes: Uint8Array) =>
  withRenderDocument(context, bytes, async (proxy) => {
    const { items } = await (await proxy.getPage(1)).getTextContent();
    // Items without `str` carry no text and become empty strings. Joining them leaves runs of
    // spaces, so expectations should allow for more than one.
    return items.map((item) => ('str' in item ? item.str : '')).join(' ');
  });

test('each step works on what the one before left, and the input stays as it is', async () => {
  // Two kinds of attachment: `a.txt` is embedded in the document, whereas `b.csv` is merely named
  // by a pin on the page, without data. The note lists both, but `listEmbeddedFiles` finds one.
  const input = await letter((doc) => {
    doc.setAuthor('Erika');
    attachFile(doc, 'a.txt', new Uint8Array(3));
    const pin = { Subtype: 'FileAttachment', Rect: [500, 700, 510, 720], FS: { F: PDFString.of('b.csv') } };
    doc.getPage(0).node.addAnnot(doc.context.register(doc.context.obj(pin)));
  });
  // A real copy. Compared with itself, an input changed in place would still pass.
  const copy = input.slice();
  // The order shows in the result: the blank page goes first, so the numbers read `1/1` and not
  // `1/2`. The watermark without a text prints ENTWURF, and the one with a single space leaves
  // nothing behind it, as the end of the page text shows.
  const { bytes, notes } = await run(
    input,
    { id: 'blankPages' },
    { id: 'bookmarks' },
    { id: 'links' },
    { id: 'pageNumbers', text: '{datei} {seite}/{seiten}' },
    { id: 'watermark' },
    { id: 'watermark', text: ' ' },
    { id: 'sanitize' },
  );
  expect(notes).toEqual(['Als leer weggelassen: Seite 2.', 'Das Dokument behält seine Anlagen: a.txt, b.csv.']);
  const doc = await loadPdf(bytes);
  expect(readOutline(doc).map(({ title }) => title)).toEqual(['Einleitung']);
  expect(listLinks(doc)).toHaveLength(1);
  expect(doc.getAuthor()).toBeUndefined();
  expect(listEmbeddedFiles(doc)).toHaveLength(1);
  expect(await firstPageText(bytes)).toMatch(/ a\.pdf 1\/1\s+ENTWURF$/);
  expect(input).toEqual(copy);

  // Feeds the finished result in again, so the page already carries numbers from the first pass.
  const numberedTwice = await run(bytes, { id: 'pageNumbers' });
  expect(numberedTwice.notes.join()).toContain('Eine Seite hatte schon Kopf- oder Fußzeilen von Parvela.');
});

// The IBAN stands at the foot of page two, where the default numbers land. The same letter without
// it gives no note, and neither does a text of one space over the IBAN.
test('page numbers over the footer of a letter are named', async () => {
  const bank = await letter((doc) =>
    doc.getPage(1).drawText('IBAN DE89 3704 0044 0532 0130 00', { x: 220, y: 30, size: 8 }),
  );
  const numbers = { id: 'pageNumbers' } as const;
  expect((await run(bank, numbers)).notes).toEqual(['Die Seitenzahlen stehen über anderem Text, zuerst auf Seite 2.']);
  expect((await run(await letter(), numbers)).notes).toEqual([]);
  expect((await run(bank, { ...numbers, text: ' ' })).notes).toEqual([]);
});

test('pages that were named before others went are those of the original', async () => {
  // Stands in for the recognition: it names page 1 and returns the bytes unchanged. It is set in a
  // copy of the context, so the shared one keeps its own.
  const ocr: typeof context.ocr = async (bytes, note) => {
    note('Nicht lesbar: Seite 1.');
    return bytes;
  };
  const files = [{ name: 'a.pdf', bytes: await letter() }];
  // The order of steps matters: page 1 is named first and page 2 dropped afterwards, which is what
  // brings the closing note about the original's numbering.
  const [result] = await runAction(files, [{ id: 'ocr' }, { id: 'blankPages' }], { ...context, ocr });
  expect((result as BatchSuccess).notes).toEqual([
    'Nicht lesbar: Seite 1.',
    'Als leer weggelassen: Seite 2.',
    'Diese Seitenzahlen gelten für das Original.',
  ]);
});

test('a scan ends searchable and as PDF/A, without its blank page', async () => {
  const scan = await scannedPdf([{ lines: ['Rechnung vom Montag', 'Betrag dankend erhalten'] }, { lines: [] }]);
  // `finally` calls `finish` even when the run fails, and passes its result or error on.
  const { bytes } = await run(scan, ...BUILT_IN_ACTIONS[0].steps).finally(context.finish);
  const doc = await loadPdf(bytes);
  expect([doc.getPageCount(), readConformanceClaims(doc)]).toEqual([1, ['PDF/A-2b']]);
  expect(await firstPageText(bytes)).toContain('Rechnung');
});

test.each(['ocr', 'links', 'sanitize'] as const)('a bad file fails alone in %s', async (id) => {
  // One locked file, 40 bytes that are no PDF, and a letter reduced to its first page, so that it
  // has nothing to report. All three share a name, so the results can only be told apart by
  // position. The last must succeed although two failed before it.
  const inputs = [await locked('geheim'), new Uint8Array(40), await letter((doc) => doc.removePage(1))];
  const files = inputs.map((bytes) => ({ name: 'a.pdf', bytes }));
  expect(await runAction(files, [{ id }], context)).toMatchObject([
    { error: 'Die Datei ist geschützt. Erst öffnen und den Kennwortschutz entfernen.' },
    { error: expect.stringContaining('beschädigt') },
    { notes: [] },
  ]);
});

test.each(['watermark', 'pageNumbers', 'blankPages'] as const)('%s refuses a dynamic form', async (id) => {
  expect(await run(await makeXfaForm(), { id })).toMatchObject({ error: ONLY_FIELDS });
});

test('the result says what only the original still has', async () => {
  // A signature field with a value dictionary is enough here; nothing is actually signed.
  const signed = await letter(({ catalog, context }) => {
    const V = context.register(context.obj({ Type: 'Sig', ByteRange: [0, 1, 2, 3] }));
    catalog.set(context.obj('AcroForm'), context.obj({ Fields: [{ FT: 'Sig', T: PDFString.of('s'), V }] }));
  });
  const invoice = await letter((doc) => attachFile(doc, 'factur-x.xml', new Uint8Array(3)));
  expect((await run(signed, { id: 'watermark' })).notes.join()).toContain('Signaturen');
  expect((await run(signed, { id: 'sanitize' }, { id: 'pdfa' })).notes.join()).toContain('keine Signaturen mehr');
  expect((await run(await locked(''), { id: 'watermark' })).notes.join()).toContain('nicht mehr geschützt');
  // The scan above becomes PDF/A-2b, this one PDF/A-3b: part 3 of the standard is the one that
  // admits embedded files of any type, and the XML of the invoice has to stay in.
  const archived = await run(invoice, { id: 'pdfa' });
  const kept = await loadPdf(archived.bytes);
  expect([readConformanceClaims(kept), listEmbeddedFiles(kept).map(({ name }) => name)]).toEqual([
    ['PDF/A-3b'],
    ['factur-x.xml'],
  ]);
  expect(archived.notes.join()).toContain('Daten der E-Rechnung');
  // The counterpart to the invoice: an ordinary attachment must not bring up the note about
  // invoice data.
  const withNote = await letter((doc) => attachFile(doc, 'Notiz.txt', new Uint8Array(3)));
  expect((await run(withNote, { id: 'pdfa' })).notes.join()).not.toContain('E-Rechnung');
  expect((await run(withNote, { id: 'sanitize' })).notes).toEqual(['Das Dokument behält seine Anlagen: Notiz.txt.']);
  expect((await run(invoice, { id: 'sanitize' })).notes).toEqual(['Die Daten der E-Rechnung (XML) bleiben enthalten.']);
  // Cutting off the last 40 bytes damages the end of the file. The run still succeeds, and says so
  // in a note.
  expect((await run((await letter()).slice(0, -40), { id: 'watermark' })).notes.join()).toContain('Das Ende der Datei');
  const order = await makeForm([{ name: 'a' }, { name: 'Summe', rules: formula('a * 2') }]);
  for (const id of ['sanitize', 'pdfa'] as const)
    expect((await run(order, { id })).notes.join()).toContain('rechnet im Ergebnis nicht mehr');
  // The mark covers the heading at y 760 but is never applied. In the next document the crop box
  // ends at y 100, so the text at 700 and 760 lies outside the visible page.
  const marked = await letter((doc) => addRedactionMark(doc, 0, { rect: [50, 750, 200, 790] }, { reason: '' }));
  const cropped = await letter((doc) => doc.getPage(0).setCropBox(0, 0, 300, 100));
  expect((await run(cropped, { id: 'pdfa' })).notes).toContain(CROPPED_TEXT_WARNING);
  expect((await run(marked, { id: 'sanitize' })).notes.join()).toContain(
    'Schwärzungen markiert, aber nicht angewendet',
  );
});

test('an archived letter keeps what was noted on an attached file', async () => {
  const pinned = await letter((doc) => {
    // Streams in a PDF must be indirect objects, so the data is registered and the file dictionary
    // refers to it.
    const data = doc.context.register(doc.context.stream('12,90', { Type: 'EmbeddedFile' }));
    const file = { Type: 'Filespec', F: PDFString.of('Beleg.csv'), EF: { F: data } };
    const pin = { Type: 'Annot', Subtype: 'FileAttachment', Rect: [500, 700, 510, 720], F: 4, FS: file };
    const Contents = PDFString.of('Beleg fehlt noch');
    doc.getPage(0).node.addAnnot(doc.context.register(doc.context.obj({ ...pin, Contents })));
  });
  const { bytes, notes } = await run(pinned, { id: 'pdfa' });
  // Exactly one annotation with the text may remain: the note survives while its attached file
  // stays behind in the original.
  const comments = pageAnnots((await loadPdf(bytes)).getPage(0)).map((annot) =>
    decodePdfText(entryAt(annot, 'Contents')),
  );
  expect(comments).toEqual(['Beleg fehlt noch']);
  expect(notes.join()).toContain('Anlagen stehen nur im Original');
});

test('a cancel leaves no result for the file that it interrupts', async () => {
  const bytes = await letter();
  const files = ['a', 'b', 'c'].map((name) => ({ name, bytes }));
  // Links the two callbacks: progress writes the label and the cancel check reads it. Once it says
  // `b: Wasserzeichen`, `a` is finished, `b` is interrupted and `c` never gets a result. If the
  // step were labelled differently, the check would never be true and all three files would come
  // back.
  let label = '';
  const results = await runAction(
    files,
    BUILT_IN_ACTIONS[2].steps,
    context,
    (progress) => {
      label = progress.label;
    },
    () => label === 'b: Wasserzeichen',
  );
  expect(results.map(({ name }) => name)).toEqual(['a']);
});
