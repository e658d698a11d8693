/** The sidebar's pages: a picture of each, drawn when it comes near the visible part of the list. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { delay } from '../../pdf/pause.ts';
import { classes } from '../../ui/controls/classes.ts';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { togglePanel } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { getPageSizes } from '../page-sizes.ts';
import { waitForFirstPage } from '../page-view/read-pages.ts';
import { getViewer } from '../registry.ts';
import { useSettledProxy } from '../settled-proxy.ts';
import { goToPage, uncoverPages } from '../view-commands.ts';
import { viewStateOf } from '../view-store.ts';
import { renderThumbnail, THUMBNAIL_WIDTH } from './thumbnails.ts';

/** What an entry needs around its picture: the label and the space to the next. */
const LABEL_HEIGHT = 44;
/** Pages that only fly past while scrolling are not worth drawing. */
const REST_MS = 80;
const PICTURES_WAIT_MS = 2000;
/** Drawing a page takes time that whoever is typing needs. */
const TYPING_REST_MS = 500;
/** The empty frames wait less long: they can already be clicked. */
const FRAMES_WAIT_MS = 150;

const ARROW_STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

interface PageThumbnailProps {
  documentId: string;
  proxy: PDFDocumentProxy;
  /** 1-based. */
  page: number;
  /** Height by width. */
  ratio: number;
  current: boolean;
  label: string;
}

/** Another number after each pause in filling the page's fields. */
function usePausesInTyping(documentId: string, page: number): number {
  const [pauses, setPauses] = useState(0);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const note = ({ target }: Event) => {
      const sheet = target instanceof Element && target.closest<HTMLElement>('.page[data-page-number]');
      if (!sheet || Number(sheet.dataset.pageNumber) !== page) return;
      if (!getViewer(documentId)?.container.contains(sheet)) return;
      clearTimeout(timer);
      timer = setTimeout(() => setPauses((count) => count + 1), TYPING_REST_MS);
    };
    document.addEventListener('input', note);
    return () => {
      document.removeEventListener('input', note);
      clearTimeout(timer);
    };
  }, [documentId, page]);
  return pauses;
}

/** Keeps the picture of the state before an edit until the new one is drawn. */
function useThumbnail(documentId: string, proxy: PDFDocumentProxy, page: number): string | undefined {
  const pauses = usePausesInTyping(documentId, page);
  const draw = async (signal: AbortSignal) => {
    await delay(REST_MS, signal);
    await waitForFirstPage(getViewer(documentId), PICTURES_WAIT_MS);
    signal.throwIfAborted();
    return renderThumbnail(proxy, page, THUMBNAIL_WIDTH, 0, signal);
  };
  return useLoaded(draw, [documentId, proxy, page, pauses], { keep: true }).value;
}

const PageThumbnail = memo(function PageThumbnail(props: PageThumbnailProps) {
  const { documentId, proxy, page, ratio, current, label } = props;
  const address = useThumbnail(documentId, proxy, page);
  const button = useRef<HTMLButtonElement>(null);
  // The list is one stop for the tab key: inside it, the focus follows the current page.
  useEffect(() => {
    if (current && button.current?.closest('[role="list"]')?.contains(document.activeElement)) button.current.focus();
  }, [current]);
  return (
    <button
      type="button"
      aria-label={`Seite ${label}`}
      aria-current={current ? 'page' : undefined}
      ref={button}
      tabIndex={current ? 0 : -1}
      onClick={() => {
        goToPage(documentId, page);
        uncoverPages(documentId);
      }}
      onKeyDown={(event) => {
        const step = ARROW_STEPS[event.key];
        if (!step) return;
        event.preventDefault();
        goToPage(documentId, page + step);
      }}
      className="group flex flex-col items-center gap-1.5 outline-none"
    >
      <span
        className={classes(
          'pv-thumbnail block overflow-hidden rounded-[2px] bg-white shadow-page outline-offset-3 group-hover:outline-2 group-hover:outline-line-strong group-focus-visible:outline-2 group-focus-visible:outline-focus',
          current && 'outline-2 outline-focus group-hover:outline-focus',
        )}
        style={{ width: THUMBNAIL_WIDTH, height: Math.round(THUMBNAIL_WIDTH * ratio) }}
      >
        {address && <img src={address} alt="" className="size-full" draggable={false} />}
      </span>
      <span className={classes('text-caption tabular-nums', current ? 'font-bold text-ink' : 'text-muted')}>
        {label}
      </span>
    </button>
  );
});

/** Every page's height by width, and its label. Those of an earlier version hold until the new ones are read. */
function usePageTable(documentId: string, proxy: PDFDocumentProxy) {
  const read = async (signal: AbortSignal) => {
    await waitForFirstPage(getViewer(documentId), PICTURES_WAIT_MS);
    signal.throwIfAborted();
    return Promise.all([getPageSizes(proxy), proxy.getPageLabels()]);
  };
  const [sizes, labels] = useLoaded(read, [documentId, proxy], { keep: true }).value ?? [];
  const ratios = useMemo(
    () =>
      Array.from({ length: proxy.numPages }, (_, index) => {
        const size = sizes?.[index] ?? sizes?.[0];
        return size ? size.height / size.width : Math.SQRT2;
      }),
    [proxy, sizes],
  );
  return { ratios, labels };
}

const entryHeight = (ratio: number) => Math.round(THUMBNAIL_WIDTH * ratio) + LABEL_HEIGHT;

function PageStrip({ doc }: DocumentProps) {
  const { id } = doc;
  const proxy = useSettledProxy(doc);
  const current = viewStateOf(id, (view) => view.page);
  const { ratios, labels } = usePageTable(id, proxy);
  // Laying the list out would hold up the first page.
  const { loading } = useLoaded(() => waitForFirstPage(getViewer(id), FRAMES_WAIT_MS), [id]);
  if (loading) return null;
  return (
    <VirtualList
      label="Seiten"
      items={ratios}
      keyOf={(_, index) => index}
      rowHeight={entryHeight}
      current={current - 1}
    >
      {(ratio, index) => (
        <div className="flex items-start justify-center pt-3" style={{ height: entryHeight(ratio) }}>
          <PageThumbnail
            documentId={id}
            proxy={proxy}
            page={index + 1}
            ratio={ratio}
            current={index + 1 === current}
            label={labels?.[index] || String(index + 1)}
          />
        </div>
      )}
    </VirtualList>
  );
}

export function PagesPanel({ doc }: DocumentProps) {
  return (
    <SidePanel title="Seiten" onClose={() => togglePanel(doc.id, null)}>
      <PageStrip key={doc.id} doc={doc} />
    </SidePanel>
  );
}
