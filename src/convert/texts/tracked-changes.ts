/** Changes that somebody proposed in the text. The PDF shows them as accepted, which whoever reads it has to know. */

import type { Gaps } from '../gaps.ts';
import { allBelow, attribute, child } from '../package/office-package.ts';

function noteChanges(gaps: Gaps, changes: readonly Element[]): void {
  gaps.note('Änderungsmarke', 'der Text zeigt alle Änderungen als angenommen', changes.length);
}

/** A change of several pieces, such as one word in bold, counts once. */
function goesOn(piece: Element): boolean {
  const before = piece.previousElementSibling;
  return before?.localName === piece.localName && attribute(before, 'w:author') === attribute(piece, 'w:author');
}

export function noteWordChanges(gaps: Gaps, body: Element): void {
  const pieces = (['w:ins', 'w:del', 'w:moveTo'] as const).flatMap((name) => allBelow(body, name));
  noteChanges(
    gaps,
    pieces.filter((piece) => /\S/.test(piece.textContent ?? '') && !goesOn(piece)),
  );
}

export function noteOdtChanges(gaps: Gaps, body: Element | undefined): void {
  const regions = allBelow(body, 'text:changed-region');
  noteChanges(
    gaps,
    regions.filter((region) => child(region, 'text:insertion') || child(region, 'text:deletion')),
  );
}
