/** The part of the forms panel from which fields are drawn or searched for. */

import { WandSparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Button } from '../../ui/controls/button.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { RunStatus } from '../../ui/controls/run-status.tsx';
import { TileFace, TOOL_TILE } from '../../ui/controls/tool-tiles.tsx';
import { forPointer } from '../../ui/taps.ts';
import { useRun } from '../../ui/use-run.ts';
import { type PlacementMode, placementModeStore, setPlacementMode } from '../../viewer/placing/placement-mode.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { detectAllFields } from '../detection/detect-all-fields.ts';
import type { DetectedField } from '../detection/detect-fields.ts';
import { DetectedFieldsDialog } from '../detection/detected-fields-dialog.tsx';
import type { FieldKind } from '../fields/create-field.ts';
import { NewFieldDialog } from '../fields/dialogs/new-field-dialog.tsx';
import { newFieldStore, startNewField } from '../fields/dialogs/new-field-draft.ts';
import { FIELD_KINDS } from '../fields/field-tables.ts';

/** The kind that is being drawn. It goes with the request for a place, also when Esc or another tool ends that. */
function useDrawnKind(documentId: string) {
  // Undefined means that nothing is being drawn. The effect below turns each change of this state
  // into a request for a place, or withdraws the last one.
  const [kind, setKind] = useState<FieldKind>();
  useEffect(() => {
    // When the kind is cleared, the cleanup of the run before has already withdrawn the request,
    // so there is nothing left to do.
    if (!kind) return;
    // The object itself serves as the token of this run: whether the request still stands is
    // decided by comparing references, so it must be the same object that is handed to
    // setPlacementMode.
    const request: PlacementMode = {
      mode: 'drag',
      preview: 'field',
      sticky: true,
      hint: forPointer(
        'Felder auf der Seite aufziehen, eines nach dem anderen. Esc oder ein Klick beendet.',
        'Felder mit einem Finger aufziehen, eines nach dem anderen. Ein Tippen beendet.',
      ),
      // A click ends the drawing, whereas a drag starts a draft and leaves the kind set, so the
      // next field can follow at once. Pages arrive counted from 1 and the draft counts from 0: a
      // drag on page 3 gives page 2.
      onPlace: ({ click, page, rect }) =>
        click ? setKind(undefined) : startNewField(documentId, { kind, page: page - 1, rect }),
    };
    const isCurrent = () => placementModeStore.getState().byDoc[documentId] === request;
    setPlacementMode(documentId, request);
    // Whatever takes the request away, the kind goes with it, and its tile is no longer pressed.
    // As long as the request stands, changes to the store have no effect here.
    const stopFollowing = placementModeStore.subscribe(() => isCurrent() || setKind(undefined));
    return () => {
      // Unsubscribe before withdrawing. On a switch from one kind to another, the withdrawal would
      // otherwise reach the listener, which would clear the kind that was just chosen.
      stopFollowing();
      // If another request has taken the place by now, it belongs to someone else and has to stay.
      if (isCurrent()) setPlacementMode(documentId, null);
    };
  }, [documentId, kind]);
  return [kind, setKind] as const;
}

/**
 * The button starts a search, and what it finds opens the dialog. Both hang on the bytes of the
 * document, as the effect below resets them together.
 */
function Detection({ doc }: DocumentProps) {
  const { bytes, password, proxy } = doc;
  const run = useRun();
  // Undefined keeps the dialog closed. An empty list is truthy and opens it too, so a search
  // without finds still gets an answer.
  const [found, setFound] = useState<DetectedField[]>();
  const detect = async () =>
    setFound(
      await run.start(async (context) => detectAllFields(await pdfDocumentCache(bytes, password), proxy, context)),
    );
  // biome-ignore lint/correctness/useExhaustiveDependencies: finds belong to the pages that they were made on
  useEffect(() => {
    // Stops a search that still reads the old bytes, so that its finds do not turn up for the
    // changed document. This also runs after the first render.
    run.cancel();
    setFound(undefined);
  }, [bytes]);
  return (
    <>
      {/* Not disabled: it would lose the focus, which the dialog gives back to it. */}
      <Button
        size="sm"
        icon={<WandSparkles aria-hidden />}
        aria-disabled={run.busy}
        styleClass="aria-disabled:text-faint"
        onClick={() => run.busy || detect()}
      >
        {run.busy ? 'Sucht …' : 'Felder automatisch erkennen'}
      </Button>
      <RunStatus run={run} label="Felder erkennen" />
      {found && <DetectedFieldsDialog doc={doc} found={found} onClose={() => setFound(undefined)} />}
    </>
  );
}

export function AddFieldSection({ doc }: DocumentProps) {
  // The dialog for a new field is shown for as long as the store holds a draft under this
  // document's id; drafts of other documents do not show here.
  const draft = newFieldStore((drafts) => drafts[doc.id]);
  // A second press on the chosen tile passes undefined and so ends the drawing; a press on another
  // tile switches the kind directly.
  const [chosen, choose] = useDrawnKind(doc.id);
  return (
    <PanelSection title="Feld hinzufügen">
      <fieldset aria-label="Feldart" className="grid min-w-0 grid-cols-3 gap-1.5">
        {FIELD_KINDS.map(({ kind, label, icon: Icon }) => (
          <button
            key={kind}
            type="button"
            aria-pressed={kind === chosen}
            onClick={() => choose(kind === chosen ? undefined : kind)}
            data-checked={kind === chosen || undefined}
            className={TOOL_TILE}
          >
            <TileFace icon={Icon} label={label} chosen={kind === chosen} />
          </button>
        ))}
      </fieldset>
      <Detection doc={doc} />
      {draft && <NewFieldDialog doc={doc} draft={draft} />}
    </PanelSection>
  );
}
