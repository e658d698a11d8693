/** Warns in a dialog that its texts would be written over some that the pages have there. */

import { delay } from '../../../pdf/pause.ts';
import { Note } from '../../../ui/controls/note.tsx';
import { useLoaded } from '../../../ui/use-loaded.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { type EdgeTexts, findCoveredPage } from '../covered-text.ts';

/** Milliseconds without a change before the pages are looked at. */
const TYPING_PAUSE = 350;

interface CoveredNoteProps {
  doc: OpenDocument;
  texts: EdgeTexts;
  /** Earlier marks go, and would count as text in the way. */
  replace?: boolean;
  /** What keeps both apart, as the beginning of a sentence. */
  remedy: string;
}

export function CoveredNote({ doc, texts, replace, remedy }: CoveredNoteProps) {
  const { header, footer, size, margin, pages } = texts;
  const covered = useLoaded(
    async (signal) => {
      await delay(TYPING_PAUSE, signal);
      return replace ? undefined : findCoveredPage(doc.proxy, texts, signal);
    },
    [doc.proxy, replace, JSON.stringify([header, footer, size, margin, pages])],
    { keep: true },
  ).value;
  if (covered === undefined) return null;
  return (
    <Note tone="warn" role="status">
      Auf Seite {covered + 1} steht an dieser Stelle schon Text. {remedy} hält beides auseinander.
    </Note>
  );
}
