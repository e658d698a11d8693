/** The script slots of a field: C calculates, V validates, F formats, K watches keys. */

import { type PDFDict, type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { deleteEntries, dictAt, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { escapePdfString, pdfText } from '../../pdf/pdf-strings.ts';
import { longText } from './field-value.ts';
import { ownDict } from './form-fields.ts';

type Slot = 'C' | 'V' | 'F' | 'K';

export function readActionScript(doc: PDFDocument, dict: PDFDict, slot: Slot): string | undefined {
  return longText(doc, entryAt(dictAt(dictAt(dict, 'AA'), slot), 'JS'));
}

const pdfScriptString = (script: string) =>
  /^[ -~\n]*$/.test(script) ? PDFString.of(escapePdfString(script)) : pdfText(script);

/** Null removes the script. */
export function setActionScript(dict: PDFDict, slot: Slot, script: string | null): void {
  const actions = ownDict(dict, 'AA');
  if (script === null) deleteEntries(actions, slot);
  else actions.set(pdfName(slot), dict.context.obj({ S: 'JavaScript', JS: pdfScriptString(script) }));
  if (actions.keys().length === 0) deleteEntries(dict, 'AA');
}

const FORMAT_SCRIPTS: Partial<Record<string, { K: string; F: string }>> = {
  number: { K: 'AFNumber_Keystroke(2, 2, 0, 0, "", true);', F: 'AFNumber_Format(2, 2, 0, 0, "", true);' },
  date: { K: 'AFDate_KeystrokeEx("dd.mm.yyyy");', F: 'AFDate_FormatEx("dd.mm.yyyy");' },
};

/** German numbers with two decimals, or German dates; nothing for other kinds of field. */
export function addFormatScripts(dict: PDFDict, kind: string): void {
  const scripts = FORMAT_SCRIPTS[kind];
  if (!scripts) return;
  setActionScript(dict, 'K', scripts.K);
  setActionScript(dict, 'F', scripts.F);
}
