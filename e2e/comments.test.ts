/*
 * Walks through commenting in a real browser: notes, marks, shapes, drawings, text boxes, a review
 * between two people, and suggested changes to the text. `commentAs` starts a program under an
 * author's name, and the pointer helpers turn points of the page into places on the screen. The
 * tests act by mouse and keyboard, then look at the comment list or save the file and read its
 * annotations. Tools take effect with a delay, so the helpers and tests wait for the editor layer
 * or for the list before they go on.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { rectOf, setEntries, textOf } from '../src/annotations/appearances/annotation-entries.ts';
import { pageAnnots } from '../src/pdf/annotations/annotation-look.ts';
import { loadPdf } from '../src/pdf/document.ts';
import { dictAt, entryAt, itemsOf, nameAt } from '../src/pdf/objects/dict-entries.ts';
import {
  asFile,
  chooseFiles,
  closeBrowser,
  downloaded,
  type MadeFile,
  openFiles,
  openProgram,
  savedBytes,
  type WalkFile,
} from './program.ts';

afterAll(closeBrowser);

/**
 * The baselines lie at 760 and 720 on a page 842 high, so 82 and 122 points below the upper edge.
 * That is why the tests aim at 76 and 116: the middle of the letters. `userUnit` enlarges the page
 * without changing these numbers.
 */
async function letter(userUnit = 1): Promise<MadeFile> {
  const doc = await PDFDocument.create();
  const page = doc.addPage([595, 842]);
  setEntries(page.node, { UserUnit: userUnit });
  for (const [index, line] of ['Hallo Welt', 'Die Miete ist im Voraus zu zahlen.'].entries()) {
    page.drawText(line, { x: 60, y: 760 - index * 40, size: 20 });
  }
  return asFile('Brief.pdf', await doc.save());
}

/** The program of one person, with the comment tools and the list open. */
async function commentAs(authorName: string, file: WalkFile) {
  const { page, errors } = await openProgram();
  // The settings can be written only once a page of the program is loaded, and are read after the
  // reload. The file comes last, as it would not be part of the fresh start otherwise.
  await page.evaluate((settings) => localStorage.setItem('parvela.settings', settings), JSON.stringify({ authorName }));
  await page.reload();
  await openFiles(page, file);
  await page.getByRole('button', { name: /^Kommentieren/ }).click();
  await page.getByRole('navigation', { name: 'Seitenleiste' }).getByRole('button', { name: 'Kommentare' }).click();
  const list = page.getByRole('region', { name: 'Kommentare', exact: true });
  await list.waitFor();
  const tools = page.getByRole('region', { name: 'Kommentieren' });
  const choose = (name: string) => tools.getByRole('radio', { name, exact: true }).click();
  return { page, errors, list, tools, choose };
}

const FIRST_PAGE = '.page[data-page-number="1"]';

/** A point of the page, in points from its upper left corner, on the screen. */
async function onPage(page: Page, x: number, y: number): Promise<[number, number]> {
  // Text in the layer shows that the page has been laid out; before that its box could still
  // change.
  await page.locator(`${FIRST_PAGE}[data-loaded] .textLayer span`).first().waitFor();
  const box = (await page.locator(`${FIRST_PAGE} .textLayer`).boundingBox())!;
  // The width gives the scale for both directions. On a layer 1190 pixels wide, the point (60,
  // 250) lies 120 to the right and 500 down from its corner.
  return [box.x + (x * box.width) / 595, box.y + (y * box.width) / 595];
}

async function drag(page: Page, from: [number, number], to: [number, number]): Promise<void> {
  await page.mouse.move(...(await onPage(page, ...from)));
  await page.mouse.down();
  // Moves in five steps, so the page sees pointer movement between press and release, as in a drag
  // by hand. The end is measured only now, after the press.
  await page.mouse.move(...(await onPage(page, ...to)), { steps: 5 });
  await page.mouse.up();
}

const editorIsOn = (page: Page, name: string) =>
  page.locator(`${FIRST_PAGE} .annotationEditorLayer.${name}Editing`).waitFor();

async function writeTextBox(page: Page, x: number, y: number, text: string): Promise<void> {
  // Both waits come before the click, which might otherwise still go to the tool chosen before and
  // make no text box.
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  await editorIsOn(page, 'freetext');
  await page.mouse.click(...(await onPage(page, x, y)));
  await page.keyboard.type(text, { delay: 10 });
}

test('a note gets the letters that are typed before its dialog is there', async () => {
  const { page, errors, choose } = await commentAs('Anna', await letter());
  await choose('Notiz');
  await page.locator('.pv-placing').waitFor();
  // Measured before the slowdown, so that nothing stands between the click and the first key.
  const place = await onPage(page, 300, 300);
  const devtools = await page.context().newCDPSession(page);
  // Six times slower, the dialog takes long enough for the keys to arrive ahead of it. The test
  // deliberately doesn't wait for it before typing.
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  await page.mouse.click(...place);
  await page.keyboard.type('Stimmt das?');
  const text = page.getByRole('dialog', { name: 'Notiz' }).getByLabel('Text');
  await expect.poll(() => text.inputValue()).toBe('Stimmt das?');
  expect(errors).toEqual([]);
  await page.context().close();
});

test('every tool leaves a signed comment with its own appearance; the list answers, edits and deletes', async () => {
  const { page, errors, list, choose } = await commentAs('Anna', await letter());
  const listed = (label: string) => list.getByText(`${label} · Anna`).last().waitFor();
  // The text is matched as a part, so the singular also finds the plural "Kommentare".
  const counted = (count: number) => list.getByText(`${count} Kommentar`).waitFor();

  // Start and end in page points. The two text tools are dragged along the lines of the letter;
  // the stamp starts and ends at the same point, which makes its drag a click.
  const dragged: [tool: string, from: [number, number], to: [number, number]][] = [
    ['Unterstreichen', [61, 76], [105, 76]],
    ['Durchstreichen', [61, 116], [140, 116]],
    ['Rechteck', [60, 160], [160, 220]],
    ['Ellipse', [200, 160], [300, 220]],
    ['Linie', [60, 250], [160, 280]],
    ['Pfeil', [200, 250], [300, 280]],
    ['Stempel', [430, 190], [430, 190]],
  ];
  for (const [index, [tool, from, to]] of dragged.entries()) {
    await choose(tool);
    await drag(page, from, to);
    // Waiting for each comment before the next tool fixes their order, on which the comparison
    // with the saved file relies.
    await counted(index + 1);
  }
  await choose('Notiz');
  await page.mouse.click(...(await onPage(page, 400, 60)));
  await page.getByRole('dialog', { name: 'Notiz' }).getByLabel('Text').fill('Stimmt das?');
  await page.keyboard.press('Control+Enter');
  await listed('Notiz');

  await choose('Zeichnen');
  await editorIsOn(page, 'ink');
  await drag(page, [60, 330], [200, 380]);
  await choose('Textfeld');
  await writeTextBox(page, 300, 340, 'Hallo');
  await choose('Auswählen');
  // Looked for only after the tool has been put down by choosing "Auswählen", which is when
  // drawing and text box have to be in the list.
  await listed('Zeichnung');
  await list.getByText('Hallo', { exact: true }).waitFor();
  await choose('Textfeld');
  // The ş is missing from the usual Western encoding of PDF's standard fonts, so this box needs
  // more than those for its appearance.
  await writeTextBox(page, 300, 400, 'Ayşe');
  await choose('Auswählen');
  // Seven from the loop, the note, the drawing and two text boxes.
  await counted(11);

  const act = async (on: string, action: string) => {
    await list.getByRole('listitem').filter({ hasText: on }).getByRole('button', { name: 'Aktionen' }).first().click();
    await page.getByRole('menuitem', { name: action }).click();
  };
  await act('Stimmt das?', 'Antworten');
  // The reply field has to have the focus first, or the letter would be typed somewhere else.
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Antworten');
  await page.keyboard.type('J');
  // Saved in the middle of a word.
  await page.keyboard.press('Control+s');
  await page.keyboard.type('a.');
  // "J" from before the save and "a." from after it: saving may take neither the focus nor the
  // unfinished reply.
  await expect.poll(() => list.getByRole('textbox', { name: 'Antworten' }).inputValue()).toBe('Ja.');
  await page.keyboard.press('Control+Enter');
  await listed('Antwort');
  await act('Hallo', 'Text bearbeiten');
  await list.getByRole('textbox', { name: 'Speichern' }).fill('Hallo Leute');
  await list.getByRole('button', { name: 'Speichern' }).click();
  await list.getByRole('button', { name: /Hallo Leute/ }).waitFor();
  await act('Ellipse', 'Löschen');
  // Eleven again: the reply added one and the deleted ellipse took one away.
  await counted(11);

  // Written small on purpose, while the reply reads "Ja.": the filter has to ignore case. It also
  // thins out the note icons on the page, as the check below the list shows.
  await list.getByLabel('Kommentare filtern').fill('ja.');
  await expect.poll(() => list.getByRole('listitem').count()).toBe(1);
  await expect.poll(() => page.locator(`${FIRST_PAGE} .textAnnotation:visible`).count()).toBeLessThan(2);

  const saved = await loadPdf(await savedBytes(page));
  // `IRT` points from a reply to the comment it answers. Without the reply, ten of the eleven are
  // left.
  const shown = pageAnnots(saved.getPage(0)).filter((annot) => !dictAt(annot, 'IRT'));
  expect(shown.every((annot) => textOf(annot, 'NM'))).toBe(true);
  // Kind, author and whether there is an appearance. Line and arrow are both of the kind `Line`,
  // and the ellipse is missing because it was deleted.
  expect(shown.map((annot) => [nameAt(annot, 'Subtype'), textOf(annot, 'T'), !!dictAt(annot, 'AP')])).toEqual(
    ['Underline', 'StrikeOut', 'Square', 'Line', 'Line', 'Stamp', 'Text', 'Ink', 'FreeText', 'FreeText'].map((kind) => [
      kind,
      'Anna',
      true,
    ]),
  );
  expect(errors).toEqual([]);
});

test('text that is marked already is marked again, by a drag that begins on the mark', async () => {
  const { page, errors, list, choose } = await commentAs('Anna', await letter());
  await choose('Unterstreichen');
  await drag(page, [61, 76], [150, 76]);
  await list.getByText('1 Kommentar').waitFor();
  // The second drag must begin on the finished mark, at 72 within 61 to 150, so the mark has to be
  // drawn on the page by then.
  await page.locator(`${FIRST_PAGE} .underlineAnnotation`).waitFor();
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  await choose('Durchstreichen');
  await drag(page, [72, 76], [105, 76]);
  await list.getByText('Durchstreichung · Anna').waitFor();
  expect(errors).toEqual([]);
  await page.context().close();
});

test('the pen draws within an earlier drawing, which stays where it is, and a click still selects that', async () => {
  const { page, errors, list, choose } = await commentAs('Anna', await letter());
  const takePen = async () => {
    await choose('Zeichnen');
    await page.locator('.pv-freeze').waitFor({ state: 'detached' });
    await editorIsOn(page, 'ink');
  };
  await takePen();
  // This diagonal spans a box from (60, 200) to (260, 360). The three strokes that follow, at
  // heights 260 to 300, lie wholly inside it.
  await drag(page, [60, 200], [260, 360]);
  // Puts the pen down so that the first drawing is complete. The strokes made after taking it up
  // again belong to a drawing of their own.
  await choose('Auswählen');
  await list.getByText('1 Kommentar').waitFor();
  await takePen();
  const earlier = page.locator(`${FIRST_PAGE} .inkEditor`).first();
  const place = await earlier.boundingBox();
  for (const y of [260, 280, 300]) await drag(page, [100, y], [200, y]);
  // An unchanged box shows that the strokes were drawn and didn't drag the earlier drawing along.
  expect(await earlier.boundingBox()).toEqual(place);
  // Inside the box but far from the line, which at x = 240 runs at a height of about 344. The
  // drawing has to be selected nonetheless.
  await page.mouse.click(...(await onPage(page, 240, 220)));
  await page.locator(`${FIRST_PAGE} .selectedEditor`).waitFor();
  await choose('Auswählen');
  await list.getByText('2 Kommentare').waitFor();
  const saved = await loadPdf(await savedBytes(page));
  const lines = pageAnnots(saved.getPage(0)).map((annot) => itemsOf(entryAt(annot, 'InkList')).length);
  // One stroke in the first drawing and three in the second: the new ones were neither added to
  // the old drawing nor split into three.
  expect(lines).toEqual([1, 3]);
  expect(errors).toEqual([]);
  await page.context().close();
});

test('the marker marks text within a drawing and in a highlight, and a tap selects the drawing, which stays where it is', async () => {
  const { page, errors, choose } = await commentAs('Anna', await letter());
  await choose('Zeichnen');
  await editorIsOn(page, 'ink');
  // The box of this stroke covers both lines of text, so each mark below has to be made through
  // the drawing.
  await drag(page, [50, 60], [400, 140]);
  await choose('Markieren');
  await editorIsOn(page, 'highlight');
  const drawing = page.locator(`${FIRST_PAGE} .inkEditor`);
  const place = await drawing.boundingBox();
  const marked = page.locator(`${FIRST_PAGE} .highlightEditor`);
  await drag(page, [61, 116], [140, 116]);
  await expect.poll(() => marked.count()).toBe(1);
  // Starts on the same spot as the highlight before, which reaches to 140, and goes on to 200. It
  // has to become a second one, not move the first.
  await drag(page, [61, 116], [200, 116]);
  await expect.poll(() => marked.count()).toBe(2);
  // A place within the drawing's box without text or highlight, touched while the marker is still
  // the chosen tool.
  await page.mouse.click(...(await onPage(page, 350, 80)));
  await page.locator(`${FIRST_PAGE} .inkEditor.selectedEditor`).waitFor();
  expect(await drawing.boundingBox()).toEqual(place);
  expect(errors).toEqual([]);
  await page.context().close();
});

test('a stroke over the edge of the page keeps the next one, and text is written within drawings and on stamps, too', async () => {
  const { page, errors, list, choose } = await commentAs('Anna', await letter());
  await choose('Stempel');
  await page.mouse.click(...(await onPage(page, 430, 190)));
  await list.getByText('1 Kommentar').waitFor();
  await choose('Zeichnen');
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  await editorIsOn(page, 'ink');
  // The page is 595 wide, so the pointer is let go ten points beyond its edge. The editor has to
  // notice that end, or the next stroke would be lost.
  await drag(page, [500, 300], [605, 300]);
  await drag(page, [200, 300], [300, 400]);
  await choose('Textfeld');
  // Lies inside the box of the second stroke, which reaches from (200, 300) to (300, 400), so the
  // click must go through to the text tool.
  await writeTextBox(page, 230, 380, 'Im Kreis');
  await page.keyboard.press('Escape');
  // The text box is selected only.
  await page.keyboard.type(' gemeint', { delay: 10 });
  // The stamp was placed at exactly this point. With the text tool chosen, the click has to open a
  // new box there and not select the stamp.
  await page.mouse.click(...(await onPage(page, 430, 190)));
  await page.keyboard.type('Nein', { delay: 10 });
  const saved = await loadPdf(await savedBytes(page));
  // Text where there is some, otherwise the number of strokes. The stamp has neither, which gives
  // the 0 at the front.
  const kept = pageAnnots(saved.getPage(0)).map(
    (annot) => textOf(annot, 'Contents') || itemsOf(entryAt(annot, 'InkList')).length,
  );
  // Far from each other, the strokes are two drawings.
  expect(kept).toEqual([0, 1, 1, 'Im Kreis gemeint', 'Nein']);
  expect(errors).toEqual([]);
  await page.context().close();
});

test('a new text box takes every key in its order, however late the timers run, and stays where it was put', async () => {
  const { page, errors, list, choose } = await commentAs('Anna', await letter(2));
  await choose('Textfeld');
  await writeTextBox(page, 300, 400, 'Erster');
  // The first Escape ends the writing and leaves the box selected; the second lets go of it, so
  // the next box starts from a clean state.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  // As on a busy computer, where keys go ahead of timers.
  await page.evaluate(() => {
    // Makes each timer wait at least 120 ms. With a key every 10 ms, about a dozen letters arrive
    // before the first timer runs, and none may be lost or overtaken.
    const onTime = window.setTimeout;
    Object.assign(window, { setTimeout: (run: () => void, delay = 0) => onTime(run, Math.max(delay, 120)) });
  });
  const text = 'Dieser Satz bleibt ganz und in seiner Folge';
  await writeTextBox(page, 60, 300, text);
  await choose('Auswählen');
  // On a busy computer its beginning is written first, and the list shows that for a moment.
  await list.getByText(text).waitFor();
  await list.getByText('2 Kommentare').waitFor();
  const saved = await loadPdf(await savedBytes(page));
  // Rounded to tens of points, since the edge of a box lies a little beside the click, depending
  // on its padding.
  const corners = pageAnnots(saved.getPage(0)).map((annot) => rectOf(annot).map((edge) => Math.round(edge / 10)));
  // Left and upper edge, counted from the bottom of the page. The first click, 400 below the top,
  // lies at 842 − 400 = 442, and 45 allows an upper edge from 445 to 455. A unit size of 2 counted
  // twice or not at all would miss these by far.
  expect(corners.map(([x1, , , y2]) => [x1, y2])).toEqual([
    [30, 45],
    [6, 55],
  ]);
  expect(errors).toEqual([]);
});

test('a text box outlasts the choice of its size and colour, which count for it and the next one only', async () => {
  const { page, errors, tools, choose } = await commentAs('Anna', await letter());
  const pick = (group: string, index: number) =>
    tools.getByRole('radiogroup', { name: group }).getByRole('radio').nth(index).click();
  await choose('Textfeld');
  await pick('Schriftgröße', 0);
  await writeTextBox(page, 60, 300, 'Erster');
  // Opens the second box before its size is chosen. The text is then typed without another click,
  // so the box must have kept the focus, or got it back, and survived being empty.
  await page.mouse.click(...(await onPage(page, 60, 400)));
  await pick('Schriftgröße', 3);
  await page.keyboard.type('Zweiter');
  // Nothing is chosen for the third box, which therefore has to take the size of the second.
  await page.mouse.click(...(await onPage(page, 60, 500)));
  await page.keyboard.type('Dritter');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await page.locator('.freeTextEditor').filter({ hasText: 'Erster' }).click();
  // Changes the colour of the selected first box after the others are written; those have to keep
  // theirs.
  await pick('Farbe', 2);
  const saved = await loadPdf(await savedBytes(page));
  const looks = pageAnnots(saved.getPage(0)).map((annot) => [textOf(annot, 'Contents'), textOf(annot, 'DA')]);
  // In the default appearance string the font size stands before the operator `Tf` and the colour
  // after it, so splitting there gives both parts.
  const size = (index: number) => Number(/ (\d+) Tf/.exec(String(looks[index][1]))![1]);
  const color = (index: number) => String(looks[index][1]).split('Tf')[1];
  expect(looks.map(([text]) => text)).toEqual(['Erster', 'Zweiter', 'Dritter']);
  expect(size(0)).toBeLessThan(size(1));
  expect(size(2)).toBe(size(1));
  expect(color(0)).not.toBe(color(1));
  expect(color(2)).toBe(color(1));
  expect(errors).toEqual([]);
});

test('the button for undo takes back the text box that is being written, not the one before', async () => {
  const { page, errors, list, choose } = await commentAs('Anna', await letter());
  await choose('Textfeld');
  await writeTextBox(page, 60, 300, 'Erster');
  await choose('Textfeld');
  await writeTextBox(page, 300, 400, 'Zweiter');
  // Pressed without leaving the second box first, so the program has to deal with text that is not
  // yet a finished comment.
  await page.getByRole('button', { name: 'Rückgängig', exact: true }).click();
  await list.getByText('1 Kommentar').waitFor();
  // A count of one would also fit if the wrong box had gone, so the text decides.
  await expect.poll(() => list.textContent()).toContain('Erster');
  expect(errors).toEqual([]);
});

test('a review goes out, comes back with a highlight and a reply that was still being typed, and the person counts as answered', async () => {
  const { page, errors, tools, list } = await commentAs('Ben', await letter());
  await tools.getByRole('button', { name: 'Prüfung starten …' }).click();
  await page.getByLabel('Teilnehmende').fill('Anna, Cem');
  await page.getByRole('button', { name: 'Starten', exact: true }).click();
  const copy = await downloaded(page, () => tools.getByRole('button', { name: 'Prüfexemplar verschicken' }).click());
  expect(copy.name).toBe('Brief (zur Prüfung).pdf');
  // Decoded, the link has the subject "Zur Prüfung: Brief.pdf" and a body that begins with
  // "Hallo," and an empty line. It is polled because it may appear only after the copy has been
  // made.
  await expect
    .poll(() => tools.getByRole('link', { name: 'E-Mail vorbereiten' }).getAttribute('href'))
    .toMatch(/^mailto:\?subject=Zur%20Pr%C3%BCfung%3A%20Brief\.pdf&body=Hallo%2C%0A%0A/);

  // A second program with an author name of its own plays the other person. The two share nothing
  // but the files handed from one to the other.
  const anna = await commentAs('Anna', copy);
  await anna.tools.getByText('Prüfung von Ben').waitFor();
  await anna.choose('Markieren');
  await editorIsOn(anna.page, 'highlight');
  await drag(anna.page, [61, 116], [200, 116]);
  await anna.page.locator('.highlightEditor').waitFor();
  await anna.list.getByRole('button', { name: 'Aktionen' }).click();
  await anna.page.getByRole('menuitem', { name: 'Antworten' }).click();
  // Filled in but never sent off. Sending the copy back has to take the reply along all the same.
  await anna.list.getByRole('textbox', { name: 'Antworten' }).fill('Noch nicht abgeschickt');
  const returned = await downloaded(anna.page, () =>
    anna.tools.getByRole('button', { name: 'Zurückschicken' }).click(),
  );

  const readReturn = () =>
    chooseFiles(page, returned, () => tools.getByRole('button', { name: 'Rückläufer einlesen …' }).click());
  await readReturn();
  // Highlight and reply make two. The pattern accepts the number as a digit or as a word.
  await page.getByText(/^(2|Zwei) Kommentare von Anna übernommen/).waitFor();
  // Of Anna and Cem only Cem is still missing.
  await tools.getByText('1 von 2 noch offen.').waitFor();
  // Name and state stand in separate elements, and `textContent` joins them without a blank.
  await expect.poll(() => tools.getByRole('listitem').first().textContent()).toMatch(/^Annaeingegangen/);
  await list.getByText('Markierung · Anna').waitFor();
  await list.getByText('Noch nicht abgeschickt').waitFor();
  // Reads the same file a second time: comments that are already there have to be recognised, not
  // added again.
  await readReturn();
  await page.getByText('Keine neuen Kommentare.').waitFor();

  await list.getByRole('button', { name: 'Kommentare exportieren' }).click();
  await page.getByRole('menuitem', { name: 'Als Zusammenfassung (PDF)' }).click();
  await page.getByRole('tab', { name: /Brief Kommentare/ }).waitFor();
  expect([...errors, ...anna.errors]).toEqual([]);
});

test('suggestions end up in the text of the page, and the selection bar marks text', async () => {
  const { page, errors, tools, list } = await commentAs('Anna', await letter());
  // Taken from the text layer of the page on view, so an accepted suggestion has to be in the page
  // itself and not just in the list.
  const pageText = () => page.locator(`${FIRST_PAGE} .textLayer`).textContent();
  const suggestAndAccept = async (button: string, text: string) => {
    await tools.getByRole('button', { name: button }).click();
    // Waits for the text field of the dialog to have the focus, since the keys go to whatever has
    // it.
    await page.getByRole('dialog').getByRole('textbox').and(page.locator(':focus')).waitFor();
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
    await list.getByRole('button', { name: 'Übernehmen' }).click();
    // An accepted suggestion leaves the list, so an empty list is both the result and the starting
    // point for the next one.
    await list.getByText('Noch keine Kommentare').waitFor();
  };

  // Sets the caret in the gap after "Hallo", which ends near 105. The word is typed without
  // blanks, yet has to stand between two of them afterwards.
  await page.mouse.click(...(await onPage(page, 112, 76)));
  await suggestAndAccept('Einfügen', 'liebe');
  await expect.poll(pageText).toContain('Hallo liebe Welt');
  // A double click selects the whole word, here "Miete", and the replacement has to leave the rest
  // of the line as it is.
  await page.mouse.dblclick(...(await onPage(page, 120, 116)));
  await suggestAndAccept('Ersetzen', 'Pacht');
  await expect.poll(pageText).toContain('Die Pacht ist im Voraus');
  await expect.poll(() => list.getByRole('region', { name: 'Vorschläge' }).count()).toBe(0);

  // No marking tool has been chosen, so the drag just selects "Hallo" and brings up the bar that
  // the next step uses.
  await drag(page, [61, 76], [105, 76]);
  await page.getByRole('toolbar', { name: 'Auswahl' }).getByRole('button', { name: 'Kommentieren' }).click();
  await page.getByRole('textbox', { name: 'Kommentar' }).fill('Zu salopp');
  await page.keyboard.press('Enter');
  // Mark and remark have to be one entry: the pattern wants the author's highlight and the typed
  // text in the same button.
  await list.getByRole('button', { name: /Markierung · Anna.*Zu salopp/ }).waitFor();
  expect(errors).toEqual([]);
});
