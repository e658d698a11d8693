/**
 * The rendering engine draws a typed value in the font of its field, which often lacks umlauts, or leaves the drawing to
 * readers. They then use that very font, and "Jürgen" shows as "J rgen". So what was typed is always drawn here.
 */

import { PDFBool, PDFDict, type PDFDocument, PDFHexString, PDFRef, PDFString } from '@cantoo/pdf-lib';
import { foreignTick, pageAnnots, shownState } from '../../pdf/annotations/annotation-look.ts';
import { drawnText } from '../../pdf/annotations/drawn-text.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { deleteEntries, dictAt, entryAt, flagAt, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import { readEncodedTwice } from '../../pdf/tex-strings.ts';
import { isSigned } from '../../workspace/documents/file-marks.ts';
import type { TypedField } from '../../workspace/files/converters.ts';
import { parseNumberFormat } from '../rules/numbers.ts';
import { writeXfaDataPlainly } from '../xfa/static-data.ts';
import { drawFields, keepFrame, lacksDrawing, lacksFrame, nameStates } from './draw-field.ts';
import { readActionScript } from './field-scripts.ts';
import { fieldValueText, onNameOf, setFieldText, storeValue } from './field-value.ts';
import { acroFormOf, allFields, type FormField, hasFlag, inherited, isTick } from './form-fields.ts';
import { isDrawnShort, lettersOf } from './missing-letters.ts';

/** The engine names a widget by its object: "12R", or "12R1" for a later generation. */
function widgetOf(doc: PDFDocument, id: string) {
  const [, object, generation] = /^(\d+)R(\d*)$/.exec(id) ?? [];
  return object ? doc.context.lookup(PDFRef.of(Number(object), Number(generation || 0))) : undefined;
}

/** A format adds signs such as brackets and blanks, but neither letters nor digits. */
function showsValue(doc: PDFDocument, widget: PDFDict, value: string): boolean {
  return lettersOf(drawnText(doc, widget)) === lettersOf(value);
}

const OFF = pdfName('Off');

/**
 * The engine writes box by box: taking back "Ja" can wipe out the "Nein" that was chosen for the same field, and an option
 * that the form forgot to list stays chosen beside the new one. What the boxes show is what the person saw.
 */
function storeTicks({ nodes, widgets, type, dict }: FormField, typed: ReadonlyMap<PDFDict, TypedField>): void {
  const stateOf = (widget: PDFDict) => entryAt(widget, 'AS') ?? OFF;
  const isOn = (widget: PDFDict) => stateOf(widget) !== OFF;
  const own = widgets.find((widget) => typed.get(widget)?.value === true && isOn(widget)) ?? widgets.find(isOn);
  const chosen = own ? stateOf(own) : OFF;
  for (const node of nodes) if (entryAt(node, 'V') !== chosen) node.set(pdfName('V'), chosen);
  const isChosen = (widget: PDFDict) => widget === own || (hasFlag(dict, 'unison') && onNameOf(widget) === chosen);
  for (const widget of widgets) {
    if (own && type === 'radio') widget.set(pdfName('AS'), isChosen(widget) ? chosen : OFF);
    else if (!widget.has(pdfName('AS'))) widget.set(pdfName('AS'), OFF);
  }
}

/**
 * Files that were joined may hold copies of a field that stand on no page. The engine writes only into those that do, and
 * the old entry of a copy would win.
 */
function takeTypedForAll(field: FormField, typed: readonly PDFDict[]): void {
  if (field.nodes.length < 2 || typed.length === 0) return;
  if (isTick(field)) {
    for (const widget of field.widgets.filter((one) => !typed.includes(one))) {
      const twin = typed.find((one) => onNameOf(one) === onNameOf(widget));
      if (twin) widget.set(pdfName('AS'), entryAt(twin, 'AS') ?? OFF);
    }
    return;
  }
  const value = inherited(typed[0], 'V');
  if (field.nodes.some((node) => String(inherited(node, 'V')) !== String(value))) storeValue(field, value);
}

/** `isStale`: the file left all drawing to readers before, so the appearances that it has may show other values. */
export function isDue(doc: PDFDocument, field: FormField, isTyped: boolean, isStale: boolean): boolean {
  const isMissing = field.widgets.some((widget) => lacksDrawing(field, widget));
  if (isTick(field)) return isTyped ? isMissing || (isStale && field.widgets.some(lacksFrame)) : isMissing && isStale;
  if (!['text', 'combo', 'list'].includes(field.type)) return isMissing && isStale;
  if (isTyped) return true;
  const value = fieldValueText(doc, field);
  return isStale && (isMissing ? value !== '' : !field.widgets.every((widget) => showsValue(doc, widget, value)));
}

/** What readers add to ticks while a form leaves the drawing to them: their frames. */
export function completeTicks(doc: PDFDocument, fields: readonly FormField[]): void {
  for (const field of fields.filter(isTick)) for (const widget of field.widgets) keepFrame(doc, field, widget);
  storeShownStates(doc);
}

/** Of a box that doesn't say whether it is ticked, readers show different things, and some not even its frame. */
export const lacksState = (widget: PDFDict) => !entryAt(widget, 'AS') && onNameOf(widget) !== undefined;

export function storeShownStates(doc: PDFDocument): void {
  for (const widget of doc.getPages().flatMap(({ node }) => itemsOf(node.Annots()))) {
    if (!(widget instanceof PDFDict)) continue;
    const tick = foreignTick(widget);
    if (tick) for (const key of ['AS', 'V']) widget.set(pdfName(key), tick);
    if (!lacksState(widget)) continue;
    const on = onNameOf(widget)!;
    widget.set(pdfName('AS'), shownState(widget) === on ? on : OFF);
  }
}

/** Other programs read "ußal" for TeX's preset "Fußball". */
export function isPresetGarbled(field: FormField): boolean {
  const stored = field.type === 'combo' && inherited(field.dict, 'V');
  const isText = stored instanceof PDFString || stored instanceof PDFHexString;
  return isText && readEncodedTwice(stored.asBytes()) !== undefined;
}

/** Else readers would draw every field anew, with fonts of their own, also those that nobody touched. */
export function stopReadersDrawing(doc: PDFDocument, fields: readonly FormField[]): void {
  const form = acroFormOf(doc);
  if (!flagAt(form, 'NeedAppearances')) return;
  completeTicks(doc, fields);
  for (const field of fields) if (isPresetGarbled(field)) setFieldText(field, fieldValueText(doc, field));
  form?.set(pdfName('NeedAppearances'), PDFBool.False);
}

/**
 * For letters that a field's font lacks, the engine lists a font which it never writes. Its number would go to the next new
 * object, and readers would find that in its place.
 */
function dropMissingFonts(doc: PDFDocument): void {
  const fonts = dictAt(dictAt(acroFormOf(doc), 'DR'), 'Font');
  for (const name of fonts?.keys() ?? []) if (/^InvalidPDFjsFont/.test(name.decodeText())) fonts!.delete(name);
}

async function drawValues(
  doc: PDFDocument,
  typed: readonly TypedField[],
  isStale: boolean,
  isSigned = false,
): Promise<void> {
  dropMissingFonts(doc);
  const onPages = new Set(doc.getPages().flatMap(pageAnnots));
  const typedWidgets = new Map<PDFDict, TypedField>();
  for (const entry of typed) {
    const widget = widgetOf(doc, entry.id);
    if (widget instanceof PDFDict && onPages.has(widget)) typedWidgets.set(widget, entry);
  }
  const shownTexts = new Map<FormField, string>();
  const fields = allFields(doc);
  writeXfaDataPlainly(
    doc,
    fields.filter(({ widgets }) => widgets.some((widget) => typedWidgets.has(widget))),
  );
  for (const field of fields.filter(isTick)) {
    const chosen = field.widgets.find((widget) => typedWidgets.get(widget)?.value === true);
    if (!chosen || onNameOf(chosen)) continue;
    await nameStates(doc, field);
    for (const widget of field.widgets) widget.set(pdfName('AS'), (widget === chosen && onNameOf(widget)) || OFF);
  }
  const due = fields.filter((field) => {
    const typedInto = field.widgets.filter((widget) => typedWidgets.has(widget));
    takeTypedForAll(field, typedInto);
    const [own] = typedInto;
    const { value, shown } = (own && typedWidgets.get(own)) ?? {};
    // In the middle of an entry that is still as typed: a number with a format is drawn as after leaving its field.
    const hasFormat = parseNumberFormat(readActionScript(doc, field.dict, 'F')) !== null;
    if (shown && field.type === 'text' && !hasFormat) shownTexts.set(field, shown);
    // The engine leaves what the file had.
    if (typeof value === 'string' && hasFlag(field.dict, 'password')) setFieldText(field, value);
    // The formatted copy of the value still says what stood there before.
    if (own) for (const dict of [...field.nodes, ...field.widgets]) deleteEntries(dict, 'RV');
    if (own && isTick(field)) storeTicks(field, typedWidgets);
    // A signature covers how the others look.
    return isDue(doc, field, own !== undefined, isStale) || (!isSigned && isDrawnShort(doc, field));
  });
  stopReadersDrawing(doc, fields);
  if (!isSigned) storeShownStates(doc);
  await drawFields(doc, due, shownTexts);
}

/** Of a form that leaves the drawing to readers. */
export const drawForReaders = (doc: PDFDocument) => drawValues(doc, [], true);

/** Documents whose entries are all drawn whole. */
const drawnWhole = new WeakSet<PDFDocument>();

/**
 * Before one document takes fields of the other: where only one of them leaves the drawing to readers, they would draw
 * all fields anew, and formats of the other's would be gone. What is taken shows in other programs, too.
 */
export async function agreeOnDrawing(target: PDFDocument, source: PDFDocument): Promise<void> {
  const docs = [target, source];
  const stale = docs.filter((doc) => flagAt(acroFormOf(doc), 'NeedAppearances'));
  if (stale.length === 1 && docs.every((doc) => allFields(doc).length > 0)) await drawForReaders(stale[0]);
  if (stale.includes(source) || drawnWhole.has(source)) return;
  drawnWhole.add(source);
  await drawFields(
    source,
    allFields(source).filter((field) => isDrawnShort(source, field)),
  );
}

/** `written` is `original` with the input appended; so is the result. A file that takes no more stays as it is. */
export async function withTypedAppearances(
  original: Uint8Array,
  written: Uint8Array,
  typed: readonly TypedField[],
  password?: string,
): Promise<Uint8Array> {
  try {
    const { catalog } = await pdfDocumentCache(original, password);
    const isStale = flagAt(dictAt(catalog, 'AcroForm'), 'NeedAppearances') ?? false;
    return await appendToPdf(written, (doc) => drawValues(doc, typed, isStale, isSigned(original)), password);
  } catch (error) {
    // The value itself is in the file; failing to draw it must not keep it from being saved.
    if (!(error instanceof PdfError)) console.warn(error);
    return written;
  }
}
