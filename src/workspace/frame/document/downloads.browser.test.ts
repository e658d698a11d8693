/*
 * Runs download commands from all over the program while the browser refuses to make an object
 * URL, and checks that people learn of it. Each case opens its own form document, empties the
 * toast store, makes `URL.createObjectURL` throw and then runs its command with the document's id.
 * What counts is the toast store afterwards: one error about the download, and no message of
 * success beside it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { saveAttachment } from '../../../annotations/attachments/attachment-commands.ts';
import { exportComments } from '../../../annotations/comments/exchange/exchange-commands.ts';
import { downloadCopy } from '../../../annotations/review/review-commands.ts';
import { downloadAction, downloadResults } from '../../../batch/dialog/file-commands.ts';
import { blobOf } from '../../../export/export-job.ts';
import { runExport } from '../../../export/panel/export-run.ts';
import { exportFormData } from '../../../forms/exchange/form-data-commands.ts';
import { splitDocument } from '../../../pages/split/split-command.ts';
import { shareDocument } from '../../../protection/sharing/share-document.ts';
import { toastStore } from '../../../ui/notify.ts';
import { getDocument } from '../../documents/document-store.ts';
import { makeForm } from '../../documents/fixtures/form.ts';
import { openDocumentBytes } from '../../files/open-document.ts';

// Gives back the real `console.error` and `URL.createObjectURL`, so the next case opens its
// document undisturbed.
afterEach(() => vi.restoreAllMocks());

const result = { name: 'Brief.pdf', bytes: new Uint8Array(1), notes: [] };

// The first entry of a row fills the `%s` of the test's name. Commands that need no open document
// ignore the id.
test.each<[string, (id: string) => unknown]>([
  [
    'an export',
    (id) => runExport(id, 'Exportieren', '', async () => ({ name: 'a.txt', blob: blobOf('a', 'text/plain') })),
  ],
  ['the comments', (id) => exportComments(id, 'csv')],
  ['the comments for other programs', (id) => exportComments(id, 'xfdf')],
  ['the form data', (id) => exportFormData(getDocument(id)!, 'json')],
  ['an attachment', () => saveAttachment('Anlage.txt', new Uint8Array(1))],
  ['a copy for the reviewers', (id) => downloadCopy(id, 'Prüfexemplar verschicken', 'zur Prüfung')],
  ['the parts', (id) => splitDocument(id, { parts: [{ pages: [0], name: 'Teil.pdf' }] }, 'zip')],
  ['a shared copy', (id) => shareDocument(id, 'download', { recipient: '' })],
  ['an action', () => downloadAction({ name: 'Archiv', steps: [] })],
  ['the results of an action', () => downloadResults([result])],
])('%s that can’t be downloaded is reported as such, and not as done', async (_, download) => {
  const id = (await openDocumentBytes('Antrag.pdf', await makeForm()))!;
  // Notices left by opening or by an earlier case would spoil the exact comparison at the end.
  toastStore.setState({ toasts: [] });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() => {
    throw new RangeError('Out of memory');
  });
  // A command that let the error through would fail here, before any notice is compared.
  await download(id);
  const notices = toastStore.getState().toasts.map(({ tone, text }) => `${tone}: ${text}`);
  expect(notices).toEqual([expect.stringMatching(/^error: .*Die Datei ließ sich nicht herunterladen\./)]);
});
