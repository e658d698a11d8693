/** How documents open, how new text looks, what is kept, and who works here. */

import { Volume2 } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useId, useRef } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ColorSwatches } from '../../ui/controls/color-swatches.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { NUMBER_FORMAT } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { forPointer } from '../../ui/taps.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { CLEARING_NOTE, isStorageCleared } from '../documents/lasting-storage.ts';
import { recentStore } from '../files/recent/recent-store.ts';
import { type Settings, settingsStore, TEXT_COLORS } from './settings.ts';
import { SettingRow, SettingsSection, SliderRow } from './settings-section.tsx';

/**
 * Maps each settings field to its own name if its value fits Type and to never otherwise; indexing
 * with all keys then drops the nevers. FieldOf<boolean> thus contains 'openTools' but not
 * 'textSize', so a checkbox can't be bound to a number or a text by mistake.
 */
type FieldOf<Type> = { [Field in keyof Settings]: Settings[Field] extends Type ? Field : never }[keyof Settings];

/**
 * A checkbox tied to one boolean setting. It holds no state of its own: a click goes to the
 * store's update, and the new value comes back through the selector, so a reset or a change in
 * another window shows here too.
 */
function SettingCheckbox({ field, children }: { field: FieldOf<boolean>; children: ReactNode }) {
  const checked = settingsStore((state) => state[field]);
  return (
    <Checkbox checked={checked} onChange={(next) => settingsStore.getState().update({ [field]: next })}>
      {children}
    </Checkbox>
  );
}

/**
 * One row with a drop-down for a setting whose value is one of a few fixed strings.
 */
interface SelectRowProps {
  label: string;
  /**
   * Only fields whose values are plain strings from a fixed list belong here, since the select
   * hands back its option's value as text.
   */
  field: 'openZoom' | 'openPanel' | 'textFamily';
  /**
   * Pairs of the stored value and the words shown for it. A value must also stand in the field's
   * check in settings.ts.
   */
  options: readonly (readonly [value: string, label: string])[];
}

/**
 * Draws the options and sends the chosen one to the store. The event's value is just a string to
 * the compiler, so the check inside update decides: 'page-fit' is accepted for openZoom, while a
 * value missing from the field's check is passed over and the select stays on the old one.
 */
function SelectRow({ label, field, options }: SelectRowProps) {
  // Joins the row's label to the select, so that a click on the label reaches the control.
  const id = useId();
  const value = settingsStore((state) => state[field]);
  return (
    <SettingRow label={label} controlId={id}>
      <Select
        id={id}
        value={value}
        styleClass="sm:w-52"
        onChange={(event) => settingsStore.getState().update({ [field]: event.target.value })}
      >
        {options.map(([option, text]) => (
          <option key={option} value={option}>
            {text}
          </option>
        ))}
      </Select>
    </SettingRow>
  );
}

/**
 * These choices are stored right away, with no button to confirm them. The page layout is the one
 * field read here directly, because its segmented control isn't wrapped in a helper as the
 * drop-downs and the checkbox are.
 */
export function ViewSettings() {
  const openLayout = settingsStore((state) => state.openLayout);
  return (
    <SettingsSection id="view" title="Ansicht">
      <SelectRow
        label="Zoom beim Öffnen"
        field="openZoom"
        options={[
          ['auto', 'Automatisch'],
          ['page-width', 'Seitenbreite'],
          ['page-fit', 'Ganze Seite'],
          ['page-actual', 'Originalgröße'],
        ]}
      />
      <SettingRow label="Seiten anordnen">
        <SegmentedControl
          label="Seiten anordnen"
          value={openLayout}
          options={[
            { value: 'continuous', label: 'Fortlaufend' },
            { value: 'single', label: 'Einzelseite' },
            { value: 'spread', label: 'Doppelseite' },
          ]}
          onChange={(value) => settingsStore.getState().update({ openLayout: value })}
        />
      </SettingRow>
      <SelectRow
        label="Seitenleiste beim Öffnen"
        field="openPanel"
        options={[
          ['thumbnails', 'Seiten'],
          ['outline', 'Lesezeichen'],
          ['none', 'Geschlossen'],
        ]}
      />
      <SettingRow label="Werkzeuge rechts" hint="Die Liste der Werkzeuge steht neben einem Dokument offen.">
        <SettingCheckbox field="openTools">Beim Öffnen zeigen</SettingCheckbox>
      </SettingRow>
    </SettingsSection>
  );
}

/**
 * Built once when the module loads, as the colours are fixed. Each label carries the colour's own
 * code, for instance 'Textfarbe #182236'.
 */
const TEXT_SWATCHES = TEXT_COLORS.map((color) => ({ value: color, label: `Textfarbe ${color}` }));

/**
 * Everything here but the spelling check and the fillable places shapes new text. The slider's
 * range of 6 to 36 has to stay within the range that settings.ts accepts for textSize; beyond it,
 * update would pass the value over and the slider would not move.
 */
export function EditSettings() {
  const textSize = settingsStore((state) => state.textSize);
  const textColor = settingsStore((state) => state.textColor);
  // Taken without a subscription, because update is created once with the store and isn't replaced
  // by later changes.
  const { update } = settingsStore.getState();
  return (
    <SettingsSection id="edit" title="Bearbeiten">
      <SelectRow
        label="Schriftart für neuen Text"
        field="textFamily"
        options={[
          ['sans', 'Serifenlos'],
          ['serif', 'Serif'],
          ['mono', 'Festbreite'],
        ]}
      />
      <SliderRow
        label="Schriftgröße für neuen Text"
        value={textSize}
        min={6}
        max={36}
        step={0.5}
        text={`${NUMBER_FORMAT.format(textSize)} pt`}
        onChange={(value) => update({ textSize: value })}
      />
      <SettingRow label="Textfarbe für neuen Text">
        <ColorSwatches
          label="Textfarbe für neuen Text"
          customLabel="Eigene Textfarbe"
          colors={TEXT_SWATCHES}
          value={textColor}
          onChange={(value) => update({ textColor: value })}
        />
      </SettingRow>
      <SettingRow
        label="Passende Größe"
        hint="Neuer Text nimmt die Größe der Beschriftung oder Spalte daneben und wird kleiner, bis er in die Zelle passt."
      >
        <SettingCheckbox field="autoSize">Größe automatisch wählen</SettingCheckbox>
      </SettingRow>
      <SettingRow label="Rechtschreibung">
        <SettingCheckbox field="spellcheck">Beim Schreiben prüfen</SettingCheckbox>
      </SettingRow>
      <SettingRow label="Ausfüllbare Stellen" hint="Tabellenzellen, Linien, Kästchen und Lücken in Formularen.">
        <div>
          <SettingCheckbox field="clickToFill">
            {forPointer('Ein Klick', 'Ein Tippen')} beginnt dort zu schreiben
          </SettingCheckbox>
          <SettingCheckbox field="showSlots">Beim Öffnen hervorheben</SettingCheckbox>
        </div>
      </SettingRow>
    </SettingsSection>
  );
}

/**
 * Empties the list of recent documents and then tells which of two outcomes came about. If two
 * entries are still there afterwards, `left` is 2 and the message says that documents with unsaved
 * changes stay; at 0 it says that the list is empty.
 */
async function clearRecent() {
  await recentStore.getState().clear();
  // Read afresh after the wait, because a count taken before it would still include the entries
  // that were just removed.
  const left = recentStore.getState().items.length;
  notify.ok(
    left
      ? 'Die Liste ist geleert. Dokumente mit ungespeicherten Änderungen bleiben.'
      : 'Die Liste der zuletzt geöffneten Dokumente ist leer.',
  );
}

export function KeepSettings() {
  // `every` is true for an empty list, so the button is disabled both when nothing is listed and
  // when all entries have unsaved changes. A single entry without unsaved changes enables it.
  const nothingToClear = recentStore(({ items }) => items.every(({ unsaved }) => unsaved));
  // Loaded after the section appears; the note at the end is drawn only once the value is true.
  const isCleared = useLoaded(isStorageCleared, []).value;
  return (
    <SettingsSection id="keep" title="Sichern">
      <SettingRow
        label="Änderungen auf diesem Gerät sichern"
        hint="Nach einem Absturz oder Neuladen ist alles wieder da. Geschützte Dokumente werden nie ungeschützt gesichert."
      >
        <SettingCheckbox field="keepLocal">Laufend sichern</SettingCheckbox>
      </SettingRow>
      <SettingRow
        label="Versionen"
        hint="Jeder gespeicherte Stand bleibt zum Vergleichen und Wiederherstellen, über die Sitzung hinaus."
      >
        <SettingCheckbox field="keepVersions">Versionen behalten</SettingCheckbox>
      </SettingRow>
      <SettingRow label="Zuletzt geöffnet" hint="Die Startseite zeigt die letzten Dokumente mit Vorschaubild.">
        <SettingCheckbox field="showRecent">Anzeigen</SettingCheckbox>
        <Button size="sm" variant="ghost" disabled={nothingToClear} onClick={() => void clearRecent()}>
          Liste leeren
        </Button>
      </SettingRow>
      {isCleared && <Hint styleClass="py-4">{CLEARING_NOTE}</Hint>}
    </SettingsSection>
  );
}

/**
 * The name field keeps its own text and takes the stored name just once, when it mounts. What is
 * typed waits in a ref and reaches the store when the field loses the focus or the row unmounts,
 * so the settings aren't written at every key.
 */
function NameRow() {
  const id = useId();
  // Nothing until someone types: another window or the account may set the name meanwhile.
  const typed = useRef<string>(undefined);
  // Stores ' Grace ' as 'Grace' and does nothing if no one has typed. A field that was emptied
  // holds '', not undefined, so it does clear the name. The callback must keep its identity: the
  // effect below returns it as its cleanup, and a new function on each render would store
  // half-typed names.
  const store = useCallback(() => {
    if (typed.current !== undefined) settingsStore.getState().update({ authorName: typed.current.trim() });
    // Forgotten once stored, so that an unmount after the blur doesn't write the same name again
    // over one set elsewhere in between.
    typed.current = undefined;
  }, []);
  // Escape closes the dialog before the field loses the focus.
  useEffect(() => store, [store]);
  return (
    <SettingRow label="Dein Name" hint="Steht als Autor an Kommentaren, Stempeln und Unterschriften." controlId={id}>
      <TextInput
        id={id}
        name="author"
        autoComplete="name"
        placeholder="Vorname Nachname…"
        styleClass="sm:w-64"
        defaultValue={settingsStore.getState().authorName}
        onChange={(event) => {
          // Kept with its spaces; trimming waits until the name is stored, so a space between two
          // names can be typed normally.
          typed.current = event.target.value;
        }}
        onBlur={store}
      />
    </SettingRow>
  );
}

/**
 * The name has its own component because it is stored late, while both sliders store at every
 * change. Their ranges match the checks in settings.ts: 0.5 to 2 for the speed and 14 to 30 for
 * the text size.
 */
export function PersonSettings() {
  // Shown with one decimal and a comma, so 1.5 reads '1,5×'. The fixed decimal also hides the
  // rounding remainders that steps of 0.1 can leave.
  const speechRate = settingsStore((state) => state.speechRate);
  const readerSize = settingsStore((state) => state.readerSize);
  const { update } = settingsStore.getState();
  return (
    <SettingsSection id="person" title="Persönlich & Vorlesen">
      <NameRow />
      <SliderRow
        label="Vorlesetempo"
        icon={<Volume2 className="size-4.5 text-muted" aria-hidden />}
        value={speechRate}
        min={0.5}
        max={2}
        step={0.1}
        text={`${speechRate.toFixed(1).replace('.', ',')}×`}
        onChange={(value) => update({ speechRate: value })}
      />
      <SliderRow
        label="Schrift der Textansicht"
        value={readerSize}
        min={14}
        max={30}
        step={1}
        text={`${readerSize} px`}
        onChange={(value) => update({ readerSize: value })}
      />
    </SettingsSection>
  );
}
