/** Colours, size and motion of the program. */

import { Check } from 'lucide-react';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ColorSwatches } from '../../ui/controls/color-swatches.tsx';
import { RadioGroup } from '../../ui/controls/radio-group.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { ACCENTS, MOTIONS, THEMES, UI_SCALES } from '../../ui/look/look.ts';
import { themeStore } from '../../ui/look/theme-store.ts';
import { settingsStore } from './settings.ts';
import { SettingRow, SettingsSection } from './settings-section.tsx';
import { ThemePreview } from './theme-preview.tsx';

/**
 * Taken by position: the first entry is skipped, the second must be the light scheme and the third
 * the dark one. A new order in THEMES would change the picture on the system card.
 */
const [, LIGHT, DARK] = THEMES;

/** Light above the diagonal, dark below it. */
function SystemPreview({ accent }: { accent: string }) {
  // The light picture stays in the normal flow and gives the box its height. The dark one lies
  // exactly over it, cut to the triangle of the upper right, lower right and lower left corners,
  // so the edge runs from lower left to upper right. Both need the same size for their shapes to
  // meet there.
  return (
    <div className="relative">
      <ThemePreview palette={LIGHT.palette} accent={accent} />
      <div className="absolute inset-0 [clip-path:polygon(100%_0,100%_100%,0_100%)]">
        <ThemePreview palette={DARK.palette} accent={accent} />
      </div>
    </div>
  );
}

/**
 * Shows one card per scheme, each with a small picture in that scheme's colours and the accent in
 * use. The choice goes to the theme store, not to the settings, which is why a reset has to deal
 * with it separately. An option without a palette of its own gets the split picture.
 */
function ThemeCards({ accent }: { accent: string }) {
  // Subscribed, so that the marked card also follows a change made outside these cards, such as
  // the reset of all settings.
  const preference = themeStore((state) => state.preference);
  return (
    <div className="py-4">
      <p className="text-label font-semibold">Farbschema</p>
      <p className="mt-0.5 text-caption text-muted">Dieselben Designs wie in Quenlo.</p>
      <RadioGroup
        label="Farbschema"
        value={preference}
        onChange={themeStore.getState().set}
        options={THEMES}
        styleClass="mt-3 grid grid-cols-2 gap-3 md:grid-cols-4"
        optionClass="pv-framed overflow-hidden rounded-panel border border-line ring-accent transition not-data-checked:hover:border-line-strong data-checked:border-accent data-checked:ring-1"
        renderOption={({ label, hint, palette }, chosen) => (
          <>
            <span className="block border-b border-line">
              {palette ? <ThemePreview palette={palette} accent={accent} /> : <SystemPreview accent={accent} />}
            </span>
            <span className="block px-3 py-2.5">
              <span className="flex items-center gap-1.5 text-label font-semibold">
                {label}
                {chosen && <Check className="size-4 text-accent" strokeWidth={3} aria-hidden />}
              </span>
              <span className="mt-0.5 block text-caption text-pretty text-muted">{hint}</span>
            </span>
          </>
        )}
      />
    </div>
  );
}

/**
 * Accent, scale, motion and dark pages come from the settings and are stored on each change. The
 * setting holds the accent's name, such as 'blue', but the theme cards draw with a colour, so the
 * name is looked up in ACCENTS first; a name that isn't found falls back to the first accent's
 * colour.
 */
export function LookSettings() {
  // Without a selector this takes the whole state, so any change of a setting draws this section
  // again.
  const { accent, uiScale, motion, darkPages, update } = settingsStore();
  return (
    <SettingsSection id="look" title="Darstellung">
      <ThemeCards accent={ACCENTS.find(({ value }) => value === accent)?.color ?? ACCENTS[0].color} />
      <SettingRow label="Akzentfarbe" hint="Für Knöpfe, Markierungen und Hervorhebungen in der App.">
        <ColorSwatches
          label="Akzentfarbe"
          value={accent}
          colors={ACCENTS}
          checked
          onChange={(value) => update({ accent: value as typeof accent })}
        />
      </SettingRow>
      <SettingRow label="Größe der Oberfläche" hint="Schrift, Knöpfe und Abstände der App, nicht die Dokumente.">
        <SegmentedControl
          label="Größe der Oberfläche"
          value={uiScale}
          options={UI_SCALES}
          onChange={(value) => update({ uiScale: value })}
        />
      </SettingRow>
      <SettingRow label="Bewegung" hint="Übergänge und Einblendungen.">
        <SegmentedControl
          label="Bewegung"
          value={motion}
          options={MOTIONS}
          onChange={(value) => update({ motion: value })}
        />
      </SettingRow>
      <SettingRow
        label="Seiten im dunklen Schema"
        hint="Abgedunkelt lesen sich helle Seiten nachts angenehmer; Ausdruck und Datei bleiben unverändert."
      >
        <Checkbox checked={darkPages} onChange={(checked) => update({ darkPages: checked })}>
          Seiten abdunkeln
        </Checkbox>
      </SettingRow>
    </SettingsSection>
  );
}
