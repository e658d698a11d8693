/**
 * The fields of a document's form, read without changing anything. The library's own form isn't used here: it fails on
 * one bad entry, and once it has been asked for, saving redraws fields that nobody touched.
 */

import { PDFDict, type PDFDocument, PDFNumber, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { readableFieldName } from './field-names.ts';

export const FIELD_FLAGS = {
  readOnly: 1,
  required: 1 << 1,
  multiline: 1 << 12,
  password: 1 << 13,
  radio: 1 << 15,
  pushButton: 1 << 16,
  combo: 1 << 17,
  editable: 1 << 18,
  multiSelect: 1 << 21,
  comb: 1 << 24,
  /** Options of one state are chosen together. */
  unison: 1 << 25,
};

type FieldType = 'text' | 'checkbox' | 'radio' | 'combo' | 'list' | 'signature' | 'button' | 'unknown';

export interface FormField {
  /** With the names of its groups: "Adresse.Ort". */
  name: string;
  type: FieldType;
  dict: PDFDict;
  /** Undefined where a file has written the field straight into its list. */
  ref: PDFRef | undefined;
  /** `dict`, and further dictionaries of the same name and type. Merged files have them; readers treat them as one. */
  nodes: PDFDict[];
  /** Where it shows on pages. A field with one widget is often that widget itself. */
  widgets: PDFDict[];
}

/** Deeper groups are malformed or go in a circle. */
const MAX_DEPTH = 50;

export const acroFormOf = (doc: PDFDocument) => dictAt(doc.catalog, 'AcroForm');

/** The entry of a field or widget, or that of the nearest group that has one. */
export function inherited(dict: PDFDict, key: string): PDFObject | undefined {
  let node: PDFDict | undefined = dict;
  for (let depth = 0; node && depth < MAX_DEPTH; depth++, node = dictAt(node, 'Parent')) {
    const value = entryAt(node, key);
    if (value) return value;
  }
  return undefined;
}

export function inheritedNumber(dict: PDFDict, key: string): number | undefined {
  const value = inherited(dict, key);
  return value instanceof PDFNumber ? value.asNumber() : undefined;
}

export function hasFlag(dict: PDFDict, flag: keyof typeof FIELD_FLAGS): boolean {
  return Boolean((inheritedNumber(dict, 'Ff') ?? 0) & FIELD_FLAGS[flag]);
}

export const isTick = ({ type }: FormField) => type === 'checkbox' || type === 'radio';

export function setFlag({ nodes }: FormField, flag: keyof typeof FIELD_FLAGS, isSet: boolean): void {
  for (const node of nodes) {
    const others = (inheritedNumber(node, 'Ff') ?? 0) & ~FIELD_FLAGS[flag];
    node.set(pdfName('Ff'), PDFNumber.of(isSet ? others | FIELD_FLAGS[flag] : others));
  }
}

function typeOf(dict: PDFDict): FieldType {
  const type = inherited(dict, 'FT');
  if (type === pdfName('Tx')) return 'text';
  if (type === pdfName('Sig')) return 'signature';
  if (type === pdfName('Ch')) return hasFlag(dict, 'combo') ? 'combo' : 'list';
  if (type !== pdfName('Btn')) return 'unknown';
  if (hasFlag(dict, 'pushButton')) return 'button';
  return hasFlag(dict, 'radio') ? 'radio' : 'checkbox';
}

export function toFormField(name: string, dict: PDFDict, widgets: PDFDict[], ref?: PDFRef): FormField {
  return { name, type: typeOf(dict), dict, ref, nodes: [dict], widgets };
}

export const partialName = (dict: PDFDict | undefined) => decodePdfText(entryAt(dict, 'T'));

/** "Adresse.Ort", with the names of its groups. */
function fullName(dict: PDFDict): string {
  const names: string[] = [];
  let node: PDFDict | undefined = dict;
  for (let depth = 0; node && depth < MAX_DEPTH; depth++, node = dictAt(node, 'Parent'))
    names.unshift(partialName(node));
  return names.filter(Boolean).join('.');
}

/** In the form's order, then those that only their pages know. */
export function allFields(doc: PDFDocument): FormField[] {
  const fields = new Map<string, FormField>();
  const seen = new Set<PDFDict>();
  const isWidget = (kid: unknown): kid is PDFDict =>
    kid instanceof PDFDict && !kid.has(pdfName('T')) && !kid.has(pdfName('Kids'));

  const add = (field: FormField) => {
    const twin = fields.get(`${field.type} ${field.name}`);
    if (twin && !twin.nodes.includes(field.dict)) twin.nodes.push(field.dict);
    twin?.widgets.push(...field.widgets);
    if (!twin) fields.set(`${field.type} ${field.name}`, field);
  };
  const read = (entry: PDFObject, group: string, depth: number) => {
    const dict = doc.context.lookup(entry);
    if (!(dict instanceof PDFDict) || seen.has(dict) || depth > MAX_DEPTH) return;
    seen.add(dict);
    const own = partialName(dict);
    const name = group && own ? `${group}.${own}` : group || own;
    const kids = resolveItems(doc, dict.get(pdfName('Kids')));
    const widgets = kids.map((kid) => doc.context.lookup(kid)).filter(isWidget);
    if (kids.length === 0 || widgets.length > 0) {
      if (kids.length === 0 && dict.has(pdfName('Rect'))) widgets.push(dict);
      add(toFormField(name, dict, widgets, entry instanceof PDFRef ? entry : undefined));
    }
    for (const kid of kids) if (!isWidget(doc.context.lookup(kid))) read(kid, name, depth + 1);
  };
  for (const entry of resolveItems(doc, acroFormOf(doc)?.get(pdfName('Fields')))) read(entry, '', 0);

  // Programs that join files forget to list the fields of some, and TeX lists only the first option of a group. People
  // can fill them in all the same.
  const listed = new Set([...fields.values()].flatMap(({ widgets }) => widgets));
  for (const entry of doc.getPages().flatMap(({ node }) => resolveItems(doc, node.get(pdfName('Annots'))))) {
    const widget = doc.context.lookup(entry);
    if (!(widget instanceof PDFDict) || listed.has(widget) || !hasName(widget, 'Subtype', 'Widget')) continue;
    listed.add(widget);
    const isField = widget.has(pdfName('T')) || !dictAt(widget, 'Parent');
    const ref = isField ? entry : widget.get(pdfName('Parent'));
    const field = toFormField(
      fullName(widget),
      isField ? widget : dictAt(widget, 'Parent')!,
      [widget],
      ref instanceof PDFRef ? ref : undefined,
    );
    if (field.type !== 'unknown') add(field);
  }
  return [...fields.values()];
}

export function fieldsByName(fields: readonly FormField[]): Map<string, FormField> {
  // Of two with one name, the first counts.
  return new Map(fields.toReversed().map((field) => [field.name, field]));
}

export function requireField(fields: readonly FormField[], name: string): FormField {
  const field = fields.find((one) => one.name === name);
  if (!field) throw new Error(`Das Feld „${readableFieldName(name)}“ gibt es nicht mehr.`);
  return field;
}

/** "a.b.c" gives "a" and "a.b". */
export function groupNamesOf(name: string): string[] {
  return [...name.matchAll(/\./g)].map(({ index }) => name.slice(0, index));
}

/** The names that a new field can't have: those of all fields and of their groups. */
export function fieldNameSet(doc: PDFDocument, fields = allFields(doc)): Set<string> {
  return new Set(fields.flatMap(({ name }) => [name, ...groupNamesOf(name)]));
}

export const nameTaken = (name: string) => new Error(`Ein Feld namens „${readableFieldName(name)}“ gibt es schon.`);

/** A copy of the dictionary under the key, put in its place: fields may share theirs. */
export function ownDict(dict: PDFDict, key: string): PDFDict {
  const copy = dictAt(dict, key)?.clone() ?? dict.context.obj({});
  dict.set(pdfName(key), copy);
  return copy;
}
