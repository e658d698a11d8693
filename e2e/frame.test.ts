/** From the start page to the open document and back. */

import { afterAll, expect, test } from 'vitest';
import { closeBrowser, makePdf, openFiles, openProgram } from './program.ts';

afterAll(closeBrowser);

test('documents open as tabs, close with Delete, and the start page lists them', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf'), await makePdf('Rechnung.pdf'));
  expect(await page.title()).toBe('Rechnung.pdf · Parvela');

  await page.getByRole('tab', { name: 'Vertrag.pdf' }).click();
  expect(await page.title()).toBe('Vertrag.pdf · Parvela');
  await page.keyboard.press('Delete');
  await page.getByRole('tab', { name: 'Vertrag.pdf' }).waitFor({ state: 'detached' });
  expect(await page.title()).toBe('Rechnung.pdf · Parvela');

  await page.getByRole('button', { name: 'Startseite' }).click();
  expect(await page.title()).toBe('Parvela');
  await page.getByRole('button', { name: /^Vertrag\.pdf öffnen/ }).click();
  await page.getByRole('tab', { name: 'Vertrag.pdf' }).waitFor();
  expect(await page.title()).toBe('Vertrag.pdf · Parvela');
  expect(errors).toEqual([]);
});

test('settings take effect at once and stay after a reload; a reset keeps the name', async () => {
  const { page, errors } = await openProgram();
  const root = page.locator('html');
  const openSettings = async () => {
    await page.getByRole('button', { name: 'Mehr' }).click();
    await page.getByRole('menuitem', { name: 'Einstellungen' }).click();
  };
  await openSettings();
  await page.getByLabel('Einstellung suchen').fill('Farbe');
  await page.getByRole('region', { name: 'Bearbeiten' }).waitFor();
  await page.getByRole('radio', { name: 'Grün' }).check();
  await page.getByRole('radio', { name: 'Dunkel', exact: true }).check();
  await page.getByRole('radio', { name: 'Groß', exact: true }).click();
  await page.getByRole('tab', { name: 'Persönlich & Vorlesen' }).click();
  await page.getByLabel('Dein Name').fill(' Ada Lovelace ');
  await page.keyboard.press('Escape');

  await page.reload();
  const look = () => root.evaluate(({ dataset, style }) => [dataset.theme, dataset.accent, style.fontSize]);
  expect(await look()).toEqual(['dark', 'green', '17.6px']);

  await openSettings();
  await page.getByRole('tab', { name: 'Programm' }).click();
  await page.getByRole('button', { name: 'Alle zurücksetzen' }).click();
  expect(await look()).toEqual(['light', undefined, '']);
  await page.getByRole('tab', { name: 'Persönlich & Vorlesen' }).click();
  expect(await page.getByLabel('Dein Name').inputValue()).toBe('Ada Lovelace');
  expect(errors).toEqual([]);
});

test('properties are edited, taken back, and brought back from the versions', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf'));
  await page.getByRole('button', { name: 'Eigenschaften' }).click();
  const author = page.getByLabel('Autor');
  const becomes = (value: string) => expect.poll(() => author.inputValue()).toBe(value);
  await author.fill('Ada');
  await page.getByRole('region', { name: 'Eigenschaften' }).getByRole('button', { name: 'Speichern' }).click();
  await page.getByText('Eigenschaften gespeichert.').waitFor();
  expect(await page.title()).toBe('• Vertrag.pdf · Parvela');

  await page.getByRole('button', { name: 'Versionen' }).click();
  await page.getByRole('button', { name: 'Fassung vor „Eigenschaften“ wiederherstellen' }).click();
  await becomes('');
  await page.getByRole('button', { name: 'Versionen' }).focus();
  await page.keyboard.press('Control+z');
  await becomes('Ada');
  expect(errors).toEqual([]);
});

test('dropped files open; dragged texts are none of the window’s business', async () => {
  const { page, errors } = await openProgram();
  const { name, buffer } = (await makePdf('Fallen gelassen.pdf')) as { name: string; buffer: Buffer };
  const drag = (types: string[], withFile: boolean) =>
    page.evaluate(
      ([events, file]) => {
        const dataTransfer = new DataTransfer();
        if (file)
          dataTransfer.items.add(new File([Uint8Array.from(file.bytes)], file.name, { type: 'application/pdf' }));
        else dataTransfer.setData('text/plain', 'Text');
        for (const type of events) {
          document
            .querySelector('main')!
            .dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
        }
      },
      [types, withFile ? { name, bytes: [...buffer] } : null] as const,
    );
  const overlay = page.getByText('Zum Öffnen loslassen');
  await drag(['dragenter'], false);
  expect(await overlay.count()).toBe(0);
  await drag(['dragenter', 'dragenter', 'dragleave'], true);
  await overlay.waitFor();
  await drag(['drop'], true);
  await page.getByRole('tab', { name }).waitFor();
  expect(await overlay.count()).toBe(0);
  expect(errors).toEqual([]);
});

test('on a phone the tools are a sheet over the lower half', async () => {
  const { page } = await openProgram({ viewport: { width: 390, height: 844 }, hasTouch: true });
  await openFiles(page, await makePdf('Vertrag.pdf'));
  await page.getByRole('button', { name: 'Werkzeuge' }).click();
  const workspace = (await page.locator('main').boundingBox())!;
  const sheet = (await page.locator('aside').boundingBox())!;
  expect(sheet.width).toBe(390);
  expect(sheet.height / workspace.height).toBeCloseTo(0.55, 2);
  expect(sheet.y + sheet.height).toBeCloseTo(844, 0);
});

test('an organisation’s template opens as an unsaved copy; letterheads are not offered here', async () => {
  const { context, page, errors } = await openProgram();
  const { buffer } = (await makePdf('Vorlage.pdf')) as { buffer: Buffer };
  const vorlagen = [
    { titel: 'Kopfbogen', datei: 'k.pdf', art: 'briefpapier' },
    { titel: 'Protokoll', datei: 'a b.pdf' },
  ];
  await context.route('**/vorlagen/vorlagen.json', (route) =>
    route.fulfill({ json: { name: 'Stadtwerke', vorlagen } }),
  );
  await context.route('**/vorlagen/a%20b.pdf', (route) => route.fulfill({ body: buffer }));
  await page.reload();
  const templates = page.getByRole('region', { name: 'Vorlagen von Stadtwerke' });
  await templates.waitFor();
  expect(await templates.getByRole('button').allTextContents()).toEqual(['ProtokollDokument als Vorlage']);
  await templates.getByRole('button').click();
  await page.getByRole('tab', { name: 'Protokoll.pdf' }).waitFor();
  expect(await page.title()).toBe('• Protokoll.pdf · Parvela');
  expect(errors).toEqual([]);
});
