/** The edit tool's panel: what a click on a page does. */

import { Checkbox } from '../ui/checkbox.tsx';
import { SegmentedControl } from '../ui/segmented-control.tsx';
import { type EditToolValues, editToolStore } from './edit-tool-store.ts';

const MODES: { value: EditToolValues['mode']; label: string; hint: string }[] = [
  {
    value: 'text',
    label: 'Text bearbeiten',
    hint: 'Auf eine Zeile klicken und überschreiben. Enter übernimmt, Esc bricht ab. Der alte Text wird aus der Seite entfernt, nicht überdeckt.',
  },
  {
    value: 'add',
    label: 'Text hinzufügen',
    hint: 'Auf die Stelle klicken, an der der Text beginnen soll, und schreiben. Umschalt und Enter beginnt eine neue Zeile.',
  },
];

export function EditPanel() {
  const { mode, paragraph, set } = editToolStore();
  return (
    <div className="flex flex-col gap-4 p-4">
      <SegmentedControl label="Bearbeiten" value={mode} onChange={(chosen) => set({ mode: chosen })} options={MODES} />
      <p className="text-label text-muted">{MODES.find(({ value }) => value === mode)?.hint}</p>
      {mode === 'text' && (
        <Checkbox
          checked={paragraph}
          onChange={(checked) => set({ paragraph: checked })}
          hint="Der neue Text bricht in der Breite des alten Absatzes um. Strg und Enter übernimmt."
        >
          Ganzen Absatz bearbeiten
        </Checkbox>
      )}
    </div>
  );
}
