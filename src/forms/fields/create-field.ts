/** Makes new form fields. */

import {
  PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFNumber,
  type PDFObject,
  type PDFRef,
  PDFString,
} from '@cantoo/pdf-lib';
import { pageRotation, visibleBoxSize } from '../../pdf/drawing/page-placement.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, dictOf, ensureDict, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { buildFieldAction, type FieldAction } from './button-actions.ts';
import { drawFields, drawWidget } from './draw-field.ts';
import { addFormatScripts } from './field-scripts.ts';
import { fieldOptions, onStateOf } from './field-value.ts';
import {
  acroFormOf,
  allFields,
  FIELD_FLAGS,
  type FormField,
  fieldNameSet,
  fieldsByName,
  groupNamesOf,
  inherited,
  nameTaken,
  partialName,
  setFlag,
  toFormField,
} from './form-fields.ts';

const KINDS = {
  text: { FT: 'Tx' },
  multiline: { FT: 'Tx', Ff: FIELD_FLAGS.multiline },
  number: { FT: 'Tx' },
  date: { FT: 'Tx' },
  checkbox: { FT: 'Btn', V: 'Off' },
  dropdown: { FT: 'Ch', Ff: FIELD_FLAGS.combo },
  radio: { FT: 'Btn', Ff: FIELD_FLAGS.radio, V: 'Off' },
  signature: { FT: 'Sig' },
  button: { FT: 'Btn', Ff: FIELD_FLAGS.pushButton },
};

export type FieldKind = keyof typeof KINDS;

export interface NewField {
  kind: FieldKind;
  /** Not taken yet, unless an option is to join the group of that name. */
  name: string;
  /** Tooltip and accessible name; the caption of a button. */
  label?: string;
  rect: Rect;
  /** Counts from 0. */
  page: number;
  /** The entries of a dropdown; the first is the value of a new option. */
  options?: string[];
  required?: boolean;
  action?: FieldAction;
  /** Of a text field: how many letters it takes, each into a part of its own. */
  letters?: number;
  /** A text field that hides what is printed at its place. */
  isOpaque?: boolean;
}

const MISPLACED_POINT = 'Vor und nach einem Punkt im Namen muss etwas stehen.';

const FIELD_BORDER_COLOR = [0.6, 0.65, 0.73];
const BUTTON_COLORS = { text: [0.094, 0.133, 0.212], fill: [0.937, 0.945, 0.961] };

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, Number(value.toFixed(2))));

function ensureAcroForm(doc: PDFDocument): PDFDict {
  if (!acroFormOf(doc)) doc.catalog.set(pdfName('AcroForm'), doc.context.register(doc.context.obj({ Fields: [] })));
  return acroFormOf(doc)!;
}

/** Fonts that every reader has whole: of the program's typeface the file holds only the letters drawn so far. */
const READER_FONTS = {
  Helv: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding' },
  ZaDb: { Type: 'Font', Subtype: 'Type1', BaseFont: 'ZapfDingbats' },
};

function readerAppearance(doc: PDFDocument, font: keyof typeof READER_FONTS, size: number, color: number[]): PDFString {
  const fonts = ensureDict(ensureDict(ensureAcroForm(doc), 'DR'), 'Font');
  if (!dictAt(fonts, font)) fonts.set(pdfName(font), doc.context.register(doc.context.obj(READER_FONTS[font])));
  return PDFString.of(`/${font} ${size} Tf ${color.join(' ')} rg`);
}

export const typingAppearance = (doc: PDFDocument, fontSize: number, color = [0, 0, 0]) =>
  readerAppearance(doc, 'Helv', fontSize, color);

function listAt(dict: PDFDict, key: string): PDFArray {
  if (!(entryAt(dict, key) instanceof PDFArray)) dict.set(pdfName(key), dict.context.obj([]));
  return entryAt(dict, key) as PDFArray;
}

/** Enters the field into the form, under the groups that the points in its name stand for. */
function enterField(doc: PDFDocument, name: string, dict: PDFDict): PDFRef {
  const { context } = doc;
  const parts = name.split('.');
  let list = listAt(ensureAcroForm(doc), 'Fields');
  let parent: PDFObject | undefined;
  const enter = (node: PDFDict, part: string) => {
    node.set(pdfName('T'), pdfText(part));
    if (parent) node.set(pdfName('Parent'), parent);
    const ref = context.register(node);
    list.push(ref);
    return ref;
  };
  for (const part of parts.slice(0, -1)) {
    const known = list.asArray().find((entry) => partialName(dictOf(context.lookup(entry))) === part);
    parent = known ?? enter(context.obj({}), part);
    list = listAt(dictOf(context.lookup(parent))!, 'Kids');
  }
  return enter(dict, parts.at(-1)!);
}

function widgetEntries(doc: PDFDocument, { kind, rect, page: pageIndex, label, name, action, isOpaque }: NewField) {
  const page = doc.getPage(pageIndex);
  const [, height] = visibleBoxSize(page, rect);
  const MK = { BC: FIELD_BORDER_COLOR, BG: isOpaque ? [1] : undefined, R: pageRotation(page) || undefined };
  const entries = {
    Type: 'Annot',
    Subtype: 'Widget',
    Rect: rect,
    F: 4,
    P: page.ref,
    MK,
    TU: label ? pdfText(label) : undefined,
  };
  if (kind === 'signature') return entries;
  const BS = { W: 1 };
  // Many a script that fills forms has readers draw all fields anew. Without a font for the tick, some leave it out.
  if (kind === 'checkbox' || kind === 'radio') {
    return { ...entries, BS, AS: 'Off', DA: readerAppearance(doc, 'ZaDb', 0, [0, 0, 0]) };
  }
  if (kind !== 'button') {
    return { ...entries, BS, DA: typingAppearance(doc, kind === 'multiline' ? 10 : clamp((height - 3) * 0.75, 6, 11)) };
  }
  const caption = pdfText(label || name);
  return {
    ...entries,
    BS,
    TU: caption,
    MK: { ...MK, BG: BUTTON_COLORS.fill, CA: caption },
    DA: typingAppearance(doc, clamp(height * 0.45, 7, 12), BUTTON_COLORS.text),
    A: buildFieldAction(doc, action ?? { kind: 'reset' }),
  };
}

/** Throws when no new field can have that name. */
function checkFreeName(name: string, taken: ReadonlySet<string>, fields: ReadonlyMap<string, FormField>): void {
  if (name.split('.').includes('')) throw new Error(MISPLACED_POINT);
  const clash = taken.has(name) ? name : groupNamesOf(name).find((group) => fields.has(group));
  if (clash) throw nameTaken(clash);
}

/** Throws when the group can't have such an option. */
function newOptionValue({ name, options }: Pick<NewField, 'name' | 'options'>, group?: FormField): string {
  if (group && (!group.ref || group.widgets.includes(group.dict))) throw nameTaken(name);
  const values = group ? fieldOptions(group).map(({ value }) => value) : [];
  const value = options?.[0] ?? `Option ${values.length + 1}`;
  if (value === 'Off') throw new Error('„Off“ steht für keine Auswahl. Gib der Option einen anderen Wert.');
  if (values.includes(value)) throw new Error(`Die Gruppe hat schon eine Option „${value}“.`);
  return value;
}

/** Throws what `createFields` would, for an option that is to join the group of its name or begin it. */
export function checkNewOption(doc: PDFDocument, option: Pick<NewField, 'name' | 'options'>): void {
  const present = allFields(doc);
  const fields = fieldsByName(present);
  const named = fields.get(option.name);
  const group = named?.type === 'radio' ? named : undefined;
  if (!group) checkFreeName(option.name, fieldNameSet(doc, present), fields);
  newOptionValue(option, group);
}

/** The option's value is the name of its state. Only where a name can't hold it, or the group does so already, a list says it. */
async function addOption(doc: PDFDocument, group: FormField, field: NewField): Promise<PDFRef> {
  const value = newOptionValue(field, group);
  const values = fieldOptions(group).map((option) => option.value);
  let state = value;
  if (inherited(group.dict, 'Opt') || /[^ -~¡-ÿ]/.test(value)) {
    const states = group.widgets.map(onStateOf);
    let index = values.length;
    while (states.includes(String(index))) index++;
    state = String(index);
    group.dict.set(pdfName('Opt'), doc.context.obj([...values, value].map(pdfText)));
  }
  const widget = doc.context.obj({ ...widgetEntries(doc, field), Parent: group.ref });
  const ref = doc.context.register(widget);
  listAt(group.dict, 'Kids').push(ref);
  group.widgets.push(widget);
  if (field.label) group.dict.set(pdfName('TU'), pdfText(field.label));
  await drawWidget(doc, group, widget, state);
  return ref;
}

/** A group of options starts empty; every other field is its own widget. */
async function addField(doc: PDFDocument, field: NewField): Promise<FormField> {
  const { kind, name, options, letters } = field;
  const isGroup = kind === 'radio';
  const dict = doc.context.obj({ ...KINDS[kind], ...(isGroup ? {} : widgetEntries(doc, field)) });
  if (kind === 'dropdown') {
    dict.set(pdfName('Opt'), doc.context.obj((options?.length ? options : ['Option 1', 'Option 2']).map(pdfText)));
  }
  if (letters) {
    dict.set(pdfName('Ff'), PDFNumber.of(FIELD_FLAGS.comb));
    dict.set(pdfName('MaxLen'), PDFNumber.of(letters));
  }
  addFormatScripts(dict, kind);
  const made = toFormField(name, dict, isGroup ? [] : [dict], enterField(doc, name, dict));
  await drawFields(doc, [made]);
  return made;
}

/** Each gets one widget, upright on its page as seen. Fails for a name that is taken. */
export async function createFields(doc: PDFDocument, newFields: readonly NewField[]): Promise<void> {
  const present = allFields(doc);
  const fields = fieldsByName(present);
  const taken = fieldNameSet(doc, present);
  for (const field of newFields) {
    await breathe();
    const { kind, name } = field;
    if (kind !== 'radio' || fields.get(name)?.type !== 'radio') {
      checkFreeName(name, taken, fields);
      fields.set(name, await addField(doc, field));
      for (const one of [name, ...groupNamesOf(name)]) taken.add(one);
    }
    const made = fields.get(name)!;
    const widget = kind === 'radio' ? await addOption(doc, made, field) : made.ref!;
    if (field.required && kind !== 'signature' && kind !== 'button') setFlag(made, 'required', true);
    const { node } = doc.getPage(field.page);
    // A new list: pages may share theirs.
    node.set(pdfName('Annots'), doc.context.obj([...listAt(node, 'Annots').asArray(), widget]));
  }
}
