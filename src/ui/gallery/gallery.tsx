/** Every control of the kit in every state, to see at a glance whether it is right in all schemes and sizes. */

import { Bold, FileText, Italic, MessageSquare, Plus, Save, Search, Strikethrough } from 'lucide-react';
import { useState } from 'react';
import { Button, type ButtonVariant } from '../controls/button.tsx';
import { Checkbox } from '../controls/checkbox.tsx';
import { EmptyState } from '../controls/empty-state.tsx';
import { Field } from '../controls/field.tsx';
import { IconButton } from '../controls/icon-button.tsx';
import { ProgressBar } from '../controls/progress-bar.tsx';
import { SegmentedControl } from '../controls/segmented-control.tsx';
import { Select } from '../controls/select.tsx';
import { Shortcut } from '../controls/shortcut-badge.tsx';
import { SidePanel } from '../controls/side-panel.tsx';
import { TextField, TextInput } from '../controls/text-input.tsx';
import { ToastViewport } from '../controls/toasts.tsx';
import { TooltipProvider } from '../controls/tooltip.tsx';
import { formatByteSize, formatMediumDate } from '../formats.ts';
import { LookControls } from './look-controls.tsx';
import { Popups } from './popups.tsx';
import { Section } from './section.tsx';
import { Tokens } from './tokens.tsx';
import { Lists, Results, Runs, Values } from './tool-controls.tsx';

/**
 * The variant is also the React key of its row, so each may appear once. The tuple type lets the
 * compiler check it against ButtonVariant.
 */
const BUTTONS: [ButtonVariant, string][] = [
  ['primary', 'Speichern'],
  ['accent', 'Unterschreiben'],
  ['secondary', 'Drucken'],
  ['ghost', 'Abbrechen'],
  ['danger', 'Löschen'],
];

/**
 * Name, size in bytes and midnight UTC, with months counted from 0, so `8` is September. The sizes
 * come out as 1,4 MB, 46 MB and 89 KB: 91,111 / 1024 is 88.98, which rounds to 89,0 and loses its
 * zero. Without `as const` the parts would be typed as string or number, and the formatters would
 * refuse them. Days follow the device's time zone, so west of Greenwich the first reads
 * 10.01.2026.
 */
const FILES = [
  ['Mietvertrag 2026.pdf', 1_480_000, Date.UTC(2026, 0, 11)],
  ['Röntgenbefund Knie links mit allen Aufnahmen der letzten drei Jahre.pdf', 48_200_000, Date.UTC(2026, 8, 2)],
  ['Rechnung 4711.pdf', 91_111, Date.UTC(2026, 10, 28)],
] as const;

/**
 * The state in Choices starts at `continuous`, so that value has to stay in this list.
 */
const ARRANGEMENTS = [
  { value: 'continuous', label: 'Fortlaufend' },
  { value: 'single', label: 'Einzelseite' },
  { value: 'spread', label: 'Doppelseite' },
];

/**
 * Draws one row for each variant: with icon, small and disabled, which makes 5 × 3 = 15 buttons. A
 * variant added to BUTTONS gets its row without further work here.
 */
function Buttons() {
  return (
    <Section title="Knöpfe">
      <div className="flex flex-col gap-3">
        {BUTTONS.map(([variant, text]) => (
          <div key={variant} className="flex flex-wrap items-center gap-2">
            <Button variant={variant} icon={<Save aria-hidden />}>
              {text}
            </Button>
            <Button variant={variant} size="sm">
              {text}
            </Button>
            <Button variant={variant} disabled>
              {text}
            </Button>
          </div>
        ))}
      </div>
    </Section>
  );
}

/**
 * In this card only the bold button changes when clicked; the others keep the state written here.
 * The search button leaves `active` out while Kursiv passes `false`, so a missing and a negative
 * value can be compared. The combinations below serve as keys and must differ from one another.
 */
function IconButtons() {
  const [bold, setBold] = useState(true);
  return (
    <Section title="Symbolknöpfe und Kürzel">
      <div className="flex flex-wrap items-center gap-1">
        <IconButton label="Suchen" shortcut="Strg+F">
          <Search aria-hidden />
        </IconButton>
        <IconButton label="Fett" shortcut="Strg+B" active={bold} onClick={() => setBold(!bold)}>
          <Bold aria-hidden />
        </IconButton>
        <IconButton label="Kursiv" shortcut="Strg+I" active={false}>
          <Italic aria-hidden />
        </IconButton>
        <IconButton label="Durchgestrichen" disabled>
          <Strikethrough aria-hidden />
        </IconButton>
        <IconButton size="sm" label="Hinzufügen">
          <Plus aria-hidden />
        </IconButton>
        <IconButton size="sm" label="Kommentare" active>
          <MessageSquare aria-hidden />
        </IconButton>
      </div>
      <div className="mt-4 flex flex-wrap items-center gap-2">
        {['Strg+Umschalt+Z', 'Strg+Minus', 'Bild_ab', 'F3', '/'].map((combination) => (
          <Shortcut key={combination}>{combination}</Shortcut>
        ))}
        <span className="rounded-field bg-ink p-2">
          <Shortcut tone="inverse">Strg+Plus</Shortcut>
        </span>
      </div>
    </Section>
  );
}

/**
 * This card keeps no state: the fields get a start value at most, and the error at `3-1` is fixed,
 * so correcting the text doesn't remove it. Field and Select are given the same id `zoom`, which
 * must match and be unique in the page. The two controls without a visible label need their
 * `aria-label`, or the accessibility test would report them.
 */
function Fields() {
  return (
    <Section title="Felder">
      <div className="grid gap-5 sm:grid-cols-2">
        <TextField label="Dein Name" placeholder="Vorname Nachname…" hint="Steht als Autor an Kommentaren." />
        <TextField label="Seiten" defaultValue="3-1" error="Der Bereich endet vor seinem Anfang." />
        <Field label="Zoom beim Öffnen" controlId="zoom">
          <Select id="zoom">
            <option>Automatisch</option>
            <option>Seitenbreite, auch auf sehr schmalen Bildschirmen</option>
          </Select>
        </Field>
        <TextField label="Aussteller" defaultValue="Nicht änderbar" disabled />
        <TextInput aria-label="Einstellung suchen" placeholder="Einstellung suchen …" type="search" />
        <Select aria-label="Schriftart" disabled>
          <option>Serifenlos</option>
        </Select>
      </div>
    </Section>
  );
}

/**
 * The three bars show 0, a share of 0.62 and `null`, which stands for work whose share isn't
 * known. The disabled box is held ticked by a handler that does nothing.
 */
function Choices() {
  // One value for two opposite boxes: while it is true, the first is ticked and the second is not.
  // Ticking the second reports true, stores `!true` and so clears the first.
  const [keep, setKeep] = useState(true);
  const [arrangement, setArrangement] = useState('continuous');
  return (
    <Section title="Auswahl und Fortschritt">
      <Checkbox checked={keep} onChange={setKeep} hint="Nach einem Absturz ist alles wieder da.">
        Laufend sichern
      </Checkbox>
      <Checkbox checked={!keep} onChange={(checked) => setKeep(!checked)}>
        Nur beim Schließen fragen
      </Checkbox>
      <Checkbox checked onChange={() => {}} hint="Legt die Organisation fest." disabled>
        Metadaten entfernen
      </Checkbox>
      <div className="mt-4 mb-6">
        <SegmentedControl
          label="Seiten anordnen"
          value={arrangement}
          onChange={setArrangement}
          options={ARRANGEMENTS}
        />
      </div>
      <div className="flex flex-col gap-4">
        <ProgressBar label="Noch am Anfang" value={0} />
        <ProgressBar label="Texterkennung" value={0.62} />
        <ProgressBar label="Wird geladen" value={null} />
      </div>
    </Section>
  );
}

/**
 * Both panels sit in boxes of fixed height that cut off what overflows, one filled and one empty.
 * Their `onClose` does nothing, so they stay. The second file name is too long for its row:
 * `min-w-0` lets its column shrink below the width of the text, without which `truncate` could not
 * shorten it.
 */
function Panels() {
  return (
    <Section title="Seitenleisten" wide>
      <div className="grid gap-4 sm:grid-cols-2">
        <div className="h-72 overflow-hidden rounded-panel border border-line">
          <SidePanel
            title="Anhänge dieses Dokuments und seiner Fassungen"
            onClose={() => {}}
            actions={
              <IconButton size="sm" label="Anhang hinzufügen">
                <Plus aria-hidden />
              </IconButton>
            }
          >
            <ul className="divide-y divide-line px-4">
              {FILES.map(([name, size, date]) => (
                <li key={name} className="flex gap-4 py-3">
                  <span className="min-w-0 flex-1">
                    <span className="block truncate text-label font-semibold">{name}</span>
                    <span className="text-caption text-muted tabular-nums">{formatMediumDate(date)}</span>
                  </span>
                  <span className="text-caption text-muted tabular-nums">{formatByteSize(size)}</span>
                </li>
              ))}
            </ul>
          </SidePanel>
        </div>
        <div className="h-72 overflow-hidden rounded-panel border border-line">
          <SidePanel title="Lesezeichen" onClose={() => {}}>
            <EmptyState icon={<FileText aria-hidden />} title="Noch keine Lesezeichen">
              Markiere eine Überschrift und lege hier eines an.
            </EmptyState>
          </SidePanel>
        </div>
      </div>
    </Section>
  );
}

/**
 * The grid is dense: from the `lg` width on, a later narrow card can move up into a gap left by a
 * wide one, so the order seen may differ from the order here, which the keyboard follows. The
 * browser test waits for the heading `Bedienelemente` before it begins, so the two must agree.
 */
export function Gallery() {
  return (
    <TooltipProvider>
      <main className="mx-auto max-w-6xl px-4 py-8 sm:px-8">
        <h1 className="mb-5 text-2xl font-extrabold tracking-tight">Bedienelemente</h1>
        <LookControls />
        <div className="mt-8 grid grid-flow-dense gap-5 lg:grid-cols-2">
          <Buttons />
          <Fields />
          <IconButtons />
          <Popups />
          <Choices />
          <Tokens />
          <Values />
          <Runs />
          <Results />
          <Lists />
          <Panels />
        </div>
      </main>
      <ToastViewport />
    </TooltipProvider>
  );
}
