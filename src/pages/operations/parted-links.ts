/** Links between pages that don't stay in one document. */

import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { hasName } from '../../pdf/objects/dict-entries.ts';
import { destinationResolver, linkDestination } from '../../pdf/outline/destinations.ts';

/** How many of them are missing in new documents made of `parts`, which are page indices. */
export function countPartedLinks(doc: PDFDocument, parts: readonly (readonly number[])[]): number {
  const pages = doc.getPages();
  const all = new Set<PDFObject | undefined>(pages.map(({ ref }) => ref));
  const resolveDestination = destinationResolver(doc);
  const targets = (index: number) =>
    pageAnnots(pages[index])
      .filter((annot) => hasName(annot, 'Subtype', 'Link'))
      .map((link) => resolveDestination(linkDestination(doc, link))?.get(0));
  return parts.reduce((count, part) => {
    const together = new Set<PDFObject | undefined>(part.map((index) => pages[index].ref));
    if (together.size === all.size) return count;
    return count + part.flatMap(targets).filter((page) => all.has(page) && !together.has(page)).length;
  }, 0);
}
