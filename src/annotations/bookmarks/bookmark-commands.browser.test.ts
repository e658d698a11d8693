/*
 * Runs bookmark and link commands on opened documents and reads the outcome from the saved bytes.
 * Two tests play a crash: they copy the recorded drafts, open the original bytes as a second
 * document and hand it the copies, so whatever shows up there can only come from the drafts. The
 * last one checks which headings become bookmarks and what the message says about the rest.
 */
import { expect, test } from 'vitest';
import { loadPdf, modifyPdf } from '../../pdf/document.ts';
import { readOutline, writeOutline } from '../../pdf/outline/outline.ts';
import { toastStore } from '../../ui/notify.ts';
import { openTestDocument } from '../../viewer/view-fixture.tsx';
import { closedDrafts } from '../../workspace/documents/closed-drafts.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { draftRecords, reopenDrafts, writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { blankPages } from '../comment-fixture.ts';
import { deleteLink, retargetLink } from '../links/link-commands.ts';
import { addLink, listLinks } from '../links/links.ts';
import { addBookmark, bookmarkHeadings, editBookmark } from './bookmark-commands.ts';
import { outlineFromHeadings } from './headings.ts';
import { draftTitle } from './title-draft.ts';

/**
 * Titles of the top level only, then the targets of all links, read from the bytes the document
 * has now.
 */
async function marksOf(id: string) {
  const doc = await loadPdf(getDocument(id)!.bytes);
  return [readOutline(doc).map(({ title }) => title), listLinks(doc).map(({ target }) => target)];
}

test('changes of bookmarks and links that no copy held are made again after a crash', async () => {
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    writeOutline(doc, outlineFromHeadings(['Miete', 'Kaution'].map((title, page) => ({ title, page, level: 1 }))));
    for (const page of [0, 1]) addLink(doc, page, [10, 10, 90, 30], { kind: 'uri', uri: 'https://alt.de/' });
  });
  const { id } = await openTestDocument(bytes);
  const [first, second] = listLinks(await loadPdf(bytes));
  // A path lists the indexes down the tree. Moving down returns the new one, [1], which the
  // renaming has to use.
  expect(await editBookmark(id, 'Verschieben', { title: 'Miete' }, [0], { kind: 'down' })).toEqual([1]);
  await editBookmark(id, 'Umbenennen', { title: 'Miete' }, [1], { kind: 'rename', title: 'Pacht' });
  await deleteLink(id, 'Link löschen', first);
  await retargetLink(id, 'Link ändern', second, { kind: 'uri', uri: 'https://neu.de/' });
  // "Miete" went below "Kaution" and was then renamed; of the two links only the second is left,
  // with its new target.
  const changed = [['Kaution', 'Pacht'], [{ kind: 'uri', uri: 'https://neu.de/' }]];
  expect(await marksOf(id)).toEqual(changed);
  // A copy, as storage would hold it, which later changes to the first document can't reach.
  const kept = structuredClone(closedDrafts(id, 0));

  const { id: again } = await openTestDocument(bytes);
  reopenDrafts(again, {}, kept);
  await writeDrafts(again);
  expect(await marksOf(again)).toEqual(changed);
});

test('a title that was being typed is that of its bookmark after a crash, also if the bookmark was new', async () => {
  const bytes = await blankPages();
  const { id } = await openTestDocument(bytes);
  expect(await addBookmark(id)).toEqual([0]);
  // Only notes what is being typed; the bookmark in the document is still called "Seite 1".
  draftTitle(id, { path: [0], shown: 'Seite 1', typed: 'Miete' });
  // The first part holds the adding of the bookmark, the second the unfinished title. The title
  // needs the bookmark to exist, so both are handed over together.
  const [kept, typing] = structuredClone([closedDrafts(id, 0), draftRecords(id)!] as const);

  const { id: again } = await openTestDocument(bytes);
  reopenDrafts(again, typing, kept);
  // Nothing here asks for the drafts to be written, so the test waits until the title arrives.
  // Afterwards no draft may be left.
  await expect.poll(async () => (await marksOf(again))[0]).toEqual(['Miete']);
  expect(draftRecords(again)).toBeNull();
});

test('the sections of a contract get bookmarks however small their headings are; of other small ones the person learns', async () => {
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    const lines = ['Sie ist bis zum dritten Werktag zu zahlen.', 'Sie beträgt drei Kaltmieten und wird verzinst.'];
    const page = doc.addPage([595, 842]);
    page.drawText('Mietvertrag', { x: 60, y: 700, size: 20 });
    for (const [index, title] of ['§ 1 Miete', 'Kaution'].entries()) {
      // "§ 1 Miete" has size 10 like the text below it and still counts, by its section sign.
      // "Kaution" has 12.5, larger than the text but far below the title's 20, and is the one the
      // message counts as left out.
      page.drawText(title, { x: 60, y: 640 - 100 * index, size: 10 + 2.5 * index });
      page.drawText(lines[index], { x: 60, y: 600 - 100 * index, size: 10 });
      page.drawText(lines[index], { x: 60, y: 586 - 100 * index, size: 10 });
    }
  });
  const { id } = await openTestDocument(bytes);
  await bookmarkHeadings(id);
  const [{ title, children }] = readOutline(await loadPdf(getDocument(id)!.bytes));
  expect([title, children.map((child) => child.title)]).toEqual(['Mietvertrag', ['§ 1 Miete']]);
  expect(toastStore.getState().toasts.at(-1)?.text).toBe(
    '2 Lesezeichen angelegt. Kleinere Überschriften ohne Lesezeichen: 1.',
  );
});
