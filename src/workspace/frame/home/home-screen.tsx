/** What the window shows without a document: opening, recent documents, quick actions, templates, tools. */

import { ArrowRight, Cloud, FolderOpen, Globe, HardDrive, type LucideIcon, ShieldCheck, WifiOff } from 'lucide-react';
import { useId, useState } from 'react';
import { Button } from '../../../ui/controls/button.tsx';
import { classes } from '../../../ui/controls/classes.ts';
import { Hint } from '../../../ui/controls/hint.tsx';
import { Logo } from '../../../ui/controls/logo.tsx';
import { dialogStore } from '../../../ui/dialog-store.ts';
import { forPointer } from '../../../ui/taps.ts';
import { recentStore } from '../../files/recent/recent-store.ts';
import { settingsStore } from '../../settings/settings.ts';
import { pickAndOpen } from '../opening.ts';
import { findTool, toolSections } from '../tools.ts';
import { chooseGreeting, QUICK_ACTIONS, startTool } from './home.ts';
import { HeroArt, PrivacyArt, QuickActionArt } from './home-art.tsx';
import { HomeSection } from './home-section.tsx';
import { RecentCard } from './recent-card.tsx';
import { TemplateList } from './template-list.tsx';

/**
 * Up to this many entries are shown without folding: six stand there whole, seven fold to six with
 * a button that shows the rest.
 */
const RECENT_SHOWN = 6;
/**
 * As many columns as fit at 240px, sharing what is left over. At 1160px with gaps of 12px that
 * makes four columns of 281px. min(100%, 240px) lets a column shrink in a container narrower than
 * that, where a fixed minimum would stick out.
 */
const CARD_GRID = 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,240px),1fr))] gap-3';
/**
 * Just the surface shared by quick actions and tools; layout and padding are added where it is
 * used.
 */
const CARD =
  'rounded-panel border border-line bg-surface text-left transition hover:border-line-strong hover:shadow-page';

/**
 * The two blurred circles lie at a negative z-index. isolate makes the section their stacking
 * context, so they stay above its background and under its content; without it they would slip
 * behind the section. overflow-hidden cuts off what hangs over the edge. The large drawing is
 * hidden below the lg width, where the grid has one column.
 */
function OpenArea() {
  return (
    <section
      aria-label="Dokument öffnen"
      className="relative isolate overflow-hidden rounded-dialog border border-line bg-surface"
    >
      <div
        className="absolute -top-32 -right-24 -z-10 size-96 rounded-full bg-accent-soft blur-3xl in-data-[theme=dark]:opacity-50 in-data-[theme=gray]:opacity-50"
        aria-hidden
      />
      <div
        className="absolute right-1/3 -bottom-48 -z-10 size-96 rounded-full bg-select blur-3xl in-data-[theme=dark]:opacity-50 in-data-[theme=gray]:opacity-50"
        aria-hidden
      />
      <div className="grid items-center gap-8 p-6 sm:p-10 lg:grid-cols-[1.1fr_0.9fr]">
        <div className="min-w-0">
          <Logo height={40} />
          <p className="mt-8 text-body font-bold text-accent-ink">{chooseGreeting()}</p>
          <h1 className="mt-1 text-[1.75rem] leading-tight font-extrabold tracking-[-0.022em] text-balance sm:text-[2.125rem]">
            Was machst du heute mit deinen PDFs?
          </h1>
          <p className="mt-3 max-w-[34rem] text-body text-pretty text-muted">
            Bearbeiten, ausfüllen, unterschreiben, zusammenführen. Alles im Browser, alles auf deinem Gerät.
          </p>
          <div className="mt-6 rounded-panel border-2 border-dashed border-line-strong bg-surface p-5">
            <h2 className="text-body font-bold">
              <span className="pointer-coarse:hidden">PDF hierher ziehen</span>
              <span className="hidden pointer-coarse:inline">PDF öffnen</span>
            </h2>
            <p className="mt-1 text-label font-normal text-pretty text-muted">
              Oder eine Datei auswählen. Bilder, Text, Word, Excel, PowerPoint, OpenDocument, HTML, Markdown und{' '}
              <span className="whitespace-nowrap">E-Rechnungen</span> öffnet Parvela als neues PDF.
            </p>
            <div className="mt-4 flex flex-wrap gap-2">
              <Button variant="primary" icon={<FolderOpen aria-hidden />} onClick={() => void pickAndOpen()}>
                Datei öffnen
              </Button>
              <Button icon={<Cloud aria-hidden />} onClick={() => dialogStore.getState().open('cloud')}>
                Aus Nextcloud öffnen
              </Button>
            </div>
          </div>
          <p className="mt-4 flex items-center gap-2 text-label text-ok">
            <ShieldCheck className="size-4.5 shrink-0" aria-hidden />
            Bleibt auf diesem Gerät. Nichts wird hochgeladen.
          </p>
        </div>
        <HeroArt className="w-full max-w-[460px] justify-self-center max-lg:hidden" />
      </div>
    </section>
  );
}

/**
 * Shows the list when the setting allows it or when at least one entry is unsaved. In the second
 * case the saved entries appear as well, as the list isn't filtered.
 */
function RecentDocuments() {
  // The three hooks come before the early return, since React needs the same hooks in the same
  // order on each render.
  const items = recentStore((state) => state.items);
  const showRecent = settingsStore((state) => state.showRecent);
  const [unfolded, setUnfolded] = useState(false);
  // Unsaved work is shown whatever the setting says, or nobody would find it again.
  if (!items.length || !(showRecent || items.some(({ unsaved }) => unsaved))) return null;
  // Folding needs more entries than the limit, so there is no button that would reveal nothing.
  // Once unfolded, the list stays so until the component is unmounted.
  const folded = !unfolded && items.length > RECENT_SHOWN;
  // A list of nothing but unsaved work offers no button to clear it.
  const canClear = items.some(({ unsaved }) => !unsaved);
  return (
    <HomeSection
      title="Zuletzt geöffnet"
      text={`Mit einem ${forPointer('Klick', 'Tippen')} wieder da, auch ohne Netz.`}
      action={
        canClear && (
          <Button size="sm" variant="ghost" onClick={() => void recentStore.getState().clear()}>
            Liste leeren
          </Button>
        )
      }
    >
      <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,180px),1fr))] gap-3 max-sm:grid-cols-2">
        {(folded ? items.slice(0, RECENT_SHOWN) : items).map((entry) => (
          <RecentCard key={entry.id} entry={entry} />
        ))}
      </div>
      {folded && (
        <Button size="sm" styleClass="mt-4" onClick={() => setUnfolded(true)}>
          Alle {items.length} zeigen
        </Button>
      )}
    </HomeSection>
  );
}

/**
 * Draws the cards from QUICK_ACTIONS. The tool is looked up on the click and not while drawing, so
 * the ids have to match those of the tools: a wrong one would still draw its card and fail when
 * pressed. The picture draws in the current colour and so takes on the text colour of the tile
 * around it.
 */
function QuickActions() {
  return (
    <HomeSection title="Schnell erledigt">
      <div className="grid gap-3 sm:grid-cols-2 lg:grid-cols-4">
        {QUICK_ACTIONS.map(({ id, art, tint, title, text }) => (
          <button
            key={id}
            type="button"
            className={classes('group flex flex-col p-3', CARD)}
            onClick={() => void startTool(findTool(id)!)}
          >
            <span className={classes('grid h-24 shrink-0 place-items-center rounded-field bg-canvas', tint)}>
              <QuickActionArt kind={art} className="h-20" />
            </span>
            <span className="mt-3 flex items-center gap-1.5 px-1 text-body font-bold">
              {title}
              <ArrowRight
                className="size-4 -translate-x-1 text-accent opacity-0 transition group-hover:translate-x-0 group-hover:opacity-100"
                aria-hidden
              />
            </span>
            <span className="mt-0.5 block px-1 pb-1 text-label font-normal text-pretty text-muted">{text}</span>
          </button>
        ))}
      </div>
    </HomeSection>
  );
}

/**
 * Lists the tools by section. The section title is both key and accessible name, so titles have to
 * differ. A click goes through startTool, as in the quick actions, but passes the tool itself
 * because no lookup is needed.
 */
function Tools() {
  const sections = toolSections();
  return (
    <HomeSection title="Werkzeuge" text="Alles, was ein PDF-Programm können muss, und einiges mehr.">
      <div className="flex flex-col gap-6">
        {sections.map(({ title, tint, tools }) => (
          <section key={title} aria-label={title}>
            <h3 className="mb-2.5 text-caption font-bold tracking-[0.06em] text-muted uppercase">{title}</h3>
            <div className={CARD_GRID}>
              {tools.map((tool) => (
                <button
                  key={tool.id}
                  type="button"
                  className={classes('flex items-center gap-3 p-3', CARD)}
                  onClick={() => void startTool(tool)}
                >
                  <span className={classes('grid size-12 shrink-0 place-items-center rounded-[10px]', tint)}>
                    <tool.icon className="size-6" aria-hidden />
                  </span>
                  <span className="min-w-0">
                    <span className="block text-label font-bold">{tool.label}</span>
                    <span className="block text-caption text-muted">{tool.description}</span>
                  </span>
                </button>
              ))}
            </div>
          </section>
        ))}
      </div>
    </HomeSection>
  );
}

/**
 * Icon is written with a capital because JSX takes a lower-case name for an HTML element. The
 * titles serve as keys and have to differ.
 */
const PRIVACY_POINTS: readonly { Icon: LucideIcon; title: string; text: string }[] = [
  { Icon: HardDrive, title: 'Kein Upload', text: 'Jede Bearbeitung läuft auf deinem Gerät.' },
  { Icon: WifiOff, title: 'Auch offline', text: 'Einmal geladen, ohne Netz nutzbar.' },
  { Icon: Globe, title: 'Aus Europa', text: 'Offene Standards, ohne fremde Dienste.' },
];

function PrivacyNote() {
  // Gives the heading an id of its own per instance, which names the section for assistive
  // technology without a fixed id that could clash elsewhere on the page.
  const titleId = useId();
  return (
    <section
      aria-labelledby={titleId}
      className="flex items-center gap-6 rounded-dialog border border-line bg-surface p-6 max-md:flex-col max-md:items-start sm:gap-10 sm:px-10"
    >
      <PrivacyArt className="w-full max-w-[220px] shrink-0 max-md:self-center" />
      <div className="min-w-0 flex-1">
        <h2 id={titleId} className="text-h2">
          Deine Dokumente bleiben bei dir
        </h2>
        <ul className="mt-4 grid gap-4 sm:grid-cols-3 md:grid-cols-1 lg:grid-cols-3 lg:gap-6">
          {PRIVACY_POINTS.map(({ Icon, title, text }) => (
            <li key={title} className="flex gap-3">
              <Icon className="mt-0.5 size-5 shrink-0 text-ok" aria-hidden />
              <div>
                <p className="text-label font-bold">{title}</p>
                <Hint>{text}</Hint>
              </div>
            </li>
          ))}
        </ul>
      </div>
    </section>
  );
}

/**
 * Scrolls by itself within the height it is given. The 4rem added to the maximum width equals the
 * side padding from sm up, 2rem on the left and on the right, which leaves 1160px for the content.
 * The gap comes from the flex column, so when RecentDocuments renders nothing, no empty space
 * stays behind.
 */
export function HomeScreen() {
  return (
    <div className="h-full overflow-y-auto">
      <div className="mx-auto flex max-w-[calc(1160px+4rem)] flex-col gap-12 px-4 py-6 sm:px-8 sm:py-8">
        <OpenArea />
        <RecentDocuments />
        <QuickActions />
        <TemplateList />
        <Tools />
        <PrivacyNote />
      </div>
    </div>
  );
}
