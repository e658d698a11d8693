/** Scripts and actions go by the names of fields. This lets them follow when fields are renamed. */

import { PDFArray, type PDFDict, type PDFDocument, PDFHexString, type PDFObject, PDFString } from '@cantoo/pdf-lib';
import { entryAt, itemsOf } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { longText } from '../fields/field-value.ts';
import { changeActions } from './change-actions.ts';
import { JS_STRING_PATTERN, jsLiteral, unquoteJsString } from './script-strings.ts';

/** Gives a name as it is now. */
export type Renamed = (name: string) => string;

const ANY_STRING = `(?:${JS_STRING_PATTERN}|'[^']*')`;
const GET_FIELD = new RegExp(String.raw`(\bgetField\s*\(\s*)(${ANY_STRING})`, 'g');
/** Lists of names, up to the end of the statement. */
const LISTS = new RegExp(String.raw`(\b(?:resetForm\s*\(|AFSimple_Calculate\s*\(\s*${ANY_STRING}\s*,))([^;]*)`, 'g');
const LITERALS = new RegExp(ANY_STRING, 'g');

/** In a script of another program; our own rules are read and written anew. */
export function renameInScript(script: string, renamed: Renamed): string {
  const rename = (_: string, before: string, names: string) =>
    before +
    names.replace(LITERALS, (literal) => {
      const text = unquoteJsString(literal);
      // Some write a list of names as one text.
      const now = text.replace(/[^,\s][^,]*[^,\s]|[^,\s]/g, renamed);
      return now === text ? literal : jsLiteral(now);
    });
  return script.replace(GET_FIELD, rename).replace(LISTS, rename);
}

/** Undefined where it names no renamed field. */
function renameEntry(doc: PDFDocument, entry: PDFObject | undefined, renamed: Renamed): PDFObject | undefined {
  if (entry instanceof PDFArray) {
    const changed = itemsOf(entry).map((item) => renameEntry(doc, item, renamed));
    if (!changed.some(Boolean)) return undefined;
    return doc.context.obj(entry.asArray().map((item, index) => changed[index] ?? item));
  }
  if (!(entry instanceof PDFString || entry instanceof PDFHexString)) return undefined;
  const name = decodePdfText(entry);
  return renamed(name) === name ? undefined : pdfText(renamed(name));
}

/** In all that a field or widget does by itself or when it is pressed, except its calculation. */
export function renameInActions(doc: PDFDocument, dict: PDFDict, renamed: Renamed): void {
  changeActions(dict, (action) => {
    const script = longText(doc, entryAt(action, 'JS'));
    const newScript = script && renameInScript(script, renamed);
    return {
      // Hiding and showing, resetting and sending.
      T: renameEntry(doc, entryAt(action, 'T'), renamed),
      Fields: renameEntry(doc, entryAt(action, 'Fields'), renamed),
      JS: newScript && newScript !== script ? pdfText(newScript) : undefined,
    };
  });
}
