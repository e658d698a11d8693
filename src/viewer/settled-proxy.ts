/** While further changes wait in line, what shows a document stays at the version before them. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useLayoutEffect, useRef, useState } from 'react';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { documentTaskQueue, hasWaitingChanges } from '../workspace/documents/document-task.ts';

/** Milliseconds. Pages that are replaced at once again aren't worth drawing, but nobody waits long for the new ones. */
const LONGEST_BEHIND = 1500;

/** The engine document to show. */
export function useSettledProxy({ id, proxy }: OpenDocument): PDFDocumentProxy {
  const [settled, setSettled] = useState(proxy);
  const behindSince = useRef(0);
  useLayoutEffect(() => {
    if (settled === proxy) return;
    behindSince.current ||= performance.now();
    let isLatest = true;
    const show = () => {
      if (!isLatest) return;
      behindSince.current = 0;
      setSettled(proxy);
    };
    const rest = behindSince.current + LONGEST_BEHIND - performance.now();
    if (rest <= 0 || !hasWaitingChanges(id)) return show();
    const timer = setTimeout(show, rest);
    void documentTaskQueue.get(id)?.then(show);
    return () => {
      isLatest = false;
      clearTimeout(timer);
    };
  }, [id, proxy, settled]);
  return settled;
}
