/** Writes into a document which of its layers show when it is opened. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { resolveItems } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, ensureDict, pdfName } from '../../pdf/objects/dict-entries.ts';

/** `layers` by the rendering engine's ids. */
export function switchLayers(doc: PDFDocument, layers: Iterable<[id: string, layer: { visible: boolean }]>): void {
  const off = new Set([...layers].flatMap(([id, { visible }]) => (visible ? [] : id)));
  const properties = dictAt(doc.catalog, 'OCProperties');
  if (!properties) return;
  const isOff = (group: object) =>
    off.has(`${group}`.replace(/ (\d+) R$/, (_, times) => `R${times === '0' ? '' : times}`));
  const view = ensureDict(properties, 'D');
  deleteEntries(view, 'BaseState', 'ON');
  view.set(pdfName('OFF'), doc.context.obj(resolveItems(doc, properties.get(pdfName('OCGs'))).filter(isOff)));
}
