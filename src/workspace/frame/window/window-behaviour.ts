/** What the whole window does: take dropped files and carry the document's name. */

import { useEffect, useLayoutEffect, useState } from 'react';
import { documentStore } from '../../documents/document-store.ts';
import { openPicked } from '../opening.ts';

const carriesFiles = (event: DragEvent) => event.dataTransfer?.types.includes('Files') ?? false;

/** Elements with this attribute take the files dropped on them themselves. */
const OWN_DROP = '[data-own-drop]';

const isOwnDrop = ({ target }: DragEvent) => target instanceof Element && !!target.closest(OWN_DROP);

/** View hook: opens files dropped anywhere on the window; true while some are held over it. */
export function useFileDropTarget(): boolean {
  const [dropping, setDropping] = useState(false);

  useEffect(() => {
    // Entering and leaving is reported for every element on the way.
    let entered = 0;
    const count = (next: number) => {
      entered = Math.max(0, next);
      if (entered === 0) setDropping(false);
    };
    const listeners: Record<string, (event: DragEvent) => void> = {
      dragenter: (event) => {
        event.preventDefault();
        count(entered + 1);
        setDropping(!isOwnDrop(event));
      },
      dragleave: () => count(entered - 1),
      dragover: (event) => {
        event.preventDefault();
        event.dataTransfer!.dropEffect = 'copy';
      },
      drop: (event) => {
        count(0);
        if (isOwnDrop(event)) return;
        event.preventDefault();
        const files = [...event.dataTransfer!.files].map((file) => ({ file }));
        if (files.length) void openPicked(files);
      },
    };
    const controller = new AbortController();
    for (const [type, listener] of Object.entries(listeners)) {
      const listen = (event: Event) => {
        if (carriesFiles(event as DragEvent)) listener(event as DragEvent);
      };
      window.addEventListener(type, listen, { signal: controller.signal });
    }
    return () => controller.abort();
  }, []);

  return dropping;
}

function windowTitle(document: { name: string; dirty: boolean } | undefined): string {
  return document ? `${document.dirty ? '• ' : ''}${document.name} · Parvela` : 'Parvela';
}

/** View hook: the window is named after the active document. */
export function useWindowTitle(): void {
  const title = documentStore(({ docs, active }) => windowTitle(docs.find(({ id }) => id === active)));
  // Together with the tabs, which show the same name.
  useLayoutEffect(() => {
    document.title = title;
  }, [title]);
}
