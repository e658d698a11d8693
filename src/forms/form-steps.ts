/** What one press does to the fields of a form, also when the program ended meanwhile. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { lastingEdit } from '../workspace/documents/lasting-edit.ts';
import { editForm } from './edit-form.ts';
import { cutFields } from './fields/cut-texts.ts';
import { flattenForm } from './fields/remove-fields.ts';
import { clearForm } from './fields/whole-form.ts';
import { deleteFieldWithRules } from './rules/delete-with-rules.ts';

interface FormStep {
  step: 'delete' | 'flatten' | 'clear';
  /** The one to delete. */
  field?: string;
}

/** Each gives the names of fields that the person should look at. */
const STEPS = {
  delete: { label: 'Feld löschen', change: deleteFieldWithRules },
  flatten: {
    label: 'Formular abflachen',
    change: async (pdf: PDFDocument) => {
      const cut = await cutFields(pdf);
      await flattenForm(pdf);
      return cut;
    },
  },
  clear: { label: 'Formular zurücksetzen', change: clearForm },
};

/** `report` gets these names once the step is done. */
export const takeFormStep = lastingEdit(
  'formStep',
  async (documentId, { step, field = '' }: FormStep, report?: (names: string[]) => void) => {
    const { label, change } = STEPS[step];
    let names: string[] = [];
    const isDone = await editForm(documentId, label, async (pdf) => {
      names = await change(pdf, field);
    });
    if (isDone) report?.(names);
    return isDone;
  },
);
