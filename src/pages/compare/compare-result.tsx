/** A finished comparison: how much changed, and one of its three views. */

import { type ReactNode, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { Hint } from '../../ui/controls/hint.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { ChangeList, KIND_TINTS, RunningText } from './change-views.tsx';
import type { Pair } from './compare-versions.ts';
import { describeMissingText } from './missing-text.ts';
import { PagesView } from './pages-view.tsx';
import { type ChangeKind, countKinds, type TextChange } from './text-changes.ts';
import type { Comparison } from './use-comparison.ts';

/**
 * Renders one comparison result, or nothing while there is none. When text is missing, the result
 * shows a warning and the page view alone; otherwise it shows a count of changes, chips that
 * filter by kind, and the view picked in the segmented control. View and filter are local state,
 * while the result, the comparison options and the reactions to a jump or a request for text
 * recognition come from the parent.
 */
const VIEWS = [
  { value: 'list', label: 'Liste' },
  { value: 'text', label: 'Im Text' },
  { value: 'pages', label: 'Seiten' },
] as const;

/**
 * The array answers for 0 and 1; from 2 on the lookup is undefined, so `??` falls through to the
 * plural, as in "7 Änderungen".
 */
const describeCount = (count: number) => ['Kein Unterschied im Text.', 'Eine Änderung'][count] ?? `${count} Änderungen`;

interface CompareResultProps {
  /** Absent while comparing; the chosen view and filter stay meanwhile. */
  result: Comparison | undefined;
  options: ReactNode;
  onJump: (change: TextChange) => void;
  /** Leads to text recognition for the open document, as `MissingText` counts the versions. */
  onRecognise: (missing: Pair<boolean>) => (() => void) | undefined;
}

/**
 * Without `onRecognise` there is no button, and the sentence tells the reader to open the file and
 * recognise its text there.
 */
function TextMissing({ missing, onRecognise }: { missing: Pair<boolean>; onRecognise?: () => void }) {
  return (
    <Note tone="warn" title="Der Text ist nicht verglichen.">
      <p>
        {describeMissingText(missing)}{' '}
        {onRecognise
          ? 'Erkenne erst ihren Text, dann lassen sich die Wörter vergleichen.'
          : 'Öffne sie und erkenne dort mit „Texterkennung“ ihren Text, dann lassen sich die Wörter vergleichen.'}
      </p>
      {onRecognise && (
        <Button size="sm" styleClass="mt-2" onClick={onRecognise}>
          Text erkennen
        </Button>
      )}
    </Note>
  );
}

export function CompareResult({ result, options, onJump, onRecognise }: CompareResultProps) {
  // Both state hooks must stay above the early return, because React needs the same hooks on each
  // render whether or not a result is there.
  const [view, setView] = useState<(typeof VIEWS)[number]['value']>('list');
  const [chosenKinds, setKinds] = useState<ChangeKind[]>([]);
  if (!result) return null;
  const { changes, passages, versions, pairs, pageTexts, missingText, notCompared } = result;
  // Built ahead of the branch because both outcomes use it. PagesView itself only renders where
  // this element is placed.
  const pages = <PagesView versions={versions} pairs={pairs} pageTexts={pageTexts} />;
  if (missingText) {
    return (
      <>
        <TextMissing missing={missingText} onRecognise={onRecognise(missingText)} />
        {pages}
      </>
    );
  }
  // Counted over the unfiltered changes, so choosing one kind doesn't make the chips of the others
  // vanish.
  const counts = countKinds(changes);
  // A chip that is gone couldn't be switched off.
  const kinds = chosenKinds.filter((kind) => counts.some((count) => count.kind === kind));
  // An empty selection means no filter, so with no chip pressed the whole list shows.
  const listed = changes.filter(({ kind }) => kinds.length === 0 || kinds.includes(kind));
  // Starts from `kinds` and not from `chosenKinds`, so a kind that has no chip any more is dropped
  // from the state with the next click. Switching off the last pressed chip leaves an empty array,
  // which shows everything again.
  const toggle = (kind: ChangeKind) =>
    setKinds(kinds.includes(kind) ? kinds.filter((other) => other !== kind) : [...kinds, kind]);
  // The filter narrows only the list: the headline counts all changes, and the running text and
  // the pages get their data unfiltered.
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <p role="status" className="mr-2 font-bold tabular-nums max-sm:w-full">
          {describeCount(changes.length)}
        </p>
        {counts.map(({ kind, text }) => (
          <button
            key={kind}
            type="button"
            title="Nur diese Art zeigen"
            aria-pressed={kinds.includes(kind)}
            onClick={() => toggle(kind)}
            className={classes(
              'h-8 rounded-full border-2 border-transparent px-3 text-caption font-semibold tabular-nums transition aria-pressed:border-current',
              KIND_TINTS[kind],
            )}
          >
            {text}
          </button>
        ))}
      </div>
      {notCompared && <Hint>{notCompared} Unter „Seiten“ siehst du, ob sie anders aussehen.</Hint>}
      <Hint>Was von Hand durchgestrichen ist und ob Bilder anders sind, siehst du unter „Seiten“.</Hint>
      <div className="flex flex-wrap items-center gap-x-5 gap-y-2">
        <SegmentedControl label="Darstellung" value={view} onChange={setView} options={VIEWS} />
        {options}
      </div>
      {view === 'list' && <ChangeList changes={listed} onJump={onJump} />}
      {view === 'text' && counts.some(({ kind }) => kind === 'formatted') && (
        <Hint>Was durchgestrichen ist oder eine andere Schrift hat, steht nur in der Liste.</Hint>
      )}
      {view === 'text' && <RunningText passages={passages} />}
      {view === 'pages' && pages}
    </>
  );
}
