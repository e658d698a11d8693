/** Other programs can lock a comment. The person is asked before such a one changes, once for each. */

import type { PDFDict } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import { GivenUpError } from '../../workspace/documents/document-task.ts';
import { textOf } from '../appearances/annotation-entries.ts';
import { annotationName } from '../builders/annotation-names.ts';

/** The engine offers none of these for changing on the page either; see `scripts/engine-comments.mjs`. */
const LOCKS = ANNOT_FLAGS.readOnly | ANNOT_FLAGS.locked | ANNOT_FLAGS.lockedContents;

const unlocked = new Set<string>();

/** Ends the task when the person leaves it as it is. */
export async function confirmLockedChange(documentId: string, pageIndex: number, annot: PDFDict): Promise<void> {
  const key = `${documentId} ${annotationName(annot, pageIndex)}`;
  if (!(annotFlags(annot) & LOCKS) || unlocked.has(key)) return;
  const author = textOf(annot, 'T').trim();
  const whose = `${author ? `von ${author} ` : ''}auf Seite ${pageIndex + 1}`;
  const answer = await askConfirm(
    'Gesperrten Kommentar ändern?',
    `Der Kommentar ${whose} ist gegen Änderungen gesperrt.`,
    [
      { key: 'leave', label: 'Abbrechen', variant: 'ghost' },
      { key: 'change', label: 'Trotzdem ändern', variant: 'danger' },
    ],
  );
  if (answer !== 'change') throw new GivenUpError();
  unlocked.add(key);
}
