/** Who owns each piece of a page's content, also where its text lies in forms. */

import type { PDFDict, PDFDocument, PDFObject, PDFPage } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { dictAt, dictOf, entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { MAX_FORM_DEPTH, pageResources, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { opensArtifact, sequenceWatcher } from '../marked-content.ts';
import { TEXT_SHOW_OPS } from '../structure-tables.ts';
import { assignContentSpans, type ContentSpan, drawnName, type SpanOwner } from './content-spans.ts';

/** Read once each, however many pages draw them. */
const formsWithText = new WeakMap<PDFObject, boolean>();

function drawsText(doc: PDFDocument, op: ContentOp, resources: PDFDict | undefined, depth = 0): boolean {
  const form = op.operator === 'Do' ? entryAt(dictAt(resources, 'XObject'), drawnName(op)) : undefined;
  const dict = dictOf(form);
  if (!form || !dict || !hasName(dict, 'Subtype', 'Form') || depth > MAX_FORM_DEPTH) return false;
  if (!formsWithText.has(form)) {
    // Ends the search in a form that draws itself.
    formsWithText.set(form, false);
    const isInArtifact = sequenceWatcher(opensArtifact);
    const showsText = (inner: ContentOp) =>
      TEXT_SHOW_OPS.has(inner.operator) || drawsText(doc, inner, resourcesOf(dict, resources), depth + 1);
    const ops = parseContentOps(tryDecodeStream(doc, form) ?? new Uint8Array());
    formsWithText.set(
      form,
      ops.some((inner) => !isInArtifact(inner) && showsText(inner)),
    );
  }
  return formsWithText.get(form) === true;
}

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
