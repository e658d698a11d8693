/** Texts and dates as PDF objects hold them. */

import { PDFHexString, type PDFName, type PDFObject, PDFString } from '@cantoo/pdf-lib';

/** Any text: as a hex string in UTF-16 with a byte-order mark nothing needs escaping. */
export function pdfText(text: string): PDFHexString {
  return PDFHexString.fromText(text);
}

export function pdfDate(date: Date = new Date()): PDFString {
  return PDFString.fromDate(date);
}

/** The text of a literal or hex string; "" for anything else. */
export function decodePdfText(object: PDFObject | null | undefined): string {
  if (object instanceof PDFString || object instanceof PDFHexString) return object.decodeText();
  return '';
}

/** The same for names as well; many programs write UTF-8 without saying so. */
export function readableText(value: PDFString | PDFHexString | PDFName): string {
  const text = value.decodeText();
  if (/^\p{ASCII}*$/u.test(text)) return text;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(value.asBytes());
  } catch {
    return text;
  }
}

/** Some programs leave the "D:" out. */
const PDF_DATE = /^(?:D:|(?=\d{8}))(\d{4})(\d{2})?(\d{2})?(\d{2})?(\d{2})?(\d{2})?(?:([Zz+-])(\d{2})?'?(\d{2})?)?/;

/** "D:20240101120000+01'00'" and every shorter form; undefined for any other text, such as the zeros of some programs. */
export function parsePdfDate(text: string): Date | undefined {
  const match = PDF_DATE.exec(text);
  if (!match) return undefined;
  const part = (index: number, fallback: number) => (match[index] === undefined ? fallback : Number(match[index]));
  if (part(2, 1) === 0 || part(3, 1) === 0) return undefined;
  const time = Date.UTC(part(1, 0), part(2, 1) - 1, part(3, 1), part(4, 0), part(5, 0), part(6, 0));
  const offset = (part(8, 0) * 60 + part(9, 0)) * 60_000;
  if (match[7] === '+') return new Date(time - offset);
  return new Date(match[7] === '-' ? time + offset : time);
}

/** For `PDFString.of`, which writes its text as it is: one open bracket would break the file. */
export function escapePdfString(text: string): string {
  return text.replace(/[\\()]/g, '\\$&');
}
