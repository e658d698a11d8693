/** A copy takes marks along that were never applied, and with them the text they point to. */

import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { redactionMarksOf } from '../redaction/panel/mark-commands.ts';

export function PendingMarks({ doc: { bytes, password } }: DocumentProps) {
  const { value } = useLoaded(() => redactionMarksOf({ bytes, password }), [bytes, password]);
  if (!value?.count) return null;
  return (
    <Note tone="warn">
      Im Dokument sind Schwärzungen markiert, aber nicht angewendet. Der Text darunter bleibt in der Kopie lesbar.
    </Note>
  );
}
