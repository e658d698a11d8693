/** A form's fields as signing and checking need them. The library's own list gives up over one damaged field. */

import { PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { normalizeRect, type Rect } from '../pdf/geometry/rect.ts';
import { resolveDict, resolveItems, resolveObject, resolveText } from '../pdf/object-readers.ts';

interface Stored {
  dict: PDFDict;
  /** Undefined for a dictionary that stands inside another object. */
  ref: PDFRef | undefined;
}

export interface FormField extends Stored {
  /** Fully qualified; empty when it has none. */
  name: string;
  /** Its own FT or the inherited one. */
  type: string | undefined;
  /** Has no fields below it. */
  terminal: boolean;
  /** The field itself when it has no Kids. */
  widgets: Stored[];
}

/** Deeper levels are malformed. */
const MAX_DEPTH = 50;

/** What is no number counts as -1. */
export function arrayNumbers(doc: PDFDocument, value: PDFObject | undefined): number[] {
  return resolveItems(doc, value).map((item) => {
    const number = resolveObject(doc, item);
    return number instanceof PDFNumber ? number.asNumber() : -1;
  });
}

/** Of each page's widgets the field at the top. */
function fieldsOnPages(doc: PDFDocument): Stored[] {
  const topOf = (item: PDFObject, depth = 0): Stored[] => {
    const dict = resolveDict(doc, item);
    const above = dict?.get(PDFName.of('Parent'));
    if (above && depth < MAX_DEPTH) return topOf(above, depth + 1);
    return dict ? [{ dict, ref: item instanceof PDFRef ? item : undefined }] : [];
  };
  const annotations = doc.getPages().flatMap(({ node }) => resolveItems(doc, node.get(PDFName.of('Annots'))));
  const isWidget = (item: PDFObject) => resolveDict(doc, item)?.get(PDFName.of('Subtype')) === PDFName.of('Widget');
  return annotations.filter(isWidget).flatMap((item) => topOf(item));
}

/** At every level, in the form's order. With `onPages` also those that the form doesn't list, but a page shows. */
export function formFields(doc: PDFDocument, onPages = false): FormField[] {
  const fields: FormField[] = [];
  const seen = new Set<PDFDict>();
  const listed = (owner: PDFDict | undefined, key: string): Stored[] =>
    resolveItems(doc, owner?.get(PDFName.of(key))).flatMap((item) => {
      const dict = resolveObject(doc, item);
      return dict instanceof PDFDict ? [{ dict, ref: item instanceof PDFRef ? item : undefined }] : [];
    });
  const isField = ({ dict }: Stored) => ['T', 'Kids'].some((key) => dict.has(PDFName.of(key)));
  const visit = (node: Stored, parent: FormField | undefined, depth: number) => {
    if (seen.has(node.dict) || depth > MAX_DEPTH) return;
    seen.add(node.dict);
    const text = (key: string) => resolveText(doc, node.dict.get(PDFName.of(key)));
    const kids = listed(node.dict, 'Kids');
    const field: FormField = {
      ...node,
      name: [parent?.name, text('T')].filter(Boolean).join('.'),
      type: text('FT') ?? parent?.type,
      terminal: !kids.some(isField),
      widgets: kids.length > 0 ? kids.filter((kid) => !isField(kid)) : [node],
    };
    fields.push(field);
    for (const { dict } of field.widgets) seen.add(dict);
    for (const kid of kids) if (isField(kid)) visit(kid, field, depth + 1);
  };
  const roots = listed(resolveDict(doc, doc.catalog.get(PDFName.of('AcroForm'))), 'Fields');
  for (const node of onPages ? [...roots, ...fieldsOnPages(doc)] : roots) visit(node, undefined, 0);
  return fields;
}

/** As the rendering engine names an annotation. */
export const engineId = ({ objectNumber, generationNumber }: PDFRef) => `${objectNumber}R${generationNumber || ''}`;

/** Undefined without a rectangle. */
export function widgetRect(doc: PDFDocument, widget: PDFDict): Rect | undefined {
  const corners = resolveItems(doc, widget.get(PDFName.of('Rect'))).map((item) => resolveObject(doc, item));
  if (corners.length !== 4 || !corners.every((corner) => corner instanceof PDFNumber)) return undefined;
  return normalizeRect(corners.map((corner) => corner.asNumber()));
}

/** Undefined without a rectangle. */
export function widgetSize(doc: PDFDocument, widget: PDFDict): [width: number, height: number] | undefined {
  const rect = widgetRect(doc, widget);
  return rect && [rect[2] - rect[0], rect[3] - rect[1]];
}

/** Of the field's first widget: the page that it names, else the one that lists it. */
export function fieldPageNumber(doc: PDFDocument, { widgets: [widget] }: FormField): number | null {
  if (!widget) return null;
  const pages = doc.getPages();
  const named = widget.dict.get(PDFName.of('P'));
  const lists = (page: PDFDict) =>
    resolveItems(doc, page.get(PDFName.of('Annots'))).includes(widget.ref ?? widget.dict);
  return pages.findIndex(({ ref }) => ref === named) + 1 || pages.findIndex(({ node }) => lists(node)) + 1 || null;
}
