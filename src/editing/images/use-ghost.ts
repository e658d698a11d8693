/** A copy of the image that moves with its box, until the page itself is drawn anew. */

import { type RefObject, useEffect, useRef } from 'react';
import { getPageView, getViewer } from '../../viewer/registry.ts';
import type { ScreenBox } from './image-geometry.ts';

interface Ghost {
  /** The element that shows the copy. */
  ref: RefObject<HTMLSpanElement | null>;
  /** Copies what the page shows in the box, unless there is a copy already. */
  take: (box: ScreenBox) => void;
  drop: () => void;
}

function copyOfPage(page: HTMLElement, { left, top, width, height }: ScreenBox): HTMLCanvasElement | null {
  const source = page.querySelector('canvas');
  if (!source?.width || width < 1 || height < 1) return null;
  const scale = source.width / source.clientWidth;
  const copy = document.createElement('canvas');
  copy.width = Math.ceil(width * scale);
  copy.height = Math.ceil(height * scale);
  copy.getContext('2d')?.drawImage(source, -left * scale, -top * scale);
  return copy;
}

/** `page` counts from 1; while `isWriting`, a newly drawn page isn't the final one yet. */
export function useGhost(viewId: string, page: number, isWriting: () => boolean): Ghost {
  const ref = useRef<HTMLSpanElement>(null);
  const latest = useRef(isWriting);
  latest.current = isWriting;
  useEffect(() => {
    const listening = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const drop = () => {
      clearTimeout(timer);
      if (latest.current()) timer = setTimeout(drop, 100);
      else ref.current?.replaceChildren();
    };
    const rendered = ({ pageNumber, cssTransform }: { pageNumber: number; cssTransform?: boolean }) => {
      if (pageNumber === page && !cssTransform) drop();
    };
    getViewer(viewId)?.eventBus.on('pagerendered', rendered, { signal: listening.signal });
    return () => {
      listening.abort();
      clearTimeout(timer);
    };
  }, [viewId, page]);
  return {
    ref,
    take: (box) => {
      const element = getPageView(getViewer(viewId), page)?.div;
      const copy = element && !ref.current?.firstChild ? copyOfPage(element, box) : null;
      if (copy) ref.current?.append(copy);
    },
    drop: () => {
      if (!isWriting()) ref.current?.replaceChildren();
    },
  };
}
