/** The way to every view of the program and to the dialogs behind it, as tables. It goes by keyboard wherever one can. */

import { readFileSync } from 'node:fs';
import { PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import type { Locator, Page } from 'playwright-core';
import { encryptWithPassword } from '../src/pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../src/pdf/encryption/protection-record.ts';
import type { SidebarPanelId, ToolId } from '../src/workspace/tools/tool-id.ts';
import { asFile, type MadeFile, makePdf, type WalkFile } from './program.ts';

/** One state of a view, reached from the state before. */
export interface Stop {
  /** The names of the controls that are pressed, one after another. */
  via?: (string | RegExp)[];
  /** Answers the file question of the last of them. */
  files?: (page: Page) => WalkFile[] | Promise<WalkFile[]>;
  /** What else it takes. */
  act?: (page: Page, view: Locator) => Promise<unknown>;
  /** The title of the dialog that opens. It is closed again after the stops `inside` it. */
  dialog?: string | RegExp;
  /** A text that shows once the state is reached. */
  shows?: string | RegExp;
  /**
   * These are walked while the state still shows, before Escape closes the dialog. Their view is
   * the dialog if there is one, otherwise the view this stop started from.
   */
  inside?: Stop[];
  /** The opener gives the focus up before the dialog comes, as "Öffnen" does for the pages that are to follow. */
  dropsFocus?: boolean;
}

/**
 * The path counts from `src`, and is resolved against this module, so it doesn't matter in which
 * folder the tests are started. No encoding is given, so this yields bytes, not text.
 */
const fixture = (path: string) => readFileSync(new URL(`../src/${path}`, import.meta.url));

/** Gives the panels something to list: fields, a line to write on, a note, a link, a bookmark, attachments, a layer. */
export async function contract(): Promise<MadeFile> {
  const doc = await PDFDocument.create();
  const { context, catalog } = doc;
  // Both pages are added before the first is picked out. The second stays empty, and all that
  // follows on a page goes on the first.
  const [page] = [doc.addPage([595, 842]), doc.addPage([595, 842])];
  page.drawText('Mietvertrag', { x: 60, y: 760 });
  page.drawText('Rückfragen an anna@example.org\nDatum: ____________________', { x: 60, y: 730, size: 12 });
  // The field is named by the first word of its label, so the two are "Ort" and "Vorname". The
  // table for "Serienausfüllen" below has the same two words as its column heads; change them
  // together. The long label makes a wide entry, the short one a narrow one.
  for (const [index, label] of ['Ort', 'Vorname und Nachname der Person, die den Vertrag unterschreibt'].entries()) {
    const field = doc.getForm().createTextField(label.split(' ')[0]);
    // TU is the name a PDF field shows to people, apart from the short one it is addressed by.
    field.acroField.dict.set(PDFName.of('TU'), PDFString.of(label));
    // The first field lies at y = 660, the second at 660 - 30 = 630. At a height of 20 that leaves
    // a gap of 10 between them.
    field.addToPage(page, { x: 60, y: 660 - 30 * index, width: 150, height: 20 });
  }
  const note = { Subtype: 'Text', Rect: [300, 750, 320, 770], T: PDFString.of('Anna'), Contents: PDFString.of('Gut') };
  page.node.addAnnot(context.register(context.obj(note)));
  // The rectangle lies around the word "Mietvertrag", which is drawn from x = 60 on the baseline y
  // = 760.
  const link = {
    Subtype: 'Link',
    Rect: [60, 755, 200, 780],
    A: { S: 'URI', URI: PDFString.of('https://example.org') },
  };
  page.node.addAnnot(context.register(context.obj(link)));
  // The outline and its entry point at each other: the entry names its parent, the outline its
  // first and last child. So the number is reserved first, the entry is made with it, and `assign`
  // puts the outline under that number afterwards.
  const outlines = context.nextRef();
  const mark = context.register(
    context.obj({ Title: PDFString.of('Miete'), Parent: outlines, Dest: [page.ref, 'Fit'] }),
  );
  // With a single entry, first and last are the same.
  context.assign(outlines, context.obj({ Type: 'Outlines', First: mark, Last: mark, Count: 1 }));
  // A reader finds the outline from the catalog only. Without this line it would be in the file,
  // but no bookmark would be listed.
  catalog.set(PDFName.of('Outlines'), outlines);
  await doc.attach(new TextEncoder().encode('Hausordnung'), 'Hausordnung_der_Wohnungsbaugenossenschaft.txt');
  // Factur-X prescribes this very name for the XML inside a PDF invoice, so a different one would
  // make it an ordinary attachment.
  await doc.attach(new Uint8Array(fixture('einvoice/fixtures/invoice.cii.xml')), 'factur-x.xml');
  // A layer has to be named twice in the catalog: `OCGs` declares it, and `Order` in the default
  // configuration gives it a place in the list that readers show. Both point at the same object.
  const layer = context.register(context.obj({ Type: 'OCG', Name: PDFString.of('Grundriss') }));
  catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [layer], D: { Order: [layer] } }));
  // A long name without a space is the first thing to stick out.
  return asFile('Mietvertrag_Wohnungsbaugenossenschaft_Entwurf_zur_Unterschrift.pdf', await doc.save());
}

/**
 * Stops below count on there being two: `actions` waits for the text "Dateien (2)". The files are
 * built anew at each call.
 */
const twoFiles = async () => [await contract(), await makePdf('Anhang.pdf', 3)];

/**
 * A user password is what makes a PDF ask before it opens; an owner password alone would only
 * restrict what may be done with it. The plain file is made first and its finished bytes are then
 * encrypted.
 */
async function lockedFile(): Promise<MadeFile[]> {
  const { buffer } = await makePdf('Geheim.pdf');
  const protection = { userPassword: 'Auf', ownerPassword: 'Auf', permissions: DEFAULT_PERMISSIONS };
  return [asFile('Geheim.pdf', await encryptWithPassword(new Uint8Array(buffer), protection))];
}

/**
 * Draws a box 120 wide and 40 high. The mouse counts from the corner of the window, so the place
 * of the page is added: for a page at (100, 50) it goes from (420, 250) to (540, 290). The page
 * has to be loaded and visible, since there is no box otherwise.
 */
async function dragOnPage(page: Page): Promise<void> {
  const { x, y } = (await page.locator('.pdfViewer .page[data-loaded]').first().boundingBox())!;
  await page.mouse.move(x + 320, y + 200);
  await page.mouse.down();
  // Two steps send one move halfway, at (380, 220) in that example, and one at the end, so that it
  // arrives as a drag and not as a single jump.
  await page.mouse.move(x + 440, y + 240, { steps: 2 });
  await page.mouse.up();
}

const firstWords = (page: Page) => page.locator('.pdfViewer .textLayer span').first();

/**
 * Makes an `act` for a stop. The label is looked up in the view that is handed over, not on the
 * whole page. `fill` replaces what the field held, and without a key the text just stays there.
 */
const type = (label: string, text: string, key?: string) => async (_: Page, view: Locator) => {
  const field = view.getByLabel(label, { exact: true });
  await field.fill(text);
  if (key) await field.press(key);
};

/** A button that opens the dialog of its own name. */
const opens = (name: string, ...inside: Stop[]): Stop => ({ via: [name], dialog: name, inside });
/**
 * One stop for each name, so each choice is looked at by itself: `choices('Word', 'PDF/X-4')`
 * gives two views. Two names in one `via` would be pressed in a row and looked at once.
 */
const choices = (...names: string[]): Stop[] => names.map((name) => ({ via: [name] }));

/** A tool that is added has to say here what lies behind it. */
export const TOOL_STOPS: Record<ToolId, Stop[]> = {
  edit: [
    opens('Kopf- und Fußzeile'),
    opens('Wasserzeichen'),
    opens('Bates-Nummerierung'),
    opens(
      'Briefpapier und Hintergrund',
      { via: ['Meine Daten bearbeiten'], dialog: 'Meine Daten' },
      { via: ['Eigene Datei'] },
    ),
    { via: ['Einfügen'], act: dragOnPage, dialog: 'Link einfügen' },
  ],
  comment: [
    ...choices('Rechteck', 'Stempel'),
    { via: ['Notiz'], act: dragOnPage, dialog: 'Notiz' },
    { via: ['Auswählen'], act: (page) => firstWords(page).selectText() },
    { via: ['Ersetzen'], dialog: 'Ersetzen vorschlagen' },
    {
      via: ['Prüfung starten …'],
      dialog: 'Prüfung starten',
      inside: [{ via: ['Starten'], shows: /^Bitte mindestens/ }],
    },
  ],
  forms: [
    { via: ['Schaltfläche'], act: dragOnPage, dialog: 'Neues Feld' },
    { via: ['Felder automatisch erkennen'], dialog: /gefunden$/ },
    { via: [/ ändern$/], dialog: /^Feld „/ },
    { via: [/^Regeln für /], dialog: /^Regeln für /, inside: choices('Aus Feldern', 'Formel') },
    { via: ['Abflachen'], dialog: 'Formular abflachen?' },
    { ...opens('Serienausfüllen'), files: () => [asFile('Mieter.csv', 'Ort;Vorname\nKiel;Anna\nUlm;Jan', 'text/csv')] },
  ],
  responses: [{ via: ['Dateien hinzufügen'], files: twoFiles, shows: /Antwort(en)? mit/ }],
  measure: [{ via: ['Aus bekannter Strecke'], act: dragOnPage, dialog: 'Maßstab festlegen' }],

  organize: [
    { via: ['Seitenformat', 'Zuschneiden …'], dialog: 'Zuschneiden' },
    { via: ['Seitenformat', 'Auf Papiergröße bringen …'], dialog: 'Auf Papiergröße bringen' },
    { via: ['Teilen'], dialog: 'Dokument teilen' },
  ],
  merge: [{ via: ['Dateien hinzufügen'], files: twoFiles, shows: /^Zusammen \d/ }],
  scan: [
    {
      via: ['Fotos wählen'],
      files: async (page) => [asFile('Foto.png', await page.screenshot(), 'image/png')],
      shows: 'Schwarzweiß',
    },
  ],
  optimize: [{ via: ['Komprimieren'], shows: / → / }],
  export: choices('Word', 'PDF/X-4'),
  compare: [{ via: ['Datei wählen'], files: async () => [await makePdf('Alt.pdf')], shows: /Änderung(en)?$/ }],
  actions: [{ via: ['Dateien wählen'], files: twoFiles, shows: 'Dateien (2)' }],

  sign: [
    opens('Unterschrift erstellen', ...choices('Tippen', 'Bild')),
    { via: ['Text'], dialog: 'Text einfügen' },
    { via: ['Mit meinen Daten ausfüllen'], dialog: 'Meine Daten' },
    {
      via: ['Mit meinen Daten ausfüllen'],
      // `act` runs after the presses and before `dialog` is waited for, and it gets the view of
      // the tool. The field is in the dialog that the press has opened, so that one is passed on
      // instead. The title below belongs to the dialog that follows it.
      act: (page) => type('Vorname', 'Anna', 'Enter')(page, page.getByRole('dialog')),
      dialog: /(Feld|Felder|zum) ausfüllen$/i,
    },
    opens('Digital signieren', { via: ['Fernsignatur'] }),
    {
      via: ['Digital signieren', 'Datei wählen'],
      files: () => [asFile('Jörg.p12', fixture('crypto/fixtures/rsa.pkcs12'))],
      act: async (page) => {
        // The name shows that the file has been taken in; only then is there something to type a
        // password for.
        await page.getByText('Jörg.p12').waitFor();
        await type('Kennwort der Datei', 'geheim', 'Enter')(page, page.getByRole('dialog'));
      },
      dialog: 'Mit Zertifikat signieren',
    },
  ],
  protect: choices('Bearbeiten und Drucken einschränken', 'Zertifikate'),
  redact: [
    { via: ['Suchen'], shows: /^\d+ Treffer$/ },
    { via: [/^\d+ markieren$/], shows: /zum Schwärzen markiert/ },
    { via: ['Schwärzungen anwenden'], dialog: 'Schwärzungen anwenden?' },
    opens('Dokument bereinigen'),
  ],

  ocr: [{ via: [/^Alle EU-Sprachen/] }],
  a11y: [],
  reflow: [],
  invoice: [{ act: (_, view) => view.locator('summary').press('Enter') }],
  'create-invoice': [{ via: ['PDF erstellen'], shows: /Angaben fehlen/ }],
  properties: [
    { via: ['PDF/A vorprüfen', 'Für den Druck prüfen'], shows: /Prüfungen (nicht )?bestanden/ },
    opens('Ausgabevorschau'),
  ],
};

/**
 * A panel may be left out here: `follow` takes missing stops as none, so the panel itself is
 * looked at and nothing more. `TOOL_STOPS` has to name every tool, which is why some of its lists
 * are empty.
 */
export const SIDEBAR_STOPS: Partial<Record<SidebarPanelId, Stop[]>> = {
  search: [{ act: type('Suchbegriff', 'tra'), shows: 'Seite 1' }],
  comments: [{ via: ['Aktionen', 'Antworten'] }],
  elements: [{ via: [/^Notiz auf Seite/], shows: 'Lage und Größe' }],
};

/** From the bars around a document. */
export const FRAME_STOPS: Stop[] = [
  { via: ['Speichern', 'Weitergeben …'], dialog: 'Weitergeben' },
  { via: ['Mehr', 'Aus Nextcloud öffnen …'], dialog: 'Nextcloud und WebDAV' },
  {
    via: ['Mehr', 'Einstellungen'],
    dialog: 'Einstellungen',
    inside: choices('Ansicht', 'Bearbeiten', 'Sichern', 'Persönlich & Vorlesen', 'Sicherheit', 'Programm'),
  },
  { via: ['Mehr', /^Tastenkürzel/], dialog: 'Tastenkürzel' },
  { via: ['Mehr', 'Über Parvela'], dialog: 'Über Parvela' },
  { via: ['Öffnen'], files: lockedFile, dialog: 'Kennwort eingeben', dropsFocus: true },
  opens('Anmelden', { via: ['Registrieren'] }),
];
