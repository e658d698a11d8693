/** Actions on many files and the watched folder in the running program. */

import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { chooseFiles, closeBrowser, downloaded, makePdf, openProgram } from './program.ts';

afterAll(closeBrowser);

async function openDraftAction(page: Page) {
  await page
    .getByRole('button', { name: /^Aktionen/ })
    .first()
    .click();
  const dialog = page.getByRole('dialog', { name: 'Aktionen' });
  await dialog.getByLabel('Aktion', { exact: true }).selectOption('Als Entwurf kennzeichnen');
  return { dialog, button: (name: string) => dialog.getByRole('button', { name, exact: true }) };
}

test('an own action runs over files of one name, and the archive holds both', async () => {
  const { page, context, errors } = await openProgram();
  const { dialog, button } = await openDraftAction(page);
  await button('Schritt hinzufügen').click();
  await page.getByRole('menuitem', { name: 'Komprimieren' }).click();
  await button('Komprimieren nach oben').click();
  await button('Als Aktion speichern').click();
  await dialog.getByLabel('Name der Aktion').fill('Scans archivieren');
  await page.keyboard.press('Enter');
  await button('Aktion „Scans archivieren (eigene)“ löschen').waitFor();

  const text = (name: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from('# Bericht') });
  const files = [text('Bericht.md'), await makePdf('Bericht.pdf', 2), text('Kaputt.pdf')];
  await chooseFiles(page, files, () => button('Dateien wählen').click());
  await button('Auf 3 Dateien anwenden').click();
  await page.getByText('2 von 3 Dateien bearbeitet.').first().waitFor();
  await dialog.getByRole('img', { name: 'fehlgeschlagen' }).waitFor();
  const archive = await downloaded(page, () => button('2 Dateien herunterladen (ZIP)').click());
  expect(Object.keys(unzipSync(archive.buffer))).toEqual(['Bericht.pdf', 'Bericht 2.pdf']);
  await button('Öffnen').click();
  await page.getByRole('tab').nth(1).waitFor();
  await page.locator('.textLayer').getByText('Seite 1 von 2').waitFor();
  await page.locator('.textLayer').getByText('ENTWURF').first().waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

test('a watch goes on without the dialog and leaves no timer behind', async () => {
  const { page, context, errors } = await openProgram();
  const pdf = (await makePdf('Post.pdf')) as { buffer: Buffer };
  await page.evaluate(
    async (bytes) => {
      const root = await navigator.storage.getDirectory();
      const folder = (name: string) => root.getDirectoryHandle(name, { create: true });
      Object.assign(window, {
        showDirectoryPicker: ({ mode }: { mode: string }) => folder(mode === 'read' ? 'Ein' : 'Aus'),
      });
      const writer = await (await (await folder('Ein')).getFileHandle('Post.pdf', { create: true })).createWritable();
      await writer.write(new Uint8Array(bytes));
      await writer.close();
    },
    [...pdf.buffer],
  );
  const { dialog, button } = await openDraftAction(page);
  await button('Eingangsordner').click();
  await button('Ausgangsordner').click();
  await dialog.getByRole('checkbox').check();
  await button('Überwachung starten').click();
  await button('Schließen').last().click();
  await page.getByRole('button', { name: 'Überwacht „Ein“' }).click();
  await dialog.getByRole('img', { name: 'bearbeitet' }).waitFor();
  const start = await page.evaluate(async () => {
    const output = await (await navigator.storage.getDirectory()).getDirectoryHandle('Aus');
    return (await (await output.getFileHandle('Post.pdf')).getFile()).slice(0, 5).text();
  });
  expect(start).toBe('%PDF-');
  const timers = () => page.workers().filter((worker) => worker.url().includes('tick-worker')).length;
  expect(timers()).toBe(1);
  await button('Überwachung beenden').click();
  await expect.poll(timers, { timeout: 20_000 }).toBe(0);
  expect(errors).toEqual([]);
  await context.close();
});
