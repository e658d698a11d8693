/** What a recognition found, with the uncertain words to correct before it is written. */

import { memo, useCallback, useMemo, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { Hint } from '../../ui/controls/hint.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { PanelFooter, PanelSection } from '../../ui/controls/panel-section.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { goToPage } from '../../viewer/view-commands.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { meanConfidence, type OcrPageResult, unreadNotice } from '../words/words.ts';
import { countPagesWithWords, describeAmount, LOW_CONFIDENCE, type UncertainWord, uncertainWords } from './review.ts';
import { correctionsStore, takeReview } from './review-store.ts';

/**
 * In percent, compared before rounding: 39.6 is displayed as "40 %" but still gets the danger
 * colour. Listed words from 40 up to just under LOW_CONFIDENCE get the warning colour.
 */
const VERY_LOW_CONFIDENCE = 40;

/** Pages may have been moved or deleted since. */
async function showPage(documentId: string, { page, objectNumber }: OcrPageResult) {
  const proxy = getDocument(documentId)?.proxy;
  // The object number stays with a page when others are moved or removed around it, so it is
  // looked up first. Without one, without an open document or when the lookup fails, the index is
  // undefined.
  const index = objectNumber && (await proxy?.getPageIndex({ num: objectNumber, gen: 0 }).catch(() => undefined));
  // The index counts from 0: a page read as 3 that now stands fifth has index 4, so the view goes
  // to 5. With no index, the number it had when it was read has to do.
  goToPage(documentId, index === undefined ? page : index + 1);
}

interface WordRowProps {
  documentId: string;
  entry: UncertainWord;
  /**
   * Absent until something is typed. An emptied field is a correction too: `??` keeps the empty
   * string, where `||` would bring the recognised word back.
   */
  correction?: string;
  onCorrect: (key: string, text: string) => void;
}

/**
 * Typing changes one correction, so only that row renders again. This holds as long as `entry` and
 * `onCorrect` keep their identity between renders.
 */
const WordRow = memo(({ documentId, entry: { key, result, word }, correction, onCorrect }: WordRowProps) => (
  <li className="flex items-center gap-2">
    <Button variant="ghost" size="sm" styleClass="-ml-2 tabular-nums" onClick={() => showPage(documentId, result)}>
      {`Seite ${result.page}`}
    </Button>
    <TextInput
      aria-label={`Wort auf Seite ${result.page}`}
      lang="de"
      spellCheck
      value={correction ?? word.text}
      onChange={({ target }) => onCorrect(key, target.value)}
    />
    <span
      className={classes(
        'w-9 shrink-0 text-right text-caption font-semibold whitespace-nowrap tabular-nums',
        word.confidence < VERY_LOW_CONFIDENCE ? 'text-danger' : 'text-warn',
      )}
    >
      {`${Math.round(word.confidence)} %`}
    </span>
  </li>
));

interface ReviewSectionProps {
  documentId: string;
  results: readonly OcrPageResult[];
  /** The results are written or dropped. */
  onEnd: () => void;
}

export function ReviewSection({ documentId, results, onEnd }: ReviewSectionProps) {
  const corrections = correctionsStore((all) => all[documentId]) ?? {};
  const [isApplying, setApplying] = useState(false);
  const words = useMemo(() => results.flatMap((result) => result.words), [results]);
  // Memoised for the rows, as each call builds new entries. The list is capped, so uncertain words
  // beyond the cap are written as the engine read them.
  const uncertain = useMemo(() => uncertainWords(results), [results]);
  const unread = unreadNotice(results);
  // Merges into the latest state instead of `corrections`, so the callback doesn't change with
  // each keystroke.
  const correct = useCallback(
    (key: string, text: string) =>
      correctionsStore.setState((all) => ({ [documentId]: { ...all[documentId], [key]: text } })),
    [documentId],
  );
  const apply = async () => {
    // Locks the fields through the fieldset. The corrections are read when writing starts, so a
    // word typed after that would be missing from the document.
    setApplying(true);
    // On false the results and corrections are still in their stores, so the section stays open
    // for another attempt.
    if (await takeReview(documentId)) onEnd();
    setApplying(false);
  };
  // The ref callback in the note is memoised because React calls a new one again after each
  // render, which would scroll back to the summary at every keystroke.
  return (
    <fieldset disabled={isApplying} className="min-w-0 border-line border-t">
      <PanelSection>
        <Note
          role="status"
          ref={useCallback((summary: HTMLElement | null) => summary?.scrollIntoView({ block: 'center' }), [])}
          title={describeAmount(words.length, countPagesWithWords(results))}
        >{`Sicherheit im Mittel ${Math.round(meanConfidence(words))} %`}</Note>
        {unread && <Note tone="warn">{unread}</Note>}
      </PanelSection>
      {uncertain.length > 0 && (
        <PanelSection title="Unsichere Wörter prüfen">
          <Hint>{`Unter ${LOW_CONFIDENCE} % Sicherheit. Korrigieren, was falsch erkannt ist.`}</Hint>
          <ul className="flex flex-col gap-1.5">
            {uncertain.map((entry) => (
              <WordRow
                key={entry.key}
                documentId={documentId}
                entry={entry}
                correction={corrections[entry.key]}
                onCorrect={correct}
              />
            ))}
          </ul>
        </PanelSection>
      )}
      <PanelFooter>
        <div className="grid grid-cols-2 gap-2">
          <Button variant="ghost" onClick={onEnd}>
            Verwerfen
          </Button>
          <Button variant="primary" disabled={words.length === 0} onClick={apply}>
            Übernehmen
          </Button>
        </div>
      </PanelFooter>
    </fieldset>
  );
}
