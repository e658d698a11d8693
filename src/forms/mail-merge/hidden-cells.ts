/** Cells for fields that another answer in the same row hides: nobody sees them, but in open forms they go out with the rest. */

import type { FormValue, FormValues } from '../exchange/form-values.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import type { FieldRules, ShowWhen } from '../rules/field-rules.ts';
import { FormPlaces } from './form-places.ts';
import { type ColumnMapping, rowValues } from './merge-columns.ts';

const textsOf = (value: FormValue = '') =>
  [value].flat().flatMap((one) => (typeof one === 'string' && one.trim() && one !== 'Off' ? one : []));

function isShown({ value: asked }: ShowWhen, held: FormValue | undefined, field: FieldInfo | undefined): boolean {
  const isTicked = held === true;
  const [text] = textsOf(held);
  if (asked === null) return isTicked || text !== undefined;
  // A lone box has one state beside "Off", whatever that is called.
  if (typeof held === 'boolean') return isTicked === (asked !== 'Off');
  if (text === undefined) return field?.type === 'text' ? asked === '' : asked === 'Off' || asked === '';
  return asked === text || asked === field?.options?.[field.optionValues?.indexOf(text) ?? -1];
}

/** As "Kennzeichen (Formulare 3, 17)". `entries` are what the form holds already. */
export function hiddenCells(
  fields: readonly FieldInfo[],
  rules: ReadonlyMap<string, FieldRules>,
  mapping: ColumnMapping,
  rows: readonly (readonly string[])[],
  entries: FormValues,
): string[] {
  const places = new FormPlaces();
  const byName = new Map(fields.map((field) => [field.name, field]));
  // What is calculated follows from the filled form only.
  const conditions = [...rules].flatMap(([name, { showWhen, calculation }]) =>
    showWhen && !calculation && byName.has(showWhen.field) && !rules.get(showWhen.field)?.calculation
      ? [{ name, showWhen }]
      : [],
  );
  for (const [index, row] of conditions.length > 0 ? rows.entries() : []) {
    const values = rowValues(fields, mapping, row);
    const held = (name: string) => values.get(name) ?? entries.get(name);
    const hidden = conditions.filter(({ name, showWhen }) => {
      const value = held(name);
      const isEntered = value === true || textsOf(value).length > 0;
      return isEntered && !isShown(showWhen, held(showWhen.field), byName.get(showWhen.field));
    });
    places.add(
      hidden.map(({ name }) => name),
      index + 1,
    );
  }
  return places.texts;
}
