/** Form fields follow their pages: into the form of another document, and out of this one. */

import { PDFBool, PDFDict, type PDFDocument, PDFName, type PDFObject, type PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { keepFieldKids } from '../../pdf/copying/copy-pages.ts';
import { objectCopier } from '../../pdf/copying/object-copier.ts';
import { resolveDict, resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, ensureDict, entryAt, flagAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { makeFieldsSelfContained } from './self-contained-fields.ts';

const FIELDS = pdfName('Fields');
const CALCULATION_ORDER = pdfName('CO');

/** More parents than these go in a circle. */
const MAX_FIELD_DEPTH = 32;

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
function adoptCalculations(target: PDFDocument, source: PDFDocument, copied: readonly PDFRef[]): void {
  const order = resolveItems(source, dictAt(source.catalog, 'AcroForm')?.get(CALCULATION_ORDER));
  if (order.length === 0) return;
  const named = copied.filter((ref) => partialFieldName(resolveDict(target, ref)));
  const byName = new Map(named.map((ref) => [fullName(target, ref), ref]));
  const added = order.flatMap((field) => byName.get(fullName(source, field)) ?? []);
  const form = ensureForm(target);
  form.set(CALCULATION_ORDER, target.context.obj([...resolveItems(target, form.get(CALCULATION_ORDER)), ...added]));
}

/** Enters the fields of the copied pages in the target's form. A name that is taken gets "_2", "_3" … */
export function adoptCopiedFields(target: PDFDocument, source: PDFDocument, copiedPages: readonly PDFPage[]): void {
  const chains = widgetsOf(target, copiedPages).map((widget) => ancestry(target, widget));
  const tops = new Set(chains.flatMap((chain) => chain.at(-1) ?? []));
  if (tops.size === 0) return;
  const form = ensureForm(target);
  const present = resolveItems(target, form.get(FIELDS));
  const taken = new Set(present.map((field) => partialFieldName(resolveDict(target, field))));
  for (const field of present) tops.delete(field as PDFRef);
  const fields = [...tops].map((ref) => resolveDict(target, ref)!);
  let renamed = false;
  for (const field of fields) {
    const name = partialFieldName(field);
    let free = name;
    for (let number = 2; name && taken.has(free); number++) free = `${name}_${number}`;
    taken.add(free);
    if (free === name) continue;
    field.set(pdfName('T'), pdfText(free));
    renamed = true;
  }
  form.set(FIELDS, target.context.obj([...present, ...tops]));
  if (source === target) return;
  adoptFormDefaults(target, source, fields);
  // A script goes by names: after a renaming it would add up the fields of the other file.
  if (!renamed) adoptCalculations(target, source, chains.flat());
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
