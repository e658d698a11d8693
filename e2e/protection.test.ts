/*
 * Walks the running program through redaction, passwords, certificates and rule-bound sharing, and
 * checks both what the panels say and what the saved bytes still hold. Each walk starts in a
 * browser context of its own from `openProgram`, opens a small PDF, works the panels as a person
 * would and ends by expecting an empty error list. Most of them use `letter`, whose strings are
 * planted so that a later check can tell what was removed and what stayed. Files come back through
 * `downloaded` or `savedBytes` and are read again with the program's own PDF code. The walks share
 * one browser, which is closed after the last.
 */
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { hasJudge } from '../scripts/judges/judge.ts';
import { popplerText } from '../scripts/judges/pdf-judges.ts';
import { loadPdf, savePdf } from '../src/pdf/document.ts';
import { listRedactionMarks } from '../src/protection/redaction/redaction-marks.ts';
import { rawDocument, survivors } from '../src/protection/secrets-fixture.ts';
import {
  asFile,
  chooseFiles,
  closeBrowser,
  downloaded,
  makePdf,
  openFiles,
  openProgram,
  openTool,
  press,
  savedBytes,
  type WalkFile,
} from './program.ts';

afterAll(closeBrowser);

/**
 * Plants one string for each kind of place that the walks look at: account number and name in the
 * page text, a note in an annotation, a title in the metadata and a script that runs on opening.
 * The expected texts and coordinates below depend on these values, so a change here has to be
 * carried over to them.
 */
async function letter(): Promise<WalkFile> {
  const { doc, page, add, set, text } = await rawDocument();
  // The wide gap is one that the selectable text on the screen knows nothing of.
  const lines =
    '/Cour 10 Tf (Konto DE89 3704 0044 0532 0130 00 bei uns) Tj T* /Times 10 Tf [(Frau ) -300 (Wolf )(zahlt )(die Miete)] TJ';
  // Text starts at x 20, y 350, and the leading of 40 puts the second line at y 310. In that line
  // the -300 pushes what follows 3 points to the right, since it counts thousandths of the 10
  // point type.
  page(`BT 40 TL 20 350 Td ${lines} ET`, {
    Annots: [add({ Subtype: 'Text', Rect: [0, 0, 20, 20], Contents: text('Randnotiz') })],
  });
  // The script and the title are what the cleaning at the end of the first walk reports as
  // removed.
  set(doc.catalog, { OpenAction: { S: 'JavaScript', JS: text('Skriptcode') } });
  doc.setTitle('Mietvertrag');
  return asFile('Brief.pdf', await savePdf(doc));
}

/** Selects the word as a drag with the pointer would end. */
async function selectWord(page: Page, word: string): Promise<void> {
  // The word has to lie within one span of the text layer, because the range is set inside that
  // span's first text node. Spell it exactly as in the document: `hasText` ignores case, but
  // `indexOf` doesn't.
  const span = page.locator('.page[data-page-number="1"] .textLayer span', { hasText: word });
  await span.evaluate((element, text) => {
    const start = element.textContent.indexOf(text);
    // The events bubble so that listeners further up the page hear them. The selection is set
    // between press and release, so whoever reads it on release finds it complete.
    element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    getSelection()!.setBaseAndExtent(element.firstChild!, start, element.firstChild!, start + text.length);
    element.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
    element.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }));
  }, word);
}

// Follows one document through three ways of marking, then applying, undo, redo and cleaning. The
// steps build on each other: the counts of 1, 2 and 3 areas prove that each mark has arrived
// before the next is made.
test('marks by selection, search and drag are applied for good; undo gives the old name back', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await letter());
  const panel = await openTool(page, 'Schwärzen');
  await panel.getByText('Noch nichts markiert.').waitFor();
  await selectWord(page, 'Wolf');
  await panel.getByText('1 Bereich auf 1 Seite').waitFor();
  // No search term is typed; the search offers one hit of its own accord.
  await panel.getByRole('button', { name: 'Suchen' }).click();
  await panel.getByRole('button', { name: '1 markieren' }).click();
  await panel.getByText('2 Bereiche auf 1 Seite').waitFor();
  // After the hit is marked, the keyboard focus has to be back on the search button, so that
  // people without a mouse don't lose their place.
  await panel.getByRole('button', { name: 'Suchen' }).and(page.locator(':focus')).waitFor();

  // From here on a drag draws an area instead of selecting text, and new marks are white. The two
  // marks made before keep their black.
  await panel.getByRole('radio', { name: 'Bereich' }).click();
  await panel.getByRole('radio', { name: 'Weiß' }).click();
  // The mouse works in coordinates of the window, so the drag is measured from the corner of the
  // drawn page.
  const { x, y } = (await page.locator('.page[data-page-number="1"][data-loaded]').boundingBox())!;
  await page.mouse.move(x + 100, y + 250);
  await page.mouse.down();
  await page.mouse.move(x + 200, y + 300, { steps: 3 });
  await page.mouse.up();
  await panel.getByText('3 Bereiche auf 1 Seite').waitFor();
  // Saving at this point writes the marks into the file without removing anything, which is why
  // the program has to say that they are not yet applied.
  const marks = listRedactionMarks(await loadPdf(await savedBytes(page)));
  await page.getByText(/^Die Schwärzungen sind erst markiert\./).waitFor();
  // The first colour component is 0 for the two black marks and 1 for the white one. For the place
  // of the first mark, "Wolf" begins at 20 + 23.83 = 43.83 and ends at 64.38; the mark reaches 0.6
  // points further on both sides, hence 43.23 and 64.98. Had the wide gap been missed, both
  // numbers would be off by 3.
  expect(marks.map(({ fill }) => fill[0])).toEqual([0, 0, 1]);
  // "Frau " and the gap are 23.83 points wide, "Wolf" is 20.55.
  expect([marks[0].rects[0][0], marks[0].rects[0][2]]).toEqual([expect.closeTo(43.23, 1), expect.closeTo(64.98, 1)]);

  // As the panel's own button does.
  await page.getByRole('button', { name: 'Jetzt anwenden' }).click();
  await page.getByRole('button', { name: 'Endgültig schwärzen' }).click();
  await page.getByRole('tab', { name: /Schwärzungsprotokoll Brief/ }).waitFor();
  await page.getByRole('button', { name: 'Kopien löschen' }).click();
  await page.getByText('Die Kopien sind gelöscht.').waitFor();
  const { name, buffer: bytes } = await downloaded(page);
  expect(name).toBe('Brief (geschwärzt).pdf');
  // The title goes although nobody marked it, while the unmarked note has to stay. A redaction
  // that emptied too much would fail here as well.
  expect(await survivors(bytes, ['3704', 'Wolf', 'Mietvertrag', 'Randnotiz'])).toEqual(['Randnotiz']);
  // Runs only where the tool is at hand. The pattern asks for four of the remaining pieces in a
  // row but prescribes no order. White space is folded first, so the end of the page counts as the
  // blank after the last piece.
  if (hasJudge('pdftotext'))
    expect((await popplerText(bytes)).replace(/\s+/g, ' ')).toMatch(/^(Konto |bei uns |Frau |zahlt die Miete ){4}$/);

  // A single undo brings back the three marks together with the old file name, and redo restores
  // the redacted state.
  await page.keyboard.press('Control+z');
  await panel.getByText('3 Bereiche auf 1 Seite').waitFor();
  expect((await downloaded(page)).name).toBe('Brief.pdf');
  await page.keyboard.press('Control+y');
  await page.getByRole('tab', { name: /Brief \(geschwärzt\)/ }).waitFor();

  // The script has outlasted the redaction, so the cleaning still finds it.
  await panel.getByRole('button', { name: 'Dokument bereinigen' }).click();
  // Without `exact` the name would also match "Dokument bereinigen", as names are otherwise
  // compared by part and without regard to case.
  await page.getByRole('button', { name: 'Bereinigen', exact: true }).click();
  await page.getByText('Entfernt: Metadaten, 1 Skripte.').waitFor();
  expect(errors).toEqual([]);
});

// The pointer is pressed and released outside the text span, once from each side, and the mark has
// to come out as wide as the line both times.
test('a quick mouse that begins and ends beside a line marks all of it', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await makePdf('Liste.pdf'));
  const panel = await openTool(page, 'Schwärzen');
  await panel.getByText('Noch nichts markiert.').waitFor();
  const { x, y, width, height } = (await page.locator('.textLayer span', { hasText: 'Liste' }).boundingBox())!;
  // For a span at x 100 with width 200 the drag runs between 92 and 340, at half the height of the
  // line.
  const [left, right, middle] = [x - 8, x + width + 40, y + height / 2];
  for (const [from, to] of [
    [left, right],
    [right, left],
  ]) {
    await page.mouse.move(from, middle);
    await page.mouse.down();
    await page.mouse.move(to, middle, { steps: 3 });
    await page.mouse.up();
    await panel.getByText('1 Bereich auf 1 Seite').waitFor();
    const doc = await loadPdf(await savedBytes(page));
    const [{ rects }] = listRedactionMarks(doc);
    // Pixels on the screen for each point of the PDF. A page 595 points wide that is drawn 1190
    // pixels wide gives 2.
    const scale =
      (await page.locator('.page[data-page-number="1"][data-loaded]').boundingBox())!.width / doc.getPage(0).getWidth();
    // A precision of -1 allows a difference of less than 5 pixels.
    expect((rects[0][2] - rects[0][0]) * scale).toBeCloseTo(width, -1);
    // The second round uses the same document, so it has to start without a mark and after
    // `.pv-freeze` has left the page.
    await page.keyboard.press('Control+z');
    await panel.getByText('Noch nichts markiert.').waitFor();
    await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  }
  expect(errors).toEqual([]);
});

// Applying the redaction offers to delete the stored copies of the original. The file is opened
// once more before that offer is taken, so a copy made afterwards has to go too.
test('the unredacted copies go, also the one made by opening the original again', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await letter());
  const panel = await openTool(page, 'Schwärzen');
  await panel.getByText('Noch nichts markiert.').waitFor();
  await selectWord(page, 'Wolf');
  await panel.getByRole('button', { name: 'Schwärzungen anwenden' }).click();
  await page.getByRole('button', { name: 'Endgültig schwärzen' }).click();
  await page.locator('.pv-viewer:focus').waitFor();
  await page.getByText('Kopien von „Brief.pdf“').waitFor();
  await openFiles(page, await letter());
  await page.getByRole('button', { name: 'Startseite' }).click();
  // The exact text, looked for in the main area only, keeps the entry apart from the notice that
  // also names the file.
  const copy = page.locator('main').getByText('Brief.pdf', { exact: true });
  await copy.waitFor();
  await page.getByRole('button', { name: 'Kopien löschen' }).click();
  await page.getByText('Die Kopien sind gelöscht.').waitFor();
  await copy.waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
});

// The walk ends at the question and never confirms it; only its wording matters here.
test('before a page becomes a picture, the question says that its watermark stays', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await letter());
  await press(await openTool(page, 'Bearbeiten'), 'Wasserzeichen');
  await page.getByRole('dialog', { name: 'Wasserzeichen' }).getByRole('button', { name: 'Hinzufügen' }).click();
  await page.locator('.textLayer').getByText('VERTRAULICH').waitFor();
  const panel = await openTool(page, 'Schwärzen');
  await panel.getByText('Noch nichts markiert.').waitFor();
  await selectWord(page, 'Wolf');
  await press(panel, 'Schwärzungen anwenden');
  await page.getByText(/gehört das Wasserzeichen danach zum Bild/).waitFor();
  expect(errors).toEqual([]);
});

// Covers a password first and then certificates on the same open document. The password has
// letters outside ASCII, so their encoding has to agree between locking and opening.
test('a password hides every text of the saved file, and it opens with it again', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await letter());
  const panel = await openTool(page, 'Schützen');
  await panel.getByLabel('Kennwort', { exact: true }).fill('Straßenbahn');
  await page.keyboard.press('Enter');
  await panel.getByText('Die beiden Kennwörter stimmen nicht überein.').waitFor();
  await panel.getByLabel('Kennwort wiederholen').fill('Straßenbahn');
  // Nothing is locked yet, and the file would be open to everyone.
  const { buffer: bytes } = await downloaded(page, async () => {
    // The password is typed twice but not yet applied. Saving therefore leads to a dialog first,
    // and the download starts once that is answered.
    await page.keyboard.press('Control+s');
    await page.getByRole('dialog').getByRole('button', { name: 'Schützen' }).click();
  });
  await panel.getByText('Öffnen nur mit Kennwort. Keine Einschränkungen.').waitFor();
  // Searches the raw bytes. The two checks after it show that the file is refused without the
  // password and gives its title back with it.
  expect(Buffer.from(bytes).includes('Randnotiz')).toBe(false);
  await expect(loadPdf(bytes)).rejects.toThrow();
  expect((await loadPdf(bytes, 'Straßenbahn')).getTitle()).toBe('Mietvertrag');

  await panel.getByRole('radio', { name: 'Zertifikate' }).click();
  // A certificate and a shell script are handed over in one go: the script has to be named as
  // unusable without costing the certificate its place.
  const files = ['rsa.cer', 'make.sh'].map(
    (name) => new URL(`../src/crypto/fixtures/${name}`, import.meta.url).pathname,
  );
  await chooseFiles(page, files, () => panel.getByRole('button', { name: 'Empfänger hinzufügen' }).click());
  await page.getByText('„make.sh“ ist keine Zertifikatsdatei.').waitFor();
  await panel.getByText('Verschlüsselt für einen Empfänger.').waitFor();
  // The encryption dictionary of a PDF stays readable, so the name of the handler for certificates
  // can be found in the raw bytes.
  expect(Buffer.from(await savedBytes(page)).includes('PubSec')).toBe(true);
  await (await openTool(page, 'Exportieren')).getByText('Die exportierte Datei ist nicht verschlüsselt.').waitFor();
  expect(errors).toEqual([]);
});

test("the organisation's policy decides what sharing demands", async () => {
  const { page, errors } = await openProgram();
  // Answers requests sent from here on, after `openProgram` has already gone to the start page.
  await page.route('**/richtlinien.json', (route) =>
    route.fulfill({ json: { name: 'Stadt Ulm', standard: 'vertraulich' } }),
  );
  await openFiles(page, await letter());
  const dialog = page.getByRole('dialog', { name: 'Weitergeben' });
  const openDialog = async () => {
    await page.getByRole('button', { name: 'Speichern' }).first().click();
    await page.getByRole('menuitem', { name: 'Weitergeben …' }).click();
  };
  await openDialog();
  await dialog.getByText('nach der Richtlinie von Stadt Ulm.').waitFor();
  await dialog.getByText('Der Titel „Mietvertrag“ bleibt.').waitFor();
  // Without a recipient the download is held back and the dialog asks for one.
  await dialog.getByRole('button', { name: 'Herunterladen' }).click();
  await dialog.getByText('Bitte angeben, an wen das Dokument geht').waitFor();
  // The slash can't stand in a file name, so it becomes a hyphen there, while the keywords in the
  // document keep it.
  await dialog.getByLabel('An wen?').fill('Team/Nord');
  for (const label of ['Kennwort zum Öffnen', 'Kennwort wiederholen'])
    await dialog.getByLabel(label).fill('Straßenbahn');
  const { name, buffer: bytes } = await downloaded(page, () => page.keyboard.press('Enter'));
  expect(name).toBe('Brief (für Team-Nord).pdf');
  expect((await loadPdf(bytes, 'Straßenbahn')).getKeywords()).toBe('Ausfertigung für Team/Nord');

  const properties = await openTool(page, 'Eigenschaften');
  await properties.getByLabel('Schutzstufe').selectOption('Streng vertraulich');
  await properties.getByText('Darf nicht nach außen weitergegeben werden. Richtlinie von Stadt Ulm.').waitFor();
  await openDialog();
  await dialog.getByText('Dieses Dokument bleibt in der Organisation.').waitFor();
  // Polled, because the buttons may change a moment after the text. With the strictest level
  // closing is all that is left.
  await expect.poll(() => dialog.locator('footer button').allTextContents()).toEqual(['Schließen']);
  expect(errors).toEqual([]);
});
