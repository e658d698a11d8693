/** Asks for the paper that pages are to be scaled to. */

import { useState } from 'react';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { pageCountText } from '../page-texts.ts';
import { fitToPaper, PAPER_SIZES } from './fit-to-paper.ts';
import { FormatDialog, type PagesDialogProps } from './format-dialog.tsx';

type Paper = keyof typeof PAPER_SIZES;

const PAPERS = (Object.keys(PAPER_SIZES) as Paper[]).map((paper) => ({ value: paper, label: paper }));

export function FitDialog({ doc, pages, onClose }: PagesDialogProps) {
  const [paper, setPaper] = useState<Paper>('A4');
  return (
    <FormatDialog
      title="Auf Papiergröße bringen"
      description={`Skaliert ${pageCountText(pages.length)} auf eine Größe, mittig und im eigenen Hoch- oder Querformat. Kommentare und Formularfelder wandern mit.`}
      action="Anpassen"
      run={() => editDocument(doc.id, `Auf ${paper} bringen`, (pdf) => fitToPaper(pdf, pages, PAPER_SIZES[paper]))}
      onClose={onClose}
    >
      <SegmentedControl label="Papiergröße" value={paper} onChange={setPaper} options={PAPERS} />
    </FormatDialog>
  );
}
