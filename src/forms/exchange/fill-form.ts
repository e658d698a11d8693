/** Writes values into the fields of a form. A value that a field can't take is skipped, and the rest goes on. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { flagAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { drawFields, lacksDrawing, nameStates } from '../fields/draw-field.ts';
import { readableFieldName } from '../fields/field-names.ts';
import { readActionScript } from '../fields/field-scripts.ts';
import {
  chosenValues,
  fieldOptions,
  fieldValueText,
  isChoiceOfBoxes,
  onNameOf,
  onStateOf,
  setFieldText,
  storeValue,
} from '../fields/field-value.ts';
import {
  acroFormOf,
  allFields,
  type FormField,
  fieldsByName,
  hasFlag,
  inheritedNumber,
} from '../fields/form-fields.ts';
import { isDrawnShort } from '../fields/missing-letters.ts';
import { textForCells } from '../fields/text-for-cells.ts';
import { isDue, stopReadersDrawing, storeShownStates } from '../fields/typed-appearances.ts';
import { dateForField } from '../rules/date-check.ts';
import { recalculateForm } from '../rules/stored-rules.ts';
import { type FormValue, type FormValues, formValueText } from './form-values.ts';

export interface FillResult {
  /** How many fields took their value. */
  set: number;
  /** Names that no field has. */
  unknown: string[];
  /** Fields that can't take their value: it is too long, or none of their options. */
  skipped: string[];
}

/** `redraw`: taken, and the field's text is another now. `ignored`: there was nothing to write. */
type Outcome = 'taken' | 'redraw' | 'skipped' | 'ignored';

const TICKS = ['true', 'Yes', 'On'];
const NO_TICK = ['', 'Off', 'false'];

function textOf(value: FormValue): string {
  if (typeof value !== 'object') return String(value);
  return Array.isArray(value) ? value.map(textOf).join(',') : formValueText(value);
}

function fillText(doc: PDFDocument, field: FormField, value: FormValue): Outcome {
  const limit = inheritedNumber(field.dict, 'MaxLen') || Number.POSITIVE_INFINITY;
  const given = dateForField(textOf(value), readActionScript(doc, field.dict, 'F'));
  if (given === fieldValueText(doc, field)) return 'taken';
  const text = textForCells(given, limit, hasFlag(field.dict, 'comb'));
  if (text === fieldValueText(doc, field)) return 'taken';
  if (text.length > limit) return 'skipped';
  setFieldText(field, text);
  return 'redraw';
}

function fillChoice(doc: PDFDocument, field: FormField, value: FormValue): Outcome {
  const options = fieldOptions(field);
  const before = chosenValues(doc, field);
  const takesAnyText = field.type === 'combo' && hasFlag(field.dict, 'editable');
  const chosen: string[] = [];
  for (const text of (Array.isArray(value) ? value : [value]).map(textOf).filter(Boolean)) {
    const option = options.find((one) => one.value === text) ?? options.find((one) => one.text === text);
    if (!option && !takesAnyText && !before.includes(text)) return 'skipped';
    chosen.push(option?.value ?? text);
  }
  if (JSON.stringify(chosen) === JSON.stringify(before)) return 'taken';
  if (chosen.length > 1 && !hasFlag(field.dict, 'multiSelect')) return 'skipped';
  storeValue(field, chosen.length > 1 ? doc.context.obj(chosen.map(pdfText)) : pdfText(chosen[0] ?? ''));
  return 'redraw';
}

/** Without a widget, nothing is ticked. Options that share one state are chosen together only in unison, as by hand. */
function tick(field: FormField, widget?: PDFDict): Outcome {
  const state = (widget && onNameOf(widget)) ?? pdfName('Off');
  storeValue(field, state);
  const named = field.widgets.filter((one) => onNameOf(one) === state);
  const isAlone = field.type === 'radio' && !hasFlag(field.dict, 'unison');
  const ticked = isAlone ? [named.find((one) => one.get(pdfName('AS')) === state) ?? widget] : named;
  for (const one of field.widgets) one.set(pdfName('AS'), ticked.includes(one) ? state : pdfName('Off'));
  return 'taken';
}

/** By the option's value, else by the name of its state, which is what other programs export. */
function widgetFor(field: FormField, text: string): PDFDict | undefined {
  if (!text) return undefined;
  const listed = field.widgets[fieldOptions(field).findIndex((option) => [option.value, option.text].includes(text))];
  const spellings = [text, String.fromCharCode(...new TextEncoder().encode(text.slice(0, 127)))];
  return listed ?? field.widgets.find((widget) => spellings.includes(onStateOf(widget) ?? ''));
}

/** Any other text leaves a single box without a tick. */
export const ticksBox = (field: FormField, text: string) => TICKS.includes(text) || Boolean(widgetFor(field, text));

async function fillBox(doc: PDFDocument, field: FormField, value: FormValue): Promise<Outcome> {
  const text = textOf(value);
  const named = widgetFor(field, text);
  if (named || NO_TICK.includes(text)) return tick(field, named);
  if (isChoiceOfBoxes(field)) return 'skipped';
  if (!TICKS.includes(text)) return tick(field);
  await nameStates(doc, field);
  return tick(field, field.widgets[0]);
}

async function fillOptions(doc: PDFDocument, field: FormField, value: FormValue): Promise<Outcome> {
  if (!value) return 'ignored';
  await nameStates(doc, field);
  // FDF's /Yes arrives as true.
  const widget = widgetFor(field, value === true ? 'Yes' : textOf(value));
  if (widget) return tick(field, widget);
  return value === 'Off' ? 'ignored' : 'skipped';
}

function fillField(doc: PDFDocument, field: FormField, value: FormValue): Outcome | Promise<Outcome> {
  const { type } = field;
  if (type === 'text') return fillText(doc, field, value);
  if (type === 'combo' || type === 'list') return fillChoice(doc, field, value);
  if (type === 'checkbox') return fillBox(doc, field, value);
  return type === 'radio' ? fillOptions(doc, field, value) : 'ignored';
}

/** Of fields without a value nothing is missing. */
function showsNothing(doc: PDFDocument, field: FormField): boolean {
  const hasValue = !['', 'Off'].includes(fieldValueText(doc, field));
  return hasValue && field.widgets.some((widget) => lacksDrawing(field, widget));
}

/** Calculated fields follow. Fields whose value stays keep their look. */
export async function fillForm(doc: PDFDocument, values: FormValues): Promise<FillResult> {
  const fields = allFields(doc);
  const byName = fieldsByName(fields);
  // Tables and data written by hand name a field as people read it.
  const byReadableName = new Map(fields.toReversed().map((field) => [readableFieldName(field.name), field]));
  const result: FillResult = { set: 0, unknown: [], skipped: [] };
  const changed = new Set<FormField | undefined>();
  for (const [name, value] of values) {
    const field = byName.get(name) ?? byReadableName.get(name);
    const outcome = field && (await fillField(doc, field, value));
    if (!outcome) result.unknown.push(name);
    else if (outcome === 'skipped') result.skipped.push(name);
    else if (outcome !== 'ignored') result.set++;
    if (outcome === 'redraw') changed.add(field);
  }
  await recalculateForm(doc, { entered: new Set(values.keys()) });
  const isStale = flagAt(acroFormOf(doc), 'NeedAppearances') ?? false;
  const due = fields.filter(
    (field) => isDue(doc, field, changed.has(field), isStale) || showsNothing(doc, field) || isDrawnShort(doc, field),
  );
  stopReadersDrawing(doc, fields);
  storeShownStates(doc);
  await drawFields(doc, due);
  return result;
}
