/** All settings in sections, found by search, in effect at once. */

import { type ComponentType, type KeyboardEvent, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { SearchInput } from '../../ui/controls/search-input.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { desktopBridge } from '../files/desktop/desktop-bridge.ts';
import { EditSettings, KeepSettings, PersonSettings, ViewSettings } from './settings-general.tsx';
import { LookSettings } from './settings-look.tsx';
import { ProgramSettings, TrustSettings } from './settings-program.tsx';
import {
  matchesSection,
  SETTINGS_SECTIONS,
  type SettingsSectionEntry,
  type SettingsSectionId,
} from './settings-sections.ts';

/**
 * The Record type demands a view for each section id, so a section added to the list doesn't
 * compile until it has one here.
 */
const SETTINGS_SECTION_VIEWS: Record<SettingsSectionId, ComponentType> = {
  look: LookSettings,
  view: ViewSettings,
  edit: EditSettings,
  keep: KeepSettings,
  person: PersonSettings,
  trust: TrustSettings,
  program: ProgramSettings,
};

const WHERE = desktopBridge
  ? 'Gilt für Parvela auf diesem Computer und bleibt hier.'
  : 'Gilt für diesen Browser und bleibt auf diesem Gerät.';

/**
 * All tabs point to the same panel, whose content changes with the choice.
 */
const PANEL_ID = 'settings-panel';
const tabId = (id: SettingsSectionId) => `settings-tab-${id}`;

/** On a phone the tabs scroll sideways. */
const bringIntoSight = (tab: HTMLElement | null) => tab?.scrollIntoView({ block: 'nearest', inline: 'center' });

interface SectionTabsProps {
  /** None while a search shows several. */
  current: SettingsSectionId | null;
  /**
   * Only dims the tabs that don't match; they can still be chosen.
   */
  isFound: (section: SettingsSectionEntry) => boolean;
  onChoose: (id: SettingsSectionId) => void;
}

/**
 * Just one tab is in the Tab order, and the arrow keys move between them.
 */
function SectionTabs({ current, isFound, onChoose }: SectionTabsProps) {
  const step = (event: KeyboardEvent, index: number) => {
    // Other keys give undefined and keep their usual effect. Both pairs of arrows work, as the
    // tabs stand in a column on wide windows and in a row on narrow ones.
    const direction = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    // Wraps at both ends. With seven sections, a step down from index 6 gives 7 % 7 = 0, the
    // first; a step up from 0 gives -1, which `at` takes as the last.
    const next = SETTINGS_SECTIONS.at((index + direction) % SETTINGS_SECTIONS.length)!;
    onChoose(next.id);
    // The tab can take the focus at once: all of them stay rendered, and a `tabIndex` of -1
    // doesn't prevent focusing from code.
    document.getElementById(tabId(next.id))?.focus();
  };
  return (
    <div
      role="tablist"
      aria-label="Bereiche"
      aria-orientation="vertical"
      className="flex gap-1 max-md:-mx-1 max-md:overflow-x-auto max-md:px-1 max-md:py-1 md:flex-col"
    >
      {SETTINGS_SECTIONS.map((section, index) => {
        const { id, label, Icon } = section;
        // During a search `current` is null and no tab is selected. The first one then takes the
        // place in the Tab order, or the keyboard couldn't enter the list.
        const selected = id === current;
        return (
          <button
            key={id}
            type="button"
            role="tab"
            id={tabId(id)}
            ref={selected ? bringIntoSight : undefined}
            aria-selected={selected}
            aria-controls={PANEL_ID}
            tabIndex={selected || (current === null && index === 0) ? 0 : -1}
            className={classes(
              'flex h-9 shrink-0 items-center gap-2.5 rounded-field px-2.5 text-left text-label font-semibold transition',
              selected ? 'bg-accent-soft text-accent-ink' : 'text-muted hover:bg-hover hover:text-ink',
              !isFound(section) && 'opacity-50',
            )}
            onClick={() => onChoose(id)}
            onKeyDown={(event) => step(event, index)}
          >
            <Icon className={classes('size-4.5 shrink-0', selected && 'fill-accent/20')} aria-hidden />
            {label}
          </button>
        );
      })}
    </div>
  );
}

export function SettingsDialog() {
  // Read without subscribing: `at` only decides where the dialog starts, and later changes to it
  // don't move an open dialog.
  const { at, close } = dialogStore.getState();
  // A missing or unknown `at` leads to `look`.
  const [current, setCurrent] = useState(() => SETTINGS_SECTIONS.find(({ id }) => id === at)?.id ?? 'look');
  const [search, setSearch] = useState('');
  // Blanks alone don't count as a search, so the current section stays in view.
  const searching = search.trim() !== '';
  // A search shows all matching sections below each other, whichever tab was chosen; without one,
  // just the current section is shown. `current` is kept meanwhile, so clearing the field leads
  // back to it.
  const shown = SETTINGS_SECTIONS.filter((section) =>
    searching ? matchesSection(section, search) : section.id === current,
  );

  return (
    <Dialog
      open
      onOpenChange={(open) => !open && close()}
      width="xl"
      title="Einstellungen"
      description={`${WHERE} Jede Änderung wirkt sofort.`}
      footer={
        <Button variant="primary" onClick={close}>
          Fertig
        </Button>
      }
    >
      <div className="flex gap-x-10 gap-y-5 max-md:flex-col md:min-h-[min(624px,calc(90dvh-190px))]">
        <nav
          aria-label="Bereiche der Einstellungen"
          className="flex flex-col gap-3 md:sticky md:top-0 md:w-[210px] md:shrink-0 md:self-start"
        >
          <SearchInput
            label="Einstellung suchen"
            placeholder="Einstellung suchen …"
            value={search}
            onChange={setSearch}
          />
          <SectionTabs
            current={searching ? null : current}
            isFound={(section) => matchesSection(section, search)}
            onChoose={(id) => {
              // Choosing a tab ends the search; otherwise the panel would go on showing the
              // results instead of the chosen section.
              setSearch('');
              setCurrent(id);
            }}
          />
        </nav>
        <div
          role="tabpanel"
          id={PANEL_ID}
          aria-label={searching ? 'Suchergebnisse' : shown[0]?.label}
          className="flex min-w-0 flex-1 flex-col gap-8"
        >
          {shown.map(({ id }) => {
            const Section = SETTINGS_SECTION_VIEWS[id];
            // Keyed by section, so one that still matches while the search text changes stays
            // mounted and keeps its state.
            return <Section key={id} />;
          })}
          {shown.length === 0 && <EmptyState title={`Keine Einstellung passt zu „${search}“.`} />}
        </div>
      </div>
    </Dialog>
  );
}
