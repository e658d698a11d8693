/** Rules in the document: read from the fields' scripts, written there, and applied to the stored values. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { deleteEntries, dictsAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { drawFields } from '../fields/draw-field.ts';
import { readActionScript, setActionScript } from '../fields/field-scripts.ts';
import { fieldValueText, setFieldText } from '../fields/field-value.ts';
import { acroFormOf, allFields, type FormField, fieldsByName, hasFlag, requireField } from '../fields/form-fields.ts';
import { applyRules, orderRules, prepareCalculation, type RuleStep, withFieldsOfGroups } from './apply-rules.ts';
import { type Calculation, type FieldRules, hasRules } from './field-rules.ts';
import { foreignScripts, holdsNothing, totalsWithoutPart, withoutCalculating } from './foreign-scripts.ts';
import { formulaToText, mapFormulaFields, parseFormula } from './formula.ts';
import { hiddenEntries } from './hidden-entries.ts';
import { parseNumberFormat } from './numbers.ts';
import { type Renamed, renameInActions, renameInScript } from './rename-in-scripts.ts';
import { checkToScript, parseCalculateScript, parseFieldRules, rulesToCalculateScript } from './rule-scripts.ts';
import { uncalculated } from './uncalculated.ts';

const CIRCLE =
  'Die Berechnungen hängen im Kreis voneinander ab. Ein Feld darf sich nicht über andere selbst berechnen.';

/** Of every field with a rule or a foreign script, in the form's order. */
export function readAllRules(doc: PDFDocument, fields = allFields(doc)): Map<string, FieldRules> {
  const all = new Map<string, FieldRules>();
  for (const { name, dict } of fields) {
    if (!dict.has(pdfName('AA'))) continue;
    const rules = parseFieldRules(readActionScript(doc, dict, 'C'), readActionScript(doc, dict, 'V'));
    if (hasRules(rules) || rules.foreign) all.set(name, rules);
  }
  return all;
}

const namesOf = (fields: readonly FormField[]) => new Set(fields.map(({ name }) => name));

/** The names in the order in which other viewers calculate. */
export function calculationOrder(doc: PDFDocument, fields = allFields(doc)): string[] {
  const names = new Map(fields.map(({ dict, name }) => [dict, name]));
  return dictsAt(acroFormOf(doc), 'CO').flatMap((dict) => names.get(dict) ?? []);
}

/** Fields with foreign scripts come first and keep their order: one may well read what another has calculated. */
function writeCalculationOrder(doc: PDFDocument, fields: FormField[], steps: RuleStep[]): void {
  const own = new Set(steps.map(({ name }) => name));
  const foreign = [...calculationOrder(doc, fields), ...fields.map(({ name }) => name)].filter(
    (name) => !own.has(name),
  );
  const byName = fieldsByName(fields);
  const refs = [...new Set([...foreign, ...own])]
    .map((name) => byName.get(name)!)
    .filter(({ dict }) => readActionScript(doc, dict, 'C') !== undefined)
    .flatMap(({ ref }) => ref ?? []);
  if (refs.length > 0) acroFormOf(doc)?.set(pdfName('CO'), doc.context.obj(refs));
  else deleteEntries(acroFormOf(doc), 'CO');
}

function writeScript({ nodes }: FormField, key: 'C' | 'V', script: string | null): void {
  for (const node of nodes) setActionScript(node, key, script);
}

/** False when it was so already. */
function setShown({ widgets }: FormField, shown: boolean): boolean {
  const { hidden, print } = ANNOT_FLAGS;
  const wrong = widgets.filter((widget) => Boolean(annotFlags(widget) & hidden) === shown);
  for (const widget of wrong) {
    const flags = annotFlags(widget);
    widget.set(pdfName('F'), widget.context.obj(shown ? (flags & ~hidden) | print : flags | hidden));
  }
  return wrong.length > 0;
}

function isSameCalculation(a?: Calculation, b?: Calculation): boolean {
  const key = (one?: Calculation) => JSON.stringify(one?.kind === 'aggregate' ? [one.op, one.fields] : one?.formula);
  return key(a) === key(b);
}

/** A total of amounts is an amount too, and shows "279,50" instead of "279,5". A quotient may need all its decimals. */
function takeFormat(doc: PDFDocument, fields: FormField[], field: FormField, calculation: Calculation): void {
  if (field.type !== 'text' || readActionScript(doc, field.dict, 'F') !== undefined) return;
  if (calculation.kind === 'formula' && calculation.formula.includes('/')) return;
  const inputs = new Set(prepareCalculation(withFieldsOfGroups(calculation, field.name, namesOf(fields)))?.inputs);
  const formats = new Map<string, FormField>();
  for (const input of fields.filter(({ name }) => inputs.has(name))) {
    const script = readActionScript(doc, input.dict, 'F');
    if (parseNumberFormat(script)?.percent === false) formats.set(script!, input);
  }
  const [one, ...others] = formats.values();
  if (!one || others.length > 0) return;
  for (const slot of ['K', 'F'] as const) {
    const script = readActionScript(doc, one.dict, slot);
    if (script) for (const node of field.nodes) setActionScript(node, slot, script);
  }
}

/** A foreign script gives way only to a rule that is newly set in its place. Follow it with `recalculateForm`. */
export function writeFieldRules(doc: PDFDocument, name: string, rules: FieldRules): void {
  const fields = allFields(doc);
  const field = requireField(fields, name);
  const all = readAllRules(doc, fields);
  const hasForeignCheck = all.get(name)?.foreign?.includes('validate');
  const steps = orderRules(all.set(name, rules), namesOf(fields), calculationOrder(doc, fields));
  if (!steps) throw new Error(CIRCLE);

  const old = parseCalculateScript(readActionScript(doc, field.dict, 'C'));
  const { showWhen, calculation, check } = rules;
  const isSameCondition = old.showWhen?.field === showWhen?.field && old.showWhen?.value === showWhen?.value;
  if (!isSameCondition || !isSameCalculation(old.calculation, calculation)) {
    writeScript(field, 'C', rulesToCalculateScript(rules, showWhen ? undefined : old.foreignCode));
    if (calculation) takeFormat(doc, fields, field, calculation);
  }
  if (check || !hasForeignCheck) writeScript(field, 'V', checkToScript(check));
  if (old.showWhen && !showWhen) setShown(field, true);
  writeCalculationOrder(doc, fields, steps);
}

/** Lets rules, scripts and buttons follow fields that have been renamed. */
export function renameInRules(doc: PDFDocument, fields: readonly FormField[], renamed: Renamed): void {
  const follow = (calculation: Calculation): Calculation =>
    calculation.kind === 'aggregate'
      ? { ...calculation, fields: calculation.fields.map(renamed) }
      : { ...calculation, formula: formulaToText(mapFormulaFields(parseFormula(calculation.formula), renamed)) };
  const isRenamed = (name: string) => renamed(name) !== name;
  for (const field of fields) {
    for (const dict of new Set([...field.nodes, ...field.widgets])) renameInActions(doc, dict, renamed);
    const { calculation, showWhen, foreignCode } = parseCalculateScript(readActionScript(doc, field.dict, 'C'));
    const foreign = foreignCode && renameInScript(foreignCode, renamed);
    const inputs = calculation ? prepareCalculation(calculation)?.inputs : [];
    // A formula that can't be read can't be written anew either.
    const isConcerned = inputs?.some(isRenamed) || (showWhen && isRenamed(showWhen.field)) || foreign !== foreignCode;
    if (!inputs || !isConcerned) continue;
    const rules = {
      calculation: calculation && follow(calculation),
      showWhen: showWhen && { ...showWhen, field: renamed(showWhen.field) },
    };
    writeScript(field, 'C', rulesToCalculateScript(rules, foreign));
  }
}

/** What only a field that is gone could show is shown for good: nobody could ever bring it back. */
export function endConditionsOn(doc: PDFDocument, gone: string): void {
  for (const field of allFields(doc)) {
    const { calculation, showWhen, foreignCode } = parseCalculateScript(readActionScript(doc, field.dict, 'C'));
    if (showWhen?.field !== gone || (calculation && !prepareCalculation(calculation))) continue;
    writeScript(field, 'C', rulesToCalculateScript({ calculation }, foreignCode));
    setShown(field, true);
  }
}

/** For a form that loses its scripts: nobody could ever show its empty fields. What is written in the others stays hidden. */
export function showEmptyFields(doc: PDFDocument): void {
  const fields = allFields(doc);
  const byName = fieldsByName(fields);
  for (const [name, { showWhen }] of readAllRules(doc, fields)) {
    const field = byName.get(name)!;
    if (showWhen && ['', 'Off'].includes(fieldValueText(doc, field))) setShown(field, true);
  }
}

/** What the document holds, for the rules in their order. */
function readRuledForm(doc: PDFDocument) {
  const fields = allFields(doc);
  const byName = fieldsByName(fields);
  const rules = readAllRules(doc, fields);
  const value = (name: string) => (byName.has(name) ? fieldValueText(doc, byName.get(name)!) : '');
  return {
    fields: byName,
    steps: orderRules(rules, namesOf(fields), calculationOrder(doc, fields)) ?? [],
    exists: (name: string) => byName.has(name),
    value,
    isText: (name: string) => byName.get(name)?.type === 'text',
    isPreset: (name: string) =>
      byName.has(name) && !rules.get(name)?.calculation && hasFlag(byName.get(name)!.dict, 'readOnly'),
    emptyTotal: (name: string) => (holdsNothing(value(name)) ? value(name) : ''),
  };
}

/** The names of the totals that aren't calculated, because a script of another program would give a part of them. */
export function totalsLeftOpen(
  doc: PDFDocument,
  entered: ReadonlySet<string>,
  { fields, steps, value } = readRuledForm(doc),
): Set<string> {
  // Data from a whole form hold the zeros with which it began.
  const isWholeForm = steps.some(({ name, calculation }) => calculation && entered.has(name));
  return totalsWithoutPart(foreignScripts(doc, [...fields.values()]), steps, {
    names: fields.keys(),
    value,
    isEntered: (name) => entered.has(name) && !(isWholeForm && holdsNothing(value(name))),
  });
}

interface Recalculation {
  onlyVisibility?: boolean;
  /** The names of the fields that have just been filled in. */
  entered?: ReadonlySet<string>;
}

/** Applies the rules to the stored values, and gives the names of the fields that changed. */
export async function recalculateForm(
  doc: PDFDocument,
  { onlyVisibility = false, entered = new Set() }: Recalculation = {},
): Promise<string[]> {
  const form = readRuledForm(doc);
  const { fields, steps, value, isText } = form;
  const open = totalsLeftOpen(doc, entered, form);
  const changed = new Set<string>();
  const calculated: FormField[] = [];
  applyRules(withoutCalculating(steps, open, value), {
    ...form,
    isText: (name) => !onlyVisibility && isText(name),
    setShown: (name, shown) => setShown(fields.get(name)!, shown) && changed.add(name),
    setValue: (name, text) => {
      const field = fields.get(name)!;
      setFieldText(field, text);
      calculated.push(field);
      changed.add(name);
    },
  });
  await drawFields(doc, calculated);
  return [...changed];
}

/** The fields whose stored result doesn't fit the other entries. */
export function uncalculatedInDocument(doc: PDFDocument): string[] {
  const { steps, ...form } = readRuledForm(doc);
  return uncalculated(steps, form);
}

/** The fields that a rule hides although something is entered in them. */
export function hiddenEntriesInDocument(doc: PDFDocument): string[] {
  const { steps, value, fields } = readRuledForm(doc);
  const isHidden = (widget: PDFDict) => Boolean(annotFlags(widget) & ANNOT_FLAGS.hidden);
  return hiddenEntries(steps, { value, isHidden: (name) => fields.get(name)!.widgets.every(isHidden) });
}
