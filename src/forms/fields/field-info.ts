/** The fields of a document as lists and dialogs show them. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { describeAction, readFieldAction } from './button-actions.ts';
import { readableFieldName } from './field-names.ts';
import { readActionScript } from './field-scripts.ts';
import { widgetRect } from './field-style.ts';
import { fieldOptions, isChoiceOfBoxes } from './field-value.ts';
import { allFields, type FormField, hasFlag } from './form-fields.ts';

export interface FieldInfo {
  name: string;
  /** In German: "Zahl", "Optionsfelder". */
  kind: string;
  type: 'text' | 'checkbox' | 'radio' | 'choice' | 'signature' | 'button';
  /** Of choice fields, groups of options and boxes that exclude each other: the entries as people read them. */
  options?: string[];
  /** What the field holds for each of `options`; mostly the same texts. */
  optionValues?: string[];
  /** Of push buttons, in words. */
  action?: string;
  multiline?: true;
  label?: string;
  required: boolean;
  /** The numbers of the pages that its widgets name. */
  pages: number[];
  /** Where its first widget is; `page` counts from 1. */
  at?: { page: number; rect: Rect };
}

const CLASSES: Record<FormField['type'], Pick<FieldInfo, 'type' | 'kind'>> = {
  text: { type: 'text', kind: 'Text' },
  checkbox: { type: 'checkbox', kind: 'Kontrollkästchen' },
  combo: { type: 'choice', kind: 'Auswahlliste' },
  radio: { type: 'radio', kind: 'Optionsfelder' },
  list: { type: 'choice', kind: 'Liste' },
  signature: { type: 'signature', kind: 'Signatur' },
  button: { type: 'button', kind: 'Schaltfläche' },
  unknown: { type: 'button', kind: 'Schaltfläche' },
};

function textFieldKind(doc: PDFDocument, dict: PDFDict): string {
  const format = readActionScript(doc, dict, 'F') ?? '';
  if (format.includes('AFDate_')) return 'Datum';
  if (/AFNumber_|AFPercent_/.test(format)) return 'Zahl';
  return hasFlag(dict, 'multiline') ? 'Mehrzeiliger Text' : 'Text';
}

export const fieldLabel = ({ dict }: FormField) => decodePdfText(entryAt(dict, 'TU'));

/** A name that is hard to read stands for a missing label too. */
function labelToShow(field: FormField): string | undefined {
  const readable = readableFieldName(field.name);
  return readableFieldName(fieldLabel(field) ?? '') || (readable === field.name ? undefined : readable);
}

/** In the form's order. */
export function listFields(doc: PDFDocument, fields = allFields(doc)): FieldInfo[] {
  const pageNumbers = new Map<PDFDict | undefined, number>(doc.getPages().map(({ node }, index) => [node, index + 1]));
  return fields.map((field) => {
    const { name, type, dict, widgets } = field;
    const pages = widgets.map((widget) => pageNumbers.get(dictAt(widget, 'P')));
    const info: FieldInfo = {
      name,
      ...CLASSES[type],
      label: labelToShow(field),
      required: hasFlag(dict, 'required'),
      pages: [...new Set(pages)].filter((page) => page !== undefined),
      at: pages[0] ? { page: pages[0], rect: widgetRect(widgets[0]) } : undefined,
    };
    if (type === 'text') {
      info.kind = textFieldKind(doc, dict);
      if (hasFlag(dict, 'multiline')) info.multiline = true;
    } else if (type === 'button') info.action = describeAction(readFieldAction(doc, field));
    else if (info.type === 'choice' || type === 'radio' || (type === 'checkbox' && isChoiceOfBoxes(field))) {
      const options = new Map(fieldOptions(field).map(({ value, text }) => [value, text]));
      info.options = [...options.values()];
      info.optionValues = [...options.keys()];
    }
    return info;
  });
}
