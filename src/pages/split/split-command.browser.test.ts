/*
 * Splits a document of 400 pages into 400 tabs twice, through the real stores: the first question
 * is cancelled, the second accepted and the source removed while tabs are still opening.
 */
import { afterEach, expect, test } from 'vitest';
import { savePdf } from '../../pdf/document.ts';
import { promptStore } from '../../ui/prompt-store.ts';
import { until } from '../../viewer/view-fixture.tsx';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { numberedPages } from '../pages-fixture.ts';
import { splitDocument } from './split-command.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

const openCount = () => documentStore.getState().docs.length;

test('hundreds of tabs open only when that is meant, and closing the document ends it', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(400))))!;
  const parts = Array.from({ length: 400 }, (_, index) => ({ name: `Teil ${index}.pdf`, pages: [index] }));
  const splitAndAnswer = async (answer: string) => {
    const splitting = splitDocument(id, { parts }, 'tabs');
    const { title, resolve } = await until(() => promptStore.getState().confirm);
    expect(title).toBe('400 Tabs öffnen?');
    resolve(answer);
    // Wrapped in an object, because an async function that returned the bare promise would make
    // its caller wait for the whole split.
    return { splitting };
  };
  await (await splitAndAnswer('cancel')).splitting;
  expect(openCount()).toBe(1);

  const { splitting } = await splitAndAnswer('tabs');
  await until(() => openCount() > 3);
  documentStore.setState(({ docs }) => ({ docs: docs.filter((doc) => doc.id !== id) }));
  await splitting;
  // The source is gone by now, so a run that had carried on to its end would leave exactly 400.
  expect(openCount()).toBeLessThan(400);
});
