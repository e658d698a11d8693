import { expect, test } from 'vitest';
import { toastStore } from '../../ui/notify.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
import { registerFinding } from '../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { blobOf, ExportRefusal } from '../export-job.ts';
import { exportStore, runExport } from './export-run.ts';

test('an export says that the text found in a scan is not in the document yet, but not of pictures', async () => {
  const id = (await openDocumentBytes('Scan.pdf', await makeForm()))!;
  const text = 'Der gefundene Text steht noch nicht im Dokument.';
  const found = {};
  registerFinding({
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
  expect(await noticesOf('text/plain')).toEqual([`${text} In der exportierten Datei fehlt er auch.`]);
  await runExport(id, 'Exportieren', '', async () => {
    throw new ExportRefusal('Keine Tabellen.');
  });
  expect(exportStore.getState()[id]?.errors).toEqual(['Keine Tabellen.', text]);
});
