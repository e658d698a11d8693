/** The list of hits, by document and page. */

import { memo, useEffect, useRef } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { ListHeading } from '../../ui/controls/lists/list-heading.tsx';
import { stepThroughButtons } from '../../ui/controls/lists/row-keys.ts';
import { openSearchHit } from './open-search-hit.ts';
import { hitKey, type SearchHit, type SearchResult, searchStore } from './search-store.ts';

/** So many letters leave the match room in a row's two lines, provided that they may break anywhere. */
const SHOWN_BEFORE = 22;

function SearchHitText({ hit }: { hit: SearchHit }) {
  return (
    <span className="line-clamp-2 text-label wrap-anywhere">
      {hit.before && <span className="break-all text-muted">…{hit.before.slice(-SHOWN_BEFORE)}</span>}
      <mark className="rounded-xs bg-select font-semibold text-select-ink">{hit.match}</mark>
      <wbr />
      {hit.after && <span className="text-muted">{hit.after}…</span>}
    </span>
  );
}

interface HitRowProps {
  docId: string;
  hit: SearchHit;
  opened: boolean;
}

const HitRow = memo(function HitRow({ docId, hit, opened }: HitRowProps) {
  const row = useRef<HTMLButtonElement>(null);
  const openedAtStart = useRef(opened);
  // The list of another document's panel begins where the last one was left.
  useEffect(() => {
    if (openedAtStart.current) row.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <button
      ref={row}
      type="button"
      aria-current={opened || undefined}
      onClick={() => void openSearchHit(docId, hit)}
      className={classes(
        'block w-full scroll-my-16 rounded-field px-2 py-1.5 text-left transition -outline-offset-2',
        opened ? 'bg-hover shadow-[inset_3px_0_0_var(--color-focus)]' : 'hover:bg-hover',
      )}
    >
      <SearchHitText hit={hit} />
    </button>
  );
});

const ResultSection = memo(function ResultSection({ result, named }: { result: SearchResult; named: boolean }) {
  const { docId, name, hits } = result;
  const openedHit = searchStore((state) => (state.openedHit?.startsWith(`${docId}:`) ? state.openedHit : null));
  return (
    <section
      aria-label={name}
      onKeyDown={stepThroughButtons}
      className="[contain-intrinsic-size:auto_600px] [content-visibility:auto]"
    >
      {named && (
        <h3
          className="sticky top-14 z-1 truncate border-b border-line bg-surface px-2 py-1.5 text-label font-bold"
          title={name}
        >
          {name}
        </h3>
      )}
      {hits.map((hit, index) => (
        <div key={hitKey(docId, hit)}>
          {hit.page !== hits[index - 1]?.page && <ListHeading level={named ? 4 : 3}>Seite {hit.page}</ListHeading>}
          <HitRow docId={docId} hit={hit} opened={openedHit === hitKey(docId, hit)} />
        </div>
      ))}
    </section>
  );
});

export function SearchResults({ results, named }: { results: readonly SearchResult[]; named: boolean }) {
  return results
    .filter(({ hits }) => hits.length > 0)
    .map((result) => <ResultSection key={result.docId} result={result} named={named} />);
}
