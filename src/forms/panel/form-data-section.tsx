/** The part of the forms panel that works on what the fields hold. */

import { Copy, Download, Eraser, Layers2, Sheet, Upload } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { Menu, MenuContent, MenuItem, MenuTrigger } from '../../ui/controls/menu.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { notify } from '../../ui/notify.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { exportFormData, importFormData } from '../exchange/form-data-commands.ts';
import { FORM_DATA_FORMATS, type FormDataFormat } from '../exchange/write-form-data.ts';
import { reportCut } from '../fields/cut-texts.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import { listFieldNames } from '../fields/field-names.ts';
import { takeFormStep } from '../form-steps.ts';
import { MailMergeDialog } from '../mail-merge/mail-merge-dialog.tsx';
import { type MergeTable, pickMergeTable } from '../mail-merge/pick-merge-table.ts';
import type { FieldRules } from '../rules/field-rules.ts';

/**
 * Flattening starts only with the answer "flatten". Any other outcome of the question leaves the
 * document as it is.
 */
async function askAndFlatten(documentId: string): Promise<void> {
  const answer = await askConfirm(
    'Formular abflachen?',
    'Die Werte werden fester Seiteninhalt; die Felder lassen sich danach nicht mehr ausfüllen.',
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'flatten', label: 'Abflachen', variant: 'primary' },
    ],
  );
  // Compare with the key itself, not just for some answer: "cancel" is a non-empty string and
  // would pass as true.
  if (answer === 'flatten') await takeFormStep(documentId, { step: 'flatten' }, reportCut);
}

/**
 * Handed to the "clear" step as its callback, which passes the names of the fields that were left
 * alone. With no such names it stays silent, so an ordinary reset brings no message.
 */
function reportKept(names: readonly string[]): void {
  if (names.length > 0) notify.info(`Schreibgeschützte Felder behalten ihren Inhalt: ${listFieldNames(names)}.`);
}

/**
 * Both come from the same reading of the form in the panel. The rules are keyed by field name, and
 * a field without an entry has none.
 */
interface FormDataSectionProps extends DocumentProps {
  fields: readonly FieldInfo[];
  rules: ReadonlyMap<string, FieldRules>;
}

/**
 * Most buttons hand their work straight to a command and keep nothing here. Filling in series is
 * the exception: it first needs a table, and that table is the one piece of state in this section.
 */
export function FormDataSection({ doc, fields, rules }: FormDataSectionProps) {
  // The table doubles as the switch for the dialog: it is mounted while there is one, and
  // undefined takes it away.
  const [table, setTable] = useState<MergeTable>();
  const close = () => setTable(undefined);
  // Serves both the button and the wish for another table from within the open dialog, so it has
  // to work with and without a table already set.
  const startMerge = () => {
    // Takes the old dialog down before the picking begins. The next table then meets a newly
    // mounted dialog, with no state left over from the table before.
    close();
    // The dialog opens when the pick resolves with a table. If it resolves with undefined, the
    // section simply stays without a dialog.
    void pickMergeTable(fields).then(setTable);
  };
  return (
    <PanelSection title="Formulardaten">
      <div className="grid grid-cols-2 gap-2">
        <Menu>
          <MenuTrigger>
            <Button size="sm" icon={<Download aria-hidden />}>
              Exportieren
            </Button>
          </MenuTrigger>
          <MenuContent>
            {Object.entries(FORM_DATA_FORMATS).map(([format, { label }]) => (
              <MenuItem key={format} onSelect={() => void exportFormData(doc, format as FormDataFormat)}>
                {label}
              </MenuItem>
            ))}
          </MenuContent>
        </Menu>
        <Button size="sm" icon={<Upload aria-hidden />} onClick={() => void importFormData(doc.id)}>
          Einlesen
        </Button>
        <Button
          size="sm"
          icon={<Eraser aria-hidden />}
          onClick={() => void takeFormStep(doc.id, { step: 'clear' }, reportKept)}
        >
          Zurücksetzen
        </Button>
        <Button size="sm" icon={<Layers2 aria-hidden />} onClick={() => void askAndFlatten(doc.id)}>
          Abflachen
        </Button>
      </div>
      <Button size="sm" icon={<Copy aria-hidden />} onClick={startMerge}>
        Serienausfüllen
      </Button>
      <Button size="sm" icon={<Sheet aria-hidden />} onClick={() => dialogStore.getState().open('responses')}>
        Antworten sammeln
      </Button>
      <Hint>
        Ein Formular je Zeile einer Tabelle ausfüllen, oder ausgefüllte Formulare zu einer Tabelle zusammenführen.
      </Hint>
      {table && (
        <MailMergeDialog
          doc={doc}
          fields={fields}
          rules={rules}
          table={table}
          onClose={close}
          onOtherTable={startMerge}
        />
      )}
    </PanelSection>
  );
}
