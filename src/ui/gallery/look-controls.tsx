/** Switches the gallery's scheme, accent, size and motion, without touching the stored settings. */

import { useEffect, useState } from 'react';
import { SegmentedControl } from '../controls/segmented-control.tsx';
import { ACCENTS, applyLook, type Look, MOTIONS, THEMES, UI_SCALES } from '../look/look.ts';
import { applyThemeScheme, resolveThemeScheme, themeStore } from '../look/theme-store.ts';

/**
 * `darkPages` has no switch here and stays false.
 */
const START: Look = { accent: 'seal', uiScale: 1, motion: 'system', darkPages: false };

/**
 * Choices live in this component's state, and the effects put them on the page: once after the
 * first drawing, then after each change. The handlers spread `look` first, so picking an accent
 * keeps size and motion.
 */
export function LookControls() {
  // Read once as the start value, without subscribing: later changes of the store don't move the
  // switch, and the switch doesn't write back.
  const [preference, setPreference] = useState(themeStore.getState().preference);
  const [look, setLook] = useState(START);
  useEffect(() => applyThemeScheme(resolveThemeScheme(preference)), [preference]);
  useEffect(() => applyLook(look), [look]);

  return (
    <div className="flex flex-wrap gap-x-4 gap-y-3">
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
      <SegmentedControl
        label="Bewegung"
        value={look.motion}
        onChange={(motion) => setLook({ ...look, motion })}
        options={MOTIONS}
      />
    </div>
  );
}
