/** The marks of the document: shown, removed, and in the end applied. */

import { X } from 'lucide-react';
import { Button } from '../../../ui/controls/button.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';
import { firstPress } from '../../../ui/controls/first-press.ts';
import { Hint } from '../../../ui/controls/hint.tsx';
import { IconButton } from '../../../ui/controls/icon-button.tsx';
import { EntryRow } from '../../../ui/controls/lists/entry-row.tsx';
import { VirtualList } from '../../../ui/controls/lists/virtual-list.tsx';
import { PanelFooter, PanelSection } from '../../../ui/controls/panel-section.tsx';
import { RunStatus } from '../../../ui/controls/run-status.tsx';
import { flashStore } from '../../../viewer/overlays/flash-store.ts';
import { goToPage } from '../../../viewer/view-commands.ts';
import { editDocument } from '../../../workspace/documents/edit-document.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { removeRedactionMarks } from '../redaction-marks.ts';
import { ApplyRedactionsDialog } from './apply-redactions-dialog.tsx';
import { applyQuestionStore, type MarkRow, marksInWorkStore, type RedactionOverview } from './mark-commands.ts';
import { describeAreas, redactionRunStore } from './redact-document.ts';

function Row({ documentId, row }: { documentId: string; row: MarkRow }) {
  // `ref` is the mark's reference as text; `remove` finds the mark again by it, not by its place
  // in the list.
  const { pageNumber, reason, overlay, rect, ref } = row;
  const show = () => {
    goToPage(documentId, pageNumber);
    flashStore.getState().show({ docId: documentId, page: pageNumber, rect });
  };
  // The mark's own reference is turned into text before the comparison, as an object would never
  // equal the string in the row.
  const remove = () =>
    editDocument(documentId, 'Markierung entfernen', (pdf) =>
      removeRedactionMarks(pdf, (mark) => `${mark.ref}` === ref),
    );
  return (
    <EntryRow
      title={`Seite ${pageNumber}`}
      detail={[overlay && `„${overlay}“`, reason].filter(Boolean).join(' · ')}
      showLabel={`Markierung auf Seite ${pageNumber} zeigen: ${reason}`}
      onShow={show}
    >
      <IconButton size="sm" label={`Markierung auf Seite ${pageNumber} entfernen`} onClick={firstPress(remove)}>
        <X aria-hidden />
      </IconButton>
    </EntryRow>
  );
}

function Progress({ documentId }: { documentId: string }) {
  // Looked up by document, so a redaction that runs in another tab shows nothing here.
  const run = redactionRunStore((runs) => runs[documentId]);
  if (!run) return null;
  // A run is in the store only while it goes on, as redactWithProgress sets it to undefined at the
  // end. That it exists is therefore enough to call it busy.
  return <RunStatus label="Schwärzen" run={{ busy: true, ...run }} />;
}

export interface MarksProps extends DocumentProps {
  /**
   * Undefined while nothing has been read, which is not the same as a count of 0: without an
   * error, MarksSection shows "…" for the one and "Noch nichts markiert." for the other.
   */
  marks: RedactionOverview | undefined;
}

/**
 * The count is from the last read and lags behind the document, so a marking in work counts as if
 * there were marks already. With a count of 0 and a marking in work, `!(0 || true)` is false and
 * the buttons can be pressed. Of the busy labels, only "Schwärzen" blocks; during other tasks the
 * marks alone decide.
 */
function useBlocked({ doc, marks }: MarksProps): boolean {
  const isMarking = marksInWorkStore((works) => !!works[doc.id]);
  return !(marks?.count || isMarking) || doc.busy === 'Schwärzen';
}

export function MarksSection({ doc, marks, error }: MarksProps & { error?: string }) {
  const isBlocked = useBlocked({ doc, marks });
  const summary = marks?.count ? describeAreas(marks.count, marks.pages) : 'Noch nichts markiert.';
  return (
    <PanelSection title="Markierungen">
      <Hint role="status">{marks || error ? summary : '…'}</Hint>
      <ErrorLine>{error}</ErrorLine>
      {!!marks?.count && (
        <div className="-mx-2 max-h-56 overflow-y-auto">
          <VirtualList oneStop label="Markierte Bereiche" items={marks.rows} keyOf={({ key }) => key} rowHeight={50}>
            {(row) => <Row documentId={doc.id} row={row} />}
          </VirtualList>
        </div>
      )}

      <Button
        variant="ghost"
        size="sm"
        disabled={isBlocked}
        onClick={() => editDocument(doc.id, 'Markierungen entfernen', (pdf) => removeRedactionMarks(pdf))}
      >
        Alle entfernen
      </Button>
    </PanelSection>
  );
}

export function ApplyFooter({ doc, marks }: MarksProps) {
  const isBlocked = useBlocked({ doc, marks });
  // Kept by document in a store, so an open question outlasts this component and does not show up
  // in another document.
  const isAsking = applyQuestionStore((questions) => questions[doc.id]);
  // Closing stores undefined instead of false, so a closed question reads the same as one that was
  // never asked.
  const setAsking = (asks: boolean) => applyQuestionStore.setState({ [doc.id]: asks || undefined });
  return (
    <>
      <PanelFooter>
        <Progress documentId={doc.id} />
        <Button variant="danger" disabled={isBlocked} onClick={() => setAsking(true)}>
          Schwärzungen anwenden
        </Button>
      </PanelFooter>
      {isAsking && <ApplyRedactionsDialog doc={doc} onClose={() => setAsking(false)} />}
    </>
  );
}
