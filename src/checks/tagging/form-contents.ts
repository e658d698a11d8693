/** What lies in the forms that an operation draws, however deep. */

import type { PDFDict, PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps, TEXT_SHOW_OPS } from '../../pdf/content/content-ops.ts';
import { dictAt, dictOf, entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { MAX_SEARCH_DEPTH, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { hasContentId, opensArtifact, sequenceWatcher } from '../marked-content.ts';
import { drawnName } from './content-spans.ts';

type Resources = PDFDict | undefined;

/** `counts` isn't asked about what stands inside an artifact, nor about what stands in forms that don't count themselves. */
function formSearch(
  counts: (op: ContentOp, resources: Resources) => boolean,
  formCounts: (form: PDFDict, ops: readonly ContentOp[]) => boolean = () => true,
) {
  /** Read once each, however many pages draw them. */
  const known = new WeakMap<PDFObject, boolean>();
  return function draws(doc: PDFDocument, op: ContentOp, resources: Resources, depth = 0): boolean {
    const form = op.operator === 'Do' ? entryAt(dictAt(resources, 'XObject'), drawnName(op)) : undefined;
    const dict = dictOf(form);
    if (!form || !dict || !hasName(dict, 'Subtype', 'Form') || depth > MAX_SEARCH_DEPTH) return false;
    if (!known.has(form)) {
      // Ends the search in a form that draws itself.
      known.set(form, false);
      const isInArtifact = sequenceWatcher(opensArtifact);
      const own = resourcesOf(dict, resources);
      const ops = parseContentOps(tryDecodeStream(doc, form) ?? new Uint8Array());
      const isCounted = formCounts(dict, ops);
      known.set(
        form,
        ops.some(
          (inner) => !isInArtifact(inner) && ((isCounted && counts(inner, own)) || draws(doc, inner, own, depth + 1)),
        ),
      );
    }
    return known.get(form) === true;
  };
}

export const drawsText = formSearch(({ operator }) => TEXT_SHOW_OPS.has(operator));

/**
 * The ids in a form lead to tags by a number of its own. Some word processors leave it out, and open a mark in a form that
 * they close on the page: such marks count for nothing.
 */
function hasLivingMarks(form: PDFDict, ops: readonly ContentOp[]): boolean {
  const open = ops.reduce(
    (count, { operator }) => count + Number(/^B[MD]C$/.test(operator)) - Number(operator === 'EMC'),
    0,
  );
  return open === 0 && entryAt(form, 'StructParents') !== undefined;
}

/** Whether an operation of the form opens an artifact or tagged content. */
export function opensMark(form: PDFDict, ops: readonly ContentOp[], resources: Resources): (op: ContentOp) => boolean {
  const named = dictAt(resources, 'Properties');
  const isLiving = hasLivingMarks(form, ops);
  return (op) => opensArtifact(op) || (isLiving && hasContentId(op, named));
}

/** Browsers put what is half transparent into a form, with its tags. */
export const drawsTagged = formSearch(
  (op, resources) => hasContentId(op, dictAt(resources, 'Properties')),
  hasLivingMarks,
);
