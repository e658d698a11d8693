/** Asks how pages are to be cropped: to their content, or by margins. */

import { useState } from 'react';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { pageCountText } from '../page-texts.ts';
import { cropAutomatically, cropMargins } from './crop-commands.ts';
import { parseMargins } from './page-boxes.ts';
import type { PagesDialogProps } from './pages-dialog-props.ts';

/**
 * Lets people choose between detected borders and four margins typed in millimetres, and hands the
 * choice to one of two crop commands. The margins stay in state as typed and are parsed again at
 * every render, so one result decides both whether the form can be sent and what is cut. Sending
 * closes the dialog first and then starts the command through `run`.
 */
const SIDES = [
  ['top', 'Oben (mm)'],
  ['bottom', 'Unten (mm)'],
  ['left', 'Links (mm)'],
  ['right', 'Rechts (mm)'],
] as const;

export function CropDialog({ doc, pages, run, onClose }: PagesDialogProps) {
  const [automatic, setAutomatic] = useState(true);
  const [texts, setTexts] = useState({ top: '10', right: '10', bottom: '10', left: '10' });
  // A falsy result blocks sending, but only while the automatic way is off.
  const margins = parseMargins(texts);
  const crop = () => {
    onClose();
    // The command works on the indices that `run` passes in, not on `pages`, which here only gives
    // the count for the description.
    if (automatic) run((present) => cropAutomatically(doc.id, present));
    else if (margins) run((pageIndices) => cropMargins(doc.id, { pageIndices, margins }));
  };
  return (
    <FormDialog
      width="sm"
      title="Zuschneiden"
      description={`Schneidet ${pageCountText(pages.length)} zu. Was außerhalb liegt, bleibt in der Datei und kommt mit Rückgängig zurück.`}
      submitLabel="Zuschneiden"
      canSubmit={automatic || !!margins}
      onSubmit={crop}
      onClose={onClose}
    >
      <Checkbox
        checked={automatic}
        onChange={setAutomatic}
        hint="Weiße Ränder und dunkle Kanten vom Scannen werden entfernt."
      >
        Ränder automatisch erkennen
      </Checkbox>
      <fieldset disabled={automatic} aria-label="Ränder in Millimetern" className="grid grid-cols-2 gap-3">
        {SIDES.map(([side, label]) => (
          <TextField
            key={side}
            label={label}
            inputMode="decimal"
            value={texts[side]}
            onChange={({ target }) => setTexts({ ...texts, [side]: target.value })}
          />
        ))}
      </fieldset>
    </FormDialog>
  );
}
