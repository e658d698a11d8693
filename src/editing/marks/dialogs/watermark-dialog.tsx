/** The dialog for watermarks. */

import { useState } from 'react';
import { hexToRgb } from '../../../pdf/geometry/colors.ts';
import { ColorField } from '../../../ui/controls/color-field.tsx';
import { LabelledChoice } from '../../../ui/controls/labelled-choice.tsx';
import { NumberField, typedNumber } from '../../../ui/controls/number-field.tsx';
import { SliderField } from '../../../ui/controls/slider.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import { stampWatermark, type WatermarkOptions } from '../page-marks.ts';
import { stampCountOf } from '../stamp-count.ts';
import { writePageMarks } from '../write-page-marks.ts';
import { MarkDialogFrame, type MarkDialogProps } from './mark-dialog-frame.tsx';
import { PageRangeField } from './page-range-field.tsx';
import { ReplaceExistingToggle } from './replace-existing-toggle.tsx';
import { usePageChoice } from './use-page-choice.ts';

/**
 * In degrees. The dialog's initial angle has to be one of these values for a choice to appear
 * selected.
 */
const ANGLES = [
  { value: 45, label: 'Diagonal' },
  { value: 0, label: 'Waagerecht' },
  { value: -45, label: 'Gegenläufig' },
];

/**
 * Holds the settings as local state and turns them into one options object per render, which feeds
 * both the preview and the write. Unlike the dialogs for edge texts it gives no note about covered
 * text.
 */
export function WatermarkDialog({ doc, onClose }: MarkDialogProps) {
  const pageCount = doc.proxy.numPages;
  const [text, setText] = useState('VERTRAULICH');
  const [size, setSize] = useState('64');
  // In percent, as the slider shows it; the options take a share of 1, so 18 becomes 0.18.
  const [opacity, setOpacity] = useState(18);
  const [angle, setAngle] = useState(45);
  const [color, setColor] = useState('#B8243C');
  const [replace, setReplace] = useState(true);
  const choice = usePageChoice(pageCount);
  // Has to name the same kind as the frame below, whose removal button appears for this count and
  // removes marks of that kind.
  const count = stampCountOf(doc, 'Watermark');

  // The text is trimmed once here, so blanks alone count as empty both for the confirm button and
  // in confirm. Replacing is off while no page has a watermark, even though its state starts as
  // true and the toggle is hidden then.
  const options: WatermarkOptions = {
    text: text.trim(),
    size: typedNumber(size, 64),
    opacity: opacity / 100,
    angle,
    color: hexToRgb(color),
    pages: choice.pages,
    replace: count > 0 && replace,
  };
  // A range that can't be read has no pages, so the preview falls back to the first page while
  // someone is still typing.
  const previewPage = choice.pages?.[0] ?? 0;
  // The text is tested first, so an empty one returns without raising an error about the pages. An
  // unreadable range keeps the dialog open and shows why. Otherwise the dialog closes at once and
  // the writing goes on without it.
  const confirm = () => {
    if (!options.text || !choice.check()) return;
    onClose();
    void writePageMarks(doc.id, { label: 'Wasserzeichen', watermark: options });
  };

  return (
    <MarkDialogFrame
      doc={doc}
      onClose={onClose}
      kind="Watermark"
      count={count}
      title="Wasserzeichen"
      description="Für eine Weitergabe an bestimmte Empfänger zum Beispiel deren Name, damit sich eine Kopie zurückverfolgen lässt."
      removalLabel="Wasserzeichen entfernen"
      confirmLabel="Hinzufügen"
      canConfirm={options.text !== ''}
      onConfirm={confirm}
      previewPage={previewPage}
      options={options}
      apply={(loaded) => stampWatermark(loaded, { ...options, pages: [previewPage] })}
      error={choice.error}
    >
      <TextField label="Text" autoComplete="off" value={text} onChange={({ target }) => setText(target.value)} />
      <div className="grid grid-cols-2 gap-4">
        <NumberField label="Schriftgröße (pt)" min={8} max={300} value={size} onChange={setSize} />
        <SliderField label="Deckkraft" text={`${opacity} %`} min={5} max={100} value={opacity} onChange={setOpacity} />
      </div>
      <div className="flex flex-wrap items-end gap-4">
        <LabelledChoice label="Ausrichtung" value={angle} onChange={setAngle} options={ANGLES} />
        <ColorField label="Farbe" value={color} onChange={setColor} />
      </div>
      <PageRangeField value={choice.text} onChange={choice.setText} count={pageCount} />
      <ReplaceExistingToggle count={count} what="ein Wasserzeichen" replace={replace} onChange={setReplace} />
    </MarkDialogFrame>
  );
}
