/** An e-invoice as a readable PDF that carries the XML it was made from. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { fromBase64 } from '../formats/bytes.ts';
import { groupIban } from '../formats/iban.ts';
import { attachFile } from '../pdf/attachments/embedded-files.ts';
import { createPdf, savePdf } from '../pdf/document.ts';
import { A4_SIZE } from '../pdf/geometry/page-size.ts';
import { breathe } from '../pdf/pause.ts';
import { ReportWriter, type TextStyle } from '../pdf/typesetting/report-page.ts';
import type { Invoice, InvoiceLine } from './invoice.ts';
import {
  accountLines,
  type Fact,
  lineRemarks,
  noticesOf,
  otherTerms,
  payeeLine,
  paymentReference,
  referenceFacts,
  representativeLine,
  supplyFacts,
  termLines,
  totalRows,
} from './invoice-details.ts';
import {
  addressLines,
  formatInvoiceDate,
  formatMoney,
  formatPrice,
  formatQuantity,
  meansName,
  profileLabel,
  typeName,
  unitName,
} from './invoice-format.ts';

/**
 * A4 is about 595 points wide, so the body runs from 52 to about 543. Nearly every left and right
 * edge below is derived from these two values.
 */
const MARGIN = 52;
const RIGHT = A4_SIZE[0] - MARGIN;

const HEAD: TextStyle = { size: 8, strong: true, tone: 'muted' };
const BODY: TextStyle = { size: 9.5 };
const SMALL: TextStyle = { size: 8.5, tone: 'muted' };
const LABEL: TextStyle = { size: 9, tone: 'muted' };

/** Where the names stand. Numbers from bills of quantities, such as "01.02.0030", push their left edge on. */
const NAMES = { left: 80, farthestLeft: 120, right: 290, gap: 6 };
/** Right edges and widths of the columns behind them. */
const COLUMNS = [
  { title: 'Menge', right: 370, width: 76 },
  { title: 'Einzelpreis', right: 440, width: 66 },
  { title: 'USt.', right: 472, width: 28 },
  { title: 'Betrag', right: RIGHT, width: 68 },
];
/**
 * Labels of the facts start here. Their values end at RIGHT and wrap within 120 points, so they
 * stay right of about 423 and leave the labels some 83 points.
 */
const FACTS_LEFT = 340;
const FACT_WIDTH = 120;
/** Large amounts push the left edge of the totals on: closer to its label, an amount reads as a part of it. */
const TOTALS = { left: 330, gap: 20 };

/**
 * Drops undefined and empty parts first, so a missing BIC or phone number leaves no stray
 * separator. With nothing left the result is an empty string, which drawBlock skips.
 */
const join = (parts: readonly (string | undefined)[], separator = ', ') => parts.filter(Boolean).join(separator);

/**
 * Turns a decoding error into undefined, so that one unreadable attachment is left out and the
 * rest of the invoice is still rendered.
 */
function readBase64(text: string): Uint8Array | undefined {
  try {
    return fromBase64(text);
  } catch {
    return undefined;
  }
}

/**
 * Draws two columns from the same height: the buyer on the left, then, with y set back to the top,
 * the facts on the right. y counts upwards from the foot of the page, so moving down means
 * subtracting.
 */
function drawAddressAndFacts(paper: ReportWriter, invoice: Invoice): void {
  const top = paper.y;
  // 340 - 52 - 20 = 268 points, which keeps a gap of 20 between a long address and the labels of
  // the facts.
  const width = FACTS_LEFT - MARGIN - 20;
  for (const text of addressLines(invoice.buyer)) paper.text(text, { size: 10.5, width, step: 15 });
  // Without VAT, because the buyer owes it, the buyer's number has to be on the invoice.
  const numbers = [
    ['USt-IdNr.', invoice.buyer.vatId],
    ['Leitweg-ID / Käuferreferenz:', invoice.buyerReference],
  ];
  for (const [label, number] of numbers) {
    if (number) paper.text(`${label} ${number}`, { ...SMALL, width, step: 13 });
  }
  // Remembers where the address ended, because the next line moves back up for the second column.
  const bottom = paper.y;
  paper.y = top;
  const facts: Fact[] = [
    ['Rechnungsnummer', invoice.number],
    ['Rechnungsdatum', formatInvoiceDate(invoice.issueDate)],
    ...supplyFacts(invoice),
    ['Fällig am', formatInvoiceDate(invoice.dueDate)],
    ...referenceFacts(invoice),
  ];
  for (const [label, value] of facts) {
    if (!value) continue;
    paper.cell(label, FACTS_LEFT, SMALL);
    paper.textTo(value, RIGHT, BODY, FACT_WIDTH, 12);
    paper.y -= 3;
  }
  // The smaller y is the lower end. If the address stops at 640 and the facts at 600, the text
  // goes on at 576, clear of both columns.
  paper.y = Math.min(paper.y, bottom) - 24;
}

/**
 * Finds one left edge for the names of the whole table. An id 20 points wide would give 52 + 20 +
 * 6 = 78, so 80 stays; 50 points give 108; 90 would give 148 and is held at 120. Without lines the
 * result is 80.
 */
function findNameLeft(paper: ReportWriter, lines: readonly InvoiceLine[]): number {
  const lefts = lines.map(({ id }) => MARGIN + paper.width(id, BODY) + NAMES.gap);
  return Math.min(Math.max(NAMES.left, ...lefts), NAMES.farthestLeft);
}

/**
 * Called for the first page and again by drawLine after each page break, with the same nameLeft,
 * so the columns line up across pages.
 */
function drawTableHead(paper: ReportWriter, nameLeft: number): void {
  paper.cell('Pos.', MARGIN, HEAD);
  paper.cell('Bezeichnung', nameLeft, HEAD);
  for (const { title, right, width } of COLUMNS) paper.cellTo(title, right, HEAD, width);
  paper.y -= 14;
  paper.rule();
  paper.y -= 8;
}

/** Several lines would look odd in brackets. */
function describe({ name, description }: InvoiceLine): string {
  if (!description) return name;
  return description.includes('\n') ? `${name}\n${description}` : `${name} (${description})`;
}

/** The amount of a discount or surcharge: alone on its line, it would look like one of the position's own. */
const LAST_AMOUNT = /: (?=-?\d[\d.]*,\d+\s\S+$)/;

/**
 * Wraps all text before drawing, since the number of rows decides whether the line still fits on
 * the page. Name and remarks share the name column; the figures stand beside the first row.
 */
function drawLine(paper: ReportWriter, line: InvoiceLine, currency: string, nameLeft: number): void {
  const width = NAMES.right - nameLeft;
  // Swaps the blank before a closing amount for a no-break one, so "Rabatt: -5,00 €" keeps its
  // amount next to the colon when the text wraps.
  const remarks = lineRemarks(line, currency).map((text) => text.replace(LAST_AMOUNT, ':\u00a0'));
  const rows = [describe(line), ...remarks].flatMap((text) => paper.wrap(text, BODY, width));
  // Asks for the whole line at once: three rows need 13 * 3 + 8 = 47 points. When this starts a
  // new page, the table head has to be repeated before anything of the line is drawn.
  if (paper.ensure(13 * rows.length + 8)) drawTableHead(paper, nameLeft);
  const values = [
    `${formatQuantity(line.quantity)} ${unitName(line.unit)}`.trim(),
    formatPrice(line.unitPrice, currency),
    line.vatRate === undefined ? '' : `${formatQuantity(line.vatRate)} %`,
    formatMoney(line.net, currency),
  ];
  // The id gets what lies between the margin and the names: 22 points when they start at 80, 62 at
  // the farthest. Longer ids must not run into the name.
  paper.cell(line.id, MARGIN, BODY, nameLeft - MARGIN - NAMES.gap);
  // Values and COLUMNS are matched by index, so a new column needs its value at the same place in
  // both lists.
  for (const [index, column] of COLUMNS.entries()) paper.cellTo(values[index], column.right, BODY, column.width);
  for (const row of rows) {
    // Only a text longer than a page gets here with no room left.
    if (paper.ensure(13)) drawTableHead(paper, nameLeft);
    paper.line(row, nameLeft, BODY);
    paper.y -= 13;
  }
  paper.y -= 5;
}

/**
 * Measures all rows first, to find one left edge for the labels, and draws them afterwards. The
 * room asked for in advance is capped at 20 rows, 320 points, so that a long breakdown doesn't ask
 * for more than a page holds.
 */
function drawTotals(paper: ReportWriter, invoice: Invoice): void {
  const rows = totalRows(invoice).map(({ label, basis, amount, strong }) => ({
    label: basis === undefined ? label : `${label} auf ${formatMoney(basis, invoice.currency)}`,
    labelStyle: strong ? { size: 10, strong } : LABEL,
    text: formatMoney(amount, invoice.currency),
    style: strong ? { size: 10.5, strong } : BODY,
    step: strong ? 18 : 15,
  }));
  // The farthest right each label may start and still end 20 points before its amount. A label of
  // 150 and an amount of 70 points give about 543 - 70 - 20 - 150 = 303, which moves all labels
  // left from 330.
  const lefts = rows.map(
    ({ label, labelStyle, text, style }) =>
      RIGHT - paper.width(text, style) - TOTALS.gap - paper.width(label, labelStyle),
  );
  const left = Math.max(MARGIN, Math.min(TOTALS.left, ...lefts));
  // The sum to pay never stands alone on the next page.
  paper.ensure(Math.min(rows.length, 20) * 16);
  for (const { label, labelStyle, text, style, step } of rows) {
    // Needed beyond the 20 rows reserved above, where the block may run on to another page.
    paper.ensure(16);
    paper.cell(label, left, labelStyle, RIGHT - left - paper.width(text, style) - 8);
    paper.cellTo(text, RIGHT, style, 120);
    paper.y -= step;
  }
  paper.y -= 14;
}

/** Time sheets and the like lie inside the XML, where nobody could open them. Gives whether there are any. */
function attachDocuments(doc: PDFDocument, { attachments }: Invoice): boolean {
  // Only entries with both a file name and decodable content become files. One that merely links
  // to a document is passed over and doesn't count for the result.
  const files = attachments.flatMap(({ id, filename, base64 }) => {
    const bytes = filename && base64 && readBase64(base64);
    return bytes ? { id, filename, bytes } : [];
  });
  for (const { id, filename, bytes } of files) attachFile(doc, filename, bytes, { description: id });
  return files.length > 0;
}

/**
 * Gives every block with its possible lines, empty ones included; drawBlock sorts those out.
 * hasDocuments must come from attachDocuments, as the hint about attachments depends on it.
 */
function closingBlocks(invoice: Invoice, hasDocuments: boolean): [title: string, lines: string[]][] {
  const { seller, payment } = invoice;
  const { iban, bic, accountName } = payment;
  const [firstTerm, ...moreTerms] = termLines(invoice);
  // Without an IBAN there is no account line at all, even if a BIC or an account name is given.
  const account = iban && join([`IBAN ${groupIban(iban)}`, bic && `BIC ${bic}`, accountName]);
  return [
    [
      'Zahlung',
      [
        join([meansName(payment.meansCode), firstTerm], '. '),
        ...moreTerms,
        payeeLine(invoice),
        account ?? '',
        ...accountLines(invoice),
        paymentReference(invoice),
      ],
    ],
    ['Hinweise', [...noticesOf(invoice), hasDocuments ? 'Die Anlagen aus den Daten hängen auch an diesem PDF.' : '']],
    [
      'Verkäufer',
      [
        join(addressLines(seller)),
        join([seller.vatId && `USt-IdNr. ${seller.vatId}`, seller.taxNumber && `Steuernummer ${seller.taxNumber}`]),
        representativeLine(invoice),
        join([seller.contactName, seller.phone, seller.email]),
        seller.legalNotes ?? '',
      ],
    ],
    ['Weitere Angaben', otherTerms(invoice)],
  ];
}

/**
 * A block whose texts are all empty gets no title either. The room asked for counts one row per
 * text, before wrapping.
 */
function drawBlock(paper: ReportWriter, title: string, texts: readonly string[]): void {
  const lines = texts.filter(Boolean);
  if (lines.length === 0) return;
  paper.ensure(20 + 13 * lines.length);
  paper.cell(title, MARGIN, { size: 9, strong: true });
  paper.y -= 15;
  for (const text of lines) paper.text(text, { ...LABEL, step: 13 });
  paper.y -= 10;
}

function drawFooter(paper: ReportWriter, text: string): void {
  const style: TextStyle = { size: 7, tone: 'muted' };
  // Lies below the floor of 92 that the body keeps to, so the footer never meets the text above
  // it.
  paper.y = 37;
  paper.onEveryPage((pageLabel) => {
    paper.cell(text, MARGIN, style);
    paper.cellTo(pageLabel, RIGHT, style);
  });
}

/** With `facturX`, a conformance level, the result is itself a ZUGFeRD invoice and not only the picture of one. */
export async function renderInvoice(
  invoice: Invoice,
  xml: Uint8Array,
  fileName: string,
  { facturX }: { facturX?: string } = {},
): Promise<Uint8Array> {
  // The order matters from here on: body first, then the footer on the pages that exist, then the
  // attachments, and saving last.
  const doc = await createPdf();
  const profile = profileLabel(invoice);
  doc.setTitle(`${typeName(invoice.typeCode)} ${invoice.number}`, { showInWindowTitleBar: true });
  doc.setAuthor(invoice.seller.name);
  doc.setSubject(facturX ? `E-Rechnung, ${profile}` : `${profile}, dargestellt mit Parvela`);
  doc.setLanguage('de-DE');

  const paper = await ReportWriter.start(doc, { margin: MARGIN, floor: 92 });
  const sender = addressLines(invoice.seller).join(' · ');
  paper.text(sender, { size: 7.5, tone: 'muted', step: 10 });
  paper.y -= 16;
  drawAddressAndFacts(paper, invoice);
  paper.cell(typeName(invoice.typeCode), MARGIN, { size: 20, strong: true });
  paper.y -= 34;
  // Settled once from all lines, before the first table head, so that later pages use the same
  // edge.
  const nameLeft = findNameLeft(paper, invoice.lines);
  // Summaries for bookkeeping have totals only.
  if (invoice.lines.length > 0) drawTableHead(paper, nameLeft);
  for (const line of invoice.lines) {
    drawLine(paper, line, invoice.currency, nameLeft);
    await breathe();
  }
  paper.rule();
  paper.y -= 12;
  drawTotals(paper, invoice);
  // Has to run before the closing blocks, which mention the attached files only if there are any.
  const hasDocuments = attachDocuments(doc, invoice);
  for (const [title, lines] of closingBlocks(invoice, hasDocuments)) drawBlock(paper, title, lines);
  drawFooter(
    paper,
    facturX
      ? `E-Rechnung nach ${profile}. Die strukturierten Daten sind in dieser Datei enthalten.`
      : `Lesbare Darstellung einer E-Rechnung nach ${profile}. Maßgeblich sind die angehängten strukturierten Daten.`,
  );

  // Attaches the bytes as they were handed in, not XML written anew from the parsed record, so the
  // file inside equals the source.
  attachFile(doc, fileName, xml, {
    mimeType: 'application/xml',
    description: 'E-Rechnung (strukturierte Daten)',
    relationship: facturX ? 'Alternative' : 'Source',
  });
  if (facturX) {
    // The fonts have to be in the document before it can be checked.
    await doc.flush();
    // Loaded on demand, so that plain renderings don't need the module. It runs after the XML is
    // attached, under the same file name.
    await (await import('./writing/factur-x.ts')).declareFacturX(doc, fileName, facturX);
  }
  return savePdf(doc);
}
