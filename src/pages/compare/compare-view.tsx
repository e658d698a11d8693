/** The tool "Vergleichen": the document beside another version of it, in place of the page view. */

import { ArrowLeftRight, FileText, FolderOpen } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { ProgressBar } from '../../ui/controls/progress-bar.tsx';
import { RunStatus } from '../../ui/controls/run-status.tsx';
import { ViewHeader } from '../../ui/controls/view-header.tsx';
import { useRun } from '../../ui/use-run.ts';
import { documentStore, isConfidential, toggleTool } from '../../workspace/documents/document-store.ts';
import { listedNames } from '../../workspace/documents/listed-names.ts';
import { createToolState } from '../../workspace/documents/tool-state.ts';
import { takeForCompare } from '../../workspace/documents/versions/compare-handoff.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { rememberedChoice } from '../../workspace/settings/remembered-choice.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { jumpToChange, openCompareReport } from './compare-commands.ts';
import { CompareResult } from './compare-result.tsx';
import { COMPARE_FAILURE } from './compare-versions.ts';
import {
  type Comparison,
  sourceOfDocument,
  useComparison,
  useOtherVersion,
  type VersionSource,
} from './use-comparison.ts';

/**
 * Lets the reader choose a second version for the open document, runs the comparison and shows its
 * outcome. The choice sits in a store under the document's id, as a source and a flag for which
 * side is older; it is set by picking a file, by clicking another open document or by a version
 * handed over from elsewhere. From there it passes through `useOtherVersion` into `useComparison`,
 * whose result feeds both CompareResult and the PDF report. Swapping only turns the flag, and
 * everything that depends on the order of the two versions reads it.
 */
const CARD = 'rounded-panel border border-line bg-surface';

/** The report opens in a tab of its own; who comes back from it finds the comparison again. */
const choiceStore = createToolState<{ source?: VersionSource; swapped: boolean }>('compare');

/**
 * A missing name shows the muted placeholder; a long one is cut off, with the full name in the
 * tooltip.
 */
function VersionCard({ title, name }: { title: string; name?: string }) {
  return (
    <div className={`${CARD} min-w-0 px-4 py-3 max-sm:w-full sm:flex-1`}>
      <Hint>{title}</Hint>
      <p title={name} className={name ? 'truncate text-label font-bold' : 'text-label text-muted'}>
        {name ?? 'Noch nicht gewählt'}
      </p>
    </div>
  );
}

function VersionChoice({ documentId, onChoose }: { documentId: string; onChoose: (source: VersionSource) => void }) {
  const docs = documentStore((state) => state.docs);
  // Runs parallel to `docs`, so the buttons below map over the full list and skip the open
  // document by its id. Filtering `docs` first would shift the indexes and put wrong names on the
  // buttons.
  const names = listedNames(docs);
  const pick = async () => {
    // With nothing picked, `picked` is undefined and the choice stays as it was. The bytes are
    // read only when `read` is called, not at the moment of picking.
    const [picked] = await pickFiles({ multiple: false, kinds: ['pdf'] });
    if (picked) onChoose({ name: picked.file.name, read: () => readFileBytes(picked.file) });
  };
  return (
    <div className={CARD}>
      <PanelSection title="Womit vergleichen?">
        <div className="flex flex-wrap gap-2">
          <Button variant="primary" icon={<FolderOpen aria-hidden />} onClick={pick}>
            Datei wählen
          </Button>
          {docs.map(
            (record, index) =>
              record.id !== documentId && (
                <Button
                  key={record.id}
                  icon={<FileText aria-hidden />}
                  styleClass="max-w-full"
                  onClick={() => onChoose(sourceOfDocument(record))}
                >
                  <span className="truncate">{names[index]}</span>
                </Button>
              ),
          )}
        </div>
        <Hint>Verglichen wird der Text, Wort für Wort, auch wenn er auf eine andere Seite gerutscht ist.</Hint>
      </PanelSection>
    </div>
  );
}

export function CompareView({ doc }: DocumentProps) {
  // A document without an entry yet has no source and isn't swapped.
  const { source, swapped = false } = choiceStore((all) => all[doc.id]) ?? {};
  // Writes the document's entry as a whole, so leaving out `isOlder` resets the order: a newly
  // chosen version counts as the changed one. The swap button therefore passes the current source
  // again along with the turned flag.
  const choose = (chosen?: VersionSource, isOlder = false) =>
    choiceStore.setState({ [doc.id]: { source: chosen, swapped: isOlder } });
  const [ignoreCase, setIgnoreCase] = rememberedChoice('compare.ignoreCase', false);
  const [ignorePunctuation, setIgnorePunctuation] = rememberedChoice('compare.ignorePunctuation', false);
  // The callback clears the choice, which brings VersionChoice back.
  const other = useOtherVersion(source, () => choose(undefined));
  const { result, failed, progress } = useComparison(doc, other, swapped, { ignoreCase, ignorePunctuation });
  const reporting = useRun();
  // Without a dependency list this runs after each render, so it also picks up a version handed
  // over while the view is already open. `choose` stores a new object and so causes another
  // render; the effect settles only because `takeForCompare` then has nothing more to give. The
  // handed version goes in as the older one, and is read with the open document's password.
  useEffect(() => {
    const handed = takeForCompare(doc.id);
    if (handed) choose({ name: handed.name, password: doc.password, read: async () => handed.bytes }, true);
  });

  const otherName = source?.name;
  // The open document stands first unless swapped: with "a.pdf" open and "b.pdf" chosen this gives
  // a, b, and after swapping b, a. As long as no other version is chosen, the flag is ignored and
  // the second card stays empty.
  const [before, after] = otherName && swapped ? [otherName, doc.name] : [doc.name, otherName];
  const report = ({ changes, versions, notCompared }: Comparison) => {
    // The page counts come in the order of `versions`, before and then after, and have to match
    // the names put beside them in `input`.
    const [pagesBefore, pagesAfter] = versions.map(({ written }) => written.numPages);
    const input = { before, after: after ?? '', changes, notCompared, pagesBefore, pagesAfter };
    // One confidential version is enough to make the report confidential, since it quotes from
    // both. A file picked from disk carries no such mark, which `!!` turns into false.
    const confidential = isConfidential(doc) || !!source?.confidential;
    return reporting.start(({ signal }) => openCompareReport(input, confidential, signal));
  };
  // Made here because `useComparison` needs both values, but shown by CompareResult next to its
  // view switch, so the checkboxes appear only with a result whose text was compared.
  const options = (
    <>
      <Checkbox checked={ignoreCase} onChange={setIgnoreCase}>
        Groß- und Kleinschreibung ignorieren
      </Checkbox>
      <Checkbox checked={ignorePunctuation} onChange={setIgnorePunctuation}>
        Satzzeichen ignorieren
      </Checkbox>
    </>
  );

  // `missing` is ordered before and after, so the open document is at index 0, or at 1 when
  // swapped. Text recognition is offered only if that one lacks text; if just the other version
  // does, CompareResult gets undefined and explains what to do instead. The progress bar needs a
  // chosen version with neither a result nor a failure, so it never stands beside either.
  return (
    <section aria-label="Vergleichen" className="flex h-full flex-col">
      <ViewHeader title="Vergleichen">
        {result && !result.missingText && (
          <Button size="sm" disabled={reporting.busy} onClick={() => report(result)}>
            Bericht als PDF
          </Button>
        )}
        <Button variant="primary" size="sm" onClick={() => toggleTool(doc.id, 'compare')}>
          Fertig
        </Button>
      </ViewHeader>
      <div className="min-h-0 flex-1 overflow-y-scroll overscroll-contain bg-viewer">
        <div className="mx-auto flex max-w-4xl flex-col gap-4 p-3 md:p-6">
          <div className="flex items-center gap-2 max-sm:flex-col">
            <VersionCard title="Ursprüngliche Fassung" name={before} />
            <Button
              variant="ghost"
              size="sm"
              aria-label="Fassungen tauschen"
              icon={<ArrowLeftRight aria-hidden />}
              disabled={!otherName}
              onClick={() => choose(source, !swapped)}
            >
              Tauschen
            </Button>
            <VersionCard title="Geänderte Fassung" name={after} />
          </div>
          {!otherName && <VersionChoice documentId={doc.id} onChoose={choose} />}
          {otherName && !result && !failed && <ProgressBar label="Fortschritt des Vergleichs" value={progress} />}
          <ErrorLine>{failed && COMPARE_FAILURE}</ErrorLine>
          <RunStatus run={reporting} label="Bericht wird erstellt …" />
          <CompareResult
            result={result}
            options={options}
            onJump={(change) => jumpToChange(doc.id, change, swapped)}
            onRecognise={(missing) => (missing[swapped ? 1 : 0] ? () => toggleTool(doc.id, 'ocr') : undefined)}
          />
        </div>
      </div>
    </section>
  );
}
