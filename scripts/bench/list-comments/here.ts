/*
 * Opens the commented document with the program's code, lists its comments and puts them in thread
 * order. Opening and sorting are both part of the run.
 */
import { inThreadOrder } from '../../../src/annotations/comments/comment-item.ts';
import { listComments } from '../../../src/annotations/comments/list-comments.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { COMMENTS, commentedDocument } from './document.ts';

export async function prepare() {
  const bytes = await commentedDocument();
  return async () => {
    const proxy = await openRenderDocument(bytes);
    const { length } = inThreadOrder(await listComments(proxy));
    // Also catches a note that gets lost while the threads are sorted, as the count is taken
    // afterwards.
    if (length !== COMMENTS) throw new Error(`${length} comments`);
    setTimeout(() => proxy.loadingTask.destroy());
  };
}
