/*
 * Opens freshly made PDFs through openDocumentBytes and checks what the user is told when a lock
 * against changes or a password protection doesn't carry over. The ids that come back lead to the
 * records in the shared document store, and the tests read returned sentences, the open prompt and
 * the confidential mark from there.
 */
import { afterEach, expect, test } from 'vitest';
import { encryptWithPassword } from '../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../pdf/encryption/protection-record.ts';
import { promptStore } from '../ui/prompt-store.ts';
import { documentStore, getDocument, isConfidential } from '../workspace/documents/document-store.ts';
import { editDocument } from '../workspace/documents/edit-document.ts';
import { makeForm } from '../workspace/documents/fixtures/form.ts';
import { openDocumentBytes } from '../workspace/files/open-document.ts';
import { confirmLostRestrictions, originOf, receivePages } from './lost-restrictions.ts';
import { itemsOfDocument, lostLocks } from './merge/merge-items.ts';

// Both tests use the same store, so documents left in it would still be open in the next one.
afterEach(() => documentStore.setState({ docs: [], active: null }));

test('a lock against changes is named before new files are made without it, also after an edit', async () => {
  const form = await makeForm();
  const permissions = { ...DEFAULT_PERMISSIONS, modifying: false };
  const locked = await encryptWithPassword(form, { ownerPassword: 'geheim', permissions });
  const [id, free] = [await openDocumentBytes('Vertrag.pdf', locked), await openDocumentBytes('Brief.pdf', form)];
  expect(await confirmLostRestrictions(free!)).toBe(true);
  await editDocument(id!, 'Seite', (doc) => doc.addPage());
  // Not awaited: the promise settles once the prompt is answered, and the answer comes from this
  // test itself two lines further down.
  const asked = confirmLostRestrictions(id!);
  await expect.poll(() => promptStore.getState().confirm).toBeTruthy();
  promptStore.getState().confirm!.resolve('cancel');
  expect(await asked).toBe(false);
  expect(lostLocks(await itemsOfDocument(getDocument(id!)!))).toContain('Vertrag.pdf');
  expect(lostLocks(await itemsOfDocument(getDocument(free!)!))).toBe('');
});

test('pages that come into a document without their protection are named, and the device keeps no copy of them', async () => {
  const form = await makeForm();
  const locked = await encryptWithPassword(form, {
    ownerPassword: 'geheim',
    permissions: { ...DEFAULT_PERMISSIONS, modifying: false },
  });
  const [plain, contract, file] = await Promise.all([
    openDocumentBytes('Brief.pdf', form),
    openDocumentBytes('Vertrag.pdf', locked),
    openDocumentBytes('Akte.pdf', form, {
      protection: { userPassword: 'geheim', ownerPassword: '', permissions: DEFAULT_PERMISSIONS },
    }),
  ]);
  const from = (id: string) => originOf(getDocument(id)!);
  // The target has a protection of its own, so there is nothing to report, although the origin is
  // locked.
  expect(receivePages(file!, from(contract!))).toBe('');
  expect(receivePages(plain!, from(contract!))).toContain('Vertrag.pdf ist gegen Änderungen gesperrt.');
  // Has to stand before the next call, which marks this same document as confidential.
  expect(isConfidential(getDocument(plain!)!)).toBe(false);
  expect(receivePages(plain!, from(file!))).toContain('unverschlüsselt');
  expect(isConfidential(getDocument(plain!)!)).toBe(true);
});
