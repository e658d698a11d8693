/** Shown before a document goes out in which text was only cropped away. */

import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Note } from '../../ui/controls/note.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { hasCroppedText } from './cropped-text.ts';

export function CroppedTextNote({ doc: { bytes, password } }: DocumentProps) {
  // The loader reads both the bytes and the password, so both are dependencies; without one of
  // them, a change to it would leave the old answer standing.
  const { value: isCropped } = useLoaded(
    () => pdfDocumentCache(bytes, password).then(hasCroppedText),
    [bytes, password],
  );
  // React draws nothing for false or undefined, so the note appears only after a positive answer.
  return (
    isCropped && (
      <Note tone="warn">
        Auf zugeschnittenen Seiten steht noch Text außerhalb des sichtbaren Teils. Wer die Datei bekommt, kann ihn
        wieder zeigen. Er geht erst, wenn auf der Seite etwas geschwärzt wird.
      </Note>
    )
  );
}
