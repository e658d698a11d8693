/** Asks for the paper that pages are to be scaled to. */

import { useState } from 'react';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { pageCountText } from '../page-texts.ts';
import { fitPages } from './fit-command.ts';
import { PAPER_SIZES } from './fit-to-paper.ts';
import type { PagesDialogProps } from './pages-dialog-props.ts';

/**
 * Offers the keys of `PAPER_SIZES` as a choice, with A4 set at first, and passes the chosen one to
 * `fitPages`. The keys serve as value and label alike, so a size added to that table appears here
 * without further changes. Sending closes the dialog before `run` starts the work.
 */
type Paper = keyof typeof PAPER_SIZES;

const PAPERS = (Object.keys(PAPER_SIZES) as Paper[]).map((paper) => ({ value: paper, label: paper }));

export function FitDialog({ doc, pages, run, onClose }: PagesDialogProps) {
  const [paper, setPaper] = useState<Paper>('A4');
  const fit = () => {
    onClose();
    // `fitPages` gets the indices that `run` hands over, not the `pages` of the dialog.
    run((present) => fitPages(doc.id, present, paper));
  };
  return (
    <FormDialog
      width="sm"
      title="Auf Papiergröße bringen"
      description={`Skaliert ${pageCountText(pages.length)} auf eine Größe, mittig und im eigenen Hoch- oder Querformat. Kommentare und Formularfelder wandern mit.`}
      submitLabel="Anpassen"
      onSubmit={fit}
      onClose={onClose}
    >
      <SegmentedControl label="Papiergröße" value={paper} onChange={setPaper} options={PAPERS} />
    </FormDialog>
  );
}
