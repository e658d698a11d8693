/** What a copy takes along or loses without a sign of it: comments, marks that were never applied, and signatures. */

import { Note } from '../../ui/controls/note.tsx';
import { isSigned } from '../../workspace/documents/file-marks.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { StayingTextNotes } from '../sanitising/staying-text-notes.tsx';

export function CopyWarnings({ doc }: DocumentProps) {
  return (
    <>
      {isSigned(doc.bytes) && (
        <Note tone="warn">
          Die Signaturen des Dokuments sind in der Kopie ungültig. Wer sie prüfen soll, braucht das Original.
        </Note>
      )}
      <StayingTextNotes doc={doc} />
    </>
  );
}
