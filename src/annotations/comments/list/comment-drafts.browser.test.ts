/*
 * Runs comment drafts against a real PDF that is opened in the document store. The tests put typed
 * text into the drafts with keepCommentDraft, let writeDrafts write it, and then look at what is
 * left as a draft and what the document or the toasts show. The store is shared, so it is emptied
 * after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { toastStore } from '../../../ui/notify.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { makeForm } from '../../../workspace/documents/fixtures/form.ts';
import { hasDraft, writeDrafts } from '../../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { addComment, deleteComment } from '../comment-commands.ts';
import { listComments } from '../list-comments.ts';
import { keepCommentDraft } from './comment-drafts.ts';

test('a reply to a comment that is gone is handed back once', async () => {
  const id = (await openDocumentBytes('Vertrag.pdf', await makeForm()))!;
  await addComment(id, 1, [100, 700], 'Stimmt das?');
  const [comment] = await listComments(getDocument(id)!.proxy);
  keepCommentDraft(id, { mode: 'reply', text: 'Ja, seit Mai', comment });
  await deleteComment(id, comment);
  // Emptied after the deletion, so that only toasts from writing the drafts are counted.
  toastStore.setState({ toasts: [] });
  // The first round drops the draft as it hands the text back, so the second finds nothing and
  // adds no toast.
  for (const _ of [1, 2]) await writeDrafts(id);
  expect(hasDraft(id)).toBe(false);
  expect(toastStore.getState().toasts.map(({ tone, text }) => [tone, text.includes('„Ja, seit Mai“')])).toEqual([
    ['info', true],
  ]);
});

afterEach(() => documentStore.setState({ docs: [], active: null }));

test('a reply and a new wording that are only typed are written before the document is saved', async () => {
  const id = (await openDocumentBytes('Vertrag.pdf', await makeForm()))!;
  await addComment(id, 1, [100, 700], 'Stimmt das?');
  await addComment(id, 1, [100, 600], 'Zu teuer');
  // Asks for the proxy each time, because listComments keeps one list for each proxy and an old
  // one would show the old comments.
  const listed = () => listComments(getDocument(id)!.proxy);
  const [question, price] = await listed();

  // An edit that still has the comment's own wording isn't a draft.
  keepCommentDraft(id, { mode: 'edit', text: price.contents, comment: price });
  expect(hasDraft(id)).toBe(false);
  keepCommentDraft(id, { mode: 'edit', text: 'Viel zu teuer', comment: price });
  // The space at the end is typed on purpose: the reply is written trimmed, as "Ja."
  keepCommentDraft(id, { mode: 'reply', text: 'Ja. ', comment: question });
  expect(hasDraft(id)).toBe(true);
  await writeDrafts(id);
  expect(hasDraft(id)).toBe(false);
  expect(
    (await listed()).map(({ contents, replies }) => [contents, ...replies.map((reply) => reply.contents)]),
  ).toEqual([['Stimmt das?', 'Ja.'], ['Viel zu teuer']]);
});
