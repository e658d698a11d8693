/** Numbers and texts beside the pages' content that PDF/A doesn't allow as they are written, in a way that it does. */

import { PDFArray, type PDFDocument, PDFHexString, PDFNumber, type PDFObject, PDFString } from '@cantoo/pdf-lib';
import { toHex } from '../../formats/bytes.ts';
import { indirectObjects } from '../../pdf/library/private-members.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { nearest } from './fitting-numbers.ts';
import { MAX_TEXT } from './rules/limits.ts';
import { isSoundHex, soundHex } from './rules/sound-hex.ts';

/** These letters mean the same in the encoding that takes one byte for each. */
const PLAIN = /^[\t\n\r -~¡-¬®-ÿ]*$/;

function fittingText(text: PDFString | PDFHexString): PDFObject {
  const sound = text instanceof PDFHexString && !isSoundHex(text.asString()) ? soundHex(text.asString()) : undefined;
  const written = sound === undefined ? text : PDFHexString.of(sound);
  const bytes = written.sizeInBytes() > MAX_TEXT ? written.asBytes() : new Uint8Array();
  const isWide = bytes.length > MAX_TEXT && bytes[0] === 0xfe && bytes[1] === 0xff;
  const letters = isWide ? written.decodeText() : '';
  if (!letters || !PLAIN.test(letters)) return written;
  return PDFHexString.of(toHex(Uint8Array.from(letters, (letter) => letter.charCodeAt(0))));
}

function fitting(value: PDFObject, isListed: boolean): PDFObject {
  if (value instanceof PDFArray) fitList(value);
  if (value instanceof PDFString || value instanceof PDFHexString) return fittingText(value);
  if (!(value instanceof PDFNumber)) return value;
  const number = Number(nearest(`${value.asNumber()}`));
  // In lists stand places, and beyond all pages one is like another. A number by itself may be a program's own.
  return number === value.asNumber() || (number !== 0 && !isListed) ? value : PDFNumber.of(number);
}

function fitList(list: PDFArray): void {
  for (const [index, item] of list.asArray().entries()) {
    const better = fitting(item, true);
    if (better !== item) list.set(index, better);
  }
}

export function fitValues(doc: PDFDocument): void {
  for (const object of indirectObjects(doc).values()) if (object instanceof PDFArray) fitList(object);
  walkDicts(doc, (dict) => {
    for (const [key, value] of dict.entries()) {
      const better = fitting(value, false);
      if (better !== value) dict.set(key, better);
    }
  });
}
