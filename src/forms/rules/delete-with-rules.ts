/** Deletes a field that the rules of others may read. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { deleteField } from '../fields/remove-fields.ts';
import { totalsWithLostFields } from './parted-calculations.ts';
import { endConditionsOn } from './stored-rules.ts';

/** Gives the names of the totals in which it counted. */
export function deleteFieldWithRules(doc: PDFDocument, name: string): string[] {
  const totals = totalsWithLostFields(doc, (field) => field.name !== name);
  deleteField(doc, name);
  endConditionsOn(doc, name);
  return totals;
}
