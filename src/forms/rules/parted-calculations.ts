/**
 * Pages that leave a form take totals along whose fields stay behind. Calculated on, such a total would show a part as
 * the whole: so it keeps its last value and becomes a field like any other.
 */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { readActionScript, setActionScript } from '../fields/field-scripts.ts';
import { allFields, type FormField } from '../fields/form-fields.ts';
import { prepareCalculation, withFieldsOfGroups } from './apply-rules.ts';
import { parseCalculateScript, rulesToCalculateScript } from './rule-scripts.ts';
import { readAllRules } from './stored-rules.ts';

/** The names of those among `leaving` that are calculated from another field of the form. */
function partedAmong(doc: PDFDocument, fields: FormField[], leaving: ReadonlySet<string>): string[] {
  const names = new Set(fields.map(({ name }) => name));
  return [...readAllRules(doc, fields)].flatMap(([name, { calculation }]) => {
    const inputs = calculation && prepareCalculation(withFieldsOfGroups(calculation, name, names))?.inputs;
    return leaving.has(name) && inputs?.some((input) => names.has(input) && !leaving.has(input)) ? name : [];
  });
}

/** The names of the totals in which a field counts that isn't among those that `stays` lets through. */
export function totalsWithLostFields(doc: PDFDocument, stays: (field: FormField) => boolean): string[] {
  const fields = allFields(doc);
  return fields.length > 0 ? partedAmong(doc, fields, new Set(fields.filter(stays).map(({ name }) => name))) : [];
}

/** The names of the totals that lose a field when these pages go into a document of their own. */
export function partedCalculations(doc: PDFDocument, pages: readonly PDFPage[]): string[] {
  const there = new Set(pages.flatMap(pageAnnots));
  return totalsWithLostFields(doc, ({ widgets }) => widgets.some((widget) => there.has(widget)));
}

/** Call it before the copies' scripts follow their new names. `copies` are the fields that `source` gave to `target`; `renamed` tells how a field of the source is called there. */
export function endPartedCalculations(
  target: PDFDocument,
  copies: readonly FormField[],
  source: PDFDocument,
  renamed: (name: string) => string,
): void {
  const fields = allFields(source);
  const there = new Map(copies.map((field) => [field.name, field]));
  const leaving = new Set(fields.map(({ name }) => name).filter((name) => there.has(renamed(name))));
  const ended = partedAmong(source, fields, leaving).map((name) => there.get(renamed(name))!);
  for (const { dict, nodes } of ended) {
    const { showWhen } = parseCalculateScript(readActionScript(target, dict, 'C'));
    for (const node of nodes) setActionScript(node, 'C', rulesToCalculateScript({ showWhen }));
  }
}
