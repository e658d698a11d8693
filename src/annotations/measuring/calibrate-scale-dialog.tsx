/** Asks for the real length of a drawn line, which gives the scale. */

import { useId, useState } from 'react';
import { Field } from '../../ui/controls/field.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { calibratedScale, type MeasureScale, parseLength, SCALE_UNITS, type ScaleUnit } from './measuring.ts';

interface UnitSelectProps {
  id?: string;
  value: ScaleUnit;
  onChange: (unit: ScaleUnit) => void;
}

export function UnitSelect({ onChange, ...rest }: UnitSelectProps) {
  return (
    <Select {...rest} aria-label="Einheit" onChange={({ target }) => onChange(target.value as ScaleUnit)}>
      {SCALE_UNITS.map((unit) => (
        <option key={unit}>{unit}</option>
      ))}
    </Select>
  );
}

interface CalibrateScaleDialogProps {
  /** Points. */
  drawnLength: number;
  onClose: () => void;
  onDone: (scale: MeasureScale) => void;
}

export function CalibrateScaleDialog({ drawnLength, onClose, onDone }: CalibrateScaleDialogProps) {
  const [text, setText] = useState('');
  const [unit, setUnit] = useState<ScaleUnit>('m');
  const unitId = useId();
  const length = parseLength(text);
  return (
    <FormDialog
      width="sm"
      title="Maßstab festlegen"
      description="Wie lang ist die gezogene Strecke in Wirklichkeit?"
      submitLabel="Übernehmen"
      canSubmit={length !== undefined}
      onClose={onClose}
      onSubmit={() => {
        if (length) onDone(calibratedScale(drawnLength, length, unit));
        onClose();
      }}
    >
      <div className="grid grid-cols-[1fr_6rem] gap-3">
        <TextField
          label="Länge"
          inputMode="decimal"
          placeholder="z. B. 5,40"
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Field label="Einheit" controlId={unitId}>
          <UnitSelect id={unitId} value={unit} onChange={setUnit} />
        </Field>
      </div>
    </FormDialog>
  );
}
