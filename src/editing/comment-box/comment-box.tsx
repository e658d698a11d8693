/** A small box on a page for a comment of a few words. */

import { useEffect, useLayoutEffect, useRef } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { useDocumentLanguage } from '../../viewer/document-language.ts';
import { usePageMovements } from '../../viewer/overlays/drawn-pages.ts';
import { keepInView } from '../../viewer/overlays/keep-in-view.ts';
import { offsetInContainer } from '../../viewer/overlays/overlay-root.ts';
import { getPageView, getViewer } from '../../viewer/registry.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { usePressOutside } from '../text-editors/editor-frame.tsx';
import { isKnownToFail } from '../text-editors/kept-texts.ts';
import { isWindowKey } from '../text-editors/window-keys.ts';
import { commentDraftStore, finishComment, giveUpComment, typeComment } from './comment-draft.ts';

/**
 * The serial as key gives each started draft a box of its own: going from 3 to 4 mounts a new
 * form, whose effect takes the focus again. Typing changes the draft but keeps the serial, so the
 * textarea and its caret stay.
 */
export function CommentBox({ doc }: { doc: OpenDocument }) {
  const { draft, serial } = commentDraftStore();
  return draft?.documentId === doc.id ? <OpenCommentBox key={serial} doc={doc} /> : null;
}

/** Where the box stands in the scrolled content of the view; while an edit swaps the pages it stays where it was. */
function usePlace(documentId: string): [left: number, top: number] {
  // Called for its redraws alone: the place below is worked out anew at each render from where the
  // page stands then.
  usePageMovements(documentId);
  const last = useRef<[number, number]>([0, 0]);
  const draft = commentDraftStore((state) => state.draft);
  const viewer = getViewer(documentId);
  const view = draft && getPageView(viewer, draft.page);
  // Without a drawn page there is nothing to measure, so the ref keeps the last place; before any
  // it is 0, 0.
  if (viewer && view) {
    const offset = offsetInContainer(viewer.container, view.div);
    const [x, y] = view.viewport.convertToViewportPoint(...draft.point);
    // With a page at 20, 100 in the container, a point 40 right and 300 down on it, and a shift of
    // 0, 8, the box stands at 60, 408.
    last.current = [offset.x + x + draft.shift[0], offset.y + y + draft.shift[1]];
  }
  return last.current;
}

function OpenCommentBox({ doc }: { doc: OpenDocument }) {
  const ref = useRef<HTMLTextAreaElement>(null);
  const boxRef = useRef<HTMLFormElement>(null);
  const draft = commentDraftStore((state) => state.draft);
  const language = useDocumentLanguage(doc.proxy);
  const spellcheck = settingsStore((settings) => settings.spellcheck);
  const [left, top] = usePlace(doc.id);
  // A draft that is known to fail stays open at a press outside, as writing it again would fail
  // again; any other is written and its box closes.
  usePressOutside(boxRef, () => (draft && isKnownToFail(draft)) || void finishComment());
  // biome-ignore lint/correctness/useExhaustiveDependencies: another place may lie outside of the view
  useLayoutEffect(() => keepInView(boxRef.current!), [left, top]);
  useEffect(() => {
    // The menu that it was chosen in first gives the focus back to the page.
    const timer = setTimeout(() => ref.current?.focus());
    // A box that goes before the timer fires must not leave it behind.
    return () => clearTimeout(timer);
  }, []);
  return (
    <form
      ref={boxRef}
      className="pv-text-edit absolute min-w-[240px] rounded-panel border border-line bg-surface p-2 shadow-pop"
      style={{ left, top }}
      onSubmit={(event) => {
        // The browser would otherwise send the form and load the page anew.
        event.preventDefault();
        void finishComment();
      }}
    >
      <textarea
        ref={ref}
        rows={3}
        aria-label="Kommentar"
        placeholder="Kommentar"
        lang={language}
        spellCheck={spellcheck}
        value={draft?.text ?? ''}
        className="block w-full resize-none bg-transparent text-[14px] text-ink outline-none placeholder:text-faint"
        onChange={({ target }) => typeComment(target.value)}
        onKeyDown={(event) => {
          if (isWindowKey(event)) return;
          // The keys typed here are kept from handlers further up, which could take them for
          // commands; those of the window have already left by the line above.
          event.stopPropagation();
          if (event.key === 'Escape') giveUpComment();
          // Shift+Enter falls through to the textarea as a line break, and an Enter that ends a
          // composition, as with Japanese input, only accepts the word.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          void finishComment();
        }}
      />
      <div className="flex justify-end gap-1 pt-1">
        <Button size="sm" variant="ghost" onClick={giveUpComment}>
          Abbrechen
        </Button>
        <Button size="sm" variant="primary" type="submit" disabled={!draft?.text.trim()}>
          Kommentieren
        </Button>
      </div>
    </form>
  );
}
