/*
 * Walks through the side panels and page tools in a real browser, from a freshly built two-page
 * plan to the bytes the program saves. A test puts what it needs into the plan through openPlan,
 * works the panels by their visible names, and often reads the saved file back with the program's
 * own readers, so that display and file are both checked. Points on a page are given in page units
 * and turned into pixels by dragOnPage. Steps build on one another within a test, but no document
 * is shared between tests. Each test ends by checking that no errors were collected.
 */
import { endMarkedContent, PDFDocument, PDFName, PDFOperator, PDFString } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { addLineAnnotation, addReply, addStickyNote } from '../src/annotations/builders/add-annotations.ts';
import { addAnnotation } from '../src/annotations/builders/annotation-fields.ts';
import { annotationId } from '../src/annotations/builders/find-annotation.ts';
import { listLinks } from '../src/annotations/links/links.ts';
import { listMeasurements } from '../src/annotations/measuring/measurement-annotations.ts';
import { addOwnText, listOwnTexts } from '../src/editing/own-text/own-text.ts';
import { attachFile, embeddedFileBytes, listEmbeddedFiles } from '../src/pdf/attachments/embedded-files.ts';
import { loadPdf } from '../src/pdf/document.ts';
import { readOutline } from '../src/pdf/outline/outline.ts';
import {
  asFile,
  chooseFiles,
  closeBrowser,
  downloaded,
  makePdf,
  openFiles,
  openProgram,
  savedBytes,
} from './program.ts';

afterAll(closeBrowser);

/** Two pages with a heading and an address each, and what `add` puts there. */
async function openPlan(add?: (doc: PDFDocument) => unknown) {
  const doc = await PDFDocument.create();
  // The titles are set in 28 and the rest in 12, which is what makes them recognisable as
  // headings. Each address is followed by a full stop that must not become part of a link.
  for (const title of ['Erdgeschoss', 'Dach']) {
    const sheet = doc.addPage([595, 842]);
    sheet.drawText(title, { x: 60, y: 780, size: 28 });
    sheet.drawText(`Alle Maße sind am Bau zu prüfen, siehe www.firma.de/${title}.`, { x: 60, y: 740, size: 12 });
    sheet.drawText(`Der Plan zeigt das Geschoss: ${title}.\nEr gilt für ${title} bis auf Weiteres.`, {
      x: 60,
      y: 700,
      size: 12,
    });
  }
  // Runs when both pages exist and before the bytes are written, so it can use the page indices 0
  // and 1. It is awaited because some callers add text asynchronously.
  await add?.(doc);
  const { page, errors } = await openProgram();
  await openFiles(page, asFile('Plan.pdf', await doc.save()));
  // A string has to match the whole name, so 'B' wouldn't find 'Bearbeiten'. With a regular
  // expression Playwright ignores exact, and such names may match in part.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const showPanel = (name: string) =>
    page.getByRole('navigation', { name: 'Seitenleiste' }).getByRole('button', { name }).click();
  return { page, errors, button, showPanel };
}

/**
 * Reads the document from the saved bytes, so checks on it see what was written and not what the
 * page shows.
 */
const save = async (page: Page) => loadPdf(await savedBytes(page));

/** From and to a point of the first page, in points from its upper left corner. */
async function dragOnPage(page: Page, from: number[], to: number[]): Promise<void> {
  const sheet = page.locator('.page[data-page-number="1"][data-loaded]');
  const { width } = (await sheet.boundingBox())!;
  // The page is 595 units wide, so width / 595 is the scale, and it serves for y as well because
  // both directions scale alike. On a page shown 1190 pixels wide, [100, 200] becomes 200 and 400.
  const [sourcePosition, targetPosition] = [from, to].map(([x, y]) => ({ x: (x * width) / 595, y: (y * width) / 595 }));
  // With force, Playwright doesn't insist that the page element itself receives the pointer, which
  // layers lying on top of it would otherwise prevent. The steps give the tools movement between
  // press and release.
  await sheet.dragTo(sheet, { sourcePosition, targetPosition, steps: 4, force: true });
}

test('bookmarks are made from headings, added, renamed once and moved', async () => {
  const { page, errors, button, showPanel } = await openPlan();
  await showPanel('Lesezeichen');
  const panel = page.getByRole('region', { name: 'Lesezeichen' });
  const titles = () => page.getByRole('treeitem').allInnerTexts();
  const choose = async (title: string, entry: string) => {
    await button(title).hover();
    await button(`Lesezeichen „${title}“ bearbeiten`).click();
    await page.getByRole('menuitem', { name: entry }).click();
  };
  await panel.getByRole('button', { name: 'Weitere Aktionen' }).click();
  await page.getByRole('menuitem', { name: 'Aus Überschriften erzeugen' }).click();
  await expect.poll(titles).toEqual(['Erdgeschoss', 'Dach']);
  // The new bookmark leads to the first page, which is page 0 in the saved outline below.
  await button('Lesezeichen hinzufügen').click();
  await page.locator('[aria-label="Titel des Lesezeichens"]:focus').fill('Keller');
  await page.keyboard.press('Enter');
  // Indenting makes it a child of Dach, the entry before it.
  await choose('Keller', 'Einrücken');
  await page.locator('[role="treeitem"][aria-level="2"]:focus').waitFor();
  await choose('Dach', 'Umbenennen');
  await page.locator('[aria-label="Titel des Lesezeichens"]:focus').fill('Verworfen');
  // Escape drops the typed name. The check of the titles would show 'Verworfen' if it had been
  // taken over.
  await page.keyboard.press('Escape');
  // Keller is a child of Dach and moves along with it, so two rows change place with Erdgeschoss.
  await choose('Dach', 'Nach oben');
  await expect.poll(titles).toEqual(['Dach', 'Keller', 'Erdgeschoss']);
  expect(readOutline(await save(page))).toMatchObject([
    { title: 'Dach', target: { page: 1 }, children: [{ title: 'Keller', target: { page: 0 } }] },
    { title: 'Erdgeschoss' },
  ]);

  // In a narrow window the panel closes by itself, so it has to be opened again before a bookmark
  // can be chosen.
  await page.setViewportSize({ width: 390, height: 844 });
  await panel.waitFor({ state: 'detached' });
  await showPanel('Lesezeichen');
  await button('Erdgeschoss').click();
  // Else the panel would cover what was asked for.
  await panel.waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
});

test('attachments of one name are kept apart, and the icon on a page hands out its file', async () => {
  const { page, errors, button, showPanel } = await openPlan((doc) => {
    // The icon on the page refers to the same file entry that the list of attachments shows, so
    // 'alt' counts once in the saved list.
    const FS = attachFile(doc, 'Alt.txt', Buffer.from('alt'));
    addAnnotation(doc, 0, { Subtype: 'FileAttachment', Rect: [300, 600, 330, 630], FS });
  });
  expect(String((await downloaded(page, () => page.locator('.fileAttachmentAnnotation').dblclick())).buffer)).toBe(
    'alt',
  );
  await showPanel('Anlagen');
  // The single open bracket is deliberate input: brackets delimit strings in PDF, and an
  // unbalanced one breaks a file that doesn't escape it. The contents carry the index, so the two
  // files named Daten.csv are 'Inhalt 1' and 'Inhalt 2'.
  const files = ['Bericht (Entwurf.txt', 'Daten.csv', 'Daten.csv'].map((name, index) => ({
    name,
    mimeType: 'text/plain',
    buffer: Buffer.from(`Inhalt ${index}`),
  }));
  await chooseFiles(page, files, () => button('Datei anhängen').click());
  expect(String((await downloaded(page, () => button('Daten.csv speichern').nth(1).click())).buffer)).toBe('Inhalt 2');
  await button('Daten.csv entfernen').first().click();
  // Saving before the removal has arrived would still write both files.
  await expect.poll(() => button('Daten.csv entfernen').count()).toBe(1);
  const saved = await save(page);
  // Compares contents and not names, since only they show that the first Daten.csv went and the
  // second stayed.
  const contents = listEmbeddedFiles(saved).map((file) => String(Buffer.from(embeddedFileBytes(saved, file)!)));
  expect(contents).toEqual(['alt', 'Inhalt 0', 'Inhalt 2']);
  expect(errors).toEqual([]);
});

test('layers stand in the order of the document and are hidden in the view only, through edits too', async () => {
  const { page, errors, button, showPanel } = await openPlan((doc) => {
    const { context } = doc;
    const [a, b, c, d] = [...'ABCD'].map((name) =>
      context.register(context.obj({ Type: 'OCG', Name: PDFString.of(name) })),
    );
    // A nested array in Order holds the children of the entry before it, so B and C stand below A
    // on level 2, and D is back on level 1.
    doc.catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [a, b, c, d], D: { Order: [a, [b, c], d] } }));
    const sheet = doc.getPage(0);
    // The marked content names its layer only as B. The page's Properties resource leads from that
    // name to the layer, and without it the rectangle would belong to none.
    sheet.node.Resources()!.set(PDFName.of('Properties'), context.obj({ B: b }));
    sheet.pushOperators(PDFOperator.of('BDC' as never, [PDFName.of('OC'), PDFName.of('B')]));
    // From 800 up 42 units reaches 842, the upper edge of the page, so the black rectangle fills
    // the upper left corner where the pixel is read.
    sheet.drawRectangle({ x: 0, y: 800, width: 40, height: 42 });
    sheet.pushOperators(endMarkedContent());
  });
  // Red value of one pixel near the corner: 0 while the layer is shown, 255 for the white paper
  // once it is hidden.
  const corner = () =>
    page
      .locator('.page[data-page-number="1"] canvas')
      .first()
      .evaluate((canvas: HTMLCanvasElement) => canvas.getContext('2d')!.getImageData(5, 5, 1, 1).data[0]);
  await showPanel('Ebenen');
  await expect.poll(() => page.getByRole('treeitem').allInnerTexts()).toEqual([...'ABCD']);
  await expect.poll(() => page.getByRole('treeitem', { level: 2 }).allInnerTexts()).toEqual(['B', 'C']);
  await expect.poll(corner).toBe(0);
  await page.getByRole('switch', { name: 'B', exact: true }).click();
  await expect.poll(corner).toBe(255);
  // Nothing to undo means that hiding a layer didn't change the document.
  await expect.poll(() => button(/^Rückgängig/).isDisabled()).toBe(true);

  await button(/^Messen/).click();
  await page.getByRole('radio', { name: 'Strecke' }).click();
  await dragOnPage(page, [100, 200], [400, 200]);
  await button(/^Messung .* löschen/).waitFor();
  // The new line has to be on the page first. Until then the pixel could still come from the
  // drawing before the edit and would prove nothing.
  await page.locator('.page[data-page-number="1"] .lineAnnotation').waitFor({ state: 'attached' });
  await expect.poll(corner).toBe(255);
  await page.getByRole('switch', { name: 'B', exact: true, checked: false }).waitFor();
  await button('Ebenen wie beim Öffnen').click();
  await expect.poll(corner).toBe(0);
  expect(errors).toEqual([]);
});

test('a calibrated line measures its length; addresses become links once', async () => {
  // With a UserUnit of 2 one page unit is two points, so a reader that ignores it gets lengths of
  // half the size.
  const { page, errors, button } = await openPlan((doc) =>
    doc.getPage(0).node.set(PDFName.of('UserUnit'), doc.context.obj(2)),
  );
  await button(/^Messen/).click();
  await button('Aus bekannter Strecke').click();
  await dragOnPage(page, [100, 200], [400, 200]);
  // 5400 mm in reality over about 211.7 mm on paper gives a scale of roughly 1 : 25.5. Without the
  // UserUnit the paper length would be halved and the scale about 1 : 51.
  await page.getByLabel('Länge').fill('5,40');
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // 300 units of two points are 212 mm on paper.
  expect(await page.getByRole('textbox', { name: 'Maßstab' }).inputValue()).toMatch(/^25,/);
  const tool = page.getByRole('radio', { name: 'Strecke' });
  await tool.click();
  // The same stretch as in the calibration, so the measured length has to be the one typed in.
  await dragOnPage(page, [100, 200], [400, 200]);
  await button('Messung 5,40 m löschen').waitFor();
  // A second click on the chosen tool puts it down again, and its hint goes with it.
  await tool.click();
  await page.getByText('Von Punkt zu Punkt ziehen.').waitFor({ state: 'detached' });

  await button('Zurück zu den Werkzeugen').click();
  await button(/^Bearbeiten/)
    .first()
    .click();
  await button('Adressen').click();
  await page.getByText('2 Links angelegt.').waitFor();
  // The second run meets the links of the first and must not lay others over them.
  await button('Adressen').click();
  await page.getByText('Keine Web- oder E-Mail-Adressen ohne Link gefunden.').waitFor();
  await button('Link zu www.firma.de/Dach entfernen').click();
  await button('Link zu www.firma.de/Dach entfernen').waitFor({ state: 'detached' });
  await button('Einfügen').click();
  await dragOnPage(page, [100, 300], [200, 330]);
  await page.getByRole('radio', { name: 'Seite', exact: true }).click();
  // People count pages from 1, the saved target from 0, so 2 comes back as page 1.
  await page.getByLabel('Seite (1 bis 2)').fill('2');
  await page.keyboard.press('Enter');
  await button('Link zu Seite 2 ändern').hover();
  const saved = await save(page);
  expect(listMeasurements(saved)).toMatchObject([{ label: '5,40 m' }]);
  expect(listLinks(saved).map(({ target }) => target)).toEqual([
    { kind: 'uri', uri: 'https://www.firma.de/Erdgeschoss' },
    { kind: 'page', page: 1 },
  ]);
  expect(errors).toEqual([]);
});

test('elements are recoloured and moved, and a text keeps its bold word', async () => {
  const runs = [{ text: 'Frist: ' }, { text: '31.12.', bold: true }];
  const { page, errors, button, showPanel } = await openPlan(async (doc) => {
    // The order matters for the check of the colours: the arrow becomes the page's first
    // annotation and the note its second, at index 0 and 1.
    addLineAnnotation(doc, 0, [100, 600], [250, 650], { color: [0, 0, 1], width: 3, arrow: true });
    const note = addStickyNote(doc, 0, [300, 650], { color: [0, 0, 1], contents: 'Stimmt das?', author: 'Anna' });
    addReply(doc, 0, annotationId(note), { color: [0, 0, 1], contents: 'Ja' });
    const font = { family: 'sans', bold: false, italic: false } as const;
    await addOwnText(doc, 0, [72, 700], '', { font, size: 12, color: [0, 0, 0] }, 0, 'frist', {}, runs);
  });
  await showPanel('Elemente');
  for (const label of ['Pfeil', 'Notiz']) {
    await button(new RegExp(`^${label} auf Seite 1`)).click();
    // Hex b8 is 184, and 184 / 255 is 0.7216, hence the red part beginning with 0.72 that is
    // looked for in the saved annotations. Both start out blue.
    await page.getByRole('radio', { name: 'Farbe #b8243c' }).click();
  }
  await button(/^Text auf Seite 1/).click();
  await page.getByLabel('Abstand von oben').fill('10');
  // Escape gives up the 10, so y is still 700 in the saved file.
  await page.keyboard.press('Escape');
  // The field takes millimetres: 50.8 / 25.4 * 72 = 144 points, twice the 72 the text started
  // with.
  await page.getByLabel('Abstand von links').fill('50,8');
  await page.keyboard.press('Enter');
  const saved = await save(page);
  expect(listOwnTexts(saved)).toMatchObject([{ x: 144, y: 700, runs }]);
  const colors = [0, 1].map((index) => String(saved.context.lookup(saved.getPage(0).node.Annots()!.get(index))));
  for (const annot of colors) expect(annot).toMatch(/\/C \[ 0\.72/);

  await button('Auf der Seite bearbeiten').click();
  await page.getByLabel('Text des Elements').fill('Erledigt');
  // What is typed in the panel shows at once in the text box on the page, without Enter in
  // between.
  await expect.poll(() => page.getByRole('textbox', { name: 'Text ändern' }).textContent()).toBe('Erledigt');
  expect(errors).toEqual([]);
});

test('what is typed into a panel is a step of its own, also when the search or another file takes its place', async () => {
  const font = { family: 'sans', bold: false, italic: false } as const;
  const { page, errors, button, showPanel } = await openPlan((doc) =>
    addOwnText(doc, 0, [72, 600], 'Frist', { font, size: 12, color: [0, 0, 0] }, 0, 'frist'),
  );
  await showPanel('Lesezeichen');
  await button('Lesezeichen hinzufügen').click();
  await page.locator('[aria-label="Titel des Lesezeichens"]:focus').fill('Keller');
  // No Enter comes before this. The search takes the panel's place, and the name typed so far has
  // to be kept.
  await page.keyboard.press('Control+f');
  await page.getByRole('region', { name: 'Suchen' }).waitFor();
  await showPanel('Lesezeichen');
  await button('Keller').dblclick();
  await page.locator('[aria-label="Titel des Lesezeichens"]:focus').fill('Garage');
  // The field is still open with 'Garage' in it. The click first makes the new name a step and
  // then takes back just that one, so 'Keller' returns and the bookmark itself stays.
  await button('Rückgängig').click();
  await button('Keller').waitFor();
  await button('Wiederholen').click();
  await button('Garage').waitFor();
  await showPanel('Elemente');
  await button(/^Text auf Seite 1/).click();
  await page.getByLabel('Text des Elements').fill('Erledigt');
  const { buffer } = await makePdf('Anderes.pdf');
  // DataTransfer exists only in the browser, so the file is put together there. The bytes travel
  // as a plain array, which can be handed over to the page, and become a Uint8Array again on the
  // other side.
  const dataTransfer = await page.evaluateHandle((bytes) => {
    const transfer = new DataTransfer();
    transfer.items.add(new File([Uint8Array.from(bytes)], 'Anderes.pdf', { type: 'application/pdf' }));
    return transfer;
  }, Array.from(buffer));
  // The text in the panel hasn't been confirmed when the other file arrives. After the return to
  // Plan.pdf it has to be on the page and in the saved file.
  await page.dispatchEvent('main', 'drop', { dataTransfer });
  await page.getByRole('tab', { name: 'Anderes.pdf', selected: true }).waitFor();
  await page.getByRole('tab', { name: 'Plan.pdf' }).click();
  await page.getByText('Erledigt').first().waitFor();
  const saved = await save(page);
  expect(readOutline(saved)).toMatchObject([{ title: 'Garage' }]);
  expect(listOwnTexts(saved)).toMatchObject([{ text: 'Erledigt' }]);
  expect(errors).toEqual([]);
});
