/** The sidebar's list of all that was put onto the pages, with the properties of the selected element below it. */

import { Shapes } from 'lucide-react';
import { type ReactNode, useDeferredValue, useEffect, useMemo, useState } from 'react';
import { textPlacementStore } from '../../editing/placement/text-placement.ts';
import { groupBy } from '../../formats/group-by.ts';
import { Badge } from '../../ui/controls/badge.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { ListHeading } from '../../ui/controls/lists/list-heading.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { SearchInput } from '../../ui/controls/search-input.tsx';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { showPanel } from '../../workspace/documents/document-store.ts';
import { commitAnnotations } from '../../workspace/documents/edit-document.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { collectElements } from './collect-elements.ts';
import { elementSelectionStore } from './element-commands.ts';
import {
  ELEMENT_KINDS,
  type ElementFilter,
  type ElementItem,
  type ElementKind,
  filterElements,
} from './element-item.ts';
import { ElementProperties } from './element-properties.tsx';
import { ElementRow } from './element-row.tsx';
import { keyEditedInPlace } from './text-commands.ts';

/**
 * Works as a toggle button: `aria-pressed` tells screen readers what the filled look tells the
 * eye.
 */
function FilterChip({ pressed, onClick, children }: { pressed: boolean; onClick: () => void; children: ReactNode }) {
  return (
    <button
      type="button"
      aria-pressed={pressed}
      onClick={onClick}
      className={classes(
        'h-7 rounded-full border px-2.5 text-caption font-semibold tabular-nums transition',
        pressed ? 'border-ink bg-ink text-surface' : 'border-line-strong hover:bg-hover',
      )}
    >
      {children}
    </button>
  );
}

interface FilterBarProps {
  /**
   * The whole list, not the filtered one, so the counts on the chips don't shrink while someone
   * searches.
   */
  elements: readonly ElementItem[];
  filter: ElementFilter;
  onChange: (filter: ElementFilter) => void;
}

/**
 * Keeps no state. Each control builds a complete new filter and hands it up to `ElementList`.
 */
function FilterBar({ elements, filter, onChange }: FilterBarProps) {
  const { kinds, mine, search } = filter;
  // Grouping gives both the number on each chip and the answer to which kinds occur at all. It is
  // done again only when the list changes, not at each letter typed.
  const byKind = useMemo(() => groupBy(elements, ({ kind }) => kind), [elements]);
  // Merges a part into the present filter, so a control names only what it changes.
  const change = (part: Partial<ElementFilter>) => onChange({ ...filter, ...part });
  // Adds the kind or takes it out: ["text"] with "link" becomes ["text", "link"], and a second
  // press leads back. Taking out the last one leaves an empty list, which shows all kinds again.
  const toggle = (kind: ElementKind) =>
    change({ kinds: kinds.includes(kind) ? kinds.filter((other) => other !== kind) : [...kinds, kind] });
  // Follows the order of `ELEMENT_KINDS`, not that of the elements. A pressed kind stays on offer
  // with a count of 0 when its last element is deleted; otherwise its chip would vanish while
  // still filtering.
  const offered = (Object.keys(ELEMENT_KINDS) as ElementKind[]).filter(
    (kind) => byKind.has(kind) || kinds.includes(kind),
  );
  // "Alle" lifts the kinds and "Meine" but leaves the search text alone, so it can be pressed
  // while a search still hides elements.
  return (
    <div className="top-0 z-1 flex flex-col gap-2 bg-surface px-3 pt-3 pb-2 [@media(min-height:40rem)]:sticky">
      <SearchInput
        label="Elemente durchsuchen"
        placeholder="Suchen …"
        value={search}
        onChange={(text) => change({ search: text })}
      />
      <fieldset aria-label="Nach Art filtern" className="flex flex-wrap gap-1">
        <FilterChip pressed={kinds.length === 0 && !mine} onClick={() => change({ kinds: [], mine: false })}>
          Alle
        </FilterChip>
        <FilterChip pressed={mine} onClick={() => change({ mine: !mine })}>
          Meine
        </FilterChip>
        {offered.map((kind) => (
          <FilterChip key={kind} pressed={kinds.includes(kind)} onClick={() => toggle(kind)}>
            {ELEMENT_KINDS[kind]} {byKind.get(kind)?.length ?? 0}
          </FilterChip>
        ))}
      </fieldset>
    </div>
  );
}

interface ElementListProps {
  documentId: string;
  elements: readonly ElementItem[];
  /**
   * Has to be an object out of `elements`: rows are marked by identity, not by key.
   */
  selected: ElementItem | undefined;
  isStale: boolean;
}

/**
 * `row` gathers `documentId` and `isStale`, which go to each row unchanged.
 */
function ElementList({ elements, selected, ...row }: ElementListProps) {
  // Lives as long as the list is mounted. With no kinds, not only one's own and an empty search,
  // every element passes.
  const [filter, setFilter] = useState<ElementFilter>({ kinds: [], mine: false, search: '' });
  // The controls show `filter` at once, while the list follows with the deferred value. Typing
  // stays fluent even when filtering a long list takes a while.
  const wanted = useDeferredValue(filter);
  const authorName = settingsStore((settings) => settings.authorName);
  const shown = useMemo(() => filterElements(elements, wanted, authorName), [elements, wanted, authorName]);
  // Grouped after filtering, so the number beside a page heading counts what is shown, not all
  // elements of that page.
  const byPage = useMemo(() => groupBy(shown, ({ page }) => page), [shown]);
  // A heading stands above each row whose page differs from that of the row before. For the first
  // row `shown[-1]` is undefined, so it always gets one. Elements of a page must therefore stand
  // together in the list, or their heading would appear more than once.
  return (
    <>
      <FilterBar elements={elements} filter={filter} onChange={setFilter} />
      {shown.length === 0 && <EmptyState title="Nichts passt zu Suche oder Filter." />}
      <div className="px-2 pb-3">
        <VirtualList label="Elemente" items={shown} keyOf={({ key }) => key} rowHeight={52}>
          {(element, index) => (
            <>
              {element.page !== shown[index - 1]?.page && (
                <ListHeading>
                  Seite {element.page} <span>{byPage.get(element.page)?.length}</span>
                </ListHeading>
              )}
              <ElementRow {...row} element={element} selected={element === selected} />
            </>
          )}
        </VirtualList>
      </div>
    </>
  );
}

function Placeholder() {
  return (
    <div role="status" aria-label="Wird gelesen" className="flex animate-pulse flex-col gap-2 p-3">
      {[1, 2, 3].map((bar) => (
        <div key={bar} className="h-11 rounded-field bg-track" />
      ))}
    </div>
  );
}

/**
 * Loads the elements, finds the selected one and shares the panel out between the list and the
 * properties in the footer.
 */
export function ElementsPanel({ doc }: DocumentProps) {
  // `void` in the effect below drops the result of the commit, since React takes what an effect
  // returns for its cleanup function.
  const { id, proxy } = doc;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the engine's editors made joins the list when their tool is closed
  useEffect(() => void commitAnnotations(id), [id, doc.tool]);
  // Read again whenever the document gets a new `proxy`. `loading` can be true while an earlier
  // list is still shown, which is why it also goes into `isStale` and bars deleting from the rows.
  const {
    value: elements,
    loading,
    error,
  } = useLoaded((signal) => collectElements(doc, signal), [proxy], { keep: true });
  // The key of the own text that is open in the editor, if there is one. Subscribing here moves
  // the properties along as soon as a text is opened or closed on the page.
  const edited = textPlacementStore((state) => keyEditedInPlace(id, state));
  const picked = elementSelectionStore(({ byDoc }) => byDoc[id]);
  // A text being edited goes before the stored selection. A key that no longer occurs, or none at
  // all, finds nothing, and the footer falls back to the hint.
  const selected = elements?.find(({ key }) => key === (edited ?? picked));
  const count = elements?.length ?? 0;

  // False for an empty or unread list, so the footer then holds nothing.
  const hint = count > 0 && (
    <p className="border-t border-line px-4 py-3 text-caption text-muted [@media(height<24rem)]:hidden">
      Wähle ein Element, um alle Eigenschaften zu ändern.
    </p>
  );
  // The `key` on `ElementProperties` mounts it anew for each element, so a half-typed value or the
  // chosen kind of link target doesn't carry over to the next one. Placeholder and error exclude
  // each other, but an error can stand above a list read earlier.
  return (
    <SidePanel
      title="Elemente"
      onClose={() => showPanel(id, null)}
      actions={count > 0 && <Badge>{count}</Badge>}
      footer={selected ? <ElementProperties key={selected.key} doc={doc} element={selected} /> : hint}
    >
      {error && <ErrorLine styleClass="p-4">Die Elemente dieses Dokuments lassen sich nicht lesen.</ErrorLine>}
      {!elements && !error && <Placeholder />}
      {elements?.length === 0 && (
        <EmptyState icon={<Shapes aria-hidden />} title="Noch keine Elemente">
          Text, Kommentare, Markierungen, Stempel, Formen und Links, die du hinzufügst, stehen hier als Ebenen, mit
          allen Eigenschaften zum Ändern.
        </EmptyState>
      )}
      {elements && count > 0 && (
        <ElementList documentId={id} elements={elements} selected={selected} isStale={loading || !!doc.busy} />
      )}
    </SidePanel>
  );
}
