/**
 * Text that lies in a form of its own, such as half transparent text, is read where it stands. What is drawn on the next
 * page as well is a letterhead or a background, and what holds no sentence names a sender or the parts of a drawing.
 */

import type { PDFDict, PDFObject, PDFPage } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { findPlacedForms, type PlacedForm } from '../../pdf/content/placed-forms.ts';
import { interpretTextRuns, type TextRun } from '../../pdf/content/text-runs.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { MAX_FORM_DEPTH, pageResources, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import type { PageBlock } from '../../pdf/text/page-blocks.ts';
import type { SpanOwner } from './content-spans.ts';
import { drawsText } from './form-contents.ts';

function runsIn(page: PDFPage, { form, matrix }: PlacedForm, outer: PDFDict | undefined, depth = 0): TextRun[] {
  const resources = resourcesOf(form.dict, outer);
  const ops = parseContentOps(tryDecodeStream(page.doc, form) ?? new Uint8Array());
  const inner = depth < MAX_FORM_DEPTH ? findPlacedForms(resources, ops, matrix) : [];
  return [
    ...interpretTextRuns(ops, pageFontResolver(page.doc, page, resources), matrix),
    ...inner.flatMap((placed) => runsIn(page, placed, resources, depth + 1)),
  ];
}

/** The forms of a page by the index of the operation that draws them. */
export type FormOwners = (
  blocks: readonly Pick<PageBlock, 'text'>[],
  blockOf: (run: TextRun) => number,
) => [number, SpanOwner][];

const SENTENCE = /(?:\p{L}{2,}[,;]?\s+){5}/u;

/** A page is read a second time only where a neighbour draws forms with text. */
export function formOwnersIn(pages: readonly PDFPage[]): (pageIndex: number, ops: readonly ContentOp[]) => FormOwners {
  const drawn = new Map<PDFPage, ReadonlySet<PDFObject>>();
  const drawnOn = (page: PDFPage | undefined): ReadonlySet<PDFObject> => {
    if (!page) return new Set();
    const placed = () => findPlacedForms(pageResources(page), parseContentOps(readPageContent(page.doc, page)));
    const known = drawn.get(page) ?? new Set(placed().map(({ entry }) => entry));
    drawn.set(page, known);
    return known;
  };
  return (pageIndex, ops) => (blocks, blockOf) => {
    const page = pages[pageIndex];
    const resources = pageResources(page);
    const withText = findPlacedForms(resources, ops).filter(({ op }) => drawsText(page.doc, op, resources));
    return withText.flatMap((placed): [number, SpanOwner][] => {
      const found = runsIn(page, placed, resources)
        .map(blockOf)
        .filter((block) => block >= 0);
      const isRepeated = () => [-1, 1].some((step) => drawnOn(pages[pageIndex + step]).has(placed.entry));
      const [index, position] = [ops.indexOf(placed.op), Math.min(...found)];
      const block = found.every((one) => one === position) ? position : undefined;
      if (!found.some((one) => SENTENCE.test(blocks[one].text)) || isRepeated()) return [];
      return [[index, { kind: 'form', index, position, block }]];
    });
  };
}
