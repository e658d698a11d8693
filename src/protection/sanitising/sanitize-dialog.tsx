/** Asks what is to be removed from the open document, and removes it as one undoable step. */

import { useState } from 'react';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { notify } from '../../ui/notify.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { replaceSessionRecord } from '../../workspace/documents/recovery/session.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { LostCalculationsNote } from '../../workspace/tools/lost-calculations-note.tsx';
import { LostInvoiceNote } from '../../workspace/tools/lost-invoice-note.tsx';
import {
  cleanDocument,
  DEFAULT_SANITIZE_OPTIONS,
  describeSanitized,
  type SanitizeOptions,
} from './sanitize-document.ts';
import { StayingTextNotes } from './staying-text-notes.tsx';

/**
 * Gives the order of the rows on screen. The compiler checks that each key is an option, not that
 * each option has a row; one without a row would keep its default, as nothing else here sets it.
 */
const SANITIZE_OPTION_ROWS: readonly [key: keyof SanitizeOptions, label: string, hint: string][] = [
  ['metadata', 'Metadaten', 'Titel, Autor, Programm, XMP, Prüfrunde'],
  ['javascript', 'Skripte', 'JavaScript in Dokument, Links und Feldern'],
  ['attachments', 'Anlagen', 'Eingebettete Dateien'],
  ['hiddenLayers', 'Ausgeblendete Ebenen', 'Inhalte, die nur versteckt sind'],
  ['comments', 'Kommentare', 'Notizen, Markierungen, Stempel'],
  ['thumbnails', 'Vorschaubilder', 'Gespeicherte Seitenminiaturen'],
];

/**
 * The report is filled inside the edit and read after it. If `editDocument` gives nothing back,
 * there is neither a message nor a new session record.
 */
async function sanitizeOpenDocument(documentId: string, options: SanitizeOptions): Promise<void> {
  let report = '';
  const done = await editDocument(documentId, 'Bereinigen', async (doc) => {
    report = describeSanitized(await cleanDocument(doc, options));
  });
  if (!done) return;
  notify.ok(report);
  // Not awaited, so the function ends without waiting for the record.
  void replaceSessionRecord(documentId);
}

/**
 * The ticks live in one options object. Each change copies it with a single key replaced, so the
 * shared defaults are never altered, and the notes on lost invoices and calculations come and go
 * with the tick they belong to.
 */
export function SanitizeDialog({ doc, onClose }: DocumentProps & { onClose: () => void }) {
  const [options, setOptions] = useState(DEFAULT_SANITIZE_OPTIONS);
  const sanitize = () => {
    // The dialog closes before the work starts. The removal goes on without it, with the options
    // as ticked at that moment, and reports through `notify` instead of through state.
    onClose();
    void sanitizeOpenDocument(doc.id, options);
  };
  return (
    <FormDialog
      title="Dokument bereinigen"
      description="Entfernt, was ein Dokument neben dem Sichtbaren mitträgt, bevor es nach außen geht."
      submitLabel="Bereinigen"
      onSubmit={sanitize}
      onClose={onClose}
    >
      <div className="grid gap-x-4 gap-y-1 sm:grid-cols-2">
        {SANITIZE_OPTION_ROWS.map(([key, label, hint]) => (
          <Checkbox
            key={key}
            hint={hint}
            checked={options[key]}
            onChange={(on) => setOptions({ ...options, [key]: on })}
          >
            {label}
          </Checkbox>
        ))}
      </div>
      {options.attachments && (
        <LostInvoiceNote doc={doc}>
          Danach ist das Dokument keine E-Rechnung mehr: Ihre XML-Datei geht mit den Anlagen verloren. Ohne das Häkchen
          bei „Anlagen“ bleibt sie.
        </LostInvoiceNote>
      )}
      {options.javascript && (
        <LostCalculationsNote doc={doc}>Ohne das Häkchen bei „Skripte“ bleibt beides.</LostCalculationsNote>
      )}
      <StayingTextNotes doc={doc} />
    </FormDialog>
  );
}
