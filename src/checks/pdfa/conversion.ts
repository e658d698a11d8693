/** What the conversions to PDF/A and PDF/X have in common: why they refuse, and what a rewritten copy can't keep. */

import { type PDFDict, type PDFDocument, PDFHexString, PDFString } from '@cantoo/pdf-lib';
import { toHex } from '../../formats/bytes.ts';
import { deleteEntries, dictAt, entryAt, hasName, itemsOf, nameAt } from '../../pdf/objects/dict-entries.ts';
import { endSignature } from '../../pdf/objects/end-signature.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { isDynamicXfa, isRedrawable } from './fixed-looks.ts';
import { fontNames, irreplaceableFonts } from './missing-fonts.ts';
import { isSoundHex, soundHex } from './rules/sound-hex.ts';

export interface ConversionAssessment {
  ok: boolean;
  /** Sentences that say why the conversion must not run. */
  blockers: string[];
}

/** False and undefined stand for what doesn't apply. */
export const sentences = (...candidates: (string | false | undefined)[]) =>
  candidates.filter((text) => typeof text === 'string');

export function assessment(blockers: string[]): ConversionAssessment {
  return { ok: blockers.length === 0, blockers };
}

export function commonBlockers(doc: PDFDocument, standard: 'PDF/A' | 'PDF/X'): string[] {
  if (isDynamicXfa(doc)) {
    return [
      `Das Dokument ist ein dynamisches XFA-Formular, das ${standard} nicht zulässt. Bitte zuerst in ein PDF-Formular umwandeln.`,
    ];
  }
  const fonts = irreplaceableFonts(doc, (annot) => !isRedrawable(annot), standard === 'PDF/X');
  return sentences(
    fonts.length > 0 &&
      `Nicht eingebettete Schriften: ${fontNames(fonts)}. ${standard} verlangt eingebettete Schriften; das Dokument bitte aus der Quelle mit eingebetteten Schriften neu erzeugen.`,
  );
}

const isSignature = (value: PDFDict) =>
  ['Sig', 'DocTimeStamp'].includes(nameAt(value, 'Type') ?? '') || entryAt(value, 'ByteRange') !== undefined;

/**
 * A signature covers the bytes of the original; in the copy readers would report it as forged. Invisible ones and time
 * stamps stand on no page, so all objects are searched. Gives the note.
 */
export function dropSignatures(doc: PDFDocument): string | undefined {
  let isSigned = false;
  walkDicts(doc, (field) => {
    const value = dictAt(field, 'V');
    if (!value || !(isSignature(value) || hasName(field, 'FT', 'Sig'))) return;
    endSignature(field);
    isSigned = true;
  });
  deleteEntries(doc.catalog, 'Perms', 'DSS');
  deleteEntries(dictAt(doc.catalog, 'AcroForm'), 'SigFlags');
  return isSigned
    ? 'Digitale Signaturen gelten nur im Original; die Kopie zeigt nur ihr Bild. Bitte das Original mit aufbewahren.'
    : undefined;
}

export function ensureFileId({ context }: PDFDocument): void {
  const parts = itemsOf(context.lookup(context.trailerInfo.ID)).map((part) =>
    part instanceof PDFHexString && !isSoundHex(part.asString()) ? PDFHexString.of(soundHex(part.asString())) : part,
  );
  const isFilled = (part: unknown) =>
    (part instanceof PDFString || part instanceof PDFHexString) && part.asBytes().length > 0;
  if (parts.length === 2 && parts.every(isFilled)) {
    context.trailerInfo.ID = context.obj(parts);
    return;
  }
  const id = PDFHexString.of(toHex(crypto.getRandomValues(new Uint8Array(16))));
  context.trailerInfo.ID = context.obj([id, id]);
}
