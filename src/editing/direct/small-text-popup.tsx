/** A small box on a page for a comment of a few words. */

import { useEffect, useLayoutEffect, useRef } from 'react';
import { useDocumentLanguage } from '../../viewer/document-language.ts';
import { keepInView } from '../../viewer/overlays/keep-in-view.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';

interface SmallTextPopupProps {
  doc: OpenDocument;
  /** Pixels in the view's overlay. */
  x: number;
  y: number;
  /** Accessible name and placeholder. */
  label: string;
  /** Gets the text, or nothing when there is none. */
  onDone: (text?: string) => void;
}

export function SmallTextPopup({ doc, x, y, label, onDone }: SmallTextPopupProps) {
  const ref = useRef<HTMLTextAreaElement>(null);
  const boxRef = useRef<HTMLDivElement>(null);
  const language = useDocumentLanguage(doc.proxy);
  const spellcheck = settingsStore((settings) => settings.spellcheck);
  useLayoutEffect(() => keepInView(boxRef.current!), []);
  useEffect(() => {
    // The menu that it was chosen in first gives the focus back to the page.
    const timer = setTimeout(() => ref.current?.focus());
    return () => clearTimeout(timer);
  }, []);
  return (
    <div
      ref={boxRef}
      className="pv-text-edit absolute min-w-[220px] rounded-panel border border-line bg-surface p-2 shadow-pop"
      style={{ left: x, top: y }}
    >
      <textarea
        ref={ref}
        rows={2}
        aria-label={label}
        placeholder={label}
        lang={language}
        spellCheck={spellcheck}
        className="block w-full resize-none bg-transparent text-[14px] text-ink outline-none placeholder:text-faint"
        onKeyDown={(event) => {
          event.stopPropagation();
          if (event.key === 'Escape') onDone();
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          onDone(event.currentTarget.value.trim() || undefined);
        }}
      />
    </div>
  );
}
