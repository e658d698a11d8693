/** The part of the forms panel that works on what the fields hold. */

import { Eraser, Layers2, Sheet } from 'lucide-react';
import { Button } from '../../ui/controls/button.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { editForm } from '../edit-form.ts';
import { flattenForm } from '../fields/remove-fields.ts';
import { clearForm } from '../fields/whole-form.ts';

async function askAndFlatten(documentId: string): Promise<void> {
  const answer = await askConfirm(
    'Formular abflachen?',
    'Die Werte werden fester Seiteninhalt; die Felder lassen sich danach nicht mehr ausfüllen.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'flatten', label: 'Abflachen', variant: 'primary' },
    ],
  );
  if (answer === 'flatten') await editForm(documentId, 'Formular abflachen', flattenForm);
}

export function FormDataSection({ doc }: DocumentProps) {
  return (
    <PanelSection title="Formulardaten">
      <div className="grid grid-cols-2 gap-2">
        <Button
          size="sm"
          icon={<Eraser aria-hidden />}
          onClick={() => void editForm(doc.id, 'Formular zurücksetzen', clearForm)}
        >
          Zurücksetzen
        </Button>
        <Button size="sm" icon={<Layers2 aria-hidden />} onClick={() => void askAndFlatten(doc.id)}>
          Abflachen
        </Button>
      </div>
      <Button size="sm" icon={<Sheet aria-hidden />} onClick={() => dialogStore.getState().open('responses')}>
        Antworten sammeln
      </Button>
    </PanelSection>
  );
}
