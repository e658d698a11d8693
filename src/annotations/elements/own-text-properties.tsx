/** The properties of an own text. While it is open on the page they are those of what is being typed. */

import { Bold, Copy, Italic, Pencil } from 'lucide-react';
import { useState } from 'react';
import { draftFor, placementOfOwnText, textPlacementStore } from '../../editing/placement/text-placement.ts';
import { editOwnText } from '../../editing/text-editors/open-text.ts';
import type { FontFamily } from '../../pdf/fonts/standard-fonts.ts';
import { Button } from '../../ui/controls/button.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { NUMBER_FORMAT } from '../../ui/formats.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { showElement } from './element-commands.ts';
import { ownTextWidth, pointRect, seenBox } from './element-geometry.ts';
import type { TextElement } from './element-item.ts';
import {
  ElementColorPicker,
  ElementTextArea,
  LengthField,
  PositionRow,
  PropertyRow,
  PropertySection,
  UnitField,
} from './property-controls.tsx';
import type { TextChange } from './text-change.ts';
import { changeOwnTextElement, duplicateOwnText, findFittingTextSize, keyEditedInPlace } from './text-commands.ts';

/**
 * Typed by `FontFamily`, so a family without a name here is a type error.
 */
const FAMILIES: Record<FontFamily, string> = { sans: 'Serifenlos', serif: 'Serif', mono: 'Festbreite' };
/**
 * The usual choices. A text may have another leading, which is added to the options when they are
 * drawn.
 */
const LEADINGS = [1, 1.15, 1.25, 1.5, 2];
const WIDTHS = [
  { value: 'free', label: 'Frei' },
  { value: 'fixed', label: 'Fest' },
];

/**
 * Shows either the stored text or the one being typed, and sends every change through
 * `changeOwnTextElement`, whichever of the two it is.
 */
export function OwnTextProperties({ doc, element }: DocumentProps & { element: TextElement }) {
  const { own, sheet } = element;
  // Gives the placement only when it belongs to this very element. For any other text the selector
  // stays at null, so typing there doesn't draw these properties again.
  const editor = textPlacementStore((state) => (keyEditedInPlace(doc.id, state) === element.key ? state : null));
  // Both sources give the same shape of draft, so the controls below needn't know whether an
  // editor is open.
  const draft = editor?.draft ?? draftFor(placementOfOwnText(doc.id, own));
  const [isFitting, setFitting] = useState(false);
  // Each control names just the property it changes; document and element are filled in here.
  const change = (changes: TextChange) => changeOwnTextElement(doc.id, element, changes);

  // Looks for a size first and changes the text only if that brings something new.
  const fit = async () => {
    setFitting(true);
    // `finally` frees the button even when the search fails; otherwise it would stay disabled.
    const size = await findFittingTextSize(doc, element).finally(() => setFitting(false));
    // Undefined means that no size was found. An equal size is passed over too, so pressing twice
    // makes no needless step.
    if (size !== undefined && size !== draft.size) await change({ size });
  };
  // The kind isn't stored but follows from the width: without one, or with 0, the text is free.
  const widthKind = draft.width ? 'fixed' : 'free';
  // Choosing the present kind again does nothing, or it would replace a width set by hand. A text
  // that becomes fixed starts at the estimated width of its longest line: 10 letters at size 11
  // give 10 × 11 × 0.55 = 60.5 points. Going free names `width` as undefined, which is not the
  // same as leaving it out.
  const chooseWidth = (kind: string) =>
    kind !== widthKind && change({ width: kind === 'fixed' ? ownTextWidth(own) : undefined });
  // The order counts: the page is brought into view, the focus is given up, and only then does the
  // editor open.
  const editOnPage = () => {
    showElement(doc.id, element);
    // The editor leaves the focus alone while that is among the properties.
    (document.activeElement as HTMLElement | null)?.blur();
    void editOwnText(doc.id, own);
  };

  // The position is that of a single point, the start of the first baseline, so `pointRect` makes
  // a rectangle without size from it; while the text is open, the point comes from the editor. The
  // set keeps a leading from being listed twice: 1.5 is there already, 1.3 would be added at the
  // end. Leadings go through `Number` because a select gives strings. "Auf der Seite bearbeiten"
  // is left out while the text is already open.
  return (
    <>
      <PropertySection title="Inhalt">
        <ElementTextArea
          label="Text des Elements"
          value={draft.text}
          live={!!editor}
          onChange={(text) => change({ text })}
        />
      </PropertySection>
      <PropertySection title="Schrift">
        <PropertyRow label="Schriftart">
          <Select
            aria-label="Schriftart"
            styleClass="h-8! pl-1.5!"
            value={draft.family}
            onChange={({ target }) => change({ family: target.value as FontFamily })}
          >
            {Object.entries(FAMILIES).map(([family, name]) => (
              <option key={family} value={family}>
                {name}
              </option>
            ))}
          </Select>
          <IconButton size="sm" label="Fett" active={draft.bold} onClick={() => change({ bold: !draft.bold })}>
            <Bold aria-hidden />
          </IconButton>
          <IconButton size="sm" label="Kursiv" active={draft.italic} onClick={() => change({ italic: !draft.italic })}>
            <Italic aria-hidden />
          </IconButton>
        </PropertyRow>
        <PropertyRow label="Größe">
          <UnitField label="Schriftgröße" unit="pt" min={4} value={draft.size} onCommit={(size) => change({ size })} />
          <Button
            size="sm"
            title="Die Größe, die zur Stelle passt: zur Zelle, zur Linie oder zum Text daneben"
            disabled={isFitting}
            onClick={fit}
          >
            Passend
          </Button>
        </PropertyRow>
        <ElementColorPicker value={draft.color} onChange={(color) => change({ color })} />
      </PropertySection>
      <PropertySection title="Lage und Platz">
        <PositionRow {...seenBox(sheet, pointRect(editor?.open ?? own))} onCommit={(place) => change({ place })} />
        <PropertyRow label="Breite">
          <SegmentedControl label="Breite" options={WIDTHS} value={widthKind} onChange={chooseWidth} />
        </PropertyRow>
        {!!draft.width && (
          <PropertyRow>
            <LengthField label="Breite in mm" min={5} value={draft.width} onCommit={(width) => change({ width })} />
          </PropertyRow>
        )}
        <PropertyRow label="Zeilenabstand">
          <Select
            aria-label="Zeilenabstand"
            styleClass="h-8! pl-1.5!"
            value={draft.leading}
            onChange={({ target }) => change({ leading: Number(target.value) })}
          >
            {[...new Set([...LEADINGS, draft.leading])].map((leading) => (
              <option key={leading} value={leading}>
                {NUMBER_FORMAT.format(leading)}
              </option>
            ))}
          </Select>
        </PropertyRow>
      </PropertySection>
      <div className="flex flex-wrap gap-2">
        {!editor && (
          <Button size="sm" icon={<Pencil aria-hidden />} onClick={editOnPage}>
            Auf der Seite bearbeiten
          </Button>
        )}
        <Button size="sm" icon={<Copy aria-hidden />} onClick={() => duplicateOwnText(doc.id, element)}>
          Duplizieren
        </Button>
      </div>
    </>
  );
}
