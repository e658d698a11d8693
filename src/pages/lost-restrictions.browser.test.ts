import { afterEach, expect, test } from 'vitest';
import { encryptWithPassword } from '../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../pdf/encryption/protection-record.ts';
import { promptStore } from '../ui/prompt-store.ts';
import { documentStore, getDocument } from '../workspace/documents/document-store.ts';
import { editDocument } from '../workspace/documents/edit-document.ts';
import { makeForm } from '../workspace/documents/fixtures/form.ts';
import { openDocumentBytes } from '../workspace/files/open-document.ts';
import { confirmLostRestrictions } from './lost-restrictions.ts';
import { itemsOfDocument, lostLocks } from './merge/merge-items.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

test('a lock against changes is named before new files are made without it, also after an edit', async () => {
  const form = await makeForm();
  const permissions = { ...DEFAULT_PERMISSIONS, modifying: false };
  const locked = await encryptWithPassword(form, { ownerPassword: 'geheim', permissions });
  const [id, free] = [await openDocumentBytes('Vertrag.pdf', locked), await openDocumentBytes('Brief.pdf', form)];
  expect(await confirmLostRestrictions(free!)).toBe(true);
  await editDocument(id!, 'Seite', (doc) => doc.addPage());
  const asked = confirmLostRestrictions(id!);
  await expect.poll(() => promptStore.getState().confirm).toBeTruthy();
  promptStore.getState().confirm!.resolve('cancel');
  expect(await asked).toBe(false);
  expect(lostLocks(await itemsOfDocument(getDocument(id!)!))).toContain('Vertrag.pdf');
  expect(lostLocks(await itemsOfDocument(getDocument(free!)!))).toBe('');
});
