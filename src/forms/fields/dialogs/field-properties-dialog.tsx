/** The dialog for a field's name, label, place and look. Only what the person changes is written. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { useMemo, useState } from 'react';
import { pageFrame } from '../../../pdf/drawing/page-placement.ts';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { FormDialog } from '../../../ui/controls/form-dialog.tsx';
import { SelectField } from '../../../ui/controls/labelled-choice.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import { errorMessage } from '../../../ui/error-message.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { writeFieldSettings } from '../../field-settings.ts';
import type { FieldInfo } from '../field-info.ts';
import { checkNewName, type FieldProps, readFieldProps } from '../field-props.ts';
import { BORDER_PRESETS, FILL_PRESETS, fieldTitle, formatDecimal, presetIndex } from '../field-tables.ts';
import { PLACE_LABELS, placeTexts, rectFromTexts } from './field-place.ts';

/**
 * 0 stands for an automatic size and is offered as "Passend zum Feld".
 */
const FONT_SIZES = [0, 8, 9, 10, 11, 12, 14, 16, 18];

/**
 * Each `key` is also the name of the property in `FieldProps`: the form reads the shown colour and
 * writes the chosen one through it.
 */
const COLORS = [
  { key: 'border', label: 'Rahmen', presets: BORDER_PRESETS },
  { key: 'fill', label: 'Füllung', presets: FILL_PRESETS },
] as const;

/**
 * Adds the field's present size, so that the select has an entry for it even when it is none of
 * the usual ones: 9.5 lands between 9 and 10, while 10 is dropped by the Set as a duplicate. 0
 * sorts to the front.
 */
function sizeOptions(present: number) {
  return [...new Set([...FONT_SIZES, present])]
    .sort((a, b) => a - b)
    .map((value) => ({ value, label: value ? `${formatDecimal(value)} pt` : 'Passend zum Feld' }));
}

interface FieldPropertiesDialogProps {
  doc: OpenDocument;
  /** The parse that the list was read from. */
  pdf: PDFDocument;
  field: FieldInfo;
  onClose: () => void;
}

/**
 * Reads the field's present properties once per parse and name, and shows nothing when there are
 * none. The form is a component of its own so that its state starts only when they are known.
 */
export function FieldPropertiesDialog(props: FieldPropertiesDialogProps) {
  const { pdf, field } = props;
  const present = useMemo(() => readFieldProps(pdf, field.name), [pdf, field.name]);
  return present && <PropertiesForm {...props} present={present} />;
}

function PropertiesForm({ doc, pdf, field, present, onClose }: FieldPropertiesDialogProps & { present: FieldProps }) {
  // Page numbers count from 1, `getPage` from 0. A field without a place is measured on the first
  // page, and a number past the end falls back to the last one: page 5 of 3 gives index 2.
  const frame = pageFrame(pdf.getPage(Math.min(field.at?.page ?? 1, pdf.getPageCount()) - 1));
  // Holds only what was touched, laid over `present` for display. A value that is set back to what
  // it was still counts as a change.
  const [changes, setChanges] = useState<Partial<FieldProps>>({});
  // Undefined until one of the four texts is edited; from then on it holds all four, as typed.
  const [place, setPlace] = useState<string[]>();
  const [error, setError] = useState<string>();
  const change = (more: Partial<FieldProps>) => setChanges({ ...changes, ...more });
  const shown = { ...present, ...changes };
  const shownPlace = place ?? placeTexts(present.rect, frame);

  // Checks place and name first, and each failure leaves the dialog open with its message. Only
  // when everything holds does it close and write.
  const apply = () => {
    // An untouched place gives no `rect` either, so the next line asks for `place` too, to tell
    // "not edited" from "not readable".
    const rect = place && rectFromTexts(place, present.rect, frame);
    if (place && !rect) return setError('Lage und Größe brauchen Zahlen in mm, Breite und Höhe größer als null.');
    // Undefined for an untouched name, which passes. Only one that was emptied or holds nothing
    // but blanks becomes '' and is refused.
    const name = changes.name?.trim();
    if (name === '') return setError('Das Feld braucht einen Namen.');
    try {
      // Throws when the name can't be taken, and the reason is shown in the dialog. An untouched
      // name is checked as the present one.
      checkNewName(pdf, field.name, name ?? field.name);
    } catch (refusal) {
      return setError(errorMessage(refusal));
    }
    onClose();
    // Confirming without an edit must not write to the document.
    if (!place && Object.keys(changes).length === 0) return;
    // The trimmed texts have to come after the spread, or the raw ones from `changes` would win.
    // What wasn't touched stays undefined here.
    const props = { ...changes, name, label: changes.label?.trim(), rect };
    void writeFieldSettings(doc.id, { field: field.name, props });
  };

  return (
    <FormDialog
      title={`Feld „${fieldTitle(field)}“`}
      description={field.at ? `${field.kind}, Seite ${field.at.page}` : field.kind}
      submitLabel="Übernehmen"
      error={error}
      onSubmit={apply}
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          label="Name"
          hint="Für Daten und Regeln"
          value={shown.name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <TextField
          label="Beschriftung"
          hint="Was Vorlesen und Tooltip sagen"
          value={shown.label}
          onChange={({ target }) => change({ label: target.value })}
        />
      </div>
      <div className="flex flex-wrap gap-x-6">
        <Checkbox checked={shown.required} onChange={(required) => change({ required })}>
          Pflichtfeld
        </Checkbox>
        <Checkbox checked={shown.readOnly} onChange={(readOnly) => change({ readOnly })}>
          Schreibgeschützt
        </Checkbox>
      </div>
      <fieldset className="min-w-0">
        <legend className="mb-2 text-label font-bold">Lage und Größe in mm</legend>
        <div className="grid grid-cols-2 gap-3 sm:grid-cols-4">
          {PLACE_LABELS.map((label, index) => (
            <TextField
              key={label}
              label={label}
              inputMode="decimal"
              value={shownPlace[index]}
              onChange={({ target }) => setPlace(shownPlace.with(index, target.value))}
            />
          ))}
        </div>
      </fieldset>
      <div className="grid gap-3 sm:grid-flow-col sm:auto-cols-auto">
        {present.fontSize !== undefined && (
          <SelectField
            label="Schriftgröße"
            value={shown.fontSize!}
            options={sizeOptions(present.fontSize)}
            onChange={(fontSize) => change({ fontSize })}
          />
        )}
        {COLORS.map(({ key, label, presets }) => (
          <SelectField
            key={key}
            label={label}
            value={presetIndex(presets, shown[key])}
            options={presets.map((preset, value) => ({ value, label: preset.label }))}
            onChange={(index) => change({ [key]: presets[index].color })}
          />
        ))}
      </div>
    </FormDialog>
  );
}
