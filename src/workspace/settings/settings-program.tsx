/** The program itself: what the desktop host adds, the list of keys, and the way back to the first start. */

import { Button } from '../../ui/controls/button.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { themeStore } from '../../ui/look/theme-store.ts';
import { notify } from '../../ui/notify.ts';
import { contributed } from '../tools/contributed.ts';
import { SETTINGS_PLACES } from '../tools/contributions.ts';
import { settingsStore } from './settings.ts';
import { SettingRow, SettingsSection } from './settings-section.tsx';

/**
 * Draws the blocks named for a place, in the order of SETTINGS_PLACES. A name for which no tool
 * has brought a block draws nothing. The lookup isn't a subscription, so the blocks must be
 * registered before the first render.
 */
function SettingsBlocks({ place }: { place: keyof typeof SETTINGS_PLACES }) {
  return SETTINGS_PLACES[place].map((name) => {
    const Block = contributed.settingsSections[name];
    return Block && <Block key={name} />;
  });
}

/**
 * Two stores have to be reset, because the colour scheme isn't one of the settings. The settings'
 * own reset carries the author's name over.
 */
function resetAll() {
  settingsStore.getState().reset();
  themeStore.getState().set('system');
  notify.ok('Die Einstellungen sind zurückgesetzt.');
}

/**
 * The contributed blocks come first, above the rows that are always there.
 */
export function ProgramSettings() {
  return (
    <SettingsSection id="program" title="Programm">
      <SettingsBlocks place="program" />
      <SettingRow label="Tastenkürzel" hint="Alle Kürzel auf einen Blick.">
        <Button size="sm" onClick={() => dialogStore.getState().open('shortcuts')}>
          Tastenkürzel zeigen
        </Button>
      </SettingRow>
      <SettingRow label="Zurücksetzen" hint="Alle Einstellungen wie beim ersten Start; dein Name bleibt.">
        <Button size="sm" onClick={resetAll}>
          Alle zurücksetzen
        </Button>
      </SettingRow>
    </SettingsSection>
  );
}

/**
 * All its rows are contributed; with none, just the heading is left.
 */
export function TrustSettings() {
  return (
    <SettingsSection id="trust" title="Sicherheit">
      <SettingsBlocks place="trust" />
    </SettingsSection>
  );
}
