/** The dialog for watermarks. */

import { useId, useState } from 'react';
import { hexToRgb } from '../../../pdf/geometry/colors.ts';
import { Field } from '../../../ui/controls/field.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import { editDocument } from '../../../workspace/documents/edit-document.ts';
import { LabelledChoice } from '../labelled-choice.tsx';
import { NumberField, typedNumber } from '../number-field.tsx';
import { stampWatermark, type WatermarkOptions } from '../page-marks.ts';
import { stampCountOf } from '../stamp-count.ts';
import { MarkDialogFrame, type MarkDialogProps } from './mark-dialog-frame.tsx';
import { PageRangeField } from './page-range-field.tsx';
import { ReplaceExistingToggle } from './replace-existing-toggle.tsx';
import { usePageChoice } from './use-page-choice.ts';

const ANGLES = [
  { value: 45, label: 'Diagonal' },
  { value: 0, label: 'Waagerecht' },
  { value: -45, label: 'Gegenläufig' },
];

export function WatermarkDialog({ doc, onClose }: MarkDialogProps) {
  const pageCount = doc.proxy.numPages;
  const [text, setText] = useState('VERTRAULICH');
  const [size, setSize] = useState('64');
  const [opacity, setOpacity] = useState(18);
  const [angle, setAngle] = useState(45);
  const [color, setColor] = useState('#B8243C');
  const [replace, setReplace] = useState(true);
  const choice = usePageChoice(pageCount);
  const count = stampCountOf(doc, 'Watermark');
  const id = useId();

  const options: WatermarkOptions = {
    text: text.trim(),
    size: typedNumber(size, 64),
    opacity: opacity / 100,
    angle,
    color: hexToRgb(color),
    pages: choice.pages,
    replace: count > 0 && replace,
  };
  const previewPage = choice.pages?.[0] ?? 0;
  const confirm = () => {
    if (!options.text || !choice.check()) return;
    onClose();
    void editDocument(doc.id, 'Wasserzeichen', (loaded) => stampWatermark(loaded, options));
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
        <Field label={`Deckkraft: ${opacity} %`} controlId={`${id}opacity`}>
          <input
            id={`${id}opacity`}
            type="range"
            min={5}
            max={100}
            step={1}
            value={opacity}
            onChange={({ target }) => setOpacity(Number(target.value))}
            className="h-10 w-full accent-ink"
          />
        </Field>
      </div>
      <div className="flex flex-wrap items-end gap-4">
        <LabelledChoice label="Ausrichtung" value={angle} onChange={setAngle} options={ANGLES} />
        <Field label="Farbe" controlId={`${id}color`}>
          <input
            id={`${id}color`}
            type="color"
            value={color}
            onChange={({ target }) => setColor(target.value)}
            className="h-10 w-16 rounded-field border border-line-strong bg-surface p-1"
          />
        </Field>
      </div>
      <PageRangeField value={choice.text} onChange={choice.setText} count={pageCount} />
      <ReplaceExistingToggle count={count} what="ein Wasserzeichen" replace={replace} onChange={setReplace} />
    </MarkDialogFrame>
  );
}
