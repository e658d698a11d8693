/** A field for the alternative text of each figure. */

import { Eye } from 'lucide-react';
import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { goToPage } from '../../viewer/view-commands.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { altTextStore, changedAltTexts, saveAltTexts, typeAltText } from './alt-text-drafts.ts';
import type { FigureEntry } from './figures.ts';

/**
 * Figures and formulas share one count: a figure, a formula and a figure become "Abbildung 1",
 * "Formel 2" and "Abbildung 3".
 */
const nameOf = ({ isFormula }: FigureEntry, index: number) => `${isFormula ? 'Formel' : 'Abbildung'} ${index + 1}`;

/**
 * What is typed goes to the store through `typeAltText` and comes back as the value of the field,
 * so the component holds no text itself. Saving passes on only the document's id.
 */
export function FigureAltTexts({ doc, figures }: DocumentProps & { figures: readonly FigureEntry[] }) {
  // Read before the early return, because React needs the same hooks on each render. It may be
  // undefined while the document has no drafts.
  const drafts = altTextStore((state) => state.drafts[doc.id]);
  if (figures.length === 0) return null;
  // A draft is found by the figure's `ref`, not by its place in the list. The field falls back to
  // the stored text with `??`, so a draft that was emptied stays empty. The button is off while
  // the document is busy or no text differs.
  return (
    <PanelSection title={`Abbildungen (${figures.length})`}>
      <Hint>
        Beschreibe, was das Bild zeigt und wozu es da ist, in einem Satz. Bilder ohne Aussage brauchen keinen langen
        Text.
      </Hint>
      <VirtualList label="Abbildungen" items={figures} keyOf={({ ref }) => ref} rowHeight={74}>
        {(figure, index) => (
          <div className="flex items-end gap-1 py-1.5">
            <TextField
              label={`${nameOf(figure, index)}, Seite ${figure.pageIndex + 1}`}
              placeholder="Alternativtext …"
              styleClass="flex-1"
              value={drafts?.[figure.ref] ?? figure.alt}
              onChange={({ target }) => typeAltText(doc.id, figure, target.value)}
            />
            <IconButton
              label={`${nameOf(figure, index)} zeigen`}
              onClick={() => goToPage(doc.id, figure.pageIndex + 1)}
            >
              <Eye aria-hidden />
            </IconButton>
          </div>
        )}
      </VirtualList>
      <Button
        size="sm"
        disabled={doc.busy !== null || changedAltTexts(figures, drafts).size === 0}
        onClick={() => saveAltTexts(doc.id)}
      >
        Alternativtexte speichern
      </Button>
    </PanelSection>
  );
}
