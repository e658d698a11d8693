/** The places of scanned pages that are no text yet. No search finds a name there, so the person looks for themselves. */

import { useState } from 'react';
import { findUnreadLines } from '../../../ocr/unread-lines.ts';
import type { Rect } from '../../../pdf/geometry/rect.ts';
import { breathe } from '../../../pdf/pause.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { Note } from '../../../ui/controls/note.tsx';
import { pluralCount } from '../../../ui/formats.ts';
import { useLoaded } from '../../../ui/use-loaded.ts';
import { flashStore } from '../../../viewer/overlays/flash-store.ts';
import { goToPage } from '../../../viewer/view-commands.ts';
import { readDespiteEdits } from './read-despite-edits.ts';

interface UnreadPage {
  pageNumber: number;
  /**
   * Has at least one entry, since UnreadLines leaves out pages without any. PageRow relies on it:
   * with none, lines[next] would be undefined and the remainder NaN.
   */
  lines: readonly Rect[];
}

function PageRow({ documentId, page: { pageNumber, lines } }: { documentId: string; page: UnreadPage }) {
  const [next, setNext] = useState(0);
  const show = () => {
    goToPage(documentId, pageNumber);
    flashStore.getState().show({ docId: documentId, page: pageNumber, rect: lines[next] });
    // After the last line comes the first again: three lines are shown as 0, 1, 2, 0.
    setNext((next + 1) % lines.length);
  };
  return (
    <li>
      <Button size="sm" onClick={show}>
        {`Seite ${pageNumber}: ${pluralCount(lines.length, 'Stelle', 'Stellen')} zeigen`}
      </Button>
    </li>
  );
}

/** `pageNumbers` are those of scans with recognised text. Each press on a page shows its next line. */
export function UnreadLines({ documentId, pageNumbers }: { documentId: string; pageNumbers: readonly number[] }) {
  const [found, setFound] = useState<readonly UnreadPage[]>([]);
  const { loading, error } = useLoaded(
    async (signal) => {
      // A change of document or pages runs this again. Without clearing, new rows would be added
      // to the old ones, and a page could stand there twice under one key.
      setFound([]);
      // One page after the other, so the first rows can be used while later pages are still being
      // read.
      for (const pageNumber of pageNumbers) {
        await breathe();
        const lines = await readDespiteEdits(documentId, signal, ({ proxy }, signal) =>
          findUnreadLines(proxy, pageNumber, signal),
        );
        // After the wait this load may have been given up for a newer one. Going on would add its
        // page to the list that the newer one has cleared.
        signal.throwIfAborted();
        // Adds to the list as it is now, since `found` in here is still that of the render that
        // started the load.
        if (lines?.length) setFound((before) => [...before, { pageNumber, lines }]);
      }
    },
    [documentId, pageNumbers],
  );
  return (
    <>
      {found.length > 0 && (
        <Note
          tone="warn"
          role="status"
          action={
            <ul className="flex max-h-40 flex-col gap-1 overflow-y-auto">
              {found.map((page) => (
                <PageRow key={page.pageNumber} documentId={documentId} page={page} />
              ))}
            </ul>
          }
        >
          Die Texterkennung hat nicht alles gelesen, etwa unter Stempeln und in Strichcodes. Was an diesen Stellen
          steht, findet die Suche nicht. Sieh nach und markiere es selbst.
        </Note>
      )}
      {loading && <Hint>Sucht auf gescannten Seiten nach Stellen, die nicht gelesen wurden …</Hint>}
      <ErrorLine>{error}</ErrorLine>
    </>
  );
}
