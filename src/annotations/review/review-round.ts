/** A review round: who was asked to comment, until when, and who has answered. It is kept in the document, so every copy carries it. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { randomUuid } from '../../formats/uuid.ts';
import { deleteEntries, dictAt, dictsAt } from '../../pdf/objects/dict-entries.ts';
import { parsePdfDate, pdfDate, pdfText } from '../../pdf/pdf-strings.ts';
import { setEntries, textOf } from '../appearances/annotation-entries.ts';

const CATALOG_KEY = 'PARVELA_Pruefung';

export interface ReviewRound {
  id: string;
  initiator: string;
  due: Date | null;
  /** Empty for none. */
  note: string;
  /** `received` is null while the person is awaited. */
  participants: { name: string; received: Date | null }[];
}

function dateAt(dict: PDFDict, key: string): Date | null {
  // Hex strings count too: that is how a date comes back from an encrypted copy.
  return parsePdfDate(textOf(dict, key)) ?? null;
}

export function readReviewRound(doc: PDFDocument): ReviewRound | null {
  const stored = dictAt(doc.catalog, CATALOG_KEY);
  if (!stored) return null;
  return {
    id: textOf(stored, 'Id'),
    initiator: textOf(stored, 'Von'),
    due: dateAt(stored, 'Frist'),
    note: textOf(stored, 'Hinweis'),
    participants: dictsAt(stored, 'Teilnehmende')
      .map((person) => ({ name: textOf(person, 'Name'), received: dateAt(person, 'Eingang') }))
      .filter(({ name }) => name),
  };
}

export function writeReviewRound(doc: PDFDocument, { id, initiator, due, note, participants }: ReviewRound): void {
  setEntries(doc.catalog, {
    [CATALOG_KEY]: {
      Id: pdfText(id),
      Von: pdfText(initiator),
      Frist: due ? pdfDate(due) : undefined,
      Hinweis: note ? pdfText(note) : undefined,
      Teilnehmende: participants.map(({ name, received }) => ({
        Name: pdfText(name),
        Eingang: received ? pdfDate(received) : undefined,
      })),
    },
  });
}

export function deleteReviewRound(doc: PDFDocument): void {
  deleteEntries(doc.catalog, CATALOG_KEY);
}

/** Names as they are typed: one per line, or between commas and semicolons. */
export function splitNames(text: string): string[] {
  return text
    .split(/[\r\n,;]+/)
    .map((name) => name.trim())
    .filter(Boolean);
}

export function startReviewRound(
  doc: PDFDocument,
  initiator: string,
  names: readonly string[],
  due: Date | null,
  note = '',
): ReviewRound {
  const distinct = new Set(names.map((name) => name.trim()).filter(Boolean));
  if (distinct.size === 0) throw new Error('Die Prüfung braucht mindestens eine Person.');
  const round = {
    id: randomUuid(),
    initiator: initiator.trim() || 'Unbekannt',
    due,
    note: note.trim(),
    participants: [...distinct].map((name) => ({ name, received: null })),
  };
  writeReviewRound(doc, round);
  return round;
}

export function isSamePerson(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase();
}

/** An earlier receipt is never moved. */
export function markReviewReturns(round: ReviewRound, authors: readonly string[], time = new Date()): ReviewRound {
  const participants = round.participants.map(({ name, received }) => ({
    name,
    received: received ?? (authors.some((author) => isSamePerson(author, name)) ? time : null),
  }));
  return { ...round, participants };
}
