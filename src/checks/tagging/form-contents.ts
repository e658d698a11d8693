/** What lies in the forms that an operation draws, however deep. */

import type { PDFDict, PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { dictAt, dictOf, entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { MAX_FORM_DEPTH, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { hasContentId, opensArtifact, sequenceWatcher } from '../marked-content.ts';
import { PAINTING_OPERATORS, TEXT_SHOW_OPS } from '../structure-tables.ts';
import { drawnName } from './content-spans.ts';

type Resources = PDFDict | undefined;

/** `counts` isn't asked about what stands inside an artifact. */
function formSearch(counts: (op: ContentOp, resources: Resources) => boolean) {
  /** Read once each, however many pages draw them. */
  const known = new WeakMap<PDFObject, boolean>();
  return function draws(doc: PDFDocument, op: ContentOp, resources: Resources, depth = 0): boolean {
    const form = op.operator === 'Do' ? entryAt(dictAt(resources, 'XObject'), drawnName(op)) : undefined;
    const dict = dictOf(form);
    if (!form || !dict || !hasName(dict, 'Subtype', 'Form') || depth > MAX_FORM_DEPTH) return false;
    if (!known.has(form)) {
      // Ends the search in a form that draws itself.
      known.set(form, false);
      const isInArtifact = sequenceWatcher(opensArtifact);
      const own = resourcesOf(dict, resources);
      const ops = parseContentOps(tryDecodeStream(doc, form) ?? new Uint8Array());
      known.set(
        form,
        ops.some((inner) => !isInArtifact(inner) && (counts(inner, own) || draws(doc, inner, own, depth + 1))),
      );
    }
    return known.get(form) === true;
  };
}

export const drawsText = formSearch(({ operator }) => TEXT_SHOW_OPS.has(operator));

/** Browsers put what is half transparent into a form, with its tags. */
export const drawsTagged = formSearch((op, resources) => hasContentId(op, dictAt(resources, 'Properties')));

/** A form with tags is loose when something in it has none. */
export function isLoose(doc: PDFDocument, op: ContentOp, resources: Resources, depth = 0): boolean {
  if (!PAINTING_OPERATORS.has(op.operator)) return false;
  if (!drawsTagged(doc, op, resources)) return true;
  const form = entryAt(dictAt(resources, 'XObject'), drawnName(op));
  const own = resourcesOf(dictOf(form)!, resources);
  const named = dictAt(own, 'Properties');
  const isMarked = sequenceWatcher((inner) => opensArtifact(inner) || hasContentId(inner, named));
  return (
    depth < MAX_FORM_DEPTH &&
    parseContentOps(tryDecodeStream(doc, form) ?? new Uint8Array()).some(
      (inner) => !isMarked(inner) && isLoose(doc, inner, own, depth + 1),
    )
  );
}
