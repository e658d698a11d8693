/** The document's record for views that don't show its current page. */

import { useRef } from 'react';
import { documentStore, type OpenDocument } from '../../documents/document-store.ts';

function differsOnlyInPage(a: OpenDocument, b: OpenDocument) {
  const keys = Object.keys({ ...a, ...b }) as (keyof OpenDocument)[];
  return keys.every((key) => key === 'page' || a[key] === b[key]);
}

/** View hook: stays the same object while only the current page changes, so that scrolling draws nothing again. */
export function useSteadyDocument(documentId: string): OpenDocument | undefined {
  const last = useRef<OpenDocument>(undefined);
  return documentStore(({ docs }) => {
    const doc = docs.find(({ id }) => id === documentId);
    if (!doc || !last.current || !differsOnlyInPage(last.current, doc)) last.current = doc;
    return last.current;
  });
}
