/** Radio buttons and check boxes name their states, and some programs do so after what stands beside them. */

import { PDFDict, type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { allAnnots } from '../sanitising/erase-annotations.ts';

const LOOKS = ['N', 'R', 'D'];

export function buttonStates(doc: PDFDocument): PDFName[] {
  const looks = allAnnots(doc).flatMap((annot) => LOOKS.map((look) => entryAt(dictAt(annot, 'AP'), look)));
  return [...new Set(looks.flatMap((look) => (look instanceof PDFDict ? look.keys() : [])))];
}

/** The buttons go on working: each state has its new name wherever it is mentioned. */
export function renameStates(doc: PDFDocument, states: readonly PDFName[]): void {
  const newNames = new Map(states.map((state, index) => [state, pdfName(`Auswahl${index + 1}`)]));
  const renamed = (value: unknown) => (value instanceof PDFName ? newNames.get(value) : undefined);
  for (const annot of newNames.size > 0 ? allAnnots(doc) : []) {
    for (const look of LOOKS.map((key) => dictAt(dictAt(annot, 'AP'), key))) {
      for (const [key, value] of look?.entries() ?? []) {
        const name = renamed(key);
        if (!name) continue;
        look?.delete(key);
        look?.set(name, value);
      }
    }
    for (const dict of hasName(annot, 'Subtype', 'Widget') ? [annot, dictAt(annot, 'Parent')] : [annot]) {
      for (const key of ['AS', 'V', 'DV']) {
        const name = renamed(entryAt(dict, key));
        if (name) dict?.set(pdfName(key), name);
      }
    }
  }
}
