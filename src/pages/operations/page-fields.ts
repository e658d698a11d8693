/** Form fields follow their pages: into the form of another document, and out of this one. */

import { PDFBool, PDFDict, type PDFDocument, PDFName, type PDFObject, type PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { readActionScript } from '../../forms/fields/field-scripts.ts';
import { allFields, type FormField } from '../../forms/fields/form-fields.ts';
import { limitToOwnForm } from '../../forms/rules/form-wide-actions.ts';
import { endPartedCalculations } from '../../forms/rules/parted-calculations.ts';
import { renameInRules } from '../../forms/rules/stored-rules.ts';
import { keepFieldKids } from '../../pdf/copying/copy-pages.ts';
import { objectCopier } from '../../pdf/copying/object-copier.ts';
import { resolveDict, resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, dictsAt, ensureDict, entryAt, flagAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { makeFieldsSelfContained } from './self-contained-fields.ts';

const FIELDS = pdfName('Fields');
const CALCULATION_ORDER = pdfName('CO');

/** More parents than these go in a circle. */
const MAX_FIELD_DEPTH = 32;

/** The name that a field had before another held it, then the one it got instead. */
const EARLIER_NAME = pdfName('PVName');

const partialFieldName = (field: PDFDict | undefined) => decodePdfText(entryAt(field, 'T'));

/** The field or widget and all above it, the topmost last. */
function ancestry(doc: PDFDocument, field: PDFObject | undefined): PDFRef[] {
  const chain: PDFRef[] = [];
  for (let ref = field; ref instanceof PDFRef && chain.length <= MAX_FIELD_DEPTH; ) {
    const dict = doc.context.lookup(ref);
    if (!(dict instanceof PDFDict)) break;
    chain.push(ref);
    ref = dict.get(PDFName.Parent);
  }
  return chain;
}

function ancestryOf(field: PDFDict): PDFDict[] {
  const chain: PDFDict[] = [];
  for (let dict: PDFDict | undefined = field; dict && chain.length <= MAX_FIELD_DEPTH; dict = dictAt(dict, 'Parent'))
    chain.push(dict);
  return chain;
}

/** Empty for a field that was never renamed on copying, and for one that somebody named anew since. */
function earlierName(doc: PDFDocument, field: PDFDict): string {
  const [earlier, given] = resolveItems(doc, field.get(EARLIER_NAME)).map(decodePdfText);
  return given === partialFieldName(field) ? earlier : '';
}

function nameCopy(doc: PDFDocument, field: PDFDict, name: string): void {
  const earlier = earlierName(doc, field) || partialFieldName(field);
  field.set(pdfName('T'), pdfText(name));
  if (name === earlier) field.delete(EARLIER_NAME);
  else field.set(EARLIER_NAME, doc.context.obj([pdfText(earlier), pdfText(name)]));
}

const fullName = (doc: PDFDocument, field: PDFObject) =>
  ancestry(doc, field)
    .map((ref) => partialFieldName(resolveDict(doc, ref)))
    .filter(Boolean)
    .reverse()
    .join('.');

const widgetsOf = (doc: PDFDocument, pages: readonly PDFPage[]) =>
  pages
    .flatMap(({ node }) => resolveItems(doc, node.get(PDFName.Annots)))
    .filter((annotation) => hasName(resolveDict(doc, annotation), 'Subtype', 'Widget'));

/** Readers treat fields of one name as one. Some programs write a field for each of its options or places. */
function repeatedNames(doc: PDFDocument, fields: readonly PDFObject[]): string[] {
  const names = fields.map((field) => partialFieldName(resolveDict(doc, field)));
  return names.filter((name, index) => names.indexOf(name) !== index);
}

function ensureForm(doc: PDFDocument): PDFDict {
  if (!dictAt(doc.catalog, 'AcroForm')) doc.catalog.set(pdfName('AcroForm'), doc.context.register(doc.context.obj({})));
  return dictAt(doc.catalog, 'AcroForm')!;
}

/** What the fields took from their old form: fonts, default appearance and the request to be drawn. */
function adoptFormDefaults(target: PDFDocument, source: PDFDocument, fields: readonly PDFDict[]): void {
  const [from, to] = [dictAt(source.catalog, 'AcroForm'), ensureForm(target)];
  if (!from) return;
  // Signing programs list the looks of all signatures among the resources, whatever page they are on.
  const resources = dictAt(from, 'DR');
  const { copy } = objectCopier(source, target, {
    entriesOf: (dict) => dict.entries().filter(([key]) => dict !== resources || key !== PDFName.XObject),
  });
  for (const key of ['DA', 'DR'].map(pdfName)) {
    if (from.has(key) && !to.has(key)) to.set(key, copy(from.get(key)!));
  }
  for (const [name, font] of dictAt(resources, 'Font')?.entries() ?? []) {
    const fonts = ensureDict(ensureDict(to, 'DR'), 'Font');
    if (!fonts.has(name)) fonts.set(name, copy(font));
  }
  for (const key of ['DA', 'Q']) {
    const value = entryAt(from, key);
    if (!value || `${value}` === `${entryAt(to, key)}`) continue;
    for (const field of fields) if (!field.has(pdfName(key))) field.set(pdfName(key), copy(value));
  }
  if (flagAt(from, 'NeedAppearances')) to.set(pdfName('NeedAppearances'), PDFBool.True);
}

/** Readers calculate only the fields that the form lists for it. */
function adoptCalculations(
  target: PDFDocument,
  source: PDFDocument,
  copied: readonly PDFRef[],
  renamed: (name: string) => string,
): void {
  const order = resolveItems(source, dictAt(source.catalog, 'AcroForm')?.get(CALCULATION_ORDER));
  if (order.length === 0) return;
  const named = copied.filter((ref) => partialFieldName(resolveDict(target, ref)));
  const byName = new Map(named.map((ref) => [fullName(target, ref), ref]));
  const isCalculated = (ref: PDFRef) => readActionScript(target, resolveDict(target, ref)!, 'C') !== undefined;
  const added = order.flatMap((field) => byName.get(renamed(fullName(source, field))) ?? []).filter(isCalculated);
  const form = ensureForm(target);
  const present = resolveItems(target, form.get(CALCULATION_ORDER));
  form.set(CALCULATION_ORDER, target.context.obj([...new Set([...present, ...added])]));
}

/**
 * Enters the fields of the copied pages in the target's form. A name that is taken gets "_2", "_3" …, and whatever goes
 * by it follows. Copied on to where nothing holds the earlier name, the field has that again: a form that leaves a
 * merged file takes the data of its original.
 */
export function adoptCopiedFields(target: PDFDocument, source: PDFDocument, copiedPages: readonly PDFPage[]): void {
  const chainsOf = (pages: readonly PDFPage[]) => widgetsOf(target, pages).map((widget) => ancestry(target, widget));
  const topsOf = (chains: PDFRef[][]) => new Set(chains.flatMap((chain) => chain.at(-1) ?? []));
  const chains = chainsOf(copiedPages);
  const tops = topsOf(chains);
  if (tops.size === 0) return;
  const form = ensureForm(target);
  const present = resolveItems(target, form.get(FIELDS));
  const taken = new Set(present.map((field) => partialFieldName(resolveDict(target, field))));
  for (const field of present) tops.delete(field as PDFRef);
  const fields = [...tops].map((ref) => resolveDict(target, ref)!);
  const newNames = new Map<string, string>();
  const freeName = (name: string) => {
    let free = name;
    for (let number = 2; name && taken.has(free); number++) free = `${name}_${number}`;
    return free;
  };
  const listed = resolveItems(source, dictAt(source.catalog, 'AcroForm')?.get(FIELDS));
  // Not all of them stand in the list, but two copies of one field are never on the same page.
  const onOnePage = copiedPages.flatMap((page) => repeatedNames(target, [...topsOf(chainsOf([page]))]));
  const twins = new Set([...repeatedNames(source, listed), ...onOnePage]);
  const ownNames = new Set(fields.map(partialFieldName));
  const isFreeAgain = (name: string) => name && source !== target && !taken.has(name) && !ownNames.has(name);
  for (const field of fields) {
    const name = partialFieldName(field);
    const earlier = earlierName(target, field);
    const free = (twins.has(name) && newNames.get(name)) || (isFreeAgain(earlier) ? earlier : freeName(name));
    taken.add(free);
    newNames.set(name, free);
    if (free !== name) nameCopy(target, field, free);
  }
  form.set(FIELDS, target.context.obj([...present, ...tops]));
  /** A field that stayed behind in the other file must not be taken for one of the same name here. */
  const renamed = (name: string) => {
    const [top, ...inner] = name.split('.');
    return [newNames.get(top) ?? (source !== target && taken.has(top) ? freeName(top) : top), ...inner].join('.');
  };
  const copies = new Set(fields);
  const isCopy = ({ nodes }: FormField) => nodes.some((node) => ancestryOf(node).some((dict) => copies.has(dict)));
  const all = allFields(target);
  const copied = all.filter(isCopy);
  const others = all.filter((field) => !isCopy(field));
  if (source !== target) endPartedCalculations(target, copied, source, renamed);
  renameInRules(target, copied, renamed);
  // A copy of some pages of a form belongs to it.
  const isOtherForm = source !== target || copied.length === others.length;
  if (isOtherForm && others.length > 0) for (const form of [others, copied]) limitToOwnForm(target, form);
  if (source !== target) adoptFormDefaults(target, source, fields);
  adoptCalculations(target, source, chains.flat(), renamed);
}

/**
 * Once the pages are gone whose fields held their earlier names, copied fields have these again. All or none: a form
 * whose names are half its own and half another copy's would calculate with the wrong entries.
 */
export function takeBackNames(doc: PDFDocument): void {
  const fields = dictsAt(dictAt(doc.catalog, 'AcroForm'), 'Fields');
  const copies = fields.filter((field) => earlierName(doc, field));
  if (copies.length === 0) return;
  const newNames = new Map(copies.map((field) => [partialFieldName(field), earlierName(doc, field)]));
  const others = fields.filter((field) => !newNames.has(partialFieldName(field)));
  const taken = [...newNames.values(), ...new Set(others.map(partialFieldName))];
  const isOther = ({ nodes }: FormField) =>
    nodes.some((node) => ancestryOf(node).some((dict) => others.includes(dict)));
  const goesByNames = ({ nodes, widgets }: FormField) =>
    [...nodes, ...widgets].some((dict) => entryAt(dict, 'AA') || entryAt(dict, 'A'));
  const all = allFields(doc);
  if (new Set(taken).size < taken.length || all.some((field) => isOther(field) && goesByNames(field))) return;
  for (const field of copies) nameCopy(doc, field, earlierName(doc, field));
  renameInRules(doc, allFields(doc), (name) => {
    const [top, ...inner] = name.split('.');
    return [newNames.get(top) ?? top, ...inner].join('.');
  });
}

/** Takes the widgets out of the form, with every field that has none left. Gives those fields. */
export function dropWidgets(doc: PDFDocument, annotations: readonly PDFObject[]): PDFObject[] {
  const widgets = annotations.filter((annotation) => hasName(resolveDict(doc, annotation), 'Subtype', 'Widget'));
  if (widgets.length > 0) makeFieldsSelfContained(doc);
  const gone = new Set(widgets);
  const stays = (field: PDFObject) => !gone.has(field);
  for (const widget of widgets) {
    for (const ref of ancestry(doc, widget).slice(1)) {
      const field = resolveDict(doc, ref)!;
      keepFieldKids(doc, field, stays);
      if (resolveItems(doc, field.get(pdfName('Kids'))).length > 0) break;
      gone.add(ref);
    }
  }
  const form = dictAt(doc.catalog, 'AcroForm');
  if (!form || gone.size === 0) return [...gone];
  for (const key of [FIELDS, CALCULATION_ORDER]) {
    if (form.has(key)) form.set(key, doc.context.obj(resolveItems(doc, form.get(key)).filter(stays)));
  }
  // The XFA twin of a form holds the same values once more, and readers that prefer it would bring the page back.
  form.delete(pdfName('XFA'));
  return [...gone];
}
