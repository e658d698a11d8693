/** The properties of one field that people change. What isn't named in a change stays exactly as the file has it. */

import { type PDFDict, type PDFDocument, PDFNumber, PDFString } from '@cantoo/pdf-lib';
import { colorArrayToRgb, type Rgb } from '../../pdf/geometry/colors.ts';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { deleteEntries, pdfName } from '../../pdf/objects/dict-entries.ts';
import { escapePdfString, pdfText } from '../../pdf/pdf-strings.ts';
import { renameInRules } from '../rules/stored-rules.ts';
import { typingAppearance } from './create-field.ts';
import { drawFields } from './draw-field.ts';
import { fieldLabel } from './field-info.ts';
import { borderWidthOf, defaultAppearance, FONT_SIZE, fontSizeOf, widgetColor, widgetRect } from './field-style.ts';
import {
  allFields,
  type FormField,
  fieldNameSet,
  hasFlag,
  nameTaken,
  ownDict,
  partialName,
  setFlag,
} from './form-fields.ts';

export interface FieldProps {
  name: string;
  /** Empty for none. */
  label: string;
  required: boolean;
  readOnly: boolean;
  /** Of the first widget. */
  rect: Rect;
  /** Only of text and choice fields; 0 lets the text adapt to the field. */
  fontSize?: number;
  /** Null for none, and for a colour in CMYK. */
  border: Rgb | null;
  fill: Rgb | null;
}

const hasText = ({ type }: FormField) => type === 'text' || type === 'combo' || type === 'list';

export function readFieldProps(doc: PDFDocument, name: string): FieldProps | null {
  const field = allFields(doc).find((one) => one.name === name);
  if (!field) return null;
  const {
    dict,
    widgets: [widget],
  } = field;
  return {
    name,
    label: fieldLabel(field),
    required: hasFlag(dict, 'required'),
    readOnly: hasFlag(dict, 'readOnly'),
    rect: widgetRect(widget),
    fontSize: hasText(field) ? fontSizeOf(defaultAppearance(doc, widget ?? dict)) : undefined,
    border: colorArrayToRgb(widgetColor(widget, 'BC')),
    fill: colorArrayToRgb(widgetColor(widget, 'BG')),
  };
}

/** What the field's name holds besides its own part: "Adresse." of "Adresse.Ort". */
const groupPrefix = ({ name }: FormField, node: PDFDict) => name.slice(0, name.length - partialName(node).length);

/** Throws when the field can't have that name. */
export function checkNewName(doc: PDFDocument, from: string, to: string, fields = allFields(doc)): void {
  const field = fields.find(({ name }) => name === from);
  if (!field || to === from) return;
  if (fieldNameSet(doc, fields).has(to)) throw nameTaken(to);
  for (const node of field.nodes) {
    const prefix = groupPrefix(field, node);
    if (to.startsWith(prefix) && /^[^.]+$/.test(to.slice(prefix.length))) continue;
    throw new Error(
      prefix
        ? `Das Feld bleibt in seiner Gruppe: Der Name muss mit „${prefix}“ beginnen, danach ohne weiteren Punkt.`
        : 'Der Name darf keinen Punkt enthalten.',
    );
  }
}

function setColor(widget: PDFDict, key: 'BC' | 'BG', color: Rgb | null): void {
  const look = ownDict(widget, 'MK');
  if (color) look.set(pdfName(key), widget.context.obj(color));
  else deleteEntries(look, key);
  if (color && key === 'BC' && borderWidthOf(widget) === 0) ownDict(widget, 'BS').set(pdfName('W'), PDFNumber.of(1));
}

function keepAsDefault(node: PDFDict): void {
  const value = node.get(pdfName('V'));
  if (value) node.set(pdfName('DV'), value);
}

function setFontSize(doc: PDFDocument, dict: PDFDict, size: number): void {
  const appearance = defaultAppearance(doc, dict);
  const resized = PDFString.of(escapePdfString(appearance.replace(FONT_SIZE, String(size))));
  dict.set(pdfName('DA'), FONT_SIZE.test(appearance) ? resized : typingAppearance(doc, size));
}

/** True when its size has changed, and not only its place. */
function setRect(widget: PDFDict, rect: Rect): boolean {
  const [before, after] = [widgetRect(widget), normalizeRect(rect)];
  widget.set(pdfName('Rect'), widget.context.obj(after));
  return [0, 1].some((axis) => Math.abs(before[axis + 2] - before[axis] - (after[axis + 2] - after[axis])) > 0.01);
}

/** False when no field has that name. Rules that read a renamed field follow it. */
export async function writeFieldProps(doc: PDFDocument, name: string, changes: Partial<FieldProps>): Promise<boolean> {
  const fields = allFields(doc);
  const field = fields.find((one) => one.name === name);
  if (!field) return false;
  const { nodes, widgets } = field;
  const { name: newName = name, label, rect, border, fill } = changes;
  const fontSize = hasText(field) ? changes.fontSize : undefined;

  if (newName !== name) {
    checkNewName(doc, name, newName, fields);
    for (const node of nodes) node.set(pdfName('T'), pdfText(newName.slice(groupPrefix(field, node).length)));
    renameInRules(doc, fields, (one) => (one === name ? newName : one));
  }
  for (const flag of ['required', 'readOnly'] as const) {
    if (changes[flag] !== undefined) setFlag(field, flag, changes[flag]);
  }
  // Whoever resets the form couldn't enter it anew.
  if (changes.readOnly) for (const node of nodes) keepAsDefault(node);
  for (const dict of new Set([...nodes, ...widgets])) {
    if (label) dict.set(pdfName('TU'), pdfText(label));
    else if (label === '') deleteEntries(dict, 'TU');
    if (fontSize !== undefined) setFontSize(doc, dict, fontSize);
  }
  for (const widget of widgets) {
    if (border !== undefined) setColor(widget, 'BC', border);
    if (fill !== undefined) setColor(widget, 'BG', fill);
  }
  const isResized = rect && widgets.length > 0 && setRect(widgets[0], rect);
  if ([border, fill, fontSize].some((value) => value !== undefined)) await drawFields(doc, [field]);
  else if (isResized) await drawFields(doc, [{ ...field, widgets: [widgets[0]] }]);
  return true;
}
