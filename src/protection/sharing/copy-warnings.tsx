/** What a copy takes along or loses without a sign of it: marks that were never applied, and signatures. */

import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { isSigned } from '../../workspace/documents/file-marks.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { redactionMarksOf } from '../redaction/panel/mark-commands.ts';

export function CopyWarnings({ doc: { bytes, password } }: DocumentProps) {
  const { value } = useLoaded(() => redactionMarksOf({ bytes, password }), [bytes, password]);
  return (
    <>
      {isSigned(bytes) && (
        <Note tone="warn">
          Die Signaturen des Dokuments sind in der Kopie ungültig. Wer sie prüfen soll, braucht das Original.
        </Note>
      )}
      {!!value?.count && (
        <Note tone="warn">
          Im Dokument sind Schwärzungen markiert, aber nicht angewendet. Der Text darunter bleibt in der Kopie lesbar.
        </Note>
      )}
    </>
  );
}
