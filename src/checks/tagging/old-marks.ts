/**
 * Files without tags often keep the numbers of a tree they once had. Left in place, each would stand twice or point at
 * a wrong element. The sequences themselves stay: they may hold a replacement text or a layer.
 */

import { type PDFDocument, type PDFObject, type PDFPage, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { indexOfText } from '../../formats/bytes.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { serializeOperation } from '../../pdf/content/content-write.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { deleteEntries, dictAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import {
  pageResources,
  replaceStreamContent,
  rewriteForms,
  tryDecodeStream,
} from '../../pdf/resources/stream-content.ts';
import { hasContentId, opensArtifact, opensSequence } from '../marked-content.ts';
import { type ContentSpan, drawnName } from './content-spans.ts';

export function contentIdRemovals(ops: readonly ContentOp[]): ContentEdit[] {
  return ops.flatMap((op) => {
    const [tag, properties] = op.operands;
    if (properties?.type !== 'dict' || !hasContentId(op)) return [];
    const entries = properties.entries.filter(([key]) => key !== 'MCID');
    const text = serializeOperation({ operator: 'BDC', operands: [tag, { type: 'dict', entries }] });
    return [{ start: op.start, end: op.end, text }];
  });
}

/** Everywhere but in the pages' own content, which is written anew anyway. */
export function dropOldMarks(doc: PDFDocument): void {
  walkDicts(doc, (dict) => deleteEntries(dict, 'StructParent', 'StructParents', 'MCID'));
  rewriteForms(doc, (content) =>
    indexOfText(content, 'MCID') < 0 ? undefined : spliceContent(content, contentIdRemovals(parseContentOps(content))),
  );
}

/** For an artifact that becomes content. Its end stays where it is. */
export const asContent = ({ start, end }: ContentOp): ContentEdit => ({ start, end, text: '/Span BMC' });

/** What is content as a whole, such as a page that was placed on a sheet, may hold no artifacts. */
export function artifactDropper(doc: PDFDocument): (form: PDFObject | undefined) => void {
  const seen = new Set<PDFObject>();
  const visit = (ref: PDFObject | undefined) => {
    const form = ref instanceof PDFRef && !seen.has(ref) ? doc.context.lookup(ref) : undefined;
    if (!(ref instanceof PDFRef && form instanceof PDFStream && hasName(form.dict, 'Subtype', 'Form'))) return;
    seen.add(ref);
    for (const inner of dictAt(dictAt(form.dict, 'Resources'), 'XObject')?.values() ?? []) visit(inner);
    const content = tryDecodeStream(doc, form);
    const edits = parseContentOps(content ?? new Uint8Array())
      .filter((op) => opensSequence(op) && opensArtifact(op))
      .map(asContent);
    if (content && edits.length > 0) replaceStreamContent(doc, ref, form, spliceContent(content, edits));
  };
  return visit;
}

export function dropInnerArtifacts(page: PDFPage, ops: readonly ContentOp[], spans: readonly ContentSpan[]): void {
  const visit = artifactDropper(page.doc);
  const forms = dictAt(pageResources(page), 'XObject');
  for (const { owner, first, last } of spans)
    if (owner.kind === 'form') for (const op of ops.slice(first, last + 1)) visit(forms?.get(pdfName(drawnName(op))));
}
