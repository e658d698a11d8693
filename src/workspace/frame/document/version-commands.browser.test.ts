/*
 * Opens form bytes as documents, edits them to fill the undo history, then runs openVersion and
 * restoreVersion against the shared document store. The first test follows the file name and
 * handle across a redaction; the other two follow protection and confidentiality into the document
 * that is opened. Results are read back from the stores, because the commands themselves return
 * nothing. The edits have to come first, since the versions are taken from the undo history.
 */
import { afterEach, expect, test } from 'vitest';
import { DEFAULT_PERMISSIONS } from '../../../pdf/encryption/protection-record.ts';
import { documentStore, getDocument } from '../../documents/document-store.ts';
import { editDocument, replaceDocumentBytes } from '../../documents/edit-document.ts';
import { makeForm } from '../../documents/fixtures/form.ts';
import { shouldKeepLocally } from '../../documents/recovery/session.ts';
import { undoEdit } from '../../documents/undo.ts';
import { sessionVersions } from '../../documents/versions/version-entries.ts';
import type { FileHandle } from '../../files/file-handle.ts';
import { openDocumentBytes } from '../../files/open-document.ts';
import { recentStore } from '../../files/recent/recent-store.ts';
import { openVersion, restoreVersion } from './version-commands.ts';

const addPage = (id: string) => editDocument(id, 'Leere Seite', (doc) => void doc.addPage([100, 100]));
/**
 * Versions come newest first, so the last one is the state before the first edit. Without an edit
 * there is no entry to return.
 */
const oldestVersion = (id: string) => sessionVersions(getDocument(id)!.name, getDocument(id)!.undo).at(-1)!;
const newestDocument = () => documentStore.getState().docs.at(-1)!;

// The store outlives a single test, so the documents are cleared before the next one starts.
afterEach(() => documentStore.setState({ docs: [], active: null }));

test('a state from before redacting goes neither by the redacted name nor into the redacted file', async () => {
  const [original, redacted] = [{ name: 'Akte.pdf' }, { name: 'Akte (geschwärzt).pdf' }] as FileHandle[];
  const id = (await openDocumentBytes(original.name, await makeForm(), { handle: original }))!;
  await addPage(id);
  await replaceDocumentBytes(id, await makeForm(), 'Schwärzen', undefined, { name: redacted.name, handle: redacted });
  await addPage(id);
  // Cuts the ending that starts with ' (F' and leaves ' (geschwärzt)' in place. Three edits give
  // three entries, and the two states from before the redaction carry the old name.
  const names = sessionVersions(redacted.name, getDocument(id)!.undo).map(({ fileName }) => fileName.split(' (F')[0]);
  expect(names).toEqual(['Akte (geschwärzt)', 'Akte', 'Akte']);

  await restoreVersion(getDocument(id)!, oldestVersion(id));
  expect(getDocument(id)).toMatchObject({ name: original.name, handle: original });
  await undoEdit(id);
  expect(getDocument(id)).toMatchObject({ name: redacted.name, handle: redacted });
});

test('an earlier state of a protected document opens protected, and the device keeps no copy', async () => {
  const id = (await openDocumentBytes('Befund.pdf', await makeForm()))!;
  await addPage(id);
  await openVersion(getDocument(id)!, oldestVersion(id));
  expect(shouldKeepLocally(newestDocument())).toBe(true);

  const protection = { userPassword: 'geheim', ownerPassword: 'geheim', permissions: DEFAULT_PERMISSIONS };
  // The protection is put straight on the record and nothing is encrypted, so the undo states stay
  // plain.
  documentStore.getState().patch(id, { protection });
  await openVersion(getDocument(id)!, oldestVersion(id));
  expect(newestDocument().protection).toBe(protection);
  expect(shouldKeepLocally(newestDocument())).toBe(false);
});

test('what is taken from a protected document stays out of recovery and of the recent list', async () => {
  // No protection is set here: the confidential option has to suffice by itself.
  await openDocumentBytes('Anlage.pdf', await makeForm(), { dirty: true, confidential: true });
  expect(shouldKeepLocally(newestDocument())).toBe(false);
  await recentStore.getState().remember(newestDocument());
  expect(recentStore.getState().items.map(({ name }) => name)).not.toContain('Anlage.pdf');
});
