/** Switches the gallery's scheme, accent, size and motion, without touching the stored settings. */

import { useEffect, useState } from 'react';
import { Field } from '../field.tsx';
import { ACCENTS, applyLook, type Look, MOTIONS, THEMES, UI_SCALES } from '../look.ts';
import { SegmentedControl } from '../segmented-control.tsx';
import { Select } from '../select.tsx';
import { applyThemeScheme, resolveThemeScheme, themeStore } from '../theme-store.ts';

const START: Look = { accent: 'seal', uiScale: 1, motion: 'system', darkPages: false };

export function LookControls() {
  const [preference, setPreference] = useState(themeStore.getState().preference);
  const [look, setLook] = useState(START);
  useEffect(() => applyThemeScheme(resolveThemeScheme(preference)), [preference]);
  useEffect(() => applyLook(look), [look]);

  return (
    <div className="flex flex-wrap items-end gap-x-6 gap-y-3">
      <SegmentedControl label="Farbschema" value={preference} onChange={setPreference} options={THEMES} />
      <SegmentedControl
        label="Akzentfarbe"
        value={look.accent}
        onChange={(accent) => setLook({ ...look, accent })}
        options={ACCENTS}
      />
      <SegmentedControl
        label="Größe der Oberfläche"
        value={look.uiScale}
        onChange={(uiScale) => setLook({ ...look, uiScale })}
        options={UI_SCALES}
      />
      <Field label="Bewegung" controlId="motion" styleClass="w-44">
        <Select
          id="motion"
          value={look.motion}
          onChange={(event) => setLook({ ...look, motion: event.target.value as Look['motion'] })}
        >
          {MOTIONS.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      </Field>
    </div>
  );
}
