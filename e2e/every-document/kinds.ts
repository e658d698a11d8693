/** The kinds of document that every tool must cope with. Except for the XFA form, their first pages look the same. */

import { readFileSync } from 'node:fs';
import { concatTransformationMatrix, degrees, PDFDocument, type PDFPage, StandardFonts } from '@cantoo/pdf-lib';
import { runJudge } from '../../scripts/judges/judge.ts';
import { readPkcs12 } from '../../src/crypto/pkcs12.ts';
import { makeXfaForm, xfaWith } from '../../src/pdf/xfa/xfa-fixture.ts';
import { signPdf } from '../../src/signing/digital/sign-pdf.ts';

/** In points, as a page is seen. */
export const SHEET = { width: 500, height: 400 };

export const PASSWORD = 'Strassenbahn';
export const KEY_FILE = readFileSync(new URL('../../src/crypto/fixtures/rsa.pkcs12', import.meta.url));

/** Each with its baseline from the top. */
const FIRST_PAGE = [
  ['Die Miete ist im Voraus zu zahlen.', 60],
  ['Konto DE89 3704 0044 0532 0130 00', 110],
  ['Name: ______________', 160],
] as const;

/**
 * Reuses the text of the first contract line, so a search for that sentence finds it in the XFA
 * form too.
 */
const XFA_LINE = `<draw w="100mm" h="10mm"><value><text>${FIRST_PAGE[0][0]}</text></value></draw>`;

const upright = (doc: PDFDocument) => doc.addPage([SHEET.width, SHEET.height]);

/** Stored on its side in the middle of a larger sheet; what is drawn on it afterwards is seen upright. */
function turnedAndCropped(doc: PDFDocument): PDFPage {
  const page = doc.addPage([600, 800]);
  page.setCropBox(70, 130, SHEET.height, SHEET.width);
  page.setRotation(degrees(90));
  // Maps a point as seen (x, y) to (470 - y, 130 + x) on the sheet. The seen lower left corner is
  // thus the crop box's lower right, (470, 130), and text at (50, 340) lands at (130, 180). It
  // must be pushed before anything is drawn.
  page.pushOperators(concatTransformationMatrix(0, 1, -1, 0, 70 + SHEET.height, 130));
  return page;
}

async function contract({ pages = 3, addPage = upright } = {}): Promise<Uint8Array> {
  const doc = await PDFDocument.create();
  const font = doc.embedStandardFont(StandardFonts.Helvetica);
  // Turns a distance from the top into the upward y of PDF: 60 becomes 340.
  const write = (page: PDFPage, text: string, top: number) =>
    page.drawText(text, { x: 50, y: SHEET.height - top, size: 14, lineHeight: 18, font });
  const first = addPage(doc);
  for (const [text, top] of FIRST_PAGE) write(first, text, top);
  for (let number = 2; number <= pages; number++) {
    const clauses = [1, 2, 3, 4, 5].map((clause) => `Absatz ${clause} auf Blatt ${number} gilt bis auf Widerruf.`);
    write(addPage(doc), clauses.join('\n'), 60);
  }
  const field = doc.getForm().createTextField('ort');
  field.setText('Köln');
  // Page index 1 is the second page, so `pages` must be at least 2. The matrix of a turned page
  // does not move form fields, but this rectangle lies inside its crop box as well.
  field.addToPage(doc.getPage(1), { x: 200, y: 200, width: 150, height: 20, font });
  return doc.save();
}

async function encrypted(userPassword: string, ...restrictions: string[]): Promise<Uint8Array> {
  // qpdf reads the user password, the owner password and the key length in this order;
  // restrictions count only up to the `--`.
  const args = ['--encrypt', userPassword, 'Besitzer', '256', ...restrictions, '--', 'a.pdf', 'b.pdf'];
  return (await runJudge('qpdf', args, { 'a.pdf': await contract() })).files['b.pdf'];
}

async function scan(): Promise<Uint8Array> {
  const { files } = await runJudge('pdftoppm', ['-jpeg', '-r', '300', 'a.pdf', 'a'], { 'a.pdf': await contract() });
  const doc = await PDFDocument.create();
  // pdftoppm pads page numbers to equal length, so sorting by name gives page order. Each picture
  // fills a whole sheet and leaves no text to select.
  for (const name of Object.keys(files).sort()) upright(doc).drawImage(await doc.embedJpg(files[name]), SHEET);
  return doc.save();
}

export const KINDS = {
  password: { pages: 3, make: () => encrypted(PASSWORD) },
  restricted: { pages: 3, make: () => encrypted('', '--print=none', '--modify=none', '--extract=n') },
  signed: { pages: 3, make: async () => signPdf(await contract(), { identity: await readPkcs12(KEY_FILE, 'geheim') }) },
  xfa: { pages: 1, make: () => makeXfaForm(xfaWith(XFA_LINE)) },
  turned: { pages: 3, make: () => contract({ addPage: turnedAndCropped }) },
  scan: { pages: 3, make: scan },
  long: { pages: 2000, make: () => contract({ pages: 2000 }) },
};

export type Kind = keyof typeof KINDS;

const made = new Map<Kind, Uint8Array>();

export async function bytesOfKind(kind: Kind): Promise<Uint8Array> {
  // A `make` that fails stores nothing, so the next call tries again. Callers share one array per
  // kind and must not change it.
  if (!made.has(kind)) made.set(kind, await KINDS[kind].make());
  return made.get(kind)!;
}
