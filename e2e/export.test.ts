/** The export panel: pictures with what was just typed, refusals, and the choices and profile after a restart. */

import { readFile } from 'node:fs/promises';
import { PDFDocument } from '@cantoo/pdf-lib';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { asFile, chooseFiles, closeBrowser, downloaded, makePdf, openFiles, openProgram, openTool } from './program.ts';

afterAll(closeBrowser);

async function openPanel(page: Page) {
  const panel = await openTool(page, 'Exportieren');
  const button = panel.getByRole('button', { name: 'Exportieren' });
  // Clicks only once the wait for the file is set up. Where a refusal is expected, click `button`
  // directly, as no file would come.
  const download = () => downloaded(page, () => button.click());
  return { panel, button, download };
}

test('pictures show what was typed and not saved; a wrong page range exports nothing', async () => {
  const form = await PDFDocument.create();
  // Only the first page gets a field, so typing may change its picture but not that of page 3.
  const pages = [1, 2, 3].map(() => form.addPage([300, 200]));
  form.getForm().createTextField('Name').addToPage(pages[0], { x: 20, y: 100, width: 250, height: 30 });
  const { context, page, errors } = await openProgram();
  await openFiles(page, asFile('Antrag.pdf', await form.save()));
  const { panel, button, download } = await openPanel(page);

  await panel.getByRole('textbox', { name: 'Seiten' }).fill('x');
  await button.click();
  await panel.getByRole('alert').waitFor();

  // The range is out of order on purpose: the pictures must come in the order typed, page 3 before
  // page 1.
  await panel.getByRole('textbox', { name: 'Seiten' }).fill('3, 1');
  // The pictures before typing are the measure for those after it.
  const empty = unzipSync((await download()).buffer);
  await page.locator('.annotationLayer input').first().fill('Erika Mustermann');
  const { name, buffer: bytes } = await download();
  const typed = unzipSync(bytes);
  expect([name, ...Object.keys(typed)]).toEqual(['Antrag (Bilder).zip', 'Antrag Seite 3.png', 'Antrag Seite 1.png']);
  expect(typed['Antrag Seite 3.png']).toEqual(empty['Antrag Seite 3.png']);
  // Typed text makes the PNG of page 1 larger; the margin of 1000 bytes keeps a trivial difference
  // from passing as text.
  expect(typed['Antrag Seite 1.png'].length).toBeGreaterThan(empty['Antrag Seite 1.png'].length + 1000);
  const notice = page.locator('.pv-toast', { hasText: '2 Bilder exportiert.' }).last();
  const [noticeBox, buttonBox] = [(await notice.boundingBox())!, (await button.boundingBox())!];
  // The notice must end left of the button or above it, so that it never covers what was just
  // clicked. A notice ending at x = 300 passes beside a button starting at 310.
  expect(noticeBox.x + noticeBox.width <= buttonBox.x || noticeBox.y + noticeBox.height <= buttonBox.y).toBe(true);
  // The alert about the wrong range must be gone after a successful export.
  expect([await panel.getByRole('alert').count(), errors]).toEqual([0, []]);

  await openFiles(page, await makePdf('Flyer.pdf'));
  await page.getByRole('tab', { name: /Antrag/ }).click();
  // Opening a second file and coming back must not lose the range typed for the first.
  await expect.poll(() => panel.getByRole('textbox', { name: 'Seiten' }).inputValue()).toBe('3, 1');
  await context.close();
});

test('PDF/A says what it changed; PDF/X-4 asks for a profile once', async () => {
  const { context, page, errors } = await openProgram();
  await openFiles(page, await makePdf('Flyer.pdf'));
  const { panel, button, download } = await openPanel(page);
  await panel.getByRole('radio', { name: 'PDF/A', exact: true }).click();
  expect((await download()).name).toBe('Flyer (PDF-A).pdf');
  await panel.getByRole('region', { name: 'Für PDF/A angepasst' }).getByText('Helvetica').waitFor();

  await panel.getByRole('radio', { name: 'PDF/X-4' }).click();
  await button.click();
  await panel.getByText('Bitte zuerst das Farbprofil der Druckerei wählen.').waitFor();
  const choose = (bytes: Uint8Array) =>
    chooseFiles(page, asFile('Druck.icc', bytes), () =>
      panel.getByRole('button', { name: 'Farbprofil wählen…' }).click(),
    );
  // Longer than the 128-byte header of an ICC profile, but without the signature that belongs at
  // byte 36.
  await choose(new Uint8Array(200));
  await panel.getByText('Die Datei ist kein ICC-Farbprofil.').waitFor();
  const profile = await readFile('node_modules/pdfjs-dist/iccs/CGATS001Compat-v2-micro.icc');
  // Bytes 12 to 15 of an ICC header name the device class; `prtr` makes this an output profile.
  // Only the copy in memory changes.
  profile.write('prtr', 12);
  await choose(profile);
  await panel.getByText(', CMYK').waitFor();

  // Reloading drops the open document, while the format and the profile must survive: below, the
  // export runs without choosing either again.
  await page.reload();
  await chooseFiles(page, await makePdf('Plakat.pdf'), () =>
    page.locator('header').getByRole('button', { name: 'Öffnen' }).click(),
  );
  // The panel is opened only when the new document is drawn, so that it exports this one.
  await page.locator('.textLayer').getByText('Plakat.pdf').waitFor();
  const again = await openPanel(page);
  await again.panel.getByText(', CMYK').waitFor();
  expect((await again.download()).name).toBe('Plakat (PDF-X).pdf');
  await again.panel.getByRole('region', { name: 'Für PDF/X angepasst' }).waitFor();
  expect(errors).toEqual([]);
  await context.close();
});
