/**
 * Files without tags often keep the numbers of a tree they once had. Left in place, each would stand twice or point at
 * a wrong element. The sequences themselves stay: they may hold a replacement text or a layer.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { indexOfText } from '../../formats/bytes.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { serializeOperation } from '../../pdf/content/content-write.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { deleteEntries } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { rewriteForms } from '../../pdf/resources/stream-content.ts';
import { hasContentId } from '../marked-content.ts';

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
