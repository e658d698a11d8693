/*
 * Changes or deletes content in an opened form and checks whether the person is told that the old
 * words stay readable. The first test also searches the bytes themselves, signed and unsigned, and
 * then a share copy, which must not hold them. The second makes its change through input that is
 * still pending, which `currentBytes` writes into the document. Toasts sit in a store that the
 * tests share, so each one empties it at the end.
 */
import { expect, test } from 'vitest';
import { indexOfText, toHex } from '../../formats/bytes.ts';
import { survivors } from '../../protection/secrets-fixture.ts';
import { createShareCopy } from '../../protection/sharing/share-copy.ts';
import { DEFAULT_POLICY } from '../../protection/sharing/sharing-policy.ts';
import { toastStore } from '../../ui/notify.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { makeForm, typeInto } from '../../workspace/documents/fixtures/form.ts';
import { addDrawing } from '../../workspace/documents/pending-input.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { addComment, deleteComment } from './comment-commands.ts';
import { listComments } from './list-comments.ts';

test.each([true, false])(
  'what a deleted comment said is told to stay in a signed file (%s), but not in a copy',
  async (signed) => {
    const id = (await openDocumentBytes('Vertrag.pdf', await makeForm({ signed })))!;
    await addComment(id, 1, [100, 100], 'Quelle');
    await deleteComment(id, (await listComments(getDocument(id)!.proxy))[0]);
    const { bytes } = getDocument(id)!;
    // The text is stored as hex digits of two bytes per letter, so "Qu" is 00510075. Putting 00
    // before each byte works only for plain ASCII words.
    const spelt = toHex(new TextEncoder().encode('Quelle')).replace(/../g, '00$&');
    // Hex digits may be written in either case: the "l" is 006c or 006C.
    const holds = [spelt, spelt.toUpperCase()].some((word) => indexOfText(bytes, word) >= 0);
    const isTold = toastStore
      .getState()
      .toasts.some(({ text }) => text.includes('bleibt in der signierten Datei lesbar'));
    // Both must agree with `signed`: words that stay without a notice fail, and so does a notice
    // without such words.
    expect([holds, isTold]).toEqual([signed, signed]);
    const copy = await createShareCopy(bytes, undefined, DEFAULT_POLICY);
    expect(await survivors(copy.bytes, ['Quelle'])).toEqual([]);
    toastStore.setState({ toasts: [] });
  },
);

test.each(['entry', 'comment'])('the same is told when an %s is changed or deleted on the page', async (kind) => {
  const id = (await openDocumentBytes('Vertrag.pdf', await makeForm({ signed: true })))!;
  const isTold = () =>
    toastStore.getState().toasts.some(({ text }) => text.includes('bleibt in der signierten Datei lesbar'));
  await addComment(id, 1, [100, 100], 'Quelle');
  const record = getDocument(id)!;
  // Writes the added comment out first, so that the deletion below is a change of its own; adding
  // alone must not bring the notice.
  await currentBytes(record);
  expect(isTold()).toBe(false);
  const [comment] = await listComments(record.proxy);
  if (kind === 'entry') await typeInto(record.proxy, 'name', 'Grace');
  else addDrawing(record.proxy, { id: comment.id, deleted: true, pageIndex: 0, popupRef: '' });
  await currentBytes(record);
  expect(isTold()).toBe(true);
  toastStore.setState({ toasts: [] });
});
