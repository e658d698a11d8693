/** The tool "Komprimieren": a level, a button and what came of it. */

import { useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { RadioGroup } from '../../ui/controls/radio-group.tsx';
import { formatByteSize } from '../../ui/formats.ts';
import { busyText } from '../../workspace/documents/document-task.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { type CompressionOutcome, compressOpenDocument, describeSaving } from './compress-command.ts';
import { COMPRESSION_LEVELS } from './compression-levels.ts';

const OPTIONS = COMPRESSION_LEVELS.map((level) => ({ ...level, value: level.id }));

export function CompressPanel({ doc }: DocumentProps) {
  const [levelId, setLevelId] = useState<(typeof OPTIONS)[number]['id']>('balanced');
  const [outcome, setOutcome] = useState<CompressionOutcome>();
  const compress = async () => {
    setOutcome(undefined);
    setOutcome(await compressOpenDocument(doc.id, OPTIONS.find(({ id }) => id === levelId)!));
  };
  return (
    <PanelSection>
      <RadioGroup
        label="Stufe"
        value={levelId}
        onChange={setLevelId}
        options={OPTIONS}
        styleClass="flex flex-col gap-2"
        optionClass="rounded-panel border border-line px-3.5 py-2.5 transition hover:bg-hover data-checked:border-focus data-checked:bg-select"
        renderOption={({ label, hint }) => (
          <>
            <span className="block text-label font-bold">{label}</span>
            <span className="block text-caption text-muted">{hint}</span>
          </>
        )}
      />
      <Button variant="primary" disabled={!!doc.busy} onClick={compress}>
        Komprimieren
      </Button>
      {doc.busy && <p className="text-center text-caption text-muted tabular-nums">{busyText(doc)} …</p>}
      <div role="status">
        {outcome && (
          <Note title={`${formatByteSize(outcome.before)} → ${formatByteSize(outcome.after)}`}>
            {describeSaving(outcome)}
          </Note>
        )}
      </div>
    </PanelSection>
  );
}
