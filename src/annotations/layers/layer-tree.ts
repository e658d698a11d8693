/** The layers of a document in the order it gives for showing them. */

import { PDFArray, type PDFDocument, PDFHexString, PDFRef, PDFString } from '@cantoo/pdf-lib';
import { dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { annotationId } from '../builders/find-annotation.ts';

export type LayerNode =
  | { kind: 'layer'; id: string; name: string; visible: boolean; children: LayerNode[] }
  | { kind: 'label'; name: string; children: LayerNode[] };

/** The rendering engine's ids of layers, and lists of more. */
type LayerOrder = readonly (string | { name?: string | null; order?: LayerOrder })[];

/** What is used of the rendering engine's configuration. */
export interface LayerConfig extends Iterable<[id: string, layer: unknown]> {
  getOrder(): LayerOrder | null;
  getGroup(id: string): { name?: string | null; visible: boolean } | null;
}

/**
 * Undefined when the document gives none. The engine's own order won't do: it moves the layers of lists without a name
 * to the end, where they would hang under the wrong layer.
 */
export function readLayerOrder(doc: PDFDocument): LayerOrder | undefined {
  const seen = new Set<PDFArray>();
  const read = (list: PDFArray): LayerOrder => {
    seen.add(list);
    return list.asArray().flatMap((entry, index): LayerOrder => {
      const inner = list.lookup(index);
      if (!(inner instanceof PDFArray)) return entry instanceof PDFRef ? [annotationId(entry)] : [];
      if (seen.has(inner)) return [];
      const first = inner.lookup(0);
      const isNamed = first instanceof PDFString || first instanceof PDFHexString;
      return [{ name: isNamed ? first.decodeText() : null, order: read(inner) }];
    });
  };
  const order = entryAt(dictAt(dictAt(doc.catalog, 'OCProperties'), 'D'), 'Order');
  return order instanceof PDFArray ? read(order) : undefined;
}

/** Where the document lists none for showing, all are listed: some lie over the pages all the same. */
export function buildLayerTree(config: LayerConfig, order: LayerOrder = config.getOrder() ?? []): LayerNode[] {
  return nodesOf(config, order.length > 0 ? order : Array.from(config, ([id]) => id));
}

function nodesOf(config: LayerConfig, order: LayerOrder): LayerNode[] {
  const nodes: LayerNode[] = [];
  for (const entry of order) {
    if (typeof entry === 'string') {
      const group = config.getGroup(entry);
      const name = group?.name?.trim() || 'Ohne Namen';
      if (group) nodes.push({ kind: 'layer', id: entry, name, visible: group.visible, children: [] });
      continue;
    }
    const children = nodesOf(config, entry.order ?? []);
    const before = nodes.at(-1);
    if (!entry.name && before?.kind === 'layer') before.children.push(...children);
    else nodes.push({ kind: 'label', name: entry.name?.trim() || 'Gruppe', children });
  }
  return nodes;
}
