/** The gallery's cards for what tool panels are made of: values, long runs and long lists. */

import { useState } from 'react';
import { Badge } from '../controls/badge.tsx';
import { Button } from '../controls/button.tsx';
import { ColorField } from '../controls/color-field.tsx';
import { ColorSwatches } from '../controls/color-swatches.tsx';
import { Disclosure } from '../controls/disclosure.tsx';
import { ErrorLine } from '../controls/error-line.tsx';
import { GroupLabel } from '../controls/field.tsx';
import { Hint } from '../controls/hint.tsx';
import { LabelledChoice, SelectField } from '../controls/labelled-choice.tsx';
import { Finding } from '../controls/lists/finding.tsx';
import { Tree } from '../controls/lists/tree.tsx';
import { VirtualList } from '../controls/lists/virtual-list.tsx';
import { Note } from '../controls/note.tsx';
import { BoundedNumberField, NumberField } from '../controls/number-field.tsx';
import { PanelSection } from '../controls/panel-section.tsx';
import { RadioGroup } from '../controls/radio-group.tsx';
import { RunStatus } from '../controls/run-status.tsx';
import { SearchInput } from '../controls/search-input.tsx';
import { SidePanel } from '../controls/side-panel.tsx';
import { SliderField } from '../controls/slider.tsx';
import { TextAreaField } from '../controls/text-area.tsx';
import { type RunContext, useRun } from '../use-run.ts';
import { Section } from './section.tsx';

/**
 * The colour chosen at first in Values is the blue one here; ColorField can set others that have
 * no swatch.
 */
const COLORS = [
  { value: '#ffd400', label: 'Gelb' },
  { value: '#12b76a', label: 'Grün' },
  { value: '#2e90fa', label: 'Blau' },
  { value: '#b8243c', label: 'Rot' },
];

/**
 * The last one has no hint, so the choices can be seen with and without.
 */
const QUALITIES = [
  { value: 72, label: 'Klein', hint: 'Zum Lesen am Bildschirm.' },
  { value: 150, label: 'Mittel', hint: 'Reicht für den Drucker im Büro.' },
  { value: 300, label: 'Groß' },
];

export function Values() {
  // Text, unlike the size below, so the state can also hold an empty or half-typed entry.
  const [copies, setCopies] = useState('2');
  const [size, setSize] = useState(11);
  const [color, setColor] = useState('#2e90fa');
  const [opacity, setOpacity] = useState(40);
  const [quality, setQuality] = useState(150);
  // One state behind three controls: picking 300 in one of them moves the other two from 150 as
  // well. Swatches and colour field share `color` in the same way.
  const choice = { value: quality, onChange: setQuality, options: QUALITIES };
  return (
    <Section title="Werte">
      <div className="grid gap-5 sm:grid-cols-2">
        <NumberField label="Exemplare" min={1} value={copies} onChange={setCopies} />
        <BoundedNumberField label="Größe in pt" min={4} max={144} value={size} onChange={setSize} />
        <GroupLabel label="Farbe">
          <ColorSwatches label="Farbe" colors={COLORS} value={color} onChange={setColor} customLabel="Eigene Farbe" />
        </GroupLabel>
        <ColorField label="Füllung" value={color} onChange={setColor} />
        <SliderField label="Deckkraft" min={5} max={100} value={opacity} text={`${opacity} %`} onChange={setOpacity} />
        <LabelledChoice label="Bilder" {...choice} />
        <GroupLabel label="Qualität">
          <RadioGroup label="Qualität" {...choice} />
        </GroupLabel>
        <SelectField label="Auflösung" {...choice} />
        <TextAreaField label="Nachricht" placeholder="Bitte bis Freitag ansehen." styleClass="sm:col-span-2" />
      </div>
    </Section>
  );
}

/**
 * A make-believe run that fails in the end. It reports page 1 as 1 / 40 = 0.025 and page 30 as
 * 0.75, waits 100 ms after each, and throws after about 3 seconds, so progress and failure can
 * both be watched.
 */
async function readPages({ signal, report }: RunContext): Promise<void> {
  for (let pageNumber = 1; pageNumber <= 30; pageNumber++) {
    // Asked once per page: a cancel during a wait is noticed at the start of the next round,
    // before another page is reported.
    signal.throwIfAborted();
    report(pageNumber / 40, `Seite ${pageNumber} von 40`);
    await new Promise((done) => setTimeout(done, 100));
  }
  throw new Error('Seite 31 lässt sich nicht lesen.');
}

/**
 * Button and status share one run. The button is disabled while the run is busy, which prevents a
 * second start from here; readPages gets its signal and report function through `run.start`. The
 * section below shows a fixed error, whatever the run does.
 */
export function Runs() {
  const run = useRun();
  return (
    <Section title="Lange Arbeiten">
      <div className="rounded-panel border border-line">
        <PanelSection title="Text erkennen">
          <Button variant="primary" disabled={run.busy} onClick={() => run.start(readPages)}>
            Starten
          </Button>
          <RunStatus run={run} label="Text wird erkannt" />
        </PanelSection>
        <PanelSection title="Letzter Versuch">
          <ErrorLine>Die Datei ist beschädigt.</ErrorLine>
        </PanelSection>
      </div>
    </Section>
  );
}

/**
 * The search text goes back into its field and nowhere else, so the findings below stay as they
 * are whatever is typed.
 */
export function Results() {
  const [search, setSearch] = useState('');
  return (
    <Section title="Ergebnisse">
      <div className="flex flex-col gap-3 text-label">
        <Note title="2,4 MB → 610 KB">75 % kleiner.</Note>
        <Note tone="warn">Die Kopie ist nicht verschlüsselt.</Note>
        <div className="flex gap-2">
          <Badge>12</Badge>
          <Badge tone="ok">Unverändert</Badge>
          <Badge tone="danger">Ungültig</Badge>
        </div>
        <SearchInput label="Prüfungen durchsuchen" placeholder="Suchen …" value={search} onChange={setSearch} />
        <ul className="flex flex-col gap-2.5">
          <Finding tone="danger" label="Problem" title="Zwei Schriften fehlen" detail="Seite 3 und 7." />
          <Finding tone="ok" label="in Ordnung" title="Alle Bilder sind scharf genug" />
        </ul>
        <Disclosure summary="Details">
          <Hint>Geprüft wird, was sich am Aufbau der Datei erkennen lässt.</Hint>
        </Disclosure>
      </div>
    </Section>
  );
}

interface Chapter {
  title: string;
  /**
   * Missing in a chapter without parts; `childrenOf` then returns undefined, which the tree has to
   * take as a leaf.
   */
  parts?: Chapter[];
}

/**
 * Each chapter brings four nodes on three levels, 800 in total. Titles such as Überblick occur 200
 * times, so a title alone doesn't identify a node.
 */
const CHAPTERS: Chapter[] = Array.from({ length: 200 }, (_, index) => ({
  title: `Kapitel ${index + 1}`,
  parts: [{ title: 'Überblick' }, { title: 'Einzelheiten', parts: [{ title: 'Beispiel' }] }],
}));

/**
 * `index % 9` varies the length from one to nine sentences: remark 9 has nine, remark 10 has one
 * again. The leading number makes each text unique, which `keyOf` relies on, as it returns the
 * text itself.
 */
const REMARKS = Array.from({ length: 5000 }, (_, index) => `${index + 1}. ${'Bitte prüfen. '.repeat(1 + (index % 9))}`);

/**
 * The grid gives each panel a fixed height, so the long contents are held inside it instead of
 * stretching the page. `startsExpanded` says yes where the first entry of its second argument is 0
 * or absent.
 */
export function Lists() {
  return (
    <Section title="Baum und lange Liste" wide>
      <div className="grid gap-4 *:h-72 *:overflow-hidden *:rounded-panel *:border *:border-line sm:grid-cols-2">
        <SidePanel title="Inhalt" onClose={() => {}}>
          <div className="p-2">
            <Tree label="Kapitel" nodes={CHAPTERS} childrenOf={({ parts }) => parts} startsExpanded={(_, [at]) => !at}>
              {({ title }) => <span className="truncate">{title}</span>}
            </Tree>
          </div>
        </SidePanel>
        <SidePanel title="Anmerkungen" onClose={() => {}}>
          <VirtualList label="Anmerkungen" items={REMARKS} keyOf={(text) => text} rowHeight={48}>
            {(text) => (
              <button type="button" className="block w-full border-b border-line px-4 py-3 text-left text-label">
                {text}
              </button>
            )}
          </VirtualList>
        </SidePanel>
      </div>
    </Section>
  );
}
