/** Other programs can lock a comment. The person is asked before such a one changes, once for each, also when it only goes along with another. */

import type { PDFDict } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { hasName } from '../../pdf/objects/dict-entries.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import { GivenUpError } from '../../workspace/documents/document-task.ts';
import { textOf } from '../appearances/annotation-entries.ts';
import { annotationName } from '../builders/annotation-names.ts';

/** The engine offers none of these for changing on the page either; see `scripts/engine-comments.mjs`. */
const LOCKS = ANNOT_FLAGS.readOnly | ANNOT_FLAGS.locked | ANNOT_FLAGS.lockedContents;

/** Pop-ups only show what the comment says. */
export const isLocked = (annot: PDFDict) => !hasName(annot, 'Subtype', 'Popup') && (annotFlags(annot) & LOCKS) !== 0;

const unlocked = new Set<string>();

/** What is locked and what only answers or belongs to the one that the person chose. */
function describeLocked(pageIndex: number, locked: readonly PDFDict[], chosen: PDFDict): string {
  const onPage = `auf Seite ${pageIndex + 1}`;
  const authors = [...new Set(locked.map((annot) => textOf(annot, 'T').trim()).filter(Boolean))];
  const whose = authors.length > 0 ? `von ${authors.join(', ')} ` : '';
  if (locked.includes(chosen) && locked.length === 1)
    return `Der Kommentar ${whose}${onPage} ist gegen Änderungen gesperrt.`;
  const what = locked.length === 1 ? 'ist ein Teil' : `sind ${locked.length} Teile`;
  return `An diesem Kommentar ${onPage} ${what} ${whose}gegen Änderungen gesperrt, etwa eine Antwort.`;
}

/** `annots` are all that would change, first the one that the person chose. Ends the task when they leave it as it is. */
export async function confirmLockedChange(
  documentId: string,
  pageIndex: number,
  annots: readonly PDFDict[],
): Promise<void> {
  const keyOf = (annot: PDFDict) => `${documentId} ${annotationName(annot, pageIndex)}`;
  const locked = annots.filter((annot) => isLocked(annot) && !unlocked.has(keyOf(annot)));
  if (locked.length === 0) return;
  const answer = await askConfirm('Gesperrten Kommentar ändern?', describeLocked(pageIndex, locked, annots[0]), [
    { key: 'leave', label: 'Abbrechen', variant: 'ghost' },
    { key: 'change', label: 'Trotzdem ändern', variant: 'danger' },
  ]);
  if (answer !== 'change') throw new GivenUpError();
  for (const annot of locked) unlocked.add(keyOf(annot));
}
