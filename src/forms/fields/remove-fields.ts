/** Takes fields out of a document: one for good, or all by making them part of their pages. */

import { PDFArray, type PDFDict, type PDFDocument, PDFNull, type PDFPage } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags, appearanceStreamOf, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { drawAnnotsIntoPage, removeAnnotsFromPage } from '../../pdf/annotations/flatten-annotations.ts';
import { drawChangedFields } from '../../pdf/field-appearances.ts';
import {
  deleteEntries,
  dictAt,
  dictsAt,
  entryAt,
  flagAt,
  hasName,
  nameAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { drawWidget } from './draw-field.ts';
import { readableFieldName } from './field-names.ts';
import { fieldValueText } from './field-value.ts';
import {
  acroFormOf,
  allFields,
  type FormField,
  hasFlag,
  inherited,
  partialName,
  requireField,
  toFormField,
} from './form-fields.ts';
import { lacksLetters } from './missing-letters.ts';

const isShown = (annot: PDFDict) => !(annotFlags(annot) & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView));

/** Tags and button actions may still point to them, which would keep their values in the file. */
function eraseObjects(doc: PDFDocument, gone: ReadonlySet<unknown>): void {
  for (const [ref, object] of doc.context.enumerateIndirectObjects()) {
    if (gone.has(object)) doc.context.assign(ref, PDFNull);
  }
}

/** Groups that are left empty go too, and join `gone`. */
function dropFromList(owner: PDFDict | undefined, key: string, gone: Set<unknown>, seen = new Set<PDFDict>()): void {
  const list = entryAt(owner, key);
  if (!owner || !(list instanceof PDFArray) || list.size() === 0 || seen.has(owner)) return;
  seen.add(owner);
  for (const kid of dictsAt(owner, key)) dropFromList(kid, 'Kids', gone, seen);
  for (let index = list.size() - 1; index >= 0; index--) if (gone.has(list.lookup(index))) list.remove(index);
  if (key === 'Kids' && list.size() === 0) gone.add(owner);
}

function dropFields(doc: PDFDocument, fields: readonly FormField[]): void {
  // A field with kids goes once it has none left: fields of their own may stand beside its widgets.
  const isBare = (node: PDFDict) => dictsAt(node, 'Kids').length === 0;
  const gone = new Set<unknown>(fields.flatMap(({ nodes, widgets }) => [...widgets, ...nodes.filter(isBare)]));
  for (const page of doc.getPages()) {
    removeAnnotsFromPage(
      doc,
      page,
      pageAnnots(page).filter((annot) => gone.has(annot)),
    );
  }
  for (const list of ['Fields', 'CO']) dropFromList(acroFormOf(doc), list, gone);
  eraseObjects(doc, gone);
}

export function deleteField(doc: PDFDocument, name: string): void {
  dropFields(doc, [requireField(allFields(doc), name)]);
}

/**
 * Copied pages show who signed the original. Their fields for that are empty now, and readers would call them unsigned:
 * what they show becomes part of the pages.
 */
export function drawEndedSignatures(doc: PDFDocument, pages: readonly PDFPage[]): void {
  const isEnded = (annot: PDFDict) =>
    inherited(annot, 'FT') === pdfName('Sig') && hasFlag(annot, 'readOnly') && !inherited(annot, 'V');
  const ended = new Set<PDFDict>();
  for (const page of pages) {
    const stamps = pageAnnots(page).filter(isEnded);
    drawAnnotsIntoPage(doc, page, stamps.filter(isShown));
    for (const stamp of stamps) ended.add(stamp);
  }
  if (ended.size === 0) return;
  const fields = allFields(doc).filter(({ widgets }) => widgets.some((widget) => ended.has(widget)));
  dropFields(doc, fields);
}

/** Whether the widget's drawing is missing, lacks what the field holds, or may be out of date by what the file says. */
export function needsDrawing(doc: PDFDocument, field: FormField, widget: PDFDict): boolean {
  const { type } = field;
  if (type === 'checkbox' || type === 'radio') return !entryAt(dictAt(widget, 'AP'), 'N');
  const mayBeStale = type !== 'button' && flagAt(acroFormOf(doc), 'NeedAppearances') === true;
  return mayBeStale || !appearanceStreamOf(doc, widget) || lacksLetters(doc, field, widget);
}

/** False when the field has a value that stays without a drawing. */
async function completeDrawing(doc: PDFDocument, field: FormField, widget: PDFDict): Promise<boolean> {
  if (!needsDrawing(doc, field, widget)) return true;
  const state = nameAt(widget, 'AS');
  const isDrawn = await drawWidget(doc, field, widget, state === 'Off' ? undefined : state);
  return isDrawn || Boolean(appearanceStreamOf(doc, widget)) || !fieldValueText(doc, field);
}

function refuseToLose(name: string): never {
  throw new Error(
    `Der Wert im Feld „${readableFieldName(name)}“ enthält Zeichen, die Parvela nicht in die Seite schreiben kann.`,
  );
}

/**
 * What the fields show becomes part of their pages; hidden ones vanish. Fails rather than lose a value that it can't
 * draw, unless the caller takes those fields' names.
 */
export async function flattenForm(doc: PDFDocument, onUndrawn: (name: string) => void = refuseToLose): Promise<void> {
  await drawChangedFields(doc, { onlyChanged: true });
  const fields = allFields(doc);
  const fieldOf = new Map(fields.flatMap((field) => field.widgets.map((widget) => [widget, field] as const)));
  const gone = new Set(fields.flatMap(({ nodes, widgets }) => [...nodes, ...widgets]));
  for (const page of doc.getPages()) {
    const widgets = pageAnnots(page).filter((annot) => fieldOf.has(annot) || hasName(annot, 'Subtype', 'Widget'));
    const shown = widgets.filter(isShown);
    for (const widget of shown) {
      await breathe();
      // Pages may hold widgets that the form doesn't list.
      const field = fieldOf.get(widget) ?? toFormField(partialName(widget), widget, [widget]);
      if (!(await completeDrawing(doc, field, widget))) onUndrawn(field.name);
    }
    drawAnnotsIntoPage(doc, page, shown);
    removeAnnotsFromPage(doc, page, widgets);
    for (const widget of widgets) gone.add(widget);
  }
  // The library's form may still hold this dictionary, and would look through its fields on saving.
  deleteEntries(acroFormOf(doc), 'Fields');
  deleteEntries(doc.catalog, 'AcroForm');
  eraseObjects(doc, gone);
}
