/** The pages of two versions laid over each other, shown as they are compared. */

import { type MouseEvent, memo, useState } from 'react';
import { flushSync } from 'react-dom';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { ProgressBar } from '../../ui/controls/progress-bar.tsx';
import { NUMBER_FORMAT } from '../../ui/formats.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { comparePictures, type PageDifference } from './compare-pictures.ts';
import { COMPARE_FAILURE, type Pair } from './compare-versions.ts';
import type { PagePair } from './page-pairs.ts';
import { pairScans } from './pair-scans.ts';
import type { OpenVersion } from './use-comparison.ts';

const ONLY_IN = { old: 'nur in der ursprünglichen Fassung', new: 'nur in der geänderten Fassung' };

/**
 * Gives both numbers only where they differ: [3, 4] becomes "Seite 3 alt, 4 neu", while [3, 3] and
 * [3, undefined] both become "Seite 3". Pages count from 1, so a falsy number can only mean an
 * absent page.
 */
function nameOf([before, after]: PagePair): string {
  return before && after && before !== after ? `Seite ${before} alt, ${after} neu` : `Seite ${before ?? after}`;
}

/**
 * `changed` is a share from 0 to 1, rounded to a tenth of a percent: 0.1234 becomes 123 and then
 * 12.3. A share of 0.0004 rounds to 0, which would read as no difference beside a picture that
 * shows one, hence "unter 0,1".
 */
function describe({ only, picture, changed }: PageDifference): string {
  if (only) return ONLY_IN[only];
  if (!picture) return 'gleich';
  const percent = Math.round(changed * 1000) / 10;
  return `${percent ? NUMBER_FORMAT.format(percent) : 'unter 0,1'} % der Fläche anders`;
}

/** A press enlarges the page around that place, the next one takes that back. In between it scrolls. */
function Picture({ url, width, height, name }: { url: string; width: number; height: number; name: string }) {
  const [isLarge, setLarge] = useState(false);
  // The place is kept as a share of the button's box, not in pixels, so that it still holds once
  // the page has another size. It has to be measured before the state changes.
  const toggle = ({ currentTarget, clientX, clientY, detail }: MouseEvent<HTMLElement>) => {
    const frame = currentTarget.parentElement!;
    const { left, top, width: shown, height: high } = currentTarget.getBoundingClientRect();
    // By key there is no place.
    const [x, y] = detail ? [(clientX - left) / shown, (clientY - top) / high] : [0, 0];
    // Renders at once. Otherwise the frame would still have its old size in the next line, and the
    // scrolling would go wrong.
    flushSync(() => setLarge(!isLarge));
    // Brings the place to the middle of the frame. In a frame 400 pixels wide the large page takes
    // 1000, so a press at half the width scrolls to 500 - 200 = 300. The browser limits what lies
    // beyond the edges.
    frame.scrollTo(x * frame.scrollWidth - frame.clientWidth / 2, y * frame.scrollHeight - frame.clientHeight / 2);
  };
  return (
    <div className={classes('shadow-page', isLarge && 'max-h-[80dvh] overflow-auto')}>
      <button
        type="button"
        aria-label={`${name} ${isLarge ? 'verkleinern' : 'vergrößern'}`}
        onClick={toggle}
        className={isLarge ? 'block w-[250%] cursor-zoom-out' : 'block w-full cursor-zoom-in'}
      >
        <img
          src={url}
          width={width}
          height={height}
          loading="lazy"
          alt={`Unterschiede auf ${name}`}
          className="w-full"
        />
      </button>
    </div>
  );
}

/**
 * Each page that is done makes a new list of entries but keeps the earlier objects, so memo spares
 * the figures already shown from being rendered again.
 */
const PageFigure = memo(({ entry }: { entry: PageDifference }) => (
  <figure className="mx-auto w-full max-w-160">
    <figcaption className="mb-1.5 flex justify-between gap-2 text-caption text-muted">
      <span className="font-bold text-ink">{nameOf(entry.pages)}</span>
      {describe(entry)}
    </figcaption>
    {entry.picture && <Picture {...entry.picture} name={nameOf(entry.pages)} />}
  </figure>
));

interface PagesViewProps {
  versions: Pair<OpenVersion>;
  /** By their texts. */
  pairs: readonly PagePair[];
  /**
   * Indexed from 0, whereas the pairs count from 1: the text of page n is at n - 1.
   */
  pageTexts: Pair<readonly string[]>;
}

function ComparedPages({ versions, pairs, pageTexts }: PagesViewProps) {
  const [entries, setEntries] = useState<PageDifference[]>([]);
  const [onlyDifferent, setOnlyDifferent] = useState(true);
  const { loading, error } = useLoaded(
    async (signal) => {
      // Entries are only ever appended below, so those of an earlier run would stay in front of
      // the new ones.
      setEntries([]);
      const [before, after] = await Promise.all(versions.map((version) => version.openWithPictures(signal)));
      // Has to come before the pictures are compared, as it may change which pages without text go
      // together.
      const paired = await pairScans([before, after], pairs, pageTexts, signal);
      // Takes the updater form, because `entries` in this closure is still the list from the
      // render that started the run.
      return comparePictures([before, after], paired, signal, (entry) => setEntries((all) => [...all, entry]));
    },
    [versions, pairs, pageTexts],
  );
  // The status line adds 1 to the finished entries for the page at work, and is capped by this
  // count: after the last of 5 pages it would otherwise say 6 of 5.
  const count = pairs.length;
  const different = entries.filter(({ picture }) => picture);
  const verdict =
    different.length > 0
      ? `${different.length} von ${count} Seiten sehen anders aus.`
      : 'Alle Seiten sehen gleich aus.';
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center justify-between gap-x-4">
        {error ? (
          <ErrorLine>{COMPARE_FAILURE}</ErrorLine>
        ) : (
          <p role="status" className="text-label font-semibold tabular-nums">
            {loading ? `Vergleicht Seite ${Math.min(count, entries.length + 1)} von ${count} …` : verdict}
          </p>
        )}
        <Checkbox checked={onlyDifferent} onChange={setOnlyDifferent}>
          Nur Seiten mit Unterschieden
        </Checkbox>
      </div>
      {loading && <ProgressBar label="Fortschritt des Bildvergleichs" value={entries.length / count} />}
      <Hint>
        <b className="text-danger">Rot</b> steht nur in der ursprünglichen Fassung, <b className="text-ok">Grün</b> nur
        in der geänderten.
      </Hint>
      {(onlyDifferent ? different : entries).map((entry) => (
        <PageFigure key={entry.pages.join()} entry={entry} />
      ))}
    </div>
  );
}

/**
 * The check stands in a component of its own, so that the hooks of ComparedPages never run for
 * such forms and no page is opened for pictures.
 */
export function PagesView(props: PagesViewProps) {
  // Their pages are drawn blank, and would all count as the same.
  if (props.versions.some(({ written }) => written.isPureXfa)) {
    return <EmptyState title="Dynamische XFA-Formulare lassen sich nur am Text vergleichen." />;
  }
  return <ComparedPages {...props} />;
}
