/** The window at every width, and where keys and focus go. */

import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import {
  asFile,
  button,
  chooseFiles,
  closeBrowser,
  downloaded,
  makePdf,
  openFiles,
  openProgram,
  savedBytes,
} from './program.ts';

afterAll(closeBrowser);

/**
 * This is the text of the field, so it is compared with '2' and not with 2.
 */
const pageNumber = (page: Page) => page.getByRole('textbox', { name: 'Seite', exact: true }).inputValue();
/**
 * In capitals, as HTML gives tag names. When nothing has the focus, it is 'BODY'.
 */
const focused = (page: Page) => page.evaluate(() => document.activeElement!.tagName);

/**
 * Waits until the menu has left the page, so that the next key or click of a test doesn't land in
 * it.
 */
async function chooseLayout(page: Page, name: string): Promise<void> {
  await button(page, 'Seitenanzeige').click();
  await page.getByRole('menuitemradio', { name }).click();
  await page.keyboard.press('Escape');
  await page.getByRole('menu').waitFor({ state: 'detached' });
}

test('at every width the toolbar is one row, none of its buttons is covered, and the page has room', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf', 120));
  await page.keyboard.press('Control+d');
  await button(page, 'Ausfüllbare Stellen ausblenden').waitFor();
  // 55 steps of 22 lead from 1600 to exactly 390, so both ends are measured, 56 widths in all.
  for (let width = 1600; width >= 390; width -= 22) {
    await page.setViewportSize({ width, height: 900 });
    // The first width this holds for is 1006, after 1028. The bar is measured only when the panel
    // is gone, not while it is still on its way out.
    if (width < 1024) await page.locator('.pv-side-panel').waitFor({ state: 'detached' });
    const found = await page.locator('.pv-toolbar').evaluate((bar) => ({
      covered: [...bar.querySelectorAll('button:enabled')]
        .filter((control) => {
          // Looks at two points at half height, 4 pixels in from the left and right edge: for a
          // button from 100 to 140, at 104 and 136. What lies on top there has to be the button or
          // something in it, such as its icon. Outside the window there is no element, which
          // counts as covered too. Buttons without a width are not shown and are passed over.
          const { x, y, width, height } = control.getBoundingClientRect();
          return (
            width > 0 &&
            [x + 4, x + width - 4].some((left) => !control.contains(document.elementFromPoint(left, y + height / 2)))
          );
        })
        .map((control) => control.ariaLabel),
      height: bar.clientHeight,
      hasRoom: bar.clientWidth >= 335,
    }));
    // The list holds the labels, so a failure names the buttons as well as the width. A second row
    // would make the bar higher than 48.
    expect(found, `${width} px`).toEqual({ covered: [], height: 48, hasRoom: true });
  }
  // The window is still 390 wide here, so this also shows that a command can be reached at the
  // narrowest width.
  await button(page, 'Weitere Befehle').click();
  await page.getByRole('menuitem', { name: 'Nächste Seite' }).click();
  await expect.poll(() => pageNumber(page)).toBe('2');
  expect(errors).toEqual([]);
});

test('a title that is only typed outlasts another tab and is saved; keys stay in a dialog', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Eins.pdf'), await makePdf('Zwei.pdf'));
  await page.getByRole('button', { name: /^Eigenschaften/ }).click();
  // The panel takes the focus when it opens. Waiting for that keeps it from pulling the focus out
  // of the field while the title is typed.
  await expect.poll(() => focused(page)).toBe('ASIDE');
  const title = page.getByRole('textbox', { name: 'Titel' });
  // `fill` neither presses Enter nor leaves the field, so the click on the other tab meets a title
  // that has only been typed.
  await title.fill('Mietvertrag');
  await page.getByRole('tab', { name: 'Eins.pdf' }).click();
  await page.getByRole('tab', { name: 'Zwei.pdf' }).click();
  await expect.poll(() => title.inputValue()).toBe('Mietvertrag');
  // The shortcut is pressed in the field itself, again without leaving it first. The title is then
  // read from the saved file, since the screen would show it either way.
  const { buffer } = await downloaded(page, () => title.press('Control+s'));
  expect((await PDFDocument.load(buffer)).getTitle()).toBe('Mietvertrag');
  expect(await focused(page)).toBe('INPUT');

  await button(page, 'Mehr').click();
  await page.getByRole('menuitem', { name: 'Einstellungen' }).click();
  await page.getByRole('dialog', { name: 'Einstellungen' }).waitFor();
  // Must not reach the document behind the dialog, where it could take the title back.
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Einstellungen' }).waitFor({ state: 'detached' });
  // Tasks run in their order: an undo would have come before this one.
  expect((await PDFDocument.load(await savedBytes(page))).getTitle()).toBe('Mietvertrag');
  expect(errors).toEqual([]);
});

test('single pages turn by keys and wheel, a cover stands alone, and the text view scrolls by keys', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf', 30));
  await chooseLayout(page, 'Mit Deckblatt');
  // A spread of two pages would count 2 here; the cover has to be the only one in the first.
  await expect.poll(() => page.locator('.spread').first().locator('.page').count()).toBe(1);
  await chooseLayout(page, 'Keine');
  await chooseLayout(page, 'Einzelseite');
  await page.keyboard.press('Control+0');
  await page.keyboard.press('Control+g');
  await page.getByRole('textbox', { name: 'Seite', exact: true }).fill('5');
  await page.keyboard.press('Enter');
  // Each key goes on from where the one before has led: 5, 6, 7, 8 and back to 7. The number is
  // awaited every time, so no key is sent while a page is still turning.
  for (const [key, expected] of [
    ['ArrowDown', '6'],
    ['Space', '7'],
    ['ArrowRight', '8'],
    ['ArrowUp', '7'],
  ]) {
    await page.keyboard.press(key);
    await expect.poll(() => pageNumber(page), { message: key }).toBe(expected);
  }
  // The wheel acts on what is under the pointer, so the pointer has to be over the pages first.
  await page.locator('.pv-viewer').hover();
  await page.mouse.wheel(0, 120);
  await expect.poll(() => pageNumber(page)).toBe('8');

  // Of all the page buttons, just one can be reached with Tab; the arrow keys move on from there.
  // Otherwise a person would have to tab through 30 of them.
  await expect.poll(() => page.locator('.pv-side-panel [role="listitem"] button[tabindex="0"]').count()).toBe(1);
  await button(page, 'Seite 8').press('ArrowDown');
  await expect.poll(() => page.evaluate(() => document.activeElement!.ariaLabel)).toBe('Seite 9');

  await button(page, 'Textansicht').click();
  const last = page.getByText('Vertrag.pdf, Seite 30');
  await last.waitFor();
  await page.keyboard.press('End');
  // `waitFor` is content with text far below the window. The distance from the top tells whether
  // the keys have really scrolled to it.
  await expect.poll(async () => (await last.boundingBox())!.y).toBeLessThan(900);
  expect(errors).toEqual([]);
});

test('in full screen keys and wheel turn the pages, also after a click on one', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Vertrag.pdf', 5));
  await page.keyboard.press('Control+l');
  // Joins the numbers of all pages in full screen, so '1' also says that no second page is there,
  // which would give '1,2'. Before full screen begins it is empty.
  const shown = () =>
    page.locator(':fullscreen .page').evaluateAll((pages) => pages.map(({ dataset }) => dataset.pageNumber).join());
  await expect.poll(shown).toBe('1');
  // Puts the pointer and the focus on the page. It must not turn it: the first key below has to
  // lead from 1 to 2.
  await page.locator('.textLayer').click();
  for (const [key, expected] of [
    ['Space', '2'],
    ['ArrowDown', '3'],
    ['Shift+Space', '2'],
  ]) {
    await page.keyboard.press(key);
    await expect.poll(shown, { message: key }).toBe(expected);
  }
  await page.mouse.wheel(0, 120);
  await expect.poll(shown).toBe('3');
  await page.locator('.textLayer').click();
  await page.evaluate(() => document.exitFullscreen());
  await expect.poll(() => page.locator('.pdfViewer .page').count()).toBe(5);
  // The page reached in full screen is kept, and the focus is on an element of the view rather
  // than lost to the body.
  expect([await pageNumber(page), await focused(page)]).toEqual(['3', 'DIV']);
  expect(errors).toEqual([]);
});

test('the only copy of unsaved work goes only after a question; fields keep nothing in the browser', async () => {
  const { page } = await openProgram();
  const form = await PDFDocument.create();
  form.getForm().createTextField('Name').addToPage(form.addPage(), { x: 60, y: 700 });
  await openFiles(page, asFile('Antrag.pdf', await form.save()));
  // The selector is a check in itself: a field without `autocomplete="off"` would not be found,
  // and the test would run out of time.
  await page.locator('.annotationLayer input[autocomplete="off"]').fill('Anna');
  await page.getByRole('tab', { name: /ungespeichert/ }).press('Delete');
  await button(page, 'Später weitermachen').click();
  // The order matters: after "Abbrechen" the card has to be there still, and only then can it be
  // discarded.
  for (const [answer, cards] of [
    ['Abbrechen', 1],
    ['Verwerfen', 0],
  ] as const) {
    await button(page, 'Antrag.pdf aus der Liste nehmen').click();
    await button(page, answer).click();
    // One card is there before the answer too, so counting waits until the question is gone.
    await button(page, answer).waitFor({ state: 'detached' });
    await expect.poll(() => page.getByRole('button', { name: /^Antrag.pdf öffnen/ }).count()).toBe(cards);
  }
});

test('on a laptop with a touch screen, a finger on the unseen close button of a tab chooses the tab', async () => {
  const { context, page } = await openProgram();
  await openFiles(page, await makePdf('Eins.pdf'), await makePdf('Zwei.pdf'));
  const tab = page.getByRole('tab', { name: 'Eins.pdf' });
  const { x, y, width, height } = (await tab.boundingBox())!;
  // Not `hasTouch`, which would take the mouse away.
  const screen = await context.newCDPSession(page);
  // 18 pixels in from the right edge at half height, where the close button lies: for a tab 200
  // wide and 40 high at the corner, (182, 20).
  const finger = { x: x + width - 18, y: y + height / 2 };
  // Both are sent in this order without waiting for a reply to the first, which keeps the touch a
  // short tap.
  await Promise.all([
    screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] }),
    screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
  ]);
  await page.getByRole('tab', { name: 'Eins.pdf', selected: true }).waitFor();
  // The tab was chosen, and neither of the two was closed.
  await expect.poll(() => page.getByRole('tab').count()).toBe(2);
});

test('a file whose pages cannot be read says so', async () => {
  const { page } = await openProgram();
  // Object 4 is a bare number where a page is expected. It is listed three times to agree with
  // `Count`, so the file has a proper catalog and page tree, and only the pages themselves fail.
  const withKids = (kids: string) =>
    `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[${kids}]/Count 3>>endobj\n3 0 obj<</Type/Page/MediaBox[0 0 99 99]>>endobj\n4 0 obj 7 endobj\ntrailer<</Root 1 0 R>>`;
  const open = () => page.locator('header').getByRole('button', { name: 'Öffnen' }).click();
  await chooseFiles(page, asFile('Kaputt.pdf', withKids('4 0 R 4 0 R 4 0 R')), open);
  await page.getByText('Kaputt.pdf konnte nicht geöffnet werden.').first().waitFor();
});

test('a browser that is too old is told so', async () => {
  const { context, page } = await openProgram();
  // Such a script runs before those of the page, but only from the next load on. That is why the
  // program, already open, is loaded again.
  await context.addInitScript(() => Reflect.deleteProperty(Math, 'sumPrecise'));
  await page.reload();
  await expect.poll(() => page.locator('body').innerText()).toMatch(/^Dieser Browser ist zu alt für Parvela\./);
});
