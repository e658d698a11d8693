/** What people mostly do with each tool, and the sentence they read where a kind of document doesn't allow it. */

import { readFileSync } from 'node:fs';
import { strFromU8, unzipSync } from 'fflate';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { runJudge } from '../../scripts/judges/judge.ts';
import { expectQpdfAccepts, pdfsigVerdicts, popplerText } from '../../scripts/judges/pdf-judges.ts';
import type { Rect } from '../../src/pdf/geometry/rect.ts';
import { ONLY_FIELDS } from '../../src/pdf/xfa/hidden-pages.ts';
import type { ToolId } from '../../src/workspace/tools/tool-id.ts';
import { asFile, button, chooseFiles, downloaded, type MadeFile, openTool, press, savedBytes } from '../program.ts';
import { KEY_FILE, KINDS, type Kind, SHEET } from './kinds.ts';

/**
 * What a test hands to an errand. `openWithTool` supplies all but `start`, which depends on the
 * test: in the plain one it returns after the click, in the interrupted one it never does, so the
 * steps behind it are not reached there.
 */
export interface Walk {
  page: Page;
  kind: Kind;
  /** The open document. "Anderes.pdf" is open behind it. */
  file: MadeFile;
  /** The tool's panel, or its dialog. */
  tool: Locator;
  /** Presses the button that starts a long run. */
  start: (button: Locator) => Promise<void>;
}

/**
 * The tests follow from these fields. With `changes`, the document is saved, judged, undone and
 * saved again, so the errand must leave it open with nothing but steps that can be undone. Without
 * it, the tab has to look unchanged at the end, and the errand checks its own results in `run`.
 */
export interface Errand {
  tool: ToolId;
  /**
   * Part of the test's title, by which the share in every-document.test.ts picks its tests.
   */
  name: string;
  /** Ends when the program has shown the outcome. */
  run: (walk: Walk) => Promise<unknown>;
  /** It changes the document. Where it has a place: all that looks different on the first page lies in there. */
  changes?: true | Rect;
  /** It only adds a comment, which leaves signatures valid and asks nothing. */
  isComment?: true;
  /** What poppler reads on the first page afterwards. */
  reads?: RegExp;
  /** What a long run belongs to: the document, or a dialog that works on copies. */
  runsIn?: 'document' | 'dialog';
  /**
   * Part of the sentence is enough. A refused kind must not be missing from `only`, or it gets no
   * test: "change a line" lists "xfa" there and refuses it here.
   */
  refusals?: Partial<Record<Kind, string>>;
  /** The kinds that have what the errand works on; all when absent. */
  only?: Kind[];
}

/**
 * "long" has to stay last, because interrupted runs take the last kind of the list as the longest
 * document.
 */
const WITH_TEXT: Kind[] = ['password', 'restricted', 'signed', 'xfa', 'turned', 'long'];
/**
 * Spread into the refusals of errands that need drawn pages. The sentence is imported from the
 * program, so new wording there needs no change here.
 */
const NO_PAGES = { xfa: ONLY_FIELDS };
const NO_ENCRYPTION = 'PDF/X erlaubt keine Verschlüsselung';

/**
 * A string also matches inside a longer text and regardless of case. The first match will do,
 * since a sentence can stand in more than one place.
 */
const shown = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor();
/**
 * Playwright ignores `exact` for a pattern, so patterns have to keep similar names apart
 * themselves.
 */
const choose = (within: Locator, name: string | RegExp) => within.getByRole('radio', { name, exact: true }).click();
const dialogOf = (page: Page) => page.getByRole('dialog');
/**
 * Waits for the tab to be selected, not just present, because `savedBytes` and the checks that
 * follow concern the document in front.
 */
const opened = (page: Page, name: RegExp) => page.getByRole('tab', { name, selected: true }).waitFor();
/**
 * Finds the word in any tab and doesn't say which document has changed.
 */
const changed = (page: Page) => page.getByRole('tab', { name: 'ungespeichert' }).waitFor();

/** A place on the first page, in points from its upper left corner, once the page is fitted beside the panel. */
async function pointAt(page: Page, x: number, y: number): Promise<void> {
  // Until this element is gone the page can still move, and a position measured now would be wrong
  // by the time of the press.
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  const sheet = page.locator('.pdfViewer > .page[data-loaded] .canvasWrapper').first();
  // In one step: the page may be drawn anew at any time.
  await sheet.evaluate((element) => element.scrollIntoView({ block: 'nearest', inline: 'nearest' }));
  const box = (await sheet.boundingBox())!;
  // Scales points to the size at which the page is drawn. At one and a half times the size of
  // `SHEET`, x = 260 lies 390 pixels from the left edge. The mouse gets there in three moves, so a
  // drag also has positions in between.
  await page.mouse.move(box.x + (x * box.width) / SHEET.width, box.y + (y * box.height) / SHEET.height, { steps: 3 });
}

async function drag(page: Page, [left, top, right, bottom]: Rect): Promise<void> {
  await pointAt(page, left, top);
  await page.mouse.down();
  // Measures the page again instead of reusing the first position, since it may have scrolled or
  // been redrawn after the press.
  await pointAt(page, right, bottom);
  await page.mouse.up();
}

/**
 * A drag whose corners coincide, so that a click waits for the page and is scaled in the same way.
 */
const click = (page: Page, x: number, y: number) => drag(page, [x, y, x, y]);

/** An empty part of the first page, and the same with room for a line's width and a label. */
const PLACE: Rect = [260, 220, 440, 290];
/**
 * Ten points more on the left, on the right and below, and fifteen above.
 */
const AROUND_PLACE: Rect = [250, 205, 450, 300];

/**
 * The button goes through `start`, so every errand that exports this way can be interrupted.
 */
async function exported({ page, tool, start }: Walk, format: RegExp): Promise<Buffer> {
  await choose(tool, format);
  return (await downloaded(page, () => start(button(tool, 'Exportieren')))).buffer;
}

/**
 * For results that must open without a password, even if `kind` was protected: neither program is
 * given one. A scan has no text to look for, which leaves its structure.
 */
async function expectCopyOf(kind: Kind, bytes: Uint8Array): Promise<void> {
  await expectQpdfAccepts(bytes);
  if (kind !== 'scan') expect(await popplerText(bytes, 1)).toContain('im Voraus');
}

async function exportForPrint(walk: Walk): Promise<void> {
  const profile = readFileSync('node_modules/pdfjs-dist/iccs/CGATS001Compat-v2-micro.icc');
  // Bytes 12 to 15 of an ICC profile name its device class, and "prtr" stands for an output
  // device. The profile is changed in memory only; the file in the package stays as it is.
  profile.write('prtr', 12);
  await choose(walk.tool, /^PDF\/X/);
  await chooseFiles(walk.page, asFile('Druck.icc', profile), () => press(walk.tool, /^Farbprofil wählen/));
  // Shown once the profile has been read. An export started earlier could run without it.
  await shown(walk.page, ', CMYK');
  await expectCopyOf(walk.kind, await exported(walk, /^PDF\/X/));
}

/**
 * The outer keys are names of groups, the inner ones labels of fields. Searching within the group
 * keeps equal labels apart, such as "PLZ" of the sender and of the recipient.
 */
async function fillIn(page: Page, groups: Record<string, Record<string, string>>): Promise<void> {
  for (const [name, values] of Object.entries(groups)) {
    const group = page.getByRole('group', { name, exact: true });
    for (const [label, value] of Object.entries(values)) await group.getByLabel(label, { exact: true }).fill(value);
  }
}

/**
 * An errand with `runsIn` has to press its button through `start`; otherwise the interrupted test
 * would wait for a press that never comes.
 */
export const ERRANDS: Errand[] = [
  {
    tool: 'edit',
    name: 'change a line',
    only: WITH_TEXT,
    refusals: NO_PAGES,
    changes: [45, 40, 320, 70],
    reads: /im Voraus zu zahlen\. Immer/,
    async run({ page }) {
      await press(page, /^Text bearbeiten: Die Miete/);
      // Keys go to whatever has the focus, so typing any earlier would miss the line.
      await page.locator('[contenteditable]:focus').waitFor();
      // The new word has to follow the sentence, because `reads` expects "zahlen. Immer".
      await page.keyboard.press('End');
      await page.keyboard.type(' Immer');
      await page.keyboard.press('Control+Enter');
      await changed(page);
    },
  },
  {
    tool: 'edit',
    name: 'number the pages',
    refusals: NO_PAGES,
    runsIn: 'document',
    changes: [200, 350, 300, 395],
    reads: /Blatt 1 von/,
    async run({ page, tool, start }) {
      await press(tool, 'Kopf- und Fußzeile');
      // The placeholders are filled in for each page. The first one then begins with "Blatt 1
      // von", which is what `reads` looks for.
      await page.getByLabel('Fußzeile Mitte').fill('Blatt {seite} von {seiten}');
      await page.getByAltText('Vorschau der Seite mit den Änderungen').waitFor();
      await start(button(page, 'Hinzufügen'));
      await changed(page);
    },
  },
  {
    tool: 'sign',
    name: 'put the date',
    refusals: NO_PAGES,
    changes: [295, 240, 370, 260],
    reads: /\d\d\.\d\d\.\d{4}/,
    async run({ page, tool }) {
      await press(tool, 'Datum');
      await shown(page, 'an denen der Text stehen soll');
      // Lies within the area given in `changes`, where the date has to appear.
      await click(page, 300, 250);
      await changed(page);
    },
  },
  {
    tool: 'sign',
    name: 'sign with a certificate',
    refusals: { ...NO_PAGES, password: 'Für dieses Dokument ist ein Kennwortschutz eingestellt' },
    changes: AROUND_PLACE,
    async run({ page, tool, kind }) {
      await press(tool, 'Digital signieren');
      await chooseFiles(page, asFile('Jörg.p12', KEY_FILE), () => press(page, /Datei wählen/));
      await shown(page, 'Jörg.p12');
      await page.getByLabel('Kennwort der Datei').fill('geheim');
      await page.keyboard.press('Enter');
      await press(page, 'Weiter zum Platzieren');
      await shown(page, 'Den Bereich für den Signaturstempel');
      await drag(page, PLACE);
      await shown(page, 'Signiert. Speichere');
      const verdicts = await pdfsigVerdicts(await savedBytes(page));
      // A document that was already signed keeps its signature beside the new one, which makes two
      // verdicts. Both being valid shows that signing left the bytes under the first signature
      // alone.
      expect(verdicts).toEqual(Array(kind === 'signed' ? 2 : 1).fill('Signature is Valid.'));
    },
  },
  {
    tool: 'forms',
    name: 'find fields',
    refusals: NO_PAGES,
    runsIn: 'document',
    changes: [85, 135, 215, 170],
    async run({ page, tool, start }) {
      await start(button(tool, 'Felder automatisch erkennen'));
      // The fields found are only a proposal. The document changes with this button, whose label
      // starts with their number.
      await press(dialogOf(page), /^\d+ anlegen/);
      await changed(page);
    },
  },
  {
    tool: 'forms',
    name: 'fill from a table',
    only: WITH_TEXT,
    refusals: NO_PAGES,
    runsIn: 'document',
    async run({ page, tool, start }) {
      await button(tool, 'Serienausfüllen').waitFor();
      // "Ort" is the heading, and the two rows below it make the two forms named on the button.
      await chooseFiles(page, asFile('Orte.csv', 'Ort\nBonn\nKiel'), () => press(tool, 'Serienausfüllen'));
      const { buffer } = await downloaded(page, () => start(button(page, '2 Formulare erstellen')));
      const [first] = Object.values(unzipSync(buffer));
      await expectQpdfAccepts(first);
      // The first file in the ZIP belongs to the first row, and its field is on the second page.
      expect(await popplerText(first, 2)).toContain('Bonn');
    },
  },
  {
    tool: 'forms',
    name: 'convert',
    only: ['xfa'],
    runsIn: 'document',
    changes: true,
    reads: /Köln/,
    async run({ page, tool, start }) {
      await start(button(tool, 'In PDF-Formular umwandeln'));
      await changed(page);
    },
  },
  {
    tool: 'responses',
    name: 'collect',
    refusals: {
      password: 'ist mit Kennwort geschützt.',
      xfa: 'ist ein dynamisches XFA-Formular.',
      scan: 'hat keine Formularfelder.',
    },
    async run({ page, tool, file }) {
      // The tool takes files rather than open tabs, so the same bytes are handed in again. The
      // cell with "Köln" then shows that the value of a field was read.
      await chooseFiles(page, file, () => press(tool, 'Dateien hinzufügen'));
      await tool.getByRole('cell', { name: 'Köln' }).waitFor();
    },
  },
  {
    tool: 'comment',
    name: 'stamp',
    refusals: NO_PAGES,
    isComment: true,
    changes: AROUND_PLACE,
    async run({ page, tool }) {
      await choose(tool, 'Stempel');
      // The middle of `PLACE`: halfway between 260 and 440, and between 220 and 290.
      await click(page, 350, 255);
      await changed(page);
    },
  },
  {
    tool: 'comment',
    name: 'draw',
    refusals: NO_PAGES,
    changes: AROUND_PLACE,
    async run({ page, tool }) {
      await choose(tool, 'Zeichnen');
      // A drag before the drawing layer is active would leave no line.
      await page.locator('.annotationEditorLayer.inkEditing').first().waitFor();
      await drag(page, PLACE);
      await choose(tool, 'Auswählen');
      // The list makes a step to undo of it.
      await press(page.getByRole('navigation', { name: 'Seitenleiste' }), 'Kommentare');
      await shown(page, /^Zeichnung/);
    },
  },
  {
    tool: 'measure',
    name: 'a distance',
    refusals: NO_PAGES,
    isComment: true,
    changes: AROUND_PLACE,
    async run({ page, tool }) {
      await choose(tool, 'Strecke');
      await drag(page, PLACE);
      await shown(page, 'Messungen (1)');
    },
  },
  {
    tool: 'redact',
    name: 'search and mark',
    refusals: { ...NO_PAGES, scan: 'Ohne durchsuchbaren Text' },
    runsIn: 'document',
    changes: [85, 90, 300, 120],
    async run({ page, tool, start }) {
      await start(button(tool, 'Suchen'));
      // No search term is typed; the errand uses what the panel offers. The label demands exactly
      // one hit, and the hit is marked but not yet removed.
      await press(tool, '1 markieren');
      await changed(page);
    },
  },
  {
    tool: 'redact',
    name: 'remove an area',
    refusals: NO_PAGES,
    runsIn: 'document',
    changes: true,
    reads: /^(?!.*3704)/s,
    // `reads` is a negative lookahead here: it matches only if "3704" is nowhere in the text of
    // the first page, and the s flag carries the search across line breaks.
    async run({ page, tool, start }) {
      await choose(tool, 'Bereich');
      await drag(page, [90, 92, 300, 118]);
      await shown(page, '1 Bereich auf 1 Seite');
      await press(tool, 'Schwärzungen anwenden');
      await start(button(page, 'Endgültig schwärzen'));
      // The log opens in a tab of its own, which tells that the redaction is through.
      await page.getByRole('tab', { name: /Schwärzungsprotokoll/ }).waitFor();
    },
  },
  {
    tool: 'redact',
    name: 'sanitise',
    changes: true,
    async run({ page, tool }) {
      await press(tool, 'Dokument bereinigen');
      await press(page, 'Bereinigen');
      // Not every kind has something to remove, so either outcome counts.
      await shown(page, /^Entfernt: |nichts zu entfernen/i);
    },
  },
  {
    tool: 'protect',
    name: 'set a password',
    async run({ page, tool }) {
      for (const label of ['Kennwort', 'Kennwort wiederholen'])
        await tool.getByLabel(label, { exact: true }).fill('Neues Kennwort');
      await page.keyboard.press('Enter');
      await shown(page, 'Schutz gesetzt.');
      // Saved and judged here because the common check knows only the password of the kind, not
      // the new one. The file must be refused without a password and accepted with this one.
      const locked = await savedBytes(page);
      await expect(popplerText(locked)).rejects.toThrow('password');
      await expectQpdfAccepts(locked, { password: 'Neues Kennwort' });
    },
  },
  {
    tool: 'protect',
    name: 'a copy for a recipient',
    refusals: NO_PAGES,
    runsIn: 'document',
    async run({ page, tool, kind, start }) {
      await tool.getByLabel('Empfänger, einer pro Zeile').fill('Anna');
      const { buffer } = await downloaded(page, () => start(button(tool, 'Ausfertigung erstellen')));
      await expectCopyOf(kind, buffer);
    },
  },
  {
    tool: 'ocr',
    name: 'recognise a page',
    refusals: { xfa: 'Hier gibt es nichts zu erkennen.' },
    runsIn: 'document',
    changes: true,
    reads: /im Voraus/,
    // Recognising one page is enough, even in the long document. The text found is a proposal
    // until "Übernehmen" puts it in.
    async run({ page, tool, start }) {
      await choose(tool, 'Auswahl');
      await tool.getByRole('textbox', { name: 'Seiten' }).fill('1');
      await start(button(tool, 'Text erkennen'));
      await press(tool, 'Übernehmen');
      await changed(page);
    },
  },
  {
    tool: 'organize',
    name: 'delete a page',
    refusals: NO_PAGES,
    changes: true,
    async run({ page }) {
      // The first page stays as it was, so `changes` is `true` without a place: an area would
      // demand different pixels there.
      await page.getByRole('option', { name: 'Seite 3', exact: true }).click();
      await press(page, 'Löschen');
      await shown(page, 'Seite 3 gelöscht.');
      await press(page, 'Fertig');
    },
  },
  {
    tool: 'organize',
    name: 'split',
    refusals: NO_PAGES,
    runsIn: 'document',
    async run({ page, kind, start }) {
      await press(page, 'Teilen');
      await page.getByLabel('Seiten je Teil').fill('2');
      const parts = Object.values(
        unzipSync((await downloaded(page, () => start(button(page, 'Als ZIP speichern')))).buffer),
      );
      // Rounded up, because the last part may be shorter: five pages in twos give 2, 2 and 1, so
      // three parts.
      expect(parts.length).toBe(Math.ceil(KINDS[kind].pages / 2));
      await expectCopyOf(kind, parts[0]);
    },
  },
  {
    tool: 'merge',
    name: 'two open documents',
    refusals: { ...NO_PAGES, password: 'Geschützte Dateien zuerst öffnen und den Schutz entfernen.' },
    runsIn: 'dialog',
    async run({ page, tool, kind, file, start }) {
      for (const name of [file.name, 'Anderes.pdf']) {
        // The order of choosing is the order of the pages. With this document first, "Anderes.pdf"
        // starts on the page after its last one, where the text is looked for below.
        await tool.getByLabel('Geöffnetes Dokument hinzufügen').selectOption(name);
        await button(tool, `${name} entfernen`).waitFor();
      }
      await start(button(tool, 'Zusammenführen'));
      await opened(page, /Zusammengeführt/);
      await tool.waitFor({ state: 'detached' });
      const merged = await savedBytes(page);
      await expectCopyOf(kind, merged);
      expect(await popplerText(merged, KINDS[kind].pages + 1)).toContain('Anderes.pdf');
    },
  },
  {
    tool: 'protect',
    name: 'remove the password, as other tools ask',
    only: ['password'],
    // Once the protection is gone, the two tools that refuse this kind elsewhere in the list have
    // to accept it: the export as PDF/X and merging.
    async run(walk) {
      const { page, tool, file } = walk;
      await press(tool, 'Schutz entfernen');
      // `exportForPrint` works in `walk.tool`, so it gets the export panel in place of the one for
      // protection.
      await exportForPrint({ ...walk, tool: await openTool(page, 'Exportieren') });
      await openTool(page, 'Zusammenführen');
      await page.getByLabel('Geöffnetes Dokument hinzufügen').selectOption(file.name);
      await button(page, `${file.name} entfernen`).waitFor();
      // The entry in the list was all that mattered here. The dialog has to be gone before the
      // document is saved.
      await press(page, 'Abbrechen');
      await dialogOf(page).waitFor({ state: 'detached' });
      await expectCopyOf('password', await savedBytes(page));
    },
  },
  {
    tool: 'scan',
    name: 'a photo',
    // It makes a document of its own, whatever is open.
    only: ['signed'],
    async run({ page, tool }) {
      // A picture of the program itself serves as the photo, so no image file is needed.
      await chooseFiles(page, asFile('Foto.png', await page.screenshot(), 'image/png'), () =>
        press(tool, 'Fotos wählen'),
      );
      await press(tool, 'PDF erstellen');
      await shown(page, 'Eine Seite gescannt.');
    },
  },
  {
    tool: 'actions',
    name: 'mark as a draft',
    refusals: { ...NO_PAGES, password: 'Die Datei ist geschützt.' },
    runsIn: 'dialog',
    async run({ page, tool, kind, file, start }) {
      await tool.getByLabel('Aktion', { exact: true }).selectOption('Als Entwurf kennzeichnen');
      await press(tool, 'Geöffnete Dokumente');
      // The button before adds all open documents. With this one removed, a single result is left,
      // and it keeps the name of the file.
      await press(tool, 'Anderes.pdf entfernen');
      await start(button(tool, 'Anwenden'));
      await tool.getByRole('img', { name: 'bearbeitet' }).waitFor();
      if (kind === 'signed') await shown(page, 'Die Signaturen sind im Ergebnis ungültig.');
      const result = await downloaded(page, () => press(tool, 'Herunterladen'));
      expect(result.name).toBe(file.name);
      await expectCopyOf(kind, result.buffer);
    },
  },
  {
    tool: 'optimize',
    name: 'compress',
    runsIn: 'document',
    changes: true,
    async run({ page, tool, start }) {
      await start(button(tool, 'Komprimieren'));
      // Whether a file gets smaller depends on its kind, so both sentences are accepted.
      await shown(page, /% kleiner|Keine Ersparnis/);
    },
  },
  {
    tool: 'compare',
    name: 'with another document',
    runsIn: 'document',
    async run({ page, tool, start }) {
      // The other open document is offered by its name. The report becomes a document of its own,
      // and the one compared stays unchanged.
      await start(button(tool, 'Anderes.pdf'));
      await press(tool, 'Bericht als PDF');
      await opened(page, /^Änderungsbericht/);
    },
  },
  {
    tool: 'invoice',
    name: 'look for one',
    // The tool searches without being asked. None of the kinds carries an invoice, so this
    // sentence is the expected outcome on each.
    run: ({ page }) => shown(page, 'Dieses Dokument enthält keine E-Rechnung.'),
  },
  {
    tool: 'create-invoice',
    name: 'write one',
    // It makes a document of its own, whatever is open.
    only: ['password'],
    async run({ page, tool }) {
      // Shared by sender and recipient, whose groups have the same three labels.
      const town = { PLZ: '50667', Ort: 'Köln', 'E-Mail': 'amt@example.org' };
      await fillIn(page, {
        Rechnung: { Nummer: '7' },
        Absender: {
          ...town,
          'Firma oder Name': 'Müller',
          'Straße und Hausnummer': 'Ring 1',
          'USt-IdNr.': 'DE123456789',
        },
        Empfänger: { ...town, Name: 'Stadt Köln' },
        Positionen: { 'Bezeichnung Position 1': 'Beratung', 'Einzelpreis Position 1': '42,50' },
        'Zahlung und Steuer': { IBAN: 'DE89 3704 0044 0532 0130 00' },
      });
      await press(tool, 'PDF erstellen');
      // The file is named after the number of the invoice, here "7".
      await opened(page, /^7\.pdf/);
    },
  },
  {
    tool: 'export',
    name: 'Word',
    runsIn: 'document',
    async run(walk) {
      // At most twenty pages, which keeps the long document manageable. A shorter one is exported
      // whole: three pages give "1-3".
      await walk.tool.getByRole('textbox', { name: 'Seiten' }).fill(`1-${Math.min(20, KINDS[walk.kind].pages)}`);
      const text = strFromU8(unzipSync(await exported(walk, /^Word/))['word/document.xml']);
      // A Word file is a ZIP with its text in word/document.xml. A scan has no text, so a picture
      // has to be there instead.
      expect(text).toContain(walk.kind === 'scan' ? '<pic:pic' : 'Voraus');
    },
  },
  {
    tool: 'export',
    name: 'PDF/A',
    refusals: { xfa: 'XFA' },
    runsIn: 'document',
    async run(walk) {
      // The lookahead passes over choices whose name goes on with a hyphen after "PDF/A".
      const copy = await exported(walk, /^PDF\/A(?!-)/);
      await expectCopyOf(walk.kind, copy);
      // With this entry in its metadata a file declares itself PDF/A. It shows that the claim is
      // there, not that the file lives up to it.
      expect((await runJudge('pdfinfo', ['-meta', 'a.pdf'], { 'a.pdf': copy })).stdout).toContain('pdfaid:part');
    },
  },
  {
    tool: 'export',
    name: 'PDF/X',
    refusals: { xfa: 'XFA', password: NO_ENCRYPTION, restricted: NO_ENCRYPTION },
    runsIn: 'document',
    run: exportForPrint,
  },
  {
    tool: 'a11y',
    name: 'repair and tag',
    refusals: NO_PAGES,
    runsIn: 'document',
    changes: true,
    async run({ page, tool, start }) {
      // The number of problems differs between the kinds, and the label uses the singular for one,
      // so the pattern allows for both.
      await start(button(tool, /^\d+ Punkte? beheben/));
      await shown(page, /^Getaggt: |^Behoben\./);
    },
  },
  {
    tool: 'properties',
    name: 'name the author',
    changes: true,
    async run({ page, tool }) {
      await tool.getByLabel('Autor').fill('Anna');
      await press(tool, 'Speichern');
      await shown(page, 'Eigenschaften gespeichert.');
    },
  },
  {
    tool: 'properties',
    name: 'check for print',
    refusals: { xfa: 'Ein dynamisches XFA-Formular hat keine festen Seiten.' },
    runsIn: 'document',
    async run({ tool, start }) {
      await start(button(tool, 'Für den Druck prüfen'));
      // The button gets this name once a result is there, which makes it the sign that the check
      // has ended.
      await button(tool, 'Erneut prüfen').waitFor();
    },
  },
  {
    tool: 'properties',
    name: 'show the plates',
    refusals: { xfa: 'Ein dynamisches XFA-Formular hat keine festen Seiten.' },
    runsIn: 'document',
    async run({ page, tool, start }) {
      await start(button(tool, 'Ausgabevorschau'));
      await page.getByRole('img', { name: 'Seite 1 aus den eingeschalteten Druckfarben' }).waitFor();
    },
  },
  {
    tool: 'properties',
    name: 'write the evidence',
    runsIn: 'document',
    async run({ page, tool, start }) {
      await start(button(tool, 'Nachweis erstellen'));
      // The evidence opens as a document of its own in front, while the document it is about must
      // stay unchanged.
      await opened(page, /^Konformitätsnachweis/);
    },
  },
];
