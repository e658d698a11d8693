/** What neither PDF/A nor PDF/X allows, because the look would depend on the device or on files elsewhere. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import {
  deleteEntries,
  dictAt,
  dictsAt,
  entryAt,
  hasName,
  nameAt,
  numberAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';

export const isPostScript = (dict: PDFDict) => hasName(dict, 'Subtype', 'PS') || hasName(dict, 'Subtype2', 'PS');

/** Other dictionaries use the same keys: a role map has "TR" for a table row, and a soft mask may have a curve. */
function isGraphicsState(dict: PDFDict): boolean {
  const curve = entryAt(dict, 'TR');
  const isCurve =
    curve !== undefined && !dictAt(dict, 'G') && (curve === pdfName('Identity') || !(curve instanceof PDFName));
  return hasName(dict, 'Type', 'ExtGState') || isCurve || entryAt(dict, 'TR2') !== undefined;
}

const hasCurve = (state: PDFDict) =>
  entryAt(state, 'TR') || (entryAt(state, 'TR2') && !hasName(state, 'TR2', 'Default'));

export function hasForbiddenKeys(dict: PDFDict): boolean {
  const isDrawing = hasName(dict, 'Subtype', 'Image') || hasName(dict, 'Subtype', 'Form');
  const hasSubstitute = isDrawing && (entryAt(dict, 'Alternates') || entryAt(dict, 'OPI'));
  return !!(hasSubstitute || (isGraphicsState(dict) && hasCurve(dict)));
}

/** The inks of every printer need no curve of their own; all others do. */
const PROCESS_INKS = ['Cyan', 'Magenta', 'Yellow', 'Black'];

/** `ink` is the one that the screen is for; undefined for a screen for all. */
function isArchivalScreen(screen: PDFDict, ink?: string): boolean {
  const type = numberAt(screen, 'HalftoneType') ?? 0;
  const hasOwnCurve = entryAt(screen, 'TransferFunction') !== undefined;
  const isCurveRight = ink === 'Default' || hasOwnCurve === (ink !== undefined && !PROCESS_INKS.includes(ink));
  if (![1, 5].includes(type) || entryAt(screen, 'HalftoneName') || !isCurveRight) return false;
  return (
    type === 1 ||
    screen.keys().every((key) => {
      const inner = screen.lookup(key);
      return !(inner instanceof PDFDict) || isArchivalScreen(inner, key.decodeText());
    })
  );
}

/** A graphics state may leave the screen to the printer. */
export function hasForeignScreen(state: PDFDict): boolean {
  const screen = dictAt(state, 'HT');
  return screen ? !isArchivalScreen(screen) : (nameAt(state, 'HT') ?? 'Default') !== 'Default';
}

export function removeForbiddenKeys(dict: PDFDict): void {
  deleteEntries(dict, 'Alternates', 'OPI');
  // Those in a list of resources need not say what they are.
  for (const state of [...(isGraphicsState(dict) ? [dict] : []), ...dictsAt(dict, 'ExtGState')]) {
    deleteEntries(state, 'TR', 'HTP');
    if (!hasName(state, 'TR2', 'Default')) deleteEntries(state, 'TR2');
    if (hasForeignScreen(state)) deleteEntries(state, 'HT');
  }
}

/** The layers in the order in which a reader lists them, with those of its groups. */
function listedLayers(order: PDFObject | undefined, depth = 0): PDFObject[] {
  if (!(order instanceof PDFArray) || depth > MAX_ORDER_DEPTH) return [];
  return order.asArray().flatMap((item, index) => [item, ...listedLayers(order.lookup(index), depth + 1)]);
}

const MAX_ORDER_DEPTH = 20;

/** Every layer has a name. Every set of their states has a name of its own and lists all layers, and layers no longer switch by themselves. */
export function completeLayerConfigs(doc: PDFDocument): void {
  const layers = dictAt(doc.catalog, 'OCProperties');
  const all = entryAt(layers, 'OCGs');
  for (const [index, layer] of dictsAt(layers, 'OCGs').entries())
    if (!decodePdfText(entryAt(layer, 'Name'))) layer.set(pdfName('Name'), pdfText(`Ebene ${index + 1}`));
  const names = new Set<string>();
  for (const [number, config] of [dictAt(layers, 'D'), ...dictsAt(layers, 'Configs')].entries()) {
    const name = decodePdfText(entryAt(config, 'Name')) || (number ? `Ansicht ${number}` : 'Standard');
    let own = name;
    for (let copy = 2; names.has(own); copy++) own = `${name} ${copy}`;
    names.add(own);
    if (own !== decodePdfText(entryAt(config, 'Name'))) config?.set(pdfName('Name'), pdfText(own));
    deleteEntries(config, 'AS');
    const order = entryAt(config, 'Order');
    if (!(order instanceof PDFArray && all instanceof PDFArray)) continue;
    const listed = new Set(listedLayers(order));
    for (const layer of all.asArray()) if (!listed.has(layer)) order.push(layer);
  }
}
