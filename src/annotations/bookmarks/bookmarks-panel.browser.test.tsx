/*
 * Runs the bookmarks panel in a browser on real test documents and follows a title from the
 * keyboard into the PDF's outline. The tests are about timing: keys that come before the field
 * exists, a panel that is gone too early, a document that changes during typing, and focus that
 * moves on. Edits and loading are asynchronous, so results are polled for.
 */
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { modifyPdf } from '../../pdf/document.ts';
import { writeOutline } from '../../pdf/outline/outline.ts';
import { TooltipProvider } from '../../ui/controls/tooltip.tsx';
import { openTestDocument, type, until } from '../../viewer/view-fixture.tsx';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { blankPages } from '../comment-fixture.ts';
import { BookmarksPanel } from './bookmarks-panel.tsx';
import { outlineFromHeadings } from './headings.ts';

/**
 * Takes the record from the store, so the panel gets the new one whenever the document changes.
 */
function Panel({ id }: { id: string }) {
  const doc = documentStore(({ docs }) => docs.find((record) => record.id === id));
  return doc && <BookmarksPanel doc={doc} />;
}

/** Gives the panel's element. */
async function showPanelOf(bytes: Uint8Array) {
  const { id } = await openTestDocument(bytes);
  const host = document.createElement('div');
  document.body.append(host);
  const root = createRoot(host);
  onTestFinished(() => {
    root.unmount();
    host.remove();
  });
  root.render(
    <TooltipProvider>
      <Panel id={id} />
    </TooltipProvider>,
  );
  // `leave` empties the root but keeps it, so the cleanup can still unmount it.
  return { id, host, leave: () => root.render(null) };
}

/**
 * A row that is being renamed shows a field instead of this button and is missing from the list.
 */
const titlesIn = (host: HTMLElement) =>
  [...host.querySelectorAll('[role="treeitem"] button[title]')].map(({ textContent }) => textContent);

test('a new bookmark gets the title that is typed before its field is there', async () => {
  const { host } = await showPanelOf(await blankPages());
  const add = await until(() => host.querySelector<HTMLElement>('[aria-label="Lesezeichen hinzufügen"]'));
  add.click();
  // Sent in the same task as the click, so the field can't be there yet. The string is spread into
  // single letters, while "Enter" stays one key.
  for (const key of [...'Rechnung Öz', 'Enter'])
    add.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  await expect.poll(() => titlesIn(host)).toEqual(['Rechnung Öz']);
});

test('a new bookmark also gets its title when another document is shown before its field is there', async () => {
  const { id, host, leave } = await showPanelOf(await blankPages());
  const add = await until(() => host.querySelector<HTMLElement>('[aria-label="Lesezeichen hinzufügen"]'));
  add.click();
  // No Enter here: the title has to be taken over without the person ending it.
  for (const key of 'Rechnung') add.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  leave();
  // With the panel gone, the document itself is asked, through its current proxy on each try.
  await expect
    .poll(async () => (await getDocument(id)!.proxy.getOutline())?.map(({ title }) => title))
    .toEqual(['Rechnung']);
});

test('whoever types a title goes on typing when another tool is done with the document', async () => {
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    writeOutline(doc, outlineFromHeadings(['Miete', 'Kaution'].map((title, page) => ({ title, page, level: 1 }))));
  });
  const { id, host } = await showPanelOf(bytes);
  const titles = () => titlesIn(host);
  const titleButton = await until(() => host.querySelector<HTMLElement>('[title="Kaution"]'));
  titleButton.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  const field = () => host.querySelector<HTMLInputElement>('input:focus');
  await until(field);
  type('Bürg');
  // Changes the first title alone. The second row keeps path and title, by which the open field is
  // found again.
  await editDocument(id, 'Nummerieren', (doc) => {
    writeOutline(doc, outlineFromHeadings(['Pacht', 'Kaution'].map((title, page) => ({ title, page, level: 1 }))));
  });
  // Once "Pacht" shows, the rows are those of the new version, so the next letters test the field
  // that went on.
  await until(() => titles().includes('Pacht'));
  type('schaft');
  expect(field()?.value).toBe('Bürgschaft');
  field()!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  await expect.poll(titles).toEqual(['Pacht', 'Bürgschaft']);
});

test('whoever goes on to another field after naming a bookmark keeps the focus there', async () => {
  const { host } = await showPanelOf(await blankPages());
  const add = await until(() => host.querySelector<HTMLElement>('[aria-label="Lesezeichen hinzufügen"]'));
  const page = host.appendChild(document.createElement('input'));
  add.click();
  const title = await until(() => host.querySelector<HTMLInputElement>('[role="tree"] input:focus'));
  // Setting the value fires no input event, so the title must be read from the field when it loses
  // the focus.
  title.value = 'Akte 1';
  page.focus();
  await expect.poll(() => titlesIn(host)).toEqual(['Akte 1']);
  // The renamed row has to become the tree's current one first; checking the focus earlier could
  // miss that it is taken away.
  await expect.poll(() => host.querySelector('[role="treeitem"][tabindex="0"] [title="Akte 1"]')).toBeTruthy();
  expect(document.activeElement).toBe(page);
});
