/** The tool "Komprimieren": a level, a button and what came of it. */

import { useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { Note } from '../../ui/controls/note.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { CHOICE_CARD, RadioGroup } from '../../ui/controls/radio-group.tsx';
import { formatByteSize } from '../../ui/formats.ts';
import { busyText } from '../../workspace/documents/document-task.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { type CompressionOutcome, compressOpenDocument, describeSaving } from './compress-command.ts';
import { COMPRESSION_LEVELS } from './compression-levels.ts';

/**
 * The radio group picks by `value`, while the rest of the level stays on the same object. So the
 * chosen option can be handed to the command as it is, with its `dpi` and `quality`.
 */
const OPTIONS = COMPRESSION_LEVELS.map((level) => ({ ...level, value: level.id }));

export function CompressPanel({ doc }: DocumentProps) {
  const [levelId, setLevelId] = useState<(typeof OPTIONS)[number]['id']>('balanced');
  // Undefined before the first run, during a run, and after one that wasn't confirmed; the note is
  // hidden in all three.
  const [outcome, setOutcome] = useState<CompressionOutcome>();
  const compress = async () => {
    // Cleared first, so that the figures of an earlier level don't stand beside a run in progress.
    setOutcome(undefined);
    // `levelId` takes its type from the ids in `OPTIONS`, so the search finds an entry.
    setOutcome(await compressOpenDocument(doc.id, OPTIONS.find(({ id }) => id === levelId)!));
  };
  // The status region stays mounted while it is empty, because screen readers announce changes
  // reliably only in a region that was there before. Its negative margin applies just as long as
  // it has no content.
  return (
    <PanelSection>
      <RadioGroup
        label="Stufe"
        value={levelId}
        onChange={setLevelId}
        options={OPTIONS}
        styleClass="flex flex-col gap-1.5"
        optionClass={classes(CHOICE_CARD, 'px-3')}
        renderOption={({ label, hint }) => (
          <>
            <span className="text-label font-semibold">{label}</span>
            <span className="text-caption text-muted group-data-checked:text-select-ink">{hint}</span>
          </>
        )}
      />
      <Button variant="primary" disabled={!!doc.busy} onClick={compress}>
        Komprimieren
      </Button>
      {doc.busy && <p className="text-center text-caption text-muted tabular-nums">{busyText(doc)} …</p>}
      <div role="status" className="empty:-mt-3">
        {outcome && (
          <Note title={`${formatByteSize(outcome.before)} → ${formatByteSize(outcome.after)}`}>
            {describeSaving(outcome)}
            {outcome.largeParts && <p className="mt-1">{outcome.largeParts}</p>}
          </Note>
        )}
      </div>
    </PanelSection>
  );
}
