import { expect, test } from 'vitest';
import { indexOfText, toHex } from '../../formats/bytes.ts';
import { survivors } from '../../protection/secrets-fixture.ts';
import { createShareCopy } from '../../protection/sharing/share-copy.ts';
import { DEFAULT_POLICY } from '../../protection/sharing/sharing-policy.ts';
import { toastStore } from '../../ui/notify.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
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
    const spelt = toHex(new TextEncoder().encode('Quelle')).replace(/../g, '00$&');
    const holds = [spelt, spelt.toUpperCase()].some((word) => indexOfText(bytes, word) >= 0);
    const isTold = toastStore
      .getState()
      .toasts.some(({ text }) => text.includes('bleibt in der signierten Datei lesbar'));
    expect([holds, isTold]).toEqual([signed, signed]);
    const copy = await createShareCopy(bytes, undefined, DEFAULT_POLICY);
    expect(await survivors(copy.bytes, ['Quelle'])).toEqual([]);
    toastStore.setState({ toasts: [] });
  },
);
