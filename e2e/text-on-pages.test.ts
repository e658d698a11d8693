/** Typing onto pages. Whatever happens while someone types: no letter gets lost. */

import { PDFDocument, rgb, StandardFonts } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, beforeEach, expect, inject, test } from 'vitest';
import { listOwnTexts } from '../src/editing/own-text/own-text.ts';
import { loadPdf } from '../src/pdf/document.ts';
import {
  asFile,
  closeBrowser,
  makePdf,
  openFiles,
  openProgram,
  openTool,
  savedBytes,
  type WalkFile,
} from './program.ts';

afterAll(closeBrowser);

/**
 * A4 in points. press converts with these numbers, so pages it is used on need this size.
 */
const WIDTH = 595;
const HEIGHT = 842;

/** A heading, two lines, a writing line, a table with empty cells, and a box to tick. */
async function makeForm(): Promise<WalkFile> {
  // The table has two columns, from x 60 to 200 and from 200 to 360, and three rows of 25 points.
  // The top row holds the headings; a press at (100, 637) hits the upper empty cell under "Name",
  // one at (100, 612) the lower.
  const doc = await PDFDocument.create();
  const font = await doc.embedFont(StandardFonts.Helvetica);
  // This is the page of the PDF; inside this function it hides the browser page of the same name.
  const page = doc.addPage([WIDTH, HEIGHT]);
  const line = (x1: number, y1: number, x2: number, y2: number) =>
    page.drawLine({ start: { x: x1, y: y1 }, end: { x: x2, y: y2 }, thickness: 0.7 });
  const text = (words: string, x: number, y: number, size = 11) => page.drawText(words, { x, y, size, font });
  text('Antrag', 60, 780, 18);
  text('Erste Zeile', 60, 750);
  text('Zweite Zeile', 60, 710);
  for (const x of [60, 200, 360]) line(x, 600, x, 675);
  for (const y of [600, 625, 650, 675]) line(60, y, 360, y);
  text('Name', 65, 658, 10);
  text('Ort', 205, 658, 10);
  page.drawRectangle({ x: 60, y: 560, width: 11, height: 11, borderWidth: 0.8, borderColor: rgb(0, 0, 0) });
  text('Ja', 78, 562, 10);
  return asFile('Antrag.pdf', await doc.save());
}

/**
 * Shared by the helpers below and set anew before each test. The crash test puts another page here
 * halfway through.
 */
let page: Page;
let errors: string[];

beforeEach(async () => {
  ({ page, errors } = await openProgram());
  await openFiles(page, await makeForm());
  await words('Antrag').waitFor();
  // The words can be visible before the layer that takes presses for typing is there, so both are
  // awaited.
  await page.locator('.pv-direct').waitFor();
  // Vitest runs the returned function after the test. It reads both variables only then, so it
  // closes the context of whichever page is current, and a test that provokes an error has to
  // empty the list itself.
  return async () => {
    expect(errors).toEqual([]);
    await page.context().close();
  };
});

/**
 * Matches parts of a span's text. The last match is taken, as a short word may occur in several
 * spans.
 */
const words = (text: string) => page.locator('.pdfViewer > .page .textLayer span', { hasText: text }).last();

let sheet: { x: number; y: number; width: number };

async function press(x: number, y: number) {
  // While an edit swaps the pages, there may be none for a moment.
  sheet = (await page.locator('.pdfViewer > .page').first().boundingBox()) ?? sheet;
  const scale = sheet.width / WIDTH;
  // PDF points count from the bottom left, the mouse from the top left. On a page shown 1190
  // pixels wide the scale is 2, so y 637 becomes (842 - 637) * 2 = 410 pixels below the page's top
  // edge.
  await page.mouse.click(sheet.x + x * scale, sheet.y + (HEIGHT - y) * scale);
}

/**
 * The name tells which kind of editing is open: "Zeile bearbeiten" for a line that belongs to the
 * page, "Neuer Text" for a new entry, "Text ändern" for a text added earlier.
 */
const box = (name: string) => page.getByRole('textbox', { name });

/**
 * Leaves the box open with the addition in it. How the edit ends, by Enter, a press elsewhere or a
 * crash, is up to the test.
 */
async function editLine(text: string, addition: string) {
  await words(text).dblclick();
  await box('Zeile bearbeiten').waitFor();
  await page.keyboard.press('End');
  await page.keyboard.type(addition);
}

test('a press elsewhere, and the next line while the first is still being written', async () => {
  await editLine('Erste Zeile', ' eins');
  await press(400, 500);
  // Begins without waiting for the first line to be written, which is the overlap under test. Both
  // lines are looked for only at the end.
  await editLine('Zweite Zeile', ' zwei');
  await page.keyboard.press('Enter');
  await words('Erste Zeile eins').waitFor();
  await words('Zweite Zeile zwei').waitFor();
});

test('a line that is emptied and saved takes what is typed next', async () => {
  // Measured before the edit, since the line is gone by the time the new word is compared with it.
  const old = (await words('Erste Zeile').boundingBox())!;
  await words('Erste Zeile').dblclick();
  await box('Zeile bearbeiten').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
  await page.keyboard.press('Control+s');
  // Typed right after the save without a wait, so the letters arrive while the emptied line may
  // still be on its way into the file.
  await page.keyboard.type('Jürgens', { delay: 40 });
  await page.keyboard.press('Enter');
  await words('Jürgens').waitFor();
  await expect.poll(() => words('Erste Zeile').count()).toBe(0);
  // Whether the empty line was already written decides what the name becomes: part of the line, or a text in its place.
  await expect
    .poll(async () => {
      const { x, y, height } = (await words('Jürgens').boundingBox())!;
      // Adding 0 turns -0 into 0: an offset of -0.3 rounds to -0, which toEqual wouldn't accept as
      // 0.
      return [x - old.x, y - old.y, height - old.height].map((off) => Math.round(off) + 0);
    })
    .toEqual([0, 0, 0]);
});

test('a form with writing lines, filled by mouse and Enter in turn', async () => {
  const doc = await PDFDocument.create();
  // The PDF page here hides the outer variable of the same name, which press goes on using for the
  // place on screen.
  const sheet = doc.addPage([WIDTH, HEIGHT]);
  const font = await doc.embedFont(StandardFonts.Helvetica);
  for (const [index, label] of ['Name', 'Ort', 'Telefon', 'Beruf'].entries()) {
    // The baselines are 740, 706, 672 and 638, so the presses below at 742, 704, 674 and 640 hit
    // Name, Ort, Telefon and Beruf.
    sheet.drawText(`${label}: ${'_'.repeat(30)}`, { x: 60, y: 740 - 34 * index, size: 11, font });
  }
  await openFiles(page, asFile('Striche.pdf', await doc.save()));
  await words('Beruf').waitFor();
  await page.locator('.pv-direct').waitFor();

  await press(150, 742);
  await box('Neuer Text').waitFor();
  await page.keyboard.type('We');
  // Saved in the middle of the name.
  await page.keyboard.press('Control+s');
  // Goes on in the same box after the save. The letters from before and after it must end up as
  // one word, "Weiss".
  await page.keyboard.type('iss');
  await page.keyboard.press('Enter');
  // The next line opens by itself; a press anywhere on it changes nothing but the caret.
  await page.getByText('Auf der Linie „Ort“').waitFor();
  // Three presses at different places on the line, with letters after each. They add up to "Koeln"
  // only if the caret returns to the end of the entry each time.
  for (const [x, letters] of [
    [240, 'Ko'],
    [180, 'el'],
    [255, 'n'],
  ] as const) {
    await press(x, 704);
    await page.keyboard.type(letters);
  }
  await expect.poll(() => box('Neuer Text').textContent()).toBe('Koeln');
  // The pages are being swapped for those with the town.
  await press(200, 640);
  await page.keyboard.type('Maurer', { delay: 40 });
  await press(200, 674);
  await page.keyboard.type('0123', { delay: 40 });
  await page.keyboard.press('Enter');
  for (const text of ['Weiss', 'Koeln', 'Maurer', '0123']) await words(text).waitFor();
});

test('entries of a form are corrected by a click beside them, and by the way back', async () => {
  const doc = await PDFDocument.create();
  const form = doc.addPage([WIDTH, HEIGHT]);
  const font = await doc.embedFont(StandardFonts.Helvetica);
  for (const [index, label] of ['Name', 'Ort'].entries()) {
    form.drawText(`${label}: ${'_'.repeat(30)}`, { x: 60, y: 740 - 34 * index, size: 11, font });
  }
  // Six boxes side by side from x 60 to 168. The loop variable hides the helper box, which isn't
  // needed inside the loop.
  for (let box = 0; box < 6; box++) {
    form.drawRectangle({ x: 60 + 18 * box, y: 640, width: 18, height: 18, borderWidth: 1, borderColor: rgb(0, 0, 0) });
  }
  await openFiles(page, asFile('Kurs.pdf', await doc.save()));
  await words('Ort').waitFor();
  await page.locator('.pv-direct').waitFor();
  await press(150, 742);
  await page.keyboard.type('Weiss');
  await page.keyboard.press('Tab');
  await page.keyboard.type('Kohln');
  await page.keyboard.press('Tab');
  // The town is still being written.
  await page.keyboard.press('Shift+Tab');
  // Going back to the town and typing replaces the whole entry: "Kohln" is missing from the final
  // list.
  await page.keyboard.type('Koeln');
  await page.keyboard.press('Tab');
  await page.keyboard.type('123456');
  await page.keyboard.press('Enter');
  await words('6').waitFor();
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });

  // Lies on the line to the right of "Weiss", not on the word, and what is typed still continues
  // the entry.
  await press(230, 744);
  await page.keyboard.type(' jun.');
  await page.keyboard.press('Enter');
  await words('Weiss jun.').waitFor();
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  // In a row of boxes the letter typed takes the place of the one that was pressed.
  await press(60 + 18 * 2.5, 649);
  await page.keyboard.type('9');
  await page.keyboard.press('Enter');
  await words('9').waitFor();
  const texts = listOwnTexts(await loadPdf(await savedBytes(page))).map(({ text }) => text);
  // Each digit in the row is a text of its own. Sorting puts digits before letters, so the 9 that
  // replaced the 3 comes after the 6.
  expect(texts.sort().join(' ')).toBe('1 2 4 5 6 9 Koeln Weiss jun.');
});

test('an entry of another program goes on with what is typed after a click beside it', async () => {
  const doc = await PDFDocument.create();
  const form = doc.addPage([WIDTH, HEIGHT]);
  const size = 11;
  form.drawText('Name:', { x: 60, y: 740, size });
  form.drawLine({ start: { x: 110, y: 738 }, end: { x: 400, y: 738 } });
  // Drawn straight into the page in another font, so it isn't an entry that this program wrote.
  // The press at x 300 then falls on the line well behind the word.
  form.drawText('Weiss', { x: 150, y: 740, size, font: await doc.embedFont(StandardFonts.Courier) });
  await openFiles(page, asFile('Halb.pdf', await doc.save()));
  await words('Weiss').waitFor();
  await page.locator('.pv-direct').waitFor();
  await press(300, 743);
  await page.keyboard.type(' jun.');
  await page.keyboard.press('Enter');
  // Looks for the addition alone, which leaves open whether it shares a span with the old word.
  await words('jun.').waitFor();
});

test('a row of boxes, each for one letter, saved in the middle of a name', async () => {
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([WIDTH, HEIGHT]);
  const border = { height: 18, borderWidth: 1, borderColor: rgb(0, 0, 0) };
  // Box number n starts at 160 + 18 * n, counted from 0, so the press at x 168 falls into the
  // first one.
  for (let box = 0; box < 14; box++) sheet.drawRectangle({ x: 160 + 18 * box, y: 740, width: 18, ...border });
  await openFiles(page, asFile('Kästchen.pdf', await doc.save()));
  await page.locator('.pv-direct').waitFor();
  await press(168, 749);
  await box('Neuer Text').waitFor();
  await page.keyboard.type('Annx ');
  // The wait starts before the shortcut and is awaited only after more typing, so the corrections
  // fall into the running save.
  const firstSave = page.waitForEvent('download');
  await page.keyboard.press('Control+s');
  // The two presses of Backspace take away the blank and the x. "Ann" and "a Maria" then make
  // "Anna Maria".
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Backspace');
  await page.keyboard.type('a Maria');
  await firstSave;
  await page.keyboard.press('Enter');
  const texts = listOwnTexts(await loadPdf(await savedBytes(page)));
  // The blank isn't written as a text, so the joined letters lack it.
  expect(texts.map(({ text }) => text).join('')).toBe('AnnaMaria');
  // A blank takes a box as well.
  expect(Math.round((texts[4].x - texts[3].x) / 18)).toBe(2);

  await openTool(page, 'Bearbeiten');
  // Choosing the one letter M has to bring back the whole entry, including the blank that has no
  // text of its own.
  await page.getByRole('button', { name: 'Text bearbeiten: M' }).click();
  await box('Neuer Text').waitFor();
  await expect.poll(() => box('Neuer Text').textContent()).toBe('Anna Maria');
  await page.keyboard.press('Escape');
});

test('Enter begins a new line in a large box behind which nothing is left to fill', async () => {
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([WIDTH, HEIGHT]);
  const font = await doc.embedFont(StandardFonts.Helvetica);
  sheet.drawText('Bemerkungen', { x: 60, y: 705, size: 11, font });
  // The only place to fill on this page, so Enter has no next field to go to and breaks the line
  // instead.
  sheet.drawRectangle({ x: 60, y: 600, width: 400, height: 100, borderWidth: 1, borderColor: rgb(0, 0, 0) });
  await openFiles(page, asFile('Bemerkungen.pdf', await doc.save()));
  await words('Bemerkungen').waitFor();
  await page.locator('.pv-direct').waitFor();
  await press(150, 680);
  await box('Neuer Text').waitFor();
  await page.keyboard.type('Bitte klingeln.', { delay: 20 });
  await page.keyboard.press('Enter');
  await page.keyboard.type('Zweiter Stock', { delay: 20 });
  // Saved while the box is still open: what is being typed has to be in the file, as one text with
  // a line break.
  const [text] = listOwnTexts(await loadPdf(await savedBytes(page)));
  expect(text.text).toBe('Bitte klingeln.\nZweiter Stock');
  await press(300, 400);
  await words('Zweiter Stock').waitFor();
});

test('the edit tool takes clicks and letters that come faster than its text boxes', async () => {
  await openTool(page, 'Bearbeiten');
  await page.getByRole('button', { name: 'Text bearbeiten: Erste Zeile' }).waitFor();
  const devtools = await page.context().newCDPSession(page);
  // Makes the page run four times slower, so that clicks and keys overtake the opening of the text
  // boxes.
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // Deliberately waits for nothing between press, letters and Enter; a letter typed before its box
  // exists must not be lost.
  const write = async (entries: [x: number, y: number, text: string][]) => {
    for (const [x, y, text] of entries) {
      await press(x, y);
      await page.keyboard.type(text);
      await page.keyboard.press('Enter');
    }
  };
  // These two points lie on "Zweite Zeile" and on the heading, so existing lines are edited here.
  // The later calls use empty spots.
  await write([
    [80, 713, 'Unten'],
    [80, 784, 'Oben'],
  ]);
  for (const text of ['Unten', 'Oben']) await words(text).waitFor();
  await page.getByRole('radio', { name: 'Text hinzufügen' }).click();
  await page.locator('.pv-text-sheet').waitFor();
  await write([
    [100, 500, 'Erstens'],
    [300, 540, 'Zweitens'],
  ]);
  for (const text of ['Erstens', 'Zweitens']) await words(text).waitFor();
  // So do those who end a text by pressing where the next one goes.
  await press(100, 400);
  await page.keyboard.type('Viertens');
  // One press does two things: it ends "Viertens" and opens the box for the next text.
  await press(300, 400);
  await page.keyboard.type('Fünftens');
  await words('Viertens').waitFor();
  await press(100, 340);
  await words('Fünftens').waitFor();
  await page.keyboard.type('Sechstens');
  await page.keyboard.press('Enter');
  await words('Sechstens').waitFor();
  // Pressed again, a text is changed and none is written across it.
  await press(115, 496);
  await box('Text ändern').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('Drittens');
  await page.keyboard.press('Enter');
  await words('Drittens').waitFor();
  await expect.poll(() => words('Erstens').count()).toBe(0);
});

test('another document comes to the front while someone types', async () => {
  await editLine('Erste Zeile', ' bleibt');
  // WalkFile can also be a plain path; the cast leaves the form that carries the bytes.
  const other = (await makePdf('Anderes.pdf')) as Exclude<WalkFile, string>;
  // A drop event needs a DataTransfer made inside the page. The bytes travel there as base64,
  // because arguments are serialized on the way.
  const data = await page.evaluateHandle((base64) => {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
    const transfer = new DataTransfer();
    transfer.items.add(new File([bytes], 'Anderes.pdf', { type: 'application/pdf' }));
    return transfer;
  }, other.buffer.toString('base64'));
  await page.dispatchEvent('main', 'drop', { dataTransfer: data });
  await words('Anderes.pdf, Seite 1').waitFor();
  // The box must not stay open over a document it doesn't belong to.
  await expect.poll(() => page.locator('[contenteditable]').count()).toBe(0);
  await page.getByRole('tab', { name: 'Antrag.pdf' }).click();
  // The addition was never confirmed, so the switch itself must have written it, and into the
  // document it was typed in.
  await words('Erste Zeile bleibt').waitFor();
});

// Each row gives the title, the typing, the name of the box that must come back, and its full
// text. The typing is a function because the page exists only once the test runs.
test.each([
  [
    'a line of the page',
    async () => editLine('Erste Zeile', ' geht weiter'),
    'Zeile bearbeiten',
    'Erste Zeile geht weiter',
  ],
  [
    'a cell',
    async () => {
      await press(100, 637);
      await box('Neuer Text').waitFor();
      await page.keyboard.type('Müller');
    },
    'Neuer Text',
    'Müller',
  ],
])('what was being typed into %s is there again after a crash', async (_, type, name, text) => {
  await type();
  // The pause after which it is kept, and the idle moment in which the document is.
  await expect.poll(keptKeys).toEqual([expect.stringMatching(/^draft:/), expect.stringMatching(/^session:/)]);
  const context = page.context();
  // Skips the handlers that run on leaving a page, as a crash would. The context stays open, and
  // with it the stored records.
  await page.close({ runBeforeUnload: false });
  // Assigned to the shared variable, so that box, words, keptKeys and the cleanup work on the new
  // page.
  page = await context.newPage();
  await page.goto(new URL('/', inject('address')).href);
  await page.getByRole('tab', { name: 'Antrag.pdf' }).waitFor();
  await expect.poll(() => box(name).textContent()).toBe(text);
  await box(name).press('Enter');
  await words(text).waitFor();
  // Once the text is written into the document one record goes; otherwise it would be offered
  // again at the next start.
  await expect.poll(async () => (await keptKeys()).length).toBe(1);
});

/** Of the records that a crash leaves on the device. */
function keptKeys(): Promise<string[]> {
  return page.evaluate(async () => {
    const open = indexedDB.open('parvela');
    await new Promise((resolve) => {
      open.onsuccess = resolve;
    });
    const keys = open.result.transaction('values').objectStore('values').getAllKeys();
    await new Promise((resolve) => {
      keys.onsuccess = resolve;
    });
    open.result.close();
    // Other values live in the same store, so only keys with these two prefixes count.
    return keys.result.map(String).filter((key) => /^(draft|session):/.test(key));
  });
}

test('an edit that fails gives the text back', async () => {
  // Characters the fonts at hand don't have, which makes the writing fail after the box has
  // already closed.
  await editLine('Antrag', ' 漢字');
  await page.keyboard.press('Enter');
  await page.getByText('fehlt in den Schriften').waitFor();
  await expect.poll(() => box('Zeile bearbeiten').textContent()).toBe('Antrag 漢字');
  // Empties the list in place, because the cleanup expects it to be empty and the failure above
  // was intended.
  errors.splice(0);
});

test('a form is filled with Tab, ticked, saved while typing, and changed after it was opened again', async () => {
  await press(100, 637);
  await box('Neuer Text').waitFor();
  await page.keyboard.type('Müller');
  // Moves to the cell on the right in the same row, which is the one under "Ort".
  await page.keyboard.press('Tab');
  await page.keyboard.type('Łódź');
  await page.getByText('In der Zelle „Ort“').waitFor();
  await expect.poll(() => box('Neuer Text').textContent()).toBe('Łódź');
  // Inside the small square, which reaches from 60 to 71 and from 560 to 571. The press also ends
  // the entry in the cell, and the box gets an X instead of a text box.
  await press(65, 565);
  await words('X').waitFor();

  await press(100, 612);
  await box('Neuer Text').waitFor();
  await page.keyboard.type('Meier');
  // Saved while "Meier" is still in its box. The wait for the download is set up together with the
  // shortcut so that it can't be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.keyboard.press('Control+s')]);
  await page.getByRole('tab', { name: 'Antrag.pdf' }).click({ button: 'middle' });
  await page.getByRole('tab').waitFor({ state: 'detached' });

  // Opened from the downloaded file after the tab was closed, so what shows now comes from the
  // file alone.
  await openFiles(page, (await download.path()) as string);
  await words('Meier').waitFor();
  await page.locator('.pv-direct').waitFor();
  for (const text of ['Müller', 'Łódź', 'X']) await words(text).waitFor();
  await words('Müller').dblclick();
  // This name instead of "Zeile bearbeiten" shows that the entry is recognised as one the program
  // added, even after reopening.
  await box('Text ändern').waitFor();
  // Nothing of the old name may show beside a shorter new one.
  const [old, cover] = await Promise.all(
    [box('Text ändern'), page.locator('.pv-text-cover')].map((one) => one.boundingBox()),
  );
  // The cover over the old text must be as wide as the box, to within half a pixel.
  expect(cover!.width).toBeCloseTo(old!.width, 0);
  await page.keyboard.type('Schulze');
  await page.keyboard.press('Enter');
  await words('Schulze').waitFor();
  await expect.poll(() => words('Müller').count()).toBe(0);
});

test('a selection follows a quick mouse that first leaves the line', async () => {
  const [from, to] = [(await words('Antrag').boundingBox())!, (await words('Zweite Zeile').boundingBox())!];
  await page.mouse.move(from.x + 1, from.y + from.height / 2);
  await page.mouse.down();
  // Leaves the line to the right, where no text lies below the mouse. The selection must survive
  // this gap.
  await page.mouse.move(from.x + from.width + 60, from.y + from.height / 2);
  // Only two steps to the target, so the line in between gets hardly any mouse event and must be
  // selected all the same.
  await page.mouse.move(to.x + to.width - 1, to.y + to.height / 2, { steps: 2 });
  await page.mouse.up();
  expect(await page.evaluate(() => getSelection()!.toString())).toBe('Antrag\nErste Zeile\nZweite Zeile');
});

test('a date typed part by part into "__.__.____" has each digit at its place', async () => {
  const form = await PDFDocument.create();
  form.addPage([400, 300]).drawText('geboren am __.__.____   in __________', { x: 40, y: 200, size: 12 });
  // A page of its own that hides the shared one. The form is 400 points wide and 300 high, so
  // press with its A4 numbers can't be used.
  const { page, context, errors } = await openProgram();
  await openFiles(page, asFile('Antrag.pdf', await form.save()));
  const sheet = (await page.locator('.pdfViewer .page').first().boundingBox())!;
  const scale = sheet.width / 400;
  // Here y counts from the top: 96 points down is 204 from the bottom, just above the baseline at
  // 200 and over the first blank of the date.
  await page.mouse.click(sheet.x + 111 * scale, sheet.y + 96 * scale);
  await page.locator('.pv-text-box').waitFor();
  // A Tab after each part leads to the next gap: day, month, year, then the line for the town.
  for (const part of ['03', '04', '1948', 'Ulm']) {
    await page.keyboard.type(part);
    await page.keyboard.press('Tab');
  }
  // Sorted from left to right, so the result shows where each digit stands and not when it was
  // written.
  const texts = listOwnTexts(await loadPdf(await savedBytes(page))).sort((a, b) => a.x - b.x);
  // Spreading the string gives eight single digits: each has a text of its own, while "Ulm" on the
  // plain line is one.
  expect(texts.map(({ text }) => text)).toEqual([...'03041948', 'Ulm']);
  expect(errors).toEqual([]);
  await context.close();
});
