/** The last question before marked content is removed for good. */

import { useState } from 'react';
import { stampCountOf } from '../../../editing/marks/stamp-count.ts';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { FormDialog } from '../../../ui/controls/form-dialog.tsx';
import { Note } from '../../../ui/controls/note.tsx';
import { useLoaded } from '../../../ui/use-loaded.ts';
import { hasByteRange } from '../../../workspace/documents/file-marks.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { keptFilesNote } from './kept-files.ts';
import { lostStructureNote } from './lost-structure.ts';
import { redactDocument } from './redact-document.ts';

/**
 * Collects the two choices and warns of side effects before `redactDocument` runs. Each warning
 * shows only if it applies to this document; the notes for attachments and structure are empty
 * strings otherwise, which render nothing.
 */
export function ApplyRedactionsDialog({ doc, onClose }: DocumentProps & { onClose: () => void }) {
  const [metadata, setMetadata] = useState(true);
  const [log, setLog] = useState(true);
  // The initialiser runs once per opened dialog, so the bytes aren't searched again whenever a
  // checkbox changes.
  const [isSigned] = useState(() => hasByteRange(doc.bytes));
  // Both notes need the parsed document, so they arrive after the first render. They depend on the
  // bytes and the password, and are worked out anew when either changes.
  const lostStructure = useLoaded(() => lostStructureNote(doc), [doc.bytes, doc.password]).value;
  const keptFiles = useLoaded(() => keptFilesNote(doc), [doc.bytes, doc.password]).value;
  const hasWatermark = stampCountOf(doc, 'Watermark') > 0;
  // The dialog closes first and doesn't wait for the redaction, so nothing that happens during it
  // can be shown here. The document is passed by its id, not as the `doc` of this render.
  const apply = () => {
    onClose();
    void redactDocument(doc.id, { metadata, log });
  };
  // The form is submitted with whatever the boxes say at that moment; both start ticked, so
  // removing metadata and writing the log have to be declined.
  return (
    <FormDialog
      title="Schwärzungen anwenden?"
      description="Inhalte unter den Markierungen werden endgültig entfernt. Betroffene Seiten werden als Bild mit durchsuchbarem Text neu aufgebaut. Rückgängig geht nur, solange das Dokument offen ist."
      submitLabel="Endgültig schwärzen"
      danger
      onSubmit={apply}
      onClose={onClose}
    >
      <div className="flex flex-col gap-2">
        <Checkbox
          checked={metadata}
          onChange={setMetadata}
          hint="Titel, Autor, Programm und XMP-Daten können Namen enthalten."
        >
          Metadaten entfernen
        </Checkbox>
        <Checkbox
          checked={log}
          onChange={setLog}
          hint="Für Akteneinsicht und Auskunft nach DSGVO. Enthält keine geschwärzten Inhalte."
        >
          Schwärzungsprotokoll erstellen
        </Checkbox>
        {hasWatermark && (
          <Note tone="warn">
            Auf geschwärzten Seiten gehört das Wasserzeichen danach zum Bild und lässt sich nicht mehr entfernen.
          </Note>
        )}
        {keptFiles && <Note tone="warn">{keptFiles}</Note>}
        {lostStructure && <Note tone="warn">{lostStructure}</Note>}
        {isSigned && (
          <Note tone="warn">
            Die Signaturen des Dokuments sind in der geschwärzten Fassung ungültig. Nennt eine von ihnen Geschwärztes,
            fehlt sie dort.
          </Note>
        )}
      </div>
    </FormDialog>
  );
}
