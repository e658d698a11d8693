/** Changing what a page already says, and filling it in; another program reads what was saved. */

import { PDFDocument, rgb, StandardFonts } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { popplerText } from '../scripts/judges/pdf-judges.ts';
import { asFile, closeBrowser, openFiles, openProgram, openTool, savedBytes, type WalkFile } from './program.ts';

// A letter made with pdf-lib is opened anew for each test, its text is changed by mouse and
// keyboard, and the result is checked on the page and mostly also in the saved file as Poppler
// reads it. Tests aim with points in PDF coordinates, which are turned into screen positions once
// the page has settled. The variable page is shared: it is set before each test, and the context
// behind it is closed afterwards. The coordinates in the tests depend on where the letter places
// its text, so the two have to be changed together.
afterAll(closeBrowser);

/**
 * A4 in points. PDF counts y upwards from the bottom edge, the screen downwards from the top.
 */
const [WIDTH, HEIGHT] = [595, 842];

async function makeLetter(): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  const font = await doc.embedFont(StandardFonts.Helvetica);
  const page = doc.addPage([WIDTH, HEIGHT]);
  const write = (text: string, y: number) => page.drawText(text, { x: 60, y, size: 11, lineHeight: 14, font });
  // With a line height of 14 the baselines lie at 790, 776 and 762. A click at y 779 therefore
  // meets the street in the second line.
  write('Erika Mustermann\nHeidestraße 17\n51147 Köln', 790);
  // The hyphen in the first line divides a word, while the one at the end of the second belongs to
  // the expression. The click at 100, 733 lands on the second word of the first line.
  write(
    'Wir danken Ihnen und senden Ihnen heute die Ver-\nträge für den Bau der Strecke zwischen Nord-\nSüd und dem Hafen.',
    730,
  );
  write('Name: ______________________________', 670);
  // Eight boxes of 14 points side by side, from x 60 to 172 and y 630 to 644. The point 67, 637 is
  // the middle of the first.
  for (let box = 0; box < 8; box++) {
    page.drawRectangle({
      x: 60 + 14 * box,
      y: 630,
      width: 14,
      height: 14,
      borderWidth: 0.6,
      borderColor: rgb(0, 0, 0),
    });
  }
  doc.getForm().createTextField('ort').addToPage(page, { x: 60, y: 590, width: 150, height: 20, font });
  // Written as raw operators because the text has to sit inside marked content with its own
  // property. The font name Stamp in the stream must be the one registered on the page in the next
  // line, or the text has no font.
  const stamp = '/Artifact <</PARVELA /Watermark>> BDC BT /Stamp 30 Tf 300 600 Td (ENTWURF) Tj ET EMC';
  page.node.setFontDictionary(doc.context.obj('Stamp'), font.ref);
  page.node.addContentStream(doc.context.register(doc.context.stream(stamp)));
  return asFile('Brief.pdf', await doc.save());
}

let page: Page;

// The function returned here is run by vitest after each test. So each test also fails on errors
// the program reported, without having to check for them itself.
beforeEach(async () => {
  const program = await openProgram();
  ({ page } = program);
  await openFiles(page, await makeLetter());
  await words('Erika').waitFor();
  await page.locator('.pv-direct').waitFor();
  return async () => {
    expect(program.errors).toEqual([]);
    await page.context().close();
  };
});

/**
 * Spans of the text layer can be nested, and an outer one matches by the text of its children. The
 * last match in document order is then the innermost.
 */
const words = (text: string) => page.locator('.pdfViewer > .page .textLayer span', { hasText: text }).last();
const box = (name: string) => page.getByRole('textbox', { name });

/**
 * Waits until the frozen picture over the page is gone, since a position taken earlier might not
 * fit the new drawing. The scale comes from the width on screen: on a sheet 1190 pixels wide it is
 * 2, and the point 80, 779 lies 160 pixels from the left and 126 from the top.
 */
async function onScreen(x: number, y: number): Promise<[number, number]> {
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  const sheet = (await page.locator('.pdfViewer > .page').first().boundingBox())!;
  const scale = sheet.width / WIDTH;
  return [sheet.x + x * scale, sheet.y + (HEIGHT - y) * scale];
}

async function press(x: number, y: number, clickCount = 1) {
  await page.mouse.click(...(await onScreen(x, y)), { clickCount });
}

/**
 * The double-click chooses the word under the point, so what is typed takes its place and the rest
 * of the line stays. It returns when the new text is in the text layer, so that text must lie
 * within one span.
 */
async function typeOver(x: number, y: number, typed: string) {
  await press(x, y, 2);
  await box('Absatz bearbeiten').waitFor();
  await page.keyboard.type(typed);
  await page.keyboard.press('Control+Enter');
  await words(typed).waitFor();
}

const savedText = async () => popplerText(await savedBytes(page));

test('an address keeps its lines, and a divided word joins when it moves', async () => {
  await typeOver(80, 779, 'Ringweg');
  await typeOver(100, 733, 'grüßen herzlich');
  const text = await savedText();
  expect(text).toContain('Erika Mustermann\nRingweg 17\n51147 Köln');
  // A dot does not match a line break, so the divided word has to be whole on the line directly
  // below the changed one. The longer replacement moves the breaks, and the hyphen must not be
  // left in the middle.
  expect(text).toMatch(/Wir grüßen herzlich Ihnen.*\n.*die Verträge für/);
  expect(text).not.toContain('danken');
});

test('a copied paragraph holds its divided words whole', async () => {
  // Without these permissions the page could not read the clipboard back for the check below.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.mouse.click(...(await onScreen(100, 733)), { button: 'right' });
  await page.getByRole('menuitem', { name: 'Absatz kopieren' }).click();
  await page.getByText('Kopiert.').waitFor();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('heute die Verträge für den Bau');
});

test('a double-click while the last change is still being drawn opens the word there, with what is typed', async () => {
  // Taken once, before the first change. Calling onScreen() again later would wait for the swap to
  // end, and this test has to click during it.
  const place = await onScreen(70, 779);
  await page.mouse.dblclick(...place);
  await box('Absatz bearbeiten').waitFor();
  await page.keyboard.type('Ringweg');
  // The wait is started before the key is pressed and awaited after it, so that a short swap is
  // not missed.
  const swap = page.locator('.pv-freeze').waitFor({ state: 'attached' });
  await page.keyboard.press('Control+Enter');
  await swap;
  await page.mouse.dblclick(...place);
  // Typed without waiting for the editor to open. No letter may be lost, and they must replace the
  // word from the first change.
  await page.keyboard.type('Talweg');
  await page.locator('[contenteditable=true]', { hasText: 'Talweg 17' }).waitFor();
  await page.keyboard.press('Control+Enter');
  await words('Talweg').waitFor();
  expect(await savedText()).toContain('Erika Mustermann\nTalweg 17\n51147 Köln');
});

test('undo counts an open text as the last step, also when the search has taken the focus from it', async () => {
  await typeOver(80, 779, 'Ringweg');
  await press(80, 779, 2);
  await box('Absatz bearbeiten').waitFor();
  await page.keyboard.type('Talweg');
  // The second change is still open when the search takes the focus. A single undo then has to
  // remove just that text and leave the first change standing, and redo has to bring it back.
  await page.keyboard.press('Control+f');
  await page.locator('[aria-label="Suchbegriff"]:focus').waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+z');
  await box('Absatz bearbeiten').waitFor({ state: 'detached' });
  await words('Ringweg').waitFor();
  await page.keyboard.press('Control+Shift+z');
  await words('Talweg').waitFor();
  expect(await savedText()).toContain('Erika Mustermann\nTalweg 17\n51147 Köln');
});

test('after a line is changed by keyboard, the focus is on that line again, and letters that follow are explained', async () => {
  await openTool(page, 'Bearbeiten');
  const line = (text: string) => page.getByRole('button', { name: `Text bearbeiten: ${text}` });
  await line('Erika Mustermann').focus();
  await page.keyboard.press('Enter');
  await box('Zeile bearbeiten').waitFor();
  await page.keyboard.press('End');
  await page.keyboard.type('n');
  // In this line editor Enter alone finishes the change; the paragraph editor in the other tests
  // is finished with Control and Enter.
  await page.keyboard.press('Enter');
  await expect.poll(() => line('Erika Mustermannn').evaluate((button) => button === document.activeElement)).toBe(true);
  // The focus is on a button now, so these letters have nowhere to go and have to bring up the
  // hint.
  await page.keyboard.type('Anna');
  await page.getByText('Eine neue Zeile beginnst du mit Umschalt und Enter.').waitFor();
});

// The history goes like this: the first name is changed and kept, then the town is overtyped and
// given up. One undo reopens that text with what was typed, the given key closes it again, and the
// next undo has to reach the first change and not the same text once more.
test.each(['Escape', 'Control+z'])(
  'undo brings back a text that was given up with Escape, and given up again with %s, the step before it',
  async (again) => {
    const typed = page.locator('[contenteditable]:focus');
    const giveUp = async (key = 'Escape') => {
      await page.keyboard.press(key);
      await typed.waitFor({ state: 'detached' });
    };
    await words('Erika').dblclick();
    await typed.waitFor();
    await page.keyboard.type('Anna');
    await page.keyboard.press('Control+Enter');
    await words('Anna').waitFor();
    // The next double-click goes straight to a locator and not through onScreen(), so the wait has
    // to be made here.
    await page.locator('.pv-freeze').waitFor({ state: 'detached' });
    await words('Köln').dblclick();
    await typed.waitFor();
    await page.keyboard.type('Bonn');
    await giveUp();
    await page.keyboard.press('Control+z');
    await expect.poll(() => typed.innerText()).toContain('Bonn');
    await words('Anna').waitFor();
    await giveUp(again);
    await page.keyboard.press('Control+z');
    await words('Erika').waitFor();
    await expect.poll(() => typed.count()).toBe(0);
  },
);

test('a field and a line that are undone and redone faster than they are written are both in the file', async () => {
  const ort = page.locator('input[name="ort"]');
  await ort.click();
  await page.keyboard.type('Bremen');
  await press(150, 674);
  await box('Neuer Text').waitFor();
  await page.keyboard.type('Schulze');
  // The new text is still open when the clicks begin. Two undos take back the text and then the
  // field entry, and two redos restore both, with no pause for the page or the file to catch up.
  for (const name of ['Rückgängig', 'Rückgängig', 'Wiederholen', 'Wiederholen']) {
    await page.getByRole('button', { name, exact: true }).click();
  }
  await words('Schulze').waitFor();
  await expect.poll(() => ort.inputValue()).toBe('Bremen');
  const text = await savedText();
  expect(text).toContain('Schulze');
  expect(text).toContain('Bremen');
});

test('a double-click on the program’s watermark says where it is changed', async () => {
  await press(340, 610, 2);
  await page.getByText('Das ist ein Wasserzeichen').waitFor();
  // The message alone would not be enough: the double-click must not open an editor on the text
  // either.
  await expect.poll(() => page.locator('[contenteditable]').count()).toBe(0);
});

test('an entry on underscores is changed, letter boxes take a letter each, and a field shows every letter', async () => {
  await press(150, 674);
  await box('Neuer Text').waitFor();
  await page.keyboard.type('Müller');
  // A click on an empty part of the page ends the entry.
  await press(450, 800);
  await words('Müller').waitFor();
  // The entry was opened at x 150, but its text begins where the underscores do, so it is met
  // further left, at 108.
  await press(108, 674, 2);
  await box('Text ändern').waitFor();
  await page.keyboard.type('Schulze');
  await page.keyboard.press('Enter');
  await words('Schulze').waitFor();

  await press(67, 637);
  await box('Neuer Text').waitFor();
  // Eight letters and digits besides the space, one for each box.
  await page.keyboard.type('DE89 3704');
  await press(450, 800);
  // The last character may be a span of its own or end a longer one, so both forms are accepted.
  await page.locator('.textLayer span', { hasText: /0\s?4$|^4$/ }).waitFor();

  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  // These letters are missing from the WinAnsi encoding of the standard Helvetica the field was
  // made with, so the field needs another way to show them.
  await page.locator('input[name="ort"]').fill('Łódź');
  const text = await savedText();
  // The letters stand apart in their boxes, so Poppler may report spaces between them.
  expect(text).toMatch(/D ?E ?8 ?9 ?3 ?7 ?0 ?4/);
  expect(text).toContain('Łódź');
  expect(text).not.toContain('Müller');
});
