/** The fixed names that tagged content is judged against. */

import { TEXT_SHOW_OPS } from '../pdf/content/content-ops.ts';

/** The standard structure types of PDF 1.7. */
export const STANDARD_STRUCTURE_TYPES: ReadonlySet<string> = new Set(
  (
    'Document Part Art Sect Div BlockQuote Caption TOC TOCI Index NonStruct Private P H H1 H2 H3 H4 H5 H6 ' +
    'L LI Lbl LBody Table TR TH TD THead TBody TFoot Span Quote Note Reference BibEntry Code Link Annot ' +
    'Ruby RB RT RP Warichu WT WP Figure Formula Form'
  ).split(' '),
);

/** The content operators that put marks on the page. */
export const PAINTING_OPERATORS: ReadonlySet<string> = new Set([
  ...TEXT_SHOW_OPS,
  ...'S s f F f* B B* b b* sh Do BI'.split(' '),
]);

/** The tag that holds an annotation of this subtype. Printer's marks belong in none. */
export function annotationTag(subtype: string | undefined): 'Link' | 'Form' | 'Annot' | undefined {
  if (subtype === 'PrinterMark') return undefined;
  return subtype === 'Link' ? 'Link' : subtype === 'Widget' ? 'Form' : 'Annot';
}
