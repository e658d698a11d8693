/** The program's own letterhead after DIN 5008 form B: a first page with marks and return address, and one for what follows. */

import { type PDFFont, type PDFPage, rgb } from '@cantoo/pdf-lib';
import type { Profile } from '../../forms/profile/profile-store.ts';
import { createPdf } from '../../pdf/document.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { POINTS_PER_MM as MM } from '../../pdf/geometry/units.ts';
import { wrapText } from '../../pdf/text/wrap-text.ts';
import { drawPageText, stampFontFor } from '../marks/stamp-text.ts';
import { drawableText } from '../rich-text/drawable-text.ts';

const PAGE: [width: number, height: number] = [210 * MM, 297 * MM];

const TEXT: Rgb = [0.094, 0.133, 0.212];
const MUTED: Rgb = [0.349, 0.4, 0.478];
const RULE = rgb(0.75, 0.78, 0.84);

/** Millimetres from the left edge. */
const LEFT = 25;
const RIGHT = 190;
const ADDRESS_WIDTH = 80;

const FOOTER_LINE = 9.5;

/** Folds after a third and two thirds, and the middle for a hole punch. */
const EDGE_MARKS = [
  { top: 105, length: 5 },
  { top: 148.5, length: 8 },
  { top: 210, length: 5 },
];

const filled = (texts: readonly (string | undefined)[]) =>
  texts.map((text) => drawableText(text ?? '').trim()).filter(Boolean);

/** The firm, else the person; empty when neither is known. */
export function senderName({ firma, vorname, nachname }: Profile): string {
  return firma?.trim() || filled([vorname, nachname]).join(' ');
}

/** What stands on the letterhead, without blanks and gaps. */
export function letterheadTexts(profile: Profile) {
  const { strasse, plz, ort, land, telefon, email, iban, bic, ustid, steuernummer } = profile;
  const sender = senderName(profile) || 'Absender';
  const town = filled([plz, ort]).join(' ');
  const labelled = (label: string, value?: string) => (value?.trim() ? `${label} ${value.trim()}` : '');
  return {
    sender,
    address: filled([strasse, town]).join(' · '),
    returnAddress: filled([sender, strasse, town]).join(' · '),
    footer: [
      filled([sender, strasse, town, land]),
      filled([labelled('Telefon', telefon), email]),
      filled([
        labelled('IBAN', iban),
        labelled('BIC', bic),
        labelled('USt-IdNr.', ustid),
        labelled('Steuernummer', steuernummer),
      ]),
    ],
  };
}

type Texts = ReturnType<typeof letterheadTexts>;

/** Points from the lower edge for millimetres from the upper one. */
const fromTop = (mm: number) => PAGE[1] - mm * MM;

function drawRule(page: PDFPage, y: number, from: number, to: number, thickness: number): void {
  page.drawLine({ start: { x: from, y }, end: { x: to, y }, thickness, color: RULE });
}

function drawRight(page: PDFPage, text: string, top: number, typeface: PDFFont, size: number, color = TEXT): void {
  const font = stampFontFor(page.doc, typeface, text);
  const x = RIGHT * MM - font.widthOfTextAtSize(text, size);
  drawPageText(page, text, x, fromTop(top), font, size, color);
}

function drawFooter(page: PDFPage, { footer }: Texts, typeface: PDFFont): void {
  const top = 22 * MM;
  const font = stampFontFor(page.doc, typeface, footer.flat().join(''));
  drawRule(page, top + 4, LEFT * MM, RIGHT * MM, 0.4);
  const width = ((210 - 45) / 3) * MM;
  footer.forEach((lines, column) => {
    const x = LEFT * MM + column * width;
    let y = top - 8;
    for (const line of lines.flatMap((entry) =>
      wrapText(entry, (text) => font.widthOfTextAtSize(text, 7.5), width - 6),
    )) {
      drawPageText(page, line, x, y, font, 7.5, MUTED);
      y -= FOOTER_LINE;
    }
  });
}

export async function makeDin5008Letterhead(profile: Profile): Promise<Uint8Array> {
  const doc = await createPdf();
  doc.setTitle('Briefpapier nach DIN 5008');
  const [regular, semibold] = [await embedAppFont(doc), await embedAppFont(doc, 'semibold')];
  const texts = letterheadTexts(profile);

  const first = doc.addPage(PAGE);
  drawRight(first, texts.sender, 22, semibold, 15);
  if (texts.address) drawRight(first, texts.address, 28, regular, 8.5, MUTED);
  const font = stampFontFor(doc, regular, texts.returnAddress);
  const widthOf = (text: string) => font.widthOfTextAtSize(text, 7);
  for (const [index, line] of wrapText(texts.returnAddress, widthOf, ADDRESS_WIDTH * MM).entries()) {
    drawPageText(first, line, LEFT * MM, fromTop(59) - 8 * index, font, 7, MUTED);
  }
  const underline = Math.min(ADDRESS_WIDTH * MM, widthOf(texts.returnAddress));
  drawRule(first, fromTop(60), LEFT * MM, LEFT * MM + underline, 0.3);
  for (const { top, length } of EDGE_MARKS) drawRule(first, fromTop(top), 3 * MM, (3 + length) * MM, 0.4);
  drawFooter(first, texts, regular);

  const next = doc.addPage(PAGE);
  drawRight(next, texts.sender, 15, semibold, 10);
  drawFooter(next, texts, regular);
  return doc.save();
}
