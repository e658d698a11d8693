/** Form fields that nobody sees, such as those for a partner once "ledig" is ticked, keep what was typed into them. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { fieldValueText } from '../../forms/fields/field-value.ts';
import { allFields, hasFlag, inherited } from '../../forms/fields/form-fields.ts';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { textOfEntry } from '../redaction/finding/annotation-text.ts';

/** Neither on the screen nor on paper. */
function isUnseen(widget: PDFDict): boolean {
  const flags = annotFlags(widget);
  return !!(flags & ANNOT_FLAGS.hidden) || (flags & (ANNOT_FLAGS.noView | ANNOT_FLAGS.print)) === ANNOT_FLAGS.noView;
}

/** Values that a form comes with or calculates don't count. */
export function hasHiddenEntries(doc: PDFDocument): boolean {
  return allFields(doc).some((field) => {
    const { type, dict, widgets } = field;
    if (!['text', 'combo', 'list'].includes(type) || widgets.length === 0 || !widgets.every(isUnseen)) return false;
    if (hasFlag(dict, 'readOnly') || entryAt(dictAt(dict, 'AA'), 'C')) return false;
    const entry = fieldValueText(doc, field).trim();
    return entry !== '' && entry !== textOfEntry(doc, inherited(dict, 'DV')).trim();
  });
}
