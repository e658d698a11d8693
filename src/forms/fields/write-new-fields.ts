/** Puts new fields onto the pages, also when the program ended meanwhile. */

import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { editForm } from '../edit-form.ts';
import { createFields, type NewField } from './create-field.ts';
import { uniqueFieldName } from './field-names.ts';
import { fieldNameSet } from './form-fields.ts';

interface NewFields {
  /** Of the step. */
  label: string;
  fields: readonly NewField[];
  /** Their names are only proposals, which may be taken or hold blanks. */
  isNamedFreely?: boolean;
}

export const writeNewFields = lastingEdit('newFields', (documentId, { label, fields, isNamedFreely }: NewFields) =>
  editForm(documentId, label, (pdf) => {
    const named = (field: NewField) => ({ ...field, name: uniqueFieldName(field.name, fieldNameSet(pdf)) });
    return createFields(pdf, isNamedFreely ? fields.map(named) : fields);
  }),
);
