import { expect, test } from 'vitest';
import { loadPdf, modifyPdf } from '../../pdf/document.ts';
import { promptStore } from '../../ui/prompt-store.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { setEntries } from '../appearances/annotation-entries.ts';
import { listPageAnnotations } from '../builders/find-annotation.ts';
import { blankPages, COMMENT_KINDS } from '../comment-fixture.ts';
import { deleteComment, replyToComment, rewriteComments } from './comment-commands.ts';
import { listComments } from './list-comments.ts';

test.each([
  ['nothing', 4],
  ['everything', 64],
  ['its place', 128],
  ['its text', 512],
])('a comment with a lock on %s changes only after a question, once, and never on the page', async (lock, F) => {
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    COMMENT_KINDS['text box'](doc);
    for (const { dict } of listPageAnnotations(doc, 0)) setEntries(dict, { F });
  });
  const id = (await openDocumentBytes('Plan.pdf', bytes))!;
  const listed = () => listComments(getDocument(id)!.proxy);
  const isLocked = lock !== 'nothing';
  const [shown] = await (await getDocument(id)!.proxy.getPage(1)).getAnnotations();
  expect(shown.isEditable).toBe(!isLocked);

  const [comment] = await listed();
  await replyToComment(id, comment, 'Stimmt');
  for (const answer of isLocked ? ['leave', 'change'] : []) {
    const changing = rewriteComments(id, [comment], 'Neu');
    await expect.poll(() => promptStore.getState().confirm?.body).toContain('von Anna auf Seite 1');
    promptStore.getState().confirm!.resolve(answer);
    await changing;
    expect((await listed())[0].contents).toBe(answer === 'change' ? 'Neu' : 'Hallo');
  }
  await deleteComment(id, comment);
  expect(listPageAnnotations(await loadPdf(getDocument(id)!.bytes), 0)).toEqual([]);
});
