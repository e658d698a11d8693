/** What fingers do on a phone: a swipe scrolls, two of them zoom, and only a tap or one drawing finger changes anything. */

import { PDFDocument, rgb } from '@cantoo/pdf-lib';
import type { Locator, Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { encryptWithPassword } from '../src/pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../src/pdf/encryption/protection-record.ts';
import {
  asFile,
  button,
  chooseFiles,
  closeBrowser,
  downloaded,
  makePdf,
  openFiles,
  openProgram,
  openTool,
  press,
} from './program.ts';

afterAll(closeBrowser);

/**
 * Tests that need another size spread this and replace only the viewport. The width of 390 stays
 * below the 768 pixels that the last test queries as a breakpoint, and without hasTouch
 * Playwright's tap() would throw.
 */
const PHONE = { viewport: { width: 390, height: 800 }, hasTouch: true, isMobile: true };

/**
 * In CSS pixels from the top left of the window, the same space that boundingBox() answers in, so
 * places read from a box can be touched without converting them.
 */
type Point = [x: number, y: number];

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Real touches, which the browser turns into scrolling, clicks and pointer events by itself. */
async function fingersOn(page: Page) {
  // The session speaks the DevTools protocol directly, because Playwright's own touchscreen only
  // knows a single tap. This ties the helper to Chromium.
  const session = await page.context().newCDPSession(page);
  // The index in the list becomes the id of the finger, so a finger stays the same one only as
  // long as the points keep their order. A touchEnd goes out without points, which lifts all
  // fingers at once.
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: Point[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y], id) => ({ x, y, id })) });
  /** Moves the fingers that are down; the last step is where they rest. */
  const slide = async (from: Point[], to: Point[], steps = 8) => {
    // Starts at 1 because touchStart has already put the fingers at step 0. From y 340 to 200 in 8
    // steps, the first move lands on 322.5 and the last exactly on 200.
    for (let step = 1; step <= steps; step++) {
      const at = (a: number, b: number) => a + ((b - a) * step) / steps;
      // Both lists must be equally long and in the same order, since a finger finds its goal by
      // its index. Every finger is sent in each move, even one that hardly changes its place.
      await send('touchMove', ...from.map(([x, y], id): Point => [at(x, to[id][0]), at(y, to[id][1])]));
    }
  };
  return {
    send,
    slide,
    /** Not awaited in between: a busy page would make it a long press. */
    async tap(...point: Point) {
      const down = send('touchStart', point);
      await pause(30);
      // Waits for both answers only now, so a failure of either one still reaches the test.
      await Promise.all([down, send('touchEnd')]);
    },
    /** Both on their way before the page answers: a busy one would make them two single taps. */
    async tapTwice(...point: Point) {
      const sent: Promise<unknown>[] = [];
      // With 30 ms after each event, the second finger comes down about 60 ms after the first. The
      // literal types that "as const" keeps are what send accepts.
      for (const type of ['touchStart', 'touchEnd', 'touchStart', 'touchEnd'] as const) {
        sent.push(type === 'touchStart' ? send(type, point) : send(type));
        await pause(30);
      }
      await Promise.all(sent);
    },
    // Unlike a tap, each event waits for the answer to the one before, so the page sets the pace
    // and no move overtakes another. Nothing rests between touchStart and the first move, which
    // keeps it from becoming a long press.
    async swipe(from: Point, to: Point) {
      await send('touchStart', from);
      await slide([from], [to]);
      await send('touchEnd');
    },
    // The fingers start 60 pixels apart and end 120 apart, evenly around the point, which doubles
    // their distance. Tests ask for less than a doubling of the page, such as 1.5 times.
    async pinch([x, y]: Point) {
      const spread = (by: number): Point[] => [
        [x - by, y],
        [x + by, y],
      ];
      // One finger lands first and the second joins it, as on a real screen. The second touchStart
      // lists both, because the list holds all fingers that are down, and the first keeps id 0. So
      // for a moment the page sees what could be the start of a tap or a stroke.
      await send('touchStart', spread(30)[0]);
      await send('touchStart', ...spread(30));
      await slide(spread(30), spread(45), 4);
      // Resting fingers let the page be drawn sharply under them, and go on.
      await pause(500);
      // Goes on from 45, exactly where the first slide came to rest; any other start would make
      // the fingers jump.
      await slide(spread(45), spread(60), 4);
      await send('touchEnd');
    },
  };
}

/**
 * The tests' measure of whether the document was changed: an enabled undo button means yes.
 * Because of first(), count() gives 0 or 1, however many changes or matching buttons there are.
 */
const undoable = (page: Page) => page.locator('button[aria-label^="Rückgängig"]:enabled').first();
const scrolled = (page: Page) => page.locator('.pv-viewer').evaluate((view) => view.scrollTop);
/**
 * The width of the first page in whole CSS pixels stands for the zoom. It depends on the window,
 * so tests compare it with an earlier reading instead of a fixed number.
 */
const scale = (page: Page) =>
  page
    .locator('.pdfViewer .page')
    .first()
    .evaluate((element) => element.clientWidth);

/** A page moves above the keyboard once something on it is typed into. People aim when it lies still. */
async function restingPage(page: Page) {
  const place = () => page.locator('.pdfViewer .page').first().boundingBox();
  // Lives outside the poll, so each round compares its reading with the one of the round before.
  let box = await place();
  await expect
    .poll(async () => {
      const before = box;
      box = await place();
      // Two equal readings in a row count as rest. A missing box counts as movement, which is why
      // the result below can't be null once the poll has passed.
      return box && before && box.x === before.x && box.y === before.y && box.width === before.width;
    })
    .toBe(true);
  return box!;
}

/**
 * Returns only when the first page has its text, so a test can aim at words right away. The
 * fingers belong to this one page and can't be used on another.
 */
async function openOnPhone(pages: number) {
  const { page, errors } = await openProgram(PHONE);
  await openFiles(page, await makePdf('Vertrag.pdf', pages));
  await page.locator('.textLayer span').first().waitFor();
  return { page, errors, fingers: await fingersOn(page) };
}

// Undo is checked after every gesture: it must stay disabled after swipes and pinches and become
// enabled after a tap or a stroke. The first half does this with a tool that places something, the
// second with one that draws.
test('with a tool in hand, swipes and two fingers change nothing; a tap places and one finger draws', async () => {
  const { page, errors, fingers } = await openOnPhone(3);
  await button(page, 'Werkzeuge').first().tap();
  await openTool(page, 'Ausfüllen');
  await press(page, 'Häkchen');
  const width = await scale(page);
  // The finger moves up by 140 pixels, yet only more than 50 are asked for below, because the
  // browser uses up the start of a movement to recognise it as scrolling.
  await fingers.swipe([220, 340], [220, 200]);
  await expect.poll(() => scrolled(page)).toBeGreaterThan(50);
  await fingers.pinch([220, 250]);
  await expect.poll(() => scale(page)).toBeGreaterThan(1.5 * width);
  expect(await undoable(page).count()).toBe(0);
  await fingers.tap(220, 250);
  await undoable(page).waitFor();
  // Takes back the mark, so that undo is disabled again and can serve as the measure for the
  // second half.
  await undoable(page).tap();
  await expect.poll(() => undoable(page).count()).toBe(0);

  await openTool(page, 'Schwärzen');
  await page.getByRole('radio', { name: 'Bereich' }).tap();
  const place = await scrolled(page);
  await fingers.pinch([220, 250]);
  // A count of 0 is true at once, so a change that comes late would be missed without this wait.
  // It also lets the page settle before its position is read.
  await pause(500);
  expect(await undoable(page).count()).toBe(0);
  const before = await scrolled(page);
  // Shows that the pinch really reached the pages; otherwise the unchanged document above would
  // prove nothing.
  expect(before).not.toBe(place);
  await fingers.swipe([150, 200], [300, 300]);
  await undoable(page).waitFor();
  // The same kind of movement that scrolled with the other tool must now only draw: the position
  // has to be exactly the one from before the stroke.
  expect(await scrolled(page)).toBe(before);
  expect(errors).toEqual([]);
});

test('two quick taps zoom, two slow ones edit, and selected text waits for its button', async () => {
  const { page, errors, fingers } = await openOnPhone(1);
  const text = page.locator('.textLayer span').first();
  // Measured anew for every tap, because the zoom in between moves and enlarges the text.
  const middleOfText = async (): Promise<Point> => {
    const { x, y, width, height } = (await text.boundingBox())!;
    return [x + width / 2, y + height / 2];
  };
  const tapText = async () => fingers.tap(...(await middleOfText()));
  const width = await scale(page);
  await fingers.tapTwice(...(await middleOfText()));
  await expect.poll(() => scale(page)).toBeGreaterThan(2 * width);
  // Keeps the next tap from being counted together with the double tap before it. Only as a tap of
  // its own does it bring up the hint.
  await pause(500);
  await tapText();
  await page.getByText('Nochmals tippen zum Bearbeiten').waitFor();
  // Sooner it would be a double tap.
  await pause(500);
  await tapText();
  await page.getByRole('toolbar', { name: 'Text formatieren' }).waitFor();
  // The click that each tap still delivers must not take the keys away.
  await pause(500);
  expect(await page.locator('[contenteditable]:focus').count()).toBe(1);
  await press(page, 'Abbrechen');

  await button(page, 'Werkzeuge').first().tap();
  await openTool(page, 'Kommentieren');
  await page.getByRole('radio', { name: 'Unterstreichen' }).tap();
  await fingers.tap(300, 330);
  // As the handles of a selection do, without any event of a pointer.
  await text.evaluate(({ firstChild }) => getSelection()!.setBaseAndExtent(firstChild!, 0, firstChild!, 7));
  const act = page.getByRole('toolbar', { name: 'Auswahl' }).getByRole('button', { name: 'Unterstreichen' });
  await act.waitFor();
  // The selection alone must leave the document as it is; only the tap on the button that appeared
  // for it underlines the text.
  expect(await undoable(page).count()).toBe(0);
  await act.tap();
  // Waits for the element to exist, not to be visible, since Playwright calls an element without a
  // size of its own hidden.
  await page.locator('.underlineAnnotation').waitFor({ state: 'attached' });
  expect(errors).toEqual([]);
});

test('a box to tick is hit beside it, and two taps there only zoom', async () => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  // PDF coordinates count in points from the bottom left, so y 500 lies in the upper half of a
  // page 842 high. The size of 10 points makes the box smaller than a fingertip on a phone.
  doc.getForm().createCheckBox('Einverstanden').addToPage(sheet, { x: 180, y: 500, width: 10, height: 10 });
  await openFiles(page, asFile('Antrag.pdf', await doc.save()));
  const fingers = await fingersOn(page);
  const tick = page.getByRole('checkbox', { name: 'Einverstanden' });
  const { x, y, width } = (await tick.boundingBox())!;
  // Six pixels to the right of the box and two below its upper edge, so the finger is outside the
  // box and the tick comes from the tolerance around it.
  await fingers.tap(x + width + 6, y + 2);
  await expect.poll(() => tick.isChecked()).toBe(true);
  const before = await scale(page);
  await fingers.tapTwice(x + width + 6, y + 2);
  await expect.poll(() => scale(page)).toBeGreaterThan(1.5 * before);
  await pause(500);
  // Ticked before and still ticked: neither of the two taps may have toggled it. The wait before
  // gives a delayed toggle time to show.
  expect(await tick.isChecked()).toBe(true);
  expect(errors).toEqual([]);
});

test('taps beside two boxes, one right after the other, tick both', async () => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  for (const [index, name] of ['Küche', 'Keller'].entries()) {
    // The second box lies 110 points below the first, at 390, so the two taps are near in time but
    // far apart on the page.
    doc
      .getForm()
      .createCheckBox(name)
      .addToPage(sheet, { x: 180, y: 500 - 110 * index, width: 10, height: 10 });
  }
  await openFiles(page, asFile('Antrag.pdf', await doc.save()));
  const fingers = await fingersOn(page);
  const ticks = ['Küche', 'Keller'].map((name) => page.getByRole('checkbox', { name }));
  // Both places are read before the first tap, so nothing slows down the second one. They stay
  // right only because these taps must not zoom or move the page.
  const boxes = await Promise.all(ticks.map(async (tick) => (await tick.boundingBox())!));
  // No pause between the taps: the second starts as soon as the first is answered. A page that
  // took them for a double tap would zoom and leave the boxes unticked.
  for (const { x, y, width } of boxes) await fingers.tap(x + width + 6, y + 2);
  for (const tick of ticks) await expect.poll(() => tick.isChecked()).toBe(true);
  expect(errors).toEqual([]);
});

test('a printed box is ticked by a tap beside it, and two taps there only zoom', async () => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  sheet.drawText('Einverstanden', { x: 196, y: 500, size: 11 });
  // Only lines on the page and no form field, so there is no checkbox element to ask for its
  // state. The box ends at x 190 and the word starts at 196, which puts a tap on the start of the
  // word just beside the box.
  sheet.drawRectangle({ x: 180, y: 499, width: 10, height: 10, borderWidth: 0.8, borderColor: rgb(0, 0, 0) });
  await openFiles(page, asFile('Antrag.pdf', await doc.save()));
  await page.locator('.pv-direct').waitFor();
  const fingers = await fingersOn(page);
  const { x, y } = (await page.locator('.textLayer span').first().boundingBox())!;
  const width = await scale(page);
  await fingers.tap(x + 2, y + 3);
  await undoable(page).waitFor();
  await undoable(page).tap();
  // Undo has to be disabled again before the double tap, or the last check couldn't tell a new
  // tick from the old one.
  await expect.poll(() => undoable(page).count()).toBe(0);
  await fingers.tapTwice(x + 2, y + 3);
  await expect.poll(() => scale(page)).toBeGreaterThan(1.5 * width);
  // If a tick were held back until a second tap is ruled out, it would appear late. After a full
  // second, none may have come.
  await pause(1000);
  expect(await undoable(page).count()).toBe(0);
  expect(errors).toEqual([]);
});

// The numbers are the milliseconds a finger stays down and the pause after it. Touches begin about
// 280 ms apart in the first case and 420 ms in the second, where the finger is down for most of
// that time.
test.each([
  ['one right after another', 30, 250],
  ['while the pages are swapped under the finger', 300, 120],
])('printed boxes tapped %s are all ticked', async (_, held, between) => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  for (const [index, text] of ['Rohre', 'Heizung', 'Fenster', 'Schloss'].entries()) {
    // The baselines lie at 700, 590, 480 and 370. Each box starts one point below its baseline, so
    // that it stands level with its word.
    const y = 700 - 110 * index;
    sheet.drawText(text, { x: 196, y, size: 11 });
    sheet.drawRectangle({ x: 180, y: y - 1, width: 10, height: 10, borderWidth: 0.8, borderColor: rgb(0, 0, 0) });
  }
  await openFiles(page, asFile('Protokoll.pdf', await doc.save()));
  await page.locator('.pv-direct').waitFor();
  const fingers = await fingersOn(page);
  const words = page.locator('.textLayer span[role=presentation]');
  // All places are taken before the first tap, because each tick adds a word of its own to the
  // text layer and would shift the numbers that nth() counts by.
  const boxes = await Promise.all([0, 1, 2, 3].map(async (index) => (await words.nth(index).boundingBox())!));
  for (const { x, y } of boxes) {
    // Not awaited in between: a busy page would make it a long press.
    const down = fingers.send('touchStart', [x - 5, y + 3]);
    await pause(held);
    await Promise.all([down, fingers.send('touchEnd')]);
    await pause(between);
  }
  // A tick in a printed box shows up as the text "X", so counting words that are exactly this
  // letter counts the ticks. Polled, since the text layer follows the changes with a delay.
  await expect.poll(() => words.filter({ hasText: /^X$/ }).count()).toBe(4);
  expect(errors).toEqual([]);
});

// Each case gives the distances below y 600, which of the boxes are tapped, and how many ticks
// must result. In the first, neighbours are 52 points apart. In the second, the first two taps are
// only 22 apart, and the third skips a box to one 52 further down; not even that one may be
// ticked.
test.each([
  ['all ticked, as in a table for the week', [0, 52, 104, 156], [0, 1, 2, 3], 4],
  ['left alone when two are so close that the page zooms', [0, 22, 44, 74], [0, 1, 3], 0],
])('boxes tapped quickly one below another are %s', async (_, places, tapped, ticked) => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  for (const place of places) {
    const y = 600 - place;
    sheet.drawText('Herd', { x: 196, y, size: 11 });
    sheet.drawRectangle({ x: 180, y: y - 1, width: 10, height: 10, borderWidth: 0.8, borderColor: rgb(0, 0, 0) });
  }
  await openFiles(page, asFile('Wochenplan.pdf', await doc.save()));
  await page.locator('.pv-direct').waitFor();
  const fingers = await fingersOn(page);
  const words = page.locator('.textLayer span[role=presentation]');
  const boxes = await Promise.all(tapped.map(async (index) => (await words.nth(index).boundingBox())!));
  // Collected instead of awaited, so the rhythm of 40 ms down and 200 ms up holds even while the
  // page is busy with an earlier tap.
  const sent: Promise<unknown>[] = [];
  for (const { x, y } of boxes) {
    sent.push(fingers.send('touchStart', [x - 5, y + 3]));
    await pause(40);
    sent.push(fingers.send('touchEnd'));
    await pause(200);
  }
  await Promise.all(sent);
  // Without ticks to wait for, the poll below would pass at its first look. Three seconds give
  // unwanted ticks time to appear.
  if (ticked === 0) await pause(3000);
  await expect.poll(() => words.filter({ hasText: /^X$/ }).count()).toBe(ticked);
  // The locator finds at most one button, so four ticks give 1 here as well, and no tick gives 0.
  expect(await undoable(page).count()).toBe(Math.min(ticked, 1));
  expect(errors).toEqual([]);
});

test('what is typed into fields and text boxes can be read, and a pinch ends neither', async () => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const field = doc.getForm().createTextField('Name');
  const sheet = doc.addPage([595, 842]);
  field.addToPage(sheet, { x: 180, y: 600, width: 300, height: 16 });
  // Only after addToPage, which gives the field the default appearance that the font size is
  // written into; pdf-lib throws if there is none.
  field.setFontSize(10);
  doc.addPage([595, 842]);
  await openFiles(page, asFile('Antrag.pdf', await doc.save()));
  const fingers = await fingersOn(page);
  // Until a text box is there, the pages have the focus.
  const typed = page.locator('input:focus, [contenteditable]:focus');
  const sizeOfLetters = () => typed.evaluate((element) => Number.parseFloat(getComputedStyle(element).fontSize));
  // Types one half before the pinch and the other after it, without another tap. "Anna Lund" can
  // only come out whole if the focus and the caret survive the zoom. The letters must also grow
  // from about 16 pixels to more than 24, though the fingers double their distance.
  const typeThroughPinch = async () => {
    await expect.poll(sizeOfLetters).toBeGreaterThan(15.9);
    await page.keyboard.type('Anna ');
    await fingers.pinch([200, 300]);
    await expect.poll(sizeOfLetters).toBeGreaterThan(24);
    // Until the pages are drawn in their new size.
    await pause(600);
    await page.keyboard.type('Lund');
  };

  const input = page.getByRole('textbox', { name: 'Name' });
  // On the whole page, too, the frame of a field leaves the dots of an "Ö" visible.
  expect(
    await input.evaluate((one) => one.clientHeight / Number.parseFloat(getComputedStyle(one).fontSize)),
  ).toBeGreaterThan(1);
  const { x, y } = (await input.boundingBox())!;
  await fingers.tap(x + 20, y + 4);
  await typeThroughPinch();
  await expect.poll(() => input.inputValue()).toBe('Anna Lund');

  await button(page, 'Werkzeuge').first().tap();
  await openTool(page, 'Kommentieren');
  await page.getByRole('radio', { name: 'Textfeld' }).tap();
  await page.locator('.freetextEditing').first().waitFor();
  // The first half has left the page enlarged. The press first puts the focus on the viewer, so
  // the keys reach the pages and not the field that was typed into.
  await page.locator('.pv-viewer').press('Control+0');
  await fingers.tap(200, 300);
  await typeThroughPinch();
  await expect.poll(() => page.locator('.freeTextEditor').innerText()).toBe('Anna Lund');
  expect(errors).toEqual([]);
});

test('the word that was tapped in a long line stays in view when the line opens', async () => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const text = 'Gerne bieten wir die Arbeiten an Dach und Rinne zu folgenden Preisen an: Ziegel';
  doc.addPage([595, 842]).drawText(text, { x: 60, y: 600, size: 11 });
  await openFiles(page, asFile('Angebot.pdf', await doc.save()));
  await page.locator('.pv-direct').waitFor();
  const fingers = await fingersOn(page);
  const { x, y, width, height } = (await page.locator('.textLayer span').first().boundingBox())!;
  // At 97 percent of its width the line is in its last word, "Ziegel". Both taps use the place
  // measured at the start, so the first one must not move the page.
  const tapWord = () => fingers.tap(x + 0.97 * width, y + height / 2);
  await tapWord();
  await page.getByText('Nochmals tippen zum Bearbeiten').waitFor();
  // Makes the second tap a slow one, which edits; a quick one would zoom.
  await pause(500);
  await tapWord();
  await page.locator('[contenteditable]:focus').waitFor();
  // The range of a caret is empty, and its rectangle tells where the caret stands in the window.
  // It has to come to lie between 52 and 390, the width of the phone, so neither end of the long
  // line may be what is shown.
  const caret = () => page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().left);
  await expect.poll(caret).toBeLessThan(390);
  expect(await caret()).toBeGreaterThan(52);
  expect(errors).toEqual([]);
});

test('a field that the Tab key leads to is seen as a whole', async () => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  for (const [index, name] of ['Gewerk', 'Datum'].entries()) {
    const field = doc.getForm().createTextField(name);
    // The fields begin at 140 and 390 of 595 points and are 140 wide, so a page zoomed in on the
    // first has to move sideways to show the second.
    field.addToPage(sheet, { x: 140 + 250 * index, y: 700, width: 140, height: 18 });
    field.setFontSize(10);
  }
  await openFiles(page, asFile('Abnahme.pdf', await doc.save()));
  const { x, y } = (await page.getByRole('textbox', { name: 'Gewerk' }).boundingBox())!;
  await (await fingersOn(page)).tap(x + 10, y + 4);
  // The first round checks the field that was tapped, the second the one that Tab leads to. The
  // key at the end of the last round has no check after it.
  for (const name of ['Gewerk', 'Datum']) {
    const field = page.getByRole('textbox', { name });
    await field.and(page.locator(':focus')).waitFor();
    // Until the page is zoomed and moved.
    await pause(600);
    const box = (await field.boundingBox())!;
    // With the whole page 390 pixels wide, 140 of 595 points would be about 92 pixels. More than
    // 200 therefore means that the page was zoomed in on the field.
    expect(box.width).toBeGreaterThan(200);
    expect(box.x).toBeGreaterThan(0);
    expect(box.x + box.width).toBeLessThan(PHONE.viewport.width);
    await page.keyboard.press('Tab');
  }
  expect(errors).toEqual([]);
});

test('in the organiser circles add pages, and a finger that rests on one moves them', async () => {
  const { page, errors, fingers } = await openOnPhone(6);
  await button(page, 'Werkzeuge').first().tap();
  await openTool(page, 'Seiten organisieren');
  // Looks a tile up by its present page number, so after a move or a deletion the same number
  // means another page. Measure again after each change.
  const tile = async (number: number) =>
    (await page
      .getByRole('option', { name: `Seite ${number}`, exact: true })
      .locator('> div')
      .boundingBox())!;
  // Nobody sees which page has the focus.
  await button(page, 'Löschen').tap();
  await page.getByText('Erst die Seiten antippen').waitFor();
  for (const number of [2, 3]) {
    const { x, y } = await tile(number);
    // Near the upper left corner, where the circle is. The drags below start 80 pixels inside the
    // tile instead.
    await fingers.tap(x + 4, y + 4);
  }
  await page.getByText('2 von 6 ausgewählt').waitFor();

  const [from, to] = [await tile(3), await tile(1)];
  // The goal is only 10 pixels inside the left edge of the first tile, which means the place in
  // front of it.
  const [start, end]: Point[] = [
    [from.x + 80, from.y + 80],
    [to.x + 10, to.y + 80],
  ];
  await fingers.send('touchStart', start);
  // The finger has to rest before it moves, or the movement would scroll the list instead of
  // lifting the page.
  await pause(600);
  await fingers.slide([start], [end]);
  await fingers.send('touchEnd');
  // Pages 2 and 3 were ticked, and dragging 3 takes both along. They end up in front as pages 1
  // and 2 and are still selected, so the deletion that follows names exactly these.
  for (const number of [1, 2]) {
    await page
      .getByRole('option', { name: `Seite ${number}`, exact: true })
      .and(page.getByRole('option', { selected: true }))
      .waitFor();
  }
  await button(page, 'Löschen').tap();
  await page.getByText('Seiten 1-2 gelöscht.').waitFor();

  // A page that was only moved isn't deleted along with the next one that is ticked.
  const [last, first] = [await tile(4), await tile(1)];
  const [down, up]: Point[] = [
    [last.x + 80, last.y + 80],
    [first.x + 10, first.y + 80],
  ];
  await fingers.send('touchStart', down);
  await pause(600);
  await fingers.slide([down], [up]);
  // While the finger is down, the page it moves counts as selected. The release must end that: the
  // bar goes back to "4 Seiten", and ticking another page then gives 1 and not 2.
  await page.getByText('1 von 4 ausgewählt').waitFor();
  await fingers.send('touchEnd');
  await page.getByText('4 Seiten', { exact: true }).waitFor();
  const { x, y } = await tile(3);
  await fingers.tap(x + 4, y + 4);
  await page.getByText('1 von 4 ausgewählt').waitFor();
  expect(errors).toEqual([]);
});

test('a finger on the grip of a file to merge moves it, also past a taller one', async () => {
  const { page, errors } = await openProgram(PHONE);
  const fingers = await fingersOn(page);
  await press(page, /^Zusammenführen/);
  // B gets three pages, which makes its row the taller one that A has to be moved past.
  const files = [await makePdf('A.pdf'), await makePdf('B.pdf', 3), await makePdf('C.pdf')];
  await chooseFiles(page, files, () => button(page, 'Dateien hinzufügen').click());
  const rows = page.getByRole('dialog').getByRole('listitem');
  await rows.nth(2).waitFor();
  const { x, y } = (await rows.first().locator('svg').first().boundingBox())!;
  const tall = (await rows.nth(1).boundingBox())!;
  // Ends five pixels above the lower edge of the tall row, so A passes B but not C. The grip needs
  // no rest beforehand, unlike the tiles of the organiser.
  await fingers.swipe([x + 5, y + 5], [x + 5, tall.y + tall.height - 5]);
  await expect.poll(() => rows.locator('[title$=".pdf"]').allInnerTexts()).toEqual(['B.pdf', 'A.pdf', 'C.pdf']);
  expect(errors).toEqual([]);
  await page.context().close();
});

test('going back closes what was opened last, and never the document with it', async () => {
  const { page, errors } = await openOnPhone(1);
  await button(page, 'Werkzeuge').first().tap();
  const panel = await openTool(page, 'Bearbeiten');
  await button(panel, 'Wasserzeichen').tap();
  const dialog = page.getByRole('dialog', { name: 'Wasserzeichen' });
  await dialog.waitFor();
  // The browser goes back only after this call has returned, so each use is followed by a wait for
  // what has to disappear.
  const goBack = () => page.evaluate(() => history.back());
  await goBack();
  await dialog.waitFor({ state: 'detached' });
  // The first step back may close only the dialog. The panel it was opened from has to be there
  // still, and goes with the second step.
  await panel.waitFor();
  await goBack();
  await panel.waitFor({ state: 'detached' });
  await page.locator('.textLayer span').first().waitFor();
  expect(errors).toEqual([]);
});

test('whoever changes a protected document is told to save it before the phone closes the page', async () => {
  const { page, errors } = await openProgram(PHONE);
  const doc = await PDFDocument.create();
  doc
    .getForm()
    .createTextField('Name')
    .addToPage(doc.addPage([595, 842]), { x: 180, y: 600, width: 300, height: 18 });
  // One password for both roles, so what is typed at opening fits either of them.
  const protection = { userPassword: 'Auf', ownerPassword: 'Auf', permissions: DEFAULT_PERMISSIONS };
  const file = asFile('Lohn.pdf', await encryptWithPassword(await doc.save(), protection));
  await chooseFiles(page, file, () => button(page.locator('header'), 'Öffnen').tap());
  await page.getByLabel('Kennwort', { exact: true }).fill('Auf');
  await page.keyboard.press('Enter');
  const field = page.getByRole('textbox', { name: 'Name' });
  await field.waitFor();
  const notice = page.getByText(/keine Kopie deiner Änderungen/);
  // Opening the document isn't enough for the notice: it appears with the first change and leaves
  // once the changed document was downloaded.
  expect(await notice.count()).toBe(0);
  await field.fill('Anna');
  await notice.waitFor();
  await downloaded(page);
  await notice.waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
});

test('the buttons of a dialog stand above the keyboard, also where the browser has moved the window up', async () => {
  const { page, errors } = await openOnPhone(1);
  await button(page, 'Werkzeuge').first().tap();
  await press(await openTool(page, 'Ausfüllen & Unterschreiben'), 'Mit meinen Daten ausfüllen');
  const dialog = page.getByRole('dialog', { name: 'Meine Daten' });
  const field = dialog.getByLabel('Ort', { exact: true });
  await field.tap();
  // A browser without a screen has no keyboard to show.
  const showKeyboard = (height: number, offsetTop: number) =>
    page.evaluate(
      (seen) => {
        for (const [name, value] of Object.entries(seen))
          Object.defineProperty(visualViewport, name, { value, configurable: true });
        visualViewport!.dispatchEvent(new Event('resize'));
      },
      { height, offsetTop },
    );
  const middle = async () => {
    const { y, height } = (await dialog.boundingBox())!;
    return y + height / 2;
  };
  // True only if the dialog, the field and the button all lie completely between the two edges;
  // one that sticks out by a part counts as hidden.
  const isSeen = async (top: number, bottom: number) => {
    for (const part of [dialog, field, button(dialog, 'Speichern')]) {
      const { y, height } = (await part.boundingBox())!;
      if (y < top || y + height > bottom) return false;
    }
    return true;
  };
  // The visible part is 450 high both times, first from 0 to 450 and then from 150 to 600. A
  // dialog placed by height alone would pass the first round and fail the second.
  for (const top of [0, 150]) {
    await showKeyboard(450, top);
    await expect.poll(() => isSeen(top, top + 450)).toBe(true);
  }
  await showKeyboard(800, 0);
  // With the keyboard gone, the dialog belongs in the middle of the 800 pixels again. With 0
  // digits, toBeCloseTo allows less than half a pixel of difference.
  await expect.poll(middle).toBeCloseTo(400, 0);
  expect(errors).toEqual([]);
});

test('turning a phone or tablet upright leaves the page in view', async () => {
  // Starts wide, where the list of pages is open by itself. Each change to a narrower window has
  // to close it, also after it was opened by hand at 800 pixels.
  const { page, errors } = await openProgram({ ...PHONE, viewport: { width: 1180, height: 760 } });
  await openFiles(page, await makePdf('Vertrag.pdf', 2));
  const pages = page.getByRole('region', { name: 'Seiten', exact: true });
  await pages.waitFor();
  await page.setViewportSize({ width: 800, height: 1140 });
  await pages.waitFor({ state: 'detached' });
  await press(page, 'Werkzeuge schließen');
  await page.getByRole('navigation', { name: 'Seitenleiste' }).getByRole('button', { name: 'Seiten' }).tap();
  await pages.waitFor();
  await page.setViewportSize(PHONE.viewport);
  await pages.waitFor({ state: 'detached' });
  await button(page, 'Werkzeuge').first().tap();
  await openTool(page, 'Kommentieren');
  expect(errors).toEqual([]);
});

/**
 * A grid of three by three cells, each 120 by 30 points. The top row holds the headings and the
 * left column two names, which leaves four empty cells to fill in, two side by side in each row.
 */
async function meterTable() {
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([400, 500]);
  const cells = [20, 140, 260].flatMap((x) => [400, 430, 460].map((y) => ({ x, y })));
  for (const cell of cells)
    sheet.drawRectangle({ ...cell, width: 120, height: 30, borderWidth: 1, borderColor: rgb(0, 0, 0) });
  ['Zähler', 'Nummer', 'Stand'].forEach((text, at) => {
    sheet.drawText(text, { x: 25 + 120 * at, y: 470, size: 11 });
  });
  sheet.drawText('Strom', { x: 25, y: 440, size: 11 });
  sheet.drawText('Gas', { x: 25, y: 410, size: 11 });
  return asFile('Zähler.pdf', await doc.save());
}

test('a tap on the next cell opens it, also where the handles of the last text lie', async () => {
  const { page, errors } = await openProgram(PHONE);
  await openFiles(page, await meterTable());
  await page.locator('.pv-slot').first().waitFor();
  const fingers = await fingersOn(page);
  const editor = page.locator('[contenteditable]:focus');
  const first = (await page.locator('.pv-slot').first().boundingBox())!;
  await fingers.tap(first.x + 20, first.y + first.height / 2);
  await editor.waitFor();
  await page.keyboard.type('4711');
  // The first handle is tapped with "4711" in the editor, the second with "12,5". Each tap must
  // finish the current text although it lands on a handle, and the first must also open an empty
  // editor in the next cell.
  for (const name of [/^Breite ändern/, /^Verschieben/]) {
    const { x, y, width, height } = (await page.getByRole('button', { name }).boundingBox())!;
    await fingers.tap(x + width / 2, y + height / 2);
    await expect.poll(() => page.locator('.textLayer').first().innerText()).toContain('4711');
    if (name.source.startsWith('^Breite')) {
      await expect.poll(() => editor.innerText()).toBe('');
      await page.keyboard.type('12,5');
    }
  }
  await expect.poll(() => page.locator('.textLayer').first().innerText()).toContain('12,5');
  expect(errors).toEqual([]);
});

test('a tap on the next line at the foot of a form opens that line, though the room for the keyboard goes', async () => {
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  // Baselines in points from the bottom of the page, 30 apart and all near its foot, where a
  // keyboard would cover them.
  const lines = { Name: 150, Ort: 120, Datum: 90, Telefon: 60 };
  for (const [label, y] of Object.entries(lines)) sheet.drawText(`${label}: ${'_'.repeat(40)}`, { x: 60, y, size: 11 });
  const { page, errors } = await openProgram(PHONE);
  await openFiles(page, asFile('Erklärung.pdf', await doc.save()));
  await page.locator('.pv-slot').first().waitFor();
  const fingers = await fingersOn(page);
  for (const [label, y] of Object.entries(lines)) {
    // Typing moves the page, so its place is read anew for each line, and only once it lies still.
    const box = await restingPage(page);
    const scale = box.width / 595;
    // Turns points into pixels and flips the y axis, aiming three points above the line. For Name
    // on a page 390 pixels wide, 842 - 150 - 3 = 689 points become about 452 pixels below the
    // upper edge of the page.
    await fingers.tap(box.x + 180 * scale, box.y + (842 - y - 3) * scale);
    // The hint names the line that was opened, which proves that the tap didn't end up on a
    // neighbour after the page had moved.
    await page.getByText(`Auf der Linie „${label}“`).waitFor();
    await page.keyboard.type(label.toUpperCase());
  }
  expect(errors).toEqual([]);
});

test('so does a click beside the border, under the handle that changes the width', async () => {
  // Without the phone settings, so this is a window on a desktop, and the mouse clicks where the
  // finger tapped in the tests before.
  const { page, errors } = await openProgram();
  await openFiles(page, await meterTable());
  const slots = page.locator('.pv-slot');
  await slots.first().waitFor();
  const editor = page.locator('[contenteditable]:focus');
  const first = (await slots.first().boundingBox())!;
  await page.mouse.click(first.x + 20, first.y + first.height / 2);
  await editor.waitFor();
  await page.keyboard.type('4711');
  const handle = (await page.getByRole('button', { name: /^Breite ändern/ }).boundingBox())!;
  // Four pixels inside the right edge of the handle, which is already over the neighbouring cell.
  // The click has to go to that cell instead of to the handle.
  await page.mouse.click(handle.x + handle.width - 4, handle.y + handle.height / 2);
  await expect.poll(() => page.locator('.textLayer').first().innerText()).toContain('4711');
  await expect.poll(() => editor.innerText()).toBe('');
  const second = (await editor.boundingBox())!;
  // The empty editor could also be the old one with its text gone; its place to the right of the
  // first cell shows that the next cell was opened.
  expect(second.x).toBeGreaterThan(first.x + first.width);

  // Places can be pressed without their marks, which are also missing while an edit swaps the pages.
  await press(page, 'Ausfüllbare Stellen ausblenden');
  await page.mouse.click(second.x + 5, second.y + 5);
  await editor.waitFor();
  await page.keyboard.type('12,5');
  const next = (await page.getByRole('button', { name: /^Breite ändern/ }).boundingBox())!;
  await page.mouse.click(next.x + next.width - 4, next.y + next.height / 2);
  await expect.poll(() => page.locator('.textLayer').first().innerText()).toContain('12,5');
  expect(errors).toEqual([]);
});

test('zooming with a finger on the handle of a text leaves the text in its cell', async () => {
  const { page, errors } = await openProgram(PHONE);
  await openFiles(page, await meterTable());
  await page.locator('.pv-slot').first().waitFor();
  const fingers = await fingersOn(page);
  const first = (await page.locator('.pv-slot').first().boundingBox())!;
  await fingers.tap(first.x + 20, first.y + first.height / 2);
  await page.locator('[contenteditable]:focus').waitFor();
  await page.keyboard.type('4711');
  await page.locator('.pv-guide-cell').waitFor();
  const handle = (await page.getByRole('button', { name: /^Verschieben/ }).boundingBox())!;
  const width = await scale(page);
  // The middle of the pinch is 30 pixels to the right of the handle's centre. Its left finger,
  // which comes down first and alone, therefore lands exactly on the handle and could start to
  // drag the text.
  await fingers.pinch([handle.x + handle.width / 2 + 30, handle.y + handle.height / 2]);
  await expect.poll(() => scale(page)).toBeGreaterThan(1.3 * width);
  // The guide around the cell was there before the pinch and must be there still, as the sign that
  // the text hasn't left its cell.
  expect(await page.locator('.pv-guide-cell').count()).toBe(1);
  expect(errors).toEqual([]);
});

/** Taps until what is tapped has gone: soon after a swipe, the browser takes a tap for a stop of it. */
const tapAway = (target: Locator) =>
  expect
    .poll(async () => {
      // The target may vanish between the look and the tap, or the tap may find no hold in time.
      // Either error is dropped, since the next round looks again and the poll fails if the target
      // stays.
      if (await target.isVisible()) await target.tap({ timeout: 2000 }).catch(() => {});
      await pause(300);
      return target.isVisible();
    })
    .toBe(false);

test('on a phone held sideways a swipe leads to the buttons below a signature, which going back only asks about', async () => {
  const { page, errors } = await openProgram({ ...PHONE, viewport: { width: 640, height: 300 } });
  await openFiles(page, await makePdf('Abnahme.pdf'));
  const fingers = await fingersOn(page);
  await button(page, 'Werkzeuge').first().tap();
  await openTool(page, 'Ausfüllen');
  await press(page, 'Unterschrift erstellen');
  const surface = page.getByRole('img', { name: 'Fläche zum Unterschreiben' });
  // A trial does the waiting of a tap, until the surface is visible and lies still, but doesn't
  // touch it. Only then is its box worth measuring.
  await surface.tap({ trial: true });
  const pad = (await surface.boundingBox())!;
  await fingers.swipe([pad.x + 20, pad.y + pad.height - 10], [pad.x + pad.width - 20, pad.y + 10]);
  const finish = button(page, 'Übernehmen');
  // The button becomes enabled only after the stroke was taken as a signature, so going back now
  // has something to lose and must ask first.
  await expect.poll(() => finish.isEnabled()).toBe(true);
  await page.evaluate(() => history.back());
  await tapAway(button(page, 'Weiter bearbeiten'));
  await fingers.swipe([80, 220], [80, 40]);
  // The swipe moves up by 180 pixels in a window only 300 high. Afterwards the upper edge of the
  // button has to be above 260, so that a finger can reach it.
  await expect.poll(async () => (await finish.boundingBox())!.y).toBeLessThan(260);
  await tapAway(finish);
  await page.getByText('Auf die Stelle für die Unterschrift tippen.').waitFor();
  expect(errors).toEqual([]);
});

test('one tap takes over a signature that was just drawn by finger', async () => {
  const { page, errors } = await openProgram({ ...PHONE, viewport: { width: 1180, height: 820 } });
  await openFiles(page, await makePdf('Abnahme.pdf'));
  const fingers = await fingersOn(page);
  await openTool(page, 'Ausfüllen');
  await press(page, 'Unterschrift erstellen');
  const surface = page.getByRole('img', { name: 'Fläche zum Unterschreiben' });
  await surface.tap({ trial: true });
  const { x, y, width, height } = (await surface.boundingBox())!;
  await fingers.swipe([x + 30, y + height - 30], [x + width - 30, y + 30]);
  const finish = button(page, 'Übernehmen');
  await expect.poll(() => finish.isEnabled()).toBe(true);
  // A single tap without a retry, unlike tapAway, because a first tap that gets lost after drawing
  // is exactly what must not happen.
  await finish.tap();
  await page.getByText('Auf die Stelle für die Unterschrift tippen.').waitFor();
  expect(errors).toEqual([]);
});

test('a field that is tapped while the whole window is selected takes what is typed', async () => {
  const { page, errors } = await openProgram(PHONE);
  await page
    .getByRole('button', { name: /^E-Rechnung erstellen/ })
    .first()
    .tap();
  // The dialog has to hold the focus before the shortcut is pressed, so that the selection covers
  // the window before the field is tapped.
  await page.locator('[data-modal]:focus').waitFor();
  await page.keyboard.press('ControlOrMeta+a');
  const name = page.getByLabel('Firma oder Name');
  await name.tap();
  await page.keyboard.type('Nähstube');
  await expect.poll(() => name.inputValue()).toBe('Nähstube');
  expect(errors).toEqual([]);
});

test('turning the phone to sign brings no panel over the page', async () => {
  const { page } = await openProgram({ ...PHONE, viewport: { width: 800, height: 390 } });
  await openFiles(page, await makePdf('Antrag.pdf'));
  const sidebar = page.locator('.pv-side-panel');
  await sidebar.waitFor();
  await page.setViewportSize(PHONE.viewport);
  await sidebar.waitFor({ state: 'hidden' });
  await button(page, 'Werkzeuge').first().tap();
  await openTool(page, 'Ausfüllen');
  await press(page, 'Unterschrift erstellen');
  const dialog = page.getByRole('dialog', { name: 'Unterschrift erstellen' });
  await dialog.waitFor();
  await page.setViewportSize({ width: 800, height: 390 });
  // Waits until the page itself has noticed the wider window. Turned back sooner, it might never
  // have passed the breakpoint, and the check at the end would prove nothing.
  await expect.poll(() => page.evaluate(() => matchMedia('(min-width: 768px)').matches)).toBe(true);
  await page.setViewportSize(PHONE.viewport);
  await press(dialog, 'Abbrechen');
  await dialog.waitFor({ state: 'hidden' });
  // Asks for the panel to be gone from the page, which is stricter than the hidden state that was
  // waited for at the start.
  expect(await sidebar.count()).toBe(0);
});
