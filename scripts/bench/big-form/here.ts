/*
 * Loads the form with the program's own code, lists its fields and then recalculates it. The form
 * is built once beforehand.
 */
import { listFields } from '../../../src/forms/fields/field-info.ts';
import { recalculateForm } from '../../../src/forms/rules/stored-rules.ts';
import { loadPdf } from '../../../src/pdf/document.ts';
import { bigForm } from './document.ts';

export async function prepare() {
  const bytes = await bigForm();
  return async () => {
    const doc = await loadPdf(bytes);
    return [listFields(doc), await recalculateForm(doc)];
  };
}
