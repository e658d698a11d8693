/** An office file is picked, becomes a tab of its own and says what was made of it. */

import { afterAll, expect, test } from 'vitest';
import { docx, wordParagraph, wordText } from '../src/convert/fixture.ts';
import { closeBrowser, openFiles, openProgram } from './program.ts';

afterAll(closeBrowser);

test('a Word file opens as a PDF tab with its notice; a broken one says why not', async () => {
  const { context, page } = await openProgram();
  // The type is left empty, as browsers do for files they don't know, so the program has to
  // recognise Word by name or content.
  const word = (name: string, bytes: Uint8Array) => ({ name, mimeType: '', buffer: Buffer.from(bytes) });
  await openFiles(page, word('Brief.docx', docx({ body: wordParagraph(wordText('Guten Tag')) })));
  await page.getByRole('tab', { name: 'Brief.pdf' }).waitFor();
  await page.getByText('Aus Word umgewandelt').waitFor();
  await page.locator('.textLayer').getByText('Guten Tag').waitFor();

  // The wait starts together with the click; begun afterwards, it could miss the event.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.locator('header').getByRole('button', { name: 'Öffnen' }).click(),
  ]);
  // A hundred zero bytes are no ZIP archive, which every .docx is.
  await chooser.setFiles(word('Kaputt.docx', new Uint8Array(100)));
  await page.getByText('Kaputt.docx: Die Datei ist kein Word-Dokument (.docx).').waitFor();
  // The one tab is "Brief.pdf"; the broken file must not leave an empty one.
  await expect.poll(() => page.getByRole('tab').count()).toBe(1);
  await context.close();
});
