/** The controls for the chosen comment tool. */

import type { MouseEvent, ReactNode } from 'react';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { ColorSwatches } from '../../../ui/controls/color-swatches.tsx';
import { GroupLabel } from '../../../ui/controls/field.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { LabelledChoice } from '../../../ui/controls/labelled-choice.tsx';
import { RadioGroup } from '../../../ui/controls/radio-group.tsx';
import { SliderField } from '../../../ui/controls/slider.tsx';
import { isTouchScreen } from '../../../ui/taps.ts';
import { textBoxWithCaret } from '../../../viewer/page-view/text-boxes/writing-text-boxes.ts';
import { STAMP_PRESETS } from '../../builders/stamps.ts';
import { commentToolStore } from './comment-tool-store.ts';
import {
  type CommentSetting,
  commentTool,
  FONT_SIZES,
  HIGHLIGHT_COLORS,
  LINE_WIDTHS,
  PEN_COLORS,
} from './comment-tools.ts';

/** A text box that is being written takes the settings over; without the caret it would end, and vanish while it is empty. */
function keepWriting(event: MouseEvent): void {
  // Preventing the default of a mousedown stops the focus from moving, while the click that
  // follows still reaches the control. With no caret in a text box, the press keeps its usual
  // effect.
  if (textBoxWithCaret()) event.preventDefault();
}

/**
 * The radio group tells its options apart by `value`, so each preset carries its id a second time
 * under that name.
 */
const STAMPS = STAMP_PRESETS.map((preset) => ({ ...preset, value: preset.id }));

/**
 * `field` names the store entry that is both read and written. The pen colour is shared: drawings,
 * text boxes, underlines and strikeouts take it too, while highlights have a colour of their own.
 */
function Colors({ field }: { field: 'highlight' | 'pen' }) {
  const { set, [field]: value } = commentToolStore();
  return (
    <GroupLabel label="Farbe">
      <ColorSwatches
        label="Farbe"
        customLabel="Eigene Farbe"
        colors={field === 'pen' ? PEN_COLORS : HIGHLIGHT_COLORS}
        value={value}
        onChange={(color) => set({ [field]: color })}
      />
    </GroupLabel>
  );
}

function Opacity() {
  const { opacity, set } = commentToolStore();
  // The store holds a fraction and the slider works in percent: 0.4 is shown as 40, and moving to
  // 70 writes 0.7. Rounding keeps floating-point remainders out of the label. The slider's minimum
  // of 20 means that it never writes less than 0.2.
  const percent = Math.round(opacity * 100);
  return (
    <div>
      <SliderField
        label="Deckkraft"
        min={20}
        max={100}
        step={10}
        value={percent}
        text={`${percent} %`}
        onChange={(value) => set({ opacity: value / 100 })}
      />
      {!isTouchScreen() && (
        <Hint>
          Mit gedrückter Umschalttaste werden Linien gerade oder diagonal, Rechtecke und Ellipsen gleichmäßig.
        </Hint>
      )}
    </div>
  );
}

/**
 * The cast on `value` narrows the stored id for the compiler alone and checks nothing at run time.
 * A choice goes straight to the store, where the placing effect of `useCommentTool` depends on it
 * and sets up its request again with the new stamp.
 */
function Stamps() {
  const { stamp, set } = commentToolStore();
  return (
    <GroupLabel label="Stempel">
      <RadioGroup
        label="Stempel"
        options={STAMPS}
        value={stamp as (typeof STAMPS)[number]['id']}
        onChange={(chosen) => set({ stamp: chosen })}
        styleClass="grid grid-cols-2 gap-1"
        optionClass="pv-framed rounded-panel p-1.5 ring-ink transition not-data-checked:hover:bg-hover data-checked:bg-sunken data-checked:ring-2"
        renderOption={({ label, color }) => (
          // On white like paper: the colours are too dark for the dark schemes.
          <span
            className="block rounded-field border-2 bg-white py-1 text-center text-caption font-extrabold uppercase"
            style={{ color }}
          >
            {label}
          </span>
        )}
      />
      <Hint>Datum und dein Name aus den Einstellungen stehen unter dem Stempel.</Hint>
    </GroupLabel>
  );
}

/**
 * Shows the controls that the chosen tool lists in its `settings`, in the order of that list.
 * Nothing is kept here: each control writes to the store, and the hook that runs the tool reads
 * the values from there.
 */
export function ToolSettings() {
  const { tool, width, fontSize, fill, set } = commentToolStore();
  // The `Record` type makes a new `CommentSetting` fail to compile until it has a control here.
  // Building all the elements costs little, since `Colors`, `Opacity` and `Stamps` run only once
  // their element is returned below.
  const controls: Record<CommentSetting, ReactNode> = {
    highlight: <Colors field="highlight" />,
    pen: <Colors field="pen" />,
    width: (
      <LabelledChoice
        label="Linienstärke"
        options={LINE_WIDTHS}
        value={width}
        onChange={(value) => set({ width: value })}
      />
    ),
    fontSize: (
      <LabelledChoice
        label="Schriftgröße"
        options={FONT_SIZES}
        value={fontSize}
        onChange={(value) => set({ fontSize: value })}
      />
    ),
    fill: (
      <Checkbox
        checked={fill}
        onChange={(checked) => set({ fill: checked })}
        hint="Eine helle Fläche in der Farbe der Linie."
      >
        Füllen
      </Checkbox>
    ),
    opacity: <Opacity />,
    stamp: <Stamps />,
  };
  // The handler sits on the wrapper, so a press on any part of a control bubbles up to it. With
  // the setting as key, a control that two tools have in common stays mounted when the tool
  // changes.
  return commentTool(tool).settings.map((setting) => (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the caret where it is
    <div key={setting} onMouseDown={keepWriting}>
      {controls[setting]}
    </div>
  ));
}
