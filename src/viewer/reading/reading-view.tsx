/** The document's text in one column, page after page, to read on any screen and to listen to. */

import { AArrowDown, AArrowUp } from 'lucide-react';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type KeyboardEvent, memo, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { PageBlock } from '../../pdf/text/page-blocks.ts';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { ScrollArea } from '../../ui/controls/scroll-area.tsx';
import { ViewHeader } from '../../ui/controls/view-header.tsx';
import { matchesShortcut, prefersReducedMotion } from '../../ui/shortcut.ts';
import { documentStore, getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { useDocumentLanguage } from '../document-language.ts';
import { isReadAloud, readAloudStore } from './read-aloud.ts';
import { ReadAloudBar } from './read-aloud-bar.tsx';
import { ReadAloudToggle } from './read-aloud-toggle.tsx';
import { loadReadingPages, nextReaderSize, READER_TEXT_SIZES, type ReadingPage } from './reading-pages.ts';
import { keepReadingPlace, type ReadingPlace } from './reading-place.ts';
import './reading-view.css';

/**
 * One level lower than in the document, so a heading of level 1 becomes an `h2`.
 */
const HEADINGS = { 1: 'h2', 2: 'h3', 3: 'h4' } as const;

function ReadingBlock({ block }: { block: PageBlock }) {
  if (block.kind === 'heading') {
    // A heading of unknown level is treated as the lowest.
    const Heading = HEADINGS[block.level ?? 3];
    return <Heading>{block.text}</Heading>;
  }
  return <p className={block.kind === 'item' ? 'pv-reading-item' : undefined}>{block.text}</p>;
}

/**
 * The section and the hook that follows the reading must build the same id. The document's id is
 * part of it, so that equal page numbers of two documents don't clash.
 */
const sectionId = (documentId: string, page: number) => `reflow-${documentId}-${page}`;

interface PageSectionProps {
  documentId: string;
  number: number;
  page: ReadingPage;
  readAloud: boolean;
}

/**
 * Each publish brings a new array, but the pages in it are the same objects, so sections already
 * shown are not rendered again. For the same reason it gets a plain `readAloud` flag: when the
 * reading moves on, only the section it leaves and the one it enters change.
 */
const PageSection = memo(function PageSection({ documentId, number, page, readAloud }: PageSectionProps) {
  return (
    <section
      id={sectionId(documentId, number)}
      data-page={number}
      aria-label={`Seite ${number}`}
      className={classes(
        '-mx-4 scroll-mt-2 rounded-panel px-4 pt-6 pb-4 transition-colors sm:-mx-6 sm:px-6',
        readAloud && 'bg-select/60',
      )}
    >
      <div className="mb-5 flex items-center gap-3 font-sans text-caption font-semibold tracking-wider text-faint uppercase tabular-nums after:h-px after:flex-1 after:bg-line">
        Seite {number}
      </div>
      {page.blocks.map((block, index) => (
        <ReadingBlock key={index} block={block} />
      ))}
      {(page.blocks.length === 0 || page.isBare) && (
        <p className="font-sans text-label text-muted">
          {page.damaged
            ? 'Diese Seite lässt sich nicht lesen.'
            : `Auf dieser Seite steht ${page.blocks.length > 0 ? 'sonst ' : ''}kein lesbarer Text. Bei einem Scan hilft die Texterkennung.`}
        </p>
      )}
    </section>
  );
});

/** The pages read so far, always of the given engine document. */
function useReadingPages(proxy: PDFDocumentProxy): ReadingPage[] {
  // Pages are stored together with the engine document they came from, so that the two can't get
  // out of step.
  const [loaded, setLoaded] = useState<{ proxy: PDFDocumentProxy; pages: ReadingPage[] } | null>(null);
  useEffect(() => {
    const leaving = new AbortController();
    void loadReadingPages(proxy, leaving.signal, (pages) => setLoaded({ proxy, pages }));
    // Stops the old loading when the document changes or the view closes; it publishes nothing
    // after that.
    return () => leaving.abort();
  }, [proxy]);
  // After an edit, the old pages are still in the state until the first new one arrives. They are
  // held back here, as they may no longer match the document.
  return loaded?.proxy === proxy ? loaded.pages : [];
}

/**
 * Begins at the page that the person was at, and makes the page that they read here the document's page. Gives the
 * number of pages to show: none until that first page is read.
 */
function useReadingPlace(scroller: RefObject<HTMLDivElement | null>, doc: OpenDocument, read: number): number {
  const { id, proxy } = doc;
  const start = useRef<{ proxy: PDFDocumentProxy; page: number }>(null);
  // Set once for each engine document. The scrolling below changes the document's page all the
  // time; if the start followed it, the effect would run again and pull the person back to the top
  // of a section. After an edit, it begins anew at the page reached by then.
  if (start.current?.proxy !== proxy) start.current = { proxy, page: getDocument(id)?.page || 1 };
  // The document may have become shorter: page 7 of what are now 5 pages becomes 5.
  const startPage = Math.min(start.current.page, proxy.numPages);
  // With page 5 of 12 as the start, the counts 1, 2 and 3 show nothing; the next publish brings 10
  // pages, and all of them appear at once.
  const begun = read >= startPage;
  const place = useRef<ReadingPlace>(null);

  // A layout effect runs when the sections are in place but not yet painted, so page 1 doesn't
  // flash up first. It also runs before the effect below, which needs `place`.
  useLayoutEffect(() => {
    if (!begun) return;
    place.current = keepReadingPlace(scroller.current!, startPage, (page) => {
      // Skips the update if the page is already the right one, which spares the store's listeners.
      if (getDocument(id)?.page !== page) documentStore.getState().patch(id, { page });
    });
    return () => place.current?.stop();
  }, [begun, startPage, id, scroller]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: more pages read are more sections to watch
  useEffect(() => place.current?.watchSections(), [read]);
  // Zero keeps the sections out until the start page is among them, as there would be nothing to
  // scroll to.
  return begun ? read : 0;
}

/**
 * Scrolls when the page that is read changes, not with each sentence, so the person can look
 * around in between. A section that isn't there yet is passed over.
 */
function useFollowReading(documentId: string, page: number | null): void {
  useEffect(() => {
    if (page === null) return;
    const behavior = prefersReducedMotion() ? 'auto' : 'smooth';
    document.getElementById(sectionId(documentId, page))?.scrollIntoView({ behavior, block: 'start' });
  }, [documentId, page]);
}

/**
 * The settings allow sizes beyond the list, so the ends are compared with `<=` and `>=`: at 30,
 * the larger button is off, and the smaller one still works.
 */
function SizeButtons() {
  const size = settingsStore((state) => state.readerSize);
  const step = (direction: -1 | 1) => settingsStore.getState().update({ readerSize: nextReaderSize(size, direction) });
  return (
    <>
      <IconButton label="Schrift kleiner" disabled={size <= READER_TEXT_SIZES[0]} onClick={() => step(-1)}>
        <AArrowDown aria-hidden />
      </IconButton>
      <IconButton label="Schrift größer" disabled={size >= READER_TEXT_SIZES.at(-1)!} onClick={() => step(1)}>
        <AArrowUp aria-hidden />
      </IconButton>
    </>
  );
}

/** All of the text, without the window around it. */
function selectWholeText(event: KeyboardEvent<HTMLElement>): void {
  // Other keys pass through untouched, so that the arrows and the space bar still scroll.
  if (!matchesShortcut(event.nativeEvent, 'Strg+A')) return;
  event.preventDefault();
  // `currentTarget` is the article that listens, whichever element inside it has the focus.
  getSelection()?.selectAllChildren(event.currentTarget);
}

/**
 * Kept outside the component so that it stays the same function: React would call a new one after
 * every render and take the focus back each time. `preventScroll` leaves the scrolling to the
 * start page alone.
 */
const takeFocus = (element: HTMLElement | null) => element?.focus({ preventScroll: true });

/**
 * The pages read so far decide how many sections are shown, and the line at the end counts on
 * until all are read. That line appears even while no section does.
 */
export function ReadingView({ doc }: { doc: OpenDocument }) {
  const { id, proxy } = doc;
  const scroller = useRef<HTMLDivElement>(null);
  const language = useDocumentLanguage(proxy);
  const size = settingsStore((state) => state.readerSize);
  const pages = useReadingPages(proxy);
  // Either 0 or all pages read so far, never a part of them.
  const shown = useReadingPlace(scroller, doc, pages.length);
  // Null unless this very document is read. Pausing leaves the number as it is, so it causes no
  // new render from here.
  const spoken = readAloudStore((state) => (isReadAloud(id, state) ? state.page : null));
  useFollowReading(id, spoken);

  return (
    <section aria-label="Textansicht" className="relative flex h-full flex-col bg-surface text-ink">
      <ViewHeader title="Textansicht">
        <SizeButtons />
        <ReadAloudToggle documentId={id} />
        <Button size="sm" variant="primary" onClick={() => documentStore.getState().patch(id, { tool: null })}>
          Fertig
        </Button>
      </ViewHeader>
      <ScrollArea ref={scroller} styleClass="px-5 pt-4 pb-24 sm:px-10">
        <article
          ref={takeFocus}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll from here
          tabIndex={0}
          onKeyDown={selectWholeText}
          lang={language}
          className="pv-reading outline-none"
          style={{ fontSize: size }}
        >
          {pages.slice(0, shown).map((page, index) => (
            <PageSection key={index} documentId={id} number={index + 1} page={page} readAloud={spoken === index + 1} />
          ))}
          {pages.length < proxy.numPages && (
            <p role="status" className="py-6 font-sans text-label text-muted">
              Lädt Seite {pages.length + 1} von {proxy.numPages} …
            </p>
          )}
        </article>
      </ScrollArea>
      <ReadAloudBar documentId={id} />
    </section>
  );
}
