/*
 * Runs the program's mail merge over the shared form and rows, with a ZIP as the result.
 */
import { runMailMerge } from '../../../src/forms/mail-merge/run-mail-merge.ts';
import { letterForm, NAMES, ROWS } from './form.ts';

export async function prepare() {
  const bytes = await letterForm();
  // From a field's name to its column: "Ort" gives 2.
  const mapping = new Map(NAMES.map((name, column) => [name, column]));
  return () => runMailMerge(bytes, mapping, ROWS, { flatten: false, output: 'zip', nameColumn: 0, base: 'Brief' });
}
