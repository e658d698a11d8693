/*
 * Runs exports through `runExport` on documents opened from bytes and checks which toasts or
 * errors they leave. The callback that would make the file mostly returns a tiny blob of a chosen
 * type, so that the type, the typed pages and the document decide what is said. The toast store is
 * shared, which is why it is emptied before toasts are counted. Notes on a redaction or a crop may
 * come after `runExport` has resolved and are polled for; the others are there once it resolves.
 */
import { expect, test } from 'vitest';
import { addStickyNote } from '../../annotations/builders/add-annotations.ts';
import { blankPages } from '../../annotations/comment-fixture.ts';
import { modifyPdf } from '../../pdf/document.ts';
import { addRedactionMark } from '../../protection/redaction/redaction-marks.ts';
import { CROPPED_TEXT_WARNING } from '../../protection/sanitising/cropped-text.ts';
import { toastStore } from '../../ui/notify.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
import { registerFinding } from '../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { closeDocument } from '../../workspace/files/saving/close-document.ts';
import { blobOf, ExportRefusal } from '../export-job.ts';
import { exportStore, runExport } from './export-run.ts';

test('an export says that the text found in a scan is not in the document yet, but not of pictures', async () => {
  const id = (await openDocumentBytes('Scan.pdf', await makeForm()))!;
  const text = 'Der gefundene Text steht noch nicht im Dokument.';
  const found = {};
  registerFinding({
    // Nothing here takes the registration back, so it answers for this document alone and the
    // documents of the later tests have no finding.
    found: (documentId) => (documentId === id ? found : undefined),
    title: '',
    text,
    take: async () => true,
  });
  const noticesOf = async (type: string) => {
    toastStore.setState({ toasts: [] });
    await runExport(id, 'Exportieren', '', async () => ({ name: 'Scan', blob: blobOf('x', type) }));
    return toastStore.getState().toasts.map((toast) => toast.text);
  };
  expect(await noticesOf('image/png')).toEqual([]);
  // The finding's own text comes first and the sentence about the file behind it, in one toast.
  expect(await noticesOf('text/plain')).toEqual([`${text} In der exportierten Datei fehlt er auch.`]);
  await runExport(id, 'Exportieren', '', async () => {
    throw new ExportRefusal('Keine Tabellen.');
  });
  // A refusal doesn't reject: its reasons become the errors of the document, with the finding's
  // text behind them, since the missing text may be why there are no tables.
  expect(exportStore.getState()[id]?.errors).toEqual(['Keine Tabellen.', text]);
});

test('an export to Word says that the texts of notes are missing, one of other pages does not', async () => {
  // The 1 is an index and means the second page, while typed pages count from 1. The note needs
  // contents, because one without any loses nothing in a text file.
  const pages = await modifyPdf(await blankPages(), (doc) =>
    addStickyNote(doc, 1, [50, 50], { color: [1, 1, 0], contents: 'Stimmt das?' }),
  );
  const id = (await openDocumentBytes('Brief.pdf', pages))!;
  const noticesOf = async (pageText: string, type: string) => {
    toastStore.setState({ toasts: [] });
    await runExport(id, 'Exportieren', pageText, async () => ({ name: 'Brief', blob: blobOf('x', type) }));
    return toastStore.getState().toasts.length;
  };
  // The two exports run one after the other, so each counts its own toasts. All pages include the
  // note on page 2, page "1" doesn't.
  expect([await noticesOf('', 'text/rtf'), await noticesOf('1', 'text/rtf')]).toEqual([1, 0]);
  // A PDF keeps what is written in its notes, so nothing is missing from it.
  expect(await noticesOf('', 'application/pdf')).toBe(0);
});

test('an export to PDF says that text outside the crop goes along, one to Word does not', async () => {
  const pages = await modifyPdf(await blankPages(), (doc) => {
    const page = doc.getPage(0);
    page.drawText('Geheim', { x: 20, y: 20 });
    // The crop reaches from 100 to 150 both ways, so the text that starts at 20, 20 lies outside
    // it.
    page.setCropBox(100, 100, 50, 50);
  });
  const id = (await openDocumentBytes('Befund.pdf', pages))!;
  toastStore.setState({ toasts: [] });
  // Both types go into the same toast list: the single warning expected below also shows that the
  // RTF file added none.
  for (const type of ['text/rtf', 'application/pdf'])
    await runExport(id, 'Exportieren', '', async () => ({ name: 'Befund', blob: blobOf('x', type) }));
  // It comes beside the file, which doesn't wait for it.
  const notices = () => toastStore.getState().toasts.map((toast) => toast.text);
  await expect.poll(notices).toEqual([CROPPED_TEXT_WARNING]);
});

test('an export of text says that what is marked for redaction can still be read, one of other pages does not', async () => {
  const pages = await modifyPdf(await blankPages(), (doc) =>
    addRedactionMark(doc, 1, { rect: [50, 50, 90, 70] }, { reason: '' }),
  );
  const id = (await openDocumentBytes('Akte.pdf', pages))!;
  toastStore.setState({ toasts: [] });
  // Only one of the three may give the note: a picture shows no text to read, and just one of the
  // other two exports takes the marked page.
  for (const [pageText, type] of [
    ['1', 'text/rtf'],
    ['', 'image/png'],
    ['2', 'application/pdf'],
  ])
    await runExport(id, 'Exportieren', pageText, async () => ({ name: 'Akte', blob: blobOf('x', type) }));
  // Text and button label are joined, so that one pattern can check both; a toast without an
  // action would end in "undefined".
  const notices = () => toastStore.getState().toasts.map((toast) => `${toast.text} ${toast.action?.label}`);
  await expect.poll(notices).toEqual([expect.stringMatching(/erst markiert.*Jetzt anwenden$/)]);
});

test.each([
  {
    ends: 'closing the document',
    // Closing aborts the export through the store's subscription. As the document is gone by then,
    // `runExport` passes the error on and the task tells of it; after an abort by the person it
    // returns quietly.
    end: (id: string) => closeDocument(id),
    told: ['„Exportieren“ ist abgebrochen, weil Bericht.pdf geschlossen ist.'],
  },
  { ends: 'the person', end: (id: string) => exportStore.getState()[id]?.running?.abort(), told: [] },
])('an export that $ends ends tells of it only if nobody asked for that', async ({ end, told }) => {
  const id = (await openDocumentBytes('Bericht.pdf', await blankPages()))!;
  toastStore.setState({ toasts: [] });
  // Stands for a long export: it reports progress once, then waits until its signal aborts and
  // fails with the reason.
  const running = runExport(id, 'Exportieren', '', async (job) => {
    job.onProgress?.(0.5);
    await new Promise((done) => job.signal?.addEventListener('abort', done));
    throw job.signal?.reason;
  });
  // The listener is added in the same turn as the progress is reported, so once 0.5 shows, the
  // abort can't come too early to be heard.
  await expect.poll(() => exportStore.getState()[id]?.progress).toBe(0.5);
  await end(id);
  await running;
  expect(toastStore.getState().toasts.map(({ text }) => text)).toEqual(told);
});
