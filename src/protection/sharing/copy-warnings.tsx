/** What a copy takes along or loses without a sign of it: comments, marks that were never applied, and signatures. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { entryAt, nameAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { isSigned } from '../../workspace/documents/file-marks.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { redactionMarksOf } from '../redaction/panel/mark-commands.ts';
import { CroppedTextNote } from '../sanitising/cropped-text-note.tsx';
import { allAnnots } from '../sanitising/erase-annotations.ts';

/** What they say stands on the page itself, or is no comment. */
const IN_SIGHT = ['FreeText', 'Stamp', 'Link', 'Widget', 'Redact', 'Popup', 'FileAttachment'];

const hasComments = (doc: PDFDocument) =>
  allAnnots(doc).some(
    (annot) => !IN_SIGHT.includes(nameAt(annot, 'Subtype') ?? '') && decodePdfText(entryAt(annot, 'Contents')).trim(),
  );

export function CopyWarnings({ doc }: DocumentProps) {
  const { bytes, password } = doc;
  const { value } = useLoaded(() => redactionMarksOf({ bytes, password }), [bytes, password]);
  const { value: isCommented } = useLoaded(
    () => pdfDocumentCache(bytes, password).then(hasComments),
    [bytes, password],
  );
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
      {isCommented && (
        <Note tone="warn">
          Die Kommentare des Dokuments bleiben in der Kopie lesbar, mit den Namen derer, die sie geschrieben haben.
          „Dokument bereinigen“ entfernt sie.
        </Note>
      )}
      <CroppedTextNote doc={doc} />
    </>
  );
}
