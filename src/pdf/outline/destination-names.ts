/** Takes named destinations out of a document. Some programs name them after the heading they lead to. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { flattenNameTree } from '../object-readers.ts';
import { dictAt, pdfName } from '../objects/dict-entries.ts';

/** Whatever leads there by such a name has to be changed before. */
export function removeDestinationNames(doc: PDFDocument, names: ReadonlySet<string>): void {
  if (names.size === 0) return;
  const older = dictAt(doc.catalog, 'Dests');
  for (const name of older?.keys() ?? []) if (names.has(name.decodeText())) older?.delete(name);
  const all = flattenNameTree(doc, 'Dests');
  const kept = all.filter(({ key }) => !names.has(key.decodeText()));
  if (kept.length === all.length) return;
  const tree = doc.context.obj({ Names: kept.flatMap(({ key, value }) => [key, value]) });
  dictAt(doc.catalog, 'Names')?.set(pdfName('Dests'), doc.context.register(tree));
}
