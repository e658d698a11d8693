import { expect, test } from 'vitest';
import { registerDraftEditor, reopenDrafts } from './open-drafts.ts';

const editor = (name: string, writeClosed: (documentId: string, record: unknown) => unknown) =>
  registerDraftEditor({ name, writeClosed, isTyping: () => false, write: async () => {}, discard: () => {} });

test('what was on its way is written again one after another, also when an editor of it loads late', async () => {
  const written: unknown[] = [];
  editor('pages', async (_, record) => {
    await new Promise((done) => setTimeout(done, 20));
    written.push(record);
  });
  const closed = [
    { name: 'pages', record: 'delete page 1' },
    { name: 'late', record: 'write on the new page 1' },
    { name: 'pages', record: 'delete that' },
  ];
  reopenDrafts('doc', {}, closed);
  await expect.poll(() => written).toHaveLength(1);
  editor('late', (_, record) => void written.push(record));
  await expect.poll(() => written).toEqual(closed.map(({ record }) => record));
});
