/** Searching as a person does: in a document while it changes, and in folders. */

import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { chooseFiles, closeBrowser, makePdf, openFiles, openProgram } from './program.ts';

/**
 * Temporary folders made by the tests, kept at module level so that the hook below can remove them
 * even when a test stops half way.
 */
const folders: string[] = [];

afterAll(async () => {
  // The browser goes first, so that no page still works with a folder while it is being removed.
  await closeBrowser();
  await Promise.all(folders.map((folder) => rm(folder, { recursive: true })));
});

/**
 * Writes the files below a fresh temporary folder and returns its path. Keys are relative paths
 * and may name subfolders.
 */
async function makeFolder(files: Record<string, Uint8Array>): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'parvela-'));
  folders.push(folder);
  for (const [path, bytes] of Object.entries(files)) {
    // The trailing '..' gives the parent of the file: for 'Belege/Rechnung.pdf' that is Belege,
    // for 'kaputt.pdf' the folder itself. With recursive, a directory that exists already is no
    // error.
    await mkdir(join(folder, path, '..'), { recursive: true });
    await writeFile(join(folder, path), bytes);
  }
  return folder;
}

/**
 * The text given here ends up in the lines of the pages ('Betrag 2023, Seite 3'), which tells two
 * files apart that have the same name on disk.
 */
const pdf = async (text: string, pages: number) => (await makePdf(text, pages)).buffer;

const panel = (page: Page) => page.getByRole('region', { name: 'Suchen' });

async function searchFor(page: Page, text: string) {
  await page.keyboard.press('Control+f');
  // The keyboard types into whatever has the focus, so letters sent before the field has it would
  // go elsewhere.
  await page.locator('[aria-label="Suchbegriff"]:focus').waitFor();
  await page.keyboard.type(text);
}

/** The chosen match on the page, with the line it stands in. */
async function chosenMatch(page: Page) {
  // A mark lies inside the element of its text line, so the parent's text is the whole line.
  const match = page.locator('.textLayer .highlight.selected');
  await match.waitFor();
  return { text: await match.textContent(), line: await match.locator('..').textContent() };
}

test('two folders with a file of the same name lead to two documents, each at its place', async () => {
  const first = await makeFolder({
    'Belege/Rechnung.pdf': await pdf('Betrag 2023', 3),
    'Belege/Rechnung.xml': Buffer.from('<Invoice/>'),
  });
  const second = await makeFolder({
    'Belege/Rechnung.pdf': await pdf('Betrag 2024', 3),
    'kaputt.pdf': Buffer.from('%PDF-1.7 nichts'),
  });
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Brief.pdf'));
  await page.getByRole('navigation', { name: 'Seitenleiste' }).getByRole('button', { name: 'Suchen' }).click();
  await page.locator('[aria-label="Suchbegriff"]:focus').waitFor();
  await chooseFiles(page, first, () => panel(page).getByRole('radio', { name: 'Ordner' }).click());
  await searchFor(page, 'seite 3');
  // The term is in lower case and the pages say 'Seite 3', so the hit also shows that case doesn't
  // matter. Of three pages only the last one matches.
  await panel(page).getByText('1 Treffer auf 1 Seite in 1 Datei').waitFor();
  await panel(page).getByText('Nicht durchsucht: Rechnung.xml').waitFor();
  await panel(page).getByRole('button', { name: 'Betrag 2023' }).click();
  expect(await chosenMatch(page)).toEqual({ text: 'Seite 3', line: 'Betrag 2023, Seite 3' });

  // The term isn't typed again: changing the folder alone has to start a new search. The file with
  // a PDF header and nothing usable after it is counted as unreadable and doesn't stop the others.
  await chooseFiles(page, second, () => panel(page).getByRole('button', { name: 'Ändern' }).click());
  await panel(page).getByText('1 Treffer auf 1 Seite in 1 Datei. Eine Datei ließ sich nicht lesen.').waitFor();
  const hit = panel(page).getByRole('button', { name: 'Betrag 2024' });
  await hit.click();
  // Brief.pdf and the two files named Rechnung.pdf make three tabs. A program that knew documents
  // by name alone would stay at two.
  await expect.poll(() => page.getByRole('tab').count()).toBe(3);
  expect(await chosenMatch(page)).toEqual({ text: 'Seite 3', line: 'Betrag 2024, Seite 3' });

  // Once more: the document is there already.
  await page.getByRole('tab', { name: 'Brief.pdf' }).click();
  await hit.click();
  // The title is awaited before the tabs are counted, because the count is three already before
  // the click takes effect.
  await expect.poll(() => page.title()).toBe('Rechnung.pdf · Parvela');
  await expect.poll(() => page.getByRole('tab').count()).toBe(3);
  expect(errors).toEqual([]);
});

test('an edit renews list and marks but leaves the view where it is', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf', 20));
  await searchFor(page, 'vertrag');
  // The file name stands once on each page, so match n is on page n. The numbers below rest on
  // that.
  await panel(page).getByText('20 Treffer auf 20 Seiten, 1 von 20 markiert').waitFor();
  const pageField = page.getByRole('toolbar').getByRole('textbox');
  await pageField.fill('15');
  await pageField.press('Enter');
  const marks = page.locator('.page[data-page-number="15"] .highlight');
  await marks.waitFor();

  await page.getByRole('button', { name: 'Eigenschaften' }).click();
  await page.getByLabel('Autor').fill('Ada');
  await page.getByRole('region', { name: 'Eigenschaften' }).getByRole('button', { name: 'Speichern' }).click();
  await page.getByText('Eigenschaften gespeichert.').waitFor();
  // Page 15 had marks before the edit too. Only when this element is gone does waiting for them
  // tell something about the renewed page.
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  await marks.waitFor();
  await expect.poll(() => pageField.inputValue()).toBe('15');

  // The next match is the nearest one, not the first of the document.
  await page.keyboard.press('F3');
  // Counted on from the first match, this would be 2 of 20.
  await panel(page).getByText('15 von 20 markiert').waitFor();
  // Without a mouse, the way on to the page isn't through all hits.
  await page.keyboard.press('Control+f');
  await page.locator('[aria-label="Suchbegriff"]:focus').waitFor();
  await page.keyboard.press('Escape');
  await page.locator('.pv-viewer:focus').waitFor();
  expect(errors).toEqual([]);
});

test('in a window zoomed so far that the panel covers the pages, Escape shows the match behind it', async () => {
  const { page, errors } = await openProgram({ viewport: { width: 683, height: 384 } });
  await openFiles(page, await makePdf('Vertrag.pdf', 3));
  await searchFor(page, 'Seite 3');
  await panel(page).getByText('1 von 1 markiert').waitFor();
  await page.keyboard.press('Escape');
  // The panel has to go by itself here, while at the usual window size a chosen match can be read
  // with the panel still open.
  await panel(page).waitFor({ state: 'detached' });
  expect((await chosenMatch(page)).text).toBe('Seite 3');
  await page.locator('.pv-viewer:focus').waitFor();
  expect(errors).toEqual([]);
});
