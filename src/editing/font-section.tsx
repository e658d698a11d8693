/** How text that is written next looks, or the whole toolbar of the text that is open now. */

import { Bold, Italic } from 'lucide-react';
import { useId, useState } from 'react';
import { Checkbox } from '../ui/controls/checkbox.tsx';
import { classes } from '../ui/controls/classes.ts';
import { Field } from '../ui/controls/field.tsx';
import { IconButton } from '../ui/controls/icon-button.tsx';
import { Select } from '../ui/controls/select.tsx';
import { TextInput } from '../ui/controls/text-input.tsx';
import { ColorSwatches, RINGED, SWATCH_STYLE } from './color-swatches.tsx';
import { EDIT_TEXT_COLORS, LARGEST_NEW_TEXT, SMALLEST_NEW_TEXT, typedTextSize } from './edit-tables.ts';
import { type EditToolValues, editToolStore } from './edit-tool-store.ts';
import { PanelSection } from './panel-section.tsx';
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

const OPEN_TEXT_HINT = 'Klick in einen Text: Dann stehen hier alle Knöpfe zum Gestalten.';

const RAINBOW = 'conic-gradient(#f04438, #f79009, #fde047, #12b76a, #2e90fa, #7a5af8, #f04438)';

export function FormatSection({ text }: { text: FormatToolbarProps }) {
  return (
    // A press in here must not end the text that is being written.
    <div data-draft-props>
      <PanelSection title="Schrift und Absatz">
        <div role="toolbar" aria-label="Format">
          <FormatToolbar {...text} variant="panel" />
        </div>
        <p className="text-caption text-muted">Gilt für die markierten Wörter, ohne Markierung für den ganzen Text.</p>
        <p className="text-caption text-muted">
          Strg+B, Strg+I, Strg+U, Strg+L, E, R und J, Strg+Umschalt+Größer und Kleiner.
        </p>
      </PanelSection>
    </div>
  );
}

function SizeField() {
  const { size, autoSize, set } = editToolStore();
  /** What is being typed. */
  const [typed, setTyped] = useState<string | null>(null);
  const id = useId();
  const apply = () => {
    if (typed !== null) set({ size: typedTextSize(typed) });
    setTyped(null);
  };
  return (
    <Field label="Größe in pt" controlId={id} styleClass="w-24">
      <TextInput
        id={id}
        type="number"
        min={SMALLEST_NEW_TEXT}
        max={LARGEST_NEW_TEXT}
        step={0.5}
        list={`${id}sizes`}
        disabled={autoSize}
        value={typed ?? String(size)}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={apply}
        onKeyDown={({ key }) => key === 'Enter' && apply()}
      />
      <datalist id={`${id}sizes`}>
        {FONT_SIZE_CHOICES.map((choice) => (
          <option key={choice} value={choice} />
        ))}
      </datalist>
    </Field>
  );
}

function TextColor() {
  const { color, set } = editToolStore();
  const isOwn = !EDIT_TEXT_COLORS.some(({ value }) => value.toLowerCase() === color.toLowerCase());
  return (
    <div className="flex flex-col gap-2">
      <span aria-hidden className="text-label font-semibold">
        Textfarbe
      </span>
      <ColorSwatches
        label="Textfarbe"
        colors={EDIT_TEXT_COLORS}
        value={color}
        onChange={(chosen) => set({ color: chosen })}
      >
        <label
          title="Eigene Farbe"
          className={classes(
            SWATCH_STYLE,
            'cursor-pointer focus-within:outline-2 focus-within:outline-offset-2 focus-within:outline-focus',
            isOwn && RINGED,
          )}
          style={{ background: isOwn ? color : RAINBOW }}
        >
          <input
            type="color"
            aria-label="Eigene Farbe"
            value={color}
            onChange={({ target }) => set({ color: target.value })}
            className="size-full cursor-pointer opacity-0"
          />
        </label>
      </ColorSwatches>
    </div>
  );
}

/** For `text` how changed text looks, for `add` how new text does. */
export function FontSection({ mode }: { mode: 'text' | 'add' }) {
  const { family, bold, italic, autoSize, set } = editToolStore();
  const id = useId();
  const families = FAMILIES[mode];
  const shown = families.some(({ value }) => value === family) ? family : 'auto';
  const isNew = mode === 'add';
  return (
    <PanelSection title={isNew ? 'Schrift für neuen Text' : 'Schrift beim Bearbeiten'}>
      <div className="flex items-end gap-2">
        <Field label="Schrift" controlId={id} styleClass="flex-1">
          <Select
            id={id}
            value={shown}
            onChange={({ target }) => set({ family: target.value as EditToolValues['family'] })}
          >
            {families.map(({ value, label }) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </Select>
        </Field>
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
      <p className="text-caption text-muted">
        {!isNew && family === 'auto' && 'Schrift, Größe, Farbe und Stil kommen vom bearbeiteten Text. '}
        {OPEN_TEXT_HINT}
      </p>
    </PanelSection>
  );
}
