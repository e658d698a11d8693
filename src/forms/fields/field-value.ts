/** What a field holds and what it offers, as the file stores it. */

import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  type PDFName,
  type PDFObject,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';
import { decodeTextFile } from '../../formats/text-decoding.ts';
import { shownState } from '../../pdf/annotations/annotation-look.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { resolveText } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, entryAt, itemsOf, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { readableName, readEncodedTwice } from '../../pdf/tex-strings.ts';
import { type FormField, inherited } from './form-fields.ts';

/** Values and scripts may be strings or streams. */
export function longText(doc: PDFDocument, value: PDFObject | undefined): string | undefined {
  if (value instanceof PDFString || value instanceof PDFHexString) return value.decodeText();
  if (!(value instanceof PDFStream)) return undefined;
  try {
    return decodeTextFile(decodeStreamBytes(doc, value) ?? new Uint8Array(), 'windows-1252');
  } catch {
    // One stream that can't be unpacked mustn't make the whole form unreadable.
    return undefined;
  }
}

/** The state in which a box or an option is ticked. Decoded and encoded again, an umlaut could come out as other bytes. */
export function onNameOf(widget: PDFDict): PDFName | undefined {
  const states = entryAt(dictAt(widget, 'AP'), 'N');
  return states instanceof PDFDict ? states.keys().find((state) => state !== pdfName('Off')) : undefined;
}

export const onStateOf = (widget: PDFDict) => onNameOf(widget)?.decodeText();

/** What a box or an option that is ticked calls this, also without a drawing. */
export function tickedStateOf(widget: PDFDict): string | undefined {
  const state = nameAt(widget, 'AS');
  return state === 'Off' ? undefined : state;
}

/** What people see counts: scripts often tick a box without storing that in the field, or change the field alone. */
function isShownTicked(widget: PDFDict, fieldState: string): boolean {
  if (!entryAt(widget, 'AS')) return onStateOf(widget) === fieldState;
  const on = onNameOf(widget);
  return on ? shownState(widget) === on : tickedStateOf(widget) !== undefined;
}

export const stateNameOf = (widget: PDFDict) => onStateOf(widget) ?? tickedStateOf(widget);

export interface FieldOption {
  /** What the field holds when this is chosen. */
  value: string;
  /** What people read. */
  text: string;
}

/** The entries of a choice field; for boxes and options, one for each widget. */
export function fieldOptions({ type, dict, widgets }: FormField): FieldOption[] {
  const listed = itemsOf(inherited(dict, 'Opt'));
  if (type === 'radio' || type === 'checkbox') {
    return widgets.map((widget, index) => {
      const value = decodePdfText(listed[index]) || (stateNameOf(widget) ?? '');
      return { value, text: readableName(value) };
    });
  }
  return listed.map((entry) => {
    const [value, text = value] = (entry instanceof PDFArray ? itemsOf(entry) : [entry]).map(decodePdfText);
    return { value: value ?? '', text: text ?? '' };
  });
}

/** Some forms let people choose between boxes of one name ("Ja", "Nein"). */
export function isChoiceOfBoxes(field: FormField): boolean {
  return new Set(fieldOptions(field).flatMap(({ value }) => value || [])).size > 1;
}

/** The values that are chosen in a choice field. */
export function chosenValues(doc: PDFDocument, { dict }: FormField): string[] {
  const value = inherited(dict, 'V');
  return (value instanceof PDFArray ? itemsOf(value) : [value]).flatMap((item) => {
    const isText = item instanceof PDFString || item instanceof PDFHexString;
    return (isText && readEncodedTwice(item.asBytes())) || resolveText(doc, item) || [];
  });
}

/** Whether the field itself says that it is ticked, while all its places on the pages are empty. */
export function isTickedUnseen(doc: PDFDocument, field: FormField): boolean {
  const stored = resolveText(doc, inherited(field.dict, 'V'))?.replace(/^\//, '');
  return field.widgets.some((widget) => onStateOf(widget) === stored) && fieldValueText(doc, field) === 'Off';
}

/** "Off" for a box or a group of options without a tick; empty for buttons and signatures. */
export function fieldValueText(doc: PDFDocument, field: FormField): string {
  const { type, dict, widgets } = field;
  if (type === 'text') return longText(doc, inherited(dict, 'V')) ?? '';
  if (type === 'combo' || type === 'list') return chosenValues(doc, field)[0] ?? '';
  if (type !== 'checkbox' && type !== 'radio') return '';
  const state = resolveText(doc, inherited(dict, 'V')) || 'Off';
  const ticked = widgets.filter((widget) => isShownTicked(widget, state));
  const chosen = ticked.find((widget) => stateNameOf(widget) === state) ?? ticked[0];
  if (chosen) return fieldOptions(field)[widgets.indexOf(chosen)].value;
  return widgets.some((widget) => onNameOf(widget) ?? entryAt(widget, 'AS')) ? 'Off' : state;
}

/** Undefined takes the value away. Drawing the field anew is left to the caller. */
export function storeValue({ nodes, widgets }: FormField, value: PDFObject | undefined): void {
  // Formatted text, chosen indexes and a widget's own value would win over the new one in some readers.
  for (const dict of [...widgets, ...nodes]) deleteEntries(dict, 'V', 'RV', 'I');
  if (value) for (const node of nodes) node.set(pdfName('V'), value);
}

export function setFieldText(field: FormField, text: string): void {
  storeValue(field, pdfText(text));
}
