/** What the dialogs set on a field, also when the program ended meanwhile. */

import { lastingEdit } from '../workspace/documents/lasting-edit.ts';
import { editForm } from './edit-form.ts';
import { type FieldProps, writeFieldProps } from './fields/field-props.ts';
import type { FieldRules } from './rules/field-rules.ts';
import { recalculateForm, writeFieldRules } from './rules/stored-rules.ts';

interface FieldSettings {
  field: string;
  /** Only what changes. */
  props?: Partial<FieldProps>;
  rules?: FieldRules;
}

/**
 * Rules decide the name of the edit: with both props and rules it is "Regeln festlegen".
 */
export const writeFieldSettings = lastingEdit('fieldSettings', (documentId, { field, props, rules }: FieldSettings) =>
  editForm(documentId, rules ? 'Regeln festlegen' : 'Feld ändern', async (pdf) => {
    if (props) await writeFieldProps(pdf, field, props);
    // Changed props alone end here, without recalculating.
    if (!rules) return;
    writeFieldRules(pdf, field, rules);
    // Comes after the new rules are written, so that the values are worked out with them and not
    // with the former ones.
    await recalculateForm(pdf);
  }),
);
