/** From the start page to the open document and back. */

import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import {
  asFile,
  closeBrowser,
  type MadeFile,
  makePdf,
  openFiles,
  openProgram,
  openSheet,
  openTool,
  withoutPaper,
} from './program.ts';

afterAll(closeBrowser);

/** Sends drag events to the middle of the window: with a file as `makePdf` makes it, else with a text. */
async function drag(page: Page, types: string[], file?: Partial<MadeFile>, onto = 'main'): Promise<void> {
  // Without a file, `name` falls back to an empty string and `buffer` stays undefined, which sends
  // the code in the page down the text branch.
  const { name = '', mimeType, buffer } = file ?? {};
  // The callback runs in the browser and can't see this scope, so what it needs goes along as one
  // serialised argument. A buffer travels as a list of numbers and becomes bytes again with
  // `Uint8Array.from`.
  await page.evaluate(
    ([events, fileName, type, bytes, target]) => {
      // The events of one call share this object; a later call, such as a `drop` after a
      // `dragenter`, builds a new one with the same content.
      const dataTransfer = new DataTransfer();
      if (bytes) {
        dataTransfer.items.add(new File([Uint8Array.from(bytes)], fileName, { type }));
      } else dataTransfer.setData('text/plain', 'Text');
      for (const kind of events) {
        // The event has to bubble, so that listeners above the target hear it, and to be
        // cancelable, so that a handler's `preventDefault` counts.
        const event = new DragEvent(kind, { dataTransfer, bubbles: true, cancelable: true });
        document.querySelector(target)!.dispatchEvent(event);
      }
    },
    [types, name, mimeType, buffer && [...buffer], onto] as const,
  );
}

test('documents open as tabs, close with Delete, and the start page lists them', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf'), await makePdf('Rechnung.pdf'));
  await expect.poll(() => page.title()).toBe('Rechnung.pdf · Parvela');

  await page.getByRole('tab', { name: 'Vertrag.pdf' }).click();
  await expect.poll(() => page.title()).toBe('Vertrag.pdf · Parvela');
  // The key goes to whatever has the focus, which is why the tab is clicked first.
  await page.keyboard.press('Delete');
  await page.getByRole('tab', { name: 'Vertrag.pdf' }).waitFor({ state: 'detached' });
  await expect.poll(() => page.title()).toBe('Rechnung.pdf · Parvela');

  await page.getByRole('button', { name: 'Startseite' }).click();
  await expect.poll(() => page.title()).toBe('Parvela');
  // The pattern ties down only the start of the name, so the button may say more after "öffnen".
  await page.getByRole('button', { name: /^Vertrag\.pdf öffnen/ }).click();
  await page.getByRole('tab', { name: 'Vertrag.pdf' }).waitFor();
  await expect.poll(() => page.title()).toBe('Vertrag.pdf · Parvela');
  expect(errors).toEqual([]);
});

test('documents whose tabs have no room are in a menu', async () => {
  // The window is made so narrow that five tabs don't fit; at 1440 pixels, further down, they do
  // and the menu button goes.
  const { page } = await openProgram({ viewport: { width: 820, height: 900 } });
  const names = ['eins.pdf', 'zwei.pdf', 'drei.pdf', 'vier.pdf'];
  // What is made from a text isn't saved yet.
  const fromText = asFile('fünf.md', new TextEncoder().encode('# Liste'));
  await openFiles(page, ...(await Promise.all(names.map((name) => makePdf(name)))), fromText);
  // Five are the four PDFs and the document made from the text.
  const chooser = page.getByRole('button', { name: 'Geöffnete Dokumente: 5' });
  await chooser.click();
  await page.getByRole('menuitemradio', { name: 'fünf.pdf (ungespeichert)' }).waitFor();
  // `exact` matters, because by default a name also matches as part of a longer one, and entries
  // can carry an addition such as "(ungespeichert)".
  await page.getByRole('menuitemradio', { name: 'eins.pdf', exact: true }).click();
  await expect.poll(() => page.title()).toBe('eins.pdf · Parvela');
  await page.setViewportSize({ width: 1440, height: 900 });
  await chooser.waitFor({ state: 'hidden' });
});

test('settings take effect at once and stay after a reload; a reset keeps the name', async () => {
  const { page, errors } = await openProgram();
  const root = page.locator('html');
  const openSettings = async () => {
    await page.getByRole('button', { name: 'Mehr', exact: true }).click();
    await page.getByRole('menuitem', { name: 'Einstellungen' }).click();
  };
  await openSettings();
  // The search has to bring up the region that holds the colours, since the next step picks one
  // without changing the section by hand.
  await page.getByLabel('Einstellung suchen').fill('Farbe');
  await page.getByRole('region', { name: 'Bearbeiten' }).waitFor();
  await page.getByRole('radio', { name: 'Grün' }).check();
  await page.getByRole('radio', { name: 'Dunkel', exact: true }).check();
  await page.getByRole('radio', { name: 'Groß', exact: true }).click();
  await page.getByRole('tab', { name: 'Persönlich & Vorlesen' }).click();
  // The spaces around the name are there on purpose: after the reset the field has to show "Ada
  // Lovelace" without them.
  await page.getByLabel('Dein Name').fill(' Ada Lovelace ');
  await page.keyboard.press('Escape');

  await page.reload();
  const look = () => root.evaluate(({ dataset, style }) => [dataset.theme, dataset.accent, style.fontSize]);
  // Read once and without polling, so the stored look must be on the root element by the time the
  // reload is through. 17.6px is 1.1 times the usual 16px.
  expect(await look()).toEqual(['dark', 'green', '17.6px']);

  await openSettings();
  await page.getByRole('tab', { name: 'Programm' }).click();
  await page.getByRole('button', { name: 'Alle zurücksetzen' }).click();
  // After a reset the theme is still written out as `light`, while the accent attribute and the
  // inline font size are gone. There is no polling here either: the look must have changed when
  // the click returns.
  expect(await look()).toEqual(['light', undefined, '']);
  await page.getByRole('tab', { name: 'Persönlich & Vorlesen' }).click();
  await expect.poll(() => page.getByLabel('Dein Name').inputValue()).toBe('Ada Lovelace');
  expect(errors).toEqual([]);
});

test('properties are edited, taken back, and brought back from the versions', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf'));
  await page.getByRole('button', { name: 'Eigenschaften' }).click();
  const author = page.getByLabel('Autor');
  // Polls, because restoring and undoing reach the field some time after the click or key.
  const becomes = (value: string) => expect.poll(() => author.inputValue()).toBe(value);
  await author.fill('Ada');
  // The search stays inside the region, so a "Speichern" button elsewhere in the window can't be
  // meant.
  await page.getByRole('region', { name: 'Eigenschaften' }).getByRole('button', { name: 'Speichern' }).click();
  await page.getByText('Eigenschaften gespeichert.').waitFor();
  // The dot before the name marks changes that aren't in a file yet: saving the properties changes
  // the open document, not the file.
  await expect.poll(() => page.title()).toBe('• Vertrag.pdf · Parvela');

  await page.getByRole('button', { name: 'Versionen' }).click();
  await page.getByRole('button', { name: 'Fassung vor „Eigenschaften“ wiederherstellen' }).click();
  await becomes('');
  // Moves the focus out of the text field; otherwise Control+Z could be taken as the field's own
  // undo instead of the document's.
  await page.getByRole('button', { name: 'Versionen' }).focus();
  await page.keyboard.press('Control+z');
  // Undo takes back the restoring, not the edit. The field goes from "Ada" to empty and back to
  // "Ada".
  await becomes('Ada');
  expect(errors).toEqual([]);
});

test('dropped files open; dragged texts are none of the window’s business', async () => {
  const { page, errors } = await openProgram();
  const file = await makePdf('Fallen gelassen.pdf');
  const overlay = page.getByText('Zum Öffnen loslassen');
  await drag(page, ['dragenter']);
  await expect.poll(() => overlay.count()).toBe(0);
  // When a drag moves onto a child element, the browser reports the new `dragenter` before the
  // `dragleave` of the old one. Two entries less one leave one, so the overlay has to stay; hiding
  // it at the first `dragleave` would make it flicker.
  await drag(page, ['dragenter', 'dragenter', 'dragleave'], file);
  await overlay.waitFor();
  // A drop brings no `dragleave`, so the overlay must also go with the drop itself, although one
  // entry is still open.
  await drag(page, ['drop'], file);
  await page.getByRole('tab', { name: 'Fallen gelassen.pdf' }).waitFor();
  await expect.poll(() => overlay.count()).toBe(0);
  expect(errors).toEqual([]);
});

test('typing into a form on a broken line covers the page with one notice, not with many', async () => {
  const { page } = await openProgram();
  await page.evaluate(() => {
    // Vite sends this event to the window when a part loaded later fails to arrive. Three of them
    // stand for three failures in a row.
    for (let failure = 0; failure < 3; failure++) window.dispatchEvent(new Event('vite:preloadError'));
  });
  const notice = page.getByText('Ein Teil von Parvela ließ sich nicht laden.');
  // `first()` keeps the wait from failing on several matches, so that too many notices show up in
  // the count below.
  await notice.first().waitFor();
  await expect.poll(() => notice.count()).toBe(1);
});

test('dialogs that take files take the dropped ones', async () => {
  const { page, errors } = await openProgram();
  const pdf = await makePdf('Fallen gelassen.pdf');
  await openFiles(page, await makePdf('Vertrag.pdf'));
  const sheet = await openSheet('<p>Schimmel im Bad');
  // Any picture would do as a photo; the screenshot of a rendered sheet spares a binary fixture.
  const photo = asFile('Bad.png', await sheet.screenshot(), 'image/png');
  // Each row holds the tool, the file to drop and the name of the button that removes it again.
  // That button exists once the dialog has taken the file.
  for (const [tool, file, shown] of [
    ['Zusammenführen', pdf, 'Fallen gelassen.pdf entfernen'],
    ['Aktionen', pdf, 'Fallen gelassen.pdf entfernen'],
    ['Scannen', photo, 'Seite 1 entfernen'],
  ] as const) {
    await openTool(page, tool);
    const dialog = page.getByRole('dialog');
    await dialog.waitFor();
    // The events start at the dialog's header instead of `main`, so they reach the window's own
    // listeners, if at all, by way of the dialog.
    await drag(page, ['dragenter', 'drop'], file, '[data-modal] header');
    await dialog.getByRole('button', { name: shown }).click();
    await page.keyboard.press('Escape');
    // The next round looks for a dialog by its role alone, so the old one must be gone first.
    await dialog.waitFor({ state: 'detached' });
  }
  // Still just "Vertrag.pdf": the window behind the dialogs must not have opened the dropped files
  // as documents too.
  await expect.poll(() => page.getByRole('tab').count()).toBe(1);
  expect(errors).toEqual([]);
});

test('a document that comes to the front finds nothing of the one before', async () => {
  const { page, errors } = await openProgram();
  // Three pages give the viewer something to scroll.
  await openFiles(page, await makePdf('Vertrag.pdf', 3), await makePdf('Rechnung.pdf', 3));
  const scrolled = () => page.locator('.pv-viewer').evaluate((view) => view.scrollTop);
  // Nothing was clicked before, so this works only if opening a document puts the focus where the
  // arrow keys scroll the pages.
  await page.keyboard.press('ArrowDown');
  await expect.poll(scrolled).toBeGreaterThan(0);

  // A text that is just being written goes into its own document, and no picture of it stays behind.
  await page.locator('.pv-viewer').getByText('Rechnung.pdf, Seite 1').dblclick();
  // Without waiting for the focus, the first letters could go to the program as shortcuts.
  await page.locator('.pv-text-edit:focus').waitFor();
  await page.keyboard.type('Neu');
  // The tab changes while the text field is still open; no key has confirmed the text.
  await page.getByRole('tab', { name: 'Vertrag.pdf' }).click();
  await expect.poll(() => page.title()).toBe('Vertrag.pdf · Parvela');
  await expect.poll(() => page.locator('.pv-viewer').getByText('Neu').count()).toBe(0);
  await page.getByRole('tab', { name: 'Rechnung.pdf' }).click();
  // Found in the text layer, "Neu" has become part of the page, and the dot in the title shows
  // that this document was changed.
  await page.locator('.textLayer').getByText('Neu').waitFor();
  await expect.poll(() => page.title()).toBe('• Rechnung.pdf · Parvela');

  // What is half done in the window around the pages is over when another file arrives.
  const pageField = page.getByRole('textbox', { name: 'Seite' });
  // Each entry pairs a file to drop with something left unfinished: a page number typed without
  // Enter, a search for a tool, an open menu.
  const halfDone: [file: string, begin: () => Promise<void>][] = [
    ['Eins.pdf', () => pageField.fill('3')],
    ['Zwei.pdf', () => page.getByLabel('Werkzeug suchen').fill('Rechnung')],
    ['Drei.pdf', () => page.getByRole('button', { name: 'Seitenanzeige' }).click()],
  ];
  for (const [name, begin] of halfDone) {
    await begin();
    await drag(page, ['dragenter', 'drop'], await makePdf(name, 3));
    await page.locator('.textLayer').getByText(`${name}, Seite 1`).waitFor();
    // A leftover from the first round would show as "3" here.
    await expect.poll(() => pageField.inputValue()).toBe('1');
    await expect.poll(() => page.getByLabel('Werkzeug suchen').inputValue()).toBe('');
    await expect.poll(() => page.getByRole('menu').count()).toBe(0);
    // Scrolls only if the new document also took the focus from the field or menu that was in use.
    await page.keyboard.press('ArrowDown');
    await expect.poll(scrolled).toBeGreaterThan(0);
  }
  expect(errors).toEqual([]);
});

test('on a phone the tools are a sheet over the lower half', async () => {
  const { page } = await openProgram({ viewport: { width: 390, height: 844 }, hasTouch: true });
  await openFiles(page, await makePdf('Vertrag.pdf'));
  await page.getByRole('button', { name: 'Werkzeuge' }).click();
  const workspace = (await page.locator('main').boundingBox())!;
  const sheet = (await page.locator('aside').boundingBox())!;
  expect(sheet.width).toBe(390);
  // Two digits mean a difference of less than 0.005, so the sheet may take between 54.5 and 55.5
  // percent of the workspace's height.
  expect(sheet.height / workspace.height).toBeCloseTo(0.55, 2);
  // The lower edge has to meet the bottom of the 844 pixel window, to within half a pixel.
  expect(sheet.y + sheet.height).toBeCloseTo(844, 0);
});

test('an organisation’s template opens as an unsaved copy; letterheads are not offered here', async () => {
  const { context, page, errors } = await openProgram();
  const { buffer } = (await makePdf('Vorlage.pdf')) as { buffer: Buffer };
  const vorlagen = [
    { titel: 'Kopfbogen', datei: 'k.pdf', art: 'briefpapier' },
    { titel: 'Protokoll', datei: 'a b.pdf' },
  ];
  // The program has already started without templates, so these routes take effect with the reload
  // below, when it asks again.
  await context.route('**/vorlagen/vorlagen.json', (route) =>
    route.fulfill({ json: { name: 'Stadtwerke', vorlagen } }),
  );
  // The space in `datei` has to arrive encoded in the address.
  await context.route('**/vorlagen/a%20b.pdf', (route) => route.fulfill({ body: buffer }));
  await page.reload();
  const templates = page.getByRole('region', { name: 'Vorlagen von Stadtwerke' });
  await templates.waitFor();
  // One button for two entries: the one of the kind `briefpapier` is left out. Title and
  // description run together because `allTextContents` puts nothing between the texts of
  // neighbouring elements.
  await expect.poll(() => templates.getByRole('button').allTextContents()).toEqual(['ProtokollDokument als Vorlage']);
  await templates.getByRole('button').click();
  await page.getByRole('tab', { name: 'Protokoll.pdf' }).waitFor();
  // The tab is named after `titel`, not after the file `a b.pdf`, and the dot marks it as unsaved
  // from the start.
  await expect.poll(() => page.title()).toBe('• Protokoll.pdf · Parvela');
  expect(errors).toEqual([]);
});

test('after printing, keys reach the program again', async () => {
  const { page, context, errors } = await openProgram();
  await openFiles(page, await makePdf('Brief.pdf'));
  await withoutPaper(page);
  await page.keyboard.press('Control+p');
  // `attached` is enough, since the print frame need not be visible.
  await page.locator('iframe[title="Druck: Brief.pdf"]').waitFor({ state: 'attached' });
  // If the focus had stayed in the print frame, the key would end there and no search field would
  // get the focus.
  await page.keyboard.press('Control+f');
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT');
  expect(errors).toEqual([]);
  await context.close();
});
