/** How text that is written next looks, or the whole toolbar of the text that is open now. */

import { Bold, Italic } from 'lucide-react';
import { useId } from 'react';
import { Checkbox } from '../ui/controls/checkbox.tsx';
import { ColorSwatches } from '../ui/controls/color-swatches.tsx';
import { GroupLabel } from '../ui/controls/field.tsx';
import { Hint } from '../ui/controls/hint.tsx';
import { IconButton } from '../ui/controls/icon-button.tsx';
import { SelectField } from '../ui/controls/labelled-choice.tsx';
import { BoundedNumberField } from '../ui/controls/number-field.tsx';
import { PanelSection } from '../ui/controls/panel-section.tsx';
import { forPointer, isTouchScreen } from '../ui/taps.ts';
import { EDIT_TEXT_COLORS, LARGEST_NEW_TEXT, SMALLEST_NEW_TEXT, USUAL_NEW_TEXT } from './edit-tables.ts';
import { type EditToolValues, editToolStore } from './edit-tool-store.ts';
import { FONT_SIZE_CHOICES } from './rich-text/editor-tables.ts';
import { FormatToolbar } from './text-editors/format-toolbar.tsx';
import type { FormatToolbarProps } from './text-editors/text-toolbar-store.ts';
import './text-editors/text-editors.css';

const FAMILIES: Record<'text' | 'add', { value: EditToolValues['family']; label: string }[]> = {
  text: [
    { value: 'auto', label: 'Wie im Dokument' },
    { value: 'sans', label: 'Serifenlos' },
    { value: 'serif', label: 'Serif' },
    { value: 'mono', label: 'Festbreite' },
  ],
  add: [
    { value: 'auto', label: 'Serifenlos' },
    { value: 'serif', label: 'Serif' },
    { value: 'mono', label: 'Festbreite' },
  ],
};

const OPEN_TEXT_HINT = forPointer(
  'Klick in einen Text: Dann stehen hier alle Knöpfe zum Gestalten.',
  'Tipp in einen Text: Dann stehen hier alle Knöpfe zum Gestalten.',
);

export function FormatSection({ text }: { text: FormatToolbarProps }) {
  return (
    // A press in here must not end the text that is being written.
    <div data-draft-props className="border-t border-line">
      <PanelSection title="Schrift und Absatz">
        <div role="toolbar" aria-label="Format">
          <FormatToolbar {...text} variant="panel" />
        </div>
        <Hint>Gilt für die markierten Wörter, ohne Markierung für den ganzen Text.</Hint>
        {!isTouchScreen() && <Hint>Strg+B, Strg+I, Strg+U, Strg+L, E, R und J, Strg+Umschalt+Größer und Kleiner.</Hint>}
      </PanelSection>
    </div>
  );
}

function SizeField() {
  const { size, autoSize, set } = editToolStore();
  const id = useId();
  return (
    <>
      <BoundedNumberField
        label="Größe in pt"
        styleClass="w-24"
        min={SMALLEST_NEW_TEXT}
        max={LARGEST_NEW_TEXT}
        fallback={USUAL_NEW_TEXT}
        step={0.5}
        list={`${id}sizes`}
        disabled={autoSize}
        value={size}
        onChange={(typed) => set({ size: typed })}
      />
      <datalist id={`${id}sizes`}>
        {FONT_SIZE_CHOICES.map((choice) => (
          <option key={choice} value={choice} />
        ))}
      </datalist>
    </>
  );
}

function TextColor() {
  const { color, set } = editToolStore();
  return (
    <GroupLabel label="Textfarbe">
      <ColorSwatches
        label="Textfarbe"
        customLabel="Eigene Farbe"
        colors={EDIT_TEXT_COLORS}
        value={color}
        onChange={(chosen) => set({ color: chosen })}
      />
    </GroupLabel>
  );
}

/** For `text` how changed text looks, for `add` how new text does. */
export function FontSection({ mode }: { mode: 'text' | 'add' }) {
  const { family, bold, italic, autoSize, set } = editToolStore();
  const families = FAMILIES[mode];
  const shown = families.some(({ value }) => value === family) ? family : 'auto';
  const isNew = mode === 'add';
  return (
    <PanelSection title={isNew ? 'Schrift für neuen Text' : 'Schrift beim Bearbeiten'}>
      <div className="flex items-end gap-2">
        <SelectField
          label="Schrift"
          styleClass="flex-1"
          options={families}
          value={shown}
          onChange={(chosen) => set({ family: chosen })}
        />
        {isNew && <SizeField />}
      </div>
      {(isNew || family !== 'auto') && (
        <div className="flex gap-1">
          <IconButton label="Fett" active={bold} onClick={() => set({ bold: !bold })}>
            <Bold aria-hidden />
          </IconButton>
          <IconButton label="Kursiv" active={italic} onClick={() => set({ italic: !italic })}>
            <Italic aria-hidden />
          </IconButton>
        </div>
      )}
      {isNew && (
        <>
          <Checkbox
            checked={autoSize}
            onChange={(checked) => set({ autoSize: checked })}
            hint="Neuer Text nimmt die Größe des Textes daneben an und wird in Zellen kleiner, bis er passt."
          >
            Größe der Umgebung
          </Checkbox>
          <TextColor />
        </>
      )}
      <Hint>
        {!isNew && family === 'auto' && 'Schrift, Größe, Farbe und Stil kommen vom bearbeiteten Text. '}
        {OPEN_TEXT_HINT}
      </Hint>
    </PanelSection>
  );
}
