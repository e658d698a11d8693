/** Writes what a form holds as XFDF, FDF, XML, JSON or CSV. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { csvText } from '../../formats/csv.ts';
import { escapeXmlText } from '../../formats/xml.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { readableFieldName } from '../fields/field-names.ts';
import { fieldValueText, onStateOf } from '../fields/field-value.ts';
import { allFields, fieldsByName, inherited } from '../fields/form-fields.ts';
import { numberFields, withGermanNumbers } from '../rules/number-fields.ts';
import { collectFieldValues } from './field-values.ts';
import { type FormValue, type FormValues, formValueText } from './form-values.ts';
import { XFDF_TRANSITION_NS } from './read-form-xml.ts';
import { boxesOfYesAndNo } from './tick-words.ts';

const XML_START = '<?xml version="1.0" encoding="UTF-8"?>';

const lines = (...parts: string[]) => `${parts.join('\n')}\n`;

function textsOf(value: FormValue): string[] {
  if (typeof value === 'boolean') return [value ? 'Yes' : 'Off'];
  return (Array.isArray(value) ? value : [value]).map((item) => formValueText(item));
}

/** A choice with nothing chosen gets an empty value: a field without any is left as it is on reading. */
function xmlTextsOf(value: FormValue): string[] {
  const texts = textsOf(value);
  return (texts.length > 0 ? texts : ['']).map(escapeXmlText);
}

function writeXfdf(values: FormValues, fileName: string): string {
  const fields = Array.from(values, ([name, value]) => {
    const content = xmlTextsOf(value).map((text) => `<value>${text}</value>`);
    return `    <field name="${escapeXmlText(name)}">${content.join('')}</field>`;
  });
  return lines(
    XML_START,
    '<xfdf xmlns="http://ns.adobe.com/xfdf/" xml:space="preserve">',
    '  <fields>',
    fields.join('\n'),
    '  </fields>',
    `  <f href="${escapeXmlText(fileName)}"/>`,
    '</xfdf>',
  );
}

function fdfString(text: string): string {
  if (/^[ -~]*$/.test(text)) return `(${text.replace(/[\\()]/g, '\\$&')})`;
  const units = text.split('').map((unit) => unit.charCodeAt(0).toString(16).padStart(4, '0'));
  return `<FEFF${units.join('').toUpperCase()}>`;
}

function writeFdf(values: FormValues, fileName: string, states: TickedStates): string {
  const written = (name: string, value: FormValue) => {
    if (states.has(name)) return states.get(name)!.token;
    if (typeof value === 'boolean') return value ? '/Yes' : '/Off';
    const strings = textsOf(value).map(fdfString).join(' ');
    return Array.isArray(value) ? `[${strings}]` : strings;
  };
  return lines(
    '%FDF-1.2',
    '1 0 obj',
    `<< /FDF << /F ${fdfString(fileName)} /Fields [`,
    ...Array.from(values, ([name, value]) => `<< /T ${fdfString(name)} /V ${written(name, value)} >>`),
    '] >> >>',
    'endobj',
    'trailer',
    '<< /Root 1 0 R >>',
    '%%EOF',
  );
}

function xmlElementName(name: string): string {
  // µ, ª and º are letters, but not in XML names.
  const safe = name.replace(/[^\p{L}\p{Nd}._-]|[µªº]/gu, '_');
  return /^[\p{L}_]/u.test(safe) ? safe : `_${safe}`;
}

function writeFormXml(values: FormValues): string {
  const elements = [...values].flatMap(([name, value]) => {
    const element = xmlElementName(name);
    const original = element === name ? '' : ` xfdf:original="${escapeXmlText(name)}"`;
    return xmlTextsOf(value).map((text) => `  <${element}${original}>${text}</${element}>`);
  });
  return lines(XML_START, `<fields xmlns:xfdf="${XFDF_TRANSITION_NS}">`, ...elements, '</fields>');
}

/** By hand, because an object would put fields named "1" and "2" first. */
function writeFormJson(values: FormValues): string {
  const entries = Array.from(values, ([name, value]) =>
    `  ${JSON.stringify(name)}: ${JSON.stringify(value, null, 2)}`.replaceAll('\n', '\n  '),
  );
  return entries.length > 0 ? `{\n${entries.join(',\n')}\n}` : '{}';
}

/** Tables are for people; the other formats are read back by the fields' own names. */
function writeFormCsv(values: FormValues): string {
  const halves = boxesOfYesAndNo([...values.keys()].filter((name) => typeof values.get(name) === 'boolean'));
  const texts = Array.from(values, ([name, value]) =>
    value === false && halves.has(name) ? '' : formValueText(value),
  );
  return csvText([[...values.keys()].map(readableFieldName), texts]);
}

/** By field name: the box's own word for "ticked", as a text and as a name in PDF syntax. */
type TickedStates = Map<string, { text: string; token: string }>;

/** Other programs tick a box only for its own word, which often is "Ja" and not "Yes". */
function tickedStates(doc: PDFDocument, values: FormValues): TickedStates {
  const states: TickedStates = new Map();
  for (const [name, field] of fieldsByName(allFields(doc))) {
    if (values.get(name) !== true) continue;
    const text = field.widgets.map(onStateOf).find(Boolean) ?? fieldValueText(doc, field);
    const stored = inherited(field.dict, 'V');
    states.set(name, { text, token: String(String(stored).startsWith('/') ? stored : pdfName(text)) });
  }
  return states;
}

function withStates(values: FormValues, states: TickedStates): FormValues {
  return new Map(Array.from(values, ([name, value]) => [name, states.get(name)?.text ?? value]));
}

interface DataFormat {
  label: string;
  type: string;
  write(values: FormValues, fileName: string, states: TickedStates): string;
}

/** By the ending of their files. */
export const FORM_DATA_FORMATS = {
  xfdf: {
    label: 'XFDF (Acrobat)',
    type: 'application/vnd.adobe.xfdf',
    write: (values, fileName, states) => writeXfdf(withStates(values, states), fileName),
  },
  fdf: { label: 'FDF (ältere Programme)', type: 'application/vnd.fdf', write: writeFdf },
  xml: { label: 'XML', type: 'application/xml', write: writeFormXml },
  json: { label: 'JSON', type: 'application/json', write: writeFormJson },
  csv: { label: 'CSV (Tabelle)', type: 'text/csv;charset=utf-8', write: writeFormCsv },
} satisfies Record<string, DataFormat>;

export type FormDataFormat = keyof typeof FORM_DATA_FORMATS;

/** `fileName` is that of the form, which XFDF and FDF point to. */
export function writeFormData(doc: PDFDocument, format: FormDataFormat, fileName: string): string {
  const stored = collectFieldValues(doc);
  // Only tables are read the German way, and Excel would take 4.5 for a day in May.
  const values = format === 'csv' ? withGermanNumbers(stored, numberFields(doc)) : stored;
  return FORM_DATA_FORMATS[format].write(values, fileName, tickedStates(doc, values));
}
