/** Scanning, recognising text and comparing in the running program. */

import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { degrees, PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { runJudge } from '../scripts/judges/judge.ts';
import { makeXfaForm } from '../src/pdf/xfa/xfa-fixture.ts';
import { Desktop } from './desktop-platform.ts';
import {
  asFile,
  button,
  chooseFiles,
  closeBrowser,
  launchBrowser,
  openFiles,
  openProgram,
  openSheet,
} from './program.ts';

afterAll(closeBrowser);

/**
 * Looks for the tool on the whole page by the start of its name, so it also works on the start
 * page, where no document is open.
 */
const openTool = (page: Page, name: string) =>
  page
    .getByRole('button', { name: new RegExp(`^${name}`) })
    .first()
    .click();
/**
 * Without object streams the objects stand in the file one by one instead of being packed together
 * and compressed.
 */
const pdfFile = async (name: string, doc: PDFDocument) => {
  return asFile(name, await doc.save({ useObjectStreams: false }));
};

/** A white PNG of 1600 × 1200 pixels with one short line in its upper left quarter. */
async function photo(): Promise<Buffer> {
  // The three words of this line are what the recognition counts further down, and its margin and
  // size give the place where the search hit is expected.
  const line = '<p style="margin:200px;font-size:56px">Kündigung zum Monatsende</p>';
  const page = await openSheet(line, { width: 1600, height: 1200 });
  const png = await page.screenshot();
  await page.close();
  return png;
}

/** Stored on their sides, as many scanners do. */
async function sidewaysScan(pages: number) {
  const doc = await PDFDocument.create();
  // Embedded once and drawn on each page, so more pages hardly make the file larger.
  const image = await doc.embedPng(await photo());
  for (let index = 0; index < pages; index++) {
    const page = doc.addPage([300, 400]);
    // Turned a quarter to the left around the lower right corner, the 400 × 300 picture fills the
    // 300 × 400 page exactly. The page's own rotation then turns it back for the reader, so text
    // found in the picture has to be mapped through both.
    page.drawImage(image, { x: 300, y: 0, width: 400, height: 300, rotate: degrees(90) });
    page.setRotation(degrees(90));
  }
  return doc;
}

test('a photo becomes a page whose text can be found, and no request leaves the program', async () => {
  const { page, context, errors } = await openProgram();
  // Gathers the origin of each request from here on, through scanning and recognition. At the end
  // the program's own address has to be the only one.
  const hosts = new Set<string>();
  context.on('request', (request) => hosts.add(new URL(request.url()).origin));
  await openTool(page, 'Scannen');
  const file = { name: 'Brief.png', mimeType: 'image/png', buffer: await photo() };
  // The same photo twice gives two pages, so that one can be removed again.
  await chooseFiles(page, [file, file], () => button(page, 'Fotos wählen').click());
  await button(page, 'Seite 2').click();
  await button(page, 'Seite 2 entfernen').click();
  const outline = () => page.getByRole('dialog').locator('polygon[vector-effect]').getAttribute('points');
  await page.getByRole('button', { name: /^Ecke oben links/ }).press('Shift+ArrowDown');
  await page.getByRole('button', { name: /^Ecke unten rechts/ }).hover();
  await page.mouse.down();
  await page.mouse.move(1400, 880);
  await page.mouse.up();
  // The untouched corners stand 64 and 48 pixels inside the 1600 × 1200 picture. The key press has
  // moved the first corner down to 128, and the third, pulled past the edge, stops at 1600,1200.
  await expect.poll(outline).toBe('64,128 1536,48 1600,1200 64,1152');
  await button(page, 'PDF erstellen').click();
  await page.getByText('Eine Seite gescannt.').waitFor();
  await button(page, 'Text erkennen').click();
  await page.locator('aside').getByRole('button', { name: 'Text erkennen' }).click();
  // Recognised text is shown for review first and enters the document only with this step, which
  // is also the one that undo takes back.
  await button(page, 'Übernehmen').click();
  await page.getByText('3 Wörter auf 1 Seite sind jetzt durchsuchbar.').waitFor();
  const word = page.locator('.textLayer').getByText('Monatsende');
  await expect.poll(() => word.count()).toBe(1);
  await page.keyboard.press('Control+z');
  await expect.poll(() => word.count()).toBe(0);
  expect([...hosts]).toEqual([new URL(page.url()).origin]);
  expect(errors).toEqual([]);
  await context.close();
});

/** Stored 800 × 600 with a bright sheet at the left, and the note that it is to be turned a quarter to the right. */
async function phonePhoto() {
  const page = await (await launchBrowser()).newPage({ viewport: { width: 800, height: 600 } });
  await page.setContent(
    '<body style="margin:100px 40px;background:#222"><div style="width:400px;height:400px;background:#fff">',
  );
  const jpeg = await page.screenshot({ type: 'jpeg' });
  await page.close();
  const exif = Buffer.from('ffe100224578696600004d4d002a00000008000101120003000000010006000000000000', 'hex');
  // The note goes directly behind the two bytes that open a JPEG, ahead of the picture's other
  // segments.
  return asFile('Foto.jpg', Buffer.concat([jpeg.subarray(0, 2), exif, jpeg.subarray(2)]), 'image/jpeg');
}

/** What the device keeps of a scan: the corners of its photos, and then the document. */
const keptScan = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<string[]>((done) => {
        // Reads the database past the program, over a connection of its own that is closed again
        // so that it can't hold up the program's.
        indexedDB.open('parvela').onsuccess = ({ target }) => {
          const { result } = target as IDBOpenDBRequest;
          const values = result.transaction('values').objectStore('values');
          // The semicolon is the character after the colon, so the range takes in keys that begin
          // with "session:" as well as those that begin with "scan".
          values.getAll(IDBKeyRange.bound('scan', 'session;')).onsuccess = (event) => {
            result.close();
            const records: { corners: number[][] }[][] = (event.target as IDBRequest).result;
            // A list stands for the photos of a scan, of which the first one's corners are given;
            // any other record counts as the document.
            done(records.map((record) => (Array.isArray(record) ? record[0].corners.join() : 'document')));
          };
        };
      }),
  );

test('a photo from a phone stands upright, and a finger moves its corners', async () => {
  const { page, context, errors } = await openProgram({ hasTouch: true, viewport: { width: 390, height: 800 } });
  await openTool(page, 'Scannen');
  await chooseFiles(page, await phonePhoto(), () => button(page, 'Foto aufnehmen').tap());
  const outline = page.getByRole('dialog').locator('polygon[vector-effect]');
  // Rounded to tens of pixels, because the edges found in a JPEG may be slightly off.
  const corners = async () => (await outline.getAttribute('points'))!.split(/[ ,]/).map((at) => Math.round(+at / 10));
  // Stored, the sheet covers x 40 to 440 and y 100 to 500. Turned to the right, a point (x, y)
  // lands at (600 - y, x), so the sheet now covers x 100 to 500 and y 40 to 440.
  expect(await corners()).toEqual([10, 4, 50, 4, 50, 44, 10, 44]);

  const handle = button(page, /^Ecke unten links/);
  // A trial tap touches nothing; it waits until the handle is in place and can be reached.
  await handle.tap({ trial: true });
  const { x, y, width, height } = (await handle.boundingBox())!;
  // Playwright's own touchscreen only taps, so the drag is sent through the browser's debugging
  // protocol.
  const screen = await context.newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', { x: x + width / 2, y: y + height / 2 });
  // Close to the lower left corner of the 390 × 800 window and outside the picture, so the corner
  // has to stop at the picture's edge, 0,800.
  await touch('touchMove', { x: 2, y: 790 });
  await touch('touchEnd');
  await expect.poll(corners).toEqual([10, 4, 50, 4, 50, 44, 0, 80]);
  expect(errors).toEqual([]);

  // As when the phone needs the memory for its camera.
  const killAndReturn = async (killed: Page, kept: string | RegExp) => {
    // The page may be closed only after the state has reached the database. The new page belongs
    // to the same context and therefore sees the same storage. Expecting a list of one also shows
    // that photos and document are not kept side by side.
    await expect.poll(() => keptScan(killed)).toEqual([expect.stringMatching(kept)]);
    await killed.close();
    const next = await context.newPage();
    await next.goto(page.url());
    return {
      next,
      dialog: next.getByRole('dialog', { name: 'Scannen' }),
      scan: next.getByRole('tab', { name: /^Scan / }),
    };
  };
  // The moved corner comes last in the list. It has to be in storage before the page ends and in
  // the outline after the return.
  const { next, dialog, scan } = await killAndReturn(page, /,0,8\d\d$/);
  await expect.poll(() => dialog.locator('polygon[vector-effect]').getAttribute('points')).toMatch(/ 0,8\d\d$/);
  await button(dialog, 'PDF erstellen').tap();
  await scan.waitFor();
  // Once the PDF is made, the document has taken the place of the photos, so the next return has
  // to show its tab and no scan dialog.
  const last = await killAndReturn(next, 'document');
  await last.scan.waitFor();
  // An absent dialog proves nothing right after loading, so one that opens late gets a second to
  // appear.
  await last.next.waitForTimeout(1000);
  await expect.poll(() => last.dialog.count()).toBe(0);
  await context.close();
});

test('a photo outlasts the end of its page while it is still being read', async () => {
  const { page, context, errors } = await openProgram();
  await openTool(page, 'Scannen');
  // With a promise that never settles, the photo stays in the state of being read for as long as
  // this page lives.
  await page.evaluate(() => Object.assign(window, { createImageBitmap: () => new Promise(() => {}) }));
  await chooseFiles(page, await phonePhoto(), () => button(page, 'Foto aufnehmen').click());
  const isKept = () =>
    page.evaluate(
      () =>
        new Promise((done) => {
          indexedDB.open('parvela').onsuccess = ({ target }) => {
            const { result } = target as IDBOpenDBRequest;
            result.transaction('values').objectStore('values').count('photos').onsuccess = (event) => {
              result.close();
              done((event.target as IDBRequest).result);
            };
          };
        }),
    );
  // The photo has to be in storage before it has been decoded. The new page then has the browser's
  // real `createImageBitmap` again and can finish the work.
  await expect.poll(isKept).toBe(1);
  await page.close();
  const next = await context.newPage();
  await next.goto(page.url());
  await button(next, 'Seite 1').waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

// Recognition is stopped at its third page so that the walk can leave the document during the run
// and again during the review, and find both as they were.
test('the run outlasts another tab, its review also a cancel and a no to breaking the signature; a hit lies on its word', async () => {
  const { page, context, errors } = await openProgram();
  // The third page never reaches the engine.
  await page.evaluate(() => {
    const post = Worker.prototype.postMessage;
    let pages = 0;
    // Other messages pass uncounted. Of the recognition requests the first and second go through,
    // and from the third on they are dropped, so the run waits there until it is cancelled.
    Worker.prototype.postMessage = function (...sent: [{ action?: string }]) {
      if (sent[0]?.action !== 'recognize' || ++pages < 3) post.apply(this, sent);
    };
  });
  const doc = await sidewaysScan(3);
  // No page or form field points to this signature object; its presence in the file is enough for
  // the program to ask before changing it.
  doc.context.register(doc.context.obj({ Type: 'Sig', ByteRange: [0, 0, 0, 0] }));
  await openFiles(page, await pdfFile('Scan.pdf', doc));
  await openTool(page, 'Texterkennung');
  await button(page, 'Text erkennen').click();
  await page.getByRole('progressbar').waitFor();
  await page.getByRole('button', { name: 'Startseite' }).click();
  await page.getByRole('tab').first().click();
  await page.getByText('Seite 3 von 3 wird erkannt …').waitFor();
  await button(page, 'Abbrechen').click();
  // Cancelling keeps the finished pages: two pages with three words each make the six that are
  // taken over below.
  await page.getByText('Abgebrochen. 2 von 3 Seiten sind erkannt').waitFor();
  await page.getByRole('button', { name: 'Startseite' }).click();
  await page.getByRole('tab').first().click();
  await button(page, 'Übernehmen').click();
  // Answers the question about the signature with no. The review has to be still open afterwards,
  // or the next press would find no button.
  await button(page, 'Abbrechen').click();
  await button(page, 'Übernehmen').click();
  await button(page, 'Trotzdem ändern').click();
  await page.getByText('6 Wörter auf 2 Seiten sind jetzt durchsuchbar.').waitFor();

  await page.keyboard.press('Control+f');
  await page.locator('input[id^=search-input]').fill('Kündigung');
  await page.keyboard.press('Enter');
  // Gives the left edge and the middle of the height as fractions of the page, so the zoom doesn't
  // matter. It runs in the browser and can use only what it is handed.
  const placeOnPage = (hit: Element) => {
    const [box, sheet] = [hit, hit.closest('.textLayer')!].map((element) => element.getBoundingClientRect());
    return [(box.left - sheet.left) / sheet.width, ((box.top + box.bottom) / 2 - sheet.top) / sheet.height];
  };
  // A precision of 1.5 allows about 0.016, which is some 25 pixels across and 19 down in the photo
  // of 1600 × 1200.
  await expect
    .poll(() => page.locator('.textLayer .highlight.selected').evaluate(placeOnPage))
    .toEqual([expect.closeTo(204 / 1600, 1.5), expect.closeTo(232 / 1200, 1.5)]);
  expect(errors).toEqual([]);
  await context.close();
});

test('the desktop program recognises text under its content policy', async () => {
  // The desktop program gets a path at its start, so the scan has to be a real file in a folder of
  // its own.
  const path = join(mkdtempSync(join(tmpdir(), 'parvela-files-')), 'Scan.pdf');
  writeFileSync(path, await (await sidewaysScan(1)).save());
  const desktop = new Desktop();
  try {
    desktop.start({ args: [path] });
    const page = await desktop.window();
    await page.locator('.pdfViewer .page[data-loaded] canvas').waitFor();
    await openTool(page, 'Texterkennung');
    await button(page, 'Text erkennen').click();
    await page.getByText('3 Wörter auf 1 Seite').waitFor();
  } finally {
    // Closes the program also when a step fails, so that it doesn't go on running behind the
    // tests.
    await desktop.close();
  }
  expect(desktop.errors).toEqual([]);
});

/**
 * Two contracts can differ on page 1 by a word and on page 3 by the typeface, while page 2 is the
 * same in both. Text is drawn at the library's usual 24 points, which the comparison names later.
 */
async function contract(name: string, period: string, font: StandardFonts) {
  const doc = await PDFDocument.create();
  doc.addPage().drawText(`Die Frist beträgt ${period} Wochen.`, { x: 60, y: 760 });
  doc.addPage().drawText('Dazwischen bleibt alles gleich.', { x: 60, y: 760 });
  doc.addPage().drawText('Gerichtsstand', { x: 60, y: 760, font: doc.embedStandardFont(font) });
  return pdfFile(name, doc);
}

test('two versions are compared by words, formatting and picture; a change leads to its place', async () => {
  const { page, context, errors } = await openProgram();
  // The file opened last is the one in view, so Alt.pdf is compared with Neu.pdf and the changes
  // read from old to new.
  await openFiles(
    page,
    await contract('Neu.pdf', 'Vier', StandardFonts.HelveticaBold),
    await contract('Alt.pdf', 'vier', StandardFonts.Helvetica),
  );
  await openTool(page, 'Vergleichen');
  const view = page.getByRole('region', { name: 'Vergleichen', exact: true });
  // A file that can't be opened has to be named and leave the view ready for another choice.
  const broken = asFile('Kaputt.pdf', 'nichts');
  await chooseFiles(page, broken, () => button(page, 'Datei wählen').click());
  await page.getByText('Kaputt.pdf lässt sich nicht öffnen.').waitFor();
  await view.getByRole('button', { name: 'Neu.pdf' }).click();
  await view.getByText('2 Änderungen').waitFor();
  // Without regard to case, "Vier" and "vier" are equal and only the bold type is left as a
  // change.
  await view.getByLabel('Groß- und Kleinschreibung ignorieren').check();
  await view.getByText('Eine Änderung').waitFor();
  await view.getByRole('radio', { name: 'Seiten' }).click();
  // The pictures of pages 1 and 3 still differ, because ignoring case affects the words and not
  // how a page looks.
  await view.getByText('2 von 3 Seiten sehen anders aus.').waitFor();
  await view.getByRole('radio', { name: 'Liste' }).click();
  await view.getByText('„Gerichtsstand“: Helvetica, 24 pt → Helvetica, 24 pt, fett').click();
  const hit = page.locator('.page[data-page-number="3"] .highlight.selected');
  await expect.poll(() => hit.textContent()).toBe('Gerichtsstand');

  // Following the change has led to the document, so the comparison is opened anew before the
  // versions are swapped and the arrow turns round.
  await openTool(page, 'Vergleichen');
  await view.getByRole('button', { name: 'Neu.pdf' }).click();
  await button(page, 'Fassungen tauschen').click();
  await view.getByText('Helvetica, 24 pt, fett → Helvetica, 24 pt').waitFor();
  await button(page, 'Bericht als PDF').click();
  await page.getByRole('tab', { name: 'Änderungsbericht Neu.pdf' }).waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

test('the versions panel hands over an earlier state of a protected document, which outlasts a look at the report', async () => {
  const { page, context, errors } = await openProgram();
  const { buffer } = await contract('Vertrag.pdf', 'vier', StandardFonts.Helvetica);
  // The same password opens the file and governs its permissions, with a key of 256 bits.
  const args = ['--encrypt', 'geheim', 'geheim', '256', '--', 'a.pdf', 'b.pdf'];
  const locked = asFile('Vertrag.pdf', (await runJudge('qpdf', args, { 'a.pdf': buffer })).files['b.pdf']);
  // `openFiles` would wait for a drawn page, which can't appear before the password is entered.
  await chooseFiles(page, locked, () => button(page.locator('header'), 'Öffnen').click());
  await page.locator('input[type=password]').fill('geheim');
  await page.keyboard.press('Enter');
  await page.locator('.pdfViewer .page[data-loaded] canvas').first().waitFor();
  await openTool(page, 'Seiten organisieren');
  // Removes the page with "Gerichtsstand", so the version before that step has three pages and the
  // current one two.
  await page.getByRole('option').last().click();
  await page.keyboard.press('Delete');
  await expect.poll(() => page.getByRole('option').count()).toBe(2);
  await button(page, 'Fertig').click();
  await button(page, 'Versionen').click();
  await button(page, /^Mit der Fassung vor .* vergleichen/).click();
  const removal = page.getByRole('button', { name: /^Entfernt Seite 3 alt .* Gerichtsstand/ });
  // The removed page has no counterpart in the current document, so there is no place to go to and
  // a message says so.
  await removal.click();
  await page.getByText('Diese Stelle gibt es nur in der ursprünglichen Fassung.').waitFor();
  await button(page, 'Bericht als PDF').click();
  await page.getByRole('tab', { name: /^Änderungsbericht Vertrag \(Fassung/ }).waitFor();
  // The report has opened in a tab of its own. Back in the first tab, the comparison with the
  // earlier state has to be still there.
  await page.getByRole('tab').first().click();
  await removal.waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

test('a dynamic form has nothing to recognise, and is compared by its text only', async () => {
  const { page, context, errors } = await openProgram();
  const form = asFile('Antrag.pdf', await makeXfaForm());
  // `openFiles` waits for a page drawn on a canvas, whereas a dynamic form appears in a layer of
  // its own.
  await chooseFiles(page, form, () => button(page.locator('header'), 'Öffnen').click());
  await page.locator('.pdfViewer .xfaLayer').waitFor();
  await openTool(page, 'Texterkennung');
  await page.getByText('Ein dynamisches XFA-Formular hat keine gescannten Seiten.').waitFor();
  await button(page, 'Zurück zu den Werkzeugen').click();
  await openTool(page, 'Vergleichen');
  // The form is compared with itself, so no difference in the text may be found, and the view by
  // pages has to explain why it shows nothing.
  await chooseFiles(page, form, () => button(page, 'Datei wählen').click());
  await page.getByText('Kein Unterschied im Text.').waitFor();
  await page.getByRole('radio', { name: 'Seiten' }).click();
  await page.getByText('Dynamische XFA-Formulare lassen sich nur am Text vergleichen.').waitFor();
  expect(errors).toEqual([]);
  await context.close();
});
