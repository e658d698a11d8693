/** Finds sensitive text on all pages and marks the hits that stay ticked. */

import { Search } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { type FileState, stateOf } from '../../../formats/copied-ranges.ts';
import { groupBy } from '../../../formats/group-by.ts';
import { listPagesWithMore, listWithMore, pageListText } from '../../../formats/list-text.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { VirtualList } from '../../../ui/controls/lists/virtual-list.tsx';
import { Note } from '../../../ui/controls/note.tsx';
import { PanelSection } from '../../../ui/controls/panel-section.tsx';
import { RunStatus } from '../../../ui/controls/run-status.tsx';
import { TextAreaField } from '../../../ui/controls/text-area.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import { notify } from '../../../ui/notify.ts';
import { useRun } from '../../../ui/use-run.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { stateOfEarlier } from '../../../workspace/documents/earlier-bytes.ts';
import { createToolState } from '../../../workspace/documents/tool-state.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { type SensitiveHit, type SensitiveSearch, searchSensitiveText } from '../finding/search-sensitive-text.ts';
import { SENSITIVE_PATTERNS } from '../finding/sensitive-matches.ts';
import { type MarkLook, markPlaces } from './mark-commands.ts';
import { readDespiteEdits } from './read-despite-edits.ts';
import { UnreadLines } from './unread-lines.tsx';

/** Steps that leave every letter where it is. After any other, hits could point to the wrong place. */
const MARKING_STEPS =
  /^(Bereich markieren|Text markieren|Treffer markieren|Markierung(en)? entfernen|Zum Schwärzen vormerken)$/;

/**
 * The state tells for which document the hits hold, as their places are those of the pages at the
 * time of the search.
 */
interface Found extends SensitiveSearch {
  /** Of the document when it was searched. */
  state: FileState;
}

/**
 * Hits stay good while nothing but marks was added or removed since the search. Say „Text
 * markieren“ and „Bereich markieren“ followed it: the state is found two steps back and both
 * labels pass. With any other label among the steps since then the answer is false, even if
 * marking steps come after it.
 */
function isStillValid({ state }: Found, { bytes, undo }: OpenDocument): boolean {
  if (stateOf(bytes) === state) return true;
  // An undo step holds the bytes from before it ran, so the step found here is the first one after
  // the search.
  const searched = undo.findLastIndex((step) => stateOfEarlier(step.bytes) === state);
  // The step that was found is checked too, since its own change came after the search. -1 means
  // that the searched state is no longer among the steps; without that test, slice(-1) would look
  // at just the newest step and could pass.
  return searched >= 0 && undo.slice(searched).every(({ label }) => MARKING_STEPS.test(label));
}

/** It stands below the form, often out of sight. The middle, since the panel's footer lies over its lower edge. */
const bringIntoSight = (result: HTMLElement | null) => result?.scrollIntoView({ block: 'center' });

/**
 * Gives a new list, as React state needs. Switching on appends without looking whether the id is
 * there already, so call it with `on` just for an id that is missing. The checkboxes see to that,
 * as their ticks come from the same list.
 */
const toggled = (list: readonly string[], id: string, on: boolean) =>
  on ? [...list, id] : list.filter((other) => other !== id);

function Hits({ found, onMark }: { found: Found; onMark: (hits: SensitiveHit[]) => Promise<void> }) {
  const { hits, mistyped, pagesWithoutText, recognisedPages, misplacedPages, misspeltPages, missingTerms } = found;
  // Read once, when the component mounts. A new search has to mount it afresh, which the parent
  // does through `key`; otherwise the ticks of the last search would be applied to the new rows.
  // Mistyped numbers start unticked.
  const [unticked, setUnticked] = useState<string[]>(() => mistyped.map(({ key }) => key));
  const [isMarking, setMarking] = useState(false);
  const rows = [...hits, ...mistyped];
  // In the order of the rows, not of the ticking. With 5 hits and 2 mistyped numbers the button
  // starts at 5.
  const chosen = rows.filter(({ key }) => !unticked.includes(key));
  const counts = Array.from(
    groupBy(hits, ({ label }) => label),
    ([label, { length }]) => `${label}: ${length}`,
  );
  const mark = async () => {
    setMarking(true);
    await onMark(chosen);
    // Needed when the marks weren't set: the list still stands then, and the button has to work
    // again. After success the parent has taken the list away.
    setMarking(false);
  };
  // The ref is a function outside the component, so React calls it when the box appears and again,
  // with null, when it goes. One made anew in each render would scroll the panel at every tick.
  return (
    <div ref={bringIntoSight} className="flex flex-col gap-2 rounded-panel border border-line p-3">
      <div role="status">
        <p className="text-label font-bold">{hits.length > 0 ? `${hits.length} Treffer` : 'Keine Treffer.'}</p>
        <Hint>{counts.join(', ')}</Hint>
        <Hint>
          Nicht durchsucht: Schrift in Bildern und Zeichnungen, Anlagen, Metadaten, Lesezeichen, Signaturen und was
          Kommentare zu Markierungen sagen.
        </Hint>
      </div>
      {hits.length > 0 && missingTerms.length > 0 && (
        <Note tone="warn">Ohne Treffer: {listWithMore(missingTerms.map((term) => `„${term}“`))}.</Note>
      )}
      {pagesWithoutText.length > 0 && (
        <Note tone="warn">
          Ohne durchsuchbaren Text oder fast ohne: Seite {listPagesWithMore(pagesWithoutText)}. Was dort im Bild steht,
          findet die Suche nicht.
        </Note>
      )}
      {recognisedPages.length > 0 && (
        <Note tone="warn">
          Gescannt: Seite {listPagesWithMore(recognisedPages)}. Stark verlesene Namen und Zahlen findet die Suche nicht.
          Sieh dort selbst nach.
        </Note>
      )}
      {misplacedPages.length > 0 && (
        <Note tone="warn">
          Der erkannte Text liegt neben der Schrift im Bild: Seite {listPagesWithMore(misplacedPages)}. Prüfe dort vor
          dem Anwenden, ob jede Markierung alles bedeckt.
        </Note>
      )}
      {misspeltPages.length > 0 && (
        <Note tone="warn">
          Manche Buchstaben sind anders gespeichert, als du sie siehst: Seite {listPagesWithMore(misspeltPages)}. Namen
          mit ihnen findet die Suche nicht. Sieh dort selbst nach.
        </Note>
      )}
      {mistyped.length > 0 && (
        <Note tone="warn">
          Wie eine IBAN, aber mit falscher Prüfziffer: {pageListText(mistyped.map(({ pageNumber }) => pageNumber))}. Das
          kann ein Tippfehler sein. Hake unten an, was geschwärzt werden soll.
        </Note>
      )}
      {rows.length > 0 && (
        <>
          <div className="-mx-1 max-h-64 overflow-y-auto px-1">
            <VirtualList oneStop label="Treffer" items={rows} keyOf={({ key }) => key} rowHeight={46}>
              {({ key, pageNumber, masked, label }) => (
                <Checkbox
                  checked={!unticked.includes(key)}
                  onChange={(on) => setUnticked(toggled(unticked, key, !on))}
                  hint={label}
                >
                  Seite {pageNumber} <span className="ml-1 font-mono font-normal">{masked}</span>
                </Checkbox>
              )}
            </VirtualList>
          </div>
          <Button variant="primary" size="sm" disabled={chosen.length === 0 || isMarking} onClick={mark}>
            {chosen.length} markieren
          </Button>
        </>
      )}
    </div>
  );
}

interface SearchFor {
  patternIds: readonly string[];
  /** One a line. */
  terms: string;
  ownPattern: string;
}

/**
 * Stands in until the first change, which stores the whole object with the untouched defaults in
 * it.
 */
const FIRST_SEARCH: SearchFor = { patternIds: ['iban', 'email', 'phone'], terms: '', ownPattern: '' };

/** Names are often gathered from other documents, which take the panel's place meanwhile. */
const searchForStore = createToolState<SearchFor>();

export function SearchSection({ doc, look }: DocumentProps & { look: MarkLook }) {
  const searchFor = searchForStore((all) => all[doc.id]) ?? FIRST_SEARCH;
  const { patternIds, terms, ownPattern } = searchFor;
  const change = (changes: Partial<SearchFor>) => searchForStore.setState({ [doc.id]: { ...searchFor, ...changes } });
  // `number` tells one search from the next and is the key of the hits. `isMarked` takes their
  // list away but leaves the rest of the answer.
  const [found, setFound] = useState<Found & { number: number; isMarked?: boolean }>();
  const run = useRun();
  const searchButton = useRef<HTMLButtonElement>(null);

  const search = async (event: FormEvent) => {
    event.preventDefault();
    const result = await run.start((context) =>
      readDespiteEdits(doc.id, context.signal, async ({ proxy, bytes, record }, signal) => {
        const read = { proxy, doc: await pdfDocumentCache(bytes, record.password) };
        // Blank lines are passed on: „Müller“, an empty line and „Meier“ make three entries, and
        // an empty field makes one.
        const lines = terms.split('\n');
        // `signal` has to follow the spread, or the one in `context` would take its place.
        const answer = await searchSensitiveText(read, patternIds, lines, ownPattern, { ...context, signal });
        // Taken from record.bytes, because isStillValid compares it with the bytes of the document
        // and not with those that were read here.
        return { ...answer, state: stateOf(record.bytes) };
      }),
    );
    // Without a result the earlier hits stay. `isMarked` isn't carried over, so a new search shows
    // its list again.
    if (result) setFound((last) => ({ ...result, number: (last?.number ?? 0) + 1 }));
  };
  const mark = async (hits: SensitiveHit[]) => {
    const places = hits.map(({ pageNumber, quads }) => ({ page: pageNumber, quads }));
    // When the marking didn't go through, the list and its ticks stay for another try.
    if (!(await markPlaces(doc.id, 'Treffer markieren', places, look))) return;
    notify.ok(`${hits.length} Treffer zum Schwärzen markiert.`);
    // The hits go with the button that was pressed.
    if (document.activeElement === document.body) searchButton.current?.focus({ preventScroll: true });
    // What the search couldn't see still has to be looked at.
    setFound((last) => last && { ...last, isMarked: true });
  };

  // An answer that is out of date is hidden, not deleted: once undo leads back to the searched
  // state it shows again, with the ticks as at the start. After marking, UnreadLines still gets
  // the same array of pages, so its props don't change.
  return (
    <PanelSection title="Suchen und markieren">
      <form className="flex flex-col gap-3" onSubmit={search}>
        <div className="grid grid-cols-[auto_auto] gap-x-2">
          {SENSITIVE_PATTERNS.map(({ id, label, hint }) => (
            <div key={id} title={hint}>
              <Checkbox
                checked={patternIds.includes(id)}
                onChange={(on) => change({ patternIds: toggled(patternIds, id, on) })}
              >
                {label}
              </Checkbox>
            </div>
          ))}
        </div>
        <TextAreaField
          label="Namen und Begriffe"
          hint="Findet nur ganze Wörter: „Müller“ weder in „Müllers“ noch in „Müllermann“. Jede Form braucht eine eigene Zeile."
          placeholder="Ein Begriff je Zeile…"
          autoComplete="off"
          spellCheck={false}
          value={terms}
          onChange={({ target }) => change({ terms: target.value })}
        />
        <TextField
          label="Eigener Ausdruck"
          placeholder="z. B. Az\. \d+/\d+…"
          styleClass="[&_input]:font-mono"
          autoComplete="off"
          spellCheck={false}
          value={ownPattern}
          onChange={({ target }) => change({ ownPattern: target.value })}
        />
        <RunStatus run={run} label="Seiten durchsuchen" />
        <Button ref={searchButton} size="sm" type="submit" icon={<Search aria-hidden />} disabled={run.busy}>
          {run.busy ? 'Sucht …' : 'Suchen'}
        </Button>
      </form>
      {found && isStillValid(found, doc) && (
        <>
          {!found.isMarked && <Hits key={found.number} found={found} onMark={mark} />}
          <UnreadLines documentId={doc.id} pageNumbers={found.recognisedPages} />
        </>
      )}
    </PanelSection>
  );
}
