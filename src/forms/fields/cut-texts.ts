/** Texts that are too long for their field: on paper and in a flattened form, what lies beyond its edge is gone. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { loadPdf } from '../../pdf/document.ts';
import { notify, notifyFault } from '../../ui/notify.ts';
import { isCutOff } from './draw-field.ts';
import { listFieldNames } from './field-names.ts';
import { allFields } from './form-fields.ts';

/** Their names. */
export async function cutFields(doc: PDFDocument): Promise<string[]> {
  const names: string[] = [];
  for (const field of allFields(doc)) if (await isCutOff(doc, field)) names.push(field.name);
  return names;
}

const cutNotice = (names: readonly string[]) =>
  `Nur zum Teil zu sehen, weil der Wert zu lang für sein Feld ist: ${listFieldNames(names)}.`;

export function reportCut(names: readonly string[], say: (text: string) => unknown = notify.error): void {
  if (names.length > 0) say(cutNotice(names));
}

/** For a form that goes to paper. The notice stays, because the print dialog covers it. */
export async function reportCutOnPaper(bytes: Uint8Array): Promise<void> {
  const names = await cutFields(await loadPdf(bytes));
  notifyFault('print', names.length > 0 ? cutNotice(names) : null, { lasting: true });
}
