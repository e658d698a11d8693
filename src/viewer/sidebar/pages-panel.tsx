/** The sidebar's pages: a picture of each, drawn when it comes near the visible part of the list. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { memo, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { togglePanel } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { getPageSizes } from '../page-sizes.ts';
import { waitForFirstPage } from '../page-view/read-pages.ts';
import { getViewer } from '../registry.ts';
import { goToPage } from '../view-commands.ts';
import { viewStateOf } from '../view-store.ts';
import { stripOffsets, stripRange } from './page-strip.ts';
import { renderThumbnail, THUMBNAIL_WIDTH } from './thumbnails.ts';

/** How far beyond the visible part pictures are drawn, in pixels. */
const MARGIN = 400;
/** What an entry needs around its picture: the label and the space to the next. */
const LABEL_HEIGHT = 44;
/** Pages that only fly past while scrolling are not worth drawing. */
const REST_MS = 80;
const PICTURES_WAIT_MS = 2000;
/** The empty frames wait less long: they can already be clicked. */
const FRAMES_WAIT_MS = 150;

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

/** Keeps the picture of the state before an edit until the new one is drawn. */
function useThumbnail(documentId: string, proxy: PDFDocumentProxy, page: number): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    const timer = setTimeout(async () => {
      try {
        await waitForFirstPage(getViewer(documentId), PICTURES_WAIT_MS);
        if (signal.aborted) return;
        const picture = await renderThumbnail(proxy, page, THUMBNAIL_WIDTH, 0, signal);
        if (!signal.aborted) setAddress(picture);
      } catch {
        // The frame stays empty; the next time the panel shows the page it is tried again.
      }
    }, REST_MS);
    return () => {
      leaving.abort();
      clearTimeout(timer);
    };
  }, [documentId, proxy, page]);
  return address;
}

const PageThumbnail = memo(function PageThumbnail(props: PageThumbnailProps) {
  const { documentId, proxy, page, ratio, current, label } = props;
  const address = useThumbnail(documentId, proxy, page);
  return (
    <button
      type="button"
      aria-label={`Seite ${label}`}
      aria-current={current ? 'page' : undefined}
      onClick={() => goToPage(documentId, page)}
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
  const [read, setRead] = useState<number[]>([]);
  const [labels, setLabels] = useState<string[] | null>(null);
  useEffect(() => {
    let wanted = true;
    waitForFirstPage(getViewer(documentId), PICTURES_WAIT_MS)
      .then(() => Promise.all([getPageSizes(proxy), proxy.getPageLabels()]))
      .then(
        ([sizes, found]) => {
          if (!wanted) return;
          setRead(sizes.map(({ width, height }) => height / width));
          setLabels(found);
        },
        () => {},
      );
    return () => {
      wanted = false;
    };
  }, [documentId, proxy]);
  const ratios = useMemo(
    () => Array.from({ length: proxy.numPages }, (_, index) => read[index] ?? read[0] ?? Math.SQRT2),
    [proxy, read],
  );
  return { ratios, labels };
}

function PageStrip({ doc }: DocumentProps) {
  const { id, proxy } = doc;
  const listRef = useRef<HTMLDivElement>(null);
  const wasMoved = useRef(false);
  const current = viewStateOf(id, (view) => view.page);
  const { ratios, labels } = usePageTable(id, proxy);
  const [visible, setVisible] = useState<{ top: number; bottom: number } | null>(null);

  const offsets = useMemo(
    () => stripOffsets(ratios.map((ratio) => Math.round(THUMBNAIL_WIDTH * ratio) + LABEL_HEIGHT)),
    [ratios],
  );

  useEffect(() => {
    const scroller = listRef.current!.parentElement!;
    const follow = () => setVisible({ top: scroller.scrollTop, bottom: scroller.scrollTop + scroller.clientHeight });
    const resizing = new ResizeObserver(follow);
    const closing = new AbortController();
    void waitForFirstPage(getViewer(id), FRAMES_WAIT_MS).then(() => {
      if (closing.signal.aborted) return;
      // The list before belonged to another document.
      if (!wasMoved.current) scroller.scrollTop = 0;
      resizing.observe(scroller);
      scroller.addEventListener('scroll', follow, { passive: true, signal: closing.signal });
    });
    return () => {
      resizing.disconnect();
      closing.abort();
    };
  }, [id]);

  // The current page comes into view by the least movement.
  useLayoutEffect(() => {
    // A new list begins at its top. Measuring it would hold up the first page.
    if (current === 1 && !wasMoved.current) return;
    wasMoved.current = true;
    const scroller = listRef.current!.parentElement!;
    const [top, bottom] = [offsets[current - 1] ?? 0, offsets[current] ?? 0];
    if (top < scroller.scrollTop) scroller.scrollTop = top;
    else if (bottom > scroller.scrollTop + scroller.clientHeight) scroller.scrollTop = bottom - scroller.clientHeight;
  }, [current, offsets]);

  const [from, to] = visible ? stripRange(offsets, visible.top - MARGIN, visible.bottom + MARGIN) : [0, 0];
  return (
    <div ref={listRef} className="relative" style={{ height: offsets.at(-1)! + 12 }}>
      {Array.from({ length: to - from }, (_, index) => from + index).map((index) => (
        <div key={index} className="absolute inset-x-0 flex justify-center" style={{ top: offsets[index] + 12 }}>
          <PageThumbnail
            documentId={id}
            proxy={proxy}
            page={index + 1}
            ratio={ratios[index]}
            current={index + 1 === current}
            label={labels?.[index] || String(index + 1)}
          />
        </div>
      ))}
    </div>
  );
}

export function PagesPanel({ doc }: DocumentProps) {
  return (
    <SidePanel title="Seiten" onClose={() => togglePanel(doc.id, null)}>
      <PageStrip key={doc.id} doc={doc} />
    </SidePanel>
  );
}
