/** Buttons that reset or send a form mean all fields of their file. Where another form joins it, they name their own. */

import { type PDFDocument, PDFNumber } from '@cantoo/pdf-lib';
import { entryAt, hasName, numberAt } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import type { FormField } from '../fields/form-fields.ts';
import { changeActions } from './change-actions.ts';

const FORM_WIDE = ['ResetForm', 'SubmitForm'];
/** Of their flags: the named fields are those to leave out. */
const ALL_OTHERS = 1;

/** Whoever empties one form of a merged file must not empty the others, nor send them along. */
export function limitToOwnForm(doc: PDFDocument, form: readonly FormField[]): void {
  const names = form.filter(({ type }) => type !== 'button').map(({ name }) => name);
  if (names.length === 0) return;
  for (const { nodes, widgets } of form) {
    for (const dict of new Set([...nodes, ...widgets])) {
      changeActions(dict, (action) => {
        if (entryAt(action, 'Fields') || !FORM_WIDE.some((kind) => hasName(action, 'S', kind))) return {};
        const flags = numberAt(action, 'Flags');
        return {
          Fields: doc.context.obj(names.map(pdfText)),
          Flags: flags === undefined ? undefined : PDFNumber.of(flags & ~ALL_OTHERS),
        };
      });
    }
  }
}
