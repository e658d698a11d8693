/** The order of the Tab key, and emptying a form. Flattening is in `remove-fields.ts`. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { readAllRules, recalculateForm } from '../rules/stored-rules.ts';
import { drawFields } from './draw-field.ts';
import { fieldValueText, setFieldText, storeValue } from './field-value.ts';
import { allFields, type FormField, hasFlag, inherited } from './form-fields.ts';

export const TAB_ORDERS = [
  { value: 'R', label: 'Zeilen' },
  { value: 'C', label: 'Spalten' },
  { value: 'S', label: 'Struktur' },
] as const;

export type TabOrder = (typeof TAB_ORDERS)[number]['value'];

export function setTabOrder(doc: PDFDocument, order: TabOrder): void {
  for (const { node } of doc.getPages()) node.set(pdfName('Tabs'), pdfName(order));
}

/** That of the first page. */
export function getTabOrder(doc: PDFDocument): TabOrder | null {
  return TAB_ORDERS.find(({ value }) => hasName(doc.getPages()[0]?.node, 'Tabs', value))?.value ?? null;
}

/** Fields count as in one row, or one column, when the middle of one lies beside the other. */
export function inReadingOrder<T extends { rect: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'> }>(
  places: readonly T[],
  order: 'R' | 'C',
): T[] {
  const [across, size, along] =
    order === 'R' ? (['top', 'height', 'left'] as const) : (['left', 'width', 'top'] as const);
  const groups: T[][] = [];
  for (const place of places.toSorted((a, b) => a.rect[across] - b.rect[across])) {
    const first = groups.at(-1)?.[0].rect;
    const middle = place.rect[across] + place.rect[size] / 2;
    if (first && middle < first[across] + first[size]) groups.at(-1)!.push(place);
    else groups.push([place]);
  }
  return groups.flatMap((group) => group.sort((a, b) => a.rect[along] - b.rect[along]));
}

/**
 * Empties everything but signatures and what is locked, such as "Grundbeitrag 60,00 €": nobody could enter that anew.
 * Gives the names of the latter. Fields that depend on an entry are shown or hidden accordingly.
 */
export async function clearForm(doc: PDFDocument): Promise<string[]> {
  const emptied: FormField[] = [];
  const kept: string[] = [];
  const fields = allFields(doc);
  const rules = readAllRules(doc, fields);
  for (const field of fields) {
    const { name, type, dict, widgets } = field;
    const { calculation, foreign } = rules.get(name) ?? {};
    const isCalculated = calculation || foreign?.includes('calculate');
    if (hasFlag(dict, 'readOnly') && !isCalculated && !['', 'Off'].includes(fieldValueText(doc, field))) {
      kept.push(name);
    } else if (type === 'checkbox' || type === 'radio') {
      storeValue(field, pdfName('Off'));
      for (const widget of widgets) widget.set(pdfName('AS'), pdfName('Off'));
    } else if (type === 'text' || type === 'combo' || type === 'list') {
      const mayShowValue = () => [dict, ...widgets].some((one) => inherited(one, 'V') ?? inherited(one, 'DV'));
      if (!mayShowValue()) continue;
      storeValue(field, undefined);
      // Without a value of its own it would show its default, or the value of its group.
      if (mayShowValue()) setFieldText(field, '');
      emptied.push(field);
    }
  }
  await drawFields(doc, emptied);
  await recalculateForm(doc, { onlyVisibility: true });
  return kept;
}
