/** The tool "Seiten organisieren": all pages of a document as tiles, in place of the page view. */

import { useEffect, useRef, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { ProgressBar } from '../../ui/controls/progress-bar.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { ViewHeader } from '../../ui/controls/view-header.tsx';
import { pluralCount } from '../../ui/formats.ts';
import { OnlyFields } from '../../viewer/only-fields.tsx';
import { documentStore, toggleTool } from '../../workspace/documents/document-store.ts';
import { busyText } from '../../workspace/documents/document-task.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { CropDialog } from '../format/crop-dialog.tsx';
import { FitDialog } from '../format/fit-dialog.tsx';
import { pageRun } from '../page-range.ts';
import { SplitDialog } from '../split/split-dialog.tsx';
import { selectAllFrom } from './grid-keys.ts';
import { createOrganiser, type Organiser } from './organiser-store.ts';
import { type OrganiserDialog, OrganiserTools } from './organiser-tools.tsx';
import { PageGrid } from './page-grid.tsx';
import { selectedPages } from './selection.ts';

/** In pixels. */
const TILE_WIDTHS = { small: 112, medium: 160, large: 232 };

const TILE_SIZES = [
  { value: 'small', label: 'S' },
  { value: 'medium', label: 'M' },
  { value: 'large', label: 'L' },
] as const;

function Status({ organiser: { store }, busy }: { organiser: Organiser; busy: string | null }) {
  const text = store(({ selected, pages }) =>
    selected.size > 0
      ? `${selected.size} von ${pages.length} ausgewählt`
      : pluralCount(pages.length, 'Seite', 'Seiten'),
  );
  return (
    <p role="status" className="truncate text-caption text-muted tabular-nums">
      {busy ? `${busy} …` : text}
    </p>
  );
}

function OpenDialog({
  doc,
  organiser,
  dialog,
  onClose,
}: DocumentProps & { organiser: Organiser; dialog: OrganiserDialog; onClose: () => void }) {
  const state = organiser.store((current) => current);
  const selected = selectedPages(state);
  if (dialog === 'split') return <SplitDialog doc={doc} selected={selected} onClose={onClose} />;
  const View = dialog === 'crop' ? CropDialog : FitDialog;
  const pages = selected.length > 0 ? selected : pageRun(0, state.pages.length);
  return <View doc={doc} pages={pages} run={(work) => void organiser.reshape(pages, work)} onClose={onClose} />;
}

export function PageOrganizer({ doc }: DocumentProps) {
  const [organiser] = useState(() => createOrganiser(doc.id, doc.proxy));
  const [size, setSize] = useState<keyof typeof TILE_WIDTHS>('medium');
  const [dialog, setDialog] = useState<OrganiserDialog>();
  const view = useRef<HTMLElement>(null);
  useEffect(() => selectAllFrom(view.current!, organiser), [organiser]);
  useEffect(() => {
    organiser.followDocument();
    return documentStore.subscribe(organiser.followDocument);
  }, [organiser]);
  // The dialogs work with indices, which hold only once the waiting edits are through.
  const openDialog = (next: OrganiserDialog) => organiser.inTurn({}, () => setDialog(next));
  const hasPages = !doc.proxy.isPureXfa;

  return (
    <section ref={view} aria-label="Seiten organisieren" className="flex h-full flex-col">
      <ViewHeader
        title="Seiten organisieren"
        status={<Status organiser={organiser} busy={busyText(doc)} />}
        tools={hasPages && <OrganiserTools organiser={organiser} onDialog={openDialog} />}
      >
        {hasPages && <SegmentedControl label="Größe der Seiten" value={size} onChange={setSize} options={TILE_SIZES} />}
        <Button variant="primary" size="sm" onClick={() => toggleTool(doc.id, 'organize')}>
          Fertig
        </Button>
        {doc.busy && (
          <div className="absolute inset-x-0 bottom-0 z-10 translate-y-1/2">
            <ProgressBar value={doc.progress ?? null} label={doc.busy} />
          </div>
        )}
      </ViewHeader>
      {hasPages ? <PageGrid organiser={organiser} tileWidth={TILE_WIDTHS[size]} /> : <OnlyFields />}
      {dialog && <OpenDialog doc={doc} organiser={organiser} dialog={dialog} onClose={() => setDialog(undefined)} />}
    </section>
  );
}
