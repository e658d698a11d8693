/** Scans whose only text was added to them, such as a note that they are paid: the text of the paper is missing all the same. */

import { type PDFDict, type PDFDocument, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { dictAt, hasName } from '../objects/dict-entries.ts';
import { pageResources } from '../resources/stream-content.ts';
import { parseContentOps, TEXT_SHOW_OPS } from './content-ops.ts';
import { findMarkedSpans } from './marked-spans.ts';
import { readPageContent } from './page-content.ts';
import { picturedText } from './pictured-text.ts';
import { STAMP_MARKER_KEY } from './stamp-markers.ts';

function drawsForms(resources: PDFDict | undefined): boolean {
  const forms = dictAt(resources, 'XObject')?.values() ?? [];
  return forms.some((value) => {
    const form = resources?.context.lookup(value);
    return (
      form instanceof PDFStream &&
      hasName(form.dict, 'Subtype', 'Form') &&
      !!dictAt(dictAt(form.dict, 'Resources'), 'Font')
    );
  });
}

/** Apart from what this program has written onto it: texts, page numbers, headers. */
function showsText(doc: PDFDocument, page: PDFPage): boolean {
  const ops = parseContentOps(readPageContent(doc, page));
  const isOwn = (entries: readonly [string, unknown][]) =>
    entries.some(([key]) => key === STAMP_MARKER_KEY) || undefined;
  const own = findMarkedSpans(ops, isOwn);
  const isAdded = (start: number) => own.some((span) => start >= span.start && start < span.end);
  return ops.some(({ operator, start }) => TEXT_SHOW_OPS.has(operator) && !isAdded(start));
}

export function isScanWithoutText(doc: PDFDocument, page: PDFPage): boolean {
  try {
    return picturedText(doc, page) === 'bare' && !drawsForms(pageResources(page)) && !showsText(doc, page);
  } catch (error) {
    console.warn(error);
    return false;
  }
}
