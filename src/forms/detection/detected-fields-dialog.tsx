/** Shows what the search for fields has found, and makes fields of what stays ticked. */

import { useState } from 'react';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { notify } from '../../ui/notify.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { FIELD_KINDS, fieldTitle } from '../fields/field-tables.ts';
import { writeNewFields } from '../fields/write-new-fields.ts';
import type { DetectedField } from './detect-fields.ts';

/**
 * The set drops the reason where it reads the same as the kind's label, so the hint doesn't say it
 * twice. Each detected kind needs an entry in `FIELD_KINDS`, or reading its label throws while the
 * list is drawn.
 */
function captionOf({ kind, reason }: DetectedField): string {
  return [...new Set([FIELD_KINDS.find((entry) => entry.kind === kind)!.label, reason])].join(', ');
}

interface DetectedFieldsDialogProps {
  doc: OpenDocument;
  /**
   * Ticks belong to finds by position, so order and length must stay the same while the dialog is
   * open.
   */
  found: DetectedField[];
  onClose: () => void;
}

export function DetectedFieldsDialog({ doc, found, onClose }: DetectedFieldsDialogProps) {
  // Runs on the first render only: everything starts ticked, and a later `found` would not reset
  // the ticks.
  const [ticks, setTicks] = useState(() => found.map(() => true));
  const chosen = found.filter((_, index) => ticks[index]);
  const hasFinds = found.length > 0;
  // One find with a label is enough for the first sentence.
  const names = found.some(({ label }) => label)
    ? 'Benannt nach der Beschriftung daneben.'
    : 'Eine Beschriftung war nicht zu lesen. Bei Scans holt die Texterkennung das nach, wenn sie vorher läuft.';

  // Closes before the writing starts. `chosen` comes from the render that was submitted, so it
  // still holds after that: 12 finds with 3 unticked write 9.
  const create = async () => {
    onClose();
    const isDone = await writeNewFields(doc.id, { label: 'Felder anlegen', fields: chosen });
    if (isDone) notify.ok(`${chosen.length} Felder angelegt.`);
  };

  // Without finds `chosen` is empty too, so nothing can be submitted, just as when every tick is
  // removed.
  return (
    <FormDialog
      title={hasFinds ? `${found.length} Felder gefunden` : 'Keine Felder gefunden'}
      description={
        hasFinds
          ? `Erkannt an Schreiblinien, Unterstrichen, Rahmen und Kästchen. ${names}`
          : 'Auf diesen Seiten gibt es keine Linien, Rahmen oder Kästchen, die nach Formularfeldern aussehen.'
      }
      submitLabel={hasFinds ? `${chosen.length} anlegen` : undefined}
      canSubmit={chosen.length > 0}
      onSubmit={create}
      onClose={onClose}
    >
      {hasFinds && (
        <VirtualList label="Gefundene Felder" items={found} keyOf={({ name }) => name} rowHeight={46}>
          {(field, index) => (
            <Checkbox
              checked={ticks[index]}
              hint={captionOf(field)}
              onChange={(isTicked) => setTicks(ticks.with(index, isTicked))}
            >
              <span className="mr-1 text-muted tabular-nums">{`Seite ${field.page + 1}`}</span>{' '}
              <span className="wrap-anywhere">{fieldTitle(field)}</span>
            </Checkbox>
          )}
        </VirtualList>
      )}
    </FormDialog>
  );
}
