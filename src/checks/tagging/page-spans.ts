/** Who owns each piece of a page's content, also where its text lies in forms. */

import type { PDFPage } from '@cantoo/pdf-lib';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { dictAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { assignContentSpans, type ContentSpan, drawnName, type SpanOwner } from './content-spans.ts';
import { drawsText } from './form-contents.ts';

/**
 * Beside text of the page's own, a form is taken for a letterhead. Without any, as on a sheet of two pages, the forms
 * are all there is to read.
 */
export function findPageSpans(
  page: PDFPage,
  ops: readonly ContentOp[],
  owners: ReadonlyMap<number, SpanOwner>,
  isDone?: (opening: ContentOp) => boolean,
): ContentSpan[] {
  const resources = pageResources(page);
  const objects = dictAt(resources, 'XObject');
  const imageNames = new Set(
    ops.map(drawnName).filter((name) => name && hasName(dictAt(objects, name), 'Subtype', 'Image')),
  );
  const spans = assignContentSpans(ops, owners, imageNames, isDone);
  if (spans.some(({ owner }) => owner.kind !== 'artifact' && owner.kind !== 'figure')) return spans;
  const withForms = new Map(owners);
  for (const [index, op] of ops.entries())
    if (drawsText(page.doc, op, resources)) withForms.set(index, { kind: 'form', index });
  return withForms.size > owners.size ? assignContentSpans(ops, withForms, imageNames, isDone) : spans;
}
