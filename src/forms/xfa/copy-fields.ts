/** Turns the inputs that the engine has drawn of an XFA form into fields of a PDF, with their entries. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { deleteEntries, ensureDict, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { fillForm } from '../exchange/fill-form.ts';
import type { FormValues } from '../exchange/form-values.ts';
import { createFields, type NewField, typingAppearance } from '../fields/create-field.ts';
import { drawFields } from '../fields/draw-field.ts';
import type { FieldOption } from '../fields/field-value.ts';
import { allFields, type FormField, groupNamesOf, setFlag } from '../fields/form-fields.ts';
import { type PageCopy, pageBox } from './copy-drawing.ts';

/**
 * Goes to createFields as a new field; the additions are applied afterwards by adjustField, and
 * `value` is entered last by writeFields.
 */
export interface FoundField extends NewField {
  fontSize: number;
  /**
   * Text for text fields, a list of chosen values where there are choices, and true or false for
   * checkboxes and radio buttons.
   */
  value?: string | string[] | boolean;
  /** Of a list. */
  choices?: FieldOption[];
  takesSeveral?: boolean;
  /** People may also write what the list doesn't have. */
  takesText?: boolean;
  isPassword?: boolean;
  isHidden?: boolean;
  /** Read only, though scripts of the form may have changed it. */
  isLocked?: boolean;
  /** Of an option. The engine's id is the same on every page that the group reaches. */
  group?: { id?: string; label: string };
}

/**
 * In points: the longest side of a checkbox or radio button.
 */
const LARGEST_BOX = 14;

/** The widget's flag. */
const HIDDEN = 2;

/**
 * Joins the names on the way up to the page, outermost first, as in "antrag.person.ort". A name
 * that repeats the one just inside it is taken once.
 */
function dottedName(start: Element | null): string {
  const names: string[] = [];
  for (let node = start; node && !node.matches('.xfaPage'); node = node.parentElement) {
    const name = node.getAttribute('xfaName');
    if (name && name !== names[0]) names.unshift(name);
  }
  // "Ihr Name" becomes "Ihr_Name". Empty parts between dots are dropped, and if nothing is left
  // the name is "Feld".
  const name = names.join('.').replace(/[^\p{L}\p{N}_.-]+/gu, '_');
  return name.split('.').filter(Boolean).join('.') || 'Feld';
}

function readList(list: HTMLSelectElement): Partial<FoundField> {
  const entries = [...list.options].filter(({ value, text }) => value && text);
  // Entries that share a value could no longer be told apart.
  const hasOwnValues = new Set(entries.map(({ value }) => value)).size === entries.length;
  const choices = entries.map(({ value, text }) => ({ value: hasOwnValues ? value : text, text }));
  // `choices` and `entries` run parallel, so an index in one finds the selected state in the
  // other.
  const value = choices.filter((_, index) => entries[index].selected).map((choice) => choice.value);
  return { kind: 'dropdown', choices, value, takesSeveral: list.multiple };
}

/**
 * The name comes from the group, so that its options end up in one field; what tells them apart is
 * the value in `options`.
 */
function readOption(option: HTMLElement, container: HTMLElement): Partial<FoundField> {
  const group = option.closest<HTMLElement>('.xfaExclgroup') ?? container;
  const name = dottedName(group);
  // Looks at most two levels down, so a caption deeper inside the group isn't taken for its own.
  const caption = group.querySelector(':scope > .xfaCaption, :scope > * > .xfaCaption')?.textContent?.trim();
  // "antrag.person.anrede" gives "Anrede" when the group has neither a label nor a caption.
  const lastName = name.replace(/.*\./, '').replace(/^./u, (first) => first.toUpperCase());
  return {
    name,
    options: [(container.getAttribute('xfaName') || option.getAttribute('xfaOn') || '1').replace(/\s+/g, '_')],
    group: { id: group.dataset.elementId, label: group.ariaLabel || caption || lastName },
  };
}

/**
 * Needs the input to be still in the document, since its box and style are measured here. What is
 * common to the kinds is gathered first, and each branch then overrides what differs.
 */
export function readInput(copy: PageCopy, input: HTMLElement, page: number): FoundField {
  const container = input.closest<HTMLElement>('.xfaField') ?? input;
  const isHidden = input.getClientRects().length === 0;
  const box = pageBox(copy, input.getBoundingClientRect());
  // What isn't displayed has no box to measure, so it gets a small one in the page's lower left
  // corner.
  const { x, y, width, height } = isHidden ? { x: 0, y: 0, width: 10, height: 10 } : box;
  const field: FoundField = {
    kind: 'text',
    name: dottedName(container),
    label: (input.ariaLabel || container.querySelector('.xfaCaption, .xfaCaptionForCheckButton')?.textContent)?.trim(),
    page,
    rect: [x, y, x + width, y + height],
    fontSize: Number.parseFloat(getComputedStyle(input).fontSize) || 10,
    isHidden,
    isLocked: input.matches(':disabled, :read-only:not([type=checkbox], [type=radio], select)'),
  };
  if (input instanceof HTMLSelectElement) return { ...field, ...readList(input) };
  const { type, value, checked, list } = input as HTMLInputElement;
  // Suggestions for a text input make it a list that also takes free text. A textarea has no
  // `list`.
  if (list?.children.length) {
    const choices = [...(list as HTMLDataListElement).options].map((option) => ({
      value: option.value,
      text: option.value,
    }));
    return { ...field, kind: 'dropdown', choices, value: value ? [value] : [], takesText: true };
  }
  if (type !== 'checkbox' && type !== 'radio')
    return { ...field, kind: type === 'textarea' ? 'multiline' : 'text', value, isPassword: type === 'password' };
  // A square in the middle of the input: at 30 by 10 the side is 10, and it begins 10 from the
  // left.
  const side = Math.min(width, height, LARGEST_BOX);
  const [left, bottom] = [x + (width - side) / 2, y + (height - side) / 2];
  field.rect = [left, bottom, left + side, bottom + side];
  // For a radio button the name of the group replaces that of the option.
  return { ...field, kind: type, value: checked, ...(type === 'radio' && readOption(input, container)) };
}

/** XFA allows equal names, and a field "a" beside "a.b". Groups of one name stay apart: each has an answer of its own. */
function makeNamesUnique(fields: FoundField[]): void {
  // Starts with the names that serve as groups, so a field that has one of them as its own name
  // gets a number.
  const taken = new Set(fields.flatMap(({ name }) => groupNamesOf(name)));
  // Counts from 2: "ort", "ort_2", "ort_3".
  const unique = (text: string, used: Set<string>) => {
    let name = text;
    for (let number = 2; used.has(name); number++) name = `${text}_${number}`;
    used.add(name);
    return name;
  };
  const groups = new Map<string | undefined, { name: string; options: Set<string> }>();
  for (const field of fields) {
    // An option whose group is known takes over the group's name without claiming a new one. "Off"
    // is reserved, as it stands for the unselected state of a button in a PDF.
    const known = (field.group && groups.get(field.group.id)) ?? {
      name: unique(field.name, taken),
      options: new Set(['Off']),
    };
    field.name = known.name;
    if (!field.group) continue;
    groups.set(field.group.id, known);
    field.options = [unique(field.options![0], known.options)];
  }
}

/** Replaces what a field made in the panel would have by what the form had. */
function adjustField(doc: PDFDocument, field: FormField, found: FoundField): void {
  if (found.isLocked) setFlag(field, 'readOnly', true);
  if (found.isHidden) for (const widget of field.widgets) widget.set(pdfName('F'), doc.context.obj(HIDDEN));
  const set = (key: string, value: unknown) => field.dict.set(pdfName(key), doc.context.obj(value as never));
  // Replaces the label of a single option by that of the whole group.
  if (found.group) set('TU', pdfText(found.group.label));
  if (field.type === 'checkbox' || field.type === 'radio') {
    for (const widget of field.widgets) ensureDict(widget, 'MK').set(pdfName('BC'), doc.context.obj([0]));
    // The rest concerns only fields with text or a list.
    return;
  }
  // The frame is part of the page.
  deleteEntries(field.dict, 'MK', 'BS');
  set('DA', typingAppearance(doc, found.fontSize));
  // An option is a single string if value and text agree, otherwise a pair with the value first.
  const entry = ({ value, text }: FieldOption) => (value === text ? pdfText(text) : [value, text].map(pdfText));
  if (found.choices) set('Opt', found.choices.map(entry));
  if (found.isPassword) setFlag(field, 'password', true);
  if (found.takesText) setFlag(field, 'editable', true);
  if (!found.takesSeveral) return;
  // A dropdown can't hold several answers, so the field becomes an open list. The type is changed
  // along with the flags because drawFields gets the same object.
  setFlag(field, 'combo', false);
  setFlag(field, 'multiSelect', true);
  field.type = 'list';
}

/**
 * The order matters: names are made unique before fields are created and looked up by them, and
 * fields are adjusted before they are drawn and filled.
 */
export async function writeFields(doc: PDFDocument, found: FoundField[]): Promise<void> {
  makeNamesUnique(found);
  await createFields(doc, found);
  const byName = new Map(found.map((field) => [field.name, field]));
  const fields = allFields(doc);
  for (const field of fields) adjustField(doc, field, byName.get(field.name)!);
  await drawFields(doc, fields);
  const values: FormValues = new Map();
  // Empty texts and unselected buttons are skipped. Of a radio group only the chosen option has a
  // true value, and its option name is what gets entered.
  for (const { kind, name, value, options } of found)
    if (value) values.set(name, kind === 'radio' ? options![0] : value);
  await fillForm(doc, values);
}
