/** A browser that zooms to 200 % or 400 % leaves a window of half or a quarter of its size. */

import { PDFDocument, PDFString } from '@cantoo/pdf-lib';
import type { Locator, Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import {
  asFile,
  button,
  chooseFiles,
  closeBrowser,
  makePdf,
  openFiles,
  openProgram,
  openTool,
  press,
} from './program.ts';

// One close at the end serves the whole file, so no test may close the browser itself.
afterAll(closeBrowser);

/**
 * Only the window's size changes, as it would under real zoom: factor 2 gives 720 by 450, factor 4
 * gives 360 by 225, and factor 1 restores the full 1440 by 900.
 */
const zoom = (page: Page, factor: number) => page.setViewportSize({ width: 1440 / factor, height: 900 / factor });

/** Its middle, in the window and under nothing else. */
const isInSight = (control: Locator) =>
  control.evaluate((element) => {
    // Both calls count from the window's top left corner. A middle outside the window yields null,
    // and contains(null) is false, so scrolled away and covered controls fail alike. A child drawn
    // over the control, such as its icon, still counts as the control.
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });

test('zooming leaves the page and the field in sight that one types into, and zooming back brings the panels again', async () => {
  const { page, errors } = await openProgram();
  const doc = await PDFDocument.create();
  doc
    .getForm()
    .createTextField('Grund')
    .addToPage(doc.addPage([595, 842]), { x: 200, y: 400, width: 300, height: 20 });
  await openFiles(page, asFile('Antrag.pdf', await doc.save()));
  const panels = page.locator('.pv-side-panel').or(button(page, 'Werkzeuge schließen'));
  // The locator counts the side panel and the button that closes the tools together: 2 while both
  // are open, 0 once the small window has put both away.
  await expect.poll(() => panels.count()).toBe(2);
  const field = page.locator('.annotationLayer input');
  // This is the only click into the field. All later typing goes to whatever has the focus, so the
  // final value "Pflege 2 4" also proves that neither resizing nor closing the panels took the
  // focus away.
  await field.click();
  await page.keyboard.type('Pflege');
  for (const factor of [2, 4]) {
    await zoom(page, factor);
    await expect.poll(() => panels.count()).toBe(0);
    await expect.poll(() => isInSight(field)).toBe(true);
    await page.keyboard.type(` ${factor}`);
  }
  await zoom(page, 1);
  await expect.poll(() => panels.count()).toBe(2);
  await expect.poll(() => field.inputValue()).toBe('Pflege 2 4');
  expect(errors).toEqual([]);
});

test('at 200 % whoever leaves the open sidebar by Tab sees what has the focus', async () => {
  const { page, errors } = await openProgram({ viewport: { width: 720, height: 450 } });
  await openFiles(page, await makePdf('Antrag.pdf'));
  await page.keyboard.press('Control+f');
  const panel = page.locator('.pv-side-panel');
  await panel.getByLabel('Suchbegriff').waitFor();
  const isInPanel = () => panel.locator(':focus').count();
  // The number of Tab stops in the panel needn't be known: the count is 1 while one of its
  // elements has the focus and 0 as soon as the focus has left.
  while (await isInPanel()) await page.keyboard.press('Tab');
  await expect.poll(() => panel.count()).toBe(0);
  expect(await isInSight(page.locator(':focus'))).toBe(true);
  expect(errors).toEqual([]);
});

test('at 400 % every field and button of a dialog and of a tool can be scrolled into sight', async () => {
  const { page, errors } = await openProgram({ viewport: { width: 360, height: 225 } });
  await openFiles(page, await makePdf('Antrag.pdf'));
  await press(page, 'Werkzeuge');
  const tool = await openTool(page, 'Bearbeiten');
  // Returns the markup of the controls that stay out of sight, so that a failed comparison with
  // the empty list shows which ones they are.
  const hidden = async (view: Locator) => {
    const found: string[] = [];
    // Beside each option lies an input that only forms see.
    for (const control of await view.locator('button:visible, input:visible:not([aria-hidden=true])').all()) {
      // "nearest" scrolls no further than needed. A control that ends up beneath a fixed bar
      // therefore stays covered and is reported.
      await control.evaluate((element) => element.scrollIntoView({ block: 'nearest' }));
      if (!(await isInSight(control))) found.push(await control.evaluate((element) => element.outerHTML));
    }
    return found;
  };
  // all() doesn't wait for anything: without this line a tool not yet drawn would give an empty
  // list, and the check would pass without having looked at a control.
  await button(tool, 'Kopf- und Fußzeile').waitFor();
  expect(await hidden(tool)).toEqual([]);
  await press(tool, 'Kopf- und Fußzeile');
  const dialog = page.getByRole('dialog', { name: 'Kopf- und Fußzeile' });
  await button(dialog, 'Hinzufügen').waitFor();
  expect(await hidden(dialog)).toEqual([]);
  expect(errors).toEqual([]);
});

test('at 200 % notices stand whole beside a tool, and those that last leave a dialog its height', async () => {
  const { page } = await openProgram({ viewport: { width: 720, height: 450 } });
  // The content is plain text under a PDF name, so all four files fail and one notice sums them
  // up.
  const broken = ['Eins.pdf', 'Zwei.pdf', 'Drei.pdf', 'Vier.pdf'].map((name) => asFile(name, 'kein PDF'));
  await openFiles(page, await makePdf('Antrag.pdf'));
  await chooseFiles(page, broken, () => press(page.locator('header'), 'Öffnen'));
  const notice = page.locator('.pv-toast', { hasText: '4 von 4 Dateien' });
  await notice.waitFor();
  await press(page, 'Werkzeuge');
  const tool = await openTool(page, 'Bearbeiten');
  const [box, panel] = [(await notice.boundingBox())!, (await tool.boundingBox())!];
  expect(box.x).toBeGreaterThan(0);
  expect(box.x + box.width).toBeLessThan(panel.x);
  await press(tool, 'Kopf- und Fußzeile');
  // The notice gives way while the dialog is open and returns after Escape. In between, the dialog
  // must get more than 350 of the window's 450 pixels.
  await notice.waitFor({ state: 'hidden' });
  const dialog = page.getByRole('dialog', { name: 'Kopf- und Fußzeile' });
  expect((await dialog.boundingBox())!.height).toBeGreaterThan(350);
  await page.keyboard.press('Escape');
  await notice.waitFor();
});

test('at 300 % a tool leaves the page to whoever points at it, and comes back under the pointer', async () => {
  const { page, errors } = await openProgram({ viewport: { width: 427, height: 240 } });
  await openFiles(page, await makePdf('Antrag.pdf'));
  await press(page, 'Werkzeuge');
  const tool = await openTool(page, 'Kommentieren');
  const note = tool.getByText('Notiz', { exact: true });
  await note.click();
  // Pointing at the page is enough to make the tool give way. The click that follows then reaches
  // the page and places the note.
  await page.mouse.move(200, 115);
  await expect.poll(() => isInSight(note)).toBe(false);
  await page.mouse.click(200, 175);
  await page.getByRole('dialog', { name: 'Notiz' }).waitFor();
  await page.keyboard.press('Escape');
  // 15 pixels above the lower edge of a window 240 high, the pointer brings the tool back.
  await page.mouse.move(200, 225);
  await expect.poll(() => isInSight(note)).toBe(true);
  expect(errors).toEqual([]);
});

test('at 300 % a comment in the list leads to its place on the page', async () => {
  const { page, errors } = await openProgram({ viewport: { width: 427, height: 240 } });
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  // PDF counts from the lower edge, so the note lies 80 to 100 points above the foot of a page 842
  // high, far from its top.
  const note = { Type: 'Annot', Subtype: 'Text', Rect: [300, 80, 320, 100], Contents: PDFString.of('Betrag prüfen') };
  sheet.node.addAnnot(doc.context.register(doc.context.obj(note)));
  await openFiles(page, asFile('Brief.pdf', await doc.save()));
  await press(page, 'Kommentare');
  const list = page.getByRole('region', { name: 'Kommentare', exact: true });
  await list.getByText('Betrag prüfen').click();
  await expect.poll(() => isInSight(page.locator('.textAnnotation'))).toBe(true);
  expect(errors).toEqual([]);
});
